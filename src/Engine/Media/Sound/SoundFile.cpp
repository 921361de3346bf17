/*
 * Turns WAV or Ogg bytes, or a generated wave, into samples for the sound device. Decode keeps a
 * long file encoded, to be decoded piece by piece while it is read, and decodes a shorter one at
 * once. OpenReader gives each caller its own read position and works for both kinds; GetBuffer
 * needs the decoded samples.
 */
#include "Engine/Media/Sound/SoundFile.h"

#include "Engine/Base/Assert.h"
#include "Engine/Media/Sound/SoundDevice.h"

#include <algorithm>
#include <numbers>
#include <numeric>
#include <random>

#include <sndfile.h>

namespace
{
constexpr int kLowestSampleRate = 4000;
constexpr int kHighestSampleRate = 192000;
constexpr int kLongestFile = 6 * 3600;  // seconds; a header that claims more is damaged
constexpr float kWaveAmplitude = 0.1f;

// Decodes from memory through libsndfile, which fetches the bytes with the static functions below.
// Without an owner, the caller must keep the bytes alive for as long as the reader.
class EncodedReader final : public VSoundReader
{
public:
  EncodedReader(std::span<const uint8_t> bytes, std::shared_ptr<const void> owner)
      : m_Bytes(bytes),
        m_Owner(std::move(owner))
  {
    static SF_VIRTUAL_IO s_Access = {GetSize, SeekByte, ReadBytes, nullptr, GetPosition};
    // The library keeps this pointer for its callbacks, so the reader must stay at its address.
    m_File = sf_open_virtual(&s_Access, SFM_READ, &m_Info, this);
  }
  ~EncodedReader() override
  {
    if (m_File)
      sf_close(m_File);
  }

  bool IsPlayable() const
  {
    // Must be checked before anything else is called, as the file is null when the library cannot
    // open the bytes.
    return m_File && m_Info.channels <= 2 && m_Info.samplerate >= kLowestSampleRate &&
           m_Info.samplerate <= kHighestSampleRate && m_Info.frames > 0;
  }
  // Returns the count in the header. If that is implausible, as in an Ogg file that was cut off, counts the frames that
  // can be decoded.
  int64_t MeasureFrameCount()
  {
    // At 44100 Hz the limit is 21600 * 44100, about 953 million frames.
    const int64_t limit = int64_t{kLongestFile} * m_Info.samplerate;
    if (m_Info.frames <= limit)
      return m_Info.frames;
    std::vector<float> block(8192);
    int64_t frames = 0;
    // A read that does not fill the block marks the end. Counting moves the read position, so
    // Decode opens a second reader for the samples.
    for (size_t count = block.size(); count == block.size() && frames < limit;)
      frames += static_cast<int64_t>(count = Read(block)) / m_Info.channels;
    return frames;
  }

  int GetChannelCount() const override { return m_Info.channels; }
  int GetSampleRate() const override { return m_Info.samplerate; }
  bool Seek(int64_t frame) override { return sf_seek(m_File, frame, SEEK_SET) == frame; }
  // The buffer's size must be a multiple of the channel count. An error counts as zero samples.
  size_t Read(std::span<float> samples) override
  {
    const auto count =
        static_cast<size_t>(std::max<sf_count_t>(0, sf_read_float(m_File, samples.data(), std::ssize(samples))));
    LimitSamples(samples.first(count));
    return count;
  }

private:
  static EncodedReader& From(void* user) { return *static_cast<EncodedReader*>(user); }
  static sf_count_t GetSize(void* user) { return std::ssize(From(user).m_Bytes); }
  static sf_count_t GetPosition(void* user) { return From(user).m_Position; }
  static sf_count_t SeekByte(sf_count_t offset, int origin, void* user)
  {
    const sf_count_t size = GetSize(user);
    const sf_count_t base = origin == SEEK_SET ? 0 : origin == SEEK_CUR ? GetPosition(user) : size;
    // Keeps the position within the data, which ReadBytes relies on. With 1000 bytes and a
    // position of 900, a step of 200 ends at 1000.
    return From(user).m_Position = base + std::clamp(offset, -base, size - base);
  }
  static sf_count_t ReadBytes(void* target, sf_count_t count, void* user)
  {
    EncodedReader& reader = From(user);
    count = std::clamp<sf_count_t>(count, 0, GetSize(user) - reader.m_Position);
    std::copy_n(reader.m_Bytes.begin() + reader.m_Position, count, static_cast<uint8_t*>(target));
    reader.m_Position += count;
    return count;
  }

  std::span<const uint8_t> m_Bytes;
  std::shared_ptr<const void> m_Owner;  // owns the bytes
  sf_count_t m_Position = 0;
  SF_INFO m_Info = {};
  SNDFILE* m_File = nullptr;
};

// Reads from a file's decoded samples and shares ownership of the file, so the spans stay valid.
class DecodedReader final : public VSoundReader
{
public:
  DecodedReader(std::span<const float> samples, std::shared_ptr<const VSoundFile> file)
      : m_Samples(samples),
        m_Rest(samples),
        m_File(std::move(file))
  {}

