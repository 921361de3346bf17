/*
 * Saves and loads the game in the middle of a running cutscene and checks that the rest goes on as
 * if nothing had happened. LoadRoom writes a scene file and lets the app load it, the test starts
 * a cutscene and lets it run, and SaveAndLoad then puts it back to the moment of the save. After a
 * load the tests look up objects by key again instead of keeping pointers from before. They judge
 * the result by object states and by the shared ProbeNode::s_Log, which SaveAndLoad clears just
 * before the load.
 */
#include "Engine/Scene/Light.h"
#include "tests/Game/Cutscenes/CutsceneTest.h"

namespace
{
// Tests with a scene whose cutscene can be saved.
class CutsceneSaveTest : public CutsceneTest
{
protected:
  void LoadRoom(const VString& cutscenes)
  {
    m_Data.Write("House/Night.xml", "<Scene version='1'><Objects>" + cutscenes + "</Objects></Scene>");
    GetApp().m_NextScene = "House/Night";
    RunFrames(2);
  }
  void SaveAndLoad()
  {
    EXPECT_TRUE(GetSaves().SaveToSlot(1));
    RunFrames(20);  // loading undoes what happens in these frames
    // Cleared after the extra frames, so that the log begins with what the load itself does to the
    // running cutscene, such as "x2 -2 cancelled".
    ProbeNode::s_Log = "";
    EXPECT_TRUE(GetSaves().LoadGame(1));
    RunFrames(3);
  }

  // What happens in a cutscene after its first half second.
  struct Course
  {
    // Counting begins three frames after the first half second. It stops at 200 if the cutscene is
    // still running then.
    int frames = 0;  // number of frames until the end
    // Taken ten frames into the count, to compare the movement itself and not just where it ends.
    hkvVec3 crateOnItsWay;
    hkvVec3 crate;
    hkvVec3 crateDirection;
    bool isLampOn = false;
  };
  // Plays the nodes in a freshly loaded room, with or without a load in between. Both ways spend
  // three frames before the count begins, here or at the end of SaveAndLoad, and the load undoes
  // the 20 frames after the save. So the two results can be compared frame by frame.
  Course Play(const VString& nodes, bool isInterrupted)
  {
    LoadRoom("<Object class='Cutscene' id='1' key='scene'>" + nodes + R"(</Object>
      <Object class='VisBaseEntity_cl' id='2' key='crate'/><Object class='VisLightSource_cl' id='3' key='lamp'/>
      <Object class='VisPath_cl' id='4' key='way'><Node pos='0/0/0'/><Node pos='300/0/0'/><Node pos='300/300/0'/></Object>)");
    Find<Cutscene>("scene")->Start();
    RunSeconds(0.5f);
    if (isInterrupted)
      SaveAndLoad();
    else
      RunFrames(3);
    Course course;
    // The limit keeps a cutscene that doesn't end from hanging the test.
    for (; Find<Cutscene>("scene")->IsRunning() && course.frames < 200; ++course.frames)
    {
      if (course.frames == 10)
        course.crateOnItsWay = Find<VisBaseEntity_cl>("crate")->GetPosition();
      RunFrames();
    }
    course.crate = Find<VisBaseEntity_cl>("crate")->GetPosition();
    course.crateDirection = Find<VisBaseEntity_cl>("crate")->GetDirection();
    course.isLampOn = Find<VisLightSource_cl>("lamp")->IsOn();
    return course;
  }
};
}

