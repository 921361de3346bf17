#include "Game/Console/CommandLine.h"

#include <cstring>
#include <utility>

namespace
{
// Stops command lines that run themselves again through an alias, a file or a command's own code. When the maximum
// depth is reached, all nested lines are stopped. If only the innermost one stopped, the others could continue almost
// for ever.
class NestingLevel
{
public:
  NestingLevel() { ++s_Depth; }
  ~NestingLevel()
  {
    if (--s_Depth == 0)
      s_IsStopped = false;
  }
  NestingLevel(const NestingLevel&) = delete;
  NestingLevel& operator=(const NestingLevel&) = delete;

  bool MayRun(const char* command) const
  {
    if (s_Depth > kMaxDepth && !s_IsStopped)
    {
      s_IsStopped = true;
      ConsolePrint(VConsoleTone::Error, "%s: more than %i command lines inside each other, stopped\n", command,
                   kMaxDepth);
    }
    return !s_IsStopped;
  }

private:
  static constexpr int kMaxDepth = 16;
  static inline int s_Depth = 0;
  static inline bool s_IsStopped = false;
};

void ExecuteCommand(const ConsoleArgs& args)
{
  if (ConsoleRecord* record = FindConsoleRecord(args.GetString(0)))
    record->Execute(args);
  else
    ConsolePrint(VConsoleTone::Error, "%s: unknown command\n", args.GetString(0));
}

void ExecuteCommands(const std::vector<ConsoleArgs>& commands)
{
  const NestingLevel level;
  for (const ConsoleArgs& command : commands)
    if (level.MayRun(command.GetString(0)))
      ExecuteCommand(command);
}
}

std::vector<ConsoleArgs> ParseCommandLine(std::string_view line)
{
  std::vector<ConsoleArgs> commands;
  std::vector<VString> words;
  VString word;
  bool isInWord = false;
  bool isQuoted = false;
  const auto endWord = [&] {
    if (std::exchange(isInWord, false))
      words.push_back(std::exchange(word, VString()));
  };
  const auto endCommand = [&] {
    endWord();
    if (!words.empty())
      commands.emplace_back(std::exchange(words, {}));
  };

  for (const char character : line)
  {
    const bool isBlank = strchr(" \t\r\n", character) != nullptr;
    if (character == '"')
    {
      isQuoted = !isQuoted;
      isInWord = true;  // an empty pair of quotes is a word, too
    }
    else if (!isQuoted && character == ';')
      endCommand();
    else if (!isQuoted && isBlank)
      endWord();
    else
    {
      word += character;
      isInWord = true;
    }
  }
  endCommand();
  return commands;
}

VString MakeCommandLine(const ConsoleArgs& args, int from)
{
  if (args.GetCount() == from + 1)
    return args.GetString(from);
  VString line;
  for (int i = from; i < args.GetCount(); ++i)
  {
    const std::string_view word = args.GetString(i);
    const char* quote = word.empty() || word.find_first_of(" \t;") != std::string_view::npos ? "\"" : "";
    line += FormatString("%s%s%s%s", i > from ? " " : "", quote, args.GetString(i), quote);
  }
  return line;
}

void ExecuteCommandLine(const char* line)
{
  // The line is parsed completely first, because a command may change the text.
  ExecuteCommands(ParseCommandLine(line));
}

void ExecuteCommandFile(const VString& path)
{
  ExecuteCommands({ConsoleArgs({"exec", path})});
}

void ConsoleAlias::Execute(const ConsoleArgs& args)
{
  std::vector<ConsoleArgs> commands = ParseCommandLine(GetHelpText());
  if (!commands.empty())
    commands.back().Append(args, 1);
  ExecuteCommands(commands);
}
