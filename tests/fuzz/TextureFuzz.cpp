#include "Engine/Base/Files/Files.h"
#include "Engine/Render/Images/PictureFile.h"
#include "Engine/Render/Images/TextureFile.h"
#include "Game/App/TextHelpers.h"
#include "Game/Rendering/Streaming/SceneMipList.h"
#include "Game/Rendering/Streaming/ZctLevels.h"

#include <algorithm>

#include <stdlib.h>

// Reads levels of a streamed texture. Any level may be requested. Decoded data has exactly the size of the level, or is
// empty.
static void ReadStreamedTexture(std::span<const uint8_t> file, int choice)
{
  const VInStreamPtr stream = VOpenMemoryStream({file.begin(), file.end()}, "input.zct");
  const LoadRequest request{.fileName = "input.zct",
                            .firstLevel = choice % 5,
                            .levelCount = choice % 2 == 0 ? kMaxTextureLevels : 1,
                            .wantsPixels = choice % 3 == 0};
  VString error;
  std::optional<ReadResult> read = ReadZctLevels(*stream, request, error);
  if (!read)
    return;
  read->request.format = GetZctFormat(read->header.format);
  const VTextureFormat format = request.wantsPixels ? VTextureFormat::Color32 : read->request.format;
  ZctBuffers buffers;
  for (const DecodedMip& mip : DecodeZctMips(*read, buffers))
  {
    if (!mip.data.empty() && mip.data.size() != VTextureLayout{mip.width, mip.height, format}.GetLevelBytes(0))
      abort();
  }
}

// Reads the same bytes as an index of textures, and as a scene's list of widths.
static void ReadLists(std::span<const uint8_t> file)
{
  for (const auto& [name, record] : ReadGlobalHeader(file))
    record.GetHeader();
  SceneMipList list;
  list.Read(SplitString({reinterpret_cast<const char*>(file.data()), file.size()}, '\n'), MipListMode::Low);
}

// The first byte selects the kind of the file. If a picture can be read, it has all pixels of its layout.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
  constexpr const char* kNames[] = {"a.dds", "a.tga", "a.png"};
  if (size == 0)
    return 0;
  const std::span<const uint8_t> file(data + 1, size - 1);
  const size_t kind = data[0] % 4;
  if (kind == std::size(kNames))
  {
    ReadStreamedTexture(file, data[0] / 4);
    ReadLists(file);
    return 0;
  }
  VPicture picture;
  if (VReadPicture(kNames[kind], file, picture))
    return 0;
  size_t expectedSize = 0;
  for (int level = 0; level < picture.layout.levels; ++level)
    expectedSize += picture.layout.GetLevelBytes(level);
  if (picture.pixels.size() != expectedSize * static_cast<size_t>(picture.layout.GetFaceCount()))
    abort();
  return 0;
}
