/*
 * Drives the skill ring with injected pad, keyboard and mouse input and checks the slot it points
 * at, the skill it leaves selected and the state it hands back to play. The fixture teaches four
 * skills first. The tests then open the ring, steer it with Point or PointAt, and read the result
 * from the ring, the skill manager or the avatar's quick slots.
 */
#include "Engine/Base/Timer.h"
#include "Game/GUI/Modes/SkillRingMode.h"
#include "tests/Game/GUI/SkillScreenTest.h"

#include <gmock/gmock.h>

namespace
{
class SkillRingTest : public SkillScreenTest
{
protected:
  SkillRingTest() { Learn({"confuse", "vampiric_regeneration", "shadow_lure", "speedbuff"}); }

  static SkillRingMode& GetRing() { return *GetGameModeManager()->FindSkillRingMode(); }
  void Open()
  {
    Tap("PAD_Y");
    ASSERT_EQ(GetMode(), "SkillRingMode");
  }
  // Both axes are set before a frame runs, so the ring sees one direction and not two. The stick
  // is centred again for two frames, so tests read the choice that stays after it is let go.
  void Point(float right, float up)  // moves the right stick, and releases it
  {
    for (const auto& [control, value] : {std::pair("CT_PAD_RIGHT_STICK_X", right), {"CT_PAD_RIGHT_STICK_Y", up}})
      VInput::InjectControl(GetControlCode(control), value);
    RunSeconds(2 * kFrameTime);
    for (const char* control : {"CT_PAD_RIGHT_STICK_X", "CT_PAD_RIGHT_STICK_Y"})
      VInput::InjectControl(GetControlCode(control), 0.0f);
    RunSeconds(2 * kFrameTime);
  }
  std::string GetSelectedSkill()
  {
    const Skill* skill = GetSkills().GetSelectedSkill();
    return skill ? skill->m_Id.AsChar() : "";
  }
};
}

TEST_F(SkillRingTest, PointsWhereTheStickOrTheMousePoints)
{
  Open();
  // Slots run clockwise in steps of 45 degrees: up is 8, right 2, down 4, left 6. The last stick
  // position lies about 42 degrees to the right of up, not quite on the diagonal, and must still
  // go to the nearest slot, 1.
  const struct
  {
    hkvVec2 stick;
    int slot;
  } kCases[] = {{{0.0f, 1.0f}, 8}, {{1.0f, 0.0f}, 2}, {{0.0f, -1.0f}, 4}, {{-1.0f, 0.0f}, 6}, {{0.7f, 0.78f}, 1}};
  for (const auto& [stick, slot] : kCases)
  {
    Point(stick.x, stick.y);
    EXPECT_EQ(GetRing().GetCurrentSlot(), slot) << stick.x << ", " << stick.y;
  }
  PointAt("4sk");
  EXPECT_EQ(GetRing().GetCurrentSlot(), 4);
  EXPECT_TRUE(Shows("ui_skills_shadow_lure"));
  EXPECT_EQ(TextOf("hotkey"), "Key: 4");
  Point(1.0f, 0.0f);
  EXPECT_EQ(GetRing().GetCurrentSlot(), 2) << "the mouse, which rests on another one, must not take it back";
}

TEST_F(SkillRingTest, AMovementThatStillTurnsTheViewChoosesNothing)
{
  VInput::InjectControl(GetControlCode("CT_KB_TAB"), 1.0f);
  for (int i = 0; i < 12; ++i)
  {
    // The mouse moves on in the same frames in which the held key opens the ring. This tail of a
    // turn of the view must leave the ring on the skill selected before.
    VInput::InjectMouseMove(20.0f, -5.0f);
    RunSeconds(kFrameTime);
  }
  VInput::InjectControl(GetControlCode("CT_KB_TAB"), 0.0f);
  ASSERT_EQ(GetMode(), "SkillRingMode");
  EXPECT_EQ(GetRing().GetCurrentSlot(), GetSkills().GetSelectedSkill()->m_iSlot);
  // Once the mouse has rested for a moment, it counts as pointing again.
  RunSeconds(0.1f);
  PointAt("4sk");
  EXPECT_EQ(GetRing().GetCurrentSlot(), 4);
}

TEST_F(SkillRingTest, TakesOnlyWhatIsLearned)
{
  Open();
  Point(1.0f, 0.0f);
  EXPECT_TRUE(Shows("ui_skills_vampiric_regeneration"));
  // Left and up together is the diagonal between 6 and 8, so slot 7.
  Point(-1.0f, 1.0f);
  Tap("PAD_A");
  EXPECT_EQ(GetMode(), "SkillRingMode") << "the bolt is not learned";
  Point(0.0f, -1.0f);
  Tap("PAD_A");
  RunSeconds(1.0f);
  EXPECT_EQ(GetMode(), "PlayGameMode");
  EXPECT_EQ(GetSelectedSkill(), "shadow_lure");
}

