/*
 * Uses the game's own skills on two guards, follows their effects over time and checks that no
 * skill leaves a trace when it is broken off. The constructor writes skill records and gesture
 * clips, loads the house with the guards and then spawns the avatar, so that he finds his skills
 * and animations ready. Use aims a skill at Bill. For skills with a gesture, the effect waits for
 * an event in the clip, so the tests look once before and once after that moment.
 */
#include "Engine/Scene/Particles/Particles.h"
#include "Game/AI/Senses/AIStimulus.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Entities/Surveillance/UvLight.h"
#include "tests/Support/GuardTest.h"

#include <functional>

namespace
{
// The avatar uses his skills on two guards: Bill is five metres in front of him, and Ann is two metres beside Bill.
class SkillObjectsTest : public GuardTest
{
protected:
  SkillObjectsTest()
  {
    // All skills are learned from the start except quick_healing, which the regeneration test adds
    // later. As the last record, it then replaces the duration of 2 with 0.
    m_Data.Write("skills.xml", R"(<skills>
      <basics learned="true" range_near_range="600" range_far_range="900"/>
      <shadow_bolt learned="true" slot="7"/> <confuse learned="true" slot="1" confuse_effectduration="5"
        confuse_soi_radius="300" confuse_soi_duration="1"/> <shadow learned="true" slot="5" shadow_duration="3"/>
      <shadow_lure learned="true" slot="4"/> <instant_kill learned="true"/> <shadow_kill learned="true" slot="8"/>
      <drain learned="true"/> <shadow_leap learned="true"/> <vampiric_vision learned="true"
        vampiric_vision_show_path="1"/> <vampiric_regeneration learned="true" slot="2"
        vampiric_regeneration_duration="2"/> <shadow_path learned="true" shadow_path_view_distance="50000"/>
      <speedbuff learned="true" slot="6" speedbuff_duration="2"/> <massconfuse learned="true" slot="3"
        massconfuse_effectduration="4"/> <shadow_grip learned="true" shadow_grip_noise="200"/>
      <quick_healing vampiric_regeneration_duration="0"/></skills>)");
    // The event comes 0.5 seconds into each gesture. The tests rely on it: nothing has happened
    // after 0.3 seconds, and the effect is there after 0.7.
    for (const char* clip : {"pla_rangecombat", "pla_rangecombat_confuse", "pla_rangecombat_massconfuse"})
      WriteClip({clip, 1.0f, {}, 0.0f, {{0.5f, "start_skill"}}});
    ReloadAnimations();
    LoadHouse(
        "<DynamicSelector><Assumption name='$ai_isConfused'/><Assumption name='$ai_isDead' invert='true'/>"
        "</DynamicSelector>",
        VString(kBill) + "<Object class='Enemy' id='11' key='ann' model='char_guard.model' pos='200/700/0'/>");
    m_Scenery.AddFloor();
    m_Avatar = static_cast<Avatar*>(SpawnCharacter<Avatar>({700, 500, 0}, kPlayerModel));
    m_Avatar->SetParentZone(&GetZone("hall"));
    GetGame().AttachPlayerCamera();
    RunFrames(2);
    m_Avatar->m_Blood.BloodPoints = m_Avatar->m_Blood.BloodPointsMax = 5;
    // Messages from the set-up must not count against the tests.
    m_Errors.Forget();
  }

  // The id must belong to an existing skill object, as the pointer is followed unchecked.
  Skill& GetSkill(const char* id) { return *m_Avatar->GetSkillManager().GetSkill(id); }
  bool Use(const char* id) { return GetSkill(id).TryActivate(Find<Enemy>("bill")); }

  // Returns Bill. If he has died, a new Bill is created.
  Enemy& GetVictim()
  {
    auto* victim = VCast<Enemy>(ResolveObjectReference("bill"));
    if (victim && victim->IsActive())
      return *victim;
    // The dead one goes first, so that the key "bill" does not belong to two guards.
    if (victim)
      victim->DisposeObject();
    LoadObjects(kBill);
    // The new Bill has to belong to the hall too, because one of the interruptions unloads that
    // zone.
    Find<Enemy>("bill")->SetParentZone(&GetZone("hall"));
    RunFrames(2);
    return GetGuard("bill");
  }

