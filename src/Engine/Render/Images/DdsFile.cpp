/*
 * Turns a DDS file in memory into a VPicture. The header is copied out and translated to a texture
 * layout, which then decides how many bytes of data the file must hold. Blocks are copied as they
 * are, while plain colours are rearranged to RGBA. The pixels are replaced only after the last
 * check, but the layout is already overwritten when an error is returned.
 */
#include "Engine/Render/Images/PictureFile.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace
{
struct DdsHeader
{
  char magic[4];
  uint32_t size;
  uint32_t flags;
  uint32_t height;
  uint32_t width;
  uint32_t pitch;
  uint32_t depth;
  uint32_t levelCount;
  uint32_t unused[11];
  uint32_t formatSize;
  uint32_t formatFlags;
  char fourCC[4];
  uint32_t bitCount;
  uint32_t masks[4];  // red, green, blue, alpha
  uint32_t capabilities;
  uint32_t capabilities2;
  uint32_t unused2[3];
};
// The header is filled by memcpy, so the struct must match the file byte for byte, magic included.
static_assert(sizeof(DdsHeader) == 128);

constexpr uint32_t kIsCube = 0x200;
constexpr uint32_t kAllFaces = 0xfc00;
constexpr uint32_t kIsVolume = 0x200000;

struct BlockFormatRow
{
  char fourCC[5];
  VTextureFormat format;
};
// DXT2 and DXT4 have the same block layout as DXT3 and DXT5; their colours are premultiplied by
// alpha, a difference that is dropped here.
constexpr BlockFormatRow kBlockFormats[] = {
    {"DXT1", VTextureFormat::DXT1A}, {"DXT2", VTextureFormat::DXT3}, {"DXT3", VTextureFormat::DXT3},
    {"DXT4", VTextureFormat::DXT5},  {"DXT5", VTextureFormat::DXT5},
};

// Returns Color32 for uncompressed colours and None for unknown formats.
VTextureFormat GetFormat(const DdsHeader& header)
{
  constexpr uint32_t kHasFourCC = 4;
  if (!(header.formatFlags & kHasFourCC))
    return header.bitCount == 24 || header.bitCount == 32 ? VTextureFormat::Color32 : VTextureFormat::None;
  for (const BlockFormatRow& row : kBlockFormats)
    if (std::memcmp(row.fourCC, header.fourCC, sizeof header.fourCC) == 0)
      return row.format;
  return VTextureFormat::None;
}

bool GetLayout(const DdsHeader& header, VTextureLayout& layout)
{
  const auto isSide = [](uint32_t side) { return side >= 1 && side <= kLargestPictureSide; };
  const bool isVolume = header.capabilities2 & kIsVolume;
  // Sides are compared while still unsigned, so huge values can't turn negative in the casts
  // below. The depth counts only for volumes.
  if (!isSide(header.width) || !isSide(header.height) || (isVolume && !isSide(header.depth)))
    return false;
  layout.width = static_cast<int>(header.width);
  layout.height = static_cast<int>(header.height);
  layout.depth = isVolume ? static_cast<int>(header.depth) : 1;
  layout.type = isVolume                         ? VTextureType::Volume
                : header.capabilities2 & kIsCube ? VTextureType::Cube
                                                 : VTextureType::Flat;
  layout.format = GetFormat(header);
  const int longest = std::max({layout.width, layout.height, layout.depth});
  // The length of a full mip chain: a longest side of 256 gives 9 levels, from 256 down to 1. A
  // stored count of 0 becomes 1, and a larger one is cut to the full chain.
  const uint32_t possibleLevels = static_cast<uint32_t>(std::bit_width(static_cast<uint32_t>(longest)));
  layout.levels = static_cast<int>(std::clamp(header.levelCount, 1u, possibleLevels));
  return true;
}

// Converts colours of 3 or 4 bytes in any order to 4 bytes red, green, blue, alpha.
void ConvertColors(const DdsHeader& header, const uint8_t* source, std::vector<uint8_t>& pixels)
{
  const size_t bytes = header.bitCount / 8;
  // Each shift brings a channel's lowest bit to bit 0, so mask 0xff0000 gives 16. Channels without
  // a mask get -1 and become 0, or 255 for alpha.
  int shifts[4];
  for (int i = 0; i < 4; ++i)
    shifts[i] = header.masks[i] ? std::countr_zero(header.masks[i]) : -1;
  for (size_t target = 0; target < pixels.size(); target += 4, source += bytes)
  {
    // With 3 bytes a pixel, memcpy leaves the top byte at this zero.
    uint32_t color = 0;
    std::memcpy(&color, source, bytes);
    for (size_t i = 0; i < 4; ++i)
      pixels[target + i] = shifts[i] < 0 ? (i == 3 ? 255 : 0) : static_cast<uint8_t>(color >> shifts[i]);
  }
}
}

const char* VReadDds(std::span<const uint8_t> file, VPicture& picture)
{
  DdsHeader header;
  if (file.size() < sizeof header)
    return "it is cut short";
  std::memcpy(&header, file.data(), sizeof header);
  if (std::memcmp(header.magic, "DDS ", 4) != 0)
    return "it is no DDS file";
  VTextureLayout& layout = picture.layout;
  layout = VTextureLayout();
  if (!GetLayout(header, layout))
    return "its size is impossible";
  if (layout.format == VTextureFormat::None)
    return "its format is not known";
  const bool isPacked = layout.format != VTextureFormat::Color32;
  if (isPacked && layout.type == VTextureType::Volume)
    return "volumes can't be packed in blocks";
  if (layout.type == VTextureType::Cube && (header.capabilities2 & kAllFaces) != kAllFaces)
    return "it lacks faces of the cube";

  size_t size = 0;
  for (int level = 0; level < layout.levels; ++level)
    size += layout.GetLevelBytes(level);
  size *= static_cast<size_t>(layout.GetFaceCount());
  const std::span<const uint8_t> data = file.subspan(sizeof header);
  // For plain colours, size counts 4 bytes a pixel as in the result, so it is scaled to the file's
  // pixels: 64 bytes become 48 at 24 bits.
  if (data.size() < (isPacked ? size : size / 4 * (header.bitCount / 8)))
    return "it is cut short";
  if (isPacked)
    picture.pixels.assign(data.begin(), data.begin() + static_cast<std::ptrdiff_t>(size));
  else
  {
    picture.pixels.resize(size);
    ConvertColors(header, data.data(), picture.pixels);
  }
  return nullptr;
}
