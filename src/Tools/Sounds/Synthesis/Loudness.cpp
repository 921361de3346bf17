/*
 * Measures loudness in LUFS with K-weighting and gating, and brings waves to a wanted level.
 * MeasureWindows filters each channel and returns the power of overlapping windows, from which
 * MeasureLoudness takes the loudest or a gated mean. SetLoudness turns the distance to the target
 * into one gain for all channels, and then bends the peaks.
 */
#include "Tools/Sounds/Synthesis/Loudness.h"

namespace
{
constexpr double kLufsOffset = -0.691;
constexpr size_t kBlocksPerWindow = 4;  // blocks of 0.1 s

struct Biquad
{
  // Both sets are already divided by the leading feedback coefficient, so Step needs no division.
  double input[3];  // coefficients of the input
  double feedback[2];
  // Memory of one signal, so each channel needs its own filter.
  double state[2] = {};

  double Step(double sample)
  {
    const double output = input[0] * sample + state[0];
    // Uses the old second state, so it has to run before the next line replaces that.
    state[0] = input[1] * sample - feedback[0] * output + state[1];
    state[1] = input[2] * sample - feedback[1] * output;
    return output;
  }
};

// These functions make the two stages of the K-weighting for our sample rate.
Biquad MakeHeadShelf()
{
  const double k = std::tan(kHalfTurn * 1681.974f / kSampleRate), quality = 0.7071752;
  // Low tones pass with gain 1 and high ones with 1.585, which is 4 dB.
  const double high = 1.58486470, middle = std::pow(high, 0.49966677) * k / quality;
  const double norm = 1 + k / quality + k * k;
  return {{(high + middle + k * k) / norm, 2 * (k * k - high) / norm, (high - middle + k * k) / norm},
          {2 * (k * k - 1) / norm, (1 - k / quality + k * k) / norm}};
}

Biquad MakeRumbleCut()
{
  const double k = std::tan(kHalfTurn * 38.13547f / kSampleRate), quality = 0.5003270;
  const double norm = 1 + k / quality + k * k;
  // The input coefficients add up to 0, so a constant offset is removed.
  return {{1, -2, 1}, {2 * (k * k - 1) / norm, (1 - k / quality + k * k) / norm}};
}

// Returns the weighted power of overlapping windows, summed over the channels.
std::vector<double> MeasureWindows(const std::vector<const Wave*>& channels)
{
  const size_t blockLength = ToSamples(0.1f);
  std::vector<double> windows;
  for (const Wave* wave : channels)
  {
    std::vector<double> blocks(wave->size() / blockLength + 1);
    Biquad shelf = MakeHeadShelf(), cut = MakeRumbleCut();
    for (size_t i = 0; i < wave->size(); ++i)
    {
      const double weighted = cut.Step(shelf.Step((*wave)[i] + 1e-30));  // the offset avoids denormal numbers
      blocks[i / blockLength] += weighted * weighted;
    }
    windows.resize(std::max(windows.size(), blocks.size()));
    // Each block counts for its own window and the next three: block 5 goes into windows 5 to 8.
    // The first three windows are only partly filled, but still divided by the full length.
    for (size_t block = 0; block < blocks.size(); ++block)
      for (size_t window = block; window < std::min(block + kBlocksPerWindow, windows.size()); ++window)
        windows[window] += blocks[block] / static_cast<double>(blockLength * kBlocksPerWindow);
  }
  return windows;
}

double GetMeanAbove(const std::vector<double>& windows, double gate)
{
  double sum = 0;
  int count = 0;
  for (const double power : windows)
    if (power > gate)
    {
      sum += power;
      ++count;
    }
  return sum / std::max(count, 1);
}

float BendPeak(float sample)
{
  constexpr float kKnee = 0.6f, kRange = 0.24f;
  const float size = std::fabs(sample);
  // A sample of 0.5 stays as it is, 1.0 becomes 0.82, and the limit is 0.84.
  return size < kKnee ? sample : std::copysign(kKnee + kRange * std::tanh((size - kKnee) / kRange), sample);
}
}

float MeasureLoudness(const std::vector<const Wave*>& channels, LoudnessSpan span)
{
  const std::vector<double> windows = MeasureWindows(channels);
  // The gate is -70 LUFS as a power. The second gate below lies 10 dB under the mean of what
  // passes the first, so pauses don't lower the result.
  const double absoluteGate = std::pow(10, (-70 - kLufsOffset) / 10);
  const double power = span == LoudnessSpan::LoudestMoment
                           ? std::ranges::max(windows)
                           : GetMeanAbove(windows, std::max(absoluteGate, GetMeanAbove(windows, absoluteGate) / 10));
  // The small addend keeps silence finite, at about -120.7.
  return static_cast<float>(kLufsOffset + 10 * std::log10(power + 1e-12));
}

void SetLoudness(const std::vector<Wave*>& channels, float lufs, LoudnessSpan span)
{
  const float gain = FromDecibels(lufs - MeasureLoudness({channels.begin(), channels.end()}, span));
  for (Wave* wave : channels)
    for (float& sample : *wave)
      sample = BendPeak(sample * gain);
}

void TrimSilence(const std::vector<Wave*>& channels)
{
  constexpr size_t kShortest = 2000, kFade = 900;  // samples
  const float threshold = GetPeak(*channels[0]) * 0.0008f;
  // All channels share the end of the last one that is still audible, and keep equal lengths. The
  // start value is the least length, and has to exceed the fade, which counts backwards from the
  // end.
  size_t end = kShortest;
  for (const Wave* wave : channels)
    for (size_t i = wave->size(); i > end; --i)
      if (std::fabs((*wave)[i - 1]) > threshold)
        end = i;
  for (Wave* wave : channels)
  {
    wave->resize(end);
    for (size_t i = 0; i < kFade; ++i)
      (*wave)[end - 1 - i] *= GetShare(i, kFade);
  }
}
