#pragma once

#include "Engine/Render/Images/TextureFile.h"

#include <optional>
#include <vector>

// Reading and decoding of mip levels from a ".zct" file. Nothing here touches shared data, so it may run on any thread.

// A request to read mip levels, starting at firstLevel.
struct LoadRequest
{
  VString fileName;
  int firstLevel = 0;
  int levelCount = 0;  // 0 only wakes the reader
  int mipCount = -1;
  int priority = 0;  // decoding priority, from 5 (most urgent) to 7
  int ticket = 0;
  VTextureFormat format = VTextureFormat::None;
  bool wantsPixels = false;  // also decompress the DXT blocks, for drivers that store plain pixels
};

struct ReadResult
{
  LoadRequest request;
  ZctHeader header;           // rebased so that firstLevel is level 0; entries that were not read have size 0
  std::vector<uint8_t> data;  // the entries that were read, still compressed
};

struct DecodedMip
{
  int level = 0;  // relative to the request's firstLevel
  int width = 0;
  int height = 0;
  std::vector<uint8_t> data;  // empty if the level is damaged
};

struct ZctBuffers
{
  std::vector<uint8_t> read;
  std::vector<uint8_t> scratch;
};

std::optional<ReadResult> ReadZctLevels(IVFileInStream& stream, const LoadRequest& request, VString& error);
void AllocateZctBuffers(const ZctHeader& header, ZctBuffers& buffers);  // large enough for any of its entries
std::vector<DecodedMip> DecodeZctMips(const ReadResult& result, ZctBuffers& buffers);  // the most detailed level first
