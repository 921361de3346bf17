/*
 * Reads, checks and builds ".zct" textures and the index of their headers. ReadZctHeader brings
 * both header versions to one form and rejects impossible tables, so that later code can index and
 * allocate by them. MakeZctFile and DecodeMipData are counterparts: one regroups the blocks of a
 * level by part and deflates them, the other inflates them and puts the blocks together again.
 * Both rely on ForEachPart for the order of the parts.
 */
#include "Engine/Render/Images/TextureFile.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Render/Images/PictureFile.h"

#include <algorithm>
#include <cstring>

#include <zlib.h>

namespace
{
constexpr int32_t kMagicWithoutSizes = 0x3254435A;  // "ZCT2", whose header ends before the entry count
constexpr int32_t kMagic = 0x3354435A;              // "ZCT3"
// The offset of entryCount in ZctHeader, so a short header fills exactly the fields before it.
constexpr int kShortHeaderSize = 196;
constexpr uint8_t kLevelOfBlocks = 2;

bool IsBlockFormat(VTextureFormat format)
{
  return format == VTextureFormat::DXT1 || format == VTextureFormat::DXT1A || format == VTextureFormat::DXT3 ||
         format == VTextureFormat::DXT5;
}

int GetBlockBytes(VTextureFormat format)
{
  return format == VTextureFormat::DXT3 || format == VTextureFormat::DXT5 ? 16 : 8;
}

int GetLevelSide(int side, int level)
{
  return std::max(side >> level, 1);
}

// The compression table is indexed by mip level, not by entry. Format codes unknown to
// GetZctFormat are handled like DXT5 here.
VTextureFormat GetLevelFormat(const ZctHeader& header, int level)
{
  const bool hasBlocks = header.levelCompression[level] == kLevelOfBlocks;
  if (GetZctFormat(header.format) == VTextureFormat::DXT1A)
    return hasBlocks ? VTextureFormat::DXT1A : VTextureFormat::Color32NoAlpha;
  return hasBlocks ? VTextureFormat::DXT5 : VTextureFormat::Color32;
}

// Fills in what "ZCT2" headers lack: the sizes, which follow from the picture's size. Their positions count from the
// start of the file.
void CompleteShortHeader(ZctHeader& header)
{
  for (int level = 0; level < header.mipCount; ++level)
  {
    // Level 0 belongs in the last entry: with 9 levels of a 256 x 256 DXT1A texture, entry 8 gets
    // 64 * 64 * 8 = 32768 bytes.
    header.sizes[header.mipCount - 1 - level] =
        MipBytes(GetLevelSide(header.width, level), GetLevelSide(header.height, level), GetLevelFormat(header, level));
    // An offset of 196 becomes 0, the first byte after the header. Smaller ones turn negative,
    // which HasPossibleEntries rejects; raising them to 0 first keeps the subtraction from
    // overflowing.
    header.dataOffsets[level] = std::max(header.dataOffsets[level], 0) - kShortHeaderSize;
  }
  header.entryCount = header.mipCount;
}

// Checks only the upper limits, since RaiseToOne takes care of zero and negative values. The
// limits keep table indices in range and let the byte sizes of levels fit an int.
bool HasPossibleCounts(const ZctHeader& header)
{
  const auto isSide = [](int side) { return side <= kLargestPictureSide; };
  const auto isCount = [](int count) { return count <= kMaxTextureLevels; };
  return isSide(header.width) && isSide(header.height) && isCount(header.mipCount) && isCount(header.entryCount);
}

bool HasPossibleEntries(const ZctHeader& header, int64_t dataSize)
{
  for (int entry = 0; entry < header.entryCount; ++entry)
  {
    const int level = header.entryCount - 1 - entry;
    const int largest =
        MipBytes(GetLevelSide(header.width, level), GetLevelSide(header.height, level), VTextureFormat::Color32);
    // In 64 bits, the sum of two large 32-bit values from the file can't overflow and slip past
    // the check. The size limit is that of uncompressed colours, but at least one 16-byte block,
    // which a 1 x 1 level still needs.
    const int64_t begin = header.dataOffsets[entry], size = header.compressedSizes[entry];
    if (begin < 0 || size < 0 || begin + size > dataSize || header.sizes[entry] < 0 ||
        header.sizes[entry] > std::max(largest, GetBlockBytes(VTextureFormat::DXT5)))
      return false;
  }
  return true;
}

void RaiseToOne(ZctHeader& header)
{
  for (int32_t* value : {&header.width, &header.height, &header.mipCount, &header.entryCount})
    *value = std::max(*value, 1);
}

// A part of a block. The packed data holds the first parts of all blocks, then the second parts, and so on.
struct BlockPart
{
  int begin;
  int size;
};
constexpr BlockPart kColorParts[] = {{0, 4}, {4, 4}};  // ends, indices
// End colours and indices, then end values and indices of the alpha.
constexpr BlockPart kColorAlphaParts[] = {{8, 4}, {12, 4}, {0, 2}, {2, 6}};

std::span<const BlockPart> GetParts(VTextureFormat format)
{
  if (GetBlockBytes(format) == 8)
    return kColorParts;
  return kColorAlphaParts;
}

// Visits the parts in packed order. Two DXT1A blocks yield bytes 0-3, 8-11, 4-7 and 12-15 of the
// block data. The size must be a multiple of the block size, or the last copy would run past the
// end.
template <typename Copy>  // copy(position in the blocks, position in the parts, size)
void ForEachPart(size_t size, VTextureFormat format, Copy copy)
{
  const size_t blockBytes = static_cast<size_t>(GetBlockBytes(format));
  size_t position = 0;
  for (const BlockPart& part : GetParts(format))
    for (size_t block = 0; block < size; block += blockBytes, position += static_cast<size_t>(part.size))
      copy(block + static_cast<size_t>(part.begin), position, static_cast<size_t>(part.size));
}

std::vector<uint8_t> PackLevel(const std::vector<uint8_t>& blocks, VTextureFormat format)
{
  std::vector<uint8_t> parts(blocks.size());
  ForEachPart(blocks.size(), format, [&](size_t inBlocks, size_t inParts, size_t size) {
    std::memcpy(&parts[inParts], &blocks[inBlocks], size);
  });
  // This bound covers data that doesn't shrink. The compression call replaces it with the actual
  // length, to which the buffer is then cut.
  uLongf size = compressBound(parts.size());
  std::vector<uint8_t> packed(size);
  compress2(packed.data(), &size, parts.data(), parts.size(), Z_DEFAULT_COMPRESSION);
  packed.resize(size);
  return packed;
}

void Append(std::vector<uint8_t>& file, const void* data, size_t size)
{
  const uint8_t* bytes = static_cast<const uint8_t*>(data);
  file.insert(file.end(), bytes, bytes + size);
}
}

