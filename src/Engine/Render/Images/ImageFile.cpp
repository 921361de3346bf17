/*
 * Encodes RGB images as BMP and saves them as BMP or PNG. VSaveImage picks the encoder by
 * extension, builds the whole file in memory and only then hands it to VReplaceFile, so a failed
 * encoding never reaches the disk.
 */
#include "Engine/Render/Images/ImageFile.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"

namespace
{
constexpr size_t kBytesPerPixel = 3;

size_t GetRowSize(const VImage& image)
{
  return static_cast<size_t>(image.width) * kBytesPerPixel;
}

// Writes the lowest byte first, whatever the byte order of the machine.
void AppendLittleEndian(std::string& file, uint32_t value, int bytes)
{
  for (int i = 0; i < bytes; ++i)
    file += static_cast<char>(value >> 8 * i & 255);
}
}

std::string VEncodeBmp(const VImage& image)
{
  constexpr uint32_t kHeaderSize = 54;
  const size_t rowSize = GetRowSize(image);
  // BMP rows are padded to a multiple of 4 bytes: a width of 5 gives 15 bytes and 1 of padding, a
  // width of 4 gives 12 and none.
  const size_t padding = (4 - rowSize % 4) % 4;
  const auto dataSize = static_cast<uint32_t>((rowSize + padding) * static_cast<size_t>(image.height));
  const struct
  {
    uint32_t value;
    int bytes;
  } header[] = {{kHeaderSize + dataSize, 4},
                {0, 4},
                {kHeaderSize, 4},
                {40, 4},  // size of the rest of the header
                {static_cast<uint32_t>(image.width), 4},
                {static_cast<uint32_t>(image.height), 4},
                {1, 2},
                {24, 2},  // bits a pixel
                {0, 4},   // not compressed
                {dataSize, 4},
                {2835, 4},  // pixels a metre
                {2835, 4},
                {0, 4},
                {0, 4}};
  std::string file = "BM";
  for (const auto& field : header)
    AppendLittleEndian(file, field.value, field.bytes);

  file.reserve(file.size() + dataSize);
  // A positive height in the header means that the bottom row comes first, and pixels are stored
  // as blue, green, red.
  for (int y = image.height - 1; y >= 0; --y)
  {
    const uint8_t* row = image.pixels.data() + static_cast<size_t>(y) * rowSize;
    for (size_t i = 0; i < rowSize; i += kBytesPerPixel)
      for (size_t color : {2, 1, 0})
        file += static_cast<char>(row[i + color]);
    file.append(padding, '\0');
  }
  return file;
}

bool VSaveImage(const char* path, const VImage& image)
{
  const VString name = ToLowerCopy(path);
  const bool isPng = name.EndsWith(".png");
  if (!isPng && !name.EndsWith(".bmp"))
  {
    VisError_cl::Warning("VSaveImage: \"%s\" is neither a .png nor a .bmp file", path);
    return false;
  }
  // VEncodePng reports failure by an empty string, which the next check catches.
  const std::string file = isPng ? VEncodePng(image) : VEncodeBmp(image);
  if (!file.empty() && VReplaceFile(path, file))
    return true;
  VisError_cl::Warning("VSaveImage: \"%s\" can't be written", path);
  return false;
}
