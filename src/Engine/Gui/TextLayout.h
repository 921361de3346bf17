#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Gui/Font.h"
#include "Engine/Gui/Rectangle.h"

#include <vector>

class VGraphicsInfo;

// Markup. The two colour marks are invisible switches, not a pair of brackets.
inline constexpr const char* kTextMark_Highlight = "\uE105";
inline constexpr const char* kTextMark_Rest = "\uE103";
// These characters stand for a command or control. VGUIManager::ResolveSign tells what they look like.
inline constexpr char32_t kFirstSign = 0xE200;
inline constexpr char32_t kLastSign = 0xE23F;

enum class VTextAlignment
{
  Start,  // left or top
  Center,
  End
};

// A text broken into lines and positioned in GUI units, independent of the output resolution.
class VTextLayout
{
public:
  // Does nothing if all values are those of the last call. A wrap width of 0 breaks the text at line feeds only.
  void Update(const VString& text, VGuiFont& font, float scale, float wrapWidth);

  int GetLineCount() const { return static_cast<int>(m_Lines.size()); }
  float GetLineHeight() const;
  hkvVec2 GetSize() const;
  // Returns what the text covers if it is painted in that box.
  VRectanglef GetBox(const VRectanglef& box, VTextAlignment horizontal, VTextAlignment vertical) const;

  struct Style
  {
    VColorRef color;
    VColorRef highlightColor;
    VColorRef restColor;
    VTextAlignment horizontalAlignment;
    VTextAlignment verticalAlignment;
    float outline;
  };
  void Paint(VGraphicsInfo& graphics, const VRectanglef& box, const Style& style) const;

private:
  enum class Ink : uint8_t
  {
    Plain,
    Highlight,
    Rest
  };
  struct Cell
  {
    char32_t character;
    float x = 0.0f;  // distance from the start of the line
    float width = 0.0f;
    Ink ink = Ink::Plain;
    int picture = -1;  // index into m_Pictures; -1 for a character that is drawn as a glyph
  };
  struct Picture
  {
    VString texture;
    VString keyLabel;  // written on the texture
  };
  struct Line
  {
    size_t firstCell;
    size_t endCell;
    float width;
  };

  void MeasureCells();
  bool MeasurePicture(Cell& cell);
  void BreakLines();
  void AddLine(size_t firstCell, size_t endCell);
  template <typename Visitor>
  void ForEachCell(const VRectanglef& box, const Style& style, Visitor visit) const;
  static void PaintGround(VGraphicsInfo& graphics, const VRectanglef& box, float alpha);
  void PaintPicture(VGraphicsInfo& graphics, const Cell& cell, hkvVec2 position, uint8_t alpha) const;

  VString m_Text;
  VSmartPtr<VGuiFont> m_Font;
  float m_Scale = 0.0f;
  float m_WrapWidth = 0.0f;
  bool m_HasSigns = false;  // the look of signs changes with the device and the bindings

  std::vector<Cell> m_Cells;
  std::vector<Picture> m_Pictures;
  std::vector<Line> m_Lines;
};
