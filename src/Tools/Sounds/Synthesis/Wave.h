#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <string_view>
#include <vector>

inline constexpr float kSampleRate = 44100.0f;
inline constexpr float kHalfTurn = 3.14159265f;  // radians
inline constexpr float kFullTurn = 2.0f * kHalfTurn;
inline constexpr float kMinus60Db = 0.001f;  // level at which a decay has ended

using Wave = std::vector<float>;  // mono samples

struct StereoWave
{
  Wave left;
  Wave right;

  explicit StereoWave(size_t length = 0) : left(length), right(length) {}
  size_t GetLength() const { return left.size(); }
};

// Constant-power gains for a position from -1 (left) to 1 (right).
struct Pan
{
  float left;
  float right;

  explicit Pan(float position)
      : left(std::cos((position + 1) * kHalfTurn / 4)),
        right(std::sin((position + 1) * kHalfTurn / 4))
  {}
  void Add(StereoWave& wave, size_t index, float sample) const
  {
    wave.left[index] += sample * left;
    wave.right[index] += sample * right;
  }
};

inline float FromDecibels(float decibels)
{
  return std::pow(10.0f, decibels / 20);
}
inline size_t ToSamples(float seconds)
{
  return static_cast<size_t>(std::max(0.0f, seconds) * kSampleRate + 0.5f);
}
inline float ToSeconds(size_t samples)
{
  return static_cast<float>(samples) / kSampleRate;
}
inline float GetShare(size_t part, size_t whole)
{
  return static_cast<float>(part) / static_cast<float>(whole);
}
inline float SmoothStep(float share)  // the share is 0 to 1
{
  return share * share * (3 - 2 * share);
}

float GetPeak(const Wave& wave);  // always above 0, so that callers can divide by it
void MixInto(Wave& target, const Wave& source, size_t at, float gain);  // makes the target longer if necessary

// Random numbers that are the same on every machine.
class SoundDice
{
public:
  explicit SoundDice(uint32_t seed);
  static uint32_t GetSeed(std::string_view name);

  float Roll()  // 0 to 1
  {
    m_State ^= m_State << 13;
    m_State ^= m_State >> 17;
    m_State ^= m_State << 5;
    return static_cast<float>(m_State >> 8) * 0x1p-24f;
  }
  float RollSigned() { return 2 * Roll() - 1; }
  float RollBetween(float from, float to);  // if both are positive, the distribution is even on a logarithmic scale

private:
  uint32_t m_State;
};

// State-variable filter with three outputs. The band-pass has gain 1 at its frequency, whatever the quality.
class SoundFilter
{
public:
  struct Output
  {
    float low;
    float band;
    float high;
  };

  SoundFilter() = default;
  SoundFilter(float frequency, float quality) { Tune(frequency, quality); }

  void Tune(float frequency, float quality);
  Output Step(float input)
  {
    const float difference = input - m_LowState;
    const float band = m_Scale * m_BandState + m_Warp * m_Scale * difference;
    const float low = m_LowState + m_Warp * m_Scale * m_BandState + m_Warp * m_Warp * m_Scale * difference;
    m_BandState = 2 * band - m_BandState;
    m_LowState = 2 * low - m_LowState;
    return {low, m_Damping * band, input - m_Damping * band - low};
  }

private:
  float m_Warp = 0.0f;
  float m_Damping = 1.0f;
  float m_Scale = 1.0f;
  float m_BandState = 0.0f;
  float m_LowState = 0.0f;
};

// A soft rise, a hold and a fall to -60 dB, each in seconds.
struct Envelope
{
  float attack;
  float hold;
  float decay;

  size_t GetSampleCount() const { return ToSamples(attack + hold + decay); }
  float GetLevel(float time) const;
};
