#pragma once

#include "Engine/Base/ConsoleManager.h"

#include <deque>
#include <vector>

// Converts to valid UTF-8 with one column a character: tabs become blanks and other control characters visible marks.
VString MakePrintable(std::string_view text);
int CountColumns(std::string_view printableText);
std::string_view CutToColumns(std::string_view printableText, int columns);

// The console's output, word-wrapped to the display width. The oldest rows are dropped when it is full.
class ConsoleScrollback
{
public:
  static constexpr int kMaxRows = 10000;
  static constexpr int kIndent = 2;  // indentation of continuation rows, in columns

  struct Row
  {
    VString text;
    VConsoleTone tone;
    bool isContinued;  // continues the row above
    // For a record's line: the byte offsets in this row at which the value and the help text begin.
    int valueStart;
    int helpStart;
  };

  static std::vector<Row> Wrap(VConsoleTone tone, std::string_view printableText, int columns);  // at least one row

  void Add(VConsoleTone tone, std::string_view text);  // the text may contain line breaks
  void Clear();
  void SetColumns(int columns);
  int GetColumns() const { return m_Columns; }

  int GetRowCount() const { return static_cast<int>(m_Rows.size()); }
  const Row& GetRow(int index) const { return m_Rows[static_cast<size_t>(index)]; }  // the oldest first

  // The number of rows that the view is scrolled up. It stays on the same text when rows are added.
  int GetScroll() const { return m_Scroll; }
  void Scroll(int rows, int visibleRows);  // up positive; stops at both ends
  void ScrollToEnd() { m_Scroll = 0; }

private:
  void AddLine(VConsoleTone tone, std::string_view printableText);
  void DropOldRows();

  std::deque<Row> m_Rows;
  int m_Columns = 120;
  int m_Scroll = 0;
};