  Avatar* m_Avatar;
};

TEST_F(SkillObjectsTest, ConfusionComesWithTheGestureAndSpreads)
{
  const Enemy& bill = GetGuard("bill");
  const Enemy& ann = GetGuard("ann");
  ASSERT_TRUE(Use("confuse"));
  EXPECT_EQ(m_Avatar->m_Blood.BloodPoints, 4);
  RunSeconds(0.3f);
  EXPECT_EQ(bill.GetState(), kEnemyState_Normal);
  RunSeconds(0.4f);
  EXPECT_EQ(bill.GetState(), kEnemyState_Confused);
  EXPECT_EQ(ann.GetState(), kEnemyState_Confused);
  // Now 2.2 seconds have passed, 1.7 of them since the gesture's event. Ann, 200 from Bill and so
  // within the radius of 300, was confused for 1 second only, while Bill's 5 seconds still run.
  RunSeconds(1.5f);
  EXPECT_EQ(bill.GetState(), kEnemyState_Confused);
  EXPECT_EQ(ann.GetState(), kEnemyState_Normal) << "she only stood near him";

  ASSERT_TRUE(Use("massconfuse"));
  RunSeconds(0.7f);
  EXPECT_EQ(ann.GetState(), kEnemyState_Confused);
}

TEST_F(SkillObjectsTest, AShadowBoltFollowsItsVictim)
{
  Enemy& bill = GetGuard("bill");
  bill.m_HitPoints = 4;  // it kills also those who take several blows
  ASSERT_TRUE(Use("shadow_bolt"));
  // Moves him 300 aside before the bolt leaves the hand, so a bolt sent to his old place would
  // miss.
  bill.TeleportTo({200, 200, 0}, true, true);
  RunSeconds(0.3f);
  EXPECT_EQ(bill.GetState(), kEnemyState_Normal);
  RunSeconds(0.5f);
  EXPECT_EQ(bill.GetState(), kEnemyState_Dead);
  EXPECT_TRUE(bill.IsFadingOut());
  EXPECT_EQ(GetGuard("ann").GetState(), kEnemyState_Normal);
}

TEST_F(SkillObjectsTest, RegenerationNeedsAWound)
{
  // Taken before the first use, to show at the end that the effects are gone again.
  const size_t effectCount = VisParticleEffect_cl::GetEffects().size();
  EXPECT_FALSE(Use("vampiric_regeneration"));
  m_Avatar->m_Health.m_fDamageTaken = 40.0f;
  ASSERT_TRUE(Use("vampiric_regeneration"));
  RunSeconds(1.0f);
  // Half of the 2 seconds has healed about half of the 40.
  EXPECT_LT(m_Avatar->m_Health.m_fDamageTaken, 21.0f);
  RunSeconds(1.1f);
  EXPECT_EQ(m_Avatar->m_Health.m_fDamageTaken, 0.0f);

  GetGameGlobals()->SetFlag("skill_quick_healing");
  m_Avatar->GetSkillManager().UpdateValues();
  m_Avatar->m_Health.m_fDamageTaken = 40.0f;
  ASSERT_TRUE(Use("vampiric_regeneration"));
  // Even with a duration of zero, the healing shows its effect, which must then end by itself.
  EXPECT_GT(VisParticleEffect_cl::GetEffects().size(), effectCount);
  RunSeconds(0.2f);
  EXPECT_EQ(m_Avatar->m_Health.m_fDamageTaken, 0.0f);
  RunSeconds(2.0f);
  EXPECT_EQ(VisParticleEffect_cl::GetEffects().size(), effectCount);

  m_Avatar->m_Health.m_fDamageTaken = 40.0f;
  // In this light the wound alone is not enough, and the skill refuses to start.
  m_Avatar->ApplyUvLightDamage({700, 500, 300}, *Add<UvLight>());
  EXPECT_FALSE(Use("vampiric_regeneration"));
  EXPECT_TRUE(GetSkill("vampiric_regeneration").IsAvailable()) << "the skill ring still offers it";
}

// Even if a skill is interrupted, the player must get back his control, his camera and the normal speed of time.
TEST_F(SkillObjectsTest, SkillsLeaveNothingBehindWhenTheyAreInterrupted)
{
  const struct
  {
    const char* name;
    std::function<void()> happens;
  } kInterruptions[] = {
      {"nothing", [] {}},
      {"the victim is confused", [this] { GetGuard("bill").SetConfused(2.0f, false); }},
      {"the avatar is hit",
       [this] {
         m_Avatar->ApplyDamage({0, 0, 100}, 5.0f, false, true);
       }},
      {"a cutscene begins", [this] { m_Avatar->EnterCutsceneMode(true); }},
      {"the player opens a menu",
       [this] {
         GetGameModeManager()->SwitchMode(kGameMode_InGameMenu);
         RunFrames(10);
         GetGameModeManager()->SwitchMode(kGameMode_Play);
       }},
      {"light burns the avatar",
       [this] {
         m_Avatar->ApplyUvLightDamage({700, 500, 300}, *Add<UvLight>());
       }},
      {"the zone of the victim goes and comes",
       [this] {
         GetZone("hall").GetContent().Unload();
         RunFrames(3);
         ZoneSceneManager::Get()->ReloadZones();
       }},
      {"the victim dies", [this] { GetGuard("bill").Kill(true, hkvVec3::Unset(), nullptr); }},
      {"the victim is removed", [this] { Find<Enemy>("bill")->DisposeObject(); }},
  };
  // Each skill meets each interruption, all with the same avatar, so anything left behind would
  // also disturb the rounds after it.
  for (const auto& [name, happens] : kInterruptions)
  {
    for (const std::unique_ptr<Skill>& skill : m_Avatar->GetSkillManager().GetSkills())
    {
      SCOPED_TRACE(FormatString("%s, and %s", skill->m_Id.AsChar(), name).AsChar());
      m_Avatar->m_Blood.BloodPoints = 5;
      // A small wound, since regeneration would not start without one.
      m_Avatar->m_Health.m_fDamageTaken = 10.0f;
      // The result is not checked, because a skill that refuses must leave nothing behind either.
      skill->TryActivate(&GetVictim());
      // Still before the event at 0.5 seconds, so a gesture is broken off before its effect
      // begins.
      RunSeconds(0.2f);
      happens();
      // Together with the 0.2 seconds before, this outlasts the longest duration of a skill on the
      // avatar himself, the 3 seconds of shadow.
      RunSeconds(3.5f);
      skill->Stop();
      RunFrames(2);
      EXPECT_FALSE(skill->m_bActive);
      EXPECT_TRUE(m_Avatar->CanAct());
      EXPECT_FALSE(Vision::GetTimer()->GetSlowMotion());
      EXPECT_TRUE(m_Avatar->IsVisible());
    }
  }
}
}
