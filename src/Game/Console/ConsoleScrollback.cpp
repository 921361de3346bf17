/*
 * Stores the console output as rows that are already wrapped to the panel's width. Add splits text
 * into lines, makes them printable and wraps them; SetColumns joins the rows back into lines and
 * wraps them again. This works because wrapping keeps every byte, including the blank at a break.
 * The scroll position counts rows from the newest one, so dropping old rows doesn't move the view.
 */
#include "Game/Console/ConsoleScrollback.h"

#include "Engine/Base/Utf8.h"

#include <algorithm>
#include <utility>

namespace
{
constexpr size_t kTabColumns = 4;
// Must stay above kIndent: continued rows are narrower by that amount, and Wrap advances only if
// at least one character fits.
constexpr int kMinColumns = 20;

// Positions of the parts of a record's line: "name = value  help text", or "name  help text" for a command.
struct RecordParts
{
  size_t value;
  size_t help;
};

RecordParts FindRecordParts(std::string_view line)
{
  // "fov = 90  Angle" gives value 6 and help 8, so the two blanks belong to the help part. "quit
  // Ends it" gives 7 for both.
  const size_t behindName = std::min(line.find_first_not_of(' ', std::min(line.find(' '), line.size())), line.size());
  if (!line.substr(behindName).starts_with("="))
    return {behindName, behindName};
  const size_t value = std::min(behindName + 2, line.size());
  return {value, std::min(line.find("  ", value), line.size())};
}

int GetPositionInRow(size_t position, size_t rowStart, size_t rowLength)
{
  // A part that begins before this row gets 0, one that begins after it gets the row's length.
  return static_cast<int>(std::clamp(position, rowStart, rowStart + rowLength) - rowStart);
}

// Returns the number of bytes in the next row. It ends at the last blank that fits or, if there is none, at the last
// character that fits. A blank at the end may exceed the width.
size_t GetRowLength(std::string_view text, int columns)
{
  const size_t fitting = CutToColumns(text, columns).size();
  if (fitting == text.size())
    return fitting;
  // The search includes the byte just behind the fitting text, so a word that exactly fills the
  // row stays: "hello world" at 5 columns gives "hello ". A blank at position 0 is no use as a
  // break, as the row would hold nothing else.
  const size_t blank = text.rfind(' ', fitting);
  return blank == std::string_view::npos || blank == 0 ? fitting : blank + 1;
}
}

VString MakePrintable(std::string_view text)
{
  std::string result;
  result.reserve(text.size());
  size_t column = 0;
  for (std::string_view rest = text; !rest.empty(); ++column)
  {
    const std::string_view before = rest;
    const char32_t character = VTakeCharacter(rest);
    if (character == '\t')
    {
      // Fills up to the next multiple of 4. In "ab\tc" the tab becomes two blanks and "c" lands in
      // column 4; the loop adds the last column itself.
      const size_t blanks = kTabColumns - column % kTabColumns;
      result.append(blanks, ' ');
      column += blanks - 1;
    }
    else if (character < 0x20 || (character >= 0x7F && character < 0xA0) || character == kReplacementCharacter)
      result += "\xEF\xBF\xBD";  // kReplacementCharacter
    else
      result += before.substr(0, before.size() - rest.size());
  }
  return result;
}

int CountColumns(std::string_view printableText)
{
  // Each character has one byte that is not a continuation byte, so "é" with its two bytes counts
  // as one column.
  return static_cast<int>(printableText.size()) -
         static_cast<int>(std::count_if(printableText.begin(), printableText.end(), VIsContinuationByte));
}

std::string_view CutToColumns(std::string_view printableText, int columns)
{
  size_t end = 0;
  for (; end < printableText.size(); ++end)
    if (!VIsContinuationByte(printableText[end]) && --columns < 0)
      break;
  return printableText.substr(0, end);
}

std::vector<ConsoleScrollback::Row> ConsoleScrollback::Wrap(VConsoleTone tone, std::string_view printableText,
                                                            int columns)
{
  const RecordParts parts = tone == VConsoleTone::Record ? FindRecordParts(printableText) : RecordParts{0, 0};
  std::vector<Row> rows;
  size_t start = 0;
  // Runs at least once, so an empty line still yields a row.
  do
  {
    const std::string_view rest = printableText.substr(start);
    const size_t length = GetRowLength(rest, start == 0 ? columns : columns - kIndent);
    rows.push_back({rest.substr(0, length), tone, start > 0, GetPositionInRow(parts.value, start, length),
                    GetPositionInRow(parts.help, start, length)});
    start += length;
  } while (start < printableText.size());
  return rows;
}

void ConsoleScrollback::Add(VConsoleTone tone, std::string_view text)
{
  // "a\n" is one line, while "a\n\n" adds an empty one.
  if (text.ends_with('\n'))
    text.remove_suffix(1);
  while (true)
  {
    const size_t end = std::min(text.find('\n'), text.size());
    std::string_view line = text.substr(0, end);
    if (line.ends_with('\r'))
      line.remove_suffix(1);
    AddLine(tone, MakePrintable(line));
    if (end == text.size())
      break;
    text.remove_prefix(end + 1);
  }
  DropOldRows();
}

void ConsoleScrollback::AddLine(VConsoleTone tone, std::string_view printableText)
{
  for (Row& row : Wrap(tone, printableText, m_Columns))
  {
    m_Rows.push_back(std::move(row));
    // Keeps the same rows in view while the user has scrolled up; at 0 the view follows the newest
    // row.
    if (m_Scroll > 0)
      ++m_Scroll;
  }
}

void ConsoleScrollback::DropOldRows()
{
  while (GetRowCount() > kMaxRows)
    m_Rows.pop_front();
  m_Scroll = std::min(m_Scroll, GetRowCount());
}

void ConsoleScrollback::Clear()
{
  m_Rows.clear();
  m_Scroll = 0;
}

void ConsoleScrollback::SetColumns(int columns)
{
  columns = std::max(columns, kMinColumns);
  // The panel calls this for each drawn frame, so an unchanged width must not wrap anew or reset
  // the scroll position.
  if (columns == m_Columns)
    return;
  m_Columns = columns;
  const std::deque<Row> rows = std::exchange(m_Rows, {});
  m_Scroll = 0;
  // The first row starts a line even if it is marked as continued, which happens when the
  // beginning of its line was dropped.
  for (auto row = rows.begin(); row != rows.end();)
  {
    const VConsoleTone tone = row->tone;
    VString line = row->text;
    while (++row != rows.end() && row->isContinued)
      line += row->text;
    AddLine(tone, line);
  }
  DropOldRows();
}

void ConsoleScrollback::Scroll(int rows, int visibleRows)
{
  // Positive values go to older rows. With 100 rows and 23 visible ones the limit is 77, which
  // puts the oldest row at the top.
  m_Scroll = std::clamp(m_Scroll + rows, 0, std::max(GetRowCount() - visibleRows, 0));
}
