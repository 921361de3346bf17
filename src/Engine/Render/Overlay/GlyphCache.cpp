/*
 * Rasterises letters on demand, packs them into one texture and remembers where each one lies.
 * Find looks a letter up by size and border and, on a miss, has it drawn, shaded, placed and
 * stored. Pixels go both to the texture and to a CPU copy, from which a texture of twice the size
 * is filled when room runs out. Once growth is no longer possible, new letters are refused until
 * RenewIfFull empties the atlas.
 */
#include "Engine/Render/Overlay/GlyphCache.h"

#include "Engine/Render/Device/Graphics.h"

#include <algorithm>

namespace
{
constexpr int kStartSize = 512;
constexpr int kLargestSize = 4096;
constexpr int kWhiteSize = 3;
constexpr int kGap = 1;  // pixels between letters, which keep them apart when the texture is filtered
constexpr int kBytesPerPixel = 2;

// The share of its neighbours' coverage that a pixel of the border takes over, row by row. The border is heavier to the
// lower right, like a shadow.
constexpr int kBorderRadius = 1;
// Row 0 weighs the neighbours above and column 0 those to the left. A single covered pixel
// therefore gives 0.55 to its lower right neighbour but only 0.25 to its upper left one.
constexpr float kBorder[3][3] = {{0.55f, 0.60f, 0.35f}, {0.60f, 0.60f, 0.40f}, {0.35f, 0.40f, 0.25f}};

class Coverage
{
public:
  explicit Coverage(const VLetterPicture& picture) : m_Picture(picture) {}
  float Get(int x, int y) const
  {
    // Shade and GetBorder also ask for pixels outside the bitmap, which count as uncovered.
    if (x < 0 || y < 0 || x >= m_Picture.width || y >= m_Picture.height)
      return 0.0f;
    return static_cast<float>(m_Picture.coverage[static_cast<size_t>(y * m_Picture.width + x)]) / 255.0f;
  }
  float GetBorder(int x, int y) const
  {
    float border = 0.0f;
    for (int row = 0; row < 3; ++row)
      for (int column = 0; column < 3; ++column)
        border = std::max(border, kBorder[row][column] * Get(x + column - 1, y + row - 1));
    return border;
  }

private:
  const VLetterPicture& m_Picture;
};

uint8_t ToByte(float value)
{
  // The value must lie between 0 and 1; adding 0.5 rounds to the nearest step, so 0.5 gives 128.
  return static_cast<uint8_t>(value * 255.0f + 0.5f);
}

// Draws the letter in white, over a black border if it has one.
std::vector<uint8_t> Shade(const VLetterPicture& picture, int radius)
{
  const Coverage coverage(picture);
  std::vector<uint8_t> pixels;
  for (int y = -radius; y < picture.height + radius; ++y)
    for (int x = -radius; x < picture.width + radius; ++x)
    {
      const float letter = coverage.Get(x, y);
      const float border = radius > 0 ? coverage.GetBorder(x, y) : 0.0f;
      // Puts the letter over the border. A letter of 0.5 on a border of 0.6 gives alpha 0.5 + 0.6
      // * 0.5 = 0.8 and brightness 0.5 / 0.8 = 0.625. Without a border the brightness is 1, also
      // where alpha is 0 and the division would fail.
      const float alpha = letter + border * (1.0f - letter);
      pixels.push_back(ToByte(alpha > 0.0f ? letter / alpha : 1.0f));
      pixels.push_back(ToByte(alpha));
    }
  return pixels;
}
}

VGlyphCache::VGlyphCache(std::unique_ptr<IVFontFace> face) : m_Face(std::move(face))
{
  m_Texture = VTextureObject::Create("Letters", kStartSize, kStartSize, VTextureFormat::CoverageShade);
  Clear();
}

VGlyphCache::Page& VGlyphCache::GetPage(int size)
{
  // Adding a page to a std::map leaves references to the other pages valid, so callers may hold on
  // to the result until Clear.
  const auto [place, isNew] = m_Pages.try_emplace(size);
  if (isNew)
    place->second.metrics = m_Face->GetMetrics(size);
  return place->second;
}

const IVFontFace::Metrics& VGlyphCache::GetMetrics(int size)
{
  return GetPage(size).metrics;
}

const VGlyph* VGlyphCache::Find(uint32_t letter, int size, bool hasBorder)
{
  Page& page = GetPage(size);
  // The lowest bit tells the two variants apart: 'A', 65, becomes 130 without a border and 131
  // with one.
  const uint32_t key = letter << 1 | (hasBorder ? 1 : 0);
  auto place = page.glyphs.find(key);
  if (place == page.glyphs.end() && !m_IsFull)
  {
    const VGlyph glyph = DrawGlyph(letter, size, hasBorder);
    // DrawGlyph may have set m_IsFull. Such a glyph has no place in the atlas and is not
    // remembered, so it is tried again after the next Clear. Letters without pixels are remembered
    // with an empty rectangle.
    if (!m_IsFull)
      place = page.glyphs.emplace(key, glyph).first;
  }
  return place == page.glyphs.end() ? nullptr : &place->second;
}

