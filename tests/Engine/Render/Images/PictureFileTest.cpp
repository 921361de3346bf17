/*
 * Builds small TGA, PNG and DDS files in memory and checks what the picture readers make of them.
 * Tga, Png and Dds assemble the bytes of a file from Number and, for PNG, PngChunk. Read then
 * passes them to VReadPicture and turns the pixels or the error into one string, so good and
 * damaged files are compared in the same way. DDS files with levels, faces or depth go straight to
 * VReadDds, because their layout matters too.
 */
#include "Engine/Base/VString.h"
#include "Engine/Render/Images/PictureFile.h"

#include <cstring>
#include <string>

#include <gtest/gtest.h>
#include <zlib.h>

namespace
{
using Bytes = std::string;

// Writes the lowest bytes of the value, lowest first unless isBigEndian is set: 0x0102 in two
// bytes becomes 02 01, or 01 02. The size must not exceed 4, the width of the value.
Bytes Number(uint32_t value, int size, bool isBigEndian = false)
{
  Bytes bytes;
  for (int i = 0; i < size; ++i)
    bytes += static_cast<char>(value >> 8 * (isBigEndian ? size - 1 - i : i));
  return bytes;
}

// Puts the 18-byte header before palette and data. A palette has three bytes a colour, and without
// one its flag, length and depth are all 0. Data containing zero bytes must come as Bytes with a
// length, since a plain literal ends at the first zero.
Bytes Tga(int type, int width, int height, int bits, int origin, const Bytes& data, const Bytes& palette = "")
{
  const int colors = static_cast<int>(palette.size() / 3);
  return Bytes{0, colors > 0, static_cast<char>(type)} + Number(0, 2) + Number(uint32_t(colors), 2) +
         static_cast<char>(colors ? 24 : 0) + Number(0, 4) + Number(uint32_t(width), 2) + Number(uint32_t(height), 2) +
         static_cast<char>(bits) + static_cast<char>(origin) + palette + data;
}

Bytes PngChunk(const Bytes& type, const Bytes& data)
{
  const Bytes content = type + data;
  // The checksum covers type and data but not the length, and the length counts the data alone.
  const uLong sum = crc32_z(0, reinterpret_cast<const Bytef*>(content.data()), content.size());
  return Number(uint32_t(data.size()), 4, true) + content + Number(uint32_t(sum), 4, true);
}

// The rows must already contain the filter byte that starts each PNG row. The extra chunks go
// between IHDR and IDAT, where a palette and its transparency belong.
Bytes Png(int width, int height, int bits, int type, bool isInterlaced, const Bytes& rows, const Bytes& extra = "")
{
  Bytes packed(rows.size() + 64, '\0');
  // On entry size is the room in the buffer, and compress replaces it with the length used. The 64
  // spare bytes matter because tiny inputs grow when packed.
  uLongf size = packed.size();
  compress(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(rows.data()), rows.size());
  packed.resize(size);
  const Bytes header = Number(uint32_t(width), 4, true) + Number(uint32_t(height), 4, true) + static_cast<char>(bits) +
                       static_cast<char>(type) + Bytes(2, '\0') + static_cast<char>(isInterlaced);
  return "\x89PNG\r\n\x1A\n" + PngChunk("IHDR", header) + extra + PngChunk("IDAT", packed) + PngChunk("IEND", "");
}

// Writes the magic and the 124-byte header, with height before width. A fourCC must have four
// characters, or all later fields shift. Without one the file holds 32-bit pixels whose masks put
// blue in the first byte. The header's flags stay 0, so a reader has to go by the fields
// themselves.
Bytes Dds(int width, int height, int depth, int levels, const char* fourCC, uint32_t capabilities2, const Bytes& data)
{
  const bool isPlain = !*fourCC;
  Bytes masks;
  for (const uint32_t mask : {0xff0000u, 0xff00u, 0xffu, 0xff000000u})
    masks += Number(isPlain ? mask : 0, 4);
  return "DDS " + Number(124, 4) + Number(0, 4) + Number(uint32_t(height), 4) + Number(uint32_t(width), 4) +
         Number(0, 4) + Number(uint32_t(depth), 4) + Number(uint32_t(levels), 4) + Bytes(44, '\0') + Number(32, 4) +
         Number(isPlain ? 0x41 : 4, 4) + (isPlain ? Number(0, 4) : Bytes(fourCC)) + Number(isPlain ? 32 : 0, 4) +
         masks + Number(0, 4) + Number(capabilities2, 4) + Bytes(12, '\0') + data;
}

// This is only a view, so the bytes must outlive its use. A temporary passed to it lasts until the
// end of the full expression.
std::span<const uint8_t> AsFile(const Bytes& bytes)
{
  return {reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()};
}

// Returns the pixels as "rrggbbaa" in hexadecimal, or the error.
std::string Read(const char* name, const Bytes& file)
{
  VPicture picture;
  if (const char* error = VReadPicture(name, AsFile(file), picture))
    return error;
  std::string text;
  for (size_t i = 0; i < picture.pixels.size(); ++i)
    text += FormatString("%s%02x", i > 0 && i % 4 == 0 ? " " : "", picture.pixels[i]).AsChar();
  return text;
}

// One file and the text expected from Read, which is either its pixels or its error.
struct PictureCase
{
  const char* what;
  const char* name;
  Bytes file;
  const char* pixels;
};
}

