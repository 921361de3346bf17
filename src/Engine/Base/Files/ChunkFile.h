#pragma once

#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Types/Archive.h"

#include <span>

// "VGR1" files hold models, meshes and animations as a row of chunks. Their order counts: a chunk may belong to the one
// before it. Readers pass over chunks that they don't know.
struct VChunk
{
  char id[5] = "";  // four letters
  std::vector<uint8_t> data;

  bool Is(const char* name) const { return std::string_view(id) == name; }
};

bool ReadChunks(std::span<const uint8_t> file, const char* fileName, std::vector<VChunk>& chunks);  // or a warning
std::vector<uint8_t> WriteChunks(std::span<const VChunk> chunks);

// Texts of chunks: uint16 length and the bytes.
void ExchangeShortText(VArchive& archive, VString& text);

// The content of a chunk by the Serialize of a value.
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
bool ReadChunk(const VChunk& chunk, Value& value)  // false when it is damaged
{
  const VInStreamPtr stream = VOpenMemoryStream(chunk.data, chunk.id);
  VArchive archive(chunk.id, stream.get());
  value.Serialize(archive);
  return !archive.HasFailed();
}
