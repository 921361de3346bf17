/*
 * Reads a range of mip levels from a stream and decodes them in a separate second step.
 * ReadZctLevels cuts the header down to the requested levels and gathers their compressed bytes in
 * one block; DecodeZctMips later turns that block into one DecodedMip per level. Entries are
 * stored from the smallest level to the largest, so levels and entries count in opposite
 * directions.
 */
#include "Game/Rendering/Streaming/ZctLevels.h"

#include "Engine/Base/Files/Files.h"
#include "Engine/Render/Images/CompressionHelper.h"

#include <algorithm>

namespace
{
// Keeps only the entries of the requested levels, with their positions in the file.
void TrimHeader(ZctHeader& header, int firstLevel, int levelCount)
{
  // Level n is entry smallestStored - n. With 10 entries, firstLevel 2 and levelCount 3,
  // firstEntry is 5 and entryCount becomes 8, so entries 5 to 7 stay, which are levels 4 to 2. A
  // width of 2048 becomes 512.
  const int smallestStored = header.entryCount - 1;
  const int skippedLevels = std::min(firstLevel, smallestStored);
  const int firstEntry = smallestStored - std::min(firstLevel + levelCount - 1, smallestStored);
  header.width = std::max(header.width >> firstLevel, 1);
  header.height = std::max(header.height >> firstLevel, 1);
  header.mipCount -= skippedLevels;
  header.entryCount -= skippedLevels;
  for (int entry = 0; entry < kMaxTextureLevels; ++entry)
  {
    if (entry >= firstEntry && entry < header.entryCount)
      continue;
    // ReadEntries skips entries by the negative offset, DecodeZctMips by the size 0.
    header.dataOffsets[entry] = -1;
    header.compressedSizes[entry] = header.sizes[entry] = 0;
  }
}

// Reads the entries. Afterwards, their offsets refer to the data in the result.
bool ReadEntries(IVFileInStream& stream, ReadResult& result)
{
  // The stream stands just behind the header here, and the stored offsets count from this
  // position.
  const int64_t headerSize = stream.GetPos();
  for (int entry = 0; entry < result.header.entryCount; ++entry)
  {
    int32_t& offset = result.header.dataOffsets[entry];
    if (offset < 0)
      continue;
    const size_t begin = result.data.size();
    const auto size = static_cast<size_t>(result.header.compressedSizes[entry]);
    // INT32_MAX is a limit because begin is stored as a 32-bit offset below.
    if (begin + size > static_cast<size_t>(std::min<int64_t>(stream.GetSize(), INT32_MAX)))
      return false;
    result.data.resize(begin + size);
    if (!stream.SetPos(headerSize + offset) || stream.Read(result.data.data() + begin, size) != size)
      return false;
    offset = static_cast<int32_t>(begin);
  }
  return true;
}

std::vector<uint8_t> DecodeEntry(const ReadResult& result, int entry, const VTextureLayout& level, ZctBuffers& buffers)
{
  const size_t size = level.GetLevelBytes(0);
  if (level.format != result.request.format || static_cast<size_t>(result.header.sizes[entry]) != size)
    return {};
  const auto packed = result.data.begin() + result.header.dataOffsets[entry];
  // Works on a copy, because decoding replaces the content of buffers.read and the result is
  // const.
  buffers.read.assign(packed, packed + result.header.compressedSizes[entry]);
  if (!DecodeMipData(buffers.read, buffers.read.size(), buffers.scratch, level.format, size) ||
      buffers.read.size() != size)
    return {};
  if (!result.request.wantsPixels)
    return buffers.read;
  return level.format == VTextureFormat::DXT5
             ? VCompressionHelper::DecodeDXT5(buffers.read, level.width, level.height)
             : VCompressionHelper::DecodeDXT1A(buffers.read, level.width, level.height);
}
}

std::optional<ReadResult> ReadZctLevels(IVFileInStream& stream, const LoadRequest& request, VString& error)
{
  ReadResult result{request, {}, {}};
  VString reason;
  if (ReadZctHeader(stream, result.header, reason) == 0)
  {
    error = FormatString("Could not load header of texture file %s\n", request.fileName.AsChar()) + reason;
    return {};
  }
  // Must come before ReadEntries, which would otherwise read all levels of the file.
  TrimHeader(result.header, request.firstLevel, request.levelCount);
  if (ReadEntries(stream, result))
    return result;
  error = DescribeDamagedTexture(request.fileName.AsChar());
  return {};
}

void AllocateZctBuffers(const ZctHeader& header, ZctBuffers& buffers)
{
  // The read buffer holds the packed data first and the decoded level afterwards, so it needs the
  // larger of both sizes. The header must have at least one entry.
  const int largestPacked = *std::max_element(header.compressedSizes, header.compressedSizes + header.entryCount);
  const int largest = header.sizes[header.entryCount - 1];
  buffers.read.reserve(static_cast<size_t>(std::max(largestPacked, largest)));
  buffers.scratch.reserve(static_cast<size_t>(largest));
}

std::vector<DecodedMip> DecodeZctMips(const ReadResult& result, ZctBuffers& buffers)
{
  const ZctHeader& header = result.header;
  AllocateZctBuffers(header, buffers);
  const VTextureFormat format =
      GetZctFormat(header.format) == VTextureFormat::DXT1A ? VTextureFormat::DXT1A : VTextureFormat::DXT5;
  std::vector<DecodedMip> mips;
  for (int entry = header.entryCount - 1; entry >= 0; --entry)
  {
    if (header.sizes[entry] == 0)
      continue;
    // A damaged level is added too, with empty data, so the numbering stays right. For entries 5
    // to 7 and a width of 512, entry 7 is level 0 with 512, entry 6 level 1 with 256, and entry 5
    // level 2 with 128.
    const int level = static_cast<int>(mips.size());
    const VTextureLayout layout{std::max(header.width >> level, 1), std::max(header.height >> level, 1), format};
    mips.push_back({level, layout.width, layout.height, DecodeEntry(result, entry, layout, buffers)});
  }
  return mips;
}
