#pragma once

#include <algorithm>
#include <cmath>
#include <span>

// Replaces bad values in decoded samples: a damaged file may hold anything, and one NaN would silence the whole mix.
inline void LimitSamples(std::span<float> samples)
{
  for (float& sample : samples)
    sample = std::isnan(sample) ? 0.0f : std::clamp(sample, -2.0f, 2.0f);
}

// Produces mono or stereo samples on demand. Once it plays, only the streaming thread reads from it.
class VSampleSource
{
public:
  virtual ~VSampleSource() = default;

  virtual int GetChannelCount() const = 0;
  virtual int GetSampleRate() const = 0;
  // Fills the buffer with interleaved samples and returns their count. A smaller count than the buffer's size means the
  // end or an error.
  virtual size_t Read(std::span<float> samples) = 0;
};
