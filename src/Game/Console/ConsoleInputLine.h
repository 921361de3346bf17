#pragma once

#include "Engine/Base/VString.h"

#include <string>
#include <vector>

// The console's input line and its history.
class ConsoleInputLine
{
public:
  static constexpr size_t kMaxLength = 4096;  // bytes; further input is ignored
  static constexpr size_t kMaxHistory = 500;

  std::string_view GetText() const { return m_Text; }
  std::string_view GetTextBeforeCursor() const { return std::string_view(m_Text).substr(0, m_Cursor); }
  bool IsCursorAtEnd() const { return m_Cursor == m_Text.size(); }
  void SetText(std::string_view text);  // sets the cursor to the end
  void Insert(std::string_view text);   // line breaks and other control characters become blanks
  void ReplaceWordBeforeCursor(std::string_view text);
  std::string_view GetWordBeforeCursor() const;
  bool IsWordCommand() const;  // true if the word before the cursor is the first of its command

  bool OnKeyDown(int keyCode, bool control);  // handles editing and history keys; returns false for all others
  VString Submit();                           // returns the text, adds it to the history and clears the line

  const std::vector<VString>& GetHistory() const { return m_History; }  // oldest first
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
  size_t m_Cursor = 0;  // in bytes
  std::vector<VString> m_History;
  size_t m_HistoryPosition = 0;  // equal to the history's size while editing a new line
  VString m_NewLine;             // the unfinished line, kept while browsing the history
};
