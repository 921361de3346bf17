/*
 * Turns a text with colour marks and embedded pictures into positioned lines and paints them.
 * Update comes first: it measures one cell per visible character, picture or line feed, then
 * groups the cells into lines with positions relative to the line start. Paint needs the font that
 * Update stored, and adds box and alignment only while it walks the lines, so one layout can be
 * painted in different boxes. Signs get their look from the GUI manager while measuring, and
 * painting uses the pictures recorded then.
 */
#include "Engine/Gui/TextLayout.h"

#include "Engine/Base/Utf8.h"
#include "Engine/Gui/Graphics.h"
#include "Engine/Gui/GuiManager.h"
#include "Engine/Gui/ImageStates.h"
#include "Engine/Render/Textures/Texture.h"

#include <algorithm>

namespace
{
constexpr char32_t kHighlightMark = 0xE105;
constexpr char32_t kRestMark = 0xE103;
// Start of Unicode's private use area. Characters below it skip the search for pictures.
constexpr char32_t kFirstPrivateCharacter = 0xE000;

// Slightly taller than the line: at a line height of 20, a picture is 21.6 high and stands out by
// 0.8 above and below.
constexpr float kPictureHeight = 1.08f;  // share of the line height
constexpr float kPictureMargin = 1.0f;   // units on each side

constexpr const char* kKeyCapTexture = "keycap";
constexpr const char* kKeyCapFont = "row";
constexpr float kKeyCapSlice = 14.0f;     // pixels
constexpr float kKeyCapTextSize = 0.78f;  // share of the surrounding text's size
constexpr float kKeyCapPadding = 0.62f;   // share of the cap's height, for both sides together
constexpr VColorRef kKeyCapTextColor(240, 232, 212);

// Under texts with an outline lies a soft shadow, because they stand over the scene, which may have any brightness.
constexpr const char* kGroundTexture = "text_ground";
constexpr float kGroundSlice = 31.0f;           // pixels
constexpr hkvVec2 kGroundMargin(26.0f, 16.0f);  // units beside and above the text
constexpr VColorRef kGroundColor(4, 6, 14, 190);

constexpr VColorRef kOutlineColor(4, 6, 14, 158);
// Factors for the style's outline width. The last copy lies straight below the text and reaches
// furthest down: 3.2 units at a width of 2.
constexpr hkvVec2 kOutlineOffsets[] = {{-1.0f, -1.0f}, {1.0f, -1.0f}, {-1.0f, 1.0f}, {1.0f, 1.0f}, {0.0f, 1.6f}};

float GetAlignedOffset(VTextAlignment alignment, float freeSpace)
{
  // The free space is negative if the text is larger than the box. At -10, centred text stands out
  // by 5 on both sides, and End lets it stand out by 10 at the start.
  return alignment == VTextAlignment::Start ? 0.0f : alignment == VTextAlignment::Center ? freeSpace * 0.5f : freeSpace;
}

VGuiFont& GetKeyCapFont()
{
  return *VGUIManager::GlobalManager().LoadFont(kKeyCapFont);
}
}

// Layout

void VTextLayout::Update(const VString& text, VGuiFont& font, float scale, float wrapWidth)
{
  // Comparing the font's address is enough, because m_Font holds a reference and the address can't
  // pass to another font meanwhile. Texts with signs are measured again at each call.
  if (!m_HasSigns && m_Font == &font && m_Scale == scale && m_WrapWidth == wrapWidth && m_Text == text)
    return;
  m_Text = text;
  m_Font = &font;
  m_Scale = scale;
  m_WrapWidth = wrapWidth;
  MeasureCells();
  BreakLines();
}

