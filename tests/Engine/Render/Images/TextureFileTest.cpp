/*
 * Checks the block compression of textures and the texture files built around it. MakePicture
 * draws a test picture, which VCompressionHelper encodes and decodes, and GetError measures the
 * loss against the original. MakeFile stacks such pictures into the levels of a whole file. The
 * header tests then read that file intact, overwrite single fields in it, or build an older header
 * by hand. The last tests cover the index of headers by name and the byte counts of levels.
 */
#include "Engine/Base/Files/Files.h"
#include "Engine/Render/Images/CompressionHelper.h"
#include "Engine/Render/Images/TextureFile.h"
#include "tests/Support/HeardErrors.h"

#include <cmath>
#include <cstring>

#include <gtest/gtest.h>

namespace
{
struct Picture
{
  int width;
  int height;
  std::vector<uint8_t> pixels;
};

// Makes a picture of soft colours with a hard edge and optionally a round hole.
Picture MakePicture(int width, int height, bool hasHole)
{
  Picture picture{width, height, {}};
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x)
    {
      // In a picture 32 wide the right side begins at 17, one pixel into a block of four, so that
      // block has to hold both colours.
      const bool isRight = x > width / 2;
      const bool isHole = hasHole && std::hypot(x - width * 0.5, y - height * 0.5) < width * 0.25;
      const int color[] = {isRight ? 200 : 60, 40 + 150 * y / height, 90 + 60 * x / width, isHole ? 0 : 255};
      picture.pixels.insert(picture.pixels.end(), std::begin(color), std::end(color));
    }
  return picture;
}

// Returns the mean difference of the colours in opaque pixels. It is huge if the hole is missing.
double GetError(const Picture& picture, const std::vector<uint8_t>& decoded)
{
  double sum = 0;
  for (size_t i = 0; i < picture.pixels.size(); i += 4)
  {
    // Alpha must match exactly, and one wrong pixel fails the whole picture. Colours below fully
    // transparent pixels are not compared.
    if (decoded[i + 3] != picture.pixels[i + 3])
      return 1000;
    for (size_t c = 0; c < 3 && picture.pixels[i + 3]; ++c)
      sum += std::abs(picture.pixels[i + c] - decoded[i + c]);
  }
  // The divisor counts all bytes, alpha and hole included. In an opaque picture an error of 4 in
  // each of the three colours therefore gives 12 / 4 = 3, the limit in the tests of the helper.
  return sum / static_cast<double>(picture.pixels.size());
}

// Draws each level anew at its own size instead of shrinking the one before, so a reader can
// compare any level with MakePicture. The levels go from the largest to the smallest, and no side
// falls below 1.
std::vector<uint8_t> MakeFile(int width, int height, VTextureFormat format, int levelCount)
{
  std::vector<std::vector<uint8_t>> levels;
  for (int i = 0; i < levelCount; ++i)
  {
    const Picture picture = MakePicture(std::max(width >> i, 1), std::max(height >> i, 1), false);
    levels.push_back(format == VTextureFormat::DXT5
                         ? VCompressionHelper::EncodeDXT5(picture.pixels, picture.width, picture.height)
                         : VCompressionHelper::EncodeDXT1A(picture.pixels, picture.width, picture.height));
  }
  return MakeZctFile(width, height, format, levels);
}
}

TEST(CompressionHelperTest, KeepsColorsAndHoles)
{
  for (const bool hasHole : {false, true})
    for (const auto& [width, height] : {std::pair(32, 32), std::pair(30, 7), std::pair(2, 1)})
    {
      SCOPED_TRACE(FormatString("%i x %i, hole %i", width, height, hasHole).AsChar());
      const Picture picture = MakePicture(width, height, hasHole);
      const auto small = VCompressionHelper::EncodeDXT1A(picture.pixels, width, height);
      const auto large = VCompressionHelper::EncodeDXT5(picture.pixels, width, height);
      // A block of 4 x 4 pixels takes 8 bytes in DXT1A and 16 in DXT5.
      EXPECT_EQ(large.size(), 2 * small.size());
      EXPECT_LT(GetError(picture, VCompressionHelper::DecodeDXT1A(small, width, height)), 3.0);
      EXPECT_LT(GetError(picture, VCompressionHelper::DecodeDXT5(large, width, height)), 3.0);
    }
}

