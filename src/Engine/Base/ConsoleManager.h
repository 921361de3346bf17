#pragma once

#include "Engine/Base/VString.h"

// What a line of output is; a console may show it in its colour.
enum class VConsoleTone
{
  Text,
  Typed,   // a command line that the user has entered
  Record,  // "name = value  help text"
  Warning,
  Error
};

// The console as the engine sees it. One is installed at a time, or none.
class IVConsoleManager
{
public:
  virtual ~IVConsoleManager() = default;

  virtual void Print(const VString& text) = 0;  // any thread; one call ends its line
  virtual void PrintToned(VConsoleTone /*tone*/, const VString& text) { Print(text); }
  virtual void Execute(const char* commandLine) = 0;

  virtual void Update() = 0;  // once per frame
  virtual void Draw() = 0;    // over the finished picture
  virtual bool IsOpen() const = 0;
  // True: taken, nobody else sees the key. Auto-repeat is told only while the console is open.
  virtual bool OnKeyDown(int keyCode, bool isRepeat = false) = 0;
  virtual bool OnCharacters(std::string_view text) = 0;  // UTF-8; true: taken
};

namespace Vision
{
IVConsoleManager* GetConsoleManager();  // may be null
void SetConsoleManager(IVConsoleManager* manager);
}
