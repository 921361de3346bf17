/*
 * Logs the ticks of behaviour trees to one text file per guard. A console command sets the shared
 * directory, which doubles as the switch that IsEnabled reads. LogTick creates the file on first
 * use, writes a frame header and lets the root node write the rest through WriteLine and
 * ChangeIndent. All living loggers stand in one list, so that the disabling command can close
 * their files.
 */
#include "Game/AI/BehaviorTree/AIBTExecutionLogger.h"

#include "Engine/Base/Error.h"
#include "Game/AI/BehaviorTree/AIBTNode.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/World/VaelGame.h"

#include <ctime>

static VString g_LogDirectory;  // "" while logging is disabled
static bool aiBTExecutionLogger_flushOnEachFrame = false;

static AIVector<AIBTExecutionLogger*>& GetLoggers()
{
  // Built on first use, so a logger can register itself even while static objects are still being
  // initialized.
  static AIVector<AIBTExecutionLogger*> s_Loggers;
  return s_Loggers;
}

AIBTExecutionLogger::AIBTExecutionLogger()
{
  GetLoggers().push_back(this);
}

AIBTExecutionLogger::~AIBTExecutionLogger()
{
  std::erase(GetLoggers(), this);
}

bool AIBTExecutionLogger::IsEnabled()
{
  return !g_LogDirectory.IsEmpty();
}

void AIBTExecutionLogger::SetNames(int aiNumber, std::string_view btAlias)
{
  // Call this before the first LogTick: the file's name and heading are taken from here when the
  // file is created, and later changes don't affect an open file.
  m_FileName = FormatString("AI_#%i.txt", aiNumber);
  m_BTAlias = btAlias;
}

void AIBTExecutionLogger::LogTick(AIBTNode& root, float awareness)
{
  // Doesn't ask IsEnabled itself; the caller has to do so, or a file would be created without a
  // chosen directory.
  if (!ensureFileIsCreated())
    return;
  BeginFrame();
  WriteLine(FormatString("awareness = %f\n\n", awareness), false);
  root.logExecution(*this);
  if (aiBTExecutionLogger_flushOnEachFrame)
    m_File->Flush();
}

static VString GetLocalTime()
{
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  char text[32];
  std::strftime(text, sizeof text, "%Y-%m-%d %H:%M:%S", &local);
  return text;
}

bool AIBTExecutionLogger::ensureFileIsCreated()
{
  // After a failure, later ticks return here, so the warning appears once and not in every tick.
  if (m_File || m_HasCreationFailed)
    return m_File != nullptr;
  const VString path = VPathHelper::CombineDirAndFile(g_LogDirectory, m_FileName);
  m_File = Vision::File.Create(path.AsChar());
  m_HasCreationFailed = !m_File;
  if (m_HasCreationFailed)
    VisError_cl::Warning("AIBTExecutionLogger::ensureFileIsCreated: creation of file '%s/%s' failed\n",
                         g_LogDirectory.AsChar(), m_FileName.c_str());
  else
    WriteLine(FormatString("%s\nBTAlias: %s\n", GetLocalTime().AsChar(), m_BTAlias.c_str()), false);
  return m_File != nullptr;
}

void AIBTExecutionLogger::BeginFrame()
{
  // Starting from zero keeps an unbalanced ChangeIndent in one tick from shifting the next. Frame
  // 42 is printed as "[   42]".
  m_Indent = 0;
  const std::string separator(69, '=');
  WriteLine(FormatString("%s\ngame frame [%5i]\n\n", separator.c_str(), VaelGame::Get()->GetFrameCounter()), false);
}

void AIBTExecutionLogger::WriteLine(std::string_view text, bool isIndented)
{
  constexpr int kIndentWidth = 4;
  // An indent of 2 gives 8 spaces. The indent must not be negative, since the cast would turn it
  // into a huge length. No line break is added; the text must bring its own.
  if (isIndented)
    m_File->WriteText(std::string(static_cast<size_t>(m_Indent * kIndentWidth), ' '));
  m_File->WriteText(text);
}

void AIBTExecutionLogger::Close()
{
  m_File = nullptr;
  // Lets the next enabling try again, perhaps with another directory.
  m_HasCreationFailed = false;
}

// Console

static void EnableLogging(const ConsoleArgs& args)
{
  const char* name = args.GetString(0);
  // Open files would stay in the old directory, so changing it requires disabling first.
  if (AIBTExecutionLogger::IsEnabled())
  {
    DebugWarning("%s: BT logging is already enabled, output directory is: '%s'\n", name, g_LogDirectory.AsChar());
    DebugWarning("use 'AIBTExecutionLogger_Disable' to disable logging and to close log files first.\n");
    return;
  }
  if (args.GetCount() < 2)
    return DebugPrint("usage: %s <log directory>\n", name);
  VString directory = args.GetString(1);
  TrimLeft(directory);
  TrimRight(directory);
  if (directory.IsEmpty())
    return DebugWarning("%s: given directory name must not be empty\n", name);
  if (!VFileHelper::ExistsDir(directory.AsChar()))
    return DebugWarning("%s: directory '%s' does not exist.\n", name, directory.AsChar());
  g_LogDirectory = directory;
  DebugPrint("BT logging is now enabled, output directory is: '%s'\n", directory.AsChar());
}

void RegisterAIBTExecutionLoggerConsole()
{
  new ConsoleCommand("AIBTExecutionLogger_Enable", "", EnableLogging);
  new ConsoleCommand("AIBTExecutionLogger_Disable", "", [](const ConsoleArgs&) {
    g_LogDirectory = "";
    for (AIBTExecutionLogger* logger : GetLoggers())
      logger->Close();
    DebugPrint("BT logging is disabled now, all log files got closed.\n");
  });
  new ConsoleBoolVariable(aiBTExecutionLogger_flushOnEachFrame, "aiBTExecutionLogger_flushOnEachFrame",
                          "flush each AI's BT log file on each frame");
}
