#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/Cutscenes/TutorialActionFilter.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/World/ConditionManager.h"
#include "tests/Game/Cutscenes/CutsceneTest.h"

namespace
{
class TutorialNodesTest : public CutsceneTest
{
protected:
  TutorialActionFilter* StartLesson(const char* node)
  {
    LoadObjects(
        "<Object class='TriggerBoxEntity_cl' id='9' key='box' pos='500/0/0'>"
        "<P n='Size' v='200/200/200'/></Object>");
    m_Cutscene = StartCutscene(FormatString("<%s nodeId='1'/>", node));
    RunFrames();
    return GetGame().m_TutorialFilter;
  }
  static CoverCandidate MakeTarget(float x)
  {
    CoverCandidate target;
    target.isValid = true;
    target.target = {x, 0, 0};
    return target;
  }
  void FinishKill(bool isAborted)
  {
    InstantKillFinishedData data(&g_Callbacks.OnInstantKillFinished, isAborted, KillType_Drain);
    g_Callbacks.OnInstantKillFinished.TriggerCallbacks(&data);
    RunFrames(2);
  }

  Cutscene* m_Cutscene = nullptr;
};
}

TEST_F(TutorialNodesTest, AllowOnlyWhatTheyTeach)
{
  static constexpr struct
  {
    const char* node;
    const char* skill;  // skill that may be used
    bool mayKill, mayDrain;
    bool maySwitchIntoBox, mayLeapIntoBox;
  } kLessons[] = {
      {"TutorialDrainNode", "drain", false, true, false, false},
      {"TutorialInstantKillNode", "instant_kill", true, false, false, false},
      {"TutorialShadowLeapNode TargetTriggerBox='box'", "shadow_leap", false, false, true, true},
      {"TutorialSwitchCoverNode TargetTriggerBox='box'", "", false, false, true, false},
      {"TutorialShadowLeapNode TargetTriggerBox='nobody'", "shadow_leap", false, false, false, false},
  };
  using Teleport = TutorialActionFilter::Teleport;
  for (const auto& lesson : kLessons)
  {
    SCOPED_TRACE(lesson.node);
    TutorialActionFilter* filter = StartLesson(lesson.node);
    ASSERT_TRUE(filter);
    EXPECT_FALSE(filter->AllowsMovementInput());
    for (const char* skill : {"drain", "instant_kill", "shadow_leap", "vampiric_vision", "confuse"})
    {
      const bool isTakedown = lesson.mayKill || lesson.mayDrain;
      const bool isTaught =
          VString(skill) == lesson.skill || (isTakedown && VString("drain,instant_kill").Contains(skill));
      EXPECT_EQ(filter->IsSkillAllowed(skill), isTaught) << skill;
    }
    EXPECT_EQ(filter->AllowKill(KillType_SilentKill), lesson.mayKill);
    EXPECT_EQ(filter->AllowKill(KillType_Drain), lesson.mayDrain);
    EXPECT_EQ(filter->AllowTeleport(Teleport::Leap, MakeTarget(500)), lesson.mayLeapIntoBox);
    EXPECT_FALSE(filter->AllowTeleport(Teleport::Leap, MakeTarget(700)));
    EXPECT_EQ(filter->AllowTeleport(Teleport::Switch, MakeTarget(500)), lesson.maySwitchIntoBox);
    m_Cutscene->DisposeObject();
    RunFrames();
    EXPECT_EQ(GetGame().m_TutorialFilter, nullptr);
  }
}

TEST_F(TutorialNodesTest, ADrainThatIsBrokenOffHasToBeTriedAgain)
{
  StartLesson("TutorialDrainNode");
  FinishKill(true);
  EXPECT_TRUE(m_Cutscene->IsRunning());
  FinishKill(false);
  EXPECT_FALSE(m_Cutscene->IsRunning());
}

