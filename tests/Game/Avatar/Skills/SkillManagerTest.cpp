/*
 * Checks how skill records turn into learned skills, values, costs and cooldowns. Load writes the
 * records to a file, spawns an avatar and gives his skill manager two probe skills, whose pointers
 * the tests keep to look inside. LearnSkill takes effect at once, but after a flag or a setting
 * has been changed directly, UpdateValues must be called.
 */
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "tests/Support/GameTest.h"

#include <gmock/gmock.h>

namespace
{
// A skill without gesture or effect, so that only the common rules of Skill and SkillManager are
// at work.
class ProbeSkill : public Skill
{
public:
  using Skill::Skill;
  void Activate(VisBaseEntity_cl*) override
  {
    m_bActive = true;
    m_fTimeLeft = m_fDuration;
  }
  // Only counts, so a test can tell that a skill has ended exactly once.
  void End() override { ++m_EndCount; }

  int m_EndCount = 0;
};

class SkillManagerTest : public GameTest
{
protected:
  ~SkillManagerTest() override { GetGame().m_Avatar = nullptr; }

  // Loads the records as "skills.xml". There are skill objects named "dart" and "veil".
  SkillManager& Load(const VString& records)
  {
    m_Data.Write("skills.xml", "<skills>\n" + records + "</skills>");
    // A test may load twice, and each time only the new messages may count.
    m_Errors.Forget();
    m_Avatar = GetGame().m_Avatar = Spawn<Avatar>();
    SkillManager& skills = m_Avatar->GetSkillManager();
    for (ProbeSkill** skill : {&m_Dart, &m_Veil})
    {
      *skill = new ProbeSkill(skills, skill == &m_Dart ? "dart" : "veil");
      // The manager owns the probe from here on, and the fixture keeps a plain pointer to it.
      skills.AddSkill(std::unique_ptr<Skill>(*skill));
    }
    // Comes after the probes are added, so that values such as dart_cooldown reach them.
    skills.UpdateValues();
    return skills;
  }

  Avatar* m_Avatar = nullptr;
  ProbeSkill* m_Dart = nullptr;
  ProbeSkill* m_Veil = nullptr;
};

TEST_F(SkillManagerTest, LearnsForPointsWhatDependsOnLearnedSkills)
{
  SkillManager& skills = Load(
      "<calm learned='true' points='0' reach='2'/><dart slot='1' points='2' reach='5'/>"
      "<sharp_dart depends='dart' reach='9' dart_cooldown='3'/>");
  EXPECT_EQ(skills.GetValue("reach"), 2.0f);
  EXPECT_FALSE(skills.GetSelectedSkill());

  m_Avatar->m_Experience.UnusedSkillPoints = 2;
  // The points would suffice, but the skill it depends on is not learned yet.
  EXPECT_FALSE(skills.LearnSkill("sharp_dart"));
  EXPECT_FALSE(skills.LearnSkill("no such skill"));
  EXPECT_TRUE(skills.LearnSkill("dart"));
  EXPECT_EQ(m_Avatar->m_Experience.UnusedSkillPoints, 0);
  EXPECT_EQ(skills.GetSelectedSkill(), m_Dart) << "the first one is in hand at once";
  EXPECT_FALSE(skills.LearnSkill("sharp_dart")) << "it costs one more point";
  m_Avatar->m_Experience.UnusedSkillPoints = 1;
  EXPECT_TRUE(skills.LearnSkill("sharp_dart"));
  EXPECT_EQ(skills.GetValue("reach"), 9.0f) << "the last record wins";
  EXPECT_EQ(m_Dart->m_fCooldown, 3.0f);
  // Nothing for calm, 2 for dart and 1 for sharp_dart, which names no price and so costs the
  // default of 1.
  EXPECT_EQ(skills.GetEarnedSkillPoints(), 3);
}

TEST_F(SkillManagerTest, SkillsCostBloodAndNeedTime)
{
  SkillManager& skills = Load("<dart learned='true' slot='1' dart_cost='1' dart_cooldown='2' dart_duration='1'/>");
  m_Avatar->m_Blood.BloodPoints = 3;
  EXPECT_TRUE(skills.ActivateSelectedSkill(nullptr));
  EXPECT_EQ(m_Avatar->m_Blood.BloodPoints, 2);
  EXPECT_FALSE(skills.ActivateSelectedSkill(nullptr)) << "it is still active";
  m_Dart->Update(1.0f);
  // Set by hand, so the next update ends the skill whatever the one before has counted.
  m_Dart->m_fTimeLeft = 0.0f;
  m_Dart->Update(0.5f);
  EXPECT_FALSE(m_Dart->m_bActive);
  EXPECT_EQ(m_Dart->m_EndCount, 1);
  EXPECT_FALSE(skills.ActivateSelectedSkill(nullptr)) << "it cools down";

  m_Dart->m_bCooldownOverride = true;
  EXPECT_TRUE(skills.ActivateSelectedSkill(nullptr));
  // Two points were left: one goes for the skill and one for using it during its cooldown.
  EXPECT_EQ(m_Avatar->m_Blood.BloodPoints, 0) << "haste costs another point";
}

TEST_F(SkillManagerTest, OneRecordFreesAllSkillsFromTheirCooldown)
{
  SkillManager& skills = Load("<max_blood_blood_override_all/>");
  EXPECT_FALSE(m_Veil->m_bCooldownOverride);
  // A skill counts as learned when the flag made of "skill_" and its name is set.
  GetGameGlobals()->SetFlag("skill_max_blood_blood_override_all");
  skills.UpdateValues();
  EXPECT_TRUE(m_Veil->m_bCooldownOverride && m_Dart->m_bCooldownOverride);
}

TEST_F(SkillManagerTest, FollowsTheDifficulty)
{
  SkillManager& skills = Load(
      "<difficulty_normal difficulty_save_amount='7'/><difficulty_hard difficulty_save_amount='0' "
      "difficulty_playerdamage_boost='50'/>");
  EXPECT_EQ(GetSaves().m_SaveLimit, 7);
  GetGameGlobals()->GetSettings().Set("Gameplay.difficulty", "hard");
  skills.UpdateValues();
  // A zero in the record is a value like others and replaces the 7.
  EXPECT_EQ(GetSaves().m_SaveLimit, 0);
  EXPECT_EQ(skills.m_DifficultyPlayerDamageBoost, 50.0f);
}

TEST_F(SkillManagerTest, DamagedFilesAreReportedWithTheirLine)
{
  SkillManager& skills = Load("<dart learned='true' points='many' reach='5'/>");
  EXPECT_THAT(m_Errors.GetTexts(),
              testing::ElementsAre(VString("SkillManager::LoadSkills: skills.xml(2): points=\"many\" "
                                           "of dart is no number; its default counts")));
  // Only the unreadable number falls back to its default of 1, and the rest of the record still
  // counts.
  EXPECT_EQ(skills.GetLearnableSkillPoints("dart"), 1);
  EXPECT_EQ(skills.GetValue("reach"), 5.0f);

  // A tag that is never closed spoils the whole file, so there are no skills, and GetValue returns
  // the default handed to it.
  SkillManager& none = Load("<dart");
  ASSERT_EQ(m_Errors.GetTexts().size(), 1u);
  EXPECT_TRUE(m_Errors.GetTexts()[0].Contains("skills.xml(2)")) << m_Errors.GetTexts()[0].AsChar();
  EXPECT_TRUE(none.GetLearnableSkills().empty());
  EXPECT_EQ(none.GetValue("reach", 3.0f), 3.0f);
}
}