void VTextLayout::MeasureCells()
{
  m_Cells.clear();
  m_Pictures.clear();
  m_HasSigns = false;
  // An ink lasts until the next mark, also across line feeds. The marks themselves get no cell, so
  // they take no room and don't interrupt kerning.
  Ink ink = Ink::Plain;
  for (std::string_view rest = m_Text; !rest.empty();)
  {
    Cell cell{.character = VTakeCharacter(rest), .ink = ink};
    if (cell.character == kHighlightMark || cell.character == kRestMark)
      ink = cell.character == kHighlightMark ? Ink::Highlight : Ink::Rest;
    else if (cell.character == '\n' || MeasurePicture(cell))
      m_Cells.push_back(cell);
    else if (cell.character >= ' ')
    {
      // Control characters other than the line feed never get here and are dropped, such as tabs
      // and carriage returns.
      cell.width = m_Font->GetAdvance(cell.character) * m_Scale;
      // Kerning belongs to a pair but is stored in the width of its first cell, which moves the
      // second: an advance of 10 with a kerning of -1 at scale 2 gives 18. Pictures and line feeds
      // have no kerning.
      if (!m_Cells.empty() && m_Cells.back().picture < 0 && m_Cells.back().character != '\n')
        m_Cells.back().width += m_Font->GetKerning(m_Cells.back().character, cell.character) * m_Scale;
      m_Cells.push_back(cell);
    }
  }
}

// Returns false for a character that is drawn as a glyph.
bool VTextLayout::MeasurePicture(Cell& cell)
{
  if (cell.character < kFirstPrivateCharacter)
    return false;
  VGUIManager& manager = VGUIManager::GlobalManager();
  // The text's own font goes first, then the default font, and only then the sign range. Other
  // characters without a picture remain glyphs.
  const VString* texture = m_Font->FindPicture(cell.character);
  if (!texture)
    texture = manager.LoadFont(VGUIManager::kDefaultFont)->FindPicture(cell.character);
  if (!texture && (cell.character < kFirstSign || cell.character > kLastSign))
    return false;
  // Pictures from a font are fixed, so they don't force a new measurement at each Update.
  m_HasSigns = m_HasSigns || !texture;
  const VGuiSign sign = texture ? VGuiSign{*texture, {}} : manager.ResolveSign(cell.character);

  const float height = kPictureHeight * GetLineHeight();
  if (!sign.keyLabel.IsEmpty())
  {
    VGuiFont& font = GetKeyCapFont();
    // Converts the size of the text to a scale of the cap font. Text of size 20 at scale 1.5 is 30
    // high, so the label gets 23.4; a cap font of size 26 then needs the scale 0.9. PaintPicture
    // must use the same formula, or the label won't fit its cap.
    const float labelScale = kKeyCapTextSize * m_Font->GetSize() * m_Scale / font.GetSize();
    // A short label gets a square cap; a longer one widens it.
    cell.width = std::max(font.GetTextWidth(sign.keyLabel) * labelScale + kKeyCapPadding * height, height);
  }
  else if (!sign.texture.IsEmpty())
  {
    VImageState image;
    image.SetTexture(manager.LoadTexture(sign.texture));
    const hkvVec2 size = image.GetImageSize();
    // Keeps the proportions: an image of 64 x 32 pixels at height 20 is 40 wide. Without an image,
    // the place is square.
    cell.width = size.y > 0.0f ? height * size.x / size.y : height;
  }
  // A sign with neither label nor texture keeps the width 0, takes no room and is skipped by
  // Paint.
  if (cell.width > 0.0f)
    cell.width += 2.0f * kPictureMargin;
  cell.picture = static_cast<int>(m_Pictures.size());
  m_Pictures.push_back({sign.keyLabel.IsEmpty() ? sign.texture : kKeyCapTexture, sign.keyLabel});
  return true;
}

