/*
 * Synthesises single notes for the instruments of a score, which FindInstrument looks up by name
 * in a fixed table. Pianos, music boxes and plucked strings are sums of decaying sines from
 * AddPartial; bowed sections add up several StringPlayer objects; the glass runs two sine phases,
 * and percussion rings a resonant body. A play function returns the note without its box, because
 * ApplyBox runs over the finished track. The dice are shared by reference, so one more roll in a
 * note changes the notes played after it.
 */
#include "Tools/Sounds/Music/Instruments.h"

#include "Tools/Sounds/Synthesis/Bodies.h"

namespace
{
// The time at which the player stops a string, and the decay from then on.
struct Damper
{
  // With this default the damper comes so late that a partial simply rings with its own decay.
  float time = 1000;
  float decay = 1;  // seconds to -60 dB
};

// Adds one decaying sine.
void AddPartial(Wave& wave, float frequency, float gain, float decay, Damper damper = {})
{
  // Leaves out partials that are too high or too faint. The 17.55-fold partial of the music box,
  // for example, disappears for notes above about 798 Hz.
  if (frequency > 14000 || gain < 1e-5f)
    return;
  const float angle = kFullTurn * frequency / kSampleRate;
  const float cosine = std::cos(angle);
  // The factor per sample that reaches -60 dB after "decay" seconds. With a decay of 2 s, the
  // partial is at -30 dB after 1 s.
  const float freeRadius = std::pow(kMinus60Db, 1 / (decay * kSampleRate));
  // The minimum keeps the damper from prolonging a partial that fades faster by itself.
  const float dampedRadius = std::pow(kMinus60Db, 1 / (std::min(decay, damper.decay) * kSampleRate));
  const auto dampedFrom = static_cast<size_t>(damper.time * kSampleRate);
  // The loop computes each value from the two before it, which avoids a sine per sample. These
  // starting values stand for a sine that is just at zero, so the note begins without a click.
  float previous = 0, beforePrevious = -std::sin(angle) * gain;
  // Both values are checked because a sine passes through zero; "previous" alone is 0 at the very
  // start and would end the loop at once.
  for (size_t i = 0; i < wave.size() && std::fabs(previous) + std::fabs(beforePrevious) > 1e-8f; ++i)
  {
    const float radius = i < dampedFrom ? freeRadius : dampedRadius;
    const float value = 2 * radius * cosine * previous - radius * radius * beforePrevious;
    wave[i] += value;
    beforePrevious = previous;
    previous = value;
  }
}

// Adds the mechanical noise at the start of a note.
void AddKnock(Wave& wave, const Wave& knock, float level)
{
  MixInto(wave, knock, 0, level / GetPeak(knock));
}

StereoWave PlaceNote(const Wave& wave, float gain, size_t attackSamples, float position)
{
  StereoWave note(wave.size());
  const Pan pan(position);
  // An attack of 0 samples leaves the start untouched and never calls GetShare.
  for (size_t i = 0; i < wave.size(); ++i)
    pan.Add(note, i, wave[i] * gain * (i < attackSamples ? GetShare(i, attackSamples) : 1));
  return note;
}

// Struck and plucked strings

StereoWave PlayFeltPiano(const PlayedNote& note, SoundDice& dice)
{
  // Stiff strings have stretched overtones. At 200 Hz, partial 10 is raised by the root of 1.022,
  // about 1.1 %, and partial 26 by about 7 %.
  const float stiffness = 0.00022f * std::pow(note.frequency / 200, 1.2f);
  const float hammerCutoff = 500 + 1500 * note.strength + 0.6f * note.frequency;
  const Damper damper{note.seconds, 0.22f};
  // The extra time lets the damped string die away, as the damper needs at most 0.22 s to reach
  // -60 dB.
  Wave wave(ToSamples(note.seconds + (note.frequency < 200 ? 0.5f : 0.3f)));
  for (float n = 1; n <= 26; ++n)
  {
    const float frequency = n * note.frequency * std::sqrt(1 + stiffness * n * n);
    // The hammer hits the string at 1/7.6 of its length, so partials with a node near that point
    // are weak: the sine gives 0.16 for partial 8, but almost 1 for partial 4.
    const float gain = std::fabs(std::sin(n * kHalfTurn / 7.6f)) * std::exp(-frequency / hammerCutoff) / std::sqrt(n);
    // High partials fade sooner: 7.5 s at 180 Hz, but about 1.4 s at 1800 Hz.
    const float decay = 15 / (1 + frequency / 180);
    // Two detuned strings and a third, slower one make the tone fade in two steps.
    AddPartial(wave, frequency * (1 - 0.00017f), gain * 0.42f, decay, damper);
    AddPartial(wave, frequency * (1 + 0.00017f), gain * 0.42f, decay, damper);
    AddPartial(wave, frequency * 1.0004f, gain * 0.14f, decay * 2.6f, damper);
  }
  // PlaceNote multiplies by the strength once more, so the knock grows with its square and stands
  // out in accented notes.
  AddKnock(wave, RingBody(*FindBody("floor"), MakeBlow(3.5f), 1.1f, 0.7f, dice), 0.22f * note.strength);
  // 262 Hz is in the middle. Two octaves lower gives -0.32, and the limit of 0.4 is reached after
  // two and a half octaves.
  const float lowNotesLeft = std::clamp(std::log2(note.frequency / 262) * 0.16f, -0.4f, 0.4f);
  return PlaceNote(wave, note.strength, 150, lowNotesLeft);
}

StereoWave PlayMusicBox(const PlayedNote& note, SoundDice& dice)
{
  const float frequency = note.frequency * (1 + 0.0012f * dice.RollSigned());
  // The comb has no damper, so the length of the written note is not used. A tooth at 587 Hz rings
  // for 2.6 s, one an octave higher for about 1.7 s.
  const float decay = 2.6f * std::pow(587 / frequency, 0.6f);
  Wave wave(ToSamples(decay));
  AddPartial(wave, frequency, 0.8f, decay);
  AddPartial(wave, frequency * 1.0011f, 0.25f, decay * 1.3f);
  AddPartial(wave, frequency * 2.005f, 0.11f, decay * 0.5f);  // the plate on which the comb is mounted
  // 6.27 and 17.55 are close to the overtone ratios of a bar that is clamped at one end, like a
  // tooth of the comb. They fade quickly and colour only the pluck.
  AddPartial(wave, frequency * 6.27f, 0.3f * note.strength, 0.3f);
  AddPartial(wave, frequency * 17.55f, 0.05f * note.strength, 0.05f);
  AddKnock(wave, RingBody(*FindBody("block"), MakeBlow(0.5f), 1.5f + 0.3f * dice.Roll(), 0.6f, dice), 0.09f);
  return PlaceNote(wave, note.strength * 0.8f, 40, 0);
}

StereoWave PlayPizzicato(const PlayedNote& note, SoundDice& dice)
{
  Wave wave(ToSamples(1.6f));
  for (float n = 1; n <= 18; ++n)
  {
    const float frequency = n * note.frequency * (1 + 0.00006f * n * n);
    const float gain =
        std::fabs(std::sin(n * 0.71f)) * std::pow(n, -1.15f) * std::exp(-frequency / (1100 + 1500 * note.strength));
    // The finger damps the string 0.3 s after the written end. The decay stays below 1.5 s, so the
    // wave of 1.6 s has room for it.
    AddPartial(wave, frequency, gain, 1.5f / (1 + frequency / 260), {note.seconds + 0.3f, 0.3f});
  }
  return PlaceNote(wave, note.strength, 50, 0.05f * dice.RollSigned());
}

// Bowed strings

struct Bowing
{
  float attack;       // seconds
  float tremoloRate;  // changes of the bow's direction a second
  int playerCount;

