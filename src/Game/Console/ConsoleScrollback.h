#pragma once

#include "Engine/Base/ConsoleManager.h"

#include <deque>
#include <vector>

// Valid UTF-8 without control characters, one column a character: tabs become blanks, the rest visible marks.
VString MakePrintable(std::string_view text);
int CountColumns(std::string_view printableText);
std::string_view CutToColumns(std::string_view printableText, int columns);

// The printed lines, wrapped once to the width that they are shown in. The oldest go when there are too many.
class ConsoleScrollback
{
public:
  static constexpr int kMaxRows = 10000;
  static constexpr int kIndent = 2;  // columns in front of a row that continues a line

  struct Row
  {
    VString text;
    VConsoleTone tone;
    bool isContinued;  // belongs to the line of the row above
    // In a record's line: where its value and its help text begin, in bytes of this row.
    int valueStart;
    int helpStart;
  };

  static std::vector<Row> Wrap(VConsoleTone tone, std::string_view printableText, int columns);  // at least one row

  void Add(VConsoleTone tone, std::string_view text);  // several lines when it holds line breaks
  void Clear();
  void SetColumns(int columns);
  int GetColumns() const { return m_Columns; }

  int GetRowCount() const { return static_cast<int>(m_Rows.size()); }
  const Row& GetRow(int index) const { return m_Rows[static_cast<size_t>(index)]; }  // the oldest first

  // How far the view is above the newest row. It stays with its text when rows come.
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