TEST_F(TutorialNodesTest, AMessageStaysAsLongAsItTakesToReadIt)
{
  GetGameModeManager()->SwitchMode(kGameMode_Play);
  m_Cutscene = StartCutscene("<TutorialMessageNode nodeId='1' LocaTextName='infotext_walk'/>");
  RunFrames(2);
  EXPECT_NE(GetGUIIngame()->m_TutorialMessageId, 0);
  RunSeconds(0.6f);
  EXPECT_TRUE(m_Cutscene->IsRunning());
  RunSeconds(6.0f);
  EXPECT_FALSE(m_Cutscene->IsRunning());
  EXPECT_EQ(GetGUIIngame()->m_TutorialMessageId, 0);
}

TEST_F(TutorialNodesTest, AMessageWaitsUntilItCanBeRead)
{
  GetGameModeManager()->SwitchMode(kGameMode_Play);
  GetGUIIngame()->SetVisible(false);
  m_Cutscene = StartCutscene("<TutorialMessageNode nodeId='1' Length='2' LocaTextName='infotext_walk'/>");
  RunSeconds(3.0f);
  EXPECT_FALSE(GetGUIIngame()->GetTutorialDialog()->IsVisible());
  GetGUIIngame()->SetVisible(true);
  RunSeconds(1.0f);
  EXPECT_TRUE(GetGUIIngame()->GetTutorialDialog()->IsVisible());
  RunSeconds(3.0f);
  EXPECT_FALSE(m_Cutscene->IsRunning());
}

TEST_F(TutorialNodesTest, AMessageGoesOnceThePlayerKnowsBetter)
{
  GetGameModeManager()->SwitchMode(kGameMode_Play);
  constexpr const char* kNodes =
      "<TutorialMessageNode nodeId='1' Length='9' EndFlag='found' LocaTextName='infotext_key'/>";
  m_Cutscene = StartCutscene(kNodes);
  RunSeconds(1.0f);
  EXPECT_NE(GetGUIIngame()->m_TutorialMessageId, 0);
  ConditionManager::GetSceneConditionManager()->SetFlag("found");
  RunFrames(3);
  EXPECT_FALSE(m_Cutscene->IsRunning());
  EXPECT_EQ(GetGUIIngame()->m_TutorialMessageId, 0);
}

// A hint waits for another one, and news for nothing. A text that is dropped takes the waiting ones with it.
TEST_F(TutorialNodesTest, HintsTakeTurnsUnlessThereIsNews)
{
  GetGameModeManager()->SwitchMode(kGameMode_Play);
  const auto isShown = [](const char* textId) {
    const VString shown = GetGUIIngame()->GetTutorialDialog()->Items().Require("TEXT").GetText();
    return GetGUIIngame()->m_TutorialMessageId != 0 && shown == GetGameGlobals()->GetTexts().GetText(textId);
  };
  m_Cutscene = StartCutscene(
      "<TutorialMessageNode nodeId='1' Length='1' LocaTextName='infotext_seen'/>"
      "<TutorialMessageNode nodeId='2' Length='60' LocaTextName='infotext_violet'/>"
      "<CommentNode nodeId='3' Length='2'/>"
      "<TutorialMessageNode nodeId='4' ands='3' Length='3' News='TRUE' LocaTextName='infotext_porter_4'/>"
      "<CommentNode nodeId='5' Length='13'/>"
      "<TutorialMessageNode nodeId='6' ands='5' LocaTextName='infotext_key'/>"
      "<CommentNode nodeId='7' ands='5' Length='1'/>"
      "<TutorialMessageNode nodeId='8' ands='7'/>");
  static constexpr struct
  {
    float seconds;
    const char* textId;
  } kTexts[] = {
      {1.5f, "infotext_seen"}, {3.0f, "infotext_porter_4"}, {9.0f, "infotext_seen"}, {12.0f, "infotext_violet"}};
  float now = 0.0f;
  for (const auto& [seconds, textId] : kTexts)
  {
    RunSeconds(seconds - std::exchange(now, seconds));
    EXPECT_TRUE(isShown(textId)) << seconds;
  }
  RunSeconds(3.0f);
  EXPECT_FALSE(m_Cutscene->IsRunning());
}

