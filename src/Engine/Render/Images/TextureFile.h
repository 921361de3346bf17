#pragma once

#include "Engine/Base/VString.h"
#include "Engine/Render/Textures/Texture.h"

#include <cstdint>
#include <map>
#include <span>
#include <vector>

class IVFileInStream;

// The streamed texture format, ".zct". Each mip level is compressed separately and the smallest comes first, so a
// low-resolution texture needs only the start of the file. Level 0 is the full size; table entry k holds level count -
// 1 - k.
//
// The name's suffix gives the content: "_diff" is colour with alpha, "_gloss" is grey, and "_norm" is a normal map with
// x in alpha, y in green, and red and blue at maximum. Shaders read x as red * alpha, which also works for ordinary
// normal maps, and reconstruct z.
inline constexpr int kMaxTextureLevels = 16;

struct ZctHeader
{
  int32_t magic = 0;
  int32_t width = 1;
  int32_t height = 1;
  int32_t mipCount = 1;
  int32_t format = 0;                           // the file's format code; see GetZctFormat
  int32_t dataOffsets[kMaxTextureLevels] = {};  // relative to the end of the header
  int32_t compressedSizes[kMaxTextureLevels] = {};
  uint8_t levelCompression[kMaxTextureLevels] = {};  // for each mip level; 2 means block-compressed
  float unused[8] = {};
  int32_t entryCount = 1;
  int32_t sizes[kMaxTextureLevels] = {};  // uncompressed size of each entry
};
static_assert(sizeof(ZctHeader) == 264);

// Reads and validates the header, leaving the stream after it. Returns the header's size, or warns and returns 0.
int ReadZctHeader(IVFileInStream& stream, ZctHeader& header);
// Returns the warning as text instead of printing it.
int ReadZctHeader(IVFileInStream& stream, ZctHeader& header, VString& error);
VString DescribeDamagedTexture(const char* fileName);
VTextureFormat GetZctFormat(int fileFormat);  // None if the code is unknown

int MipBytes(int width, int height, VTextureFormat format);
int MipChainBytes(int width, int height, int levels, VTextureFormat format);  // bytes of a level and all smaller ones

// Decompresses the entry at the start of data in place, ready for upload. Returns false if it is damaged.
bool DecodeMipData(std::vector<uint8_t>& data, size_t packedSize, std::vector<uint8_t>& scratch, VTextureFormat format,
                   size_t size);

// An entry of "Textures\GlobalHeader.ZCH", the index of all textures' headers.
struct GlobalHeaderRecord
{
  uint16_t width = 1;
  uint16_t height = 1;
  uint8_t mipCount = 1;
  uint8_t format = 0;
  uint8_t unused[2] = {};
  int32_t dataOffsets[kMaxTextureLevels] = {};
  int32_t compressedSizes[kMaxTextureLevels] = {};
  int32_t entryCount = 1;
  int32_t sizes[kMaxTextureLevels] = {};

  ZctHeader GetHeader() const;
};
static_assert(sizeof(GlobalHeaderRecord) == 204);

using GlobalHeaderIndex = std::map<VString, GlobalHeaderRecord>;  // by GetGlobalHeaderKey
VString GetGlobalHeaderKey(std::string_view fileName);            // lower case, without folder and extension
GlobalHeaderIndex ReadGlobalHeader(std::span<const uint8_t> file);
std::vector<uint8_t> WriteGlobalHeader(const GlobalHeaderIndex& index);
GlobalHeaderRecord MakeGlobalHeaderRecord(const ZctHeader& header);

// Builds a file from DXT1A or DXT5 mip levels, starting with level 0.
std::vector<uint8_t> MakeZctFile(int width, int height, VTextureFormat format,
                                 std::span<const std::vector<uint8_t>> levels);
