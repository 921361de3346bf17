/*
 * Checks the nodes that teach the player: what a lesson allows, when it counts as learned, how
 * long its message stays and how an answer is chosen. Lessons are probed through the
 * TutorialActionFilter that the running node puts into the game, and kills are only reported
 * through the global callback, not played out. Messages and choices are driven by time and
 * injected controls. Answers are read from scene flags, which ConditionNode entries set behind the
 * outputs of the choice.
 */
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/Cutscenes/TutorialActionFilter.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/World/ConditionManager.h"
#include "tests/Game/Cutscenes/CutsceneTest.h"
#include "tests/Support/ScreenControls.h"
#include "tests/Support/ScreenTexts.h"

namespace
{
class TutorialNodesTest : public CutsceneTest
{
protected:
  // The node string may carry attributes after its name, since it is pasted in front of nodeId.
  // Returns the filter the game holds after the first frames, or null if the node has set none.
  // The cutscene itself is left in m_Cutscene.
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
    // The box stands at x = 500 and is 200 wide, so a target at 500 counts as inside and one at
    // 700 as outside.
    CoverCandidate target;
    target.isValid = true;
    target.target = {x, 0, 0};
    return target;
  }
  void FinishKill(bool isAborted)
  {
    // Reports the end of a drain without any avatar or victim. The frames afterwards let the node
    // hear of it and the cutscene end.
    InstantKillFinishedData data(&g_Callbacks.OnInstantKillFinished, isAborted, KillType_Drain);
    g_Callbacks.OnInstantKillFinished.TriggerCallbacks(&data);
    RunFrames(2);
  }

  // Set by StartLesson or by the test itself. The loop over the lessons disposes of it in each
  // round, so it must not be used again until the next StartLesson.
  Cutscene* m_Cutscene = nullptr;
};
}

TEST_F(TutorialNodesTest, AllowOnlyWhatTheyTeach)
{
  // The last row names a box that does not exist: the skill stays allowed, but no target is
  // accepted. Switching cover is no skill, so its row has an empty name and all the skills tried
  // below must be refused.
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
      {"TutorialVampiricVisionNode", "vampiric_vision", false, false, false, false},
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
      // A takedown lesson lets both takedown skills through. TutorialDrainNode, for example,
      // allows "instant_kill" as a skill, and only AllowKill then refuses the silent kill.
      const bool isTaught =
          VString(skill) == lesson.skill || (isTakedown && VString("drain,instant_kill").Contains(skill));
      EXPECT_EQ(filter->IsSkillAllowed(skill), isTaught) << skill;
    }
    EXPECT_EQ(filter->AllowKill(KillType_SilentKill), lesson.mayKill);
    EXPECT_EQ(filter->AllowKill(KillType_Drain), lesson.mayDrain);
    EXPECT_EQ(filter->AllowTeleport(Teleport::Leap, MakeTarget(500)), lesson.mayLeapIntoBox);
    EXPECT_FALSE(filter->AllowTeleport(Teleport::Leap, MakeTarget(700)));
    EXPECT_EQ(filter->AllowTeleport(Teleport::Switch, MakeTarget(500)), lesson.maySwitchIntoBox);
    // The filter must go with its cutscene, or the player would stay restricted after the lesson.
    m_Cutscene->DisposeObject();
    RunFrames();
    EXPECT_EQ(GetGame().m_TutorialFilter, nullptr);
  }
}

TEST_F(TutorialNodesTest, ADrainThatIsBrokenOffHasToBeTriedAgain)
{
  StartLesson("TutorialDrainNode");
  // An aborted drain leaves the lesson running. Only the completed one ends it.
  FinishKill(true);
  EXPECT_TRUE(m_Cutscene->IsRunning());
  FinishKill(false);
  EXPECT_FALSE(m_Cutscene->IsRunning());
}

TEST_F(TutorialNodesTest, AMessageStaysAsLongAsItTakesToReadIt)
{
  GetGameModeManager()->SwitchMode(kGameMode_Play);
  // No Length is given, so the time comes from the text: longer than 0.6 s, but over before 7 s. A
  // message id of 0 means that none is shown.
  m_Cutscene = StartCutscene("<TutorialMessageNode nodeId='1' LocaTextName='infotext_walk'/>");
  RunFrames(2);
  EXPECT_NE(GetGUIIngame()->m_Lessons.GetTutorialMessageId(), 0);
  RunSeconds(0.6f);
  EXPECT_TRUE(m_Cutscene->IsRunning());
  RunSeconds(6.0f);
  EXPECT_FALSE(m_Cutscene->IsRunning());
  EXPECT_EQ(GetGUIIngame()->m_Lessons.GetTutorialMessageId(), 0);
}

