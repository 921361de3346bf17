/*
 * Slides the console panel in and out and draws its content. Update moves the openness between 0
 * and 1, and Draw turns it into a Layout, from which the drawing helpers take their positions.
 * Draw first tells the scrollback how many columns fit, since this may wrap its rows anew, and
 * then paints from back to front. Cursor and indents are placed by columns times the width of "M",
 * which needs a font whose characters are equally wide.
 */
#include "Game/Console/ConsolePanel.h"

#include "Engine/Base/Timer.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/Overlay/Draw2D.h"
#include "Game/Console/ConsoleInputLine.h"
#include "Game/Console/ConsoleScrollback.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{
// Time for the whole way. A frame of 0.014 seconds changes the openness by 0.1.
constexpr float kSlideSeconds = 0.14f;
constexpr float kHeightShare = 0.5f;  // fraction of the picture's height
// A full period: the cursor is shown in the first half and hidden in the second.
constexpr double kCursorBlinkSeconds = 1.06;
// The ">" and one empty column. The hint is indented by the same amount, so it starts right below
// the typed text.
constexpr int kPromptColumns = 2;

constexpr VColorRef kPanelColor(11, 13, 17, 228);
constexpr VColorRef kInputColor(22, 26, 33, 236);
constexpr VColorRef kEdgeColor(126, 30, 36);
constexpr VColorRef kTextColor(203, 207, 214);
constexpr VColorRef kTypedColor(128, 158, 190);
constexpr VColorRef kValueColor(222, 186, 116);
constexpr VColorRef kDimColor(130, 137, 149);
constexpr VColorRef kWarningColor(226, 170, 84);
constexpr VColorRef kErrorColor(226, 108, 98);

VColorRef GetColor(VConsoleTone tone)
{
  // There is no default case, so compilers can warn when a new tone is missing here. DrawRow
  // colours the parts of Record rows itself and doesn't ask for their tone.
  switch (tone)
  {
    case VConsoleTone::Typed:
      return kTypedColor;
    case VConsoleTone::Warning:
      return kWarningColor;
    case VConsoleTone::Error:
      return kErrorColor;
    case VConsoleTone::Text:
    case VConsoleTone::Record:
      return kTextColor;
  }
  return kTextColor;
}
}

// Lengths are in pixels.
struct ConsolePanel::Layout
{
  float width;
  float height;
  float bottom;  // changes while the panel slides
  float textSize;
  float rowHeight;
  float columnWidth;
  float margin;  // space to the left and right
  float gap;     // space above and below the rows
  float edge;
  float inputTop;

  // Openness is 0 to 1. A picture 1080 pixels high gives a height of 540, a text size of 16 (540 /
  // 34 = 15.9), a gap of 8 and an edge of 2.
  explicit Layout(float openness)
  {
    width = static_cast<float>(VVideoDevice::GetWidth());
    height = std::floor(static_cast<float>(VVideoDevice::GetHeight()) * kHeightShare);
    textSize = std::max(std::round(height / 34.0f), 12.0f);
    rowHeight = std::round(VDraw2D::GetLineHeight(textSize) * 1.12f);
    columnWidth = VDraw2D::GetTextWidth("M", textSize);
    margin = textSize;
    gap = std::round(textSize * 0.5f);
    edge = std::max(std::round(textSize / 8.0f), 1.0f);
    // Starts fast and slows down towards the open position: an openness of 0.5 already shows 0.75
    // of the height.
    const float eased = 1.0f - (1.0f - openness) * (1.0f - openness);
    bottom = std::round(height * eased);
    // Leaves room for two rows, the input line and the hint, with a gap above and below them.
    inputTop = bottom - 2.0f * rowHeight - 2.0f * gap;
  }
  int GetColumns() const { return static_cast<int>((width - 2.0f * margin) / columnWidth); }
  int GetVisibleRows() const
  {
    // The bottom minus inputTop is the same at each stage of the slide, so the number of rows
    // stays constant while the panel moves.
    return std::max(static_cast<int>((height - (bottom - inputTop) - 2.0f * gap) / rowHeight), 1);
  }
};

void ConsolePanel::DrawRow(const ConsoleScrollback::Row& row, float x, float y, const Layout& layout)
{
  // The two positions are byte offsets within this row and split a record into name, value and
  // help text. Wrap limits them to the row, so substr stays in range. For a command both are equal
  // and the middle part is empty.
  const std::string_view text = row.text;
  const size_t value = static_cast<size_t>(row.valueStart);
  const size_t help = static_cast<size_t>(row.helpStart);
  if (row.tone != VConsoleTone::Record)
  {
    VDraw2D::Text(x, y, text, GetColor(row.tone), layout.textSize);
    return;
  }
  x = VDraw2D::Text(x, y, text.substr(0, value), kTextColor, layout.textSize);
  x = VDraw2D::Text(x, y, text.substr(value, help - value), kValueColor, layout.textSize);
  VDraw2D::Text(x, y, text.substr(help), kDimColor, layout.textSize);
}

