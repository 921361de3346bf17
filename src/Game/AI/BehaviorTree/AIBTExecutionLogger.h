#pragma once

#include "Engine/Base/Files/Files.h"
#include "Game/AI/local/AIMemory/AIMemAlloc.h"

class AIBTNode;

// Writes every tick of one guard's tree to a text file, while "AIBTExecutionLogger_Enable" is in force.
class AIBTExecutionLogger
{
public:
  AIBTExecutionLogger();
  ~AIBTExecutionLogger();
  AIBTExecutionLogger(const AIBTExecutionLogger&) = delete;
  AIBTExecutionLogger& operator=(const AIBTExecutionLogger&) = delete;
  static bool IsEnabled();  // the same for all guards

  void SetNames(int aiNumber, std::string_view btAlias);  // the log file is named after the guard's number
  void LogTick(AIBTNode& root, float awareness);

  // Called by the nodes that are being logged
  void WriteLine(std::string_view text, bool isIndented);
  void ChangeIndent(int change) { m_Indent += change; }

private:
  friend void RegisterAIBTExecutionLoggerConsole();
  bool ensureFileIsCreated();
  void BeginFrame();
  void Close();

  AIString m_FileName;
  AIString m_BTAlias;
  VOutStreamPtr m_File;
  bool m_HasCreationFailed = false;  // don't try again until logging has been disabled
  int m_Indent = 0;
};

void RegisterAIBTExecutionLoggerConsole();
