#include "Engine/Media/Input/Input.h"
#include "Engine/Scene/Trigger.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Effects/Components/SelectionComponent.h"
#include "Game/Entities/Components/InteractionOverwrite.h"
#include "Game/Entities/VaelDoor.h"
#include "Game/Entities/VaelTrigger.h"
#include "Game/GUI/Hud/GUIIngame.h"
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
  SelectionManagerTest()
  {
    VisRenderContext_cl::GetMainContext()->SetViewport(0, 0, 1600, 900);
    VisRenderContext_cl::GetMainContext()->GetCamera()->SetPosition({-200, 0, 150});
    m_Avatar = Spawn<Avatar>();
    GetGame().m_Avatar = m_Avatar;
    m_Avatar->GetSkillManager().m_NearRange = 250.0f;
    GetGameModeManager()->SwitchMode(kGameMode_Play);
  }
  ~SelectionManagerTest() override { GetGame().m_Avatar = nullptr; }

  SelectionManager& GetSelection() { return GetGame().GetSelectionManager(); }
  const VisTypedEngineObject_cl* GetChoice()
  {
    RunFrames(4);
    return GetSelection().GetHighlightedObject();
  }
  static void Press(const char* control, bool isDown)
  {
    VInput::InjectControl(GetControlCode(control), isDown ? 1.0f : 0.0f);
  }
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
  RunSeconds(0.3f);
  EXPECT_EQ(GetChoice(), nullptr) << "it has faded out";

  Spawn<VaelTrigger>({-150, 0, 0});
  EXPECT_EQ(GetChoice(), nullptr) << "it is below the picture";
}

TEST_F(SelectionManagerTest, OneKeyOpensDoorsAndThrowsSwitches)
{
  auto* door = Spawn<VaelDoor>({150, 0, 100}, "OpenTime=0.1");
  auto* alarm = Spawn<VaelDoor>({9000, 0, 0}, "OpenTime=0.1");
  EXPECT_EQ(GetChoice(), door);
  EXPECT_TRUE(GetSelection().PerformAction(kKillPressActions));
  EXPECT_FALSE(GetSelection().PerformAction(UsableActionType::Kill));
  door->Open(false, nullptr);
  RunSeconds(0.2f);
  EXPECT_TRUE(door->IsOpen);

  auto* button = Spawn<VaelTrigger>({150, 0, 120});
  button->GetTriggerSource()->LinkTo(alarm->FindComponent<VisTriggerTargetComponent_cl>());
  EXPECT_EQ(GetChoice(), button) << "an open door needs no opening";
  EXPECT_TRUE(GetSelection().PerformAction(kKillPressActions));
  EXPECT_EQ(alarm->GetState(), DoorState::Opening);
}

// The guard is a little out of reach.
TEST_F(SelectionManagerTest, WhoHasTurnedToAGuardUsesNothingBehindHisBack)
{
  GetGameGlobals()->SetFlag("skill_instant_kill");
  m_Avatar->GetSkillManager().UpdateValues();
  auto* button = Spawn<VaelTrigger>({-60, 50, 120});
  auto* guard = Spawn<Enemy>({350, 0, 0});
  EXPECT_EQ(GetChoice(), nullptr);
  guard->SetPosition({0, 350, 0});
  EXPECT_EQ(GetChoice(), button);
  guard->SetPosition({350, 0, 0});
  RunSeconds(0.3f);
  EXPECT_EQ(GetChoice(), nullptr);
  button->SetPosition({-60, 0, 150});
  EXPECT_EQ(GetChoice(), button) << "the player looks at it";
}

// A press that is meant as a blow must not use a thing whose prompt has just come up.
TEST_F(SelectionManagerTest, NearAGuardAPressUsesOnlyWhatThePlayerHasRead)
{
  GetGameGlobals()->SetFlag("skill_instant_kill");
  m_Avatar->GetSkillManager().UpdateValues();
  auto* guard = Spawn<Enemy>();
  constexpr hkvVec3 kNear(350, 130, 0), kOutOfPicture(0, 350, 0), kBesideCrosshair(150, 50, 120),
      kUnderCrosshair(150, 0, 150);
  const struct
  {
    bool isScene;
    hkvVec3 thing;
    hkvVec3 guard;
    float secondsRead;
    bool isUsed;
  } kPresses[] = {
      {false, kBesideCrosshair, kOutOfPicture, 0.1f, true}, {false, kBesideCrosshair, kNear, 0.1f, false},
      {false, kBesideCrosshair, kNear, 0.5f, true},         {false, kUnderCrosshair, kNear, 0.1f, true},
      {true, kBesideCrosshair, kOutOfPicture, 0.1f, true},  {true, kUnderCrosshair, kNear, 0.1f, false},
      {true, kUnderCrosshair, kNear, 0.5f, true},
  };
  for (const auto& press : kPresses)
  {
    auto* thing = Spawn<VaelTrigger>(press.thing);
    if (press.isScene)
      thing->AddComponent(new InteractionOverwrite);
    guard->SetPosition(press.guard);
    RunSeconds(press.secondsRead);
    EXPECT_EQ(GetSelection().GetHighlightedObject(), thing);
    GetSelection().BeginPress();
    EXPECT_EQ(GetSelection().IsOffered(kKillPressActions), press.isUsed) << "press " << &press - kPresses;
    thing->DisposeObject();
    RunSeconds(0.5f);
  }
}

