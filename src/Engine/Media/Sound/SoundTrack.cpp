/*
 * Runs one sound, or the summed layers of a stage, as a position in game time that goes on with or
 * without a voice. Prepare works out gain and pitch and must come before Sound, which applies them
 * and takes a voice if there is none. A new voice starts at the current position: a single file
 * that is not streamed plays from its buffer, anything else through the mixer. Silence drops voice
 * and mixer but keeps the position, so a later Sound continues from there.
 */
#include "Engine/Media/Sound/SoundTrack.h"

#include <algorithm>
#include <atomic>
#include <numeric>

// The speed is that of a full change by 1, so a fade from 0.5 to 0 with 2 seconds given is over
// after 1 second.
void VSoundFade::Start(float newTarget, float seconds)
{
  target = newTarget;
  if (seconds > 0.0f)
    speed = 1.0f / seconds;
  else
    value = target;
}

void VSoundFade::Advance(float seconds)
{
  // The clamp makes the value land exactly on the target, which HasFadedOut needs for its
  // comparison with 0.
  value = value < target ? std::min(target, value + speed * seconds) : std::max(target, value - speed * seconds);
}

// Streams the sum of a track's layers. All layers have the sample rate of the first.
class VSoundTrack::LayerMixer final : public VSampleSource
{
public:
  LayerMixer(const VSoundTrack& track, bool asMono)
      : m_Inputs(track.m_Layers.size()),
        m_Loops(track.m_Loops),
        m_SampleRate(track.m_Layers[0].file->GetSampleRate())
  {
    const auto startFrame = static_cast<int64_t>(track.m_Position * m_SampleRate);
    for (size_t i = 0; i < m_Inputs.size(); ++i)
    {
      const VSoundFile& file = *track.m_Layers[i].file;
      Input& input = m_Inputs[i];
      input.reader = file.OpenReader();
      // Both gains start equal, so that the first block has no ramp.
      input.gain = input.lastGain = track.m_LayerGains[i];
      // Layers loop by their own lengths: start frame 72000 in a file of 48000 frames becomes
      // frame 24000.
      const int64_t frame = m_Loops ? startFrame % file.GetFrameCount() : startFrame;
      input.hasEnded = frame >= file.GetFrameCount() || (frame > 0 && !input.reader->Seek(frame));
      if (!asMono)
        m_ChannelCount = std::max(m_ChannelCount, file.GetChannelCount());
    }
  }

  // Relaxed order is enough, because no other data is published together with the gain.
  void SetGain(size_t layer, float gain) { m_Inputs[layer].gain.store(gain, std::memory_order_relaxed); }

  int GetChannelCount() const override { return m_ChannelCount; }
  int GetSampleRate() const override { return m_SampleRate; }
  size_t Read(std::span<float> samples) override
  {
    std::ranges::fill(samples, 0.0f);
    size_t count = 0;
    for (Input& input : m_Inputs)
      count = std::max(count, Add(input, samples));
    // The longest read counts, so the stream goes on until its last layer has ended.
    return count;
  }

private:
  struct Input
  {
    std::unique_ptr<VSoundReader> reader;
    std::atomic<float> gain;
    float lastGain = 0.0f;  // gain at the end of the previous block
    bool hasEnded = false;
  };

  // Reads into the scratch buffer and returns the number of samples.
  size_t Fetch(Input& input)
  {
    const std::span target(m_Scratch);
    size_t count = input.hasEnded ? 0 : input.reader->Read(target);
    // A looping file shorter than the block is rewound several times until the block is full. A
    // read that yields nothing after the rewind ends the input, or this loop would never finish.
    while (count < target.size() && !input.hasEnded)
    {
      const size_t more = m_Loops && input.reader->Seek(0) ? input.reader->Read(target.subspan(count)) : 0;
      input.hasEnded = more == 0;
      count += more;
    }
    return count;
  }