TEST(CompressionHelperTest, KeepsFineAlpha)
{
  Picture picture = MakePicture(16, 16, false);
  for (size_t i = 3; i < picture.pixels.size(); i += 4)
    picture.pixels[i] = static_cast<uint8_t>(100 + i / 20);
  const auto decoded = VCompressionHelper::DecodeDXT5(VCompressionHelper::EncodeDXT5(picture.pixels, 16, 16), 16, 16);
  for (size_t i = 3; i < picture.pixels.size(); i += 4)
    EXPECT_NEAR(decoded[i], picture.pixels[i], 2);
}

TEST(TextureFileTest, GivesBackEachLevel)
{
  for (const VTextureFormat format : {VTextureFormat::DXT1A, VTextureFormat::DXT5})
  {
    const std::vector<uint8_t> file = MakeFile(64, 16, format, 7);
    const VInStreamPtr stream = VOpenMemoryStream(file, "some.zct");
    ZctHeader header;
    ASSERT_EQ(ReadZctHeader(*stream, header), 264);
    EXPECT_EQ(GetZctFormat(header.format), format);
    for (int entry = 0; entry < 7; ++entry)
    {
      // The file lists the smallest level first: entry 0 is level 6 with 1 x 1 pixels, and entry 6
      // is level 0 with 64 x 16.
      const int level = 6 - entry, width = std::max(64 >> level, 1), height = std::max(16 >> level, 1);
      EXPECT_EQ(header.sizes[entry], MipBytes(width, height, format));
      std::vector<uint8_t> data(static_cast<size_t>(header.compressedSizes[entry])), scratch;
      // The offsets count from the end of the header, not from the start of the file.
      stream->SetPos(264 + header.dataOffsets[entry]);
      stream->Read(data.data(), data.size());
      // Unpacks the data in place from its compressed size to the full size of the level. The
      // result is still block compressed and goes through the decoder next.
      ASSERT_TRUE(DecodeMipData(data, data.size(), scratch, format, static_cast<size_t>(header.sizes[entry])));
      const auto decode =
          format == VTextureFormat::DXT5 ? VCompressionHelper::DecodeDXT5 : VCompressionHelper::DecodeDXT1A;
      EXPECT_LT(GetError(MakePicture(width, height, false), decode(data, width, height)), 8.0);
    }
  }
}

TEST(TextureFileTest, CompletesTheOlderHeader)
{
  std::vector<uint8_t> file(196 + 4000);
  // The older header ends at byte 196, where the newer one continues with the entry count and the
  // sizes up to 264. The reader has to work those out from width, height, level count and format.
  const int32_t start[] = {0x3254435A, 256, 64, 9, 1};
  std::memcpy(file.data(), start, sizeof start);
  for (int32_t i = 0; i < 9; ++i)
  {
    // Offsets count from the start of the file here, and the reader makes them relative to the end
    // of the header: 196 + 80 becomes 80 for entry 8.
    const int32_t offset = 196 + 10 * i;
    std::memcpy(&file[20 + 4 * static_cast<size_t>(i)], &offset, 4);
    file[148 + static_cast<size_t>(i)] = 2;
  }
  ZctHeader header;
  ASSERT_EQ(ReadZctHeader(*VOpenMemoryStream(file, "old.zct"), header), 196);
  EXPECT_EQ(header.entryCount, 9);
  EXPECT_EQ(header.dataOffsets[0], 0);
  EXPECT_EQ(header.dataOffsets[8], 80);
  // Entry 8 is the full picture at one byte a pixel, and entry 0 the 1 x 1 level, which still
  // needs a whole block of 16 bytes.
  EXPECT_EQ(header.sizes[8], 256 * 64);
  EXPECT_EQ(header.sizes[0], 16);
}

