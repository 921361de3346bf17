/*
 * Makes and changes the waves that a sound is layered from. FindLayerSource and FindLayerEffect
 * translate the kind of a recipe line into a function: a source returns a new wave, an effect
 * changes the wave so far in place. All of them read their settings through LayerValues, which
 * rolls a random value for a range. Settings and synthesis draw from the same dice, so the order
 * of the reads decides which random number goes where, and moving one changes the sound.
 */
#include "Tools/Sounds/Effects/Layers.h"

#include "Tools/Sounds/Synthesis/Bodies.h"
#include "Tools/Sounds/Synthesis/Reverb.h"
#include "Tools/Sounds/Synthesis/Speech.h"

#include <utility>

// Values

float LayerValues::Roll(std::string_view text)
{
  // "300~500" rolls a value between both numbers; a plain "300" leaves the dice untouched.
  const auto [from, to] = SplitAt(text, '~');
  return to.empty() ? GetLine().ToNumber(from) : m_Dice.RollBetween(GetLine().ToNumber(from), GetLine().ToNumber(to));
}

float LayerValues::RequirePositive(std::string_view key, float value) const
{
  if (value <= 0)
    GetLine().Fail('"' + std::string(key) + "\" must be above 0");
  return value;
}

float LayerValues::Get(std::string_view key, float defaultValue)
{
  const std::string text = GetText(key);
  return text.empty() ? defaultValue : Roll(text);
}

float LayerValues::GetPositive(std::string_view key, float defaultValue)
{
  // The check sees the value after the roll, and also covers the default.
  return RequirePositive(key, Get(key, defaultValue));
}

LayerValues::Glide LayerValues::GetGlide(std::string_view key, float defaultValue)
{
  const std::string text = GetText(key);
  const auto [fromText, toText] = SplitAt(text, '>');
  const float from = text.empty() ? defaultValue : RequirePositive(key, Roll(fromText));
  // Each end can be a range of its own: "800~1000>200" starts at a random value and ends at 200.
  // Without ">" the value stays constant.
  return {from, toText.empty() ? from : RequirePositive(key, Roll(toText))};
}

Envelope LayerValues::GetEnvelope(Envelope defaults)
{
  // Braces evaluate from left to right, which fixes the order of the rolls. Only the decay has to
  // be above 0.
  return {Get("a", defaults.attack), Get("h", defaults.hold), GetPositive("d", defaults.decay)};
}

namespace
{
using Glide = LayerValues::Glide;

// Finds the body, room or speaker that the line names.
template <typename Thing>
const Thing& FindNamed(const LayerValues& values, const Thing* (*find)(std::string_view))
{
  const SourceLine& line = values.GetLine();
  const Thing* thing = find(line.GetName());
  if (!thing)
    line.Fail('"' + line.kind + "\" knows no \"" + line.GetName() + '"');
  return *thing;
}

// Applies the force to the line's body, with its pitch "f" and its share of ringing "d".
Wave RingNamedBody(LayerValues& values, const Wave& force)
{
  // Read in a statement of its own, because the order in which a call evaluates its arguments is
  // not fixed and both values may roll the dice.
  const float pitch = values.GetPositive("f", 1);
  return RingBody(FindNamed(values, FindBody), force, pitch, values.GetPositive("d", 1), values.GetDice());
}

// Sources

// A random value that changes smoothly between -1 and 1.
class Gusts
{
public:
  explicit Gusts(float changesPerSecond) : m_Step(changesPerSecond / kSampleRate) {}

