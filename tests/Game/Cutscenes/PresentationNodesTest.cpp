/*
 * Runs cutscene nodes that move the camera, zoom, fade, slow time, play sounds or set mission
 * goals, and compares the state of the game with what they should have done by then. A test hands
 * the XML of its nodes to StartCutscene, lets time pass with RunSeconds or RunFrames and then
 * reads camera, timer, screen masks or sounds. Where the order of nodes matters, probes hang on
 * other nodes through ands, and the static ProbeNode::s_Log shows when they began and finished.
 * Waits within a test add up, so a longer one shifts the checks after it.
 */
#include "Engine/Render/Overlay/ScreenMask.h"
#include "Engine/Scene/Camera.h"
#include "Game/App/Platform/UserFolder.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Effects/Components/UvShell.h"
#include "tests/Game/Cutscenes/CutsceneTest.h"
#include "tests/Support/CharacterTest.h"
#include "tests/Support/PhysicsScenery.h"
#include "tests/Support/SoundProject.h"

namespace
{
class PresentationNodesTest : public CutsceneTest
{
protected:
  static hkvVec3 GetCameraPosition() { return GetMainCamera()->GetPosition(); }
  static int GetCover()  // returns the opacity of the newest screen mask, 0 to 255
  {
    // back() needs at least one mask in the list. If something else adds a mask after the node
    // under test, that one is read instead. A mask with an empty visible bitmask counts as 0,
    // whatever its color says.
    const VisScreenMask_cl* mask = VisScreenMask_cl::GetScreenMasks().back();
    return mask->GetVisibleBitmask() ? mask->GetColor().a : 0;
  }
};
}

TEST_F(PresentationNodesTest, MoveCameraFollowsItsPathAndLooksAtItsTarget)
{
  LoadObjects("<Object class='VisPath_cl' id='5' key='rail'><Node pos='0/0/0'/><Node pos='1000/0/0'/></Object>");
  StartCutscene("<MoveCameraNode nodeId='1' Path='rail' LookAt='Marker:1000,1000,0' Length='3'/>");
  RunSeconds(1.0f);
  // An even ride over Length 3 would be at 333 after 1 s. The camera is expected at 500 and has
  // arrived by 2.5 s, so the ride is not spread evenly over Length.
  EXPECT_NEAR(GetCameraPosition().x, 500.0f, 20.0f);
  // From (500, 0, 0) the marker gives a direction with y = 1000 / 1118, about 0.89. From the end
  // of the rail it lies straight along y, hence the 1.0 further down.
  EXPECT_GT(GetMainCamera()->GetDirection().y, 0.5f);
  RunSeconds(1.5f);
  EXPECT_NEAR(GetCameraPosition().x, 1000.0f, 1.0f);
  EXPECT_NEAR(GetMainCamera()->GetDirection().y, 1.0f, 0.01f);
}

TEST_F(PresentationNodesTest, ACutNeverShowsTheOldDirectionFromTheNewPlace)
{
  StartCutscene(
      "<CommentNode nodeId='1' Length='0.2'/>"
      "<MoveNode nodeId='2' ands='1' engineObjectID='Camera' Target='Marker:5000,0,0' Smoothness='INSTANT'/>"
      "<MoveCameraNode nodeId='3' ands='2' LookAt='Marker:5000,1000,0' Length='3'/>");
  // Stops as soon as the camera has arrived, so the direction is checked at that very moment and
  // not some frames later. The limit of 60 ends the loop if the camera never gets there.
  for (int i = 0; i < 60 && GetCameraPosition().x < 5000.0f; ++i)
    RunFrames();
  EXPECT_NEAR(GetCameraPosition().x, 5000.0f, 1.0f);
  // Seen from the origin, the same marker would give a y of only about 0.2 (1000 / 5099). A
  // direction worked out before the jump would therefore fail here.
  EXPECT_NEAR(GetMainCamera()->GetDirection().y, 1.0f, 0.01f);
}

