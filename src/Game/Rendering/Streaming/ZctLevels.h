#pragma once

#include "Engine/Render/Images/TextureFile.h"

#include <optional>
#include <vector>

// Functions that read and decode mip levels of a ".zct" file. They use no shared data, so they can be called from any
// thread.

// A request to read mip levels, starting at firstLevel.
struct LoadRequest
{
  VString fileName;
  int firstLevel = 0;
  int levelCount = 0;  // 0 only wakes the reader
  int mipCount = -1;
  int priority = 0;  // priority of the decoding, from 5 (most urgent) to 7
  int ticket = 0;
  VTextureFormat format = VTextureFormat::None;
  bool wantsPixels = false;  // also decompresses DXT blocks, for drivers that don't support them
};

struct ReadResult
{
  LoadRequest request;
  ZctHeader header;           // firstLevel is level 0 of this header; entries that were not read have the size 0
  std::vector<uint8_t> data;  // compressed data of the entries that were read
};

struct DecodedMip
{
  int level = 0;  // relative to firstLevel of the request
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
void AllocateZctBuffers(const ZctHeader& header, ZctBuffers& buffers);  // makes the buffers large enough for each entry
// The result begins with the most detailed level.
std::vector<DecodedMip> DecodeZctMips(const ReadResult& result, ZctBuffers& buffers);
