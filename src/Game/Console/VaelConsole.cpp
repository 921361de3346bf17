/*
 * Connects the parts of the console: output, input line, key bindings, panel and files. Printed
 * text is queued and written to the output file under one lock, and Update or Clear later moves
 * the queue into the scrollback, which is therefore filled without the lock. Until OpenFiles has
 * been called, file output is collected in memory. Keys go to the key bindings while the console
 * is closed and to Type while it is open; a submitted line is echoed, saved in the history and
 * then executed.
 */
#include "Game/Console/VaelConsole.h"

#include "Engine/Media/Input/Input.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/BuiltInCommands.h"
#include "Game/Console/CommandLine.h"

#include <algorithm>
#include <utility>

namespace
{
constexpr int kRowsPerWheelStep = 3;
constexpr size_t kMaxListedMatches = 30;
constexpr size_t kMaxPrintedTexts = ConsoleScrollback::kMaxRows;
constexpr size_t kMaxEarlyOutput = 1 << 20;  // bytes

std::vector<VString> ReadLinesOfFile(const VString& path)
{
  const VInStreamPtr file = VOpenFileByPath(path.AsChar());
  if (!file)
    return {};
  std::string text(static_cast<size_t>(file->GetSize()), '\0');
  // Cuts the buffer to the bytes that were really read, so that a short read leaves no zero bytes
  // in the last line.
  text.resize(file->Read(text.data(), text.size()));
  return SplitString(text, '\n', true);
}

// Returns the length of the common beginning of all names. They are sorted, so comparing the first and the last is
// sufficient.
int GetCommonLength(const std::vector<const ConsoleRecord*>& records)
{
  // The list must not be empty.
  const std::string_view first = records.front()->GetName();
  const std::string_view last = records.back()->GetName();
  const auto equalI = [](char left, char right) { return VLowerAscii(left) == VLowerAscii(right); };
  // The comparison ignores case and ends with the shorter name at the latest: "cfg.sound" and
  // "cfg.speed" give 5.
  return static_cast<int>(std::ranges::mismatch(first, last, equalI).in1 - first.begin());
}

// Prints one row for each record, with the beginning of its help text.
void ListMatches(const VString& word, std::vector<const ConsoleRecord*> matches, int columns)
{
  ConsolePrint(VConsoleTone::Typed, "%s...", word.AsChar());
  const size_t count = matches.size();
  // The list is a copy, so the caller's stays whole. Of 40 matches, 30 are printed, followed by
  // "and 10 more".
  matches.resize(std::min(count, kMaxListedMatches));
  PrintConsoleRecords(matches, columns);
  if (count > matches.size())
    ConsolePrint("and %i more\n", static_cast<int>(count - matches.size()));
}
}

// Life

VaelConsole::VaelConsole()
{
  RegisterBuiltInCommands(*this);
}

VaelConsole::~VaelConsole()
{
  // Another console may have been set in the meantime, and that one must stay. If it is still this
  // one, the manager would keep a pointer to a destroyed object.
  if (Vision::GetConsoleManager() == this)
    Vision::SetConsoleManager(nullptr);
}

void VaelConsole::OpenFiles(const char* userFolder)
{
  m_HistoryPath = VPathHelper::CombineDirAndFile(userFolder, "console_log.txt");
  m_InputLine.SetHistory(ReadLinesOfFile(m_HistoryPath));

  // Held until the early output is written, so that no text printed by another thread gets into
  // the file before it.
  const std::lock_guard lock(m_PrintLock);
  m_OutputFile = VCreateFileByPath(VPathHelper::CombineDirAndFile(userFolder, "console_output.txt").AsChar());
  // The buffer is emptied before the call. If there is still no file, WriteToFile puts the text
  // back into it.
  WriteToFile(std::exchange(m_EarlyOutput, std::string()));
}

void VaelConsole::SaveHistory()
{
  std::string text;
  for (const VString& line : m_InputLine.GetHistory())
    text.append(line.View()) += '\n';
  // The path is empty before OpenFiles and after a failed attempt. Clearing it below limits the
  // warning to one and stops further attempts.
  if (!m_HistoryPath.IsEmpty() && !VReplaceFile(m_HistoryPath.AsChar(), text))
  {
    ConsolePrint(VConsoleTone::Warning, "WARNING: can't write \"%s\"", m_HistoryPath.AsChar());
    m_HistoryPath = "";
  }
}