  int GetChannelCount() const override { return m_File->GetChannelCount(); }
  int GetSampleRate() const override { return m_File->GetSampleRate(); }
  bool Seek(int64_t frame) override
  {
    // A frame past the end leaves nothing to read, so the next Read returns 0.
    m_Rest = m_Samples.subspan(std::min(m_Samples.size(), static_cast<size_t>(frame * GetChannelCount())));
    return true;
  }
  size_t Read(std::span<float> samples) override
  {
    const size_t count = std::min(samples.size(), m_Rest.size());
    std::ranges::copy(m_Rest.first(count), samples.begin());
    m_Rest = m_Rest.subspan(count);
    return count;
  }

private:
  std::span<const float> m_Samples;
  std::span<const float> m_Rest;
  std::shared_ptr<const VSoundFile> m_File;
};

// libsndfile reads dozens of formats. Outside data may only use the two formats of the game.
bool IsWavOrOgg(std::span<const uint8_t> bytes)
{
  const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  return text.starts_with("RIFF") || text.starts_with("OggS");
}
}

std::shared_ptr<VSoundFile> VSoundFile::Decode(std::vector<uint8_t> bytes)
{
  if (!IsWavOrOgg(bytes))
    return nullptr;
  // Only examines the file. It opens first so that nothing is allocated for a file that cannot be
  // played.
  EncodedReader header(bytes, nullptr);
  if (!header.IsPlayable())
    return nullptr;

  auto file = std::make_shared<VSoundFile>();
  file->m_ChannelCount = header.GetChannelCount();
  file->m_SampleRate = header.GetSampleRate();
  file->m_FrameCount = header.MeasureFrameCount();
  if (file->GetLength() >= kStreamedLength)
  {
    // Moving the vector keeps its memory in place, so the header reader still sees valid bytes
    // until it closes.
    file->m_Bytes = std::move(bytes);
    return file;
  }
  file->m_Samples.resize(static_cast<size_t>(file->m_FrameCount * file->m_ChannelCount));
  // The header may promise more than can be decoded, so the count that was really read replaces it
  // and the samples are cut to fit.
  file->m_FrameCount = static_cast<int64_t>(EncodedReader(bytes, nullptr).Read(file->m_Samples)) / file->m_ChannelCount;
  file->m_Samples.resize(static_cast<size_t>(file->m_FrameCount * file->m_ChannelCount));
  return file->m_FrameCount > 0 ? file : nullptr;
}

std::shared_ptr<VSoundFile> VSoundFile::Generate(VSoundWave wave, float frequency, float seconds)
{
  auto file = std::make_shared<VSoundFile>();
  file->m_FrameCount = std::max<int64_t>(1, std::llround(seconds * static_cast<float>(file->m_SampleRate)));
  file->m_Samples.resize(static_cast<size_t>(file->m_FrameCount));
  // The generator starts from its fixed default seed, so the noise is the same each time.
  std::minstd_rand noise;
  for (size_t i = 0; i < file->m_Samples.size(); ++i)
  {
    const double time = static_cast<double>(i) / file->m_SampleRate;
    const double value = wave == VSoundWave::Noise ? 2.0 * static_cast<double>(noise()) / noise.max() - 1.0
                                                   : std::sin(2.0 * std::numbers::pi * frequency * time);
    // A click fades to a thousandth of its strength by its end; halfway it is at about 0.03.
    const double envelope = wave == VSoundWave::Click ? std::pow(0.001, time / seconds) : 1.0;
    file->m_Samples[i] = static_cast<float>(kWaveAmplitude * value * envelope);
  }
  return file;
}

// The file must be held by a shared pointer, because the reader takes a share in it.
std::unique_ptr<VSoundReader> VSoundFile::OpenReader() const
{
  if (IsStreamed())
    return std::make_unique<EncodedReader>(m_Bytes, shared_from_this());
  return std::make_unique<DecodedReader>(m_Samples, shared_from_this());
}

// Creates each version on first use and keeps it for later calls. OpenAL places only mono buffers
// in space, so a stereo file needs a mixed-down version for 3D sounds.
std::shared_ptr<VSoundBuffer> VSoundFile::GetBuffer(bool asMono)
{
  V_ASSERT(!IsStreamed());
  // A mono file uses the same buffer for both requests.
  const bool mixesDown = asMono && m_ChannelCount == 2;
  std::shared_ptr<VSoundBuffer>& buffer = m_Buffers[mixesDown];
  if (buffer)
    return buffer;
  if (!mixesDown)
    return buffer = std::make_shared<VSoundBuffer>(m_Samples, m_ChannelCount, m_SampleRate);

  std::vector<float> mono(m_Samples.size() / 2);
  // Averages left and right, so the result cannot be louder than the louder channel: 0.5 and -0.1
  // give 0.2.
  for (size_t i = 0; i < mono.size(); ++i)
    mono[i] = std::midpoint(m_Samples[2 * i], m_Samples[2 * i + 1]);
  return buffer = std::make_shared<VSoundBuffer>(mono, 1, m_SampleRate);
}
