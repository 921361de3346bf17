/*
 * Plays samples through OpenAL with a fixed pool of voices. AcquireVoice hands a voice out;
 * ReleaseVoice and LetRingOut park it until Advance finds that its time is up or its sound has
 * ended. Streams need regular refills, which come from a background thread on a real device and
 * from the mixing loop on the loopback, so each voice guards its stream with a lock. If no real
 * device opens, the loopback takes its place and Advance mixes into memory.
 */
#include "Engine/Media/Sound/SoundDevice.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Tasks.h"

#include <algorithm>

#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <AL/efx.h>

namespace
{
constexpr int kSpareVoices = 16;  // voices for videos, and for released voices that still ring
constexpr float kMaxVoiceGain = 4.0f;
constexpr float kMuteSeconds = 0.06f;    // the mixer ramps a gain down within one of its periods, which is shorter
constexpr float kRingOutSeconds = 0.5f;  // longer than the device can lag behind the game's time
constexpr int kRefillMilliseconds = 15;
constexpr float kMetersPerUnit = 0.01f;

// OpenAL copies the samples, so the caller may reuse or drop its memory right after the call.
void FillBuffer(ALuint buffer, std::span<const float> samples, int channelCount, int sampleRate)
{
  alBufferData(buffer, channelCount == 1 ? AL_FORMAT_MONO_FLOAT32 : AL_FORMAT_STEREO_FLOAT32, samples.data(),
               static_cast<ALsizei>(samples.size_bytes()), sampleRate);
}

// OpenAL's default, linear resampling, dulls every sound whose pitch varies or whose rate is not the device's.
ALint FindCubicResampler()
{
  for (ALint index = 0; index < alGetInteger(AL_NUM_RESAMPLERS_SOFT); ++index)
    if (VString(alGetStringiSOFT(AL_RESAMPLER_NAME_SOFT, index)).BeginsWith("Cubic"))
      return index;
  return alGetInteger(AL_DEFAULT_RESAMPLER_SOFT);
}

ALint GetSourceInteger(ALuint source, ALenum name)
{
  ALint value = 0;
  alGetSourcei(source, name, &value);
  return value;
}
}

// Buffer

VSoundBuffer::VSoundBuffer(std::span<const float> samples, int channelCount, int sampleRate)
{
  alGenBuffers(1, &m_Handle);
  FillBuffer(m_Handle, samples, channelCount, sampleRate);
}

VSoundBuffer::~VSoundBuffer()
{
  alDeleteBuffers(1, &m_Handle);
}

// Voice

float VVoiceSettings::GetGainAt(const hkvVec3& listener) const
{
  if (!position)
    return gain;
  // Full gain up to the minimum distance, then a straight line down to zero at the maximum. With
  // distances 100 and 1100, a listener 600 away gets (1100 - 600) / 1000, half the gain. The
  // maximum must be greater than the minimum.
  return gain * std::clamp((maxDistance - position->GetDistanceTo(listener)) / (maxDistance - minDistance), 0.0f, 1.0f);
}

VSoundVoice::VSoundVoice(unsigned int reverbSlot) : m_ReverbSlot(reverbSlot)
{
  alGenSources(1, &m_Source);
  // OpenAL limits a source's gain to 1 by default, which would cut off louder settings.
  alSourcef(m_Source, AL_MAX_GAIN, kMaxVoiceGain);
  alSourcei(m_Source, AL_DIRECT_CHANNELS_SOFT, AL_TRUE);  // plays stereo files on the speakers without changes
  alSourcei(m_Source, AL_SOURCE_RESAMPLER_SOFT, FindCubicResampler());
  alGenBuffers(kBlockCount, m_Blocks.data());
  // Without a reverb slot the filter handle stays 0, and Apply then leaves out all filter calls.
  if (!m_ReverbSlot)
    return;
  alGenFilters(1, &m_Filter);
  alFilteri(m_Filter, AL_FILTER_TYPE, AL_FILTER_LOWPASS);
}

VSoundVoice::~VSoundVoice()
{
  Stop();
  alDeleteSources(1, &m_Source);
  alDeleteBuffers(kBlockCount, m_Blocks.data());
  if (m_Filter)
    alDeleteFilters(1, &m_Filter);
}

