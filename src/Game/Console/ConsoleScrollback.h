#pragma once

#include "Engine/Base/ConsoleManager.h"

#include <deque>
#include <vector>

// Converts a text to valid UTF-8 in which each character takes one column. Tabs become blanks, and other control
// characters become visible.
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
    bool isContinued;  // the row continues the one above
    // Only for lines of records: the byte offsets of the value and the help text in this row.
    int valueStart;
    int helpStart;
  };

  // Returns at least one row.
  static std::vector<Row> Wrap(VConsoleTone tone, std::string_view printableText, int columns);

  void Add(VConsoleTone tone, std::string_view text);  // the text may contain line breaks
  void Clear();
  void SetColumns(int columns);
  int GetColumns() const { return m_Columns; }

  int GetRowCount() const { return static_cast<int>(m_Rows.size()); }
  const Row& GetRow(int index) const { return m_Rows[static_cast<size_t>(index)]; }  // index 0 is the oldest row

  // The number of rows by which the view is scrolled up. It grows when rows are added, so that the same text stays
  // visible.
  int GetScroll() const { return m_Scroll; }
  void Scroll(int rows, int visibleRows);  // positive values scroll up; stops at both ends
  void ScrollToEnd() { m_Scroll = 0; }

private:
  void AddLine(VConsoleTone tone, std::string_view printableText);
  void DropOldRows();

  std::deque<Row> m_Rows;
  int m_Columns = 120;
  int m_Scroll = 0;
};
