/*
 * Writes waves as 16-bit WAV or Ogg Vorbis files through libsndfile. Both writers open the file
 * with CreateSoundFile and hand it over to WriteSamples, which interleaves the channels and closes
 * the file by giving up its handle. Only then can the Ogg writer patch the finished file on disk.
 */
#include "Tools/Sounds/SoundFiles.h"

#include <cstring>
#include <filesystem>
#include <fstream>
#include <memory>
#include <numeric>

#include <ogg/ogg.h>
#include <sndfile.h>

namespace
{
using SoundFileHandle = std::unique_ptr<SNDFILE, decltype(&sf_close)>;

SoundFileHandle CreateSoundFile(const std::string& path, size_t channelCount, int format)
{
  std::filesystem::create_directories(std::filesystem::path(path).parent_path());
  SF_INFO info = {};
  info.samplerate = static_cast<int>(kSampleRate);
  info.channels = static_cast<int>(channelCount);
  info.format = format;
  // Without an open file there is no handle to ask, so the error text comes from the library's
  // global state.
  SoundFileHandle file(sf_open(path.c_str(), SFM_WRITE, &info), sf_close);
  if (!file)
    throw std::runtime_error(path + ": " + sf_strerror(nullptr));
  return file;
}

// Writes the samples in blocks, because the Vorbis encoder puts a whole block on the stack.
void WriteSamples(SoundFileHandle file, const std::string& path, const std::vector<const Wave*>& channels)
{
  constexpr size_t kBlockLength = 4096;
  // The first channel sets the length, so the others must have at least as many samples.
  const size_t length = channels[0]->size();
  for (size_t start = 0; start < length; start += kBlockLength)
  {
    Wave block;
    for (size_t i = start; i < std::min(start + kBlockLength, length); ++i)
      for (const Wave* channel : channels)
        block.push_back(std::clamp((*channel)[i], -1.0f, 1.0f));
    // The function counts single samples, not frames, which is why the size of the interleaved
    // block fits: 4096 frames in stereo are 8192 samples.
    if (sf_write_float(file.get(), block.data(), std::ssize(block)) != std::ssize(block))
      throw std::runtime_error(path + ": " + sf_strerror(file.get()));
  }
}

// Replaces the encoder's random serial number by a fixed one, so that every build writes the same file.
void FixSerialNumber(const std::string& path)
{
  constexpr size_t kHeaderSize = 27, kSerialNumber = 14;
  std::fstream file(path, std::ios::binary | std::ios::in | std::ios::out);
  std::vector<unsigned char> bytes(std::filesystem::file_size(path));
  file.read(reinterpret_cast<char*>(bytes.data()), std::ssize(bytes));
  for (size_t start = 0; start + kHeaderSize < bytes.size();)
  {
    unsigned char* header = &bytes[start];
    const size_t segmentCount = header[kHeaderSize - 1];
    // The segment table after the header lists the sizes that make up the body. Entries of 255,
    // 255 and 40 give a header of 30 bytes and a body of 550, so the next page starts 580 bytes
    // further on.
    ogg_page page = {header, static_cast<long>(kHeaderSize + segmentCount), header + kHeaderSize + segmentCount, 0};
    page.body_len = std::accumulate(header + kHeaderSize, page.body, 0L);
    std::memset(header + kSerialNumber, 0, 4);
    // The checksum covers the serial number, so decoders would reject the page without a new one.
    ogg_page_checksum_set(&page);
    start += static_cast<size_t>(page.header_len + page.body_len);
  }
  file.seekp(0);
  file.write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
}
}

void WriteWavFile(const std::string& path, const std::vector<const Wave*>& channels)
{
  WriteSamples(CreateSoundFile(path, channels.size(), SF_FORMAT_WAV | SF_FORMAT_PCM_16), path, channels);
}

void WriteOggFile(const std::string& path, const std::vector<const Wave*>& channels, double quality)
{
  SoundFileHandle file = CreateSoundFile(path, channels.size(), SF_FORMAT_OGG | SF_FORMAT_VORBIS);
  // The encoder takes the quality only before the first samples are written.
  sf_command(file.get(), SFC_SET_VBR_ENCODING_QUALITY, &quality, sizeof quality);
  WriteSamples(std::move(file), path, channels);
  FixSerialNumber(path);
}