void VSoundVoice::Apply(const VVoiceSettings& settings, const hkvVec3& listener)
{
  // Must come before the early return: the radius depends on the listener, who can move while the
  // settings stay the same.
  ApplyWidth(settings, listener);
  if (m_Settings == settings)
    return;
  alSourcef(m_Source, AL_GAIN, settings.gain);
  alSourcef(m_Source, AL_PITCH, settings.pitch);
  if (!m_Settings || m_Settings->position != settings.position)
    ApplySpace(settings);
  if (m_Filter && (!m_Settings || m_Settings->lowpass != settings.lowpass))
    ApplyLowpass(settings);
  m_Settings = settings;
}

void VSoundVoice::ApplySpace(const VVoiceSettings& settings)
{
  // A 2D sound sits at the listener's own position, so neither distance nor direction changes it.
  const hkvVec3 position = settings.position.value_or(hkvVec3());
  alSourcei(m_Source, AL_SOURCE_RELATIVE, !settings.position);
  alSource3f(m_Source, AL_POSITION, position.x, position.y, position.z);
  alSourcef(m_Source, AL_REFERENCE_DISTANCE, settings.minDistance);
  alSourcef(m_Source, AL_MAX_DISTANCE, settings.maxDistance);
  alSourcef(m_Source, AL_ROOM_ROLLOFF_FACTOR, 1.0f);  // silences the reverb, too, at the maximum distance
}

// Gives each sound the width of something large. A point at the side would be heard by one ear only, which is
// unpleasant on headphones.
void VSoundVoice::ApplyWidth(const VVoiceSettings& settings, const hkvVec3& listener)
{
  constexpr float kWidth = 0.966f;  // radius over distance: 150 degrees
  // The radius grows with the distance to keep the angle constant: a sound 1000 units away gets a
  // radius of 966.
  const float radius = settings.position ? kWidth * settings.position->GetDistanceTo(listener) : 0.0f;
  if (radius != std::exchange(m_Radius, radius))
    alSourcef(m_Source, AL_SOURCE_RADIUS, radius);
}

void VSoundVoice::ApplyLowpass(const VVoiceSettings& settings)
{
  alFilterf(m_Filter, AL_LOWPASS_GAINHF, settings.lowpass);
  const auto filter = static_cast<ALint>(settings.lowpass < 1.0f ? m_Filter : AL_FILTER_NULL);
  const auto slot = static_cast<ALint>(settings.position ? m_ReverbSlot : AL_EFFECTSLOT_NULL);
  // A source takes over the filter's values when the filter is attached, so each change of the
  // filter needs these calls again.
  alSourcei(m_Source, AL_DIRECT_FILTER, filter);
  alSource3i(m_Source, AL_AUXILIARY_SEND_FILTER, slot, 0, filter);
}

void VSoundVoice::PlayBuffer(std::shared_ptr<VSoundBuffer> buffer, bool loops, double startSeconds)
{
  // The voice shares ownership because OpenAL refuses to delete a buffer that is still attached to
  // a source.
  m_Buffer = std::move(buffer);
  alSourcei(m_Source, AL_BUFFER, static_cast<ALint>(m_Buffer->GetHandle()));
  alSourcei(m_Source, AL_LOOPING, loops);
  alSourcef(m_Source, AL_SEC_OFFSET, static_cast<float>(startSeconds));
  alSourcePlay(m_Source);
}

// Expects a voice whose source has no buffers left, as after Stop. The first Refill fills the
// queue and starts the source.
void VSoundVoice::PlayStream(std::shared_ptr<VSampleSource> source)
{
  {
    const std::lock_guard lock(m_StreamLock);
    m_Stream = std::move(source);
    m_HasStreamEnded = false;
    m_QueuedBlocks = m_PlayedBlocks = 0;
    // A looping source never reports blocks as processed, so its queue could not be refilled.
    alSourcei(m_Source, AL_LOOPING, AL_FALSE);
  }
  // Outside the block above, because Refill takes the same lock and the mutex is not recursive.
  Refill();
}

void VSoundVoice::Mute()
{
  alSourcef(m_Source, AL_GAIN, 0.0f);
  // Forgets the settings, so that the next Apply sends the gain again even if its settings equal
  // the old ones.
  m_Settings.reset();
}