// Nodes act in different frames of a cut. The player sees the old view until all of them have acted.
TEST_F(PresentationNodesTest, ACutNeverShowsPeopleAtTheirOldPlaces)
{
  LoadObjects(
      "<Object class='VisPath_cl' id='5' key='rail'><Node pos='5000/0/0'/><Node pos='5100/0/0'/></Object>"
      "<Object class='VisBaseEntity_cl' id='6' key='bill' pos='100/0/0'/>");
  StartCutscene(
      "<CinematicLockNode nodeId='1' Length='-1'/>"
      "<CommentNode nodeId='2' Length='0.2'/>"
      "<MoveCameraNode nodeId='3' ands='2' Path='rail' Length='3'/>"
      "<SetPositionAndOrientationNode nodeId='4' ands='2' engineObjectID='bill' Target='Marker:5200,0,0'/>");
  // 1000 parts the old places from the new ones: bill goes from 100 to 5200, and the rail of the
  // camera starts at 5000.
  const auto isFar = [](const hkvVec3& place) { return place.x > 1000.0f; };
  for (int i = 0; i < 60; ++i)
  {
    RunFrames();
    const bool isMixed = isFar(GetCameraPosition()) != isFar(Find<VisBaseEntity_cl>("bill")->GetPosition());
    // Camera and bill may disagree for some frames, but only while the picture is held.
    EXPECT_FALSE(isMixed && !GetApp().IsPictureHeld());
  }
  // The last round of the loop allowed a mix only under a held picture. With the picture released
  // and the camera far away, bill must have arrived too.
  EXPECT_TRUE(isFar(GetCameraPosition()) && !GetApp().IsPictureHeld());
}

TEST_F(PresentationNodesTest, MoveCameraJumpsToTheEndWhenItIsCutShort)
{
  LoadObjects("<Object class='VisPath_cl' id='5' key='rail'><Node pos='0/0/0'/><Node pos='1000/0/0'/></Object>");
  StartCutscene("<MoveCameraNode nodeId='1' Path='rail' Length='1'/>");
  RunSeconds(0.95f);
  // With Length 1 the ride is still in its first half after 0.95 s. The end of the node has to put
  // the camera at 1000 instead of leaving it on the way.
  EXPECT_LT(GetCameraPosition().x, 500.0f);
  RunSeconds(0.1f);
  EXPECT_NEAR(GetCameraPosition().x, 1000.0f, 1.0f);
}

TEST_F(PresentationNodesTest, ZoomBeginsWithTheCurrentView)
{
  // The setting and the requested view both say 60, so the zoom has one clear value to start from.
  m_Globals->GetSettings().SetFloat("FOV.Fixed", 60.0f);
  GetApp().RequestFieldOfView(60.0f);
  StartCutscene("<ZoomNode nodeId='1' Length='1'/>");
  RunFrames();
  EXPECT_NEAR(GetApp().GetRequestedFieldOfView().x, 60.0f, 4.0f);
  RunSeconds(0.5f);
  EXPECT_GT(GetGame().GetCameraManager().m_ZoomFieldOfView, 0.0f);
  RunSeconds(0.6f);
  // The node names no target, so 15 is what it zooms to by itself. The requested view keeps that
  // last value, while the camera manager's zoom is already back at 0.
  EXPECT_NEAR(GetApp().GetRequestedFieldOfView().x, 15.0f, 0.01f);
  EXPECT_EQ(GetGame().GetCameraManager().m_ZoomFieldOfView, 0.0f);
}

TEST_F(PresentationNodesTest, FadeStaysDarkUntilItsFlagIsSet)
{
  Cutscene* cutscene = StartCutscene(
      "<FadeScreenNode nodeId='1' Length='1' MiddleWaitFlag='Loaded'/><ProbeNode nodeId='2' ands='1:middle'/>");
  RunSeconds(0.25f);
  // Half of Length on each side of the dark would give an opacity near 128 after 0.25 s. It would
  // also leave 0.5 s for the way back, which the 0.6 s at the end cover.
  EXPECT_GT(GetCover(), 100);
  EXPECT_LT(GetCover(), 250);
  RunSeconds(2.0f);
  EXPECT_GE(GetCover(), 254);
  EXPECT_EQ(ProbeNode::s_Log, "");
  // The node waits for 'Loaded', so flag names have to match without regard to case.
  cutscene->SetFlag("loaded");
  RunFrames(3);
  EXPECT_EQ(ProbeNode::s_Log, "+2 -2 ");
  // Counted while the screen is still dark, so the mask of the fade is included. One mask less
  // afterwards means that the node has removed its own.
  const size_t maskCount = VisScreenMask_cl::GetScreenMasks().size();
  RunSeconds(0.6f);
  EXPECT_EQ(VisScreenMask_cl::GetScreenMasks().size(), maskCount - 1);
  EXPECT_EQ(ProbeNode::s_Log, "+2 -2 ended ");
}

