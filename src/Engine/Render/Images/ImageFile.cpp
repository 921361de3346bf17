#include "Engine/Render/Images/ImageFile.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"

#include <zlib.h>

namespace
{
constexpr size_t kBytesPerPixel = 3;

size_t GetRowSize(const VImage& image)
{
  return static_cast<size_t>(image.width) * kBytesPerPixel;
}

void AppendBigEndian(std::string& file, uint32_t value)
{
  for (int shift = 24; shift >= 0; shift -= 8)
    file += static_cast<char>(value >> shift & 255);
}

void AppendLittleEndian(std::string& file, uint32_t value, int bytes)
{
  for (int i = 0; i < bytes; ++i)
    file += static_cast<char>(value >> 8 * i & 255);
}

void AppendChunk(std::string& file, std::string_view type, std::string_view data)
{
  AppendBigEndian(file, static_cast<uint32_t>(data.size()));
  const size_t start = file.size();
  file += type;
  file += data;
  const auto* checked = reinterpret_cast<const Bytef*>(file.data() + start);
  AppendBigEndian(file, static_cast<uint32_t>(crc32(0, checked, static_cast<uInt>(file.size() - start))));
}

// Each row as its differences to the one above, which pack well.
std::string FilterRows(const VImage& image)
{
  constexpr char kDifferenceToRowAbove = 2;
  const size_t rowSize = GetRowSize(image);
  std::string rows;
  rows.reserve((rowSize + 1) * static_cast<size_t>(image.height));
  for (size_t y = 0; y < static_cast<size_t>(image.height); ++y)
  {
    const uint8_t* row = image.pixels.data() + y * rowSize;
    rows += kDifferenceToRowAbove;
    for (size_t i = 0; i < rowSize; ++i)
      rows += static_cast<char>(row[i] - (y > 0 ? row[i - rowSize] : 0));
  }
  return rows;
}

std::string Compress(std::string_view data)
{
  constexpr int kFast = 3;
  uLongf size = compressBound(data.size());
  std::string packed(size, '\0');
  compress2(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(data.data()), data.size(),
            kFast);
  packed.resize(size);
  return packed;
}
}

std::string VEncodePng(const VImage& image)
{
  std::string header;
  AppendBigEndian(header, static_cast<uint32_t>(image.width));
  AppendBigEndian(header, static_cast<uint32_t>(image.height));
  header += std::string_view("\x08\x02\x00\x00\x00", 5);  // 8 bits a colour, red green blue, nothing special

  std::string file("\x89PNG\r\n\x1A\n");
  AppendChunk(file, "IHDR", header);
  AppendChunk(file, "IDAT", Compress(FilterRows(image)));
  AppendChunk(file, "IEND", "");
  return file;
}

std::string VEncodeBmp(const VImage& image)
{
  constexpr uint32_t kHeaderSize = 54;
  const size_t rowSize = GetRowSize(image);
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
                {0, 4},   // not packed
                {dataSize, 4},
                {2835, 4},  // pixels a metre
                {2835, 4},
                {0, 4},
                {0, 4}};
  std::string file = "BM";
  for (const auto& field : header)
    AppendLittleEndian(file, field.value, field.bytes);

  file.reserve(file.size() + dataSize);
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
  const VString name = VString(path).ToLower();
  const bool isPng = name.EndsWith(".png");
  if (!isPng && !name.EndsWith(".bmp"))
  {
    VisError_cl::Warning("VSaveImage: \"%s\" is neither a .png nor a .bmp file", path);
    return false;
  }
  if (VReplaceFile(path, isPng ? VEncodePng(image) : VEncodeBmp(image)))
    return true;
  VisError_cl::Warning("VSaveImage: \"%s\" can't be written", path);
  return false;
}
