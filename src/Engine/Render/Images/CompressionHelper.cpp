/*
 * Converts RGBA pictures to DXT1 and DXT5 blocks of 4 x 4 pixels and back. Encode cuts out blocks
 * and hands each to a writer; Decode does the reverse with a reader. To store colours, a line is
 * laid through them, its ends are rounded to 16 bits, each pixel takes the nearest palette entry,
 * and the ends are refined from that choice. Both directions build palettes with the same
 * functions, so the encoder measures the error that decoding will show.
 */
#include "Engine/Render/Images/CompressionHelper.h"

#include "Engine/Base/Math/Vector.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace
{
constexpr int kBlockSide = 4;
constexpr int kBlockPixels = 16;
constexpr size_t kColorBytes = 8;  // bytes of a block's colours; its alpha takes as many again
// Pixels with less alpha become holes in DXT1, which has no partial transparency.
constexpr int kOpaqueFrom = 128;

struct Pixel
{
  // CutBlock and PasteBlock copy picture bytes straight to and from this struct, so its size and
  // order must stay.
  uint8_t r, g, b, a;
};
using Block = std::array<Pixel, kBlockPixels>;

int GetBlockCount(int size)
{
  return (size + kBlockSide - 1) / kBlockSide;
}

// Colours

hkvVec3 ToVector(const Pixel& pixel)
{
  return {static_cast<float>(pixel.r), static_cast<float>(pixel.g), static_cast<float>(pixel.b)};
}

uint16_t PackColor(const hkvVec3& color)
{
  const auto quantize = [](float value, float levels) {
    // The clamp is needed because ImproveEnds can return values outside 0 to 255, which would
    // spill into neighbouring bit fields. Adding 0.5 rounds to the nearest level: 128 * 31 / 255 +
    // 0.5 = 16.06 gives 16.
    return static_cast<int>(std::clamp(value, 0.0f, 255.0f) * levels / 255.0f + 0.5f);
  };
  return static_cast<uint16_t>(quantize(color.x, 31) << 11 | quantize(color.y, 63) << 5 | quantize(color.z, 31));
}

Pixel UnpackColor(uint16_t packed)
{
  const int r = packed >> 11, g = packed >> 5 & 63, b = packed & 31;
  // Repeating the top bits at the bottom covers the full range: 31 becomes 248 | 7 = 255, where a
  // plain shift would stop at 248.
  return {static_cast<uint8_t>(r << 3 | r >> 2), static_cast<uint8_t>(g << 2 | g >> 4),
          static_cast<uint8_t>(b << 3 | b >> 2), 255};
}

// Returns the four colours of a block. If the first end is not greater than the second, the block has three colours and
// a transparent one, except in formats with separate alpha.
std::array<Pixel, 4> GetPalette(uint16_t first, uint16_t second, bool alwaysFour)
{
  const Pixel a = UnpackColor(first), b = UnpackColor(second);
  const auto mix = [&](int weightA, int weightB) {
    const int sum = weightA + weightB;
    const auto channel = [&](int x, int y) { return static_cast<uint8_t>((x * weightA + y * weightB) / sum); };
    return Pixel{channel(a.r, b.r), channel(a.g, b.g), channel(a.b, b.b), 255};
  };
  if (first > second || alwaysFour)
    return {a, b, mix(2, 1), mix(1, 2)};
  return {a, b, mix(1, 1), Pixel{0, 0, 0, 0}};
}

struct ColorEnds
{
  hkvVec3 first, second;
};

// Returns the ends of the line through the colours along which they differ most.
ColorEnds FindEnds(std::span<const hkvVec3> colors)
{
  hkvVec3 mean, low(255, 255, 255), high;
  for (const hkvVec3& color : colors)
  {
    mean += color;
    for (int i = 0; i < 3; ++i)
    {
      low[i] = std::min(low[i], color[i]);
      high[i] = std::max(high[i], color[i]);
    }
  }
  mean = mean / static_cast<float>(colors.size());

  hkvVec3 axis = high - low;
  for (int round = 0; round < 4; ++round)
  {
    // Multiplies the axis by the covariance matrix of the colours without building the matrix.
    // Repeating this turns the axis towards the direction of the greatest spread.
    hkvVec3 next;
    for (const hkvVec3& color : colors)
      next += (color - mean) * (color - mean).Dot(axis);
    // Equal colours leave no direction to normalise. The axis is then zero, and both ends become
    // the mean.
    if (next.IsZero())
      break;
    axis = next.GetNormalized();
  }
  axis.NormalizeIfNotZero();
  float nearest = 0.0f, farthest = 0.0f;
  for (const hkvVec3& color : colors)
  {
    const float along = (color - mean).Dot(axis);
    nearest = std::min(nearest, along);
    farthest = std::max(farthest, along);
  }
  return {mean + axis * farthest, mean + axis * nearest};
}

int GetDistance(const Pixel& a, const Pixel& b)
{
  const int r = a.r - b.r, g = a.g - b.g, blue = a.b - b.b;
  return r * r + g * g + blue * blue;
}

struct ColorFit
{
  uint16_t first = 0;
  uint16_t second = 0;
  std::array<uint8_t, kBlockPixels> indices{};
  int error = 0x7fffffff;
};

bool IsHole(const Pixel& pixel)
{
  return pixel.a < kOpaqueFrom;
}

ColorFit FitToEnds(const Block& block, const ColorEnds& ends, bool hasHoles)
{
  ColorFit fit{PackColor(ends.first), PackColor(ends.second), {}, 0};
  // The order of the ends tells a DXT1 decoder which palette to use, so blocks with holes need
  // first <= second. The swap must precede GetPalette, because the indices refer to the final
  // order.
  if ((fit.first < fit.second) != hasHoles)
    std::swap(fit.first, fit.second);
  const std::array<Pixel, 4> palette = GetPalette(fit.first, fit.second, !hasHoles);
  const int colorCount = hasHoles ? 3 : 4;
  for (size_t i = 0; i < kBlockPixels; ++i)
  {
    if (hasHoles && IsHole(block[i]))
    {
      // Index 3 is the transparent entry of the three-colour palette. A hole adds no error, since
      // its colour is not stored.
      fit.indices[i] = 3;
      continue;
    }
    int best = 0x7fffffff;
    for (int k = 0; k < colorCount; ++k)
      if (const int distance = GetDistance(block[i], palette[static_cast<size_t>(k)]); distance < best)
      {
        best = distance;
        fit.indices[i] = static_cast<uint8_t>(k);
      }
    fit.error += best;
  }
  return fit;
}

// Returns the ends that suit the chosen indices best, by least squares.
ColorEnds ImproveEnds(const Block& block, const ColorFit& fit, bool hasHoles)
{
  // Share of the first end in each palette entry, by index; the second end has the rest. Row 1 is
  // for blocks with holes, whose index 3 is skipped below.
  constexpr float kShareOfFirst[2][4] = {{1, 0, 2 / 3.0f, 1 / 3.0f}, {1, 0, 0.5f, 0}};
  float aa = 0, ab = 0, bb = 0;
  hkvVec3 ax, bx;
  for (size_t i = 0; i < kBlockPixels; ++i)
  {
    if (hasHoles && fit.indices[i] == 3)
      continue;
    const float a = kShareOfFirst[hasHoles][fit.indices[i]], b = 1 - a;
    aa += a * a;
    ab += a * b;
    bb += b * b;
    ax += ToVector(block[i]) * a;
    bx += ToVector(block[i]) * b;
  }
  // Solves aa * first + ab * second = ax and ab * first + bb * second = bx. With eight pixels each
  // on indices 0 and 1, aa = bb = 8 and ab = 0, so each end becomes the mean of its eight pixels.
  const float determinant = aa * bb - ab * ab;
  // If all pixels share one index, the two equations are the same but for a factor, and the
  // determinant is zero apart from rounding. The old ends stay then.
  if (std::fabs(determinant) < 1e-4f)
    return {ToVector(UnpackColor(fit.first)), ToVector(UnpackColor(fit.second))};
  return {(ax * bb - bx * ab) / determinant, (bx * aa - ax * ab) / determinant};
}

ColorFit FitColors(const Block& block, bool hasHoles)
{
  std::array<hkvVec3, kBlockPixels> colors;
  size_t count = 0;
  for (const Pixel& pixel : block)
    if (!hasHoles || !IsHole(pixel))
      colors[count++] = ToVector(pixel);
  // Happens only if the whole block is holes. FindEnds would divide by a count of zero, and the
  // ends don't matter when each index is 3.
  if (count == 0)
    return FitToEnds(block, {}, hasHoles);

  ColorFit best = FitToEnds(block, FindEnds({colors.data(), count}), hasHoles);
  for (int round = 0; round < 2 && best.error > 0; ++round)
  {
    const ColorFit next = FitToEnds(block, ImproveEnds(block, best, hasHoles), hasHoles);
    // Rounding the new ends to 16 bits can make the fit worse, so a round counts only if it lowers
    // the error.
    if (next.error >= best.error)
      break;
    best = next;
  }
  return best;
}

void WriteColors(const Block& block, bool hasHoles, uint8_t* target)
{
  const ColorFit fit = FitColors(block, hasHoles);
  uint32_t bits = 0;
  for (size_t i = 0; i < kBlockPixels; ++i)
    bits |= static_cast<uint32_t>(fit.indices[i]) << 2 * i;
  if (!hasHoles && fit.first == fit.second)
    bits = 0;  // if both ends are equal, the last index would mean transparent
  std::memcpy(target, &fit.first, 2);
  std::memcpy(target + 2, &fit.second, 2);
  std::memcpy(target + 4, &bits, 4);
}

void ReadColors(const uint8_t* source, bool alwaysFour, Block& block)
{
  uint16_t first, second;
  uint32_t bits;
  std::memcpy(&first, source, 2);
  std::memcpy(&second, source + 2, 2);
  std::memcpy(&bits, source + 4, 4);
  const std::array<Pixel, 4> palette = GetPalette(first, second, alwaysFour);
  for (size_t i = 0; i < kBlockPixels; ++i)
    block[i] = palette[bits >> 2 * i & 3];
}

// Alpha. A block stores two ends. If the first is greater, there are six steps between them, otherwise four steps, 0
// and 255.

std::array<uint8_t, 8> GetAlphaSteps(int first, int second)
{
  std::array<uint8_t, 8> steps = {static_cast<uint8_t>(first), static_cast<uint8_t>(second), 0, 0, 0, 0, 0, 255};
  const int between = first > second ? 6 : 4;
  // Six steps overwrite the preset 0 and 255 at indices 6 and 7; four steps leave them. For ends
  // 255 and 0, index 2 is (255 * 6 + 0 * 1) / 7 = 218.
  for (int i = 1; i <= between; ++i)
    steps[static_cast<size_t>(i) + 1] = static_cast<uint8_t>((first * (between + 1 - i) + second * i) / (between + 1));
  return steps;
}

// Putting the larger alpha first selects six steps. If all alphas are equal, the bits stay 0 and
// each pixel takes the first end, which is exact.
void WriteAlpha(const Block& block, uint8_t* target)
{
  const auto [low, high] = std::ranges::minmax(block, {}, &Pixel::a);
  const std::array<uint8_t, 8> steps = GetAlphaSteps(high.a, low.a);
  uint64_t bits = 0;
  for (size_t i = 0; i < kBlockPixels && high.a > low.a; ++i)
  {
    const auto distance = [&](uint8_t step) { return std::abs(step - block[i].a); };
    const auto nearest = std::ranges::min_element(steps, {}, distance);
    // Three bits per pixel fill the six bytes copied below. With ends 255 and 0, an alpha of 210
    // is nearest to 218 and gets index 2.
    bits |= static_cast<uint64_t>(nearest - steps.begin()) << 3 * i;
  }
  target[0] = high.a;
  target[1] = low.a;
  std::memcpy(target + 2, &bits, 6);
}

void ReadAlpha(const uint8_t* source, Block& block)
{
  const std::array<uint8_t, 8> steps = GetAlphaSteps(source[0], source[1]);
  uint64_t bits = 0;
  std::memcpy(&bits, source + 2, 6);
  for (size_t i = 0; i < kBlockPixels; ++i)
    block[i].a = steps[bits >> 3 * i & 7];
}

// Pictures

// Cuts a block out of the picture. Pixels beyond the border repeat the last ones.
Block CutBlock(const uint8_t* pixels, int width, int height, int left, int top)
{
  Block block;
  for (int i = 0; i < kBlockPixels; ++i)
  {
    const int x = std::min(left + i % kBlockSide, width - 1), y = std::min(top + i / kBlockSide, height - 1);
    std::memcpy(&block[static_cast<size_t>(i)],
                pixels + (static_cast<size_t>(y) * static_cast<size_t>(width) + static_cast<size_t>(x)) * sizeof(Pixel),
                sizeof(Pixel));
  }
  return block;
}

void PasteBlock(const Block& block, int width, int height, int left, int top, uint8_t* pixels)
{
  for (int i = 0; i < kBlockPixels; ++i)
  {
    const int x = left + i % kBlockSide, y = top + i / kBlockSide;
    if (x < width && y < height)
      std::memcpy(
          pixels + (static_cast<size_t>(y) * static_cast<size_t>(width) + static_cast<size_t>(x)) * sizeof(Pixel),
          &block[static_cast<size_t>(i)], sizeof(Pixel));
  }
}

// The pixels must hold at least width * height * 4 bytes. Blocks follow each other row by row, and
// partly filled ones count whole: a 6 x 5 picture with 8-byte blocks takes 2 * 2 * 8 = 32 bytes.
template <typename WriteBlock>
std::vector<uint8_t> Encode(std::span<const uint8_t> pixels, int width, int height, size_t blockBytes, WriteBlock write)
{
  std::vector<uint8_t> blocks(static_cast<size_t>(GetBlockCount(width)) * static_cast<size_t>(GetBlockCount(height)) *
                              blockBytes);
  uint8_t* target = blocks.data();
  for (int top = 0; top < height; top += kBlockSide)
    for (int left = 0; left < width; left += kBlockSide, target += blockBytes)
      write(CutBlock(pixels.data(), width, height, left, top), target);
  return blocks;
}

template <typename ReadBlock>
std::vector<uint8_t> Decode(std::span<const uint8_t> blocks, int width, int height, size_t blockBytes, ReadBlock read)
{
  std::vector<uint8_t> pixels(static_cast<size_t>(width) * static_cast<size_t>(height) * sizeof(Pixel));
  size_t position = 0;
  // Short input ends the decoding after the last complete block, and the remaining pixels stay
  // zero.
  for (int top = 0; top < height; top += kBlockSide)
    for (int left = 0; left < width && position + blockBytes <= blocks.size();
         left += kBlockSide, position += blockBytes)
    {
      Block block;
      read(blocks.data() + position, block);
      PasteBlock(block, width, height, left, top, pixels.data());
    }
  return pixels;
}
}

