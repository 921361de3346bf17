#pragma once

#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Types/Archive.h"

#include <span>

// "VGR1" files store models, meshes and animations as a sequence of chunks. Order matters, because a chunk may belong
// to the preceding one. Readers skip unknown chunks.
struct VChunk
{
  char id[5] = "";  // four letters
  std::vector<uint8_t> data;

  bool Is(const char* name) const { return std::string_view(id) == name; }
};

// Warns and returns false on failure.
bool ReadChunks(std::span<const uint8_t> file, const char* fileName, std::vector<VChunk>& chunks);
std::vector<uint8_t> WriteChunks(std::span<const VChunk> chunks);

// Reads or writes a string in chunk format: a uint16 length, then the bytes.
void ExchangeShortText(VArchive& archive, VString& text);

// Creates a chunk from a value's Serialize.
template <VSerializable Value>
VChunk MakeChunk(const char* id, Value& value)
{
  VClipboard memory(id);
  {
    const auto stream = memory.OpenForWriting(id);
    VArchive archive(id, stream.get());
    value.Serialize(archive);
  }
  const auto written = memory.OpenForReading(id);
  VChunk chunk{{id[0], id[1], id[2], id[3]}, std::vector<uint8_t>(static_cast<size_t>(written->GetSize()))};
  written->Read(chunk.data.data(), chunk.data.size());
  return chunk;
}

template <VSerializable Value>
bool ReadChunk(const VChunk& chunk, Value& value)  // returns false if the chunk is damaged
{
  const VInStreamPtr stream = VOpenMemoryStream(chunk.data, chunk.id);
  VArchive archive(chunk.id, stream.get());
  value.Serialize(archive);
  return !archive.HasFailed();
}
