#pragma once

#include "Engine/Media/Sound/SoundManager.h"

#include <algorithm>
#include <complex>
#include <numbers>

// A part of the sound manager's mix, with functions that measure it. Levels are dB of the root mean square. Silence is
// -120.
struct SoundRecording
{
  std::vector<float> left;
  std::vector<float> right;

  // Updates the manager in frames of 1/60 s.
  static SoundRecording Record(float seconds)
  {
    SoundRecording recording;
    for (long frame = std::lround(seconds * 60); frame > 0; --frame)
    {
      VSoundManager::GlobalManager().Update(1.0f / 60);
      recording.AddLastMix();
    }
    return recording;
  }

  void AddLastMix()
  {
    const std::span<const float> mix = VSoundManager::GlobalManager().GetLastMix();
    for (size_t i = 0; i < mix.size(); ++i)
      (i % 2 == 0 ? left : right).push_back(mix[i]);
  }

  float GetLeftLevel() const { return ToDecibels(GetPower(left)); }
  float GetRightLevel() const { return ToDecibels(GetPower(right)); }
  float GetLevel() const { return ToDecibels(GetPower(left) + GetPower(right)); }
  float GetBalance() const { return GetLeftLevel() - GetRightLevel(); }

  float GetLevelAt(double frequency) const  // level of a single sine in the left channel
  {
    std::complex<double> sum;
    for (size_t i = 0; i < left.size(); ++i)
      sum += std::polar(1.0, 2 * std::numbers::pi * frequency * static_cast<double>(i) / VSoundManager::kMixRate) *
             double{left[i]};
    return ToDecibels(2 * std::norm(sum / static_cast<double>(left.size())));
  }

  float GetPeak() const
  {
    float peak = 0;
    for (size_t i = 0; i < left.size(); ++i)
      peak = std::max({peak, std::abs(left[i]), std::abs(right[i])});
    return peak;
  }

  float GetLargestStep() const  // between two samples of the left channel; a click causes a large step
  {
    float step = 0;
    for (size_t i = 1; i < left.size(); ++i)
      step = std::max(step, std::abs(left[i] - left[i - 1]));
    return step;
  }

private:
  static float ToDecibels(double power) { return static_cast<float>(10 * std::log10(std::max(power, 1e-12))); }
  static double GetPower(const std::vector<float>& samples)
  {
    double sum = 0;
    for (const float sample : samples)
      sum += double{sample} * sample;
    return sum / static_cast<double>(std::max<size_t>(samples.size(), 1));
  }
};