// Output

void VaelConsole::PrintToned(VConsoleTone tone, const VString& text)
{
  // One lock for queue and file keeps the texts in the same order in both.
  const std::lock_guard lock(m_PrintLock);
  m_PrintedTexts.push_back({tone, text});
  // The oldest text is dropped from the queue only; it has already been passed on for the file.
  if (m_PrintedTexts.size() > kMaxPrintedTexts)  // the console isn't updated while a long operation is running
    m_PrintedTexts.pop_front();
  WriteToFile(text.EndsWith("\n") ? text : text + "\n");
}

// The caller must hold m_PrintLock.
void VaelConsole::WriteToFile(std::string_view text)
{
  if (!m_OutputFile)
  {
    // Tested before appending, so the last text may exceed the limit. Later ones are missing from
    // the file, but not from the console.
    if (m_EarlyOutput.size() < kMaxEarlyOutput)
      m_EarlyOutput += text;
    return;
  }
  // Written to disk after each line, because the last lines before a crash are the most important ones.
  const bool isWritten = m_OutputFile->WriteText(text) && m_OutputFile->Flush();
  // The flag is set only when writing fails, so the warning comes once. It goes directly into the
  // queue because PrintToned would take the lock again and try to write to the same file.
  if (!isWritten && !std::exchange(m_HasOutputFailed, true))
    m_PrintedTexts.push_back({VConsoleTone::Warning, "WARNING: can't write \"console_output.txt\""});
}

void VaelConsole::TakePrintedTexts()
{
  std::deque<PrintedText> texts;
  {
    const std::lock_guard lock(m_PrintLock);
    // Swapping keeps the lock short: other threads needn't wait while the scrollback takes in the
    // texts.
    texts.swap(m_PrintedTexts);
  }
  for (const PrintedText& printed : texts)
    m_Scrollback.Add(printed.tone, printed.text);
}

void VaelConsole::Clear()
{
  // Without this, texts still in the queue would appear after clearing, with the next Update.
  TakePrintedTexts();
  m_Scrollback.Clear();
}

// Each frame

void VaelConsole::Update()
{
  TakePrintedTexts();
  m_IgnoresCharacters = false;
  // The position is stored even while the console is closed, so wheel movement from that time
  // doesn't scroll it after opening. A change from 10 to 12 gives 2 steps, or 6 rows.
  const int wheelSteps = VInput::GetWheel() - std::exchange(m_WheelPosition, VInput::GetWheel());
  if (m_IsOpen)
    m_Scrollback.Scroll(wheelSteps * kRowsPerWheelStep, m_Panel.GetVisibleRows());
  m_Panel.Update(m_IsOpen);
}

void VaelConsole::Draw()
{
  if (!m_Panel.IsVisible())
    return;
  const ConsoleRecord* suggested = FindSuggestedRecord();
  // Only the part that isn't typed yet: "he" with the record "help" gives "lp".
  const VString suggestion =
      suggested ? suggested->GetName().Mid(static_cast<int>(m_InputLine.GetWordBeforeCursor().size())) : VString();
  const ConsoleRecord* typed = suggested ? suggested : FindTypedRecord();
  m_Panel.Draw(m_Scrollback, m_InputLine, suggestion, GetHint(typed));
}

VString VaelConsole::GetHint(const ConsoleRecord* typed) const
{
  if (typed)
    return DescribeConsoleRecord(*typed);
  const bool isEmpty = m_InputLine.GetText().empty();
  return isEmpty ? "help  lists everything. Tab completes names, Up and Down bring back earlier lines." : "";
}

// Returns the first record to which Tab could complete the typed name.
const ConsoleRecord* VaelConsole::FindSuggestedRecord() const
{
  const std::string_view word = m_InputLine.GetWordBeforeCursor();
  if (word.empty() || !m_InputLine.IsCursorAtEnd() || !m_InputLine.IsWordCommand())
    return nullptr;
  const std::vector<const ConsoleRecord*> matches = GetConsoleRecords(word);
  return matches.empty() ? nullptr : matches.front();
}

const ConsoleRecord* VaelConsole::FindTypedRecord() const
{
  // If there are several commands, the last one that begins before the cursor is described.
  const std::vector<ConsoleArgs> commands = ParseCommandLine(m_InputLine.GetTextBeforeCursor());
  return commands.empty() ? nullptr : FindConsoleRecord(commands.back().GetString(0));
}