  // An attack of 0.28 s gives the full 0.35 s, the short one of 0.018 s about 0.09 s.
  float GetRelease() const { return std::min(0.35f, attack * 1.6f + 0.06f); }
};

// Returns the movement of a bowed string, which slips once a period. The corner is rounded to avoid aliasing.
float GetSawtooth(float phase, float step)
{
  // The phase must be in 0..1 and the step above 0. Only samples less than one step from the jump
  // are corrected: at phase 0 the plain ramp gives -1 and the correction lifts it to 0, the middle
  // of the jump.
  const float after = phase / step, before = (phase - 1) / step;
  return 2 * phase - 1 -
         (after < 1     ? 2 * after - after * after - 1
          : before > -1 ? before * before + 2 * before + 1
                        : 0);
}

// One player of a section with individual intonation, vibrato and timing.
class StringPlayer
{
public:
  StringPlayer(const PlayedNote& note, const Bowing& bowing, SoundDice& dice)
      : m_Note(note),
        m_Bowing(bowing),
        m_Dice(dice)
  {}

  void Play(StereoWave& wave, Pan pan)
  {
    const float release = m_Bowing.GetRelease();
    for (size_t i = 0; i < wave.GetLength(); ++i)
    {
      const float time = ToSeconds(i) - m_Delay;
      if (time < 0)
        continue;
      const float rise = std::min(1.0f, time / m_Attack);
      // "time" already lacks the delay, so the delay cancels out here. Players start at different
      // moments, but all of them fall from the note's end and reach 0 at the end of the wave.
      const float fall = std::clamp((m_Note.seconds + release - m_Delay - time) / release, 0.0f, 1.0f);
      const float level = SmoothStep(rise) * fall * fall;
      if (i % kControlStep == 0)
        MoveHands(i, level);
      pan.Add(wave, i, Step(time, rise) * level * m_Note.strength / static_cast<float>(m_Bowing.playerCount));
    }
  }

private:
  static constexpr size_t kControlStep = 64;  // samples