VString DescribeDamagedTexture(const char* fileName)
{
  return FormatString("Damaged or invalid texture file %s", fileName);
}

int ReadZctHeader(IVFileInStream& stream, ZctHeader& header)
{
  VString error;
  const int size = ReadZctHeader(stream, header, error);
  if (size == 0)
    VisError_cl::Warning("%s", error.AsChar());
  return size;
}

// Returns 196 or 264, the distance from the header's start to the data, from which the offsets
// count. After a return of 0, the header may hold unchecked values.
int ReadZctHeader(IVFileInStream& stream, ZctHeader& header, VString& error)
{
  header = ZctHeader();
  int size = kShortHeaderSize;
  const auto read = [&](int begin, int end) {
    const size_t part = static_cast<size_t>(end - begin);
    return stream.Read(reinterpret_cast<char*>(&header) + begin, part) == part;
  };
  // The count is checked before the magic code, so a file with more than 16 levels is reported as
  // damaged even if its magic code is unknown too.
  bool isWhole = read(0, kShortHeaderSize) && header.mipCount <= kMaxTextureLevels;
  if (isWhole && header.magic == kMagicWithoutSizes)
  {
    // Must come before CompleteShortHeader, which uses the mip count to index the tables.
    isWhole = HasPossibleCounts(header);
    if (isWhole)
      CompleteShortHeader(header);
  }
  else if (isWhole && header.magic == kMagic)
  {
    size = sizeof header;
    isWhole = read(kShortHeaderSize, size);
  }
  else if (isWhole)
  {
    error = FormatString("Unsupported magic code in <%s>", stream.GetFileName());
    return 0;
  }
  RaiseToOne(header);
  // The stream now stands after the header, so the difference is the number of data bytes that
  // entries may cover.
  if (isWhole && HasPossibleCounts(header) && HasPossibleEntries(header, stream.GetSize() - stream.GetPos()))
    return size;
  error = DescribeDamagedTexture(stream.GetFileName());
  return 0;
}