TEST_F(SelectionManagerTest, BesideABodyAPressUsesNothingWithoutAPrompt)
{
  auto* thing = Spawn<VaelTrigger>({150, -60, 120});
  auto* guard = Spawn<Enemy>({100, 0, 150});
  guard->Kill(false, hkvVec3::Unset(), nullptr);
  RunSeconds(1.0f);
  EXPECT_EQ(GetSelection().GetHighlightedObject(), guard);
  EXPECT_FALSE(GetSelection().IsOffered(kKillPressActions));
  thing->SetPosition({200, 0, 140});  // both are under the crosshair now
  EXPECT_EQ(GetChoice(), thing);
  EXPECT_TRUE(GetSelection().IsOffered(kKillPressActions));
}

TEST_F(SelectionManagerTest, APressForAnEnemyWhoHasJustVanishedUsesNoThing)
{
  GetGameGlobals()->SetFlag("skill_instant_kill");
  m_Avatar->GetSkillManager().UpdateValues();
  auto* boss = Spawn<Enemy>({350, 130, 0});
  auto* button = Spawn<VaelTrigger>({150, 50, 120});
  boss->m_IsBeaming = true;
  RunFrames(4);
  boss->m_IsBeaming = false;
  boss->SetPosition({3000, 0, 0});
  RunSeconds(0.1f);
  GetSelection().BeginPress();
  EXPECT_FALSE(GetSelection().IsOffered(kKillPressActions));
  RunSeconds(1.5f);
  GetSelection().BeginPress();
  EXPECT_EQ(GetChoice(), button);
  EXPECT_TRUE(GetSelection().IsOffered(kKillPressActions));
}

TEST_F(SelectionManagerTest, APromptAnswersAsLongAsItIsVisible)
{
  auto* door = Spawn<VaelDoor>({150, 0, 100}, "OpenTime=0.5");
  EXPECT_EQ(GetChoice(), door);
  door->SetPosition({400, 0, 100});
  RunFrames(2);
  EXPECT_EQ(GetSelection().GetHighlightedObject(), door) << "the prompt fades out";
  Click();
  door->SetPosition({150, 0, 100});
  RunSeconds(0.1f);
  EXPECT_EQ(door->GetState(), DoorState::Opening);
  EXPECT_FALSE(GetSelection().PerformAction(kKillPressActions)) << "it would close again";
}

TEST_F(SelectionManagerTest, APromptAnswersAlthoughTheViewHasJustTurnedAway)
{
  GetGameGlobals()->SetFlag("skill_instant_kill");
  m_Avatar->GetSkillManager().UpdateValues();
  auto* button = Spawn<VaelTrigger>({150, 0, 120});
  auto* guard = Spawn<Enemy>();
  VisContextCamera_cl& camera = *VisRenderContext_cl::GetMainContext()->GetCamera();
  const struct
  {
    float secondsAway;
    hkvVec3 guard;
    bool isUsed;
  } kPresses[] = {{0.3f, {0, 5000, 0}, true}, {0.8f, {0, 5000, 0}, false}, {0.3f, {0, 350, 0}, false}};
  for (const auto& press : kPresses)
  {
    camera.SetOrientation({0, 0, 0});
    guard->SetPosition(press.guard);
    EXPECT_EQ(GetChoice(), button);
    camera.SetOrientation({90, 0, 0});
    RunSeconds(press.secondsAway);
    EXPECT_EQ(GetSelection().GetHighlightedObject(), nullptr);
    EXPECT_EQ(GetSelection().PerformAction(kKillPressActions), press.isUsed) << "press " << &press - kPresses;
  }
}

