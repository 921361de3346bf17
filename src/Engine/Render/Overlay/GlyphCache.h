#pragma once

#include "Engine/Render/Overlay/FontFace.h"
#include "Engine/Render/Textures/Texture.h"

#include <map>
#include <unordered_map>

// Where a letter lies in the cache's texture and how it stands on its line.
struct VGlyph
{
  int texelX = 0;
  int texelY = 0;
  int width = 0;
  int height = 0;
  int left = 0;  // from the pen, to the right
  int top = 0;   // from the top of the line, down
};

// All letters drawn so far in one texture, which grows with them. Each pixel holds brightness and alpha, so that a
// letter brings its own dark border and one multiplication gives it its colour.
class VGlyphCache
{
public:
  explicit VGlyphCache(std::unique_ptr<IVFontFace> face);

  const IVFontFace::Metrics& GetMetrics(int size);
  // Null when the texture is full; Renew makes room. With a border it can be read over any picture.
  const VGlyph* Find(uint32_t letter, int size, bool hasBorder);
  void RenewIfFull();  // forgets all letters; only while no draw waits for them

  const VTextureObject* GetTexture() const { return m_Texture; }
  static constexpr float kWhiteTexel = 1.5f;  // x and y of a place that is white

private:
  struct Page
  {
    IVFontFace::Metrics metrics;
    std::unordered_map<uint32_t, VGlyph> glyphs;
  };

  Page& GetPage(int size);
  VGlyph DrawGlyph(uint32_t letter, int size, bool hasBorder);
  bool FindPlace(VGlyph& glyph);
  bool Grow();
  void Clear();
  void Store(const VGlyph& glyph, const std::vector<uint8_t>& pixels);

  std::unique_ptr<IVFontFace> m_Face;
  std::map<int, Page> m_Pages;  // by size
  VSmartPtr<VTextureObject> m_Texture;
  std::vector<uint8_t> m_Pixels;  // what the texture holds
  int m_RowX = 0;
  int m_RowY = 0;
  int m_RowHeight = 0;
  bool m_IsFull = false;
};