VTextureFormat GetZctFormat(int fileFormat)
{
  switch (fileFormat)
  {
    case 0:
    case 2:
      return VTextureFormat::DXT1A;
    case 1:
    case 4:
      return VTextureFormat::DXT5;
    default:
      return VTextureFormat::None;
  }
}

int MipBytes(int width, int height, VTextureFormat format)
{
  // Small levels still take a whole block, so 2 x 2 pixels of DXT5 need 16 bytes.
  if (IsBlockFormat(format))
    return std::max(width / 4, 1) * std::max(height / 4, 1) * GetBlockBytes(format);
  return std::max(width, 1) * std::max(height, 1) * (VTextureObject::GetBitsPerPixel(format) / 8);
}

// The count of levels only limits the levels after the one with a height of 1.
int MipChainBytes(int width, int height, int levels, VTextureFormat format)
{
  int bytes = 0;
  // For 16 x 4 pixels of DXT1A with levels = 1, the sizes 16 x 4, 8 x 2 and 4 x 1 give 32 + 16 + 8
  // bytes. The height is then 0, and the one counted level adds 8, for a total of 64.
  for (; height >= 1 || (width >= 1 && levels-- > 0); width /= 2, height /= 2)
    bytes += MipBytes(width, height, format);
  return bytes;
}

bool DecodeMipData(std::vector<uint8_t>& data, size_t packedSize, std::vector<uint8_t>& scratch, VTextureFormat format,
                   size_t size)
{
  // The scratch buffer only grows, so a caller can reuse it for many levels without new
  // allocations.
  scratch.resize(std::max(scratch.size(), size));
  // Holds the room on input and the real length on output. More data than size is an error, while
  // less is accepted and shows in data.size(). The length must be whole blocks for ForEachPart. On
  // failure, data stays unchanged.
  uLongf length = size;
  if (packedSize > data.size() || uncompress(scratch.data(), &length, data.data(), packedSize) != Z_OK ||
      length % static_cast<uLongf>(GetBlockBytes(format)) != 0)
    return false;
  data.resize(length);
  ForEachPart(length, format, [&](size_t inBlocks, size_t inParts, size_t partSize) {
    std::memcpy(&data[inBlocks], &scratch[inParts], partSize);
  });
  return true;
}

ZctHeader GlobalHeaderRecord::GetHeader() const
{
  // The record has no compression table, so levelCompression stays zero in the result.
  ZctHeader header;
  header.magic = kMagic;
  header.width = width;
  header.height = height;
  header.mipCount = mipCount;
  header.format = format;
  header.entryCount = entryCount;
  std::ranges::copy(dataOffsets, header.dataOffsets);
  std::ranges::copy(compressedSizes, header.compressedSizes);
  std::ranges::copy(sizes, header.sizes);
  RaiseToOne(header);
  return header;
}