TEST_F(SelectionManagerTest, APressIsForThePromptThatThePlayerHasSeen)
{
  enum class Opens
  {
    First,
    Second,
    None
  };
  const struct
  {
    float secondsFirst, secondsSecond;
    bool isFirstUsable, isFirstGoal;
    Opens opens;
  } kCases[] = {{0.5f, 0.1f, true, false, Opens::First},
                {0.5f, 0.1f, false, false, Opens::None},
                {0.5f, 0.5f, true, false, Opens::Second},
                {0.1f, 0.1f, true, false, Opens::Second},
                {0.5f, 0.1f, true, true, Opens::Second}};
  for (const auto& test : kCases)
  {
    auto* first = Spawn<VaelDoor>({150, 50, 100}, "OpenTime=0.5");
    if (test.isFirstGoal)
      GetGame().UpdateMissionGoalPosition("door", "", first->GetPosition());
    RunSeconds(test.secondsFirst);
    EXPECT_EQ(GetSelection().GetHighlightedObject(), first);
    auto* second = Spawn<VaelDoor>({150, 0, 100}, "OpenTime=0.5");
    first->PlayerCanOpen = test.isFirstUsable;
    RunSeconds(test.secondsSecond);
    EXPECT_EQ(GetSelection().GetHighlightedObject(), second);
    GetSelection().BeginPress();
    GetSelection().PerformAction(kKillPressActions);
    EXPECT_EQ(first->GetState() == DoorState::Opening, test.opens == Opens::First) << &test - kCases;
    EXPECT_EQ(second->GetState() == DoorState::Opening, test.opens == Opens::Second) << &test - kCases;
    first->DisposeObject();
    second->DisposeObject();
    RunSeconds(1.0f);
  }
}

TEST_F(SelectionManagerTest, ABlowStillReachesSomebodyWhoHasJustWalkedAway)
{
  GetGameGlobals()->SetFlag("skill_instant_kill");
  m_Avatar->GetSkillManager().UpdateValues();
  GetInstantKillManager().m_pAvatar = m_Avatar;
  auto* guard = Spawn<Enemy>();
  const struct
  {
    float secondsAway;
    float distance;
    bool isOffered;
  } kWalks[] = {{0.3f, 380.0f, true}, {0.8f, 380.0f, false}, {0.3f, 500.0f, false}};
  for (const auto& walk : kWalks)
  {
    guard->SetPosition({200, 0, 0});
    RunSeconds(0.3f);
    EXPECT_EQ(GetSelection().GetHighlightedObject(), guard);
    guard->SetPosition({walk.distance, 0, 0});
    RunSeconds(walk.secondsAway);
    EXPECT_EQ(GetSelection().IsOffered(UsableActionType::Kill), walk.isOffered) << "walk " << &walk - kWalks;
  }
  GetInstantKillManager().Reset();
}

TEST_F(SelectionManagerTest, WhoHasTurnedToAnotherEnemyNoLongerMeansTheLastOne)
{
  GetGameGlobals()->SetFlag("skill_instant_kill");
  m_Avatar->GetSkillManager().UpdateValues();
  GetInstantKillManager().m_pAvatar = m_Avatar;
  auto* guard = Spawn<Enemy>({200, 0, 0});
  auto* other = Spawn<Enemy>();
  VisContextCamera_cl& camera = *VisRenderContext_cl::GetMainContext()->GetCamera();
  for (const float distance : {5000.0f, 800.0f})
  {
    camera.SetOrientation({0, 0, 0});
    other->SetPosition({-200, distance, 150});
    RunSeconds(0.5f);
    EXPECT_EQ(GetSelection().GetOfferedObject(), guard);
    camera.SetOrientation({90, 0, 0});
    RunSeconds(0.2f);
    const bool isMeant = distance > 1200.0f;
    EXPECT_EQ(GetSelection().IsOffered(UsableActionType::Kill), isMeant) << distance;
    EXPECT_EQ(GetSelection().GetOfferedObject() == guard, isMeant) << distance;
  }
  GetInstantKillManager().Reset();
}