// Makes the voice ready for another sound. The lock keeps Refill from queueing a block halfway
// through.
void VSoundVoice::Stop()
{
  const std::lock_guard lock(m_StreamLock);
  // OpenAL lets go of a source's buffers only while it is not playing, so the rewind precedes the
  // detaching, and the buffer is released last.
  alSourceRewind(m_Source);
  alSourcei(m_Source, AL_BUFFER, AL_NONE);
  m_Stream = nullptr;
  m_Buffer = nullptr;
  m_Settings.reset();
}

bool VSoundVoice::IsSounding() const
{
  return GetSourceInteger(m_Source, AL_SOURCE_STATE) == AL_PLAYING;
}

std::optional<double> VSoundVoice::GetHeardStreamTime() const
{
  // The lock keeps the block count and the offset consistent: if Refill removed a block between
  // the two reads, the time would jump by a block.
  const std::lock_guard lock(m_StreamLock);
  double offsetAndLatency[2] = {};
  alGetSourcedvSOFT(m_Source, AL_SEC_OFFSET_LATENCY_SOFT, offsetAndLatency);
  if (!m_Stream || !IsSounding())
    return std::nullopt;
  // The source's offset counts from the oldest block still in its queue, so the removed blocks are
  // added. After 10 blocks at 48 kHz, with an offset of 0.05 s and a latency of 0.02 s, the result
  // is 0.427 + 0.03 = 0.457 s.
  return static_cast<double>(m_PlayedBlocks) * kBlockFrames / m_Stream->GetSampleRate() + offsetAndLatency[0] -
         offsetAndLatency[1];
}

void VSoundVoice::Refill()
{
  const std::lock_guard lock(m_StreamLock);
  if (!m_Stream)
    return;
  // Must come first: a source that stops later still has played blocks in its queue.
  const bool hasRunDry = !IsSounding();
  // Removes the blocks that have been played, which makes their handles free for QueueBlock.
  for (int count = GetSourceInteger(m_Source, AL_BUFFERS_PROCESSED); count > 0; --count, ++m_PlayedBlocks)
  {
    ALuint block = 0;
    alSourceUnqueueBuffers(m_Source, 1, &block);
  }
  // Keeps up to 8 blocks in the queue, which is 16384 frames or about 0.34 s at 48 kHz.
  while (!m_HasStreamEnded && m_QueuedBlocks - m_PlayedBlocks < kBlockCount)
    m_HasStreamEnded = !QueueBlock();
  // Starts a new stream, and restarts one whose source stopped because its blocks came too late.
  // After the last block both counts are equal, so a finished stream stays silent.
  if (hasRunDry && m_QueuedBlocks > m_PlayedBlocks)
    alSourcePlay(m_Source);
}

// Returns false at the end of the stream.
bool VSoundVoice::QueueBlock()
{
  // Has room for a stereo block; a mono stream uses the first half.
  std::array<float, 2 * kBlockFrames> storage;
  const std::span samples(storage.data(), kBlockFrames * static_cast<size_t>(m_Stream->GetChannelCount()));
  const size_t count = m_Stream->Read(samples);
  if (count == 0)
    return false;
  // Fewer than 8 blocks are queued here and they leave in order, so this handle is free. Block 9,
  // for example, uses handle 1 again.
  const ALuint block = m_Blocks[static_cast<size_t>(m_QueuedBlocks++ % kBlockCount)];
  FillBuffer(block, samples.first(count), m_Stream->GetChannelCount(), m_Stream->GetSampleRate());
  alSourceQueueBuffers(m_Source, 1, &block);
  // A short block is still played, but it is the last one. If the stream ends exactly with a full
  // block, the next call reads nothing and reports the end.
  return count == samples.size();
}

// Device

struct VSoundDevice::Backend
{
  static std::unique_ptr<Backend> Open(VSoundOutput output);
  ~Backend();
  bool IsConnected() const;

  bool isLoopback = false;
  ALCdevice* device = nullptr;
  ALCcontext* context = nullptr;
  ALuint reverb = 0;
  ALuint reverbSlot = 0;
};

