#pragma once

#include "Engine/Base/VString.h"

// The kind of an output line, which the console may show in its own colour.
enum class VConsoleTone
{
  Text,
  Typed,   // a command line that the user has entered
  Record,  // "name = value  help text"
  Warning,
  Error
};

// The engine's interface to the developer console. At most one is installed.
class IVConsoleManager
{
public:
  virtual ~IVConsoleManager() = default;

  virtual void Print(const VString& text) = 0;  // prints one line; callable from any thread
  virtual void PrintToned(VConsoleTone /*tone*/, const VString& text) { Print(text); }
  virtual void Execute(const char* commandLine) = 0;

  virtual void Update() = 0;  // call this once a frame
  virtual void Draw() = 0;    // draws over the finished frame
  virtual bool IsOpen() const = 0;
  // Returns true if the console consumed the key. Auto-repeats are passed only while the console is open.
  virtual bool OnKeyDown(int keyCode, bool isRepeat = false) = 0;
  virtual bool OnCharacters(std::string_view text) = 0;  // UTF-8; returns true if consumed
};

namespace Vision
{
IVConsoleManager* GetConsoleManager();  // may be null
void SetConsoleManager(IVConsoleManager* manager);
}