TEST_F(CutsceneSaveTest, ALoadChangesNothing)
{
  // Each entry is one cutscene. Literals without a comma between them are joined, so the two path
  // nodes play together, and so do the four nodes of the last entry. A comma there would split
  // them and break the references in start and ands. The entries with a movement take a second, so
  // the save at 0.5 seconds falls into the middle of it: a distance of 300 at a speed of 300 also
  // takes one second.
  constexpr const char* kNodes[] = {
      "<CommentNode nodeId='1' Length='1'/>",
      "<WaitRandomNode nodeId='1' WaitMin='1' WaitMax='1'/>",
      "<MoveNode nodeId='1' engineObjectID='crate' Target='Marker:300,0,0' Length='1'/>",
      "<MoveNode nodeId='1' engineObjectID='crate' Target='Marker:300,0,0' SpeedInCmPerS='300'/>",
      "<LookAtNode nodeId='1' engineObjectID='crate' Offset='90/0/0' Length='1'/>",
      "<AimAtNode nodeId='1' engineObjectID='crate' Target='Marker:0,500,0' Length='1'/>",
      "<MovePathNode nodeId='1' engineObjectID='crate' Path='way' Length='1'/>"
      "<LookAlongPathNode nodeId='2' start='1' engineObjectID='crate' Length='1'/>",
      "<LightNode nodeId='1' engineObjectID='lamp' Length='1'/>",  // switches the lamp once
      "<ConditionNode nodeId='1' Flag='told' Length='1'/><ConditionNode nodeId='2' Mode='clear flag' Flag='told'/>"
      "<IfNode nodeId='3' ands='1' Flag='told'/><LightNode nodeId='4' ands='3:set' engineObjectID='lamp'/>",
  };
  for (const char* nodes : kNodes)
  {
    SCOPED_TRACE(nodes);
    constexpr int kFrames = 4;  // how long loading may take
    const Course expected = Play(nodes, false);
    const Course course = Play(nodes, true);
    EXPECT_NEAR(course.frames, expected.frames, kFrames);
    // The interrupted run may be some frames behind, so the crate may be as far off as it gets in
    // that time. The fastest entry is the path, with 300 + 300 = 600 units in one second.
    EXPECT_LT(course.crateOnItsWay.GetDistanceTo(expected.crateOnItsWay), 600.0f * kFrames * kFrameTime);
    // Being late changes when the crate arrives but not where, so the bounds for the end are
    // tight.
    EXPECT_LT(course.crate.GetDistanceTo(expected.crate), 0.1f);
    EXPECT_LT(course.crateDirection.GetDistanceTo(expected.crateDirection), 0.01f);
    EXPECT_EQ(course.isLampOn, expected.isLampOn);
  }
}

TEST_F(CutsceneSaveTest, GoesOnWhereItWas)
{
  // At the save, node 1 is over, node 2 has run for half of its second and node 3 still waits for
  // it. The other cutscene has no nodes, so it is over before the log is cleared and just its
  // HasPlayed state matters.
  LoadRoom(R"(<Object class='Cutscene' id='1' key='scene'>
                <ProbeNode nodeId='1'/><ProbeNode nodeId='2' ands='1' Length='1'/><ProbeNode nodeId='3' ands='2'/>
              </Object>
              <Object class='Cutscene' id='2' key='other'><P n='PlayOnlyOnce' v='TRUE'/></Object>)");
  Find<Cutscene>("scene")->Start();
  Find<Cutscene>("scene")->SetFlag("lit");
  Find<Cutscene>("other")->Start();
  RunSeconds(0.5f);
  SaveAndLoad();
  Cutscene* cutscene = Find<Cutscene>("scene");
  EXPECT_TRUE(cutscene->IsFlagSet("lit"));
  EXPECT_TRUE(Find<Cutscene>("other")->HasPlayed());
  ASSERT_TRUE(cutscene->IsRunning());
  // 1 - 0.5 = 0.5 seconds are left. The tolerance covers the frames that run after the load.
  EXPECT_NEAR(cutscene->GetGraph().FindNode(2)->GetRemainingTime(), 0.5f, 0.1f);
  RunSeconds(0.6f);
  // The load cancels the old run, which gives "x2 -2 cancelled". Then node 2 starts again for its
  // remaining time and node 3 follows. Node 1 is missing because finished nodes aren't repeated.
  EXPECT_EQ(ProbeNode::s_Log, "x2 -2 cancelled +2 -2 +3 -3 ended ");
}

