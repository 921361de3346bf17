/*
 * Follows console input from typed text to the handlers, first through the parser alone and then
 * with whole lines on an installed console. Run returns just the text its own line printed, so the
 * expected strings are messages, while ExecuteCommandLine serves where the output does not matter.
 * The `say` command collects its arguments in m_Said, which shows what ran and in which order.
 * Records made with new are left to the fixture's destructor, which deletes them all.
 */
#include "Engine/Base/App.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Media/Input/Input.h"
#include "Game/Console/CommandLine.h"
#include "tests/Game/Console/ConsoleFixture.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

class CommandLineTest : public ConsoleFixture
{
protected:
  CommandLineTest()
  {
    // JoinFrom(1) skips the command's own name, so m_Said holds the arguments alone.
    new ConsoleCommand("say", "", [this](const ConsoleArgs& args) { m_Said.push_back(args.JoinFrom(1).AsChar()); });
  }

  std::vector<std::string> m_Said;
};

TEST(ParseCommandLineTest, SplitsCommandsAndWords)
{
  struct Case
  {
    const char* line;
    std::vector<std::vector<std::string>> commands;
  };
  for (const Case& parsed : {
           // Empty commands vanish, so " ; ;; " gives none. Quotes protect semicolons and runs of
           // spaces, and "" is a word of its own. A backslash is an ordinary character, and a
           // quote left open reaches to the end of the line.
           Case{"", {}},
           Case{" ; ;; ", {}},
           Case{"a b\tc;d", {{"a", "b", "c"}, {"d"}}},
           Case{"say \"one; two  three\" \"\";x", {{"say", "one; two  three", ""}, {"x"}}},
           Case{R"(exec "C:\My Games\autoexec.cfg")", {{"exec", R"(C:\My Games\autoexec.cfg)"}}},
           Case{"say \"open ; end", {{"say", "open ; end"}}},
       })
  {
    std::vector<std::vector<std::string>> commands;
    for (const ConsoleArgs& args : ParseCommandLine(parsed.line))
      for (int i = 0; i < args.GetCount(); ++i)
      {
        if (i == 0)
          commands.emplace_back();
        commands.back().push_back(args.GetString(i));
      }
    EXPECT_EQ(commands, parsed.commands) << parsed.line;
  }
}

TEST_F(CommandLineTest, ReportsAnUnknownCommandAndGoesOn)
{
  EXPECT_EQ(Run("say a; nonsense 5; SAY b"), "nonsense: unknown command\n");
  EXPECT_THAT(m_Said, ElementsAre("a", "b"));
}

TEST_F(CommandLineTest, RunsLinesFromHandlersEvenWhenTheyDeleteTheirRecord)
{
  // The line being run lies in the very string that its first command overwrites. `say first`
  // still has to run afterwards, so the text must not be read from there once a handler has been
  // called.
  VString frameCommand = "frame \"say other\"; say first";
  new ConsoleStringVariable(frameCommand, "frame", "");
  ExecuteCommandLine(frameCommand.AsChar());
  EXPECT_EQ(frameCommand, "say other");

  const std::string captured = "a text that is too long to lie in the handler itself";
  // The handler deletes its own record and then still reads captured and args. That works only if
  // the running handler is kept alive apart from its record.
  new ConsoleCommand("once", "", [captured](const ConsoleArgs& args) {
    delete FindConsoleRecord("once");
    ExecuteCommandLine(("say " + captured + args.GetString(1)).c_str());
  });
  EXPECT_EQ(Run("once !; once"), "once: unknown command\n");
  EXPECT_THAT(m_Said, ElementsAre("first", captured + "!"));
}

TEST_F(CommandLineTest, StopsLinesThatRunThemselves)
{
  ExecuteCommandLine("alias twice \"say x; twice; twice\"");
  EXPECT_EQ(Run("twice; say y"), "say: more than 16 command lines inside each other, stopped\n");
  // The typed line is level 1, so `say x` runs on levels 2 to 16, which is 15 times. The stop ends
  // all the open lines together: neither a second `twice` nor `say y` runs.
  EXPECT_EQ(m_Said.size(), 15u);  // 16 lines, including the typed one
  m_Said.clear();

  const std::string file = m_Folder.Write("again.cfg", "say x\nexec \"" + m_Folder.GetPath("again.cfg") + "\"\n");
  EXPECT_THAT(Run(("exec " + file).c_str()), HasSubstr("stopped"));
  m_Said.clear();
  // A stop must not outlast the line that caused it.
  EXPECT_EQ(Run("say on"), "");
  EXPECT_THAT(m_Said, ElementsAre("on"));
}

