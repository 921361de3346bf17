#include "Engine/Render/Images/PictureFile.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>

#include <zlib.h>

namespace
{
enum ColorType : uint8_t
{
  Grey = 0,
  Rgb = 2,
  Palette = 3,
  GreyAlpha = 4,
  Rgba = 6
};

struct PngHeader
{
  uint32_t width = 0;
  uint32_t height = 0;
  uint8_t bits = 0;  // of each channel
  uint8_t type = 0;
  uint8_t isInterlaced = 0;

  size_t GetChannelCount() const
  {
    constexpr uint8_t kCounts[] = {1, 0, 3, 1, 2, 0, 4};
    return kCounts[type];
  }
  size_t GetPixelBits() const { return GetChannelCount() * bits; }
  size_t GetRowBytes(size_t pixels) const { return (pixels * GetPixelBits() + 7) / 8; }
};

// An interlaced picture comes as seven smaller ones, each with a part of the pixels.
struct Pass
{
  uint32_t x;
  uint32_t y;
  uint32_t stepX;
  uint32_t stepY;

  uint32_t GetWidth(const PngHeader& header) const { return (header.width + stepX - 1 - x) / stepX; }
  uint32_t GetHeight(const PngHeader& header) const { return (header.height + stepY - 1 - y) / stepY; }
};
constexpr Pass kWhole[] = {{0, 0, 1, 1}};
constexpr Pass kInterlaced[] = {{0, 0, 8, 8}, {4, 0, 8, 8}, {0, 4, 4, 8}, {2, 0, 4, 4},
                                {0, 2, 2, 4}, {1, 0, 2, 2}, {0, 1, 1, 2}};

std::span<const Pass> GetPasses(const PngHeader& header)
{
  return header.isInterlaced ? std::span<const Pass>(kInterlaced) : kWhole;
}

uint32_t ReadBigEndian(const uint8_t* data)
{
  return uint32_t(data[0]) << 24 | uint32_t(data[1]) << 16 | uint32_t(data[2]) << 8 | data[3];
}

bool IsKnown(const PngHeader& header)
{
  const auto isOneOf = [&](std::initializer_list<uint8_t> depths) { return std::ranges::count(depths, header.bits); };
  switch (header.type)
  {
    case Grey:
      return isOneOf({1, 2, 4, 8, 16});
    case Palette:
      return isOneOf({1, 2, 4, 8});
    case Rgb:
    case GreyAlpha:
    case Rgba:
      return isOneOf({8, 16});
    default:
      return false;
  }
}

// The parts of the file that matter.
struct PngParts
{
  PngHeader header;
  std::array<std::array<uint8_t, 4>, 256> palette{};
  std::vector<uint8_t> packedRows;
};

const char* ReadHeader(std::span<const uint8_t> chunk, PngHeader& header)
{
  if (chunk.size() < 13)
    return "it is cut short";
  header = {ReadBigEndian(&chunk[0]), ReadBigEndian(&chunk[4]), chunk[8], chunk[9], chunk[12]};
  if (!IsKnown(header) || header.isInterlaced > 1)
    return "its format is not known";
  const bool isPossible = std::min(header.width, header.height) >= 1 &&
                          std::max(header.width, header.height) <= uint32_t(kLargestPictureSide);
  return isPossible ? nullptr : "its size is impossible";
}

const char* ReadParts(std::span<const uint8_t> file, PngParts& parts)
{
  constexpr std::string_view kSignature = "\x89PNG\r\n\x1A\n";
  constexpr size_t kChunkFrame = 12;  // length, type, sum
  if (file.size() < kSignature.size() || std::memcmp(file.data(), kSignature.data(), kSignature.size()) != 0)
    return "it is no PNG file";
  file = file.subspan(kSignature.size());
  for (auto& color : parts.palette)
    color[3] = 255;
  while (file.size() >= kChunkFrame)
  {
    const size_t length = ReadBigEndian(file.data());
    if (length > file.size() - kChunkFrame)
      return "it is cut short";
    const std::string_view type(reinterpret_cast<const char*>(&file[4]), 4);
    const std::span<const uint8_t> chunk = file.subspan(8, length);
    if (type == "IHDR")
    {
      if (const char* error = ReadHeader(chunk, parts.header))
        return error;
    }
    else if (type == "PLTE")
      for (size_t i = 0; i < std::min<size_t>(length / 3, 256); ++i)
        std::memcpy(parts.palette[i].data(), &chunk[i * 3], 3);
    else if (type == "tRNS" && parts.header.type == Palette)
      for (size_t i = 0; i < std::min<size_t>(length, 256); ++i)
        parts.palette[i][3] = chunk[i];
    else if (type == "IDAT")
      parts.packedRows.insert(parts.packedRows.end(), chunk.begin(), chunk.end());
    else if (type == "IEND")
      break;
    file = file.subspan(length + kChunkFrame);
  }
  return parts.header.width > 0 ? nullptr : "it is cut short";
}

uint8_t PredictPaeth(int left, int above, int aboveLeft)
{
  const int estimate = left + above - aboveLeft;
  const int toLeft = std::abs(estimate - left);
  const int toAbove = std::abs(estimate - above);
  const int toAboveLeft = std::abs(estimate - aboveLeft);
  if (toLeft <= toAbove && toLeft <= toAboveLeft)
    return static_cast<uint8_t>(left);
  return static_cast<uint8_t>(toAbove <= toAboveLeft ? above : aboveLeft);
}

// Rows hold differences to the bytes before them: to the left, above or both. False for an unknown kind.
bool AddPrediction(uint8_t filter, std::span<uint8_t> row, const uint8_t* above, size_t pixelBytes)
{
  for (size_t i = 0; i < row.size(); ++i)
  {
    const uint8_t left = i >= pixelBytes ? row[i - pixelBytes] : 0;
    const uint8_t up = above ? above[i] : 0;
    const uint8_t upLeft = above && i >= pixelBytes ? above[i - pixelBytes] : 0;
    switch (filter)
    {
      case 0:
        return true;
      case 1:
        row[i] = static_cast<uint8_t>(row[i] + left);
        break;
      case 2:
        row[i] = static_cast<uint8_t>(row[i] + up);
        break;
      case 3:
        row[i] = static_cast<uint8_t>(row[i] + (left + up) / 2);
        break;
      case 4:
        row[i] = static_cast<uint8_t>(row[i] + PredictPaeth(left, up, upLeft));
        break;
      default:
        return false;
    }
  }
  return true;
}

// The highest 8 bits of a channel; narrow ones, but for palette places, are widened.
uint8_t GetChannel(const PngHeader& header, const uint8_t* row, size_t index)
{
  if (header.bits >= 8)
    return row[index * header.bits / 8];
  const size_t bit = index * header.bits;
  const int mask = (1 << header.bits) - 1;
  const int value = row[bit / 8] >> (8 - header.bits - bit % 8) & mask;
  return static_cast<uint8_t>(header.type == Palette ? value : value * 255 / mask);
}

void WritePixel(const PngParts& parts, const uint8_t* row, size_t index, uint8_t* pixel)
{
  const size_t channels = parts.header.GetChannelCount();
  const auto get = [&](size_t channel) { return GetChannel(parts.header, row, index * channels + channel); };
  if (parts.header.type == Palette)
  {
    std::memcpy(pixel, parts.palette[get(0)].data(), 4);
    return;
  }
  const bool isGrey = channels < 3;
  for (size_t i = 0; i < 3; ++i)
    pixel[i] = get(isGrey ? 0 : i);
  pixel[3] = channels % 2 == 0 ? get(channels - 1) : 255;
}

size_t GetRowsSize(const PngHeader& header)
{
  size_t size = 0;
  for (const Pass& pass : GetPasses(header))
    if (pass.GetWidth(header) > 0)
      size += (header.GetRowBytes(pass.GetWidth(header)) + 1) * pass.GetHeight(header);
  return size;
}

bool DecodeRows(const PngParts& parts, std::vector<uint8_t>& rows, std::vector<uint8_t>& pixels)
{
  const PngHeader& header = parts.header;
  const size_t pixelBytes = std::max<size_t>(header.GetPixelBits() / 8, 1);
  uint8_t* data = rows.data();
  for (const Pass& pass : GetPasses(header))
  {
    const size_t width = pass.GetWidth(header);
    const size_t rowBytes = header.GetRowBytes(width);
    const uint8_t* above = nullptr;
    for (uint32_t y = 0; width > 0 && y < pass.GetHeight(header); ++y, data += rowBytes + 1)
    {
      if (!AddPrediction(data[0], {data + 1, rowBytes}, above, pixelBytes))
        return false;
      above = data + 1;
      const size_t targetRow = size_t(pass.y + y * pass.stepY) * header.width;
      for (size_t x = 0; x < width; ++x)
        WritePixel(parts, above, x, &pixels[(targetRow + pass.x + x * pass.stepX) * 4]);
    }
  }
  return true;
}
}

const char* VReadPng(std::span<const uint8_t> file, VPicture& picture)
{
  PngParts parts;
  if (const char* error = ReadParts(file, parts))
    return error;
  constexpr size_t kBestPacking = 1040;  // that the packing can reach
  const size_t rowsSize = GetRowsSize(parts.header);
  if (rowsSize / kBestPacking > parts.packedRows.size())
    return "it is cut short";
  std::vector<uint8_t> rows(rowsSize);
  uLongf unpackedSize = rowsSize;
  const int result = uncompress(rows.data(), &unpackedSize, parts.packedRows.data(), parts.packedRows.size());
  if (result != Z_OK || unpackedSize != rowsSize)
    return "its pixels are damaged";
  picture.layout = {static_cast<int>(parts.header.width), static_cast<int>(parts.header.height),
                    VTextureFormat::Color32};
  picture.pixels.assign(size_t(parts.header.width) * parts.header.height * 4, 0);
  return DecodeRows(parts, rows, picture.pixels) ? nullptr : "its pixels are damaged";
}
