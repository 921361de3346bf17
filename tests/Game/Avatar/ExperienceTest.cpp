/*
 * Tests how the player earns experience points and what they buy. Begin writes the rules and the
 * skills, loads a house with the guard Bill and spawns the player. RunNode then wraps a single
 * story node in a short-lived cutscene, plays it and returns the difference in points. Between
 * such runs, the tests change what the guards know, or how many skill points are unused, to see
 * the effect on the next one. The last test follows the account through a change of scene.
 */
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Experience/XPSystem.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/GUI/Hud/AwarenessRadar.h"
#include "tests/Support/GuardTest.h"

#include <gmock/gmock.h>

namespace
{
class ExperienceTest : public GuardTest
{
protected:
  // The fraction in 300.9 is there on purpose: the tests expect whole points, 300 without the
  // ghost bonus and 500 with it.
  static constexpr const char* kRules = R"(<xp><killtypes base_xp="60"><Unaware bonus="120"/><Suspicious bonus="40"/>
    </killtypes><xpbonus id="yard" base_xp="300.9" ghost_xp="200"/><xpbonus id="pda" base_xp="100"/></xp>)";

  // Starts the game. Bill is in the hall, and the player has a body there.
  void Begin(const VString& rules = kRules)
  {
    // Both files must be in place before the rules are read and the house is loaded.
    m_Data.Write("skills.xml",
                 "<skills><difficulty_normal points='0' difficulty_kill_xp_bonus='5'/>"
                 "<basics learned='true' points='0'/><confuse points='1'/></skills>");
    m_Data.Write("Xp.xml", rules);
    GetGame().GetXPSystem().LoadFromFile();
    LoadHouse("<Assumption name='$ai_isDead'/>");
    m_Avatar = static_cast<Avatar*>(SpawnCharacter<Avatar>({500, 500, 0}, kPlayerModel));
    // Far above the other awards in these tests, so that they do not turn into skill points by
    // accident.
    m_Avatar->m_Experience.XPNeededForSkillPoint = 100000;
    RunFrames(2);
  }
  // Returns the experience points that the player gets for the deed.
  int Measure(const std::function<void()>& deed)
  {
    const int before = m_Avatar->m_Experience.XP;
    deed();
    return m_Avatar->m_Experience.XP - before;
  }
  int RunNode(const VString& node)
  {
    LoadObjects(VString("<Object class='Cutscene' id='70' key='scene'>") + node + "</Object>");
    Cutscene* cutscene = Find<Cutscene>("scene");
    // The cutscene is loaded before the measurement begins, so that only what happens after its
    // start counts.
    RunFrames();
    const int earned = Measure([&] {
      cutscene->Start();
      RunFrames(2);
      GetGameModeManager()->SwitchMode(kGameMode_Play);  // a letter opens another game mode
      RunFrames(3);
    });
    // Each call uses the same id and key, so the old cutscene has to go before the next call.
    cutscene->DisposeObject();
    RunFrames();
    return earned;
  }

  Avatar* m_Avatar = nullptr;
};
}

TEST_F(ExperienceTest, ADamagedFileGivesOneWarningWithItsLine)
{
  const struct
  {
    const char* name;
    const char* rules;
    const char* warning;  // "" if there is none
  } kCases[] = {
      {"two wrong numbers", "<xp>\n<killtypes base_xp='many'/>\n<xpbonus id='pda' base_xp='x'/></xp>", "Xp.xml(2)"},
      {"an award without id", "<xp>\n\n<xpbonus base_xp='3'/></xp>", "Xp.xml(3)"},
      {"more than an account can hold", "<xp>\n<killtypes base_xp='9000000000'/></xp>", "Xp.xml(2)"},
      {"not closed", "<xp>\n<killtypes\n", "Xp.xml("},
      {"nothing but a root", "<xp/>", ""},
  };
  for (const auto& [name, rules, warning] : kCases)
  {
    m_Data.Write("Xp.xml", rules);
    m_Errors.Forget();
    // Reads with a temporary system, so this part needs no running game.
    XPSystem().LoadFromFile();
    // An empty warning text stands for a file that must load without a message.
    ASSERT_EQ(m_Errors.GetTexts().size(), *warning ? 1u : 0u) << name;
    for (const VString& text : m_Errors.GetTexts())
      EXPECT_TRUE(text.Contains(warning)) << text.AsChar();
  }
  Begin("<xp><xpbonus id='yard' base_xp='9000000000'/></xp>");
  // An amount that is too large pays nothing, instead of a number that has wrapped round.
  EXPECT_EQ(RunNode("<XPAwardAliveNode nodeId='1' Id='yard'/>"), 0);
  m_Errors.Forget();
}

