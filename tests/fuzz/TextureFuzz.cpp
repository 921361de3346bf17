#include "Engine/Base/Files.h"
#include "Engine/Render/PictureFile.h"
#include "Engine/Render/TextureFile.h"

#include <algorithm>

#include <stdlib.h>

static void ReadStreamedTexture(std::vector<uint8_t> file)
{
  const VInStreamPtr stream = VOpenMemoryStream(std::move(file), "input.zct");
  ZctHeader header;
  const int headerSize = ReadZctHeader(*stream, header);
  const VTextureFormat format = GetZctFormat(header.format);
  if (headerSize == 0 || format == VTextureFormat::None)
    return;
  std::vector<uint8_t> scratch;
  for (int entry = 0; entry < header.entryCount; ++entry)
  {
    const auto packedSize = static_cast<size_t>(header.compressedSizes[entry]);
    std::vector<uint8_t> data(std::max(packedSize, static_cast<size_t>(header.sizes[entry])));
    stream->SetPos(headerSize + header.dataOffsets[entry]);
    stream->Read(data.data(), packedSize);
    DecodeMipData(data, packedSize, scratch, format, static_cast<size_t>(header.sizes[entry]));
  }
}

// The first byte chooses the kind of file. A picture that can be read has all the pixels of its layout.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
  constexpr const char* kNames[] = {"a.dds", "a.tga", "a.png"};
  if (size == 0)
    return 0;
  const std::span<const uint8_t> file(data + 1, size - 1);
  const size_t kind = data[0] % 4;
  if (kind == std::size(kNames))
  {
    ReadStreamedTexture({file.begin(), file.end()});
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
