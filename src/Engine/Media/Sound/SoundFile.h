#pragma once

#include "Engine/Media/Sound/SampleSource.h"
#include "Engine/Media/Sound/SoundProject.h"

#include <cstdint>
#include <memory>

class VSoundBuffer;

// Reads a sound file from any position.
class VSoundReader : public VSampleSource
{
public:
  virtual bool Seek(int64_t frame) = 0;
};

// A sound in memory. Short sounds are decoded; longer ones stay as the bytes of their file and are streamed.
class VSoundFile : public std::enable_shared_from_this<VSoundFile>
{
public:
  static constexpr double kStreamedLength = 10.0;  // seconds; files of at least this length are streamed

  // Reads WAV or Ogg Vorbis; null for anything else.
  static std::shared_ptr<VSoundFile> Decode(std::vector<uint8_t> bytes);
  static std::shared_ptr<VSoundFile> Generate(VSoundWave wave, float frequency, float seconds);

  int GetChannelCount() const { return m_ChannelCount; }  // 1 or 2
  int GetSampleRate() const { return m_SampleRate; }
  int64_t GetFrameCount() const { return m_FrameCount; }                                 // above 0
  double GetLength() const { return static_cast<double>(m_FrameCount) / m_SampleRate; }  // seconds
  bool IsStreamed() const { return m_Samples.empty(); }

  std::unique_ptr<VSoundReader> OpenReader() const;  // the reader keeps the file alive
  // Returns the samples in the sound device, which must stay open as long as the file lives. Not for streamed files.
  std::shared_ptr<VSoundBuffer> GetBuffer(bool asMono);

private:
  int m_ChannelCount = 1;
  int m_SampleRate = VSoundManager::kMixRate;
  int64_t m_FrameCount = 0;
  std::vector<float> m_Samples;  // interleaved
  std::vector<uint8_t> m_Bytes;
  std::shared_ptr<VSoundBuffer> m_Buffers[2];  // the original and its mono version
};
