/*
 * Implements the console's built-in commands. The handlers share one signature and stand in
 * kCommands, and RegisterBuiltInCommands turns each row into a console command that counts the
 * words before it calls the handler. Handlers can therefore read their required words without
 * checking the number again.
 */
#include "Game/Console/BuiltInCommands.h"

#include "Engine/Base/App.h"
#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/CommandLine.h"
#include "Game/Console/VaelConsole.h"

#include <algorithm>

namespace
{
VInStreamPtr OpenCommandFile(const VString& name)
{
  // The engine's file system is asked first; only an absolute path gets a second try.
  VInStreamPtr file = Vision::File.Open(name.AsChar());
  if (!file && VPathHelper::IsAbsolutePath(name.AsChar()))
    file = VOpenFileByPath(name.AsChar());
  return file;
}

void ExecuteFile(VaelConsole&, const ConsoleArgs& args)
{
  const VString name = args.JoinFrom(1);
  const VInStreamPtr file = OpenCommandFile(name);
  if (!file)
    return ConsolePrint("%s: there is no file \"%s\"\n", args.GetString(0), name.AsChar());

  // The buffer has the size of the file and is then cut to the number of bytes that Read returned.
  std::string text(static_cast<size_t>(file->GetSize()), '\0');
  text.resize(file->Read(text.data(), text.size()));
  int lineNumber = 0;
  for (VString& line : SplitString(SkipByteOrderMark(text), '\n'))
  {
    // Comments and empty lines count, too, so that the number fits the file. If a file runs
    // itself, NestingLevel stops it at the maximum depth, and the remaining lines are visited but
    // not run.
    const ConsoleFileLine place(name, ++lineNumber);
    TrimLeft(line);
    if (!line.BeginsWith("#") && !line.BeginsWith("//"))
      ExecuteCommandLine(line.AsChar());
  }
}

void Quit(VaelConsole&, const ConsoleArgs&)
{
  VisionApp_cl* application = Vision::GetApplication();
  if (!application)
    return;
  VisError_cl::SystemMessage("Shutdown requested: console");
  application->Quit();
}

ConsoleAlias* FindAlias(const char* name)
{
  // The cast gives null for commands and variables, so "unalias" can't delete a record of another
  // kind.
  return dynamic_cast<ConsoleAlias*>(FindConsoleRecord(name));
}

void SetAlias(VaelConsole&, const ConsoleArgs& args)
{
  // The old alias goes first, so that the new one doesn't meet it under the same name; deleting
  // null does nothing. For alias hi echo "a b", MakeCommandLine puts the quotes back and the new
  // alias gets echo "a b".
  delete FindAlias(args.GetString(1));
  new ConsoleAlias(args.GetString(1), MakeCommandLine(args, 2).AsChar());
}

void RemoveAlias(VaelConsole&, const ConsoleArgs& args)
{
  if (ConsoleAlias* alias = FindAlias(args.GetString(1)))
    delete alias;
  else
    ConsolePrint(VConsoleTone::Error, "%s: there is no alias \"%s\"\n", args.GetString(0), args.GetString(1));
}

// Also executes "unbind", which has no command line and so removes the binding.
void BindKey(VaelConsole& console, const ConsoleArgs& args)
{
  if (!console.GetKeyBindings().Bind(args.GetString(1), MakeCommandLine(args, 2)))
    ConsolePrint(VConsoleTone::Error, "%s: there is no key \"%s\"\n", args.GetString(0), args.GetString(1));
}

void Help(VaelConsole&, const ConsoleArgs& args)
{
  const VString part = args.JoinFrom(1);
  std::vector<const ConsoleRecord*> records = GetConsoleRecords();
  // Only pointers leave the local list; the records themselves stay registered.
  std::erase_if(records, [&part](const ConsoleRecord* record) { return !record->GetName().ContainsI(part); });
  if (records.empty())
    ConsolePrint("%s: no name contains \"%s\"\n", args.GetString(0), part.AsChar());
  PrintConsoleRecords(records);
}

void Echo(VaelConsole&, const ConsoleArgs& args)
{
  ConsolePrint("%s\n", args.JoinFrom(1).AsChar());
}

void Clear(VaelConsole& console, const ConsoleArgs&)
{
  console.Clear();
}

struct BuiltInCommand
{
  const char* name;
  int leastWords;  // number of words that are required, including the command's name
  const char* parameters;
  const char* helpText;
  void (*handler)(VaelConsole& console, const ConsoleArgs& args);
};

constexpr BuiltInCommand kCommands[] = {
    {"exec", 2, "<file>", "Run the lines of a file.", ExecuteFile},
    {"alias", 3, "<name> <command line>", "Give a command line a name of its own.", SetAlias},
    {"unalias", 2, "<name>", "Forget an alias.", RemoveAlias},
    {"bind", 3, "<key> <command line>", "Run a command line whenever the key goes down.", BindKey},
    {"unbind", 2, "<key>", "Take the command line off a key.", BindKey},
    {"help", 1, "[part of a name]", "List commands and variables.", Help},
    {"echo", 1, "<text>", "Print a text.", Echo},
    {"clear", 1, "", "Empty the console.", Clear},
    {"quit", 1, "", "End the game.", Quit},
};
}

void RegisterBuiltInCommands(VaelConsole& console)
{
  // The lambda keeps references to the table row, which is static, and to the console, which must
  // therefore outlive the commands.
  for (const BuiltInCommand& command : kCommands)
    new ConsoleCommand(command.name, command.helpText, [&](const ConsoleArgs& args) {
      // "exec" alone is 1 word, fewer than its 2, so it prints the usage.
      if (args.GetCount() < command.leastWords)
        ConsolePrint("usage: %s %s\n", args.GetString(0), command.parameters);
      else
        command.handler(console, args);
    });
}
