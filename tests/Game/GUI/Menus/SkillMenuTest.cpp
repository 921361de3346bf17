/*
 * Buys skills on the skill menu with pad and mouse, and checks the learned skills, the points left
 * and the texts of each step. Open gives the avatar its points before it opens the menu. On the
 * pad, the first press on a branch enters it, the next one asks and another confirms, while going
 * back takes one step at a time. The last test needs no running game: it formats descriptions from
 * a skill built by hand.
 */
#include "Engine/Gui/ImageStates.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/GUI/Menus/Skills/SkillDescription.h"
#include "Game/GUI/Modes/SkillMenuMode.h"
#include "tests/Game/GUI/SkillScreenTest.h"

#include <cstring>

#include <gmock/gmock.h>

namespace
{
class SkillMenuTest : public SkillScreenTest
{
protected:
  void Open(int points)
  {
    m_Avatar->m_Experience.UnusedSkillPoints = points;
    Tap("PAD_BACK");
    ASSERT_EQ(GetMode(), "SkillMenuMode");
  }
  bool IsLearned(const char* skill) { return GetSkills().IsLearned(skill); }
};
}

TEST_F(SkillMenuTest, BuysWithThePadWhatTheSkillPointsAllow)
{
  // Shown before the menu opens, because the notice must be gone once the menu has closed.
  GetGUIIngame()->m_Notices.ShowEventText("A new gift point");
  Open(1);
  Tap("PAD_DOWN PAD_DOWN");  // the branch of bewildering
  EXPECT_TRUE(Shows("ui_skills_confuse") && Shows("ui_confirm"));
  Tap("PAD_A");
  EXPECT_TRUE(Shows("ui_skillmenu_buy"));
  Tap("PAD_A PAD_B");
  EXPECT_FALSE(IsLearned("confuse")) << "the answer was no";
  Tap("PAD_A PAD_A");
  EXPECT_TRUE(IsLearned("confuse"));
  EXPECT_EQ(m_Avatar->m_Experience.UnusedSkillPoints, 0);
  EXPECT_FALSE(Shows("ui_skillmenu_buy"));
  Tap("PAD_DOWN PAD_A");
  EXPECT_FALSE(Shows("ui_skillmenu_buy_q")) << "there are no points left";
  Tap("PAD_B");
  EXPECT_TRUE(Shows("ui_confirm"));
  EXPECT_EQ(GetMode(), "SkillMenuMode");
  Tap("PAD_B");
  EXPECT_EQ(GetMode(), "PlayGameMode");
  EXPECT_THAT(GetTextsOnScreen().AsChar(), testing::Not(testing::HasSubstr("A new gift point")));

  // Several pictures can share one texture, so the start of the range is compared as well.
  VImageState confuse;
  confuse.SetTexture(VGUIManager::GlobalManager().LoadTexture("skills/skill_confuse"));
  const VImageState& inHand = (*FindControlOnScreen("sk")->GetImageStates())[kState_Normal];
  EXPECT_TRUE(inHand.texture == confuse.texture && inHand.baseRange.min == confuse.baseRange.min);
}

TEST_F(SkillMenuTest, RefusesWhatDependsOnSomethingUnlearned)
{
  Open(10);
  // The first press only enters the branch. Its first skill stays unlearned, so the next one must
  // not be offered, although ten points are there.
  Tap("PAD_DOWN PAD_DOWN PAD_A PAD_DOWN PAD_A");
  EXPECT_FALSE(Shows("ui_skillmenu_buy_q"));
  EXPECT_EQ(m_Avatar->m_Experience.UnusedSkillPoints, 10);
}

TEST_F(SkillMenuTest, TheMouseEntersABranchAndLearnsItsGifts)
{
  Open(3);
  Learn({"shadow_lure"});
  Click("shadow_lure");
  for (const char* skill : {"shadow", "speedbuff"})
  {
    Click(skill);
    EXPECT_TRUE(Shows("ui_skillmenu_buy_q"));
    Click("yes_button");
    EXPECT_TRUE(IsLearned(skill));
  }
}

TEST_F(SkillMenuTest, LearnsAWholeBranchWithTheMouse)
{
  Open(5);
  Click("shadow_lure");
  EXPECT_TRUE(IsEnabled("shadow_lure") && !IsEnabled("speedbuff"));
  Click("buy_all_button yes_button");
  for (const char* skill : {"shadow_lure", "shadow", "speedbuff"})
    EXPECT_TRUE(IsLearned(skill)) << skill;
  EXPECT_EQ(m_Avatar->m_Experience.UnusedSkillPoints, 1);
  EXPECT_FALSE(FindControlOnScreen("buy_all_button"));
  Click("back_button");
  EXPECT_EQ(GetMode(), "PlayGameMode");
}

TEST_F(SkillMenuTest, ATutorialLeadsThroughIt)
{
  FindSkillMenuMode()->SetInfoText("infotext_skillpoint_2");
  Open(1);
  Tap("PAD_A");
  EXPECT_TRUE(Shows("infotext_skillpoint_3"));
  Tap("PAD_B");
  EXPECT_TRUE(Shows("infotext_skillpoint_2"));
  // The three presses enter the branch, ask and confirm, and the purchase leads on to the fourth
  // text.
  Tap("PAD_A PAD_A PAD_A");
  EXPECT_TRUE(IsLearned("vampiric_vision"));
  EXPECT_TRUE(Shows("infotext_skillpoint_4"));
}

TEST(SkillDescription, FillsInTheNumbers)
{
  SkillManager::LearnableSkill skill;
  skill.m_Name = "lure";
  skill.m_Points = 2;
  skill.m_RecordValues = {{"lure_distance", 1500.0f}, {"lure_boost", -40.0f}};
  const struct
  {
    const char* text;
    SkillTokenResolver resolver;
    // 1500 is shown as 15 and -40 as 40. GetCommonSkillNumber puts the skill's name in front, so
    // "distance" finds "lure_distance", and capitals don't matter. An unknown name stays as it is,
    // and its closing # may open the next token, as in "#no#lure_boost#".
    const char* shown;
  } kCases[] = {
      {"#lure_distance# m, #lure_boost#%", GetSkillNumber, "<15> m, <40>%"},
      {"#distance#, #Distance#, #boost#, #cost#", GetCommonSkillNumber, "<15>, <15>, <40>, <2>"},
      {"#no#lure_boost# #", GetSkillNumber, "#no<40> #"},
      {"#distance#", GetSkillNumber, "#distance#"},
  };
  for (const auto& [text, resolver, shown] : kCases)
  {
    std::string result = FormatSkillDescription(text, skill, resolver).AsChar();
    // Puts brackets in place of the marks round a number, to keep the table readable. The loops
    // end because a bracket contains no mark.
    for (const auto& [mark, bracket] : {std::pair("\uE105", "<"), {"\uE103", ">"}})
      for (size_t i = result.find(mark); i != std::string::npos; i = result.find(mark))
        result.replace(i, strlen(mark), bracket);
    EXPECT_EQ(result, shown);
  }
}