  void MoveHands(size_t sample, float level)
  {
    if (sample % (100 * kControlStep) == 0)
      m_DriftTarget = m_Dice.RollSigned();
    // The pitch creeps towards its target by 1 % of the distance every 64 samples; a jump would be
    // audible.
    m_Drift += 0.01f * (m_DriftTarget - m_Drift);
    // The tone gets brighter as the level rises. At full level, a note of 440 Hz with strength
    // 0.55 has its cutoff at 2317 Hz; near silence it is 45 % of that.
    m_Tone.Tune((700 + 2300 * m_Note.strength + 0.8f * m_Note.frequency) * (0.45f + 0.55f * level), 0.6f);
    m_BowPosition += m_Bowing.tremoloRate * kControlStep / kSampleRate;
    if (m_BowPosition <= 1)
      return;
    // Keeps the remainder, so that the strokes don't fall behind the tremolo rate.
    m_BowPosition -= 1;
    m_StrokeLevel = 0.8f + 0.4f * m_Dice.Roll();
  }

  float Step(float time, float rise)
  {
    constexpr float kPerCent = 0.000578f;  // relative change of frequency
    const float vibrato = std::sin(kFullTurn * m_VibratoRate * time + m_VibratoPhase);
    // Vibrato sets in after 0.25 s and is complete at 0.75 s. Spiccato notes end before that, so
    // their pitch stays straight.
    const float vibratoCents = std::clamp((time - 0.25f) / 0.5f, 0.0f, 1.0f) * m_VibratoDepth;
    // The finger starts 18 cents too low and is about 1 cent off after 0.1 s.
    const float scoopCents = time < 0.5f ? 18 * std::exp(-time * 28) : 0;
    const float cents = m_Detune + vibratoCents * vibrato + 5 * m_Drift - scoopCents;
    const float step = m_Note.frequency * (1 + cents * kPerCent) / kSampleRate;
    if ((m_Phase += step) >= 1)
      m_Phase -= 1;

    // The noise of the bow is strongest while the note rises, and weaker in the second half of
    // each period.
    const float hair =
        m_Hair.Step(m_Dice.RollSigned()).band * (0.12f + 0.35f * (1 - rise)) * (m_Phase < 0.5f ? 1 : 0.4f);
    // In a tremolo, each stroke swells from 0.35 to 1 and back, so the turn of the bow is heard as
    // a dip.
    const float swell = m_Bowing.tremoloRate > 0 ? m_StrokeLevel * (0.35f + 0.65f * std::sin(kHalfTurn * m_BowPosition))
                                                 : 1 + 0.05f * vibrato + 0.12f * m_Drift;
    return m_Tone.Step(GetSawtooth(m_Phase, step) + hair).low * swell;
  }