// Input

bool VaelConsole::OnKeyDown(int keyCode, bool isRepeat)
{
  // An open console can always be closed with this key, but opening it requires debug output.
  // Otherwise the key is treated like any other.
  if (keyCode == kKey_Grave && (m_IsOpen || IsDebugOutputEnabled()))
  {
    // The same key press also delivers a character, which would end up in the input line. Update
    // resets this.
    m_IgnoresCharacters = true;
    if (!isRepeat)
      m_IsOpen = !m_IsOpen;
    return true;
  }
  if (!m_IsOpen)
  {
    // Bindings don't consume the key, so the game receives it as well.
    m_KeyBindings.OnKeyDown(keyCode);
    return false;
  }
  // A further key in the same frame must be able to deliver its characters.
  m_IgnoresCharacters = false;
  if (keyCode == kKey_LCtrl || keyCode == kKey_RCtrl)
    return false;  // not consumed, so that VInput::IsKeyDown works for this key
  Type(keyCode, VInput::IsKeyDown(kKey_LCtrl) || VInput::IsKeyDown(kKey_RCtrl));
  return true;
}

bool VaelConsole::OnCharacters(std::string_view text)
{
  // Also consumed if the key has just closed the console; the game would get the character
  // otherwise.
  if (m_IgnoresCharacters)
    return true;
  if (m_IsOpen)
    m_InputLine.Insert(text);
  return m_IsOpen;
}

void VaelConsole::Type(int keyCode, bool isControlDown)
{
  m_Panel.ShowCursor();
  // One row less than visible, so that a row of the previous page stays in view, but at least 1.
  const int page = std::max(m_Panel.GetVisibleRows() - 1, 1);
  switch (keyCode)
  {
    case kKey_Enter:
    case kKey_NumEnter:
      return RunInputLine();
    case kKey_Tab:
      return CompleteWord();
    case kKey_Right:
    case kKey_End:
      // Suggestions exist only with the cursor at the end of the line. Without one, the key moves
      // the cursor as usual.
      if (const ConsoleRecord* suggested = FindSuggestedRecord())
        return m_InputLine.ReplaceWordBeforeCursor(suggested->GetName());
      break;
    case kKey_Escape:
      return m_InputLine.SetText("");
    case kKey_PageUp:
      return m_Scrollback.Scroll(page, m_Panel.GetVisibleRows());
    case kKey_PageDown:
      return m_Scrollback.Scroll(-page, m_Panel.GetVisibleRows());
    // Relies on consecutive key codes for letters: V is 21 after A. Without Ctrl nothing happens
    // here, because the letter arrives through OnCharacters.
    case kKey_A + 'V' - 'A':
      if (isControlDown)
        m_InputLine.Insert(VInput::GetClipboardText());
      return;
  }
  m_InputLine.OnKeyDown(keyCode, isControlDown);
}

void VaelConsole::Execute(const char* commandLine)
{
  ExecuteCommandLine(commandLine);
}

void VaelConsole::RunInputLine()
{
  const VString line = m_InputLine.Submit();
  m_Scrollback.ScrollToEnd();
  // Printed before the command runs, so that the line stands above its output.
  PrintToned(VConsoleTone::Typed, "> " + line);
  // Saved before the command runs, so that the line isn't lost if the command ends the game.
  SaveHistory();
  ExecuteCommandLine(line.AsChar());
}

void VaelConsole::CompleteWord()
{
  const VString word = m_InputLine.GetWordBeforeCursor();
  const std::vector<const ConsoleRecord*> matches = GetConsoleRecords(word);
  if (word.IsEmpty() || matches.empty())
    return;
  const VString& name = matches.front()->GetName();
  // A single match replaces the whole word, which also corrects its case, and the space lets
  // arguments follow.
  if (matches.size() == 1)
    m_InputLine.ReplaceWordBeforeCursor(name + " ");
  else
  {
    // Adds only what all matches share beyond the word: "cfg." with "cfg.sound" and "cfg.speed"
    // gets 5 - 4 = 1 letter, "s". The typed part keeps its case.
    m_InputLine.Insert(name.Mid(word.GetLength(), GetCommonLength(matches) - word.GetLength()));
    ListMatches(word, matches, m_Scrollback.GetColumns());
  }
}