TEST_F(ExperienceTest, StepsOfTheStoryPayMoreToThoseWhoWereNotHunted)
{
  Begin();
  const VString step = "<XPAwardAliveNode nodeId='1' Id='yard'/>";
  EXPECT_EQ(RunNode(step), 500);
  GetAwarenessRadar()->SetAwarenessState(AwarenessRadar::Hostile);
  // Once the radar has been hostile, the ghost bonus of 200 is lost and the base of 300 remains.
  // The next step pays 500 again although the test does not calm the radar.
  EXPECT_EQ(RunNode(step), 300);
  EXPECT_EQ(RunNode(step), 500) << "each step begins a new period";
  // The rules have no award with this id.
  EXPECT_EQ(RunNode("<XPAwardAliveNode nodeId='1' Id='attic'/>"), 0);
}

TEST_F(ExperienceTest, AKillPaysForWhatItsVictimKnew)
{
  Begin();
  const VString kill = "<XPNode nodeId='1' engineObjectID='bill' XP='7' ReadXPFromProperty='XP'/>";
  Enemy& bill = GetGuard("bill");
  bill.Kill(true, {}, nullptr);
  // Without a recorded instant kill, the node pays its own XP value.
  EXPECT_EQ(RunNode(kill), 7) << "there was no instant kill";

  // The base is 60. An unaware victim adds 120, which makes 180. A suspicious one adds 40 and the
  // difficulty bonus of 5, which makes 105. A hostile one leaves 60 + 5 = 65, and so does a
  // hostile level, even if the victim knew nothing.
  const struct
  {
    AIStateType state;
    bool isLevelHostile;
    int xp;
  } kCases[] = {
      {kAIStateType_Invalid, false, 180},
      {kAIStateType_Suspicious, false, 105},
      {kAIStateType_Hostile, false, 65},
      {kAIStateType_Invalid, true, 65},
  };
  GetInstantKillManager().m_pVictim = &bill;
  for (const auto& [state, isLevelHostile, xp] : kCases)
  {
    GetKnowledge(bill).state.type = state;
    GetAwarenessRadar()->SetAwarenessState(isLevelHostile ? AwarenessRadar::Hostile : AwarenessRadar::Normal);
    GetGame().GetXPSystem().RecordKillAwareness();
    // Reset before the node runs, so that the points must come from the recorded awareness and not
    // from what Bill knows now.
    GetKnowledge(bill).state.type = kAIStateType_Invalid;
    EXPECT_EQ(RunNode(kill), xp) << state << isLevelHostile;
  }
  GetInstantKillManager().m_pVictim = nullptr;
}

// The skill costs one point, as written in Begin. Without points the gift has no effect. With two
// points the first gift takes one, and the second takes nothing because the skill is already
// learned.
TEST_F(ExperienceTest, AGiftOfASceneCostsTheSamePoints)
{
  Begin();
  const SkillManager& skills = m_Avatar->GetSkillManager();
  const VString gift = "<SkillManagerNode nodeId='1' SkillName='confuse'/>";
  RunNode(gift);
  EXPECT_FALSE(skills.IsLearned("confuse"));
  m_Avatar->m_Experience.UnusedSkillPoints = 2;
  RunNode(gift);
  RunNode(gift);
  EXPECT_TRUE(skills.IsLearned("confuse"));
  EXPECT_EQ(m_Avatar->m_Experience.UnusedSkillPoints, 1);
}

TEST_F(ExperienceTest, OnlyTheFirstReadingOfALetterPays)
{
  Begin();
  const VString letter = "<ShowHintNode nodeId='1' Text='hint_house_mail_1' Mode='PDA'/>";
  // This is the base amount of the "pda" award.
  EXPECT_EQ(RunNode(letter), 100);
  EXPECT_EQ(RunNode(letter), 0);
}

TEST_F(ExperienceTest, TheAccountGoesOnIntoTheNextLevel)
{
  Begin();
  // With 100000 points per skill point, 250000 give two skill points. The account itself keeps the
  // full sum.
  m_Avatar->AddExperience(nullptr, 250000, 0, false);
  m_Avatar->m_DpadSkillSlots = {3, 1, 0, 5};
  m_Data.Write(
      "House/Day.xml",
      R"(<Scene version="1"><Objects><Object class="Avatar" id="1" model="char_player.model"/></Objects></Scene>)");
  // Shows that the old avatar is really gone, so that the values below are those of a new object.
  // After the switch, m_Avatar of the fixture must not be used, and the new avatar is taken from
  // the game.
  const VWeakPtr<Avatar> previous = m_Avatar;
  LoadObjects("<Object class='Cutscene' id='70' key='end'><SwitchSceneNode nodeId='1' Scene='House/Day'/></Object>");
  RunFrames();
  Find<Cutscene>("end")->Start();
  RunFrames(3);
  const Avatar* next = GetGame().m_Avatar;
  ASSERT_TRUE(next && !previous);
  EXPECT_EQ(next->m_Experience.XP, 250000);
  EXPECT_EQ(next->m_Experience.UnusedSkillPoints, 2);
  EXPECT_EQ(next->m_DpadSkillSlots, (std::array<int, 4>{3, 1, 0, 5}));
}