  float Step(SoundDice& dice)
  {
    // The progress starts at 1, so the first call already draws a target and the value sets out
    // from 0.
    if ((m_Progress += m_Step) >= 1)
    {
      m_Progress -= 1;
      m_From = m_To;
      m_To = dice.RollSigned();
    }
    return m_From + (m_To - m_From) * SmoothStep(m_Progress);
  }

private:
  float m_Step;
  float m_Progress = 1;
  float m_From = 0;
  float m_To = 0;
};

Wave MakeNoise(LayerValues& values)
{
  constexpr float kSlowGusts = 12;  // changes a second; slower gusts also bend the pitch
  const Envelope envelope = values.GetEnvelope({0.002f, 0, 0.1f});
  const Glide frequency = values.GetGlide("f", 1000);
  const float quality = values.GetPositive("q", 0.7f);
  const float gustRate = values.Get("gust", 0);
  const float gustDepth = gustRate > 0 ? values.Get("deep", 0.8f) : 0;

  Wave wave(envelope.GetSampleCount());
  Gusts gusts(gustRate);
  SoundFilter first, second;
  float gust = 0;
  for (size_t i = 0; i < wave.size(); ++i)
  {
    // Tuning only every 32 samples saves time. A slow gust shifts the center by up to half an
    // octave either way, a factor of 0.71 to 1.41.
    if (i % 32 == 0)
    {
      const float center =
          frequency.GetValue(GetShare(i, wave.size())) * (gustRate < kSlowGusts ? std::pow(2.0f, 0.5f * gust) : 1);
      first.Tune(center, quality);
      second.Tune(center, quality);
    }
    if (gustRate > 0)
      gust = gusts.Step(values.GetDice());
    // Two band filters in a row cut off more steeply than one.
    const float noise = second.Step(first.Step(values.GetDice().RollSigned()).band).band;
    // A gust of 1 leaves the full level and a gust of -1 leaves 1 - gustDepth, which is 0.2 for a
    // depth of 0.8.
    wave[i] = envelope.GetLevel(ToSeconds(i)) * noise * (1 - gustDepth * (0.5f - 0.5f * gust));
  }
  return wave;
}

Wave MakePush(LayerValues& values)
{
  // This is the bare force without a body, something for a later "ring" to strike a body with.
  return MakeBlow(values.Get("ms", 5));
}

Wave MakeHit(LayerValues& values)
{
  return RingNamedBody(values, MakeBlow(values.Get("ms", 1)));
}

// Makes many small impacts. Their density rises over the early share of the length, and falls after it.
Wave MakeGrains(LayerValues& values)
{
  const ResonantBody& body = FindNamed(values, FindBody);
  const float length = values.Get("len", 0.3f), earlyShare = values.Get("a", 0.15f);
  const float thinning = values.GetPositive("bend", 2), contact = values.Get("ms", 0.3f);
  const float decayScale = values.GetPositive("d", 1);
  const Glide pitches = values.GetGlide("f", 1);
  SoundDice& dice = values.GetDice();
  Wave wave;
  for (int count = static_cast<int>(values.Get("n", 30)); count > 0; --count)
  {
    const bool isEarly = dice.Roll() < earlyShare;
    const float roll = dice.Roll();
    // The root makes early grains denser towards the peak, and the power thins out the late ones.
    // With the defaults, a roll of 0.25 gives 0.075 for an early grain and 0.15 + 0.85 * 0.5 =
    // 0.575 for a late one.
    const float share =
        isEarly ? earlyShare * std::sqrt(roll) : earlyShare + (1 - earlyShare) * (1 - std::pow(roll, 1 / thinning));
    // The power makes quiet grains more frequent than loud ones, and grains after the peak lose up
    // to 70% of the remaining share.
    const float gain = std::pow(dice.Roll(), 1.5f) * (1 - 0.7f * std::max(0.0f, share - earlyShare));
    const Wave force = MakeBlow(contact * dice.RollBetween(0.6f, 1.4f));
    // The two ends of the glide serve as limits for a random pitch here, not as a course over
    // time.
    const float pitch = dice.RollBetween(pitches.from, pitches.to);
    const float decay = decayScale * dice.RollBetween(0.6f, 1.4f);
    // The length limits when a grain starts; its ringing may go on after that.
    MixInto(wave, RingBody(body, force, pitch, decay, dice), ToSamples(share * length), gain);
  }
  return wave;
}

// Makes a short tone that rises while it fades.
Wave MakeBubble(float frequency, float seconds, float rise)
{
  Wave bubble(ToSamples(seconds));
  float phase = 0;
  for (size_t i = 0; i < bubble.size(); ++i)
  {
    const float share = GetShare(i, bubble.size());
    // Adding up the phase keeps the wave free of jumps while the frequency rises, by 35% at the
    // end for a rise of 0.35.
    phase += kFullTurn * frequency * (1 + rise * share * share) / kSampleRate;
    // The first 60 samples fade in to avoid a click, and the last factor brings the end down to 0,
    // which the exponential fade alone never reaches.
    bubble[i] = std::sin(phase) * std::min(1.0f, GetShare(i, 60)) * std::pow(kMinus60Db, share) * (1 - share);
  }
  return bubble;
}

Wave MakeDrops(LayerValues& values)
{
  const float length = values.Get("len", 0.25f), decay = values.Get("d", 0.06f), rise = values.Get("rise", 0.35f);
  const Glide frequencies = values.GetGlide("f", 500);
  SoundDice& dice = values.GetDice();
  Wave wave;
  for (int count = static_cast<int>(values.Get("n", 8)); count > 0; --count)
  {
    const float frequency = dice.RollBetween(frequencies.from, frequencies.to);
    // Low bubbles last longer: 200 Hz doubles the decay compared with 800 Hz.
    const Wave bubble = MakeBubble(frequency, decay * std::sqrt(800 / frequency) * dice.RollBetween(0.6f, 1.4f), rise);
    // The power crowds the drops towards the beginning; a roll of 0.5 lands at 0.33 of the length.
    const float time = length * std::pow(dice.Roll(), 1.6f);
    MixInto(wave, bubble, ToSamples(time), 0.3f + 0.7f * dice.Roll() * std::sqrt(500 / frequency));
  }
  return wave;
}

// Makes a stick-slip sound from small impacts at a varying rate.
Wave MakeRub(LayerValues& values)
{
  const float length = values.Get("len", 0.8f), wander = values.Get("wander", 0.3f);
  const Wave blow = MakeBlow(values.Get("ms", 1));
  const bool swells = values.Get("flat", 0) <= 0;
  const Glide rate = values.GetGlide("rate", 40);
  SoundDice& dice = values.GetDice();
  Wave force(ToSamples(length));
  for (float time = 0, drift = 0; time < length;)
  {
    // The swell peaks at about 0.31 of the length. The max is needed because rounding can push the
    // sine slightly below 0, and a broken power of a negative number is not a number.
    const float level =
        swells ? std::pow(std::max(0.0f, std::sin(kHalfTurn * std::pow(time / length, 0.6f))), 0.7f) : 1;
    // The drift is pulled back to 0 at each step and so stays within 0.45 / 0.15 = 3 either way.
    // With a wander of 0.3, that bends the rate by a factor between 0.54 and 1.87.
    drift = 0.85f * drift + 0.45f * dice.RollSigned();
    MixInto(force, blow, ToSamples(time), level * (0.6f + 0.4f * dice.Roll()));
    // At a rate of 40, impacts are about 25 ms apart. GetGlide guarantees a rate above 0, so the
    // time moves on and the loop ends.
    time += (1 + 0.15f * wander * dice.RollSigned()) / (rate.GetValue(time / length) * std::pow(2.0f, wander * drift));
  }
  return RingNamedBody(values, force);
}

// Returns the sum of the harmonics below the highest frequency, at a phase from 0 to 1.
float SumHarmonics(const std::vector<float>& gains, float frequency, float phase)
{
  // One sine and one cosine serve all harmonics. Doubles keep the rounding errors small, which
  // grow from one step of the recurrence to the next.
  const double first = std::sin(double{kFullTurn} * phase), step = 2 * std::cos(double{kFullTurn} * phase);
  double previous = 0, current = first, sum = 0;
  // Harmonics above half the sample rate would fold back as false tones, so the sum stops at 0.4
  // of it.
  for (size_t i = 0; i < gains.size() && frequency * static_cast<float>(i + 1) < kSampleRate * 0.4f; ++i)
  {
    sum += gains[i] * current;
    previous = std::exchange(current, step * current - previous);  // computes sin((n + 1) x) from the two values before
  }
  return static_cast<float>(sum);
}

Wave MakeTone(LayerValues& values)
{
  const Envelope envelope = values.GetEnvelope({0.01f, 0, 0.5f});
  const Glide glide = values.GetGlide("f", 220);
  const float slope = values.Get("slope", -9), beatCents = values.Get("beat", 0);
  const float vibratoCents = values.Get("vib", 0), vibratoRate = values.Get("rate", 5);
  std::vector<float> gains(static_cast<size_t>(values.GetPositive("n", 6)));
  // The slope is in decibels per octave: at -9, the second harmonic gets 2^(-9 / 6.02) = 0.35.
  for (size_t i = 0; i < gains.size(); ++i)
    gains[i] = std::pow(static_cast<float>(i + 1), slope / 6.02f);

  Wave wave(envelope.GetSampleCount());
  // With "beat", three voices a few cents apart add up and drift in and out of phase. Each starts
  // at a random phase.
  for (const float detune : beatCents > 0 ? Wave{-beatCents, 0, beatCents} : Wave{0})
  {
    float phase = values.GetDice().Roll();
    const float vibratoPhase = values.GetDice().Roll() * kFullTurn;
    for (size_t i = 0; i < wave.size(); ++i)
    {
      const float cents = detune + vibratoCents * std::sin(kFullTurn * vibratoRate * ToSeconds(i) + vibratoPhase);
      const float frequency = glide.GetValue(GetShare(i, wave.size())) * std::pow(2.0f, cents / 1200);
      // Wrapping at 1 keeps the phase precise in long sounds, as a growing float would lose its
      // fine steps.
      phase = std::fmod(phase + frequency / kSampleRate, 1.0f);
      wave[i] += SumHarmonics(gains, frequency, phase) * envelope.GetLevel(ToSeconds(i));
    }
  }
  return wave;
}

Wave MakeCry(LayerValues& values)
{
  const float effort = values.Get("effort", 0.4f);
  return Speak(FindNamed(values, FindSpeaker), values.GetText("say"), effort, values.GetPositive("f", 1),
               values.GetDice());
}

// Effects

// Uses the layers so far as a force on a body. Only the bright part of the contact itself remains audible, at the level
// "dry".
void ApplyRing(Wave& wave, LayerValues& values)
{
  // The peak has to be taken before the loop below overwrites the wave, because the answer is
  // scaled to it.
  const float peak = GetPeak(wave), dryGain = FromDecibels(values.Get("dry", -60));
  const Wave answer = RingNamedBody(values, wave);
  SoundFilter contact(500, 0.7f);
  for (float& sample : wave)
    sample = contact.Step(sample).high * dryGain;
  MixInto(wave, answer, 0, peak * FromDecibels(values.Get("g", 0)) / GetPeak(answer));
}

void ApplyRoom(Wave& wave, LayerValues& values)
{
  // A copy, since the line's own decay must not change the room for other lines.
  ReverbRoom room = FindNamed(values, FindRoom);
  room.decay *= values.GetPositive("d", 1);
  // The tail covers 0.9 of the decay but no more than "len", so a decay of 2 s gives 1.8 s. Both
  // inputs are the same wave and only one side is kept, because a layer has a single channel.
  const Wave echoes = Reverberate(wave, wave, room, std::min(room.decay * 0.9f, values.Get("len", 9))).left;
  MixInto(wave, echoes, 0, GetPeak(wave) * FromDecibels(values.Get("g", -12)) / GetPeak(echoes));
}

// The template argument chooses the filter's output, so "low" and "high" share this code.
template <float SoundFilter::Output::*kOutput>
void ApplyFilter(Wave& wave, LayerValues& values)
{
  SoundFilter filter(values.Get("f", 1000), 0.7f);
  for (float& sample : wave)
    sample = filter.Step(sample).*kOutput;
}

void ApplyDrive(Wave& wave, LayerValues& values)
{
  // Dividing by the peak makes the distortion independent of the level before: at 6 dB the peak
  // becomes 2, which tanh bends to 0.96.
  const float gain = FromDecibels(values.Get("g", 6)) / GetPeak(wave);
  for (float& sample : wave)
    sample = std::tanh(sample * gain);
}

void ApplyBack(Wave& wave, LayerValues&)
{
  std::ranges::reverse(wave);
}

void ApplyKeep(Wave& wave, LayerValues& values)
{
  // A wave that is already shorter stays as it is and isn't filled up with silence.
  wave.resize(std::min(wave.size(), ToSamples(values.Get("len", 1))));
}

void ApplySwell(Wave& wave, LayerValues& values)
{
  const float rise = values.GetPositive("a", 0.1f), fall = values.GetPositive("d", 0.1f);
  // The smallest factor wins, so in a short wave the rise and the fall meet below the full level.
  for (size_t i = 0; i < wave.size(); ++i)
    wave[i] *= std::min({1.0f, ToSeconds(i) / rise, ToSeconds(wave.size() - i) / fall});
}

float GetCorrelation(const float* first, const float* second, size_t count)
{
  // The tiny start values prevent a division by 0; silence counts as uncorrelated.
  double product = 0, firstPower = 1e-12, secondPower = 1e-12;
  for (size_t i = 0; i < count; ++i)
  {
    product += first[i] * second[i];
    firstPower += first[i] * first[i];
    secondPower += second[i] * second[i];
  }
  return static_cast<float>(product / std::sqrt(firstPower * secondPower));
}

// Cross-fades the samples after the end into the beginning. The curve depends on the correlation of both, so that the
// power is constant. A curve for noise would make hum louder.
void ApplyLoop(Wave& wave, LayerValues& values)
{
  const size_t overlap = ToSamples(values.Get("x", 0.5f));
  if (wave.size() <= overlap)
    values.GetLine().Fail("the sound is shorter than the loop's overlap");
  // Leaves enough samples after the end for the overlap. With the defaults, a wave of 5 s loops
  // over 4 s, and one of 3 s over 2.5 s.
  const size_t length = std::min(ToSamples(values.GetPositive("len", 4)), wave.size() - overlap);
  // At a correlation of -1, the divisor below would reach 0 in the middle of the fade. The limit
  // of -0.5 keeps it at 0.5 or more.
  const float correlation = std::max(-0.5f, GetCorrelation(wave.data(), wave.data() + length, overlap));
  for (size_t i = 0; i < overlap; ++i)
  {
    const float in = GetShare(i, overlap), out = 1 - in;
    // The first sample is purely the one after the end, so the jump from the end back to the start
    // continues the wave. Midway, the divisor is 0.71 for unrelated noise and 1 for identical
    // samples.
    wave[i] = (wave[i] * in + wave[length + i] * out) / std::sqrt(in * in + out * out + 2 * correlation * in * out);
  }
  wave.resize(length);
}
}

LayerSource FindLayerSource(std::string_view kind)
{
  static const std::map<std::string_view, LayerSource> kSources = {
      {"noise", MakeNoise}, {"push", MakePush}, {"hit", MakeHit},   {"grains", MakeGrains},
      {"drops", MakeDrops}, {"rub", MakeRub},   {"tone", MakeTone}, {"voice", MakeCry}};
  // An unknown kind gives a null pointer, which the caller has to check before the call.
  return kSources.contains(kind) ? kSources.at(kind) : nullptr;
}

LayerEffect FindLayerEffect(std::string_view kind)
{
  static const std::map<std::string_view, LayerEffect> kEffects = {{"ring", ApplyRing},
                                                                   {"room", ApplyRoom},
                                                                   {"low", ApplyFilter<&SoundFilter::Output::low>},
                                                                   {"high", ApplyFilter<&SoundFilter::Output::high>},
                                                                   {"drive", ApplyDrive},
                                                                   {"back", ApplyBack},
                                                                   {"keep", ApplyKeep},
                                                                   {"swell", ApplySwell},
                                                                   {"loop", ApplyLoop}};
  return kEffects.contains(kind) ? kEffects.at(kind) : nullptr;
}