  // The references must stay above the random values, whose initialisers use them. Those run in
  // the order of declaration, so moving a field changes which roll it gets.
  const PlayedNote& m_Note;
  const Bowing& m_Bowing;
  SoundDice& m_Dice;

  // Random values for each note
  float m_Phase = m_Dice.Roll();
  float m_Delay = 0.022f * m_Dice.Roll();             // seconds
  float m_Detune = 5 * m_Dice.RollSigned();           // cents
  float m_VibratoRate = 4.9f + 1.1f * m_Dice.Roll();  // Hz
  float m_VibratoDepth = 9 + 7 * m_Dice.Roll();       // cents
  float m_VibratoPhase = kFullTurn * m_Dice.Roll();
  float m_Attack = m_Bowing.attack * (0.8f + 0.4f * m_Dice.Roll());
  float m_BowPosition = m_Dice.Roll();  // position within a stroke of the tremolo, from 0 to 1

  float m_Drift = 0;
  float m_DriftTarget = 0;
  float m_StrokeLevel = 1;
  SoundFilter m_Tone;
  SoundFilter m_Hair{2600, 0.6f};
};

StereoWave PlaySection(const PlayedNote& note, const Bowing& bowing, SoundDice& dice)
{
  StereoWave wave(ToSamples(note.seconds + bowing.GetRelease()));
  // Spreads the players evenly, three of them at -0.22, 0 and 0.22. The division needs at least
  // two players.
  for (int i = 0; i < bowing.playerCount; ++i)
    StringPlayer(note, bowing, dice)
        .Play(wave, Pan(-0.22f + 0.44f * static_cast<float>(i) / static_cast<float>(bowing.playerCount - 1)));
  return wave;
}

StereoWave PlayViolins(const PlayedNote& note, SoundDice& dice)
{
  return PlaySection(note, {0.28f, 0, 4}, dice);
}

StereoWave PlayCellos(const PlayedNote& note, SoundDice& dice)
{
  return PlaySection(note, {0.22f, 0, 3}, dice);
}

StereoWave PlayTremolo(const PlayedNote& note, SoundDice& dice)
{
  return PlaySection(note, {0.3f, 11, 4}, dice);
}

StereoWave PlaySpiccato(const PlayedNote& note, SoundDice& dice)
{
  return PlaySection({note.frequency, note.strength, std::min(note.seconds, 0.14f)}, {0.018f, 0, 3}, dice);
}

// Glass and percussion

// Plays a glass whose rim is rubbed with a wet finger.
StereoWave PlayGlass(const PlayedNote& note, SoundDice& dice)
{
  constexpr float kRelease = 1.2f;
  StereoWave wave(ToSamples(note.seconds + kRelease));
  // Short notes get a shorter attack, so that they reach full level before the release begins: a
  // note of 0.5 s rises in 0.3 s.
  const float fingerPhase = dice.Roll() * kFullTurn, attack = std::min(0.9f, note.seconds * 0.6f);
  float phase = 0, overtonePhase = 0;
  for (size_t i = 0; i < wave.GetLength(); ++i)
  {
    const float time = ToSeconds(i);
    const float level =
        std::min(1.0f, time / attack) * std::clamp((note.seconds + kRelease - time) / kRelease, 0.0f, 1.0f);
    phase = std::fmod(phase + note.frequency / kSampleRate, 1.0f);
    // The overtone needs its own phase. It isn't a whole multiple of the tone, so deriving it from
    // "phase" would make it jump at each wrap.
    overtonePhase = std::fmod(overtonePhase + note.frequency * 2.32f / kSampleRate, 1.0f);
    const float tone = std::sin(kFullTurn * phase) * (0.75f + 0.25f * std::sin(kFullTurn * 1.3f * time + fingerPhase)) +
                       0.06f * std::sin(kFullTurn * overtonePhase);
    Pan(0.25f * std::sin(fingerPhase + time)).Add(wave, i, tone * level * level * note.strength * 0.6f);
  }
  return wave;
}

struct Stroke
{
  const char* body;
  float contact;  // milliseconds
  float decayScale;
  float pitch = 0;  // 0 uses the note's pitch
};

StereoWave PlayStroke(const Stroke& stroke, const PlayedNote& note, SoundDice& dice)
{
  const ResonantBody& body = *FindBody(stroke.body);
  // The pitch is a factor on the body's own frequency. A stroke with a fixed pitch, such as 1.7,
  // sounds the same for every key in the score.
  const float pitch = stroke.pitch > 0 ? stroke.pitch : note.frequency / body.frequency;
  const Wave wave = RingBody(body, MakeBlow(stroke.contact), pitch, stroke.decayScale, dice);
  return PlaceNote(wave, note.strength / GetPeak(wave), 0, 0);
}

constexpr BoxResonance kPianoBox[] = {{95, 3, 2}, {210, 3, 2}, {2400, 1.5f, -3}};
constexpr BoxResonance kMusicBox[] = {{360, 5, 3}, {720, 5, 4}, {1300, 4, 3}, {5200, 1, -4}};
constexpr BoxResonance kViolinBox[] = {{280, 5, 1},  {470, 5, 1},   {560, 5, 2},
                                       {1050, 3, 5}, {1600, 4, -2}, {2500, 1.3f, 9}};
constexpr BoxResonance kCelloBox[] = {{104, 5, 2}, {185, 5, 3},  {230, 6, 3},
                                      {420, 4, 3}, {700, 3, -2}, {1900, 1.4f, 7}};

constexpr Instrument kInstruments[] = {{"piano", PlayFeltPiano, kPianoBox},
                                       {"box", PlayMusicBox, kMusicBox},
                                       {"pizz", PlayPizzicato, kCelloBox},
                                       {"violin", PlayViolins, kViolinBox},
                                       {"cello", PlayCellos, kCelloBox},
                                       {"trem", PlayTremolo, kViolinBox},
                                       {"spic", PlaySpiccato, kCelloBox},
                                       {"glass", PlayGlass},
                                       {"bell",
                                        [](const PlayedNote& note, SoundDice& dice) {
                                          return PlayStroke({"bell", 1.1f, 0.8f}, note, dice);
                                        }},
                                       {"drum",
                                        [](const PlayedNote& note, SoundDice& dice) {
                                          return PlayStroke({"skin", 4, 1.2f}, note, dice);
                                        }},
                                       {"tick",
                                        [](const PlayedNote& note, SoundDice& dice) {
                                          return PlayStroke({"block", 0.8f, 0.7f, 1.7f}, note, dice);
                                        }},
                                       {"tock", [](const PlayedNote& note, SoundDice& dice) {
                                          return PlayStroke({"block", 1, 0.7f, 1.35f}, note, dice);
                                        }}};
}

