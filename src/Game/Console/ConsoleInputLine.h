#pragma once

#include "Engine/Base/VString.h"

#include <string>
#include <vector>

// The line that is being typed, and those typed before.
class ConsoleInputLine
{
public:
  static constexpr size_t kMaxLength = 4096;  // bytes; what doesn't fit is not inserted
  static constexpr size_t kMaxHistory = 500;

  std::string_view GetText() const { return m_Text; }
  std::string_view GetTextBeforeCursor() const { return std::string_view(m_Text).substr(0, m_Cursor); }
  bool IsCursorAtEnd() const { return m_Cursor == m_Text.size(); }
  void SetText(std::string_view text);  // cursor behind it
  void Insert(std::string_view text);   // line breaks and other control characters become blanks
  void ReplaceWordBeforeCursor(std::string_view text);
  std::string_view GetWordBeforeCursor() const;
  bool IsWordCommand() const;  // the word before the cursor is the first of its command

  bool OnKeyDown(int keyCode, bool control);  // editing and history; false for other keys
  VString Submit();                           // takes the text out; it enters the history

  const std::vector<VString>& GetHistory() const { return m_History; }  // the oldest first
  void SetHistory(const std::vector<VString>& lines);

private:
  size_t GetCharacterLeft() const;
  size_t GetCharacterRight() const;
  size_t GetWordLeft() const;
  size_t GetWordRight() const;
  void EraseTo(size_t position);
  void AddToHistory(const VString& line);
  void GoThroughHistory(int step);

  std::string m_Text;
  size_t m_Cursor = 0;  // byte in the text
  std::vector<VString> m_History;
  size_t m_HistoryPosition = 0;  // its size: the new line
  VString m_NewLine;             // kept while the history is shown
};
