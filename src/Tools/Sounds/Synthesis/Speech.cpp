/*
 * Makes voices without words. Mutter turns a sentence word by word into a string of sound signs,
 * and Speak turns such a string into samples. PlanMouth first lays out keys for the mouth over
 * time. Speak then blends the two keys around a sample, lets Glottis make the raw breath and sends
 * it through VocalTract. Random numbers come from the caller's SoundDice in a fixed order, so the
 * same seed and arguments give the same voice, and an added roll changes what follows it.
 */
#include "Tools/Sounds/Synthesis/Speech.h"

#include "Engine/Base/VString.h"

#include <array>

namespace
{
// FindSpeakerInId takes the first match, so the order counts if an id contains several names.
constexpr Speaker kSpeakers[] = {{"mguard1", 104, 1.03f, 0.10f, 0.012f},   // Bram: slow, round
                                 {"mguard2", 188, 0.87f, 0.12f, 0.008f},   // Odile
                                 {"m17l1", 128, 0.98f, 0.14f, 0.010f},     // Piet: young
                                 {"m17m1", 164, 0.90f, 0.22f, 0.016f},     // Greta: husky
                                 {"m17h1", 78, 1.14f, 0.30f, 0.020f},      // somebody in the walking armour
                                 {"lireth", 214, 0.85f, 0.16f, 0.006f},    // Nell
                                 {"jorenhask", 92, 1.05f, 0.40f, 0.010f},  // Ilan: half whispered
                                 {"female", 230, 0.85f, 0.12f, 0.010f},    // any woman
                                 {"male", 140, 1.00f, 0.10f, 0.012f},      // any man
                                 {"default", 158, 0.94f, 0.16f, 0.014f},   // shouts of all guards
                                 {"m17m", 146, 0.96f, 0.22f, 0.016f},      // in a helmet
                                 {"m17h", 88, 1.10f, 0.25f, 0.020f},       // in heavy armour
                                 {"ghoul", 62, 1.22f, 0.45f, 0.070f},     {"hghoul", 44, 1.40f, 0.45f, 0.090f}};

using Formants = std::array<float, 4>;  // Hz

struct Phoneme
{
  char sign;
  Formants formants;
  float level;
  float seconds;
  float air;  // share of pure breath
};

// The letters are in lower case, because PlanMouth looks them up that way. The marks ^ and v have
// no entry and so take no time.
constexpr Phoneme kPhonemes[] = {
    {'a', {730, 1140, 2440, 3400}, 1.00f, 0.15f, 0}, {'e', {530, 1800, 2480, 3500}, 0.85f, 0.13f, 0},
    {'i', {290, 2200, 2950, 3600}, 0.65f, 0.12f, 0}, {'o', {480, 850, 2400, 3300}, 0.90f, 0.15f, 0},
    {'u', {320, 870, 2240, 3250}, 0.65f, 0.13f, 0},  {'@', {500, 1350, 2450, 3400}, 0.70f, 0.09f, 0},
    {'m', {250, 1000, 2150, 3200}, 0.28f, 0.08f, 0}, {'n', {260, 1450, 2500, 3300}, 0.30f, 0.07f, 0},
    {'h', {550, 1400, 2450, 3400}, 0.30f, 0.09f, 1}, {'\'', {400, 1300, 2400, 3300}, 0, 0.05f, 0},
    {'.', {500, 1300, 2400, 3300}, 0, 0.22f, 0}};

// The mouth at one time.
struct MouthKey
{
  float time;
  Formants formants;
  float level;
  float air;
  float semitones;
};

// Returns two keys for each sound, and silent keys at both ends.
std::vector<MouthKey> PlanMouth(const Speaker& speaker, std::string_view sounds, float effort, SoundDice& dice)
{
  std::vector<MouthKey> keys;
  float time = 0.03f, melody = 0;
  for (const char sign : sounds)
  {
    melody += sign == '^' ? 3 : sign == 'v' ? -3 : 0;
    const auto phoneme = std::ranges::find(kPhonemes, VLowerAscii(sign), &Phoneme::sign);
    if (phoneme == std::end(kPhonemes))
      continue;
    // A capital differs from the stored sign, and this marks the accent.
    const bool hasAccent = sign != phoneme->sign;
    // With an effort of 0.5 and a roll of 0, an accented a lasts 0.15 * 1.5 * 0.8 * 1.0 = 0.18 s.
    // Its keys lie 0.054 s and 0.135 s after its start.
    const float length =
        phoneme->seconds * (hasAccent ? 1.5f : 0.9f) * (0.8f + 0.35f * dice.Roll()) * (1.1f - 0.2f * effort);
    MouthKey key{time + length * 0.3f, phoneme->formants, phoneme->level * (hasAccent ? 1.15f : 0.8f), phoneme->air,
                 melody + (hasAccent ? 3.2f : 0) + 0.9f * dice.RollSigned()};
    for (float& formant : key.formants)
      formant /= speaker.throatLength;
    key.formants[0] *= 1 + 0.12f * effort;  // the jaw is open
    keys.push_back(key);
    // The mouth keeps its shape between the two keys of a sound, while the pitch falls. It glides
    // to the next sound after the second key.
    key.time = time + length * 0.75f;
    key.semitones -= hasAccent ? 2.4f : 0.6f;
    keys.push_back(key);
    time += length;
  }
  if (keys.empty())
    return keys;
  // The silent keys repeat the neighbouring formants, so the voice fades in and out without a
  // movement of the mouth. Speak needs at least two keys to blend.
  keys.insert(keys.begin(), {0, keys[0].formants, 0, keys[0].air, keys[0].semitones});
  keys.push_back({time + 0.08f, keys.back().formants, 0, 0.6f, keys.back().semitones - 2});
  return keys;
}

MouthKey BlendMouth(const MouthKey& from, const MouthKey& to, float time)
{
  // The minimum of 1 ms prevents a division by zero if two keys coincide. A quarter of the way
  // gives a share of 0.156, so movements start and end gently.
  const float share = SmoothStep(std::clamp((time - from.time) / std::max(to.time - from.time, 0.001f), 0.0f, 1.0f));
  const auto blend = [&](float a, float b) { return a + (b - a) * share; };
  MouthKey mouth{time, {}, blend(from.level, to.level), blend(from.air, to.air), blend(from.semitones, to.semitones)};
  for (size_t i = 0; i < mouth.formants.size(); ++i)
    mouth.formants[i] = blend(from.formants[i], to.formants[i]);
  return mouth;
}

// Five resonators in a row.
class VocalTract
{
public:
  // Changes the tuning but keeps the past samples of the resonators, so it can be called in the
  // middle of a sound.
  void Shape(const Speaker& speaker, const MouthKey& mouth)
  {
    for (size_t i = 0; i < mouth.formants.size(); ++i)
      m_Resonators[i].Tune(mouth.formants[i], (60 + 45 * static_cast<float>(i)) * (1 + 0.5f * mouth.air));
    m_Resonators.back().Tune(4300 / speaker.throatLength, 300);
  }