// Lines break after spaces; a word that is wider than a line breaks between its characters.
void VTextLayout::BreakLines()
{
  m_Lines.clear();
  size_t lineStart = 0;
  size_t wordStart = 0;
  float width = 0.0f;
  for (size_t i = 0; i < m_Cells.size(); ++i)
  {
    const Cell& cell = m_Cells[i];
    if (cell.character == '\n')
    {
      // The line feed itself is in no line. Two in a row give an empty line, which still counts
      // for the height.
      AddLine(lineStart, i);
      lineStart = wordStart = i + 1;
      width = 0.0f;
      continue;
    }
    // A space never starts a new line, even beyond the wrap width, because AddLine cuts it off at
    // the end.
    if (cell.character == ' ')
      wordStart = i + 1;
    else if (m_WrapWidth > 0.0f && width + cell.width > m_WrapWidth && i > lineStart)
    {
      // With cells 10 wide and a wrap width of 50, "abc defg" overflows at "e" and breaks before
      // "d". "abcdefg" has no space in the line and breaks before "f".
      const size_t nextLine = wordStart > lineStart ? wordStart : i;
      AddLine(lineStart, nextLine);
      lineStart = wordStart = nextLine;
      width = 0.0f;
      // The start of the word moves to the new line, so its width counts there: 10 for the "d"
      // above.
      for (size_t carried = lineStart; carried < i; ++carried)
        width += m_Cells[carried].width;
    }
    width += cell.width;
  }
  // A text that ends with a line feed gets an empty last line here, but a text without cells has
  // no lines at all.
  if (!m_Cells.empty())
    AddLine(lineStart, m_Cells.size());
}

void VTextLayout::AddLine(size_t firstCell, size_t endCell)
{
  // Spaces at the end would shift centred and right-aligned lines. The cells cut off belong to no
  // line and are not visited.
  while (endCell > firstCell && m_Cells[endCell - 1].character == ' ')
    --endCell;
  float x = 0.0f;
  for (size_t i = firstCell; i < endCell; ++i)
  {
    m_Cells[i].x = x;
    x += m_Cells[i].width;
  }
  m_Lines.push_back({firstCell, endCell, x});
}

float VTextLayout::GetLineHeight() const
{
  return m_Font ? m_Font->GetLineHeight() * m_Scale : 0.0f;
}

hkvVec2 VTextLayout::GetSize() const
{
  float width = 0.0f;
  for (const Line& line : m_Lines)
    width = std::max(width, line.width);
  return {width, static_cast<float>(m_Lines.size()) * GetLineHeight()};
}

VRectanglef VTextLayout::GetBox(const VRectanglef& box, VTextAlignment horizontal, VTextAlignment vertical) const
{
  const hkvVec2 size = GetSize();
  const hkvVec2 room = box.GetSize() - size;
  return VRectanglef::FromSize(
      box.min + hkvVec2(GetAlignedOffset(horizontal, room.x), GetAlignedOffset(vertical, room.y)), size);
}

// Painting

// Visits each cell with the top left corner of its place in the line.
template <typename Visitor>
void VTextLayout::ForEachCell(const VRectanglef& box, const Style& style, Visitor visit) const
{
  const float height = static_cast<float>(m_Lines.size()) * GetLineHeight();
  float y = box.min.y + GetAlignedOffset(style.verticalAlignment, box.GetSize().y - height);
  for (const Line& line : m_Lines)
  {
    // Lines are aligned one by one by their own width, while the vertical offset applies to the
    // block as a whole.
    const float x = box.min.x + GetAlignedOffset(style.horizontalAlignment, box.GetSize().x - line.width);
    for (size_t i = line.firstCell; i < line.endCell; ++i)
      visit(m_Cells[i], hkvVec2(x + m_Cells[i].x, y));
    y += GetLineHeight();
  }
}

