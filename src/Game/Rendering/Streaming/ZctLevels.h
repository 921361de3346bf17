#pragma once

#include "Engine/Render/Images/TextureFile.h"

#include <optional>
#include <vector>

// The way of some levels from a ".zct" file to where they can be uploaded. Nothing here touches shared data, so it runs
// on any thread.

// An order to read the levels from firstLevel on.
struct LoadRequest
{
  VString fileName;
  int firstLevel = 0;
  int levelCount = 0;  // 0: no order, it only wakes the reader
  int mipCount = -1;
  int priority = 0;  // of the decoding: 5, the most urgent, to 7
  int ticket = 0;
  VTextureFormat format = VTextureFormat::None;
  bool wantsPixels = false;  // the graphics card keeps no blocks: they are unpacked, too
};

struct ReadResult
{
  LoadRequest request;
  ZctHeader header;           // of a texture that begins at the first level; entries that weren't read have no size
  std::vector<uint8_t> data;  // of those that were, still packed
};

struct DecodedMip
{
  int level = 0;  // counted from the request's first one
  int width = 0;
  int height = 0;
  std::vector<uint8_t> data;  // empty when it is of no use
};

struct ZctBuffers
{
  std::vector<uint8_t> read;
  std::vector<uint8_t> scratch;
};

std::optional<ReadResult> ReadZctLevels(IVFileInStream& stream, const LoadRequest& request, VString& error);
void AllocateZctBuffers(const ZctHeader& header, ZctBuffers& buffers);                 // room for any of its entries
std::vector<DecodedMip> DecodeZctMips(const ReadResult& result, ZctBuffers& buffers);  // the finest first