// Somebody a few steps away has no prompt yet, but a click takes the avatar to him.
TEST_F(SelectionManagerTest, ACalmGuardComesBeforeTheThingBesideHim)
{
  GetGameGlobals()->SetFlag("skill_instant_kill");
  m_Avatar->GetSkillManager().UpdateValues();
  GetInstantKillManager().m_pAvatar = m_Avatar;
  auto* guard = Spawn<Enemy>();
  auto* thing = Spawn<VaelTrigger>();
  constexpr hkvVec3 kBesideCrosshair(150, -30, 120), kUnderCrosshair(150, 0, 150);
  const struct
  {
    hkvVec3 guard, thing;
    const VisTypedEngineObject_cl* choice;
  } kPlaces[] = {{{170, 80, 0}, kBesideCrosshair, guard}, {{170, 80, 0}, kUnderCrosshair, thing},
                 {{30, 180, 0}, kBesideCrosshair, thing}, {{380, 0, 150}, kBesideCrosshair, nullptr},
                 {{380, 0, 150}, kUnderCrosshair, thing}, {{900, 0, 150}, kBesideCrosshair, thing}};
  for (const bool isGoal : {false, true})
  {
    for (const auto& places : kPlaces)
    {
      guard->SetPosition(places.guard);
      thing->SetPosition(places.thing);
      if (isGoal)
        GetGame().UpdateMissionGoalPosition("thing", "", places.thing);
      RunSeconds(0.8f);
      EXPECT_EQ(GetSelection().GetHighlightedObject(), places.choice) << "place " << &places - kPlaces;
    }
  }
  guard->SetPosition({30, 180, 0});
  thing->SetPosition(kBesideCrosshair);
  guard->SetConfused(10.0f, false);
  RunSeconds(0.8f);
  EXPECT_EQ(GetSelection().GetHighlightedObject(), guard);
  GetInstantKillManager().Reset();
}

TEST_F(SelectionManagerTest, AGiftGoesOnlyToSomebodyInSightAtWhomThePlayerLooks)
{
  SkillManager& skills = m_Avatar->GetSkillManager();
  GetGameGlobals()->SetFlag("skill_confuse");
  skills.UpdateValues();
  m_Avatar->m_Blood.BloodPoints = m_Avatar->m_Blood.BloodPointsMax = 3;
  skills.m_FarRange = 1500.0f;
  skills.GetSkill("confuse")->m_bFarSkill = true;
  skills.GetSkill("confuse")->m_iSlot = 1;
  bool hasChanged = false;
  ASSERT_TRUE(skills.SelectSkillBySlot(1, hasChanged));
  Spawn<Enemy>({500, 200, 0});
  RunSeconds(0.2f);
  EXPECT_TRUE(GetSelection().IsOffered(UsableActionType::Confuse));
  auto* other = Spawn<Enemy>({2000, 0, 0});
  RunSeconds(0.2f);
  EXPECT_FALSE(GetSelection().IsOffered(UsableActionType::Confuse));
  other->DisposeObject();
  RunSeconds(0.2f);
  EXPECT_TRUE(GetSelection().IsOffered(UsableActionType::Confuse));

  PhysicsScenery scenery;
  scenery.AddSolidBox({400, 100, 0}, {420, 250, 300});
  RunSeconds(1.0f);
  EXPECT_FALSE(GetSelection().IsOffered(UsableActionType::Confuse)) << "a pillar hides him";
}

TEST_F(SelectionManagerTest, APressCountsWhenAShortMoveOfTheAvatarHasEnded)
{
  const struct
  {
    float secondsLeft;  // of the move, after the press
    bool isScene;
    bool opensDoor;
  } kMoves[] = {{0.3f, false, true}, {0.8f, false, false}, {0.3f, true, false}};
  for (const auto& [secondsLeft, isScene, opensDoor] : kMoves)
  {
    auto* door = Spawn<VaelDoor>({150, 0, 100}, "OpenTime=0.1");
    EXPECT_EQ(GetChoice(), door);
    std::vector<GameBlock> blocks;
    blocks.emplace_back(BlockKind::Input);
    if (isScene)
      blocks.emplace_back(BlockKind::Borders);
    Click();
    RunSeconds(secondsLeft);
    EXPECT_EQ(door->GetState(), DoorState::Closed);
    blocks.clear();
    RunFrames(3);
    EXPECT_EQ(door->GetState() != DoorState::Closed, opensDoor) << secondsLeft << " s before the end";
    door->DisposeObject();
  }
}

TEST_F(SelectionManagerTest, AClickRightAfterNightSightCounts)
{
  GetGameGlobals()->SetFlag("skill_vampiric_vision");
  m_Avatar->GetSkillManager().UpdateValues();
  auto* door = Spawn<VaelDoor>({150, 0, 100}, "OpenTime=0.1");
  EXPECT_EQ(GetChoice(), door);
  Press("CT_KB_F", true);
  RunSeconds(0.5f);
  EXPECT_TRUE(m_Avatar->GetSkillManager().IsSkillActive("vampiric_vision"));
  Press("CT_KB_F", false);
  Click();
  RunSeconds(0.3f);
  EXPECT_NE(door->GetState(), DoorState::Closed);
}

