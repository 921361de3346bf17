/*
 * Edits one line of UTF-8 text and recalls earlier lines. The cursor is a byte index that has to
 * stay at the start of a character or at the end of the text. New text passes through Insert,
 * which cleans it and limits its length, and keys erase through EraseTo. Submit returns the line,
 * adds it to the history and starts an empty one.
 */
#include "Game/Console/ConsoleInputLine.h"

#include "Engine/Base/Utf8.h"
#include "Engine/Media/Input/Input.h"

#include <algorithm>

static constexpr const char* kWordEnds = " ;\"";

void ConsoleInputLine::SetText(std::string_view text)
{
  // The new text must not point into m_Text, which is cleared before it is read.
  m_Text.clear();
  m_Cursor = 0;
  Insert(text);
}

void ConsoleInputLine::Insert(std::string_view text)
{
  std::string clean;
  while (!text.empty())
  {
    const std::string_view before = text;
    const char32_t character = VTakeCharacter(text);
    const std::string_view bytes = before.substr(0, before.size() - text.size());
    // The limit counts bytes. If a two-byte character finds room for only one, it is left out
    // whole, along with the rest of the text.
    if (m_Text.size() + clean.size() + bytes.size() > kMaxLength)
      break;
    // Line breaks and tabs become blanrks, too, so pasted text stays a single line.
    if (character < 0x20 || (character >= 0x7F && character < 0xA0))
      clean += ' ';
    else if (character != kReplacementCharacter)
      clean += bytes;
  }
  m_Text.insert(m_Cursor, clean);
  m_Cursor += clean.size();
}

std::string_view ConsoleInputLine::GetWordBeforeCursor() const
{
  const std::string_view text = GetTextBeforeCursor();
  // Without a separator find_last_of returns npos, and npos + 1 is 0, so the whole text is the
  // word.
  return text.substr(text.find_last_of(kWordEnds) + 1);
}

bool ConsoleInputLine::IsWordCommand() const
{
  const std::string_view text = GetTextBeforeCursor();
  // In "help; ec" the last character before "ec" is ";", so a command is expected; in "help ec" it
  // is "p".
  const size_t before = text.substr(0, text.size() - GetWordBeforeCursor().size()).find_last_not_of(' ');
  return before == std::string_view::npos || text[before] == ';';
}

void ConsoleInputLine::ReplaceWordBeforeCursor(std::string_view text)
{
  EraseTo(m_Cursor - GetWordBeforeCursor().size());
  Insert(text);
}

bool ConsoleInputLine::OnKeyDown(int keyCode, bool control)
{
  switch (keyCode)
  {
    case kKey_Left:
      m_Cursor = control ? GetWordLeft() : GetCharacterLeft();
      return true;
    case kKey_Right:
      m_Cursor = control ? GetWordRight() : GetCharacterRight();
      return true;
    case kKey_Home:
      m_Cursor = 0;
      return true;
    case kKey_End:
      m_Cursor = m_Text.size();
      return true;
    case kKey_Backspace:
      EraseTo(control ? GetWordLeft() : GetCharacterLeft());
      return true;
    case kKey_Delete:
      EraseTo(control ? GetWordRight() : GetCharacterRight());
      return true;
    case kKey_Up:
      GoThroughHistory(-1);
      return true;
    case kKey_Down:
      GoThroughHistory(1);
      return true;
    default:
      return false;
  }
}

size_t ConsoleInputLine::GetCharacterLeft() const
{
  size_t position = m_Cursor;
  // Stops at a lead byte: in "aé" the cursor goes from 3 over the continuation byte at 2 to 1.
  while (position > 0 && VIsContinuationByte(m_Text[--position]))
    continue;
  return position;
}

size_t ConsoleInputLine::GetCharacterRight() const
{
  size_t position = std::min(m_Cursor + 1, m_Text.size());
  while (position < m_Text.size() && VIsContinuationByte(m_Text[position]))
    ++position;
  return position;
}

size_t ConsoleInputLine::GetWordLeft() const
{
  const std::string_view text = GetTextBeforeCursor();
  const size_t wordEnd = text.find_last_not_of(kWordEnds);
  // In "say hello " the cursor goes from 10 over the blank to the "o" at 8, and then to 4, just
  // after the previous separator.
  return wordEnd == std::string_view::npos ? 0 : text.find_last_of(kWordEnds, wordEnd) + 1;
}

size_t ConsoleInputLine::GetWordRight() const
{
  // Goes to the start of the next word: in "say hello" from 0 to the blank at 3, then to 4. The
  // min turns npos into the end of the text.
  const size_t wordEnd = std::min(m_Text.find_first_of(kWordEnds, m_Cursor), m_Text.size());
  return std::min(m_Text.find_first_not_of(kWordEnds, wordEnd), m_Text.size());
}

void ConsoleInputLine::EraseTo(size_t position)
{
  // The position may lie on either side of the cursor, so Backspace and Delete can share this.
  const size_t start = std::min(position, m_Cursor);
  m_Text.erase(start, std::max(position, m_Cursor) - start);
  m_Cursor = start;
}

VString ConsoleInputLine::Submit()
{
  const VString line = std::string_view(m_Text);
  if (line.View().find_first_not_of(' ') != std::string_view::npos)
    AddToHistory(line);
  m_HistoryPosition = m_History.size();
  SetText("");
  return line;
}

void ConsoleInputLine::SetHistory(const std::vector<VString>& lines)
{
  m_History.clear();
  for (const VString& line : lines)
    AddToHistory(line);
  m_HistoryPosition = m_History.size();
}

void ConsoleInputLine::AddToHistory(const VString& line)
{
  // Only a repetition of the latest line is dropped: a, b, a keeps all three. Callers set
  // m_HistoryPosition afterwards, because the size may have changed.
  if (!m_History.empty() && m_History.back() == line)
    return;
  m_History.push_back(line);
  if (m_History.size() > kMaxHistory)
    m_History.erase(m_History.begin());
}

void ConsoleInputLine::GoThroughHistory(int step)
{
  const size_t position = m_HistoryPosition + static_cast<size_t>(step);
  if (position > m_History.size())  // also true before the oldest line, because the index is unsigned
    return;
  // The index after the newest entry stands for the unfinished line, which is saved on leaving it.
  // Changes to a recalled line are lost when moving on.
  if (m_HistoryPosition == m_History.size())
    m_NewLine = std::string_view(m_Text);
  m_HistoryPosition = position;
  SetText(position == m_History.size() ? m_NewLine : m_History[position]);
}