VGlyph VGlyphCache::DrawGlyph(uint32_t letter, int size, bool hasBorder)
{
  const VLetterPicture picture = m_Face->DrawLetter(letter, size);
  VGlyph glyph;
  if (picture.coverage.empty())
    return glyph;
  const int radius = hasBorder ? kBorderRadius : 0;
  glyph.width = picture.width + 2 * radius;
  glyph.height = picture.height + 2 * radius;
  glyph.left = picture.left - radius;
  // Converts a height above the baseline to a depth below the top of the line: ascender 13, top 10
  // and radius 1 give 2.
  glyph.top = GetMetrics(size).ascender - picture.top - radius;
  if (FindPlace(glyph))
    Store(glyph, Shade(picture, radius));
  else
    m_IsFull = true;
  return glyph;
}

// Finds the next free place. Letters fill the texture row by row.
bool VGlyphCache::FindPlace(VGlyph& glyph)
{
  // With a width of 512, a glyph of 20 at x = 500 would end at 520 and so starts a new row.
  if (m_RowX + glyph.width > m_Texture->GetWidth())
  {
    m_RowX = 0;
    m_RowY += m_RowHeight + kGap;
    m_RowHeight = 0;
  }
  while (m_RowX + glyph.width > m_Texture->GetWidth() || m_RowY + glyph.height > m_Texture->GetHeight())
    if (!Grow())
      return false;
  glyph.texelX = m_RowX;
  glyph.texelY = m_RowY;
  m_RowX += glyph.width + kGap;
  m_RowHeight = std::max(m_RowHeight, glyph.height);
  return true;
}

// Doubles the sides of the texture. Every letter stays where it is.
bool VGlyphCache::Grow()
{
  const int oldSize = m_Texture->GetWidth();
  const int size = oldSize * 2;
  if (size > std::min(kLargestSize, VGraphics::GetMaxTextureSize()))
    return false;
  std::vector<uint8_t> pixels(static_cast<size_t>(size) * static_cast<size_t>(size) * kBytesPerPixel);
  const size_t oldPitch = static_cast<size_t>(oldSize) * kBytesPerPixel;
  // The new rows are twice as long, so each old row is copied to its own new start. Texel
  // positions stay the same, which keeps stored glyphs and waiting vertices correct.
  for (size_t y = 0; y < static_cast<size_t>(oldSize); ++y)
    std::copy_n(m_Pixels.begin() + static_cast<ptrdiff_t>(y * oldPitch), oldPitch,
                pixels.begin() + static_cast<ptrdiff_t>(y * oldPitch * 2));
  m_Pixels = std::move(pixels);
  m_Texture = VTextureObject::Create("Letters", size, size, VTextureFormat::CoverageShade, m_Pixels.data());
  return true;
}

void VGlyphCache::RenewIfFull()
{
  if (m_IsFull)
    Clear();
}

void VGlyphCache::Clear()
{
  m_Pages.clear();
  m_Pixels.assign(
      static_cast<size_t>(m_Texture->GetWidth()) * static_cast<size_t>(m_Texture->GetHeight()) * kBytesPerPixel, 0);
  // Has to come before the white block is stored, or it would erase it. The texture keeps the size
  // it has grown to.
  m_Texture->Write(0, 0, m_Texture->GetWidth(), m_Texture->GetHeight(), m_Pixels.data());
  m_RowX = kWhiteSize + kGap;
  m_RowY = 0;
  m_RowHeight = kWhiteSize;
  m_IsFull = false;
  // The middle of this 3 by 3 block is kWhiteTexel, so linear filtering there reads nothing but
  // white. The first letter starts to its right, at x = 4.
  Store({0, 0, kWhiteSize, kWhiteSize, 0, 0}, std::vector<uint8_t>(kWhiteSize * kWhiteSize * kBytesPerPixel, 255));
}

void VGlyphCache::Store(const VGlyph& glyph, const std::vector<uint8_t>& pixels)
{
  const size_t pitch = static_cast<size_t>(glyph.width) * kBytesPerPixel;
  for (int y = 0; y < glyph.height; ++y)
  {
    // Counted in pixels: x = 4 and y = 2 at a width of 512 give 1028, which is byte 2056.
    const size_t target = static_cast<size_t>(glyph.texelY + y) * static_cast<size_t>(m_Texture->GetWidth()) +
                          static_cast<size_t>(glyph.texelX);
    std::copy_n(pixels.begin() + static_cast<ptrdiff_t>(static_cast<size_t>(y) * pitch), pitch,
                m_Pixels.begin() + static_cast<ptrdiff_t>(target * kBytesPerPixel));
  }
  m_Texture->Write(glyph.texelX, glyph.texelY, glyph.width, glyph.height, pixels.data());
}
