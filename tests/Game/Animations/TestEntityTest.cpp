/*
 * Types console commands for a test figure and checks both their answers and the figure itself.
 * The console writes its output to a file in the user folder, and each step reads just the part
 * that its own command and the next frame have added. The commands depend on each other, since
 * animation commands need a figure that was spawned before.
 */
#include "Game/Animations/TestEntity.h"
#include "Game/App/DebugOutput.h"
#include "Game/Console/VaelConsole.h"
#include "tests/Support/CharacterTest.h"

#include <gmock/gmock.h>

namespace
{
class TestEntityConsole : public CharacterTest
{
protected:
  TestEntityConsole()
  {
    SetDebugOutputEnabled(true);
    Vision::SetConsoleManager(&m_Console);
    m_Console.OpenFiles(m_User.GetPath());
  }
  // The console is a member and dies after this body, so the global pointer to it has to be
  // cleared first.
  ~TestEntityConsole() override { Vision::SetConsoleManager(nullptr); }

  // Returns the output of the command and of the next frame.
  std::string Run(const char* commandLine)
  {
    // Remembers the length of the file, so earlier answers can't satisfy a later check.
    const size_t start = m_User.Read("console_output.txt").size();
    ExecuteCommandLine(commandLine);
    RunFrames();
    return m_User.Read("console_output.txt").substr(start);
  }
  static std::vector<TestEntity*> FindTestEntities()
  {
    std::vector<TestEntity*> entities;
    for (int i = 0; i < VisElementManager_cl::GetElementCount(); ++i)
    {
      // The cast yields null for elements of other types, which are skipped.
      if (auto* entity = VCast<TestEntity>(VisElementManager_cl::GetElement(i)))
        entities.push_back(entity);
    }
    return entities;
  }

  VaelConsole m_Console;
};
}

TEST_F(TestEntityConsole, SpawnsOneFigureAndDrivesIt)
{
  Run("TE_SpawnTestEntity TestEntity char_player.model");
  Run("TE_SpawnTestEntity TestEntity char_guard.model");
  EXPECT_THAT(Run("TE_SpawnTestEntity Nobody char_guard.model"),
              testing::HasSubstr("could not create entity 'Nobody'"));
  // The second figure replaces the first one, and the failed attempt with Nobody adds none.
  ASSERT_EQ(FindTestEntities().size(), 1u);
  TestEntity* figure = FindTestEntities()[0];
  EXPECT_EQ(figure->GetPosition(), hkvVec3(50, 0, 0));
  EXPECT_FALSE(figure->HasControllerAttached());

  Run("TE_SetAnimMoveType 1");
  EXPECT_THAT(Run("TE_SetAnimMoveType 3"), testing::HasSubstr("must be 0..2"));
  // The refused 3 must leave the type that the 1 before it has set.
  EXPECT_EQ(figure->GetMoveType(), MOVE_SNEAK);
  EXPECT_THAT(Run("TE_PlayAnim Nowhere"), testing::HasSubstr("changing anim to 'Nowhere' failed"));
  // A semicolon separates two commands in one line, and the case of a command name doesn't matter.
  // The source is still Normal because the change to Stun has just begun and the failed one before
  // left no trace.
  EXPECT_THAT(Run("TE_PlayAnim Stun; te_printAnimStates 1"),
              testing::HasSubstr("TestEntity source anim: Normal\nTestEntity target anim: Stun"));
}

TEST_F(TestEntityConsole, SaysWhatIsWrong)
{
  // The order counts: nothing is spawned until the last row, so TE_PlayAnim Idle finds no figure,
  // and a missing argument is reported before the missing figure. The last row spawns an entity of
  // another type, which has no move type to set.
  const std::pair<const char*, const char*> kSteps[] = {
      {"TE_SpawnTestEntity TestEntity", "usage: TE_SpawnTestEntity <entity class name> <model file>"},
      {"TE_PlayAnim", "usage: TE_PlayAnim <anim name>"},
      {"TE_SetAnimMoveType", "move type number must be 0..2"},
      {"TE_PlayAnim Idle", "TE_PlayAnim: a test-entity must be spawned prior via TE_SpawnTestEntity"},
      {"TE_SpawnTestEntity VaelTrigger crate.model; TE_SetAnimMoveType 1",
       "(its type is VaelTrigger), cannot set the anim move type"},
  };
  for (const auto& [command, answer] : kSteps)
    EXPECT_THAT(Run(command), testing::HasSubstr(answer));
}