// Draws in passes, so that all glyphs are one batch and no outline covers a neighbouring glyph.
void VTextLayout::Paint(VGraphicsInfo& graphics, const VRectanglef& box, const Style& style) const
{
  const hkvVec2 baseline(0.0f, m_Font->GetBaseline() * m_Scale);
  const auto drawGlyph = [&](const Cell& cell, hkvVec2 corner, VColorRef color) {
    if (cell.picture < 0 && cell.character != ' ')
      m_Font->DrawGlyph(graphics, cell.character, corner + baseline, m_Scale, color);
  };
  if (style.outline > 0.0f)
  {
    PaintGround(graphics, GetBox(box, style.horizontalAlignment, style.verticalAlignment), style.color.a / 255.0f);
    // The five copies of an outline add up. They fade faster than the text, so that their sum fades like it.
    const float alpha = style.color.a / 255.0f;
    // At half opacity, 0.5 * 0.5 leaves a copy a quarter of its alpha.
    const VColorRef color = ScaleAlpha(kOutlineColor, alpha * alpha);
    for (const hkvVec2 offset : kOutlineOffsets)
      ForEachCell(box, style,
                  [&](const Cell& cell, hkvVec2 corner) { drawGlyph(cell, corner + offset * style.outline, color); });
  }
  // The order must match the enumerators of Ink, whose value is the index.
  const VColorRef inks[] = {style.color, style.highlightColor, style.restColor};
  ForEachCell(box, style,
              [&](const Cell& cell, hkvVec2 corner) { drawGlyph(cell, corner, inks[static_cast<int>(cell.ink)]); });
  if (!m_Pictures.empty())
    ForEachCell(box, style, [&](const Cell& cell, hkvVec2 corner) {
      if (cell.picture >= 0 && cell.width > 0.0f)
        PaintPicture(graphics, cell, corner, style.color.a);
    });
}

void VTextLayout::PaintGround(VGraphicsInfo& graphics, const VRectanglef& box, float alpha)
{
  VImageState image;
  image.SetTexture(VGUIManager::GlobalManager().LoadTexture(kGroundTexture));
  image.color = kGroundColor;
  image.slice = {{kGroundSlice, kGroundSlice}, {kGroundSlice, kGroundSlice}};
  graphics.DrawImage(image, {box.min - kGroundMargin, box.max + kGroundMargin}, alpha);
}

void VTextLayout::PaintPicture(VGraphicsInfo& graphics, const Cell& cell, hkvVec2 position, uint8_t alpha) const
{
  const Picture& picture = m_Pictures[static_cast<size_t>(cell.picture)];
  // Takes off the margins that MeasurePicture added to the width.
  const hkvVec2 size(cell.width - 2.0f * kPictureMargin, kPictureHeight * GetLineHeight());
  const auto box = VRectanglef::FromSize(position + hkvVec2(kPictureMargin, (GetLineHeight() - size.y) * 0.5f), size);
  VImageState image;
  image.SetTexture(VGUIManager::GlobalManager().LoadTexture(picture.texture));
  image.color.a = alpha;
  // The cap is as wide as its label needs, so the slices keep its borders from being stretched.
  // Other pictures already have their own proportions.
  if (!picture.keyLabel.IsEmpty())
    image.slice = {{kKeyCapSlice, kKeyCapSlice}, {kKeyCapSlice, kKeyCapSlice}};
  graphics.DrawImage(image, box, 1.0f);
  if (picture.keyLabel.IsEmpty())
    return;

  VGuiFont& font = GetKeyCapFont();
  VTextLayout label;
  label.Update(picture.keyLabel, font, kKeyCapTextSize * m_Font->GetSize() * m_Scale / font.GetSize(), 0.0f);
  // A label that contains its own sign would otherwise paint itself without end. The cells keep
  // their picture index, so they are not drawn as glyphs either.
  label.m_Pictures.clear();  // a label with signs of its own must not draw their labels
  const VColorRef color = ScaleAlpha(kKeyCapTextColor, alpha / 255.0f);
  // An outline of 0 also leaves out the ground, and three equal colours make marks in the label
  // invisible.
  label.Paint(graphics, box, {color, color, color, VTextAlignment::Center, VTextAlignment::Center, 0.0f});
}