// Shows in the corner above the input line how many rows are below the visible ones.
void ConsolePanel::DrawScrollMark(const ConsoleScrollback& scrollback, const Layout& layout)
{
  if (scrollback.GetScroll() == 0)
    return;
  // Must be drawn after the rows, because its rectangle covers the right end of the lowest one.
  const VString text = FormatString(" %i more below ", scrollback.GetScroll());
  const float width = VDraw2D::GetTextWidth(text, layout.textSize);
  const float x = layout.width - layout.margin - width;
  const float y = layout.inputTop - layout.rowHeight;
  VDraw2D::Rectangle(x, y, width, layout.rowHeight, kInputColor);
  VDraw2D::Text(x, y, text, kDimColor, layout.textSize);
}

// Draws the hint below the typed text.
void ConsolePanel::DrawHint(const VString& hint, const Layout& layout)
{
  const float y = layout.inputTop + layout.gap + layout.rowHeight;
  // Only the first row of a long hint is shown. Wrap returns at least one row even for an empty
  // hint, so front() is valid.
  const ConsoleScrollback::Row row =
      ConsoleScrollback::Wrap(VConsoleTone::Record, MakePrintable(hint), layout.GetColumns() - kPromptColumns).front();
  DrawRow(row, layout.margin + kPromptColumns * layout.columnWidth, y, layout);
}

void ConsolePanel::Update(bool isOpen)
{
  // The clock is also stored while the panel is closed. Otherwise the first step after opening
  // would span the whole closed time and skip the slide.
  const double now = VGetClock();
  const float step = static_cast<float>(now - std::exchange(m_LastClock, now)) / kSlideSeconds;
  m_Openness = std::clamp(m_Openness + (isOpen ? step : -step), 0.0f, 1.0f);
}

void ConsolePanel::ShowCursor()
{
  // The blink period restarts at 0, so the cursor is visible for the next 0.53 seconds.
  m_CursorClock = VGetClock();
}

void ConsolePanel::Draw(ConsoleScrollback& scrollback, const ConsoleInputLine& inputLine, const VString& suggestion,
                        const VString& hint)
{
  const Layout layout(m_Openness);
  // Must come before the rows are read: a new width changes their number and resets the scroll
  // position.
  scrollback.SetColumns(layout.GetColumns());
  m_VisibleRows = layout.GetVisibleRows();

  VDraw2D::Begin();
  VDraw2D::Rectangle(0.0f, 0.0f, layout.width, layout.inputTop, kPanelColor);
  VDraw2D::Rectangle(0.0f, layout.inputTop, layout.width, layout.bottom - layout.inputTop, kInputColor);
  VDraw2D::Rectangle(0.0f, layout.bottom, layout.width, layout.edge, kEdgeColor);
  DrawRows(scrollback, layout);
  DrawScrollMark(scrollback, layout);
  DrawInputLine(inputLine, suggestion, layout);
  DrawHint(hint, layout);
  VDraw2D::End();
}

void ConsolePanel::DrawRows(const ConsoleScrollback& scrollback, const Layout& layout) const
{
  // Rows are drawn upwards from the newest visible one. With 100 rows, a scroll of 10 and 23
  // visible rows, the indices run from 89 down to 67.
  const int newest = scrollback.GetRowCount() - 1 - scrollback.GetScroll();
  float y = layout.inputTop - layout.gap;
  for (int index = newest; index >= 0 && index > newest - m_VisibleRows; --index)
  {
    y -= layout.rowHeight;
    const ConsoleScrollback::Row& row = scrollback.GetRow(index);
    const int indent = row.isContinued ? ConsoleScrollback::kIndent : 0;
    DrawRow(row, layout.margin + static_cast<float>(indent) * layout.columnWidth, y, layout);
  }
}

void ConsolePanel::DrawInputLine(const ConsoleInputLine& inputLine, const VString& suggestion,
                                 const Layout& layout) const
{
  const float y = layout.inputTop + layout.gap;
  const float left = layout.margin + kPromptColumns * layout.columnWidth;
  const float width = layout.width - layout.margin - left;
  // Counts characters instead of bytes, as the cursor position is a byte offset and a character
  // may take several bytes.
  const float cursor = static_cast<float>(CountColumns(inputLine.GetTextBeforeCursor())) * layout.columnWidth;
  // Moves long lines to the left, so that the cursor stays visible.
  const float textLeft = left - std::max(cursor + layout.columnWidth - width, 0.0f);

  VDraw2D::Text(layout.margin, y, ">", kTypedColor, layout.textSize);
  // Keeps a line that was moved left from covering the prompt, and the suggestion from running
  // into the right margin.
  VDraw2D::SetClipRectangle(left, y, width, layout.rowHeight);
  const float textRight = VDraw2D::Text(textLeft, y, inputLine.GetText(), kTextColor, layout.textSize);
  VDraw2D::Text(textRight, y, suggestion, kDimColor, layout.textSize);
  if (std::fmod(VGetClock() - m_CursorClock, kCursorBlinkSeconds) < kCursorBlinkSeconds * 0.5)
    VDraw2D::Rectangle(textLeft + cursor, y, layout.edge, layout.rowHeight, kValueColor);
  // The hint is drawn next and lies outside this rectangle.
  VDraw2D::ResetClipRectangle();
}
