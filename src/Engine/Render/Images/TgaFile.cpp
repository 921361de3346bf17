/*
 * Decodes TGA files with palette, colour or grey pixels, plain or run-length encoded, to RGBA with
 * the top row first. VReadTga checks the header and the least possible file size before it
 * allocates the pixels. TgaReader then consumes the rest from front to back, so the palette has to
 * be read or skipped before the pixels. When an error is returned, the picture may already be
 * partly filled.
 */
#include "Engine/Render/Images/PictureFile.h"

#include <algorithm>

namespace
{
struct TgaHeader
{
  uint8_t idLength;
  uint8_t hasPalette;
  uint8_t type;
  int paletteStart;
  int paletteLength;
  uint8_t paletteBits;
  int width;
  int height;
  uint8_t bits;
  bool isFromRight;
  bool isFromTop;
};
constexpr size_t kHeaderSize = 18;

// Image types: 1 palette, 2 colours, 3 grey. Run-length encoding adds 8.
constexpr uint8_t kIsPacked = 8;

struct Color
{
  uint8_t red = 0;
  uint8_t green = 0;
  uint8_t blue = 0;
  uint8_t alpha = 255;
};

// Needs at least 18 bytes. Words are put together from single bytes, lowest first, so neither
// alignment nor the machine's byte order matters.
TgaHeader ReadHeader(std::span<const uint8_t> file)
{
  const auto word = [&](size_t position) { return file[position] | file[position + 1] << 8; };
  return {.idLength = file[0],
          .hasPalette = file[1],
          .type = file[2],
          .paletteStart = word(3),
          .paletteLength = word(5),
          .paletteBits = file[7],
          .width = word(12),
          .height = word(14),
          .bits = file[16],
          .isFromRight = (file[17] & 0x10) != 0,
          .isFromTop = (file[17] & 0x20) != 0};
}

size_t GetPixelSize(uint8_t bits)
{
  // Rounds up to whole bytes, so 15 bits take 2.
  return (bits + 7u) / 8;
}

// Reads a pixel of 8 to 32 bits: grey, 5 bits a channel, or bytes in the order blue, green, red, alpha.
Color ReadColor(const uint8_t* data, uint8_t bits)
{
  if (bits == 8)
    return {data[0], data[0], data[0]};
  if (bits == 24)
    return {data[2], data[1], data[0]};
  if (bits == 32)
    return {data[2], data[1], data[0], data[3]};
  // Red is in bits 10 to 14, green in 5 to 9 and blue in 0 to 4. The top bit is ignored, and alpha
  // stays 255. Widening maps 31 to 255 and 16 to 131.
  const int packed = data[0] | data[1] << 8;
  const auto widen = [packed](int shift) { return static_cast<uint8_t>((packed >> shift & 31) * 255 / 31); };
  return {widen(10), widen(5), widen(0)};
}

class TgaReader
{
public:
  TgaReader(const TgaHeader& header, std::span<const uint8_t> data) : m_Header(header), m_Data(data) {}

  // Reads the palette. Colour pictures may contain one for old screens, which is skipped.
  bool ReadPalette()
  {
    if (!m_Header.hasPalette)
      return true;
    const size_t entrySize = GetPixelSize(m_Header.paletteBits);
    const size_t size = entrySize * static_cast<size_t>(m_Header.paletteLength);
    if (size > m_Data.size())
      return false;
    for (size_t i = 0; m_UsesPalette && i < size; i += entrySize)
      m_Palette.push_back(ReadColor(&m_Data[i], m_Header.paletteBits));
    // Moves on to the pixels even if the palette was not stored, as ReadPixels starts wherever the
    // data now begins.
    m_Data = m_Data.subspan(size);
    return true;
  }

