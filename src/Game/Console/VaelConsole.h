#pragma once

#include "Engine/Base/ConsoleManager.h"
#include "Engine/Base/Files/Files.h"
#include "Game/Console/ConsoleInputLine.h"
#include "Game/Console/ConsolePanel.h"
#include "Game/Console/ConsoleScrollback.h"
#include "Game/Console/KeyBindings.h"

#include <deque>
#include <mutex>

class ConsoleRecord;

// The developer console: output, input line and panel. While debug output is on, the key left of "1" opens it. It is
// created before anything is printed, and buffers the output until the user folder is known.
class VaelConsole : public IVConsoleManager
{
public:
  VaelConsole();  // registers the built-in commands
  ~VaelConsole() override;

  // Begins to write the output to "console_output.txt", including the earlier output, and typed lines to
  // "console_log.txt". Also loads the history of earlier sessions.
  void OpenFiles(const char* userFolder);

  void Print(const VString& text) override { PrintToned(VConsoleTone::Text, text); }
  void PrintToned(VConsoleTone tone, const VString& text) override;
  void Execute(const char* commandLine) override;

  void Update() override;
  void Draw() override;
  bool IsOpen() const override { return m_IsOpen; }
  bool OnKeyDown(int keyCode, bool isRepeat = false) override;
  bool OnCharacters(std::string_view text) override;

  void Clear();
  KeyBindings& GetKeyBindings() { return m_KeyBindings; }
  const ConsoleScrollback& GetScrollback() const { return m_Scrollback; }
  const ConsoleInputLine& GetInputLine() const { return m_InputLine; }

private:
  struct PrintedText
  {
    VConsoleTone tone;
    VString text;
  };

  void Type(int keyCode, bool isControlDown);
  void RunInputLine();
  void CompleteWord();
  const ConsoleRecord* FindSuggestedRecord() const;
  const ConsoleRecord* FindTypedRecord() const;
  VString GetHint(const ConsoleRecord* typed) const;
  void TakePrintedTexts();
  void WriteToFile(std::string_view text);
  void SaveHistory();

  bool m_IsOpen = false;
  bool m_IgnoresCharacters = false;  // set while the console opens, so that the character of that key isn't typed
  int m_WheelPosition = 0;
  ConsoleScrollback m_Scrollback;
  ConsoleInputLine m_InputLine;
  ConsolePanel m_Panel;
  KeyBindings m_KeyBindings;
  VString m_HistoryPath;

  std::mutex m_PrintLock;                  // guards the members below
  std::deque<PrintedText> m_PrintedTexts;  // texts printed since the last update
  VOutStreamPtr m_OutputFile;
  bool m_HasOutputFailed = false;
  std::string m_EarlyOutput;  // buffered until the file is open
};