TEST(TextureFileTest, RefusesDamagedHeaders)
{
  // Each row overwrites one 32-bit field of an otherwise good file, so the refusal can come from
  // that field alone. The tables have 16 places, from 20 for offsets and from 84 for packed sizes,
  // so 17 levels do not fit.
  const struct
  {
    const char* what;
    size_t position;
    int32_t value;
    const char* report;
  } kCases[] = {{"magic", 0, 0x31323334, "Unsupported magic code in <bad.zct>"},
                {"levels", 12, 17, "Damaged or invalid texture file bad.zct"},
                {"width", 4, 1 << 20, "Damaged or invalid texture file bad.zct"},
                {"offset", 20, -5, "Damaged or invalid texture file bad.zct"},
                {"packed size", 84, 0x7fffffff, "Damaged or invalid texture file bad.zct"},
                {"entries", 196, 100, "Damaged or invalid texture file bad.zct"},
                {"size", 200, 100000, "Damaged or invalid texture file bad.zct"}};
  for (const auto& row : kCases)
  {
    SCOPED_TRACE(row.what);
    std::vector<uint8_t> file = MakeFile(64, 64, VTextureFormat::DXT5, 7);
    std::memcpy(&file[row.position], &row.value, 4);
    // Created anew in each row, so it hears the one report of this header only.
    HeardErrors errors;
    ZctHeader header;
    EXPECT_EQ(ReadZctHeader(*VOpenMemoryStream(file, "bad.zct"), header), 0);
    ASSERT_EQ(errors.GetTexts().size(), 1u);
    EXPECT_EQ(errors.GetTexts()[0], row.report);
  }
  std::vector<uint8_t> noise(100, 7), scratch;
  EXPECT_FALSE(DecodeMipData(noise, noise.size(), scratch, VTextureFormat::DXT5, 1024));
}

TEST(TextureFileTest, IndexesHeadersByName)
{
  GlobalHeaderRecord record;
  record.width = 512;
  record.mipCount = 10;
  record.entryCount = 0;
  std::vector<uint8_t> file = WriteGlobalHeader({{"Wood_Diff", record}, {"zinc_diff", record}});
  // Losing one byte makes the record of zinc_diff incomplete. It is left out, while the complete
  // one before it stays usable.
  file.pop_back();  // the last record is cut short

  const GlobalHeaderIndex index = ReadGlobalHeader(file);
  ASSERT_EQ(index.size(), 1u);
  // The key drops folders and extension and ignores case, so this path leads to the record stored
  // as Wood_Diff.
  const auto found = index.find(GetGlobalHeaderKey("Textures\\room\\WOOD_diff.zct"));
  ASSERT_NE(found, index.end());
  EXPECT_EQ(found->second.GetHeader().width, 512);
  // The record was stored with an entry count of 0, which comes back as 1.
  EXPECT_EQ(found->second.GetHeader().entryCount, 1);
}

TEST(TextureFileTest, CountsBytesOfLevels)
{
  EXPECT_EQ(MipBytes(1, 1, VTextureFormat::DXT1A), 8);
  EXPECT_EQ(MipBytes(6, 4, VTextureFormat::DXT5), 16);
  EXPECT_EQ(MipBytes(8, 2, VTextureFormat::Color32), 64);
  // The levels 8x8, 4x4, 2x2 and 1x1 take 4, 1, 1 and 1 blocks, as a level never takes less than
  // one.
  EXPECT_EQ(MipChainBytes(8, 8, 4, VTextureFormat::DXT1A), 32 + 8 + 8 + 8);
  // The short side reaches its minimum first: 16x4 takes 4 blocks, 8x2 takes 2, and 4x1, 2x1 and
  // 1x1 take one each.
  EXPECT_EQ(MipChainBytes(16, 4, 5, VTextureFormat::DXT1A), 32 + 16 + 8 + 8 + 8);
}
