#pragma once

#include <span>

// Produces mono or stereo samples on demand. Once it plays, only the streaming thread reads from it.
class VSampleSource
{
public:
  virtual ~VSampleSource() = default;

  virtual int GetChannelCount() const = 0;
  virtual int GetSampleRate() const = 0;
  // Fills the buffer with interleaved samples and returns their count. Fewer than its size mean the end or an error.
  virtual size_t Read(std::span<float> samples) = 0;
};
