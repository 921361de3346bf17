#include "Engine/Media/Input/Input.h"
#include "Game/App/DebugOutput.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/VaelConsole.h"

static VaelConsole* OpenConsole()
{
  auto* console = new VaelConsole;
  Vision::SetConsoleManager(console);
  SetDebugOutputEnabled(true);
  console->OnKeyDown(kKey_Grave);
  console->Update();

  static float number = 0.0f;
  static VString text;
  static VColorRef color;
  new ConsoleFloatVariable(number, "number", "", -1.0f, 1.0f);
  new ConsoleStringVariable(text, "text", "");
  new ConsoleColorVariable(color, "color", "");
  delete FindConsoleRecord("exec");  // keeps the input from reading files of this machine
  return console;
}

// Any text can be printed, executed and typed. Aliases, bindings and variables remain for the following lines.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
  static VaelConsole* const console = OpenConsole();
  const std::string line(reinterpret_cast<const char*>(data), size);
  console->Print(line.c_str());
  ExecuteCommandLine(line.c_str());
  console->OnCharacters(line);
  console->OnKeyDown(kKey_Tab);
  console->OnKeyDown(kKey_Enter);
  console->Update();
  return 0;
}