  float Step(float sample)
  {
    for (Resonator& resonator : m_Resonators)
      sample = resonator.Step(sample);
    return sample;
  }

private:
  struct Resonator
  {
    float gain = 0, feedback1 = 0, feedback2 = 0;
    float previous = 0, beforePrevious = 0;

    void Tune(float frequency, float bandwidth)
    {
      feedback2 = -std::exp(-kFullTurn * bandwidth / kSampleRate);
      feedback1 = 2 * std::exp(-kHalfTurn * bandwidth / kSampleRate) * std::cos(kFullTurn * frequency / kSampleRate);
      // With this gain a constant input passes unchanged, whatever the tuning. It is 0 before the
      // first call of Tune, so Shape must come before Step.
      gain = 1 - feedback1 - feedback2;
    }
    float Step(float sample)
    {
      const float value = gain * sample + feedback1 * previous + feedback2 * beforePrevious;
      beforePrevious = previous;
      return previous = value;
    }
  };

  std::array<Resonator, 5> m_Resonators;
};

// The pulses of the vocal cords, and the noise of the breath between them.
class Glottis
{
public:
  Glottis(const Speaker& speaker, float effort) : m_Speaker(speaker), m_Closing(0.20f - 0.09f * effort) {}

  float Step(float frequency, float air, SoundDice& dice)
  {
    // The phase runs from 0 to 1 in each period. The jitter changes only between periods; a
    // roughness of 0.01 varies their length by up to about 2%.
    m_Phase += frequency / kSampleRate * m_Jitter;
    if (m_Phase >= 1)
    {
      m_Phase -= 1;
      m_Jitter = 1 + 2 * m_Speaker.roughness * dice.RollSigned();
    }
    const float flow = GetFlow();
    // The change of the flow drives the tract. It is smaller per sample in a long period, and the
    // factor for the period makes up for this, so that low voices are not weaker.
    const float pulse = (flow - m_PreviousFlow) * kSampleRate / frequency * 0.05f;
    const float hiss = m_Hiss.Step(dice.RollSigned()).band * (0.125f + 0.375f * flow);
    m_PreviousFlow = flow;
    // Air replaces the pulse by hiss. With a breathiness of 0.1, air 0 gives the full pulse and
    // 0.1 of the hiss, air 1 gives no pulse and the full hiss.
    return (1 - air) * pulse + (m_Speaker.breathiness + (1 - m_Speaker.breathiness) * air) * hiss;
  }

private:
  static constexpr float kOpening = 0.42f;  // share of a period