std::vector<uint8_t> VCompressionHelper::EncodeDXT1A(std::span<const uint8_t> pixels, int width, int height)
{
  return Encode(pixels, width, height, kColorBytes, [](const Block& block, uint8_t* target) {
    // A single hole costs the whole block its fourth colour, so the choice is made for each block.
    WriteColors(block, std::ranges::any_of(block, IsHole), target);
  });
}

std::vector<uint8_t> VCompressionHelper::DecodeDXT1A(std::span<const uint8_t> blocks, int width, int height)
{
  return Decode(blocks, width, height, kColorBytes,
                [](const uint8_t* source, Block& block) { ReadColors(source, false, block); });
}

std::vector<uint8_t> VCompressionHelper::EncodeDXT5(std::span<const uint8_t> pixels, int width, int height)
{
  return Encode(pixels, width, height, 2 * kColorBytes, [](const Block& block, uint8_t* target) {
    WriteAlpha(block, target);
    WriteColors(block, false, target + kColorBytes);
  });
}

std::vector<uint8_t> VCompressionHelper::DecodeDXT5(std::span<const uint8_t> blocks, int width, int height)
{
  return Decode(blocks, width, height, 2 * kColorBytes, [](const uint8_t* source, Block& block) {
    // The colours must be read first: ReadColors sets each alpha to 255 here, which ReadAlpha then
    // replaces.
    ReadColors(source + kColorBytes, true, block);
    ReadAlpha(source, block);
  });
}
