/*
 * Holds the larger functions of the basic sound tools: peak and mixing, repeatable random numbers,
 * the tuning of the filter and the envelope.
 */
#include "Tools/Sounds/Synthesis/Wave.h"

float GetPeak(const Wave& wave)
{
  float peak = 1e-9f;
  for (const float sample : wave)
    peak = std::max(peak, std::fabs(sample));
  return peak;
}

void MixInto(Wave& target, const Wave& source, size_t at, float gain)
{
  target.resize(std::max(target.size(), at + source.size()));
  for (size_t i = 0; i < source.size(); ++i)
    target[at + i] += gain * source[i];
}

// The lowest bit is set because a state of 0 would make Roll return 0 forever.
SoundDice::SoundDice(uint32_t seed) : m_State(seed * 2654435761u | 1)
{
  for (int i = 0; i < 8; ++i)  // gives similar seeds unrelated numbers
    Roll();
}

uint32_t SoundDice::GetSeed(std::string_view name)
{
  uint32_t seed = 17;
  for (const char character : name)
    seed = seed * 31 + static_cast<uint8_t>(character);
  return seed;
}

float SoundDice::RollBetween(float from, float to)
{
  // From 100 to 400, a roll of 0.5 gives 200 and not 250.
  return from > 0 && to > 0 ? from * std::pow(to / from, Roll()) : from + (to - from) * Roll();
}

void SoundFilter::Tune(float frequency, float quality)
{
  m_Warp = std::tan(kHalfTurn * std::clamp(frequency, 5.0f, kSampleRate * 0.45f) / kSampleRate);
  m_Damping = 1 / quality;
  m_Scale = 1 / (1 + m_Warp * (m_Warp + m_Damping));
}

float Envelope::GetLevel(float time) const
{
  if (time < attack)
    return 0.5f - 0.5f * std::cos(kHalfTurn * time / attack);
  // The subtraction makes the level exactly 0 at the end of the decay, so the sound stops without
  // a step.
  return time < attack + hold ? 1 : std::pow(kMinus60Db, (time - attack - hold) / decay) - kMinus60Db;
}
