#pragma once

#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/VaelConsole.h"
#include "tests/Support/TempFolder.h"

#include <gtest/gtest.h>

// An installed console that writes into a temporary folder.
class ConsoleFixture : public testing::Test
{
protected:
  ConsoleFixture()
  {
    Vision::SetConsoleManager(&m_Console);
    m_Console.OpenFiles(m_Folder.GetPath());
  }
  ~ConsoleFixture() override { DeleteAllConsoleRecords(); }

  // Returns the text that has been printed since the last call.
  std::string TakeOutput()
  {
    const std::string output = m_Folder.Read("console_output.txt");
    return output.substr(std::exchange(m_TakenOutput, output.size()));
  }
  std::string Run(const char* commandLine)
  {
    TakeOutput();
    ExecuteCommandLine(commandLine);
    return TakeOutput();
  }

  TempFolder m_Folder;
  VaelConsole m_Console;

private:
  size_t m_TakenOutput = 0;
};