TEST_F(PresentationNodesTest, SlowMotionFadesInAndOut)
{
  const IVTimer& timer = *Vision::GetTimer();
  Cutscene* cutscene = StartCutscene("<SlowMotionNode nodeId='1' SlowMoFactor='0.25' FadeInTime='1' Length='-1'/>");
  RunSeconds(0.5f);
  // Halfway through the fade the scale is 1 - 0.5 * (1 - 0.25) = 0.625.
  EXPECT_NEAR(timer.GetSlowMotionScale(), 0.625f, 0.03f);
  RunSeconds(0.6f);
  EXPECT_EQ(timer.GetSlowMotionScale(), 0.25f);
  // With Length -1 the node has no end of its own and holds 0.25 until it is cancelled.
  cutscene->Cancel();
  RunSeconds(0.6f);
  EXPECT_FALSE(timer.GetSlowMotion());
}

TEST_F(PresentationNodesTest, ScreenshotsStayInTheirFolder)
{
  // The backslash of the first subfolder has to act as a separator. The second one climbs out
  // through '..', and the place it would reach is the one checked last.
  StartCutscene(
      "<ScreenshotNode nodeId='1' ScreenshotSubfolder='Night\\Hall' ScreenshotName='one'/>"
      "<ScreenshotNode nodeId='2' ScreenshotSubfolder='../Elsewhere' ScreenshotName='two'/>");
  RunFrames();
  const std::filesystem::path folder = GetScreenshotFolder().AsChar();
  EXPECT_TRUE(std::filesystem::exists(folder / "Night/Hall"));
  EXPECT_FALSE(std::filesystem::exists(folder.parent_path() / "Elsewhere"));
}

TEST_F(PresentationNodesTest, SoundsKeepTheirNodesRunning)
{
  // The beep ends by itself after 0.5 s. Both stages of the winch hold, so it goes on until it has
  // been released twice.
  const TestSoundProject project(R"(
    <event name="beep"><stage><sound wave="sine" seconds="0.5"/></stage></event>
    <event name="winch_multikeyoff"><stage hold="true"><sound/></stage><stage hold="true"><sound/></stage></event>)");
  LoadObjects(
      "<Object class='VaelBaseEntity' id='5' key='bell'><Component class='VaelSoundComp'>"
      "<P n='SoundEventName' v='beep'/><P n='AutoRestart' v='FALSE'/></Component></Object>");
  Cutscene* cutscene = StartCutscene(
      "<SoundNode nodeId='1' engineObjectID='bell'/><ProbeNode nodeId='2' ands='1'/>"
      "<SoundNode nodeId='3' engineObjectID='bell' Block='FALSE' Restart='FALSE'/><ProbeNode nodeId='4' ands='3'/>"
      "<SoundSimpleNode nodeId='5' engineObjectID='bell' SoundEventName='winch_multikeyoff' KeyoffFlag='next'/>"
      "<ProbeNode nodeId='6' ands='5'/>");
  RunSeconds(0.25f);
  // Node 3 does not block, so its probe runs at once. Node 1 waits for the end of the beep, so
  // probe 2 is logged only by the second check.
  EXPECT_EQ(ProbeNode::s_Log, "+4 -4 ");
  RunSeconds(0.5f);
  EXPECT_EQ(ProbeNode::s_Log, "+4 -4 +2 -2 ");
  // Each round releases one held stage. The flag is cleared once it has been used, or the second
  // round could not give a new signal. The beep is over by now, so the one playing event is the
  // winch.
  for (int i = 0; i < 2; ++i)
  {
    EXPECT_EQ(VSoundManager::GlobalManager().GetPlayingEvents().size(), 1u);
    cutscene->SetFlag("next");
    RunSeconds(1.5f);
    EXPECT_FALSE(cutscene->IsFlagSet("next"));
  }
  EXPECT_EQ(ProbeNode::s_Log, "+4 -4 +2 -2 +6 -6 ended ");
}

TEST_F(PresentationNodesTest, MissionGoalsComeAndGo)
{
  Cutscene* cutscene =
      StartCutscene("<MissionGoalNode nodeId='1' Goal='exit' engineObjectID='Marker:100,200,0@yard'/>");
  RunFrames(2);
  // The goal belongs to the game, not to the cutscene, and has to outlive it.
  cutscene->DisposeObject();
  ASSERT_TRUE(GetGame().GetMissionGoals().contains("exit"));
  EXPECT_EQ(GetGame().GetMissionGoals().at("exit").zoneName, "yard");
  EXPECT_EQ(GetGame().GetMissionGoals().at("exit").position, hkvVec3(100, 200, 0));
  // The same goal without an object takes the goal away.
  StartCutscene("<MissionGoalNode nodeId='1' Goal='exit'/>");
  RunFrames(2);
  EXPECT_TRUE(GetGame().GetMissionGoals().empty());
}