TEST(PictureFileTest, ReadsEveryKind)
{
  const Bytes palette = "\x01\x02\x03\x0a\x0b\x0c";  // palettes of TGA files begin with blue
  // Some rows by hand: 0x7c1f has red and blue at 31 and green at 0. In the packed grey, 0x82
  // repeats 07 three times and 0x00 announces one single pixel. The differences give 5, 5 + 1 = 6
  // and, from the row above, 5 + 1 = 6 and 6 + 1 = 7. 0x1b holds the values 0, 1, 2 and 3, of
  // which three are used, each times 0x55. The tRNS chunk covers only the first colour, so the
  // second stays opaque.
  const PictureCase cases[] = {
      {"rows from the bottom", "a.tga", Tga(2, 1, 2, 24, 0, "\x30\x20\x10\x60\x50\x40"), "405060ff 102030ff"},
      {"with alpha, from the top", "a.TGA", Tga(2, 1, 2, 32, 0x28, "\x30\x20\x10\x05\x60\x50\x40\x06"),
       "10203005 40506006"},
      {"5 bits a colour", "a.tga", Tga(2, 1, 1, 16, 0x20, "\x1f\x7c"), "ff00ffff"},
      {"palette", "a.tga", Tga(1, 2, 1, 8, 0x20, Bytes("\x01\x00", 2), palette), "0c0b0aff 030201ff"},
      {"packed grey", "a.tga", Tga(11, 4, 1, 8, 0x20, Bytes("\x82\x07\x00\x09", 4)),
       "070707ff 070707ff 070707ff 090909ff"},
      {"differences to the left and above", "a.png", Png(2, 2, 8, 0, false, Bytes("\x01\x05\x01\x02\x01\x01", 6)),
       "050505ff 060606ff 060606ff 070707ff"},
      {"two bits a pixel", "a.png", Png(3, 1, 2, 0, false, Bytes("\x00\x1b", 2)), "000000ff 555555ff aaaaaaff"},
      {"palette with holes", "a.png",
       Png(2, 1, 1, 3, false, Bytes("\x00\x40", 2),
           PngChunk("PLTE", "\x01\x02\x03\x04\x05\x06") + PngChunk("tRNS", "\x09")),
       "01020309 040506ff"},
      {"16 bits with alpha", "a.png", Png(1, 1, 16, 4, false, Bytes("\x00\x40\x01\x80\x02", 5)), "40404080"},
      {"interlaced", "a.png", Png(2, 2, 8, 0, true, Bytes("\x00\x01\x00\x02\x00\x03\x04", 7)),
       "010101ff 020202ff 030303ff 040404ff"},
      {"plain DDS", "a.dds", Dds(1, 1, 0, 0, "", 0, "\x30\x20\x10\x05"), "10203005"},
  };
  for (const PictureCase& test : cases)
    EXPECT_EQ(Read(test.name, test.file), test.pixels) << test.what;
}

TEST(PictureFileTest, ReadsLevelsFacesAndVolumes)
{
  VPicture picture;
  // Levels of 8x4, 4x2, 2x1 and 1x1 take 2, 1, 1 and 1 blocks of 16 bytes, 80 in all.
  ASSERT_EQ(VReadDds(AsFile(Dds(8, 4, 0, 4, "DXT5", 0, Bytes(80, 'x'))), picture), nullptr);
  EXPECT_EQ(picture.layout.levels, 4);
  EXPECT_EQ(picture.layout.format, VTextureFormat::DXT5);
  EXPECT_EQ(picture.pixels.size(), 32u + 16 + 16 + 16);

  // The bits 0xfe00 mark a cube with all six faces, each a single block of 8 bytes.
  ASSERT_EQ(VReadDds(AsFile(Dds(4, 4, 0, 1, "DXT1", 0xfe00, Bytes(48, 'x'))), picture), nullptr);
  EXPECT_EQ(picture.layout.type, VTextureType::Cube);
  EXPECT_EQ(picture.pixels.size(), 48u);

  // The depth halves along with the sides, so the second level is 1x1x2. That makes 16 + 2 = 18
  // pixels, or 72 bytes.
  ASSERT_EQ(VReadDds(AsFile(Dds(2, 2, 4, 2, "", 0x200000, Bytes(72, 'x'))), picture), nullptr);
  EXPECT_EQ(picture.layout.type, VTextureType::Volume);
  EXPECT_EQ(picture.layout.depth, 4);
  EXPECT_EQ(picture.pixels.size(), size_t(2 * 2 * 4 + 1 * 1 * 2) * 4);
}

TEST(PictureFileTest, BelievesNoSize)
{
  // Each file promises more than it holds or contradicts itself. The half cube has data enough for
  // six faces, so its flags alone must cause the refusal. The packed TGA announces two pixels of
  // three bytes but brings only three bytes. The filter 9 of the damaged PNG does not exist, as
  // filters run from 0 to 4.
  const PictureCase cases[] = {
      {"nothing", "a.dds", "", "it is cut short"},
      {"too few pixels", "a.dds", Dds(64, 64, 0, 1, "DXT1", 0, "few"), "it is cut short"},
      {"huge", "a.dds", Dds(0x7fffffff, 0x7fffffff, 0, 1, "", 0, ""), "its size is impossible"},
      {"half a cube", "a.dds", Dds(4, 4, 0, 1, "DXT1", 0x600, Bytes(48, 'x')), "it lacks faces of the cube"},
      {"too few pixels", "a.tga", Tga(2, 100, 100, 24, 0, "few"), "it is cut short"},
      {"packed pixels end early", "a.tga", Tga(10, 4, 1, 24, 0, "\x01\x02\x03\x04"), "it is cut short"},
      {"a large picture from little", "a.png", Png(8000, 8000, 8, 6, false, "few"), "it is cut short"},
      {"damaged rows", "a.png", Png(2, 2, 8, 0, false, Bytes("\x09\x01\x02\x00\x01\x02", 6)), "its pixels are damaged"},
      {"something else", "a.png", "GIF89a", "it is no PNG file"},
  };
  for (const PictureCase& test : cases)
    EXPECT_EQ(Read(test.name, test.file), test.pixels) << test.what;
}
