/*
 * Tests the note that is left in the user's folder when the program crashes or asks for one. The
 * comment is set beforehand and opens the note, followed by the reason. Real crashes run in a
 * child process, so the test program survives them and can read the file afterwards.
 */
#include "Game/App/Platform/AchievementTracker.h"
#include "Game/App/Platform/CrashReport.h"
#include "tests/Game/App/GlobalsFixture.h"

#include <csignal>
#include <thread>

#include <gmock/gmock.h>

using testing::ExitedWithCode;
using testing::HasSubstr;
using testing::StartsWith;

namespace
{
// Volatile keeps the frame in memory, and the addition after the call prevents the recursion from
// becoming a loop, so the stack really runs out.
int OverflowStack(int depth)
{
  volatile char frame[4096];
  frame[0] = static_cast<char>(depth);
  return depth > 0 ? OverflowStack(depth + 1) + frame[0] : 0;
}

class CrashReportTest : public GlobalsTest
{
protected:
  CrashReportTest() { setenv("XDG_DATA_HOME", m_User.GetPath(), 1); }
  std::string GetNote() const { return m_User.Read("Sabrel Media/Vael/crash.txt"); }
};
}

TEST_F(CrashReportTest, ACrashLeavesANoteAndEndsTheProcess)
{
  const struct
  {
    void (*crash)();
    const char* reason;
  } kCases[] = {
      {[] { raise(SIGSEGV); }, "SIGSEGV"},
      {[] { std::abort(); }, "SIGABRT"},
      {[] { std::thread([] { raise(SIGFPE); }).join(); }, "SIGFPE"},
      {[] { OverflowStack(1); }, "SIGSEGV"},
  };
  for (const auto& row : kCases)
  {
    // The handler is installed within the child, so the test program keeps its own signal
    // handling.
    const auto run = [&] {
      InstallCrashHandler();
      SteamAPI_SetMiniDumpComment("Scene: Museum/Nocturne");
      row.crash();
    };
    EXPECT_EXIT(run(), ExitedWithCode(255), "crash.txt");
    EXPECT_THAT(GetNote(), StartsWith("Scene: Museum/Nocturne\n" + std::string(row.reason)));
    EXPECT_THAT(GetNote(), HasSubstr("GameAppTests"));  // part of the back trace
  }
}

TEST_F(CrashReportTest, ANoteCanBeLeftWhileTheGameGoesOn)
{
  InstallCrashHandler();
  // The comment is cut to 1023 characters. Further notes of the same process are added behind the
  // first.
  SteamAPI_SetMiniDumpComment(std::string(5000, 'x').c_str());
  SteamAPI_WriteMiniDump(9001);
  SteamAPI_SetMiniDumpComment("second");
  SteamAPI_WriteMiniDump(9002);
  EXPECT_THAT(GetNote(), StartsWith(std::string(1023, 'x') + "\nNote 9001\n"));
  EXPECT_THAT(GetNote(), HasSubstr("second\nNote 9002\n"));
}

TEST_F(CrashReportTest, TheCommentTellsWhatTheGameIsDoing)
{
  Start();
  InstallCrashHandler();
  SteamAPI_SetMiniDumpComment("old");
  // Before StartStatistics this call has no effect, so the first note still says "old".
  SetCrashDumpComment(nullptr, "too early");
  StartStatistics();
  SteamAPI_WriteMiniDump(1);
  SetCrashDumpComment("PlayGameMode", "Museum/Nocturne");
  SteamAPI_WriteMiniDump(2);
  EXPECT_THAT(GetNote(), StartsWith("old\nNote 1\n"));
  EXPECT_THAT(GetNote(),
              HasSubstr("Version: unknown\nMode: PlayGameMode\nScene: Museum/Nocturne\nLocale: en\nNote 2\n"));
}