TEST_F(PresentationNodesTest, AngelVisionFlashesWhiteAndLastsUntilItsFlagIsSet)
{
  GetGame().m_Avatar = Spawn<Avatar>();
  Cutscene* cutscene = StartCutscene(
      "<AvatarAngelVisionNode nodeId='1' Flag='Enough'/><ProbeNode nodeId='2' ands='1:white_start'/>"
      "<ProbeNode nodeId='3' ands='1:white_end'/>");
  const Avatar& avatar = *GetGame().m_Avatar;
  // Control is taken away before the flash begins.
  RunSeconds(1.2f);
  EXPECT_EQ(ProbeNode::s_Log, "");
  EXPECT_FALSE(avatar.IsControlEnabled());
  RunSeconds(5.0f);
  EXPECT_EQ(ProbeNode::s_Log, "+2 -2 ");

  cutscene->SetFlag("enough");
  // Control returns before the node is over, so the cutscene still runs for a while after
  // white_end.
  RunSeconds(1.8f);
  EXPECT_EQ(ProbeNode::s_Log, "+2 -2 +3 -3 ");
  EXPECT_TRUE(avatar.IsControlEnabled());
  EXPECT_TRUE(cutscene->IsRunning());
  RunSeconds(4.0f);
  EXPECT_FALSE(cutscene->IsRunning());
  // Undoes the assignment at the top, so the game does not go on pointing at the avatar of this
  // test.
  GetGame().m_Avatar = nullptr;
}

TEST_F(PresentationNodesTest, AnAngelVisionIsSeenOnceThoughItsEndWaitsForAnotherNode)
{
  GetGame().m_Avatar = Spawn<Avatar>();
  Cutscene* cutscene = StartCutscene(
      "<AvatarAngelVisionNode nodeId='1' Flag='Enough' end='2'/><ProbeNode nodeId='2' Length='14' end='1'/>");
  // Set at the start, so the vision does not hold for its flag and is over well before the 14 s of
  // the probe.
  cutscene->SetFlag("enough");
  RunSeconds(13.0f);
  EXPECT_TRUE(cutscene->IsRunning());
  // A vision that started again while waiting for the probe would have taken control away once
  // more.
  EXPECT_TRUE(GetGame().m_Avatar->IsControlEnabled());
  RunSeconds(1.5f);
  EXPECT_FALSE(cutscene->IsRunning());
  GetGame().m_Avatar = nullptr;
}

TEST_F(PresentationNodesTest, AnAngelVisionThatIsCancelledGivesEverythingBack)
{
  GetGame().m_Avatar = Spawn<Avatar>();
  RunFrames();  // creates the masks of the player's display
  const size_t maskCount = VisScreenMask_cl::GetScreenMasks().size();
  Cutscene* cutscene = StartCutscene("<AvatarAngelVisionNode nodeId='1' Flag='Never'/>");
  RunSeconds(7.0f);
  EXPECT_GT(VisScreenMask_cl::GetScreenMasks().size(), maskCount);
  cutscene->Cancel();
  // No frame runs between Cancel and these checks, so control and masks must be given back within
  // the call.
  EXPECT_TRUE(GetGame().m_Avatar->IsControlEnabled());
  EXPECT_EQ(VisScreenMask_cl::GetScreenMasks().size(), maskCount);
  GetGame().m_Avatar = nullptr;
}

TEST_F(PresentationNodesTest, AnUvShellGoesWithTheNodeThatHasPutItOn)
{
  auto* entity = Spawn<VaelBaseEntity>();
  entity->SetObjectKey("lamp");
  StartCutscene(
      "<UvShellNode nodeId='1' engineObjectID='lamp' Length='1'/>"
      "<UvShellNode nodeId='2' engineObjectID='lamp' Length='0.5'/>");
  // After 0.7 s node 2 is over but node 1 is not. Node 2 must leave the shell alone, and it goes
  // at 1 s with node 1, which put it on.
  RunSeconds(0.7f);
  EXPECT_TRUE(entity->FindComponent<UvShell>()) << "the second node found it there";
  RunSeconds(0.5f);
  EXPECT_FALSE(entity->FindComponent<UvShell>());
}