  // Returns false when the data ends too early.
  bool ReadPixels(std::vector<uint8_t>& pixels, bool isPacked)
  {
    const size_t count = pixels.size() / 4;
    const size_t pixelSize = GetPixelSize(m_Header.bits);
    for (size_t pixel = 0; pixel < count;)
    {
      // Without packing, the whole picture is one run, and the loop ends after one pass.
      size_t run = count;
      bool isRepeated = false;
      if (isPacked)
      {
        if (m_Data.empty())
          return false;
        // The low 7 bits hold the length minus 1, and the top bit marks a repeated pixel: 0x83
        // stands for one pixel used 4 times. A run beyond the end of the picture is cut, so Write
        // never gets an index out of range.
        run = std::min<size_t>((m_Data[0] & 127u) + 1, count - pixel);
        isRepeated = m_Data[0] & 128;
        m_Data = m_Data.subspan(1);
      }
      if (m_Data.size() < pixelSize * (isRepeated ? 1 : run))
        return false;
      for (size_t i = 0; i < run; ++i, ++pixel)
        Write(pixels, pixel, GetColor(&m_Data[isRepeated ? 0 : i * pixelSize]));
      m_Data = m_Data.subspan(pixelSize * (isRepeated ? 1 : run));
    }
    return true;
  }

private:
  Color GetColor(const uint8_t* data) const
  {
    if (!m_UsesPalette)
      return ReadColor(data, m_Header.bits);
    // The palette may start at a later index: with a start of 16, pixel value 20 means entry 4.
    // Values outside the palette become opaque black.
    const int index = data[0] - m_Header.paletteStart;
    return index >= 0 && index < static_cast<int>(m_Palette.size()) ? m_Palette[static_cast<size_t>(index)] : Color{};
  }

  void Write(std::vector<uint8_t>& pixels, size_t index, Color color) const
  {
    const auto width = static_cast<size_t>(m_Header.width);
    // The index counts pixels in file order, so runs may cross rows. Without the flag for the top,
    // pixel 0 of a 4 x 3 picture goes to row 2, at byte 32.
    const size_t column = m_Header.isFromRight ? width - 1 - index % width : index % width;
    const size_t row = m_Header.isFromTop ? index / width : static_cast<size_t>(m_Header.height) - 1 - index / width;
    uint8_t* pixel = &pixels[(row * width + column) * 4];
    pixel[0] = color.red;
    pixel[1] = color.green;
    pixel[2] = color.blue;
    pixel[3] = color.alpha;
  }

  // Only a reference, so the header must outlive the reader. It is declared first because the next
  // member is initialized from it.
  const TgaHeader& m_Header;
  bool m_UsesPalette = (m_Header.type & ~kIsPacked) == 1;
  std::span<const uint8_t> m_Data;
  std::vector<Color> m_Palette;
};

// Lets through only the bit counts that ReadColor can handle, for palette entries as well. Types 9
// to 11 are checked like 1 to 3.
bool IsKnown(const TgaHeader& header)
{
  const auto isColor = [](uint8_t bits) { return bits == 15 || bits == 16 || bits == 24 || bits == 32; };
  switch (header.type & ~kIsPacked)
  {
    case 1:
      return header.bits == 8 && header.hasPalette && isColor(header.paletteBits);
    case 2:
      return isColor(header.bits);
    case 3:
      return header.bits == 8;
    default:
      return false;
  }
}
}

const char* VReadTga(std::span<const uint8_t> file, VPicture& picture)
{
  if (file.size() < kHeaderSize)
    return "it is cut short";
  const TgaHeader header = ReadHeader(file);
  if (!IsKnown(header))
    return "its format is not known";
  if (std::min(header.width, header.height) < 1 || std::max(header.width, header.height) > kLargestPictureSide)
    return "its size is impossible";
  const size_t pixelCount = static_cast<size_t>(header.width) * static_cast<size_t>(header.height);
  const bool isPacked = header.type & kIsPacked;
  constexpr size_t kLongestRun = 128;  // pixels that one packed pixel can stand for
  // Keeps a tiny file from causing a huge allocation: 8192 x 8192 pixels need at least 524288
  // bytes when packed. The first check also keeps the subspan below within the file.
  if (file.size() < kHeaderSize + header.idLength || file.size() < pixelCount / (isPacked ? kLongestRun : 1))
    return "it is cut short";

  picture.layout = {header.width, header.height, VTextureFormat::Color32};
  picture.pixels.assign(pixelCount * 4, 0);
  TgaReader reader(header, file.subspan(kHeaderSize + header.idLength));
  return reader.ReadPalette() && reader.ReadPixels(picture.pixels, isPacked) ? nullptr : "it is cut short";
}
