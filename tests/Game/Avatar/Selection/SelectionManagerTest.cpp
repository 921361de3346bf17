/*
 * Places entities at exact spots before the camera, lets frames run and then reads which object is
 * chosen, which prompt is on the screen and where a leap would lead. The fixture fixes the view
 * and the avatar, and the tests add doors, triggers, guards or solid boxes. They act either by a
 * direct PerformAction with a set of action types or by injected mouse buttons. Moving an object
 * or the camera shows in the choice only after frames have run. Tests that hold the right button
 * to aim a leap let it go at their end.
 */
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Media/Input/Input.h"
#include "Engine/Scene/Trigger.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Effects/Components/SelectionComponent.h"
#include "Game/Entities/Components/InteractionOverwrite.h"
#include "Game/Entities/VaelDoor.h"
#include "Game/Entities/VaelTrigger.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/World/References/ObjectReference.h"
#include "tests/Support/GuiGameTest.h"
#include "tests/Support/PhysicsScenery.h"
#include "tests/Support/ScreenTexts.h"

#include <gmock/gmock.h>

namespace
{
// The avatar is at the origin and looks along x.
class SelectionManagerTest : public GuiGameTest
{
protected:
  // The choice depends on the view, so viewport and camera position are fixed before anything is
  // spawned. The game must know the avatar before it switches to play mode.
  SelectionManagerTest()
  {
    VisRenderContext_cl::GetMainContext()->SetViewport(0, 0, 1600, 900);
    VisRenderContext_cl::GetMainContext()->GetCamera()->SetPosition({-200, 0, 150});
    m_Avatar = Spawn<Avatar>();
    GetGame().m_Avatar = m_Avatar;
    // The tests' distances are built around this range: things at x = 150 are within it, and those
    // at x = 400 or more are beyond it.
    m_Avatar->GetSkillManager().m_NearRange = 250.0f;
    GetGameModeManager()->SwitchMode(kGameMode_Play);
  }
  ~SelectionManagerTest() override { GetGame().m_Avatar = nullptr; }

  SelectionManager& GetSelection() { return GetGame().GetSelectionManager(); }
  // Lets the selection catch up with the scene before it reads the choice. The result is null if
  // nothing is offered. Tests that must not let time pass ask GetHighlightedObject directly.
  const VisTypedEngineObject_cl* GetChoice()
  {
    RunFrames(4);
    return GetSelection().GetHighlightedObject();
  }
  // Runs no frame itself, so a test can put several changes of a control into one frame.
  static void Press(const char* control, bool isDown)
  {
    VInput::InjectControl(GetControlCode(control), isDown ? 1.0f : 0.0f);
  }
  // Press and release get frames of their own, so the game sees the button down before it sees it
  // up.
  void Click()
  {
    for (const bool isDown : {true, false})
    {
      Press("CT_MOUSE_LEFT_BUTTON", isDown);
      RunFrames(2);
    }
  }

