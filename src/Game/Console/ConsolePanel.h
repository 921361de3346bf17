#pragma once

#include "Game/Console/ConsoleScrollback.h"

class ConsoleInputLine;

// Draws the console: a dark panel that slides down over the screen, with the output, the input line and a hint line.
class ConsolePanel
{
public:
  void Update(bool isOpen);  // animates the slide; call once a frame
  bool IsVisible() const { return m_Openness > 0.0f; }
  void ShowCursor();  // restarts the blinking of the cursor
  int GetVisibleRows() const { return m_VisibleRows; }

  // The suggestion is a completion of the typed text; the hint is a record's description.
  void Draw(ConsoleScrollback& scrollback, const ConsoleInputLine& inputLine, const VString& suggestion,
            const VString& hint);

private:
  struct Layout;
  static void DrawRow(const ConsoleScrollback::Row& row, float x, float y, const Layout& layout);
  static void DrawScrollMark(const ConsoleScrollback& scrollback, const Layout& layout);
  static void DrawHint(const VString& hint, const Layout& layout);
  void DrawRows(const ConsoleScrollback& scrollback, const Layout& layout) const;
  void DrawInputLine(const ConsoleInputLine& inputLine, const VString& suggestion, const Layout& layout) const;

  float m_Openness = 0.0f;  // 0 hidden .. 1 completely open
  double m_LastClock = 0.0;
  double m_CursorClock = 0.0;  // time when the cursor began to blink
  int m_VisibleRows = 1;
};
