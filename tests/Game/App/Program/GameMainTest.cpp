// Runs the program as a separate process, and tests its output, its files and its exit code.

#include "tests/Support/TempFolder.h"

#include <array>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <thread>
#include <utility>

#include <fcntl.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

using std::filesystem::path;
using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace
{
constexpr const char* kGoodbye = "That's all folks! Have a nice day.\n";

// Start launches the program with both output streams in one pipe, WaitForEnd collects the output
// and the exit code, and Run does one after the other. Each Start needs its WaitForEnd, which
// closes the pipe and reaps the process.
class GameMainTest : public testing::Test
{
protected:
  // Writes the configuration in the player's folder.
  void Configure(const std::string& lines)
  {
    m_Home.Write("Sabrel Media/Vael/config.cfg", "Video.ShowIntro=false\n" + lines);
  }
  std::string ReadUserFile(const std::string& name) const { return m_Home.Read("Sabrel Media/Vael/" + name); }

  void Start(const std::vector<const char*>& arguments = {}, const std::vector<const char*>& environment = {})
  {
    int output[2];
    // The flag closes the original ends in the started program. The copies made by dup2 don't
    // inherit it, so the program keeps its two output streams.
    ASSERT_EQ(pipe2(output, O_CLOEXEC), 0);
    m_Process = fork();
    if (m_Process == 0)
    {
      dup2(output[1], STDOUT_FILENO);
      dup2(output[1], STDERR_FILENO);
      setenv("XDG_DATA_HOME", m_Home.GetPath(), 1);
      // This follows the setting of XDG_DATA_HOME, so a test can replace that as well. A name
      // without "=" removes the variable.
      for (const char* variable : environment)
        putenv(const_cast<char*>(variable));
      std::vector<const char*> words = {"VaelApp"};
      words.insert(words.end(), arguments.begin(), arguments.end());
      words.push_back(nullptr);
      execv((m_ProgramFolder / "VaelApp").c_str(), const_cast<char**>(words.data()));
      // Reached only if the program can't be started. _exit skips the clean-up of the test
      // program, whose copy this process still is.
      _exit(127);
    }
    // As long as the parent holds a writing end, reading would never come to an end.
    close(output[1]);
    m_Output = fdopen(output[0], "r");
  }
  // Returns the exit code, or 128 plus the signal that ended the process.
  int WaitForEnd()
  {
    m_Said.clear();
    std::array<char, 4096> buffer;
    // The output is read to its end before waiting. In the other order, a program that fills the
    // pipe would block while the test waits for it.
    while (const size_t size = fread(buffer.data(), 1, buffer.size(), m_Output))
      m_Said.append(buffer.data(), size);
    fclose(m_Output);
    int status = 0;
    waitpid(m_Process, &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
  }
  int Run(const std::vector<const char*>& arguments = {}, const std::vector<const char*>& environment = {})
  {
    Start(arguments, environment);
    return WaitForEnd();
  }

  TempFolder m_Home;
  // The program lies beside the test program, so the tests don't depend on the current directory.
  path m_ProgramFolder = std::filesystem::read_symlink("/proc/self/exe").parent_path();
  pid_t m_Process = 0;
  FILE* m_Output = nullptr;
  std::string m_Said;  // output on the terminal
};
}

TEST_F(GameMainTest, RunsAndSaysGoodbye)
{
  Configure("Debug=true\nDebug.QuitAfterFrames=2\n");
  m_Home.Write("Sabrel Media/Vael/autoexec.cfg", "echo good evening\n");
  EXPECT_EQ(Run(), 0);
  // The output belongs in the files, so the terminal stays empty. The echo of autoexec.cfg appears
  // in the console's file but not in the log.
  EXPECT_EQ(m_Said, "");
  EXPECT_EQ(ReadUserFile("log.txt"), std::string("Beginning shutdown\n") + kGoodbye);
  EXPECT_EQ(ReadUserFile("console_output.txt"), std::string("good evening\nBeginning shutdown\n") + kGoodbye);
  EXPECT_TRUE(m_Home.Exists("Sabrel Media/Vael/Screenshots/last.bmp"));
}

TEST_F(GameMainTest, KeepsNoLogUnlessAsked)
{
  Configure("Debug.QuitAfterFrames=1\n");
  EXPECT_EQ(Run(), 0);
  EXPECT_FALSE(m_Home.Exists("Sabrel Media/Vael/log.txt"));
}

TEST_F(GameMainTest, WarnsOfUnknownScenesAndGoesOn)
{
  Configure("Debug.QuitAfterFrames=3\nScene=Nowhere/One\n");
  EXPECT_EQ(Run(), 0);
  EXPECT_THAT(m_Said, HasSubstr("the scene \"Nowhere/One\" can't be loaded"));
  // The command line goes before the configuration. Without a name after "-scene", the configured
  // scene is tried again.
  EXPECT_EQ(Run({"-scene", "Nowhere/Two"}), 0);
  EXPECT_THAT(m_Said, AllOf(HasSubstr("Nowhere/Two"), Not(HasSubstr("Nowhere/One"))));
  EXPECT_EQ(Run({"-scene"}), 0);  // the scene's name is missing
  EXPECT_THAT(m_Said, HasSubstr("Nowhere/One"));
}

TEST_F(GameMainTest, FailsWithoutGraphics)
{
  Configure("Debug.Log=true\n");
  // SDL's dummy driver offers no OpenGL, so the engine can't start. The message must reach both
  // the terminal and the log.
  EXPECT_EQ(Run({}, {"SDL_VIDEODRIVER=dummy"}), 255);
  EXPECT_THAT(m_Said, HasSubstr("Failed to initialize the engine\n"));
  EXPECT_THAT(ReadUserFile("log.txt"), HasSubstr("Failed to initialize the engine\n"));
}

TEST_F(GameMainTest, FailsWithoutADisplay)
{
  // These variables are unset.
  EXPECT_EQ(Run({}, {"SDL_VIDEODRIVER", "DISPLAY", "WAYLAND_DISPLAY", "XDG_RUNTIME_DIR=/nowhere"}), 255);
  EXPECT_THAT(m_Said, HasSubstr("Failed to initialize the engine\n"));
}

TEST_F(GameMainTest, NamesAMissingExtensionOfTheDriver)
{
  Configure("Debug.QuitAfterFrames=1\n");
  // Mesa's software renderer makes the result independent of the graphics card, and the minus sign
  // hides the extension from the program.
  Run({}, {"LIBGL_ALWAYS_SOFTWARE=1", "MESA_EXTENSION_OVERRIDE=-GL_EXT_texture_sRGB_decode"});
  EXPECT_THAT(m_Said, HasSubstr("lacks GL_EXT_texture_sRGB_decode"));
}

TEST_F(GameMainTest, TakesAnyCharacterInTheNameOfTheUserFolder)
{
  // The quote and the semicolon would end a quoted argument and begin a new command if the path
  // were put into a console command as it is. The exact comparison below would then show
  // "injected".
  const std::string home = "a\\b\";echo injected;\"c";
  m_Home.Write(home + "/Sabrel Media/Vael/config.cfg", "Debug=true\nDebug.QuitAfterFrames=1\nVideo.ShowIntro=false\n");
  m_Home.Write(home + "/Sabrel Media/Vael/autoexec.cfg", "echo good evening\n");
  const std::string variable = std::string("XDG_DATA_HOME=") + m_Home.GetPath() + "/" + home;
  EXPECT_EQ(Run({}, {variable.c_str()}), 0);
  EXPECT_EQ(m_Home.Read(home + "/Sabrel Media/Vael/console_output.txt"),
            std::string("good evening\nBeginning shutdown\n") + kGoodbye);
}

TEST_F(GameMainTest, RemovesTemporaryFilesOfDeadProcessesOnly)
{
  // Linux doesn't give out process numbers this high, so the owner of this file is surely dead.
  // The other file carries the number of the test itself, which is alive during the run.
  const std::string dead = "Sabrel Media/Vael/savegames/slot_0.vaelsave.2000000000.tmp";
  const std::string living = "Sabrel Media/Vael/savegames/slot_0.vaelsave." + std::to_string(getpid()) + ".tmp";
  Configure("Debug.QuitAfterFrames=1\n");
  m_Home.Write(dead, "half");
  m_Home.Write(living, "half");
  EXPECT_EQ(Run({"-scene", "Nowhere/Two"}), 0);  // the saved games are read after the title screen
  EXPECT_FALSE(m_Home.Exists(dead));
  EXPECT_TRUE(m_Home.Exists(living));
}

TEST_F(GameMainTest, NamesWhatItMisses)
{
  // The user's folder can't be created.
  EXPECT_EQ(Run({}, {"XDG_DATA_HOME=/proc/nowhere", "SDL_VIDEODRIVER=dummy"}), 255);
  // No folder can be created in /proc, not even by root. The message about the folder must appear
  // although the graphics fail too.
  EXPECT_THAT(m_Said, HasSubstr("\"/proc/nowhere/Sabrel Media/Vael\" can't be written to"));

  // The program without its data.
  const TempFolder elsewhere;
  // The program looks beside its own file, so a copy elsewhere finds no data. The old folder is
  // remembered for the links made further down.
  std::filesystem::copy(m_ProgramFolder / "VaelApp", elsewhere.GetPath());
  std::filesystem::copy(m_ProgramFolder / "config_definition.xml", elsewhere.GetPath());
  const path programFolder = std::exchange(m_ProgramFolder, elsewhere.GetPath());
  Configure("Debug.QuitAfterFrames=2\n");
  EXPECT_EQ(Run(), 255);
  EXPECT_THAT(m_Said, HasSubstr("There is no game data beside the program"));

  // The settings file is invalid.
  for (const char* folder : {"Data", "LocaText_en"})
    std::filesystem::create_directory_symlink(programFolder / folder, m_ProgramFolder / folder);
  // The text breaks off inside a tag, but the option before it is complete. The game should report
  // the line and run on.
  elsewhere.Write("config_definition.xml", "<settings><option name='Debug.QuitAfterFrames' default='2'/><group");
  // The length is given because the text begins with a null byte, which would otherwise end it at
  // once. The broken lines must not keep the last one from being read.
  Configure(std::string("\0\xff\xfe=\n=\nDebug.QuitAfterFrames=2\n", 31));
  EXPECT_EQ(Run(), 0);
  EXPECT_THAT(m_Said, HasSubstr("config_definition.xml, line 1"));
}

TEST_F(GameMainTest, SignalsEndItInTheOrdinaryWay)
{
  Configure("Debug=true\n");
  m_Home.Write("Sabrel Media/Vael/autoexec.cfg", "echo started\n");
  Start();
  // The echo shows that the program is up and runs its commands; a signal sent earlier could hit
  // it before it is prepared.
  while (ReadUserFile("console_output.txt").empty())
    std::this_thread::sleep_for(std::chrono::milliseconds(10));

  // Impatient users ask several times. The program must still finish its work.
  std::jthread user([this](std::stop_token stop) {
    for (; !stop.stop_requested(); std::this_thread::sleep_for(std::chrono::milliseconds(1)))
      kill(m_Process, SIGTERM);
  });
  std::array<char, 1> nothing;
  // Nothing is printed, so this returns when the pipe closes. The process isn't reaped yet and its
  // number stays taken, so the last signals can't hit another process. The thread has to stop
  // before WaitForEnd gives the number free.
  EXPECT_EQ(fread(nothing.data(), 1, 1, m_Output), 0u);  // waits until the program has ended
  user.request_stop();
  user.join();
  // An exit code of 0 and the goodbye in the log show an ordinary shutdown. Death by the signal
  // would give 128 + 15 = 143.
  EXPECT_EQ(WaitForEnd(), 0);
  EXPECT_THAT(ReadUserFile("log.txt"), HasSubstr(kGoodbye));
}
