#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"
#include "Engine/Gui/Rectangle.h"

#include <map>
#include <memory>
#include <unordered_map>

class VGraphicsInfo;
class VProportionalFace;
class VTextureObject;

// A typeface at a nominal size, from "GUI\Fonts\<name>.xml". Metrics are GUI units at text scale 1. Glyphs are
// rasterised on demand, at the size in pixels that they are drawn with, into one page texture.
class VGuiFont : public VRefTarget
{
public:
  explicit VGuiFont(std::string_view name);  // warns when a file is missing or damaged; the font then draws nothing
  ~VGuiFont() override;

  // Metrics
  float GetSize() const { return m_Size; }
  float GetLineHeight() const { return m_LineHeight; }
  float GetBaseline() const { return (m_LineHeight + m_CapHeight * m_Size) * 0.5f; }  // centres capitals in the line
  float GetAdvance(char32_t character);
  float GetKerning(char32_t left, char32_t right);
  float GetTextWidth(std::string_view text);  // width of a line without markup
  // Texture name of the character's "glyph" element; null if there is none.
  const VString* FindPicture(char32_t character) const;

  // The pen position is on the baseline, in context units.
  void DrawGlyph(VGraphicsInfo& graphics, char32_t character, hkvVec2 pen, float scale, VColorRef color);

private:
  struct Glyph
  {
    VRectanglef box;  // pixels relative to the pen
    VRectanglef range;
  };

  void Load(const VString& fileName);
  const Glyph& GetGlyph(VGraphicsInfo& graphics, char32_t character, int sizeSteps, int phase);
  bool Allocate(int width, int height, int& x, int& y);
  void ClearPage();

  std::unique_ptr<VProportionalFace> m_Face;  // null when loading failed
  float m_Size = 29.0f;
  float m_LineHeight = 35.0f;
  float m_CapHeight = 0.72f;  // fraction of the size
  float m_Spacing = 0.0f;     // added to every advance
  std::map<char32_t, VString> m_Pictures;
  std::unordered_map<char32_t, float> m_Advances;

  VSmartPtr<VTextureObject> m_Page;
  std::unordered_map<uint64_t, Glyph> m_Glyphs;
  int m_RowX = 0;  // the page is filled row by row
  int m_RowY = 0;
  int m_RowHeight = 0;
};