  size_t Add(Input& input, std::span<float> samples)
  {
    const auto inputChannels = static_cast<size_t>(input.reader->GetChannelCount());
    const auto outputChannels = static_cast<size_t>(m_ChannelCount);
    // The size is converted by way of frames: 1024 samples of stereo output are 512 frames, for
    // which a mono layer delivers 512 samples.
    m_Scratch.resize(samples.size() / outputChannels * inputChannels);
    const size_t frames = Fetch(input) / inputChannels;
    // The gain moves in a straight line from the end of the previous block to the newest value,
    // because a sudden step would be heard as a click.
    const float startGain = std::exchange(input.lastGain, input.gain.load(std::memory_order_relaxed));
    const float gainStep = (input.lastGain - startGain) / static_cast<float>(std::max<size_t>(frames, 1));
    for (size_t frame = 0; frame < frames; ++frame)
    {
      const float gain = startGain + gainStep * static_cast<float>(frame);
      const float left = gain * m_Scratch[frame * inputChannels];
      // This is the last channel of the frame: the right one in stereo, and the same sample as the
      // left one in mono.
      const float right = gain * m_Scratch[(frame + 1) * inputChannels - 1];
      if (outputChannels == 1)
        samples[frame] += 0.5f * (left + right);
      else
      {
        samples[2 * frame] += left;
        samples[2 * frame + 1] += right;
      }
    }
    return frames * outputChannels;
  }

  std::vector<Input> m_Inputs;
  std::vector<float> m_Scratch;
  bool m_Loops;
  int m_SampleRate;
  int m_ChannelCount = 1;
};

VSoundTrack::VSoundTrack(std::vector<Layer> layers, float pitch, bool loops)
    : m_Layers(std::move(layers)),
      m_LayerGains(m_Layers.size(), 1.0f),
      m_Pitch(pitch),
      m_Loops(loops)
{
  for (const Layer& layer : m_Layers)
    m_Length = std::max(m_Length, layer.file->GetLength());
}

VSoundTrack::~VSoundTrack()
{
  if (m_Voice && !m_Loops && m_Position >= m_Length)
    m_Device->LetRingOut(m_Voice);  // the device is a little behind the game
  else
    Silence();
}

void VSoundTrack::Advance(float seconds)
{
  if (!m_HasStarted)
    return;
  // The position counts file time, so at pitch 2 half a second of play moves it by 1 second.
  m_Position += static_cast<double>(seconds) * m_Pitch;
  m_Position = m_Loops ? std::fmod(m_Position, m_Length) : std::min(m_Position, m_Length);
}

bool VSoundTrack::HasEnded() const
{
  // Advance wraps a looping track below its length, so such a track ends by fading out.
  return m_Position >= m_Length || m_Fade.HasFadedOut();
}

void VSoundTrack::Prepare(const VVoiceSettings& eventSettings, std::span<const float> parameters)
{
  m_HasStarted = true;
  m_Settings = eventSettings;
  m_Settings.gain *= m_Fade.value;
  m_Settings.pitch *= m_Pitch;
  for (size_t i = 0; i < m_Layers.size(); ++i)
  {
    const VSoundDefinition& sound = *m_Layers[i].sound;
    float gain = m_Layers[i].volume;
    if (sound.byParameter >= 0)
      gain *= sound.byCurve.GetValue(parameters[static_cast<size_t>(sound.byParameter)]);
    // A single sound may play from a buffer without a mixer, so its gain goes to the voice and its
    // layer gain stays 1. Setting both would apply the gain twice when it streams.
    if (m_Layers.size() == 1)
      m_Settings.gain *= gain;
    else
      m_LayerGains[i] = gain;
  }
}

void VSoundTrack::Sound(VSoundDevice& device)
{
  const bool isNew = !m_Voice;
  m_Device = &device;
  // Without a free voice the track stays silent, and the next call tries again.
  if (isNew && !(m_Voice = device.AcquireVoice()))
    return;
  m_Voice->Apply(m_Settings, device.GetListener());
  if (isNew)
    StartVoice();
  for (size_t i = 0; m_Mixer && i < m_Layers.size(); ++i)
    m_Mixer->SetGain(i, m_LayerGains[i]);
}

void VSoundTrack::StartVoice()
{
  const bool asMono = m_Settings.position.has_value();  // the device places only mono sounds
  VSoundFile& file = *m_Layers[0].file;
  if (m_Layers.size() == 1 && !file.IsStreamed())
    return m_Voice->PlayBuffer(file.GetBuffer(asMono), m_Loops, m_Position);
  // The mixer copies the position and the layer gains here, so both must be up to date by now.
  m_Mixer = std::make_shared<LayerMixer>(*this, asMono);
  m_Voice->PlayStream(m_Mixer);
}

void VSoundTrack::Silence()
{
  if (m_Voice)
    m_Device->ReleaseVoice(std::exchange(m_Voice, nullptr));
  m_Mixer = nullptr;
}
