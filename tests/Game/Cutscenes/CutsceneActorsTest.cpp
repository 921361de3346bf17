/*
 * Checks how a cutscene gets hold of a guard who is run by a behavior tree, and how it lets go of
 * him. StartWithBill loads Bill with a given tree and a cutscene that refers to him, then starts
 * it. The flag "begun" tells whether the nodes were allowed to start, and HoldsBill whether the
 * guard is still linked to a cutscene.
 */
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Cutscenes/Node.h"
#include "tests/Support/GuardTest.h"

namespace
{
// The guard takes part only while a request is pending. The loop around the sequence lets him
// answer again when the cutscene is started a second time.
constexpr const char* kWilling = R"(<ForeverDecorator><Sequence>
    <Condition name="$ai_isCutsceneBehaviorEventPending"><Param name="$behaviorEventType" value="$idle"/></Condition>
    <Action name="$participateInCutscene"><Param name="$behaviorEventType" value="$idle"/></Action>
  </Sequence></ForeverDecorator>)";
// Never looks for a request, and lasts far longer than the test.
constexpr const char* kBusy = "<Action name=\"$wait\"><Param name=\"$duration\" value=\"60\"/></Action>";

class CutsceneActorsTest : public GuardTest
{
protected:
  // Loads Bill and a cutscene that refers to him, and starts the cutscene.
  Cutscene& StartWithBill(const char* tree)
  {
    // Equal limits make the random wait exactly 0.5 s, so the 0.7 s in the tests outlast it.
    LoadHouse(tree, VString(kBill) +
                        "<Object class='Cutscene' id='20' key='scene'>"
                        "<ConditionNode nodeId='1' engineObjectID='bill' Flag='begun'/>"
                        "<WaitRandomNode nodeId='2' WaitMin='0.5' WaitMax='0.5'/></Object>");
    Cutscene& cutscene = *Find<Cutscene>("scene");
    RunFrames(2);
    cutscene.Start();
    return cutscene;
  }
  // Needs a loaded guard, because his AI data is read without a check.
  bool HoldsBill() { return !GetGuard("bill").GetAIData()->cutsceneLinks.IsAcceptedEmpty(); }
};
}

TEST_F(CutsceneActorsTest, WaitsForAGuardAndGivesHimHisBrainBack)
{
  Cutscene& cutscene = StartWithBill(kWilling);
  EXPECT_FALSE(cutscene.IsFlagSet("begun"));
  RunFrames(4);
  EXPECT_TRUE(cutscene.IsFlagSet("begun"));
  EXPECT_TRUE(HoldsBill());
  RunSeconds(0.7f);
  EXPECT_FALSE(cutscene.IsRunning());
  EXPECT_FALSE(HoldsBill());

  cutscene.Start();
  RunFrames(4);
  ASSERT_TRUE(HoldsBill());
  cutscene.Cancel();
  // No frame runs after the cancel, so Bill must be released within the call itself.
  EXPECT_FALSE(HoldsBill());
}

TEST_F(CutsceneActorsTest, EndsWhenAGuardHasSomethingElseToDo)
{
  Cutscene& cutscene = StartWithBill(kBusy);
  RunFrames(4);
  EXPECT_FALSE(cutscene.IsRunning());
  EXPECT_FALSE(cutscene.IsFlagSet("begun"));
}

TEST_F(CutsceneActorsTest, NeverWaitsForThoseWhoCannotCome)
{
  const struct
  {
    const char* story;
    void (*remove)(Enemy& bill);
  } cases[] = {
      {"dead", [](Enemy& bill) { bill.Kill(false, hkvVec3::Unset(), ""); }},
      {"hidden", [](Enemy& bill) { bill.Deactivate(); }},
  };
  for (const auto& test : cases)
  {
    Cutscene& cutscene = StartWithBill(kWilling);
    // Bill drops out after the start. Unlike a busy guard, he must not end the cutscene: its nodes
    // play without him.
    test.remove(GetGuard("bill"));
    RunFrames(4);
    EXPECT_TRUE(cutscene.IsFlagSet("begun")) << test.story;
    RunSeconds(0.7f);
    EXPECT_FALSE(cutscene.IsRunning()) << test.story;
    GetApp().UnloadScene();  // the next house restarts the AI, which is possible only without a scene
  }
}

TEST_F(CutsceneActorsTest, AsksAGuardWhoseZoneIsStillLoadingAgain)
{
  Cutscene& cutscene = StartWithBill(kWilling);
  // Cancelled before any frame has run, so "begun" is still unset for the second start.
  cutscene.Cancel();
  Enemy& bill = GetGuard("bill");
  bill.ReleaseResources();
  cutscene.Start();
  RunFrames(4);
  EXPECT_FALSE(cutscene.IsFlagSet("begun"));
  // Loads Bill step by step until nothing is left to prepare. The cutscene is not started again;
  // it has to pick him up by itself.
  while (bill.PrepareResources())
    RunFrames();
  bill.InitFunction();
  RunFrames(4);
  EXPECT_TRUE(cutscene.IsFlagSet("begun"));
}

TEST_F(CutsceneActorsTest, EndsWithAGuardWhoIsRemoved)
{
  Cutscene& waiting = StartWithBill(kWilling);
  GetGuard("bill").DisposeObject();
  RunFrames(2);
  EXPECT_FALSE(waiting.IsRunning());
}

TEST_F(CutsceneActorsTest, EndsACopyWithTheGuardThatItPlaysFor)
{
  Cutscene& cutscene = StartWithBill(kWilling);
  cutscene.Cancel();
  // The source is cancelled and no longer claims Bill. The smart pointer keeps the copy alive, so
  // it can still be asked after Bill is gone.
  const VSmartPtr<Cutscene> copy = cutscene.SpawnWithParams({}, &GetGuard("bill"));
  RunFrames(4);
  ASSERT_TRUE(copy && copy->IsRunning());
  GetGuard("bill").DisposeObject();
  EXPECT_FALSE(copy->IsRunning());
}