TEST_F(TutorialNodesTest, AMessageEndsWhenAnotherReplacesIt)
{
  GetGameModeManager()->SwitchMode(kGameMode_Play);
  // The first message would stay for 60 s. Node 3 replaces it after 1 s and lasts 1 s itself, so
  // the cutscene can be over after 2.5 s only if being replaced ends node 1.
  m_Cutscene = StartCutscene(
      "<TutorialMessageNode nodeId='1' Length='60' LocaTextName='infotext_seen'/>"
      "<CommentNode nodeId='2' Length='1'/>"
      "<TutorialMessageNode nodeId='3' ands='2' Length='1' LocaTextName='infotext_fuse'/>");
  RunSeconds(1.5f);
  EXPECT_TRUE(GetTextsOnScreen().Contains("fuse"));
  RunSeconds(1.0f);
  EXPECT_FALSE(m_Cutscene->IsRunning());
}

TEST_F(TutorialNodesTest, KeysChooseAnAnswerAlsoWhileTheMouseRestsOnAnotherOne)
{
  GetGameModeManager()->SwitchMode(kGameMode_Play);
  m_Cutscene = StartCutscene(
      "<DialogChoice nodeId='1' locaTextNameChoicePositive='choice_nell_truth' "
      "locaTextNameChoiceNegative='choice_nell_silence'/>"
      "<ConditionNode nodeId='2' ands='1:negative' Flag='no' Scope='SCENE'/>");
  RunSeconds(1.0f);
  const VDlgControlBase* yes = FindControlOnScreen("TEXT1");
  ASSERT_TRUE(yes);
  // The mouse stays on the positive answer for the rest of the test, so the flag "no" can only
  // come from the keys.
  MoveMouseTo(*yes);
  RunFrames(2);
  EXPECT_TRUE(yes->IsSelected());
  // Gives S down, S up, Q down, Q up, with frames in between so that each change is noticed as a
  // step of its own.
  for (const char* control : {"CT_KB_S", "CT_KB_Q"})
    for (const float value : {1.0f, 0.0f})
    {
      VInput::InjectControl(GetControlCode(control), value);
      RunFrames(3);
    }
  EXPECT_TRUE(ConditionManager::GetSceneConditionManager()->IsFlagSet("no"));
}

// The answers are arranged clockwise on a ring, starting at the top.
TEST_F(TutorialNodesTest, AnAnswerIsUsedUpWhereItMayBeGivenOnlyOnce)
{
  const VString choice =
      "<DialogChoice nodeId='1' locaTextNameChoicePositive='choice_yes' PositiveIsSingleUse='TRUE' "
      "locaTextNameChoiceNegative='choice_no'/>"
      "<ConditionNode nodeId='2' ands='1:positive' Flag='yes' Scope='SCENE'/>"
      "<ConditionNode nodeId='3' ands='1:negative' Flag='no' Scope='SCENE'/>";
  // Both answers end up here as flags, because the condition nodes use the SCENE scope.
  ConditionFlags& flags = *ConditionManager::GetSceneConditionManager();
  m_Cutscene = StartCutscene(choice);
  for (const float stick : {0.0f, 1.0f})  // a player who skips the lines must not choose an answer by accident
  {
    // In the second round this proves that pressing A with the stick at rest has chosen nothing.
    // The stick then points up, to the first answer, and the same button takes it.
    EXPECT_FALSE(flags.IsFlagSet("yes"));
    RunFrames(3);
    EXPECT_TRUE(GetGame().m_IsSkipBlocked);
    VInput::InjectControl(GetControlCode("CT_PAD_LEFT_STICK_Y"), stick);
    VInput::InjectControl(GetControlCode("CT_PAD_A"), 1.0f);
    RunFrames(3);
    // Stick and button are released between the rounds, so that the second press is a new one.
    VInput::InjectControl(GetControlCode("CT_PAD_LEFT_STICK_Y"), 0.0f);
    VInput::InjectControl(GetControlCode("CT_PAD_A"), 0.0f);
    RunFrames(2);
  }
  EXPECT_TRUE(flags.IsFlagSet("yes"));
  EXPECT_FALSE(flags.IsFlagSet("no"));
  EXPECT_FALSE(GetGame().m_IsSkipBlocked);

  m_Cutscene->Start();  // with only one answer left, there is no question
  RunFrames(3);
  // The positive answer is used up, so the restarted choice goes on through its negative output
  // without any input.
  EXPECT_TRUE(flags.IsFlagSet("no"));
}