// There is no floor in this scene, so there is no place to leap to.
TEST_F(SelectionManagerTest, ARefusedLeapUsesNothingElse)
{
  auto* door = Spawn<VaelDoor>({150, 0, 100}, "OpenTime=0.1");
  GetGUIIngame()->SetVisible(true);
  for (const float secondsToAim : {0.0f, 0.5f})
  {
    EXPECT_EQ(GetChoice(), door);
    Press("CT_MOUSE_RIGHT_BUTTON", true);
    RunSeconds(secondsToAim);
    Click();
    Press("CT_MOUSE_RIGHT_BUTTON", false);
    RunSeconds(0.3f);
    EXPECT_EQ(door->GetState(), DoorState::Closed);
    EXPECT_THAT(GetTextsOnScreen().AsChar(), testing::HasSubstr("There is no room to leap there"));
    RunSeconds(3.0f);  // longer than a notice
  }
  Click();
  EXPECT_NE(door->GetState(), DoorState::Closed);
}

TEST_F(SelectionManagerTest, AnOverwriteDecidesAloneAboutItsOwner)
{
  auto* statue = Spawn<VaelBaseEntity>({400, 0, 120});
  auto* overwrite = new InteractionOverwrite;
  overwrite->OverwriteIcon = "talk";
  statue->AddComponent(overwrite);
  EXPECT_EQ(GetChoice(), nullptr) << "it is too far";
  overwrite->OverwriteDistance = 500.0f;
  EXPECT_EQ(GetChoice(), statue);
  EXPECT_EQ(GetTextsOnScreen(), "\uE207\nTalk\n");
  overwrite->Enabled = false;
  RunSeconds(0.3f);
  EXPECT_EQ(GetChoice(), nullptr);
}

TEST_F(SelectionManagerTest, ADisabledOverwriteStillNamesTheUseOfADoor)
{
  auto* door = Spawn<VaelDoor>({150, 0, 120});
  auto* overwrite = new InteractionOverwrite;
  overwrite->Enabled = false;
  overwrite->OverwriteIcon = "open";
  door->AddComponent(overwrite);
  EXPECT_EQ(GetChoice(), door);
  EXPECT_EQ(GetTextsOnScreen(), "\uE207\nOpen\n");
  Click();
  RunSeconds(0.3f);
  EXPECT_NE(door->GetState(), DoorState::Closed);
}

// The object's zone may be unloaded, or a script may remove the object, at any time.
TEST_F(SelectionManagerTest, ForgetsAnObjectThatVanishesWhileItIsChosen)
{
  VisBaseEntity_cl* button = Spawn<VaelTrigger>({150, 0, 120});
  EXPECT_EQ(GetChoice(), button);
  button->DisposeObject();
  EXPECT_FALSE(GetSelection().PerformAction(kKillPressActions));
  RunSeconds(0.5f);
  EXPECT_EQ(GetChoice(), nullptr);
  EXPECT_EQ(GetTextsOnScreen(), "");
}

TEST_F(SelectionManagerTest, ThePromptOnAnEnemyEndsWhenHeBeginsToVanish)
{
  auto* boss = Spawn<Enemy>({200, 0, 0});
  boss->AddComponent(new InteractionOverwrite);
  RunFrames(4);
  EXPECT_EQ(GetChoice(), boss);
  boss->m_IsBeaming = true;
  RunFrames();
  EXPECT_EQ(GetSelection().GetHighlightedObject(), nullptr);
  EXPECT_EQ(GetTextsOnScreen(), "");
}

TEST_F(SelectionManagerTest, ShowsNothingWhileAScriptTakesTheScreenOrThePlayerCannotAct)
{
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

TEST_F(SelectionManagerTest, AGoalsMarkerGivesWayToThePromptOfItsObject)
{
  m_Globals->GetSettings().SetInt("Gameplay.mission_goal", 1);
  GetGUIIngame()->SetVisible(true);
  GetGame().UpdateMissionGoalPosition("button", "", {170, 0, 130});
  RunFrames(4);
  EXPECT_THAT(GetTextsOnScreen().AsChar(), testing::HasSubstr("2 m"));
  auto* button = Spawn<VaelTrigger>({170, 0, 120});
  EXPECT_EQ(GetChoice(), button);
  EXPECT_THAT(GetTextsOnScreen().AsChar(), testing::Not(testing::HasSubstr("2 m")));
  button->VaelTriggerEnabled = false;
  RunSeconds(0.5f);
  EXPECT_THAT(GetTextsOnScreen().AsChar(), testing::HasSubstr("2 m"));
}

TEST(UsableActions, AreListedByName)
{
  EXPECT_EQ(FormatUsableActionTypes(0x5), "Kill Drain ");
  EXPECT_EQ(FormatUsableActionTypes(0), "None");
}
}