  float GetFlow() const
  {
    if (m_Phase < kOpening)
      return 0.5f - 0.5f * std::cos(kHalfTurn * m_Phase / kOpening);
    // The flow falls ever faster until the cords shut. They stay shut from 0.62 of the period at
    // effort 0, and from 0.53 at effort 1.
    return m_Phase < kOpening + m_Closing ? std::cos(kHalfTurn / 2 * (m_Phase - kOpening) / m_Closing) : 0;
  }

  // Only a reference, so the speaker must outlive this object.
  const Speaker& m_Speaker;
  float m_Closing;  // share of a period; strained cords close abruptly
  SoundFilter m_Hiss{1700, 0.5f};
  float m_Phase = 0;
  float m_Jitter = 1;
  float m_PreviousFlow = 0;
};

bool IsOneOf(char character, std::string_view set)
{
  return set.find(character) != set.npos;
}

std::string GetOnset(char consonant)
{
  if (IsOneOf(consonant, "mn"))
    return {consonant};
  return IsOneOf(consonant, "hsfcw") ? "h" : IsOneOf(consonant, "ptkbdgq") ? "'" : consonant ? "n" : "";
}

// Returns one syllable for each group of vowels. Long words have the accent on the first syllable, short ones are
// murmured.
std::string MutterWord(std::string_view word)
{
  constexpr std::string_view kVowels = "aeiouy";
  bool hasAccent = word.size() > 3;
  // A final e counts as silent in longer words: "home" gives hOm.
  if (hasAccent && word.back() == 'e')
    word.remove_suffix(1);
  std::string sounds;
  char previous = 0;
  for (const char letter : word)
  {
    // The null character before the first letter is no vowel, so a word can start with a syllable.
    // "listen" becomes nI'en.
    if (IsOneOf(letter, kVowels) && !IsOneOf(previous, kVowels))
    {
      const char vowel = letter == 'y' ? 'i' : letter;
      sounds += GetOnset(previous) + (hasAccent ? static_cast<char>(vowel - 'a' + 'A') : word.size() < 3 ? '@' : vowel);
      hasAccent = false;
    }
    previous = letter;
  }
  if (IsOneOf(previous, "mn"))
    sounds += previous;
  return sounds;
}

std::string AddPunctuation(std::string sounds, char sign)
{
  // The marks up and down cancel out, so the next word starts at the old height. nI'en becomes
  // nI'^^envv. with the rise before its last two signs.
  if (sign == '?')
    return sounds.insert(sounds.size() > 2 ? sounds.size() - 2 : 0, "^^") + "vv.";
  if (sign == '!')
    return '^' + sounds + "v.";
  return IsOneOf(sign, ",.;:-") ? sounds + '.' : sounds;
}
}