TEST_F(CommandLineTest, GivesAliasesTheirArguments)
{
  // Words after an alias's name are appended to its text. For `BOTH 2 3` they land behind greet,
  // the last command of that text, and not behind `say 1`.
  ExecuteCommandLine("alias greet say \"good; old\" friend; alias both \"say 1; greet\"");
  ExecuteCommandLine("greet \"of mine\"; BOTH 2 3");
  EXPECT_THAT(m_Said, ElementsAre("good; old friend of mine", "1", "good; old friend 2 3"));
  // The alias keeps its inner quotes, without which the semicolon would split the text when it
  // runs.
  EXPECT_EQ(Run("help gree"), "greet   say \"good; old\" friend\n");

  EXPECT_EQ(Run("alias greet say new; greet; unalias greet; greet"), "greet: unknown command\n");
  EXPECT_EQ(m_Said.back(), "new");
  EXPECT_EQ(Run("unalias greet; unalias say"),
            "unalias: there is no alias \"greet\"\nunalias: there is no alias \"say\"\n");
}

TEST_F(CommandLineTest, RunsFiles)
{
  // Starts with a UTF-8 byte order mark, has CRLF line ends and none after the last line. Comments
  // may be indented, but a # inside quotes is text.
  m_Folder.Write("My Levels/Start.cfg",
                 "\xEF\xBB\xBFsay 1\r\n# say no\r\n  // say no\r\n\r\nsay 2; say \"3 # 4\"\r\nsay 5");
  Vision::File.AddDataDirectory(m_Folder.GetPath());
  const std::string absolute = m_Folder.GetPath("My Levels\\Start.cfg");
  for (const std::string& name : {std::string("my levels\\start.cfg"), std::string("My Levels/Start.cfg"), absolute})
  {
    m_Said.clear();
    EXPECT_EQ(Run(("exec \"" + name + "\"").c_str()), "");
    EXPECT_THAT(m_Said, ElementsAre("1", "2", "3 # 4", "5")) << name;
  }
  EXPECT_EQ(Run("exec gone.cfg; say on"), "exec: there is no file \"gone.cfg\"\n");
  EXPECT_EQ(m_Said.back(), "on");
}

TEST_F(CommandLineTest, NamesFileAndLineOfAMistakeAndGoesOn)
{
  const std::string inner = m_Folder.Write("inner.cfg", "# a comment\nfirst\n");
  const std::string outer = m_Folder.Write("outer.cfg", "\n\nexec " + inner + "; second\nsay on\n");
  EXPECT_EQ(Run(("exec " + outer + "; third").c_str()),
            inner + ", line 2: first: unknown command\n" + outer +
                ", line 3: second: unknown command\nthird: unknown command\n");
  EXPECT_THAT(m_Said, ElementsAre("on"));
}

TEST_F(CommandLineTest, RunsTheLinesOfKeys)
{
  EXPECT_EQ(Run("bind f5 say 1; bind E \"say 2; say 3\"; bind nokey say 4"), "bind: there is no key \"nokey\"\n");
  EXPECT_FALSE(m_Console.OnKeyDown(kKey_F1 + 4));
  EXPECT_FALSE(m_Console.OnKeyDown('E'));
  EXPECT_THAT(m_Said, ElementsAre("1", "2", "3"));

  // E would add two entries, but its line does not run while the hold count is above zero.
  ++KeyBindings::s_Hold;
  m_Console.OnKeyDown('E');
  --KeyBindings::s_Hold;
  ExecuteCommandLine("unbind F5");
  m_Console.OnKeyDown(kKey_F1 + 4);
  EXPECT_EQ(m_Said.size(), 3u);
}

TEST_F(CommandLineTest, AnswersTheOtherBuiltInCommands)
{
  EXPECT_EQ(Run("echo some  \"wide  text\"; echo"), "some wide  text\n\n");
  EXPECT_EQ(Run("bind E"), "usage: bind <key> <command line>\n");
  EXPECT_THAT(Run("help"), HasSubstr("echo      Print a text.\n"));
  EXPECT_EQ(Run("help zzz"), "help: no name contains \"zzz\"\n");
}

TEST_F(CommandLineTest, AsksTheApplicationToQuit)
{
  class Application : public VisionApp_cl
  {
    bool Initialize() override { return true; }
    void DeInitialize() override {}
    void Render() override {}
    bool Run() override { return true; }
    void OnUpdateScene() override {}
    void OnLoadSceneStatus(int, float, const char*) override {}
  };
  ExecuteCommandLine("quit");  // there is no application yet
  const VSmartPtr<VisionApp_cl> application = new Application;
  Vision::SetApplication(application);
  ExecuteCommandLine("quit");
  EXPECT_TRUE(application->WantsToQuit());
  // The smart pointer gives up its reference when the test ends, so the application is taken out
  // first.
  Vision::SetApplication(nullptr);
}