// Expects a header that ReadZctHeader has accepted, whose sides of at most 8192 and mip count of
// at most 16 fit the narrower fields.
GlobalHeaderRecord MakeGlobalHeaderRecord(const ZctHeader& header)
{
  GlobalHeaderRecord record;
  record.width = static_cast<uint16_t>(header.width);
  record.height = static_cast<uint16_t>(header.height);
  record.mipCount = static_cast<uint8_t>(header.mipCount);
  record.format = static_cast<uint8_t>(header.format);
  record.entryCount = header.entryCount;
  std::ranges::copy(header.dataOffsets, record.dataOffsets);
  std::ranges::copy(header.compressedSizes, record.compressedSizes);
  std::ranges::copy(header.sizes, record.sizes);
  return record;
}

VString GetGlobalHeaderKey(std::string_view fileName)
{
  constexpr size_t kEndingSize = 4;  // ".zct"
  const size_t separator = fileName.find_last_of("\\/");
  if (separator != std::string_view::npos)
    fileName.remove_prefix(separator + 1);
  // Cuts four characters without looking at them: "Textures\Wall_diff.ZCT" becomes "wall_diff". A
  // shorter name becomes empty.
  fileName.remove_suffix(std::min(kEndingSize, fileName.size()));
  return ToLowerCopy(fileName);
}

// An entry is a name, a zero byte and the raw record. A truncated entry ends the reading but keeps
// those before it, and for duplicate names the last one wins.
GlobalHeaderIndex ReadGlobalHeader(std::span<const uint8_t> file)
{
  GlobalHeaderIndex index;
  for (size_t position = 0; position + 1 < file.size();)
  {
    const auto name = file.begin() + static_cast<ptrdiff_t>(position);
    const auto zero = std::find(name + 1, file.end(), uint8_t{0});
    if (file.end() - zero < static_cast<ptrdiff_t>(1 + sizeof(GlobalHeaderRecord)))
      break;
    GlobalHeaderRecord record;
    // Names have any length, so the record may be unaligned and has to be copied out.
    std::memcpy(&record, &*zero + 1, sizeof record);
    // A record with too many levels is left out, but the position still moves on to the next
    // entry.
    if (record.mipCount <= kMaxTextureLevels && record.entryCount <= kMaxTextureLevels)
      index[ToLowerCopy(std::string(name, zero))] = record;
    position = static_cast<size_t>(zero - file.begin()) + 1 + sizeof record;
  }
  return index;
}

std::vector<uint8_t> WriteGlobalHeader(const GlobalHeaderIndex& index)
{
  std::vector<uint8_t> file;
  for (const auto& [name, record] : index)
  {
    // The extra byte is the terminating zero, by which ReadGlobalHeader finds the end of the name.
    Append(file, name.AsChar(), static_cast<size_t>(name.GetLength()) + 1);
    Append(file, &record, sizeof record);
  }
  return file;
}

// Takes at most 16 levels, the length of the header's tables. The data is collected first because
// the header in front of it needs the packed sizes.
std::vector<uint8_t> MakeZctFile(int width, int height, VTextureFormat format,
                                 std::span<const std::vector<uint8_t>> levels)
{
  ZctHeader header;
  header.magic = kMagic;
  header.width = width;
  header.height = height;
  header.mipCount = header.entryCount = static_cast<int32_t>(levels.size());
  header.format = format == VTextureFormat::DXT5 ? 1 : 0;
  std::vector<uint8_t> data;
  for (size_t entry = 0; entry < levels.size(); ++entry)
  {
    // The smallest level is written first: of three levels, entry 0 is levels[2] at offset 0, and
    // entry 1 is levels[1] right behind it.
    const std::vector<uint8_t>& level = levels[levels.size() - 1 - entry];
    const std::vector<uint8_t> packed = PackLevel(level, format);
    header.dataOffsets[entry] = static_cast<int32_t>(data.size());
    header.compressedSizes[entry] = static_cast<int32_t>(packed.size());
    header.sizes[entry] = static_cast<int32_t>(level.size());
    header.levelCompression[entry] = kLevelOfBlocks;
    Append(data, packed.data(), packed.size());
  }
  std::vector<uint8_t> file;
  Append(file, &header, sizeof header);
  Append(file, data.data(), data.size());
  return file;
}