const Speaker* FindSpeaker(std::string_view name)
{
  const auto found = std::ranges::find(kSpeakers, name, &Speaker::name);
  return found == std::end(kSpeakers) ? nullptr : found;
}

const Speaker* FindSpeakerInId(std::string_view textId)
{
  // The underscores around the name keep m17m from matching in an id with m17m1. The added one
  // lets a name at the end match.
  const VString id = VString(textId) + "_";
  const auto found = std::ranges::find_if(
      kSpeakers, [&](const Speaker& speaker) { return id.Contains(VString("_") + speaker.name + "_"); });
  return found == std::end(kSpeakers) ? nullptr : found;
}

Wave Speak(const Speaker& speaker, std::string_view sounds, float effort, float pitch, SoundDice& dice)
{
  const std::vector<MouthKey> keys = PlanMouth(speaker, sounds, effort, dice);
  if (keys.empty())
    return {};
  const float length = keys.back().time;
  // The additional 0.04 s let the resonators ring out.
  Wave wave(ToSamples(length + 0.04f));
  Glottis glottis(speaker, effort);
  SoundFilter softener(3500 + 4000 * effort, 0.5f);  // a strained voice is brighter
  // The five resonators let little through above 3 kHz, but these frequencies make a voice clear. They hardly depend on
  // the shape of the mouth.
  SoundFilter clarity(3800, 0.8f);
  constexpr float kClarity = 2.8f;
  VocalTract tract;
  float drift = 0;
  for (size_t i = 0, key = 0; i < wave.size(); ++i)
  {
    const float time = ToSeconds(i);
    while (key + 2 < keys.size() && keys[key + 1].time < time)
      ++key;
    const MouthKey mouth = BlendMouth(keys[key], keys[key + 1], time);
    // Tuning is costly, so it is done every 32 samples, for the first time at sample 0, before the
    // tract is used.
    if (i % 32 == 0)
    {
      drift = 0.97f * drift + 0.12f * dice.RollSigned();
      tract.Shape(speaker, mouth);
    }
    const float semitones = mouth.semitones - 2.5f * time / length + 0.25f * drift;  // the melody falls towards the end
    const float vibrato = 1 + 0.008f * std::sin(kFullTurn * 5.3f * time);
    const float frequency = speaker.pitch * pitch * (1 + 0.25f * effort) * std::pow(2.0f, semitones / 12) * vibrato;
    // The level is applied before the filters, so that they ring on when the breath stops.
    const float breath = glottis.Step(frequency, mouth.air, dice) * mouth.level;
    wave[i] = tract.Step(softener.Step(breath).low) + kClarity * clarity.Step(breath).band;
  }
  return wave;
}

std::string Mutter(std::string_view sentence)
{
  std::string sounds, word;
  bool wasMouthShut = false;  // true if the previous word ended with a closed mouth, which leaves a small gap
  // The added space ends the last word, which would otherwise be lost.
  const VString text = ToLowerCopy(sentence) + " ";
  for (const char character : text.View())
  {
    // An apostrophe is skipped, so "don't" stays one word. Further signs after the end of a word
    // add nothing: "..." makes one pause.
    if (character >= 'a' && character <= 'z')
      word += character;
    else if (character != '\'' && !word.empty())
    {
      // "Look up!" gives nO for the first word. Its k shuts the mouth, so the second word starts
      // with a stop, and the result is nO^'@v.
      const std::string spoken = AddPunctuation((wasMouthShut ? "'" : "") + MutterWord(word), character);
      const char lastHeard = word.size() > 3 && word.back() == 'e' ? word[word.size() - 2] : word.back();
      wasMouthShut = !spoken.ends_with('.') && IsOneOf(lastHeard, "ptkbdg");
      sounds += spoken;
      word.clear();
    }
  }
  return sounds;
}