TEST_F(SkillRingTest, AHurriedLeapDoesNotReplaceHealing)
{
  m_Avatar->m_Blood.BloodPoints = 3;
  m_Avatar->m_Health.m_fDamageTaken = 40.0f;
  Tap("KB_2");
  for (const char* control : {"CT_MOUSE_RIGHT_BUTTON", "CT_KB_Q", "CT_MOUSE_LEFT_BUTTON"})
  {
    // The controls go down one frame apart and stay down, so that they overlap. Exactly one of the
    // three blood points may be gone at the end.
    VInput::InjectControl(GetControlCode(control), 1.0f);
    RunSeconds(kFrameTime);
  }
  RunSeconds(1.0f);
  EXPECT_EQ(m_Avatar->m_Blood.BloodPoints, 2);
}

TEST_F(SkillRingTest, ASkillLiesOnOneQuickSlotAtMost)
{
  Open();
  // A reference, so each check below reads the avatar's present array; 0 stands for an empty quick
  // slot.
  const std::array<int, 4>& slots = m_Avatar->m_DpadSkillSlots;  // up, right, down, left
  Point(1.0f, 0.0f);
  Tap("PAD_DOWN");
  EXPECT_THAT(slots, testing::ElementsAre(0, 7, 2, 0));
  Tap("PAD_UP");
  EXPECT_THAT(slots, testing::ElementsAre(2, 7, 0, 0));
  Tap("PAD_UP");
  EXPECT_THAT(slots, testing::ElementsAre(0, 7, 0, 0)) << "it takes itself away again";
}

// When the ring opens, a skill has slowed the game down, an icon is moving, and a tutorial shows a help line. All this
// must be restored.
TEST_F(SkillRingTest, GivesTheGameBackHoweverItIsLeft)
{
  const struct
  {
    const char* name;
    std::function<void()> leave;
    const char* nextMode;
  } kCases[] = {
      {"back", [this] { Tap("PAD_B"); }, "PlayGameMode"},
      {"the button that opened it", [this] { Tap("PAD_Y"); }, "PlayGameMode"},
      {"the pause menu", [] { GetGameModeManager()->SwitchMode(kGameMode_InGameMenu); }, "InGameMenuMode"},
      {"death", [] { GetGameModeManager()->SwitchMode(kGameMode_GameOver); }, "GameOverMode"},
      {"another scene", [this] { GetApp().RequestScene("Test/Empty", kGameMode_Play); }, "PlayGameMode"},
  };
  Skill& haste = *GetSkills().GetSkill("speedbuff");
  bool hasChanged = false;
  for (const auto& [name, leave, nextMode] : kCases)
  {
    SCOPED_TRACE(name);
    // Set anew in each round, because time has passed and the mode has changed since the last one.
    // The 100 seconds outlast a round, so the skill cannot run out by itself and hide a scale that
    // was not restored.
    GetSkills().SelectSkillBySlot(haste.m_iSlot, hasChanged);
    haste.m_bActive = true;
    haste.m_fTimeLeft = 100.0f;
    m_Avatar->ApplyWorldSpeedup();
    const float scale = Vision::GetTimer()->GetSlowMotionScale();
    ASSERT_LT(scale, 1.0f);

    GetRing().SetInfoText("infotext_skillring");
    Open();
    EXPECT_TRUE(Shows("infotext_skillring"));
    EXPECT_EQ(Vision::GetTimer()->GetSlowMotionScale(), 1.0f);
    Point(0.0f, -1.0f);
    VInput::InjectControl(GetControlCode("CT_PAD_LEFT"), 1.0f);
    RunSeconds(2 * kFrameTime);
    VInput::InjectControl(GetControlCode("CT_PAD_LEFT"), 0.0f);
    // Loading another scene can delete the avatar, and then this pointer turns null and the
    // remaining checks are skipped. That case must stay last, because haste and m_Avatar would
    // point to nothing in a further round.
    const VWeakPtr<Avatar> avatar = m_Avatar;
    leave();
    RunSeconds(1.5f);

    EXPECT_EQ(GetMode(), nextMode);
    EXPECT_FALSE(FindControlOnScreen("4sk"));
    EXPECT_TRUE(GetRing().GetInfoTextName().IsEmpty());
    if (!avatar)
      continue;
    EXPECT_EQ(m_Avatar->m_DpadSkillSlots[3], 4);
    GetGameModeManager()->SwitchMode(kGameMode_Play);
    EXPECT_EQ(Vision::GetTimer()->GetSlowMotionScale(), scale);
    EXPECT_EQ(GetApp().m_PlayGuiFlag, 1);
    // Without this, the next round's press would find skill 4 already on the left and take it away
    // instead of putting it there.
    m_Avatar->m_DpadSkillSlots = {};
    RunSeconds(1.0f);
  }
}
