#pragma once

#include "Engine/Render/Overlay/FontFace.h"
#include "Engine/Render/Textures/Texture.h"

#include <map>
#include <unordered_map>

// A glyph's rectangle in the atlas and its offset within a line.
struct VGlyph
{
  int texelX = 0;
  int texelY = 0;
  int width = 0;
  int height = 0;
  int left = 0;  // pixels to the right of the pen
  int top = 0;   // pixels below the top of the line
};

// A growing atlas of all glyphs drawn so far. Texels store brightness and alpha, so a glyph can include a dark outline
// and still be tinted by multiplication.
class VGlyphCache
{
public:
  explicit VGlyphCache(std::unique_ptr<IVFontFace> face);

  const IVFontFace::Metrics& GetMetrics(int size);
  // Returns null if the atlas is full; see RenewIfFull. A border keeps text readable on any background.
  const VGlyph* Find(uint32_t letter, int size, bool hasBorder);
  void RenewIfFull();  // clears the atlas; no pending draw may still use it

  const VTextureObject* GetTexture() const { return m_Texture; }
  static constexpr float kWhiteTexel = 1.5f;  // x and y of a white texel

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
  std::map<int, Page> m_Pages;  // indexed by font size
  VSmartPtr<VTextureObject> m_Texture;
  std::vector<uint8_t> m_Pixels;  // CPU copy of the texture
  int m_RowX = 0;
  int m_RowY = 0;
  int m_RowHeight = 0;
  bool m_IsFull = false;
};