  Avatar* m_Avatar = nullptr;
};

TEST_F(SelectionManagerTest, OffersWhatIsNearAndInTheMiddleOfTheView)
{
  // From the origin, aside is 217 away and ahead 194, both within 250. Seen from the camera, ahead
  // is about 3 degrees off the middle and aside about 16, so ahead wins. The third is exactly in
  // the middle but 612 away.
  auto* aside = Spawn<VaelTrigger>({150, 100, 120});
  auto* ahead = Spawn<VaelTrigger>({150, 20, 120});
  Spawn<VaelTrigger>({600, 0, 120});
  EXPECT_EQ(GetChoice(), ahead);
  EXPECT_TRUE(ahead->FindComponent<SelectionComponent>());
  EXPECT_EQ(GetTextsOnScreen(), "\uE207\nUse\n");

  ahead->VaelTriggerEnabled = false;
  EXPECT_EQ(GetChoice(), aside);
  EXPECT_FALSE(ahead->FindComponent<SelectionComponent>());
  aside->VaelTriggerEnabled = false;
  // No other object takes over here, so the prompt gets time to fade before the choice is read.
  // The change from ahead to aside needed no such wait.
  RunSeconds(0.3f);
  EXPECT_EQ(GetChoice(), nullptr) << "it has faded out";
}

TEST_F(SelectionManagerTest, OneKeyOpensDoorsAndThrowsSwitches)
{
  auto* door = Spawn<VaelDoor>({150, 0, 100}, "OpenTime=0.1");
  // Far out of reach, so only the link from the button below can set this door in motion.
  auto* alarm = Spawn<VaelDoor>({9000, 0, 0}, "OpenTime=0.1");
  EXPECT_EQ(GetChoice(), door);
  EXPECT_TRUE(GetSelection().PerformAction(kKillPressActions));
  EXPECT_FALSE(GetSelection().PerformAction(UsableActionType::Kill));
  // Opens the door by a direct call and asks again while it is on its way. The 0.2 seconds after
  // that cover its opening time of 0.1.
  door->Open(false, nullptr);
  RunFrames(3);
  EXPECT_FALSE(GetSelection().PerformAction(kKillPressActions)) << "it would close again";
  RunSeconds(0.2f);
  EXPECT_TRUE(door->IsOpen);

  // The button hangs in the same place as the open door, only 20 higher, so the choice between
  // them rests on what is still to be done, not on where they are.
  auto* button = Spawn<VaelTrigger>({150, 0, 120});
  button->GetTriggerSource()->LinkTo(alarm->FindComponent<VisTriggerTargetComponent_cl>());
  EXPECT_EQ(GetChoice(), button) << "an open door needs no opening";
  EXPECT_TRUE(GetSelection().PerformAction(kKillPressActions));
  EXPECT_EQ(alarm->GetState(), DoorState::Opening);
}

TEST_F(SelectionManagerTest, BesideABodyAPressUsesNothingWithoutAPrompt)
{
  auto* thing = Spawn<VaelTrigger>({150, -60, 120});
  auto* guard = Spawn<Enemy>({100, 0, 150});
  guard->Kill(false, hkvVec3::Unset(), nullptr);
  RunSeconds(1.0f);
  // The body is chosen although it offers no action. The trigger is near enough to be used, but
  // the press must not pass on to it, as the player sees no prompt for it.
  EXPECT_EQ(GetSelection().GetHighlightedObject(), guard);
  EXPECT_FALSE(GetSelection().PerformAction(kKillPressActions));
  // Now the trigger lies exactly on the camera's axis at height 150, while the body is 20 below
  // it, about 4 degrees off. So the choice changes sides and the press works.
  thing->SetPosition({200, 0, 150});
  guard->SetPosition({100, 0, 130});
  EXPECT_EQ(GetChoice(), thing);
  EXPECT_TRUE(GetSelection().PerformAction(kKillPressActions));
}

// There is no floor in this scene, so there is no place to leap to.
TEST_F(SelectionManagerTest, AClickUsesWhatIsOfferedWhileALeapFindsNoPlace)
{
  auto* door = Spawn<VaelDoor>({150, 0, 100}, "OpenTime=0.1");
  EXPECT_EQ(GetChoice(), door);
  // The button stays down during the click, so the click comes while a leap is being aimed.
  Press("CT_MOUSE_RIGHT_BUTTON", true);
  RunFrames(2);
  Click();
  Press("CT_MOUSE_RIGHT_BUTTON", false);
  // Opening and open both count, since the door may have finished within the frames of the click.
  EXPECT_NE(door->GetState(), DoorState::Closed);
}

// The times of the control are told in long frames, as on a busy machine.
TEST_F(SelectionManagerTest, ATapStrikesAndHalfASecondDrinks)
{
  using Frames = std::vector<std::vector<bool>>;  // whether the control goes down or up, once or more in each frame
  LoadObjects("<Object class='Cutscene' id='1' key='takedown'/>");
  auto* takedown = Find<Cutscene>("takedown");
  auto* victim = new InteractionOverwrite;
  victim->m_Cutscene = "takedown";
  // Both deeds are allowed, so only the length of the press decides between them. The overwrite
  // switches itself off once used, which is why each case enables it again.
  victim->AutoDisableOnUse = victim->Kill = victim->Drain = true;
  victim->Trigger = false;
  Spawn<VaelBaseEntity>({150, 0, 120})->AddComponent(victim);
  // With this step, one empty frame between press and release adds 0.3 seconds and is still a tap,
  // while two add 0.6 and pass the half second.
  Vision::GetTimer()->SetFixedStep(0.3f);
  // A press and release within one frame must still strike. If the control goes down, up and down
  // again in one frame, the last press counts, and holding it drinks without a strike before. The
  // last two cases repeat tap and hold while a leap is aimed.
  const struct
  {
    Frames frames;
    bool aimsLeap;
    const char* deed;
  } cases[] = {{{{true, false}, {}}, false, "Kill"},        {{{true}, {}, {false}}, false, "Kill"},
               {{{true}, {}, {}, {false}}, false, "Drain"}, {{{true, false, true}, {}, {}, {false}}, false, "Drain"},
               {{{true}, {false}}, true, "Kill"},           {{{true}, {}, {}, {false}}, true, "Drain"}};
  for (const auto& [frames, aimsLeap, deed] : cases)
  {
    victim->Enabled = true;
    // A flag left from the case before would pass for a deed of this one.
    takedown->ClearAllFlags();
    Press("CT_MOUSE_RIGHT_BUTTON", aimsLeap);
    RunFrames(4);
    for (const std::vector<bool>& frame : frames)
    {
      for (const bool isDown : frame)
        Press("CT_MOUSE_LEFT_BUTTON", isDown);
      RunFrames();
    }
    // Looks at both flags, so a case also fails if the other deed happens in addition.
    for (const char* each : {"Kill", "Drain"})
      EXPECT_EQ(takedown->IsFlagSet(each), VString(deed) == each) << each << testing::PrintToString(frames) << aimsLeap;
  }
  Press("CT_MOUSE_RIGHT_BUTTON", false);
}

TEST_F(SelectionManagerTest, AGiftMeetsWhoeverHasThePromptAlsoWhileTwoChangePlaces)
{
  // Ends with the closing tag of the object, so it completes each of the two opening tags below.
  constexpr const char* kPerson =
      "<Component class='InteractionOverwrite'><P n='Cutscene' v='confused'/><P n='Confuse' v='TRUE'/>"
      "<P n='Trigger' v='FALSE'/></Component></Object>";
  LoadObjects(VString("<Object class='Cutscene' id='1' key='confused'/>") +
              "<Object class='VaelBaseEntity' id='2' key='bill' pos='150/0/120'>" + kPerson +
              "<Object class='VaelBaseEntity' id='3' key='ann' pos='150/60/120'>" + kPerson);
  auto *bill = Find<VaelBaseEntity>("bill"), *ann = Find<VaelBaseEntity>("ann");
  RunFrames(4);
  for (int frame = 0; frame < 12; ++frame)
  {
    // They change places in frames 0, 4 and 8, and the frames between let the prompt settle on the
    // other one.
    if (frame % 4 == 0)
    {
      const hkvVec3 place = bill->GetPosition();
      bill->SetPosition(ann->GetPosition());
      ann->SetPosition(place);
    }
    // Read before the act and with no frame between. Right after a change of places the prompt
    // still names the one chosen earlier, and the gift must go to that one, not to whoever now
    // stands in the middle.
    const VisTypedEngineObject_cl* named = GetSelection().GetHighlightedObject();
    ASSERT_TRUE(named);
    GetSelection().PerformAction(kSkillActions);
    EXPECT_EQ(ResolveObjectReference(Find<Cutscene>("confused")->GetParam(1).AsChar()), named);
    RunFrames();
  }
}

// Others stand in the same line: one behind him, one between the camera and the avatar, and one at arm's length. The
// box is a hollow mesh, in which the avatar would have room.
TEST_F(SelectionManagerTest, ALeapAimedAtAnEnemyBeforeTheSkyLeadsToHimButNotIntoWhatStandsBesideHim)
{
  PhysicsScenery scenery;
  scenery.AddFloor();
  const hkvVec3 guard = Spawn<Enemy>({600, -20, 0})->GetPosition();
  for (const float x : {-100.0f, 100.0f, 800.0f})
    Spawn<Enemy>({x, -20, 0});
  Press("CT_MOUSE_RIGHT_BUTTON", true);
  // The box is added in the second round and stays, so the round without it has to come first.
  for (const bool standsBesideBox : {false, true})
  {
    if (standsBesideBox)
      scenery.AddSolidBox({500, 30, 0}, {700, 150, 300});
    RunFrames(4);
    const CoverCandidate* mark = GetSelection().GetTeleportTarget();
    ASSERT_TRUE(mark);
    EXPECT_LT(mark->target.GetDistanceTo(guard), 120.0f);
    // The box fills the side from y = 30 to 150. Without it the mark lies on that side of the
    // guard, and with it the mark must move out of there, yet stay within 120 of him.
    EXPECT_EQ(mark->target.y > 30, !standsBesideBox);
  }
  Press("CT_MOUSE_RIGHT_BUTTON", false);
}

// The camera is two metres behind the avatar. A leap reaches nine metres.
TEST_F(SelectionManagerTest, ALeapsMarkFollowsTheViewAndStaysWhileItIsInThePicture)
{
  PhysicsScenery scenery;
  scenery.AddFloor();
  scenery.AddSolidBox({500, -300, 0}, {520, 0, 300});
  m_Avatar->GetSkillManager().m_ShadowLeapDistance = 900.0f;
  Press("CT_MOUSE_RIGHT_BUTTON", true);
  // Turns only the camera, towards a point in the world, and returns the mark after the given
  // frames, or null if there is none.
  const auto lookAt = [this](const hkvVec3& point, int frames = 4) {
    VisContextCamera_cl& camera = *VisRenderContext_cl::GetMainContext()->GetCamera();
    camera.SetDirection(point - camera.GetPosition());
    RunFrames(frames);
    return GetSelection().GetTeleportTarget();
  };
  const CoverCandidate* mark = lookAt({300, 200, 0});
  ASSERT_TRUE(mark) << "floor";
  EXPECT_EQ(mark->kind, CoverKind::Position);
  EXPECT_LT(mark->target.GetDistanceTo({300, 200, 0}), 5.0f);

  // Twenty small turns with a single frame each, so a mark that jumps to the wall for just one
  // frame is caught.
  for (float x = 300; x < 340; x += 2)
  {
    mark = lookAt({x, -150, 0}, 1);
    ASSERT_TRUE(mark);
    EXPECT_EQ(mark->kind, CoverKind::Position) << "floor before a wall, while the view turns: " << x;
  }

  mark = lookAt({500, -150, 100});
  ASSERT_TRUE(mark) << "wall";
  EXPECT_EQ(mark->kind, CoverKind::Cover);
  // Height is left out of the comparison. The place is 31 before the wall's face at x = 500, on
  // the camera's side.
  EXPECT_LT(Flatten(mark->target - hkvVec3(469, -150, 0)).GetLength(), 5.0f);

  lookAt({600, 200, 0});
  scenery.AddSolidBox({420, 100, 0}, {480, 200, 40});  // on the way, but he leaps across
  // He stands on the line to the far point, but 1202 from the avatar, beyond the reach of 900, so
  // he must not draw the mark to himself.
  Spawn<Enemy>({1140, 380, 0});
  // As high as the camera, so the view is level and never meets the floor. The mark has to come
  // from the reach of the leap instead.
  const hkvVec3 farPoint(1500, 500, 150);
  mark = lookAt(farPoint);
  ASSERT_TRUE(mark) << "beyond reach";
  EXPECT_GT(mark->target.GetLength(), 700.0f) << "as far as he can";
  EXPECT_LT(Flatten(mark->target).GetAngleBetween(Flatten(farPoint)), 3.0f);
  EXPECT_FALSE(lookAt({1500, 500, 3000})) << "the last mark is below the picture";
  const hkvVec3 eye = VisRenderContext_cl::GetMainContext()->GetCamera()->GetPosition();
  // The point of the line of sight at x = 80: (80 + 200) / (1500 + 200) is about 0.165 of the way,
  // which gives y = 82 and z = 150. The post around it covers the middle of the view.
  const hkvVec3 post = eye + (farPoint - eye) * ((80.0f - eye.x) / (farPoint.x - eye.x));
  scenery.AddSolidBox(post - hkvVec3(5, 5, 100), post + hkvVec3(5, 5, 100));
  mark = lookAt(farPoint);
  ASSERT_TRUE(mark) << "past a post at arm's length";
  EXPECT_GT(mark->target.GetLength(), 500.0f);
  Press("CT_MOUSE_RIGHT_BUTTON", false);
}

// After a leap to free ground he still stands upright.
TEST_F(SelectionManagerTest, ALeapSuitsItsMarkAlsoInTheFrameInWhichThatHasChanged)
{
  PhysicsScenery scenery;
  scenery.AddFloor();
  scenery.AddSolidBox({500, -300, 0}, {520, 0, 300});
  m_Avatar->GetSkillManager().m_ShadowLeapDistance = 900.0f;
  Press("CT_MOUSE_RIGHT_BUTTON", true);
  VisContextCamera_cl& camera = *VisRenderContext_cl::GetMainContext()->GetCamera();
  camera.SetDirection(hkvVec3(500, -150, 100) - camera.GetPosition());
  RunFrames(4);
  ASSERT_TRUE(GetSelection().GetTeleportTarget());
  ASSERT_EQ(GetSelection().GetTeleportTarget()->kind, CoverKind::Cover);
  camera.SetDirection(hkvVec3(300, 200, 0) - camera.GetPosition());
  // Goes on frame by frame and stops in the very frame in which the mark is no longer cover, so
  // the leap below falls into that frame.
  while (GetSelection().GetTeleportTarget()->kind == CoverKind::Cover)
    RunFrames(1);
  // Asks for both kinds of leap at once, so the mark alone decides which one is done. If the old
  // mark still counted, he would end up in cover.
  EXPECT_TRUE(GetSelection().PerformAction(UsableActionType::CoverTeleport | UsableActionType::GroundTeleport));
  EXPECT_TRUE(m_Avatar->IsTeleporting());
  EXPECT_FALSE(m_Avatar->IsTakingCover());
  Press("CT_MOUSE_RIGHT_BUTTON", false);
}

TEST_F(SelectionManagerTest, AnOverwriteDecidesAloneAboutItsOwner)
{
  auto* statue = Spawn<VaelBaseEntity>({400, 0, 120});
  auto* overwrite = new InteractionOverwrite;
  overwrite->OverwriteIcon = "talk";
  statue->AddComponent(overwrite);
  EXPECT_EQ(GetChoice(), nullptr) << "it is too far";
  // The entity is about 418 from the origin. The general range of 250 leaves it out, and its own
  // distance of 500 takes it in.
  overwrite->OverwriteDistance = 500.0f;
  EXPECT_EQ(GetChoice(), statue);
  EXPECT_EQ(GetTextsOnScreen(), "\uE207\nTalk\n");
  overwrite->Enabled = false;
  RunSeconds(0.3f);
  EXPECT_EQ(GetChoice(), nullptr);
}

// The object's zone may be unloaded, or a script may remove the object, at any time.
TEST_F(SelectionManagerTest, ForgetsAnObjectThatVanishesWhileItIsChosen)
{
  VisBaseEntity_cl* button = Spawn<VaelTrigger>({150, 0, 120});
  EXPECT_EQ(GetChoice(), button);
  // No frame runs before the action, so the selection itself must notice that the chosen object is
  // gone.
  button->DisposeObject();
  EXPECT_FALSE(GetSelection().PerformAction(kKillPressActions));
  RunSeconds(0.5f);
  EXPECT_EQ(GetChoice(), nullptr);
  EXPECT_EQ(GetTextsOnScreen(), "");
}

TEST_F(SelectionManagerTest, ShowsNothingWhileAScriptTakesTheScreenOrThePlayerCannotAct)
{
  // The button stays in its place and enabled throughout, so each null comes from the block or the
  // lost control alone, and each must be lifted for the choice to return.
  auto* button = Spawn<VaelTrigger>({150, 0, 120});
  GetGame().PushBlock(BlockKind::AvatarMood);
  EXPECT_EQ(GetChoice(), nullptr);
  GetGame().PopBlock(BlockKind::AvatarMood);
  EXPECT_EQ(GetChoice(), button);
  m_Avatar->SetControlEnabled(false);
  EXPECT_EQ(GetChoice(), nullptr);
  m_Avatar->SetControlEnabled(true);
  EXPECT_EQ(GetChoice(), button);
}

TEST(UsableActions, AreListedByName)
{
  // Bits 0 and 2 are set, which gives two names, each followed by a space. Zero gives a word
  // without one.
  EXPECT_EQ(FormatUsableActionTypes(0x5), "Kill Drain ");
  EXPECT_EQ(FormatUsableActionTypes(0), "None");
}
}