TEST_F(CutsceneSaveTest, KeepsCopiesAndWhoStartedThem)
{
  LoadRoom(R"(<Object class='Cutscene' id='1' key='first'>
                <StartCutsceneNode nodeId='1' engineObjectID='second' Param1='Avatar' Params='who=Param1'/>
                <ProbeNode nodeId='2' ands='1'/></Object>
              <Object class='Cutscene' id='2' key='second'><CinematicLockNode nodeId='3' Length='1' Input='Do not change'/>
                <Object class='VisBaseEntity_cl' id='3' key='inside'/></Object>)");
  Find<Cutscene>("first")->Start();
  RunSeconds(0.5f);
  Find<VisBaseEntity_cl>("inside")->SetPosition({1, 0, 0});
  SaveAndLoad();
  // The two cutscenes of the scene file and the copy that the node started.
  ASSERT_EQ(GetAllCutscenes().size(), 3u);
  const Cutscene* copy = GetAllCutscenes().back();
  EXPECT_TRUE(copy->IsCopy() && copy->IsRunning());
  EXPECT_EQ(copy->GetParentCutscene(), Find<Cutscene>("first"));
  EXPECT_TRUE(GetGame().IsBlocked(BlockKind::Borders));
  // 0.5 + 0.7 seconds exceed the Length of 1, so the copy ends, its borders go away and the first
  // cutscene continues with node 2.
  RunSeconds(0.7f);
  EXPECT_EQ(ProbeNode::s_Log, "cancelled cancelled ended +2 -2 ended ");
  EXPECT_EQ(GetAllCutscenes().size(), 2u);
  EXPECT_FALSE(GetGame().IsBlocked(BlockKind::Borders));
}

TEST_F(CutsceneSaveTest, AnAutomaticSaveWaitsForNodesThatActAtOnce)
{
  // Node 1 asks for the save while nodes 2 and 3 are still to come, and both finish at once. Node
  // 4 then waits for a second, which gives the save a moment when nothing is about to act.
  LoadRoom(R"(<Object class='Cutscene' id='1' key='scene'>
                <SaveGameNode nodeId='1'/><ProbeNode nodeId='2' ands='1'/><ProbeNode nodeId='3' ands='2'/>
                <WaitRandomNode nodeId='4' ands='3' WaitMin='1' WaitMax='1'/></Object>)");
  Find<Cutscene>("scene")->Start();
  RunFrames(10);
  EXPECT_EQ(ProbeNode::s_Log, "+2 -2 +3 -3 ");
  ProbeNode::s_Log = "";
  ASSERT_TRUE(GetSaves().LoadGame(GetSaves().GetLastUsedSaveSlot(false)));
  RunFrames(5);
  EXPECT_TRUE(Find<Cutscene>("scene")->IsRunning());
  // If the save were made right at node 1, the restored cutscene would log "+2 -2 +3 -3" a second
  // time.
  EXPECT_EQ(ProbeNode::s_Log, "cancelled ") << "nothing is repeated";
}

// The player already moves while the save waits. Afterwards he would continue from there.
TEST_F(CutsceneSaveTest, AnAutomaticSaveDoesNotWaitForLoops)
{
  // The two nodes start each other again without end, so there is no quiet moment. A save that
  // insisted on one would never be written.
  LoadRoom(R"(<Object class='Cutscene' id='1' key='scene'>
                <CommentNode nodeId='1'/><LoopBack nodeId='2' ands='1' LoopTarget='1'/></Object>)");
  Find<Cutscene>("scene")->Start();
  RunFrames(10);
  GetSaves().RequestAutoSave(2);
  RunFrames(2);
  EXPECT_TRUE(GetSaves().GetSaveSlots().contains(2));
}
