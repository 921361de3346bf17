// Runs the whole program in the museum, kills it while it saves, and starts it again, many times.

#include "tests/Support/TempFolder.h"

#include <csignal>
#include <cstdlib>

#include <gmock/gmock.h>
#include <sys/wait.h>

using testing::AnyOf;
using testing::HasSubstr;
using testing::Not;

namespace
{
// Separate tests, so that they run in parallel. What a kill leaves on the disc depends on its moment, not on the build,
// so the slow sanitizers need fewer moments.
#ifdef VAEL_SANITIZE
constexpr int kPlayerCount = 4;
#else
constexpr int kPlayerCount = 20;
#endif
constexpr int kKillsPerPlayer = 5;
// Every kill needs a start of its own. It costs about 4 seconds of processor time, half of them before any scene, and
// the smaller scenes load no faster. A fork after the load would have none of the threads, and would not read the
// settings again.

class KilledWhileSavingTest : public testing::TestWithParam<int>
{
protected:
  // Runs the program once in the player's folder. Returns its status like waitpid.
  int Play(const std::string& script) const
  {
    const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "VaelDrive";
    m_Home.Write(
        "run.drive",
        "options --user . --set Screen.Width=160 --set Screen.Height=90 --set Graphics.Preset=low\ndraw off\n" +
            script + "\n");
    const std::string command = "cd \"$VAEL_HOME\" && exec \"$VAEL_PROGRAM\" run.drive > output.txt 2>&1";
    setenv("VAEL_HOME", m_Home.GetPath(), 1);
    setenv("VAEL_PROGRAM", program.c_str(), 1);
    return std::system(command.c_str());
  }
  std::string ReadState(const std::string& name) const { return m_Home.Read("Sabrel Media/Vael/" + name); }

  // Returns a command that moves the player to another zone, so that zones are loaded and unloaded, and changes
  // something there.
  static std::string ChangeWorld(int round)
  {
    const struct
    {
      std::string zone;
      std::string object;
    } places[] = {{"foyer", "switch_desk"},
                  {"garden", "fuse_box"},
                  {"clock", "lever_shutter"},
                  {"gallery", "lever_shutter"},
                  {"yard", "bell_desk"}};
    const auto& [zone, object] = places[round % 5];
    const std::string number = std::to_string(round);
    return "console go_" + zone + "; drive_settle; cm_set round_" + number + " " + zone + "\nconsole drive_set " +
           object + " VaelTriggerEnabled " + (round % 2 == 0 ? "FALSE" : "TRUE") + "\nrefuse can't be set\n";
  }

  TempFolder m_Home;
};
}

// The next start must find either the state of the save before, or that of the new one.
TEST_P(KilledWhileSavingTest, LeavesAWholeSave)
{
  const std::string load = "console drive_load 3; drive_remember found\n";
  ASSERT_EQ(Play("options --scene Museum/Nocturne\nframes 1\nconsole drive_settle; drive_remove box_leap\n"
                 "console drive_remember new; drive_save 3\nexpect saved"),
            0)
      << m_Home.Read("output.txt");
  std::string older = ReadState("new");
  ASSERT_THAT(older, HasSubstr("away in clock"));

  for (int kill = 0; kill <= kKillsPerPlayer; ++kill)
  {
    // The moments of all players are distributed up to the beginning of the next save. Most of them are early, because
    // the later part of a save only waits for the disc.
    const double part = static_cast<double>(kill * kPlayerCount + GetParam()) / (kPlayerCount * kKillsPerPlayer);
    const double share = 1.3 * part * part;
    const bool isKilled = kill < kKillsPerPlayer;
    const std::string newer = ReadState("new");
    std::filesystem::remove(m_Home.GetPath("Sabrel Media/Vael/found"));
    const int status = Play(isKilled ? load + ChangeWorld(kill + GetParam()) + "console drive_remember new\n" +
                                           "console drive_die_saving 3 " + std::to_string(share)
                                     : load);

    const std::string output = m_Home.Read("output.txt");
    SCOPED_TRACE(output);
    ASSERT_TRUE(isKilled ? WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL : status == 0) << status;
    ASSERT_THAT(output, Not(AnyOf(HasSubstr("vaelsave"), HasSubstr("VaelSaveGame"), HasSubstr("run.drive:"))));
    ASSERT_THAT(ReadState("found"), AnyOf(older, newer)) << "after " << kill << " kills";
    RecordProperty("kill" + std::to_string(kill), ReadState("found") == older ? "older" : "newer");
    older = ReadState("found");
    ASSERT_TRUE(!isKilled || ReadState("new") != older) << "nothing was changed";
  }
}

INSTANTIATE_TEST_SUITE_P(Players, KilledWhileSavingTest, testing::Range(0, kPlayerCount));
