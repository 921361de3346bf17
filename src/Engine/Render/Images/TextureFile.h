#pragma once

#include "Engine/Base/VString.h"
#include "Engine/Render/Textures/Texture.h"

#include <cstdint>
#include <map>
#include <span>
#include <vector>

class IVFileInStream;

// Streamed textures, ".zct": the levels of a picture packed one by one, the smallest first, so that the beginning of
// the file is enough for a small picture. Level 0 is the full size; entry k of the tables holds level count - 1 - k.
//
// Contents by name: "_diff" colours with alpha, "_gloss" grey, "_norm" directions: x in alpha, y in green, red and blue
// full. Read x as red * alpha, then pictures without alpha and plain normal maps give the right direction too; z
// follows from x and y.
inline constexpr int kMaxTextureLevels = 16;

struct ZctHeader
{
  int32_t magic = 0;
  int32_t width = 1;
  int32_t height = 1;
  int32_t mipCount = 1;
  int32_t format = 0;                           // of the file; see GetZctFormat
  int32_t dataOffsets[kMaxTextureLevels] = {};  // from the end of the header
  int32_t compressedSizes[kMaxTextureLevels] = {};
  uint8_t levelCompression[kMaxTextureLevels] = {};  // by level: 2 for blocks
  float unused[8] = {};
  int32_t entryCount = 1;
  int32_t sizes[kMaxTextureLevels] = {};  // of the unpacked entries
};
static_assert(sizeof(ZctHeader) == 264);

// Reads and checks the header; the stream then stands behind it. Its size in the file, or 0 after a warning.
int ReadZctHeader(IVFileInStream& stream, ZctHeader& header);
int ReadZctHeader(IVFileInStream& stream, ZctHeader& header, VString& error);  // leaves the warning to the caller
VString DescribeDamagedTexture(const char* fileName);
VTextureFormat GetZctFormat(int fileFormat);  // None for one that is not known

int MipBytes(int width, int height, VTextureFormat format);
int MipChainBytes(int width, int height, int levels, VTextureFormat format);  // of a level and all smaller ones

// Unpacks the entry in the front of data, which then holds just that, ready for the graphics card; it may be shorter
// than the size. False when it is damaged.
bool DecodeMipData(std::vector<uint8_t>& data, size_t packedSize, std::vector<uint8_t>& scratch, VTextureFormat format,
                   size_t size);

// "Textures\GlobalHeader.ZCH" knows the headers of all textures.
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
VString GetGlobalHeaderKey(std::string_view fileName);            // lower case, without folder and ending
GlobalHeaderIndex ReadGlobalHeader(std::span<const uint8_t> file);
std::vector<uint8_t> WriteGlobalHeader(const GlobalHeaderIndex& index);
GlobalHeaderRecord MakeGlobalHeaderRecord(const ZctHeader& header);

// Level 0 first, each half the size of the one before, as blocks of the format: DXT1A or DXT5.
std::vector<uint8_t> MakeZctFile(int width, int height, VTextureFormat format,
                                 std::span<const std::vector<uint8_t>> levels);
