/*
 * Splits a file in memory into chunks with an ID and a length, and builds such a file from chunks.
 * Both directions use the same headers and start every chunk at a multiple of four bytes. Reading
 * checks each length against the bytes that remain before it copies anything, and gives either all
 * chunks or none.
 */
#include "Engine/Base/Files/ChunkFile.h"

#include "Engine/Base/Error.h"

#include <algorithm>
#include <cstring>

namespace
{
constexpr char kMagic[4] = {'V', 'G', 'R', '1'};
constexpr size_t kAlignment = 4;

struct FileHeader
{
  char magic[4];
  uint32_t fileSize;
  uint32_t chunkCount;
};

struct ChunkHeader
{
  char id[4];
  uint32_t length;
};

template <typename Header>
bool TakeHeader(std::span<const uint8_t> file, size_t& position, Header& header)
{
  // The position can lie past the end, because aligning after the last chunk may step over it.
  // Testing that first keeps the unsigned subtraction from wrapping round.
  if (position > file.size() || file.size() - position < sizeof header)
    return false;
  std::memcpy(&header, file.data() + position, sizeof header);
  position += sizeof header;
  return true;
}

size_t Align(size_t position)
{
  // 5 becomes 8, and 8 stays 8.
  return (position + kAlignment - 1) / kAlignment * kAlignment;
}

bool TakeChunks(std::span<const uint8_t> file, std::vector<VChunk>& chunks)
{
  FileHeader header;
  size_t position = 0;
  // The stored size must match exactly, so a file that was cut short or has bytes appended is
  // refused.
  if (!TakeHeader(file, position, header) || std::memcmp(header.magic, kMagic, sizeof kMagic) != 0 ||
      header.fileSize != file.size())
    return false;
  for (uint32_t i = 0; i < header.chunkCount; ++i)
  {
    ChunkHeader chunk;
    // Compares with what remains instead of adding to the position, so a huge length can't
    // overflow.
    if (!TakeHeader(file, position, chunk) || chunk.length > file.size() - position)
      return false;
    const uint8_t* data = file.data() + position;
    chunks.push_back({{chunk.id[0], chunk.id[1], chunk.id[2], chunk.id[3]}, {data, data + chunk.length}});
    position = Align(position + chunk.length);
  }
  return true;
}

void Append(std::vector<uint8_t>& file, const void* data, size_t size)
{
  const uint8_t* bytes = static_cast<const uint8_t*>(data);
  file.insert(file.end(), bytes, bytes + size);
}
}

bool ReadChunks(std::span<const uint8_t> file, const char* fileName, std::vector<VChunk>& chunks)
{
  chunks.clear();
  if (TakeChunks(file, chunks))
    return true;
  VisError_cl::Warning("ReadChunks: %s is damaged or no model file", fileName);
  // Drops the chunks that were read before the damage.
  chunks.clear();
  return false;
}

std::vector<uint8_t> WriteChunks(std::span<const VChunk> chunks)
{
  FileHeader header{{}, 0, static_cast<uint32_t>(chunks.size())};
  std::memcpy(header.magic, kMagic, sizeof kMagic);
  std::vector<uint8_t> file;
  Append(file, &header, sizeof header);
  for (const VChunk& chunk : chunks)
  {
    Append(file, chunk.id, 4);
    // The length leaves out the padding that follows; the reader works that out by aligning, too.
    const uint32_t length = static_cast<uint32_t>(chunk.data.size());
    Append(file, &length, sizeof length);
    Append(file, chunk.data.data(), chunk.data.size());
    file.resize(Align(file.size()));
  }
  // The size is known only now, so the header written first with 0 is overwritten.
  header.fileSize = static_cast<uint32_t>(file.size());
  std::memcpy(file.data(), &header, sizeof header);
  return file;
}

void ExchangeShortText(VArchive& archive, VString& text)
{
  constexpr int kLongest = 0xffff;
  // Longer texts are cut to 65535 bytes when saved. On loading, the value read replaces this one.
  uint16_t length = static_cast<uint16_t>(std::min(text.GetLength(), kLongest));
  archive.ExchangeRaw(&length, sizeof length);
  std::string bytes = archive.IsSaving() ? std::string(text.View().substr(0, length)) : std::string(length, '\0');
  archive.ExchangeRaw(bytes.data(), bytes.size());
  // After a failed read the bytes mean nothing, so the text becomes empty.
  if (archive.IsLoading())
    text = archive.HasFailed() ? VString() : VString(std::move(bytes));
}