const Instrument* FindInstrument(std::string_view name)
{
  const auto found = std::ranges::find(kInstruments, name, &Instrument::name);
  // The pointer leads into the constant table, so it stays valid and nobody has to free it.
  return found == std::end(kInstruments) ? nullptr : found;
}

void Instrument::ApplyBox(StereoWave& track) const
{
  constexpr size_t kLeadIn = 8000;  // samples from the end that are filtered first, so that a loop has no seam
  // In silence the filter's state would shrink to denormal numbers, which many processors handle
  // very slowly.
  constexpr float kAgainstDenormals = 1e-20f;
  for (Wave* wave : {&track.left, &track.right})
    for (const BoxResonance& resonance : box)
    {
      SoundFilter filter(resonance.frequency, resonance.quality);
      // The sample itself stays in place, so only the difference is added: 3 dB gives 0.41, and -3
      // dB gives -0.29, which weakens the band.
      const float boost = FromDecibels(resonance.decibels) - 1;
      // Each resonance works on the result of the one before, so its lead-in must be read here,
      // after the earlier ones have changed the end of the wave.
      for (const float sample : std::span(*wave).last(std::min(wave->size(), kLeadIn)))
        filter.Step(sample);
      for (float& sample : *wave)
        sample += boost * filter.Step(sample + kAgainstDenormals).band;
    }
}
