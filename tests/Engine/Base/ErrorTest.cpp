/*
 * Checks the error reporting of VisError_cl: the log file, the callbacks, writing from several
 * threads and the end of the process after a fatal error. The log file and the output switch are
 * static state that would outlast a test, so the fixture resets both in its destructor.
 */
#include "tests/Support/HeardErrors.h"
#include "tests/Support/TempFolder.h"

#include <thread>
#include <vector>

#include <gmock/gmock.h>

namespace
{
class ErrorTest : public testing::Test
{
protected:
  // The body runs before the members are destroyed, so the log file is let go before m_Folder is.
  ~ErrorTest() override
  {
    VisError_cl::SetLogFile(nullptr);
    VisError_cl::SetOutputEnabled(false);
  }

  // Must stay above m_LogPath, whose initializer uses it.
  TempFolder m_Folder;
  std::string m_LogPath = m_Folder.GetPath("log.txt");
};
}

TEST_F(ErrorTest, ReportsAreLinesOfTheLogWhileOutputIsOn)
{
  ASSERT_TRUE(VisError_cl::SetLogFile(m_LogPath.c_str()));
  // A log file alone isn't enough: output is still off, so this text must not appear in the file.
  VisError_cl::SystemMessage("silent");
  VisError_cl::SetOutputEnabled(true);
  // The "%s" inside the argument has to arrive unchanged, which fails if the finished text is used
  // as a format once more.
  VisError_cl::SystemMessage("level %s, %i", "100%s", 7);
  VisError_cl::Warning("careful\n");
  VisError_cl::WriteLogLine("plain");
  EXPECT_EQ(m_Folder.Read("log.txt"), "level 100%s, 7\nWARNING: careful\nplain\n");
  EXPECT_FALSE(VisError_cl::SetLogFile(m_Folder.GetPath("missing/log.txt").c_str()));
}

TEST_F(ErrorTest, CallbacksHearEverythingButTheirOwnErrors)
{
  std::vector<VString> heard;
  const int id = VisError_cl::AddCallback([&](VisErrorKind kind, const VString& text) {
    heard.push_back(text);
    // This warning must reach the other listeners but not this callback, which would otherwise
    // call itself without end.
    if (kind == VisErrorKind::Warning)
      VisError_cl::Warning("from the callback");
  });
  const HeardErrors other;

  VisError_cl::Warning("one");
  VisError_cl::RemoveCallback(id);
  VisError_cl::SystemMessage("two");
  EXPECT_THAT(heard, testing::ElementsAre("one"));
  // The nested warning comes first, because the callback added earlier raises it before the later
  // listener is told about "one".
  EXPECT_THAT(other.GetTexts(), testing::ElementsAre("from the callback", "one", "two"));
}

TEST_F(ErrorTest, ThreadsWriteWholeLines)
{
  VisError_cl::SetLogFile(m_LogPath.c_str());
  VisError_cl::SetOutputEnabled(true);
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i)
  {
    threads.emplace_back([] {
      for (int line = 0; line < 200; ++line)
        VisError_cl::SystemMessage("%s", "a line");
    });
  }
  for (std::thread& thread : threads)
    thread.join();
  // 4 threads write 200 lines each. The lines are all equal, so their order doesn't matter, but a
  // torn or lost line changes the text.
  std::string expected;
  for (int line = 0; line < 800; ++line)
    expected += "a line\n";
  EXPECT_EQ(m_Folder.Read("log.txt"), expected);
}

TEST_F(ErrorTest, AFatalErrorTellsEveryoneAndEndsTheProcess)
{
  // This style starts the test program anew for each death test instead of going on in a plain
  // fork.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto fail = [&] {
    VisError_cl::SetLogFile(m_LogPath.c_str());
    VisError_cl::SetReportDialogsEnabled(false);
    VisError_cl::SetReportDialogFunction([](const VString& text) { fprintf(stderr, "box: %s\n", text.AsChar()); });
    VisError_cl::AddCallback(
        [](VisErrorKind, const VString& text) { VisError_cl::FatalError("%s again", text.AsChar()); });
    VisError_cl::FatalError("no %s", "data");
  };
  // The pattern leaves no room for a "box:" line between the two texts, as dialogs are off. The
  // second text comes from the callback, whose own fatal error must not call it again.
  EXPECT_EXIT(fail(), testing::ExitedWithCode(255), "no data\nno data again\n");
  // What fail() set stayed in its child process, so dialogs aren't disabled here.
  const auto failWithBox = [&] {
    VisError_cl::SetReportDialogFunction([](const VString& text) { fprintf(stderr, "box: %s\n", text.AsChar()); });
    VisError_cl::FatalError("no %s", "data");
  };
  EXPECT_EXIT(failWithBox(), testing::ExitedWithCode(255), "no data\nbox: no data\n");
}