TEST_F(TutorialNodesTest, AHintGivesWayToWhatThePlayerMustDoNowAndComesAgain)
{
  GetGameModeManager()->SwitchMode(kGameMode_Play);
  m_Cutscene = StartCutscene(
      "<TutorialMessageNode nodeId='1' Length='3' LocaTextName='infotext_seen'/>"
      "<CommentNode nodeId='2' Length='1'/>"
      "<TutorialMessageNode nodeId='3' ands='2' Length='-1' LocaTextName='infotext_fuse'/>"
      "<CommentNode nodeId='4' ands='2' Length='5'/>"
      "<StopNode nodeId='5' ands='4' TargetNodeId='3'/>");
  const auto getText = [] { return GetGUIIngame()->GetTutorialDialog()->Items().Require("TEXT").GetText(); };
  RunSeconds(0.5f);
  const VString hint = getText();
  RunSeconds(5.0f);
  EXPECT_NE(getText(), hint);
  RunSeconds(2.5f);  // for its whole time, although the player has seen it for a second before
  EXPECT_EQ(getText(), hint);
  EXPECT_TRUE(m_Cutscene->IsRunning());
  RunSeconds(3.5f);
  EXPECT_FALSE(m_Cutscene->IsRunning());
}

TEST_F(TutorialNodesTest, AHintThatWasAlmostReadDoesNotComeAgain)
{
  GetGameModeManager()->SwitchMode(kGameMode_Play);
  m_Cutscene = StartCutscene(
      "<TutorialMessageNode nodeId='1' Length='3' LocaTextName='infotext_seen'/>"
      "<CommentNode nodeId='2' Length='4.5'/>"
      "<TutorialMessageNode nodeId='3' ands='2' Length='-1' LocaTextName='infotext_fuse'/>"
      "<CommentNode nodeId='4' ands='2' Length='1'/>"
      "<StopNode nodeId='5' ands='4' TargetNodeId='3'/>");
  RunSeconds(6.0f);
  EXPECT_FALSE(m_Cutscene->IsRunning());
}

// The answers are arranged clockwise on a ring, starting at the top.
TEST_F(TutorialNodesTest, AnAnswerIsUsedUpWhereItMayBeGivenOnlyOnce)
{
  const VString choice =
      "<DialogChoice nodeId='1' locaTextNameChoicePositive='choice_yes' PositiveIsSingleUse='TRUE' "
      "locaTextNameChoiceNegative='choice_no'/>"
      "<ConditionNode nodeId='2' ands='1:positive' Flag='yes' Scope='SCENE'/>"
      "<ConditionNode nodeId='3' ands='1:negative' Flag='no' Scope='SCENE'/>";
  ConditionFlags& flags = *ConditionManager::GetSceneConditionManager();
  m_Cutscene = StartCutscene(choice);
  for (const float secondsToRead : {0.5f, 1.5f})  // a player who skips the lines must not choose an answer by accident
  {
    EXPECT_FALSE(flags.IsFlagSet("yes"));
    RunSeconds(secondsToRead);
    EXPECT_TRUE(GetGame().m_IsSkipBlocked);
    VInput::InjectControl(GetControlCode("CT_PAD_LEFT_STICK_Y"), 1.0f);
    VInput::InjectControl(GetControlCode("CT_PAD_A"), 1.0f);
    RunFrames(3);
    VInput::InjectControl(GetControlCode("CT_PAD_LEFT_STICK_Y"), 0.0f);
    VInput::InjectControl(GetControlCode("CT_PAD_A"), 0.0f);
    RunFrames(2);
  }
  EXPECT_TRUE(flags.IsFlagSet("yes"));
  EXPECT_FALSE(flags.IsFlagSet("no"));
  EXPECT_FALSE(GetGame().m_IsSkipBlocked);

  m_Cutscene->Start();  // with only one answer left, there is no question
  RunFrames(3);
  EXPECT_TRUE(flags.IsFlagSet("no"));
}