// Returns null on failure; the destructor then cleans up whatever was already opened.
std::unique_ptr<VSoundDevice::Backend> VSoundDevice::Backend::Open(VSoundOutput output)
{
  auto backend = std::make_unique<Backend>();
  backend->isLoopback = output == VSoundOutput::Loopback;
  backend->device = backend->isLoopback ? alcLoopbackOpenDeviceSOFT(nullptr) : alcOpenDevice(nullptr);
  if (!backend->device)
    return nullptr;

  std::vector<ALCint> attributes = {ALC_MONO_SOURCES,        VSoundManager::kMaxVoices + kSpareVoices,
                                    ALC_MAX_AUXILIARY_SENDS, 1,
                                    ALC_OUTPUT_LIMITER_SOFT, ALC_TRUE};
  // The loopback has no hardware that dictates a format, so it must be given one. It matches the
  // interleaved stereo floats of the mix.
  if (backend->isLoopback)
    attributes.insert(attributes.end(),
                      {ALC_FREQUENCY, VSoundManager::kMixRate, ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT,
                       ALC_FORMAT_TYPE_SOFT, ALC_FLOAT_SOFT, ALC_HRTF_SOFT, ALC_FALSE});
  // OpenAL reads the attributes in pairs up to this zero.
  attributes.push_back(0);
  backend->context = alcCreateContext(backend->device, attributes.data());
  if (!backend->context || !alcMakeContextCurrent(backend->context))
    return nullptr;

  alDistanceModel(AL_LINEAR_DISTANCE_CLAMPED);
  // Without the effects extension the slot stays 0, which the voices and SetReverb take as having
  // no reverb.
  if (alcIsExtensionPresent(backend->device, ALC_EXT_EFX_NAME))
  {
    alListenerf(AL_METERS_PER_UNIT, kMetersPerUnit);
    // Units per second; the reverb fades with the time that a sound has travelled.
    alSpeedOfSound(343.3f / kMetersPerUnit);
    alGenEffects(1, &backend->reverb);
    alEffecti(backend->reverb, AL_EFFECT_TYPE, AL_EFFECT_REVERB);
    alGenAuxiliaryEffectSlots(1, &backend->reverbSlot);
  }
  return backend;
}

VSoundDevice::Backend::~Backend()
{
  // The slot uses the effect, so it goes first, and both need the context to be current. A device
  // can be closed only after its context is destroyed.
  if (reverbSlot)
  {
    alDeleteAuxiliaryEffectSlots(1, &reverbSlot);
    alDeleteEffects(1, &reverb);
  }
  alcMakeContextCurrent(nullptr);
  if (context)
    alcDestroyContext(context);
  if (device)
    alcCloseDevice(device);
}

bool VSoundDevice::Backend::IsConnected() const
{
  ALCint isConnected = ALC_TRUE;
  alcGetIntegerv(device, ALC_CONNECTED, 1, &isConnected);
  return isConnected == ALC_TRUE;
}

class VSoundDevice::StreamingThread final : public VBackgroundThread
{
public:
  explicit StreamingThread(VSoundDevice& device) : VBackgroundThread("Sound streams"), m_Device(device) { Start(); }
  // Joins here, before the base class is destroyed, because the thread still runs this class's
  // code until then.
  ~StreamingThread() override
  {
    AskToEnd();
    Join();
  }

private:
  void Run() override
  {
    // Stops when the device is unplugged: it would report every block as played at once, and decoding would never end.
    for (; !IsEndAsked() && m_Device.m_Backend->IsConnected(); VSleep(kRefillMilliseconds))
      m_Device.RefillStreams();
  }

  VSoundDevice& m_Device;
};

std::unique_ptr<VSoundDevice> VSoundDevice::Open(VSoundOutput output)
{
  if (std::unique_ptr<Backend> backend = Backend::Open(output))
    return std::unique_ptr<VSoundDevice>(new VSoundDevice(std::move(backend)));
  if (output == VSoundOutput::Loopback)
    return nullptr;
  VisError_cl::Warning("VSoundManager::Initialize: no sound device; the game runs silently");
  // Recurses only once, since a loopback that fails returns null above.
  return Open(VSoundOutput::Loopback);
}

VSoundDevice::VSoundDevice(std::unique_ptr<Backend> backend) : m_Backend(std::move(backend))
{
  // A deque never moves its elements while it grows at the end, so the pointers in the free list
  // stay valid.
  for (int i = 0; i < VSoundManager::kMaxVoices + kSpareVoices; ++i)
    m_Free.push_back(&m_Voices.emplace_back(m_Backend->reverbSlot));
  // Comes last, because the thread walks through the voices as soon as it starts.
  if (!IsLoopback())
    m_StreamingThread = std::make_unique<StreamingThread>(*this);
}

// Members are destroyed in reverse order: the thread ends first, then the voices delete their
// sources, and the backend closes the context last. The declarations must keep this order.
VSoundDevice::~VSoundDevice() = default;

