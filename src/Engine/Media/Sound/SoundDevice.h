#pragma once

#include "Engine/Media/Sound/SampleSource.h"
#include "Engine/Media/Sound/SoundProject.h"

#include <deque>
#include <memory>
#include <mutex>

// Samples that the sound device can play.
class VSoundBuffer
{
public:
  VSoundBuffer(std::span<const float> samples, int channelCount, int sampleRate);
  ~VSoundBuffer();
  VSoundBuffer(const VSoundBuffer&) = delete;
  VSoundBuffer& operator=(const VSoundBuffer&) = delete;

  unsigned int GetHandle() const { return m_Handle; }

private:
  unsigned int m_Handle = 0;
};

struct VVoiceSettings
{
  float gain = 1.0f;
  float pitch = 1.0f;
  float lowpass = 1.0f;             // gain of the high frequencies
  std::optional<hkvVec3> position;  // empty for a 2D sound, which has no reverb either
  float minDistance = 0.0f;
  float maxDistance = 1.0f;

  float GetGainAt(const hkvVec3& listener) const;  // gain with the fall-off over distance
  bool operator==(const VVoiceSettings&) const = default;
};

// One channel of the sound device.
class VSoundVoice
{
public:
  explicit VSoundVoice(unsigned int reverbSlot);  // the slot is 0 for a device without effects
  ~VSoundVoice();

  void Apply(const VVoiceSettings& settings, const hkvVec3& listener);  // call this before the start and in each update
  void PlayBuffer(std::shared_ptr<VSoundBuffer> buffer, bool loops, double startSeconds);
  void PlayStream(std::shared_ptr<VSampleSource> source);
  void Mute();
  void Stop();

  bool IsSounding() const;
  std::optional<double> GetHeardStreamTime() const;  // seconds that have left the speakers; empty unless it is sounding
  void Refill();                                     // tops up a stream's queue; may be called from any thread

private:
  static constexpr int kBlockCount = 8;
  static constexpr size_t kBlockFrames = 2048;

  void ApplySpace(const VVoiceSettings& settings);
  void ApplyWidth(const VVoiceSettings& settings, const hkvVec3& listener);
  void ApplyLowpass(const VVoiceSettings& settings);
  bool QueueBlock();

  unsigned int m_Source = 0;
  unsigned int m_Filter = 0;
  unsigned int m_ReverbSlot;
  std::optional<VVoiceSettings> m_Settings;  // the settings that were applied last
  float m_Radius = 0.0f;                     // the source radius that was applied last
  std::shared_ptr<VSoundBuffer> m_Buffer;

  // State of the stream, protected by the lock
  mutable std::mutex m_StreamLock;
  std::shared_ptr<VSampleSource> m_Stream;
  bool m_HasStreamEnded = false;
  std::array<unsigned int, kBlockCount> m_Blocks = {};  // used as a ring
  int64_t m_QueuedBlocks = 0;                           // both counts start at 0 with the stream
  int64_t m_PlayedBlocks = 0;
};

// The output: a pool of voices, the listener and one reverb. There is at most one at a time.
class VSoundDevice
{
public:
  static std::unique_ptr<VSoundDevice> Open(VSoundOutput output);  // null when not even the loopback opens
  ~VSoundDevice();

  bool IsLoopback() const;
  void Advance(float seconds);  // frees released voices; the loopback also mixes this many seconds
  std::span<const float> GetLastMix() const { return m_Mix; }

  // Voices
  VSoundVoice* AcquireVoice();            // null when all are taken
  void ReleaseVoice(VSoundVoice* voice);  // silences the voice without a click
  void LetRingOut(VSoundVoice* voice);    // releases the voice, but lets the device play the rest of its samples

  void SetListener(const hkvVec3& position, const hkvVec3& forward, const hkvVec3& up);
  const hkvVec3& GetListener() const { return m_Listener; }
  void SetReverb(const VSoundEnvironment& environment);

private:
  struct Backend;
  class StreamingThread;
  struct ReleasedVoice
  {
    VSoundVoice* voice;
    float secondsLeft;  // time until the voice is stopped
  };

  explicit VSoundDevice(std::unique_ptr<Backend> backend);
  void RefillStreams();
  void MixIntoMemory(float seconds);

  std::unique_ptr<Backend> m_Backend;
  std::deque<VSoundVoice> m_Voices;
  std::vector<VSoundVoice*> m_Free;
  std::vector<ReleasedVoice> m_Released;               // oldest first
  std::unique_ptr<StreamingThread> m_StreamingThread;  // keeps the music going while the main thread loads
  hkvVec3 m_Listener;
  std::vector<float> m_Mix;
  double m_UnmixedFrames = 0.0;  // fraction of a frame left over from the last mix
};