bool VSoundDevice::IsLoopback() const
{
  return m_Backend->isLoopback;
}

void VSoundDevice::Advance(float seconds)
{
  if (IsLoopback())
    MixIntoMemory(seconds);
  // A voice becomes free when its time is up or its sound has ended, whichever comes first. At 60
  // updates per second, a muted voice with 0.06 s left is stopped in the fourth update at the
  // latest.
  std::erase_if(m_Released, [&](ReleasedVoice& released) {
    released.secondsLeft -= seconds;
    if (released.secondsLeft > 0.0f && released.voice->IsSounding())
      return false;
    released.voice->Stop();
    m_Free.push_back(released.voice);
    return true;
  });
}

void VSoundDevice::RefillStreams()
{
  for (VSoundVoice& voice : m_Voices)
    voice.Refill();
}

void VSoundDevice::MixIntoMemory(float seconds)
{
  constexpr size_t kFramesPerStep = 1024;  // small enough that no stream runs dry
  m_UnmixedFrames += static_cast<double>(seconds) * VSoundManager::kMixRate;
  const auto frames = static_cast<size_t>(m_UnmixedFrames);
  // Carries the fraction over, so that rounding does not make the mix drift from the game's time:
  // 800.4 frames mix 800 and leave 0.4.
  m_UnmixedFrames -= static_cast<double>(frames);
  m_Mix.resize(2 * frames);
  for (size_t frame = 0; frame < frames; frame += kFramesPerStep)
  {
    alcRenderSamplesSOFT(m_Backend->device, &m_Mix[2 * frame],
                         static_cast<ALCsizei>(std::min(kFramesPerStep, frames - frame)));
    // No thread serves the loopback, so the streams are refilled after each step.
    RefillStreams();
  }
}

// Takes the oldest released voice if none is free, cutting off its remaining sound instead of
// refusing the new one.
VSoundVoice* VSoundDevice::AcquireVoice()
{
  if (m_Free.empty() && !m_Released.empty())
  {
    m_Released.front().voice->Stop();
    m_Free.push_back(m_Released.front().voice);
    m_Released.erase(m_Released.begin());
  }
  if (m_Free.empty())
    return nullptr;
  VSoundVoice* voice = m_Free.back();
  m_Free.pop_back();
  return voice;
}

// The caller must not use the voice afterwards. It keeps running without gain until Advance stops
// it.
void VSoundDevice::ReleaseVoice(VSoundVoice* voice)
{
  voice->Mute();
  m_Released.push_back({voice, kMuteSeconds});
}

// Unlike ReleaseVoice, leaves the gain as it is, so the queued samples are still heard.
void VSoundDevice::LetRingOut(VSoundVoice* voice)
{
  m_Released.push_back({voice, kRingOutSeconds});
}

void VSoundDevice::SetListener(const hkvVec3& position, const hkvVec3& forward, const hkvVec3& up)
{
  m_Listener = position;
  const ALfloat orientation[] = {forward.x, forward.y, forward.z, up.x, up.y, up.z};
  alListener3f(AL_POSITION, position.x, position.y, position.z);
  alListenerfv(AL_ORIENTATION, orientation);
}

void VSoundDevice::SetReverb(const VSoundEnvironment& environment)
{
  if (!m_Backend->reverbSlot)
    return;
  const std::pair<ALenum, float> values[] = {{AL_REVERB_DECAY_TIME, environment.decay},
                                             {AL_REVERB_GAIN, environment.gain},
                                             {AL_REVERB_GAINHF, environment.lowpass},
                                             {AL_REVERB_REFLECTIONS_GAIN, environment.echoGain},
                                             {AL_REVERB_REFLECTIONS_DELAY, environment.echoDelay},
                                             {AL_REVERB_LATE_REVERB_DELAY, environment.lateDelay},
                                             {AL_REVERB_DIFFUSION, environment.diffusion},
                                             {AL_REVERB_DECAY_HFRATIO, environment.highDecay}};
  for (const auto& [name, value] : values)
    alEffectf(m_Backend->reverb, name, value);
  // The slot copies the effect's values when the effect is attached, so the new values are heard
  // only after this call.
  alAuxiliaryEffectSloti(m_Backend->reverbSlot, AL_EFFECTSLOT_EFFECT, static_cast<ALint>(m_Backend->reverb));
}
