/*
 * Hurts, heals, rewards, saves and reloads an avatar, and reads the outcome from its public
 * fields. Hits and save requests arrive as engine messages that are handled before SendMsg
 * returns, so a test can check their effect at once. What takes time, such as poison and healing,
 * needs frames to be run in between. Avatar, floor and key handling come from AvatarTest.
 */
#include "Engine/Scene/Messages.h"
#include "Game/Avatar/AvatarSwitches.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/World/Saves/SaveStream.h"
#include "tests/Game/Avatar/AvatarTest.h"

namespace
{
class AvatarHealthTest : public AvatarTest
{
protected:
  // A fixed delay before healing, on which the times in the poison test depend.
  AvatarHealthTest() { m_Avatar->m_Properties.HPRegenerationDelay = 2.0f; }

  // A number of hits above 1 spreads further damage over time, with the given damage for each hit.
  void Hit(int damage, int hits = 1, HitKind kind = HitKind::Ordinary)
  {
    VisBaseEntity_cl* turret = Spawn("VisBaseEntity_cl", {100, 300, 0});
    HitRecord hit{.sender = turret, .kind = kind, .damagePoints = damage, .damageHits = hits};
    VisGame_cl::SendMsg(m_Avatar, VAEL_MSG_HIT, reinterpret_cast<intptr_t>(&hit));
  }
};

TEST_F(AvatarHealthTest, PoisonHurtsOnAndWoundsHeal)
{
  Hit(10, 3);
  EXPECT_EQ(m_Avatar->m_Health.m_fDamageTaken, 10.0f);
  // After 3.1 seconds the two later hits have added 10 points each, and healing hasn't begun. Two
  // seconds on, about one second's worth is healed.
  RunSeconds(3.1f);
  EXPECT_EQ(m_Avatar->m_Health.m_fDamageTaken, 30.0f);
  RunSeconds(2.0f);
  EXPECT_NEAR(m_Avatar->m_Health.m_fDamageTaken, 30.0f - m_Avatar->m_Properties.RegenerationSpeed, 3.0f);
  RunSeconds(5.0f);
  EXPECT_EQ(m_Avatar->m_Health.m_fDamageTaken, 0.0f);
}

TEST_F(AvatarHealthTest, TheLastPointOfHealthIsDeadly)
{
  // One point below the maximum is survived, so the next single point must kill.
  Hit(static_cast<int>(m_Avatar->GetMaxHitPoints()) - 1);
  EXPECT_TRUE(m_Avatar->IsAlive());
  Hit(1);
  EXPECT_FALSE(m_Avatar->IsAlive());
  EXPECT_TRUE(m_Avatar->IsRagdollEnabled());
  EXPECT_FALSE(GetSaves().CanSave());
}

// Each case switches one kind of protection on and off again.
TEST_F(AvatarHealthTest, SomeCannotBeKilled)
{
  const float health = m_Avatar->GetMaxHitPoints();
  // The damage is what may remain after three hits of 90: either nothing, or half of the health as
  // the upper limit.
  const struct
  {
    const char* name;
    std::function<void(bool)> set;
    float damage;
  } kCases[] = {
      {"a cheater", [](bool on) { g_AvatarSwitches.godMode = on; }, 0.5f * health},
      {"a superior man", [](bool on) { g_homoSuperior = on; }, 0.0f},
      {"a traveller",
       [this](bool on) {
         // Switching off means waiting until the leap is over, so that the next case starts with
         // an avatar that can be hurt.
         on ? m_Avatar->StartTeleport({0, 500, 0}) : RunSeconds(2.0f);
       },
       0.0f},
      {"an actor",
       [this](bool on) {
         // Both blocks together make him an actor. They are popped again so that later cases
         // aren't protected.
         for (const BlockKind kind : {BlockKind::Input, BlockKind::Borders})
           on ? GetGame().PushBlock(kind) : GetGame().PopBlock(kind);
       },
       0.5f * health},
  };
  for (const auto& [name, set, damage] : kCases)
  {
    m_Avatar->m_Health.m_fDamageTaken = 0.0f;
    set(true);
    for (int i = 0; i < 3; ++i)
      Hit(90);
    set(false);
    EXPECT_TRUE(m_Avatar->IsAlive()) << name;
    EXPECT_EQ(m_Avatar->m_Health.m_fDamageTaken, damage) << name;
  }
}

TEST_F(AvatarHealthTest, BloodPointsKeepToTheirBounds)
{
  m_Avatar->m_Blood.BloodPointsMax = 5;
  m_Avatar->m_Blood.BloodPoints = 4;
  // 4 + 3 is cut to the maximum of 5, and 5 - 7 to 0.
  m_Avatar->AddBloodPoints(3, false);
  EXPECT_EQ(m_Avatar->m_Blood.BloodPoints, 5);
  m_Avatar->RemoveBloodPoints(7);
  EXPECT_EQ(m_Avatar->m_Blood.BloodPoints, 0);
}

TEST_F(AvatarHealthTest, ExperienceGivesSkillPoints)
{
  m_Avatar->m_Experience.XPNeededForSkillPoint = 5000;
  m_Avatar->AddExperience("ui_notice_xp_kill_base", 4900, 0, false);
  EXPECT_EQ(m_Avatar->m_Experience.UnusedSkillPoints, 0);
  m_Avatar->m_Experience.XPNeededForSkillPoint = 0;  // 0 stands for 5000, too
  // The sum of 15150 passes 5000 three times, which gives 3 points, and the third argument adds 2
  // more.
  m_Avatar->AddExperience(nullptr, 10250, 2, true);
  EXPECT_EQ(m_Avatar->m_Experience.UnusedSkillPoints, 5);
  GetGame().m_ChallengeMode = true;
  // In challenge mode, experience is not counted.
  m_Avatar->AddExperience(nullptr, 5000, 1, false);
  EXPECT_EQ(m_Avatar->m_Experience.XP, 15150);
}

// Cover is the only move that continues after loading, and only while its control is held.
TEST_F(AvatarHealthTest, ASaveBringsBackWhatHeHasAndHowHeStands)
{
  for (const AvatarMoveState state :
       {AvatarMoveState::InCover, AvatarMoveState::ChangingCover, AvatarMoveState::OnLedge})
  {
    m_Avatar->m_eMoveState = state;
    m_Avatar->m_Blood.BloodPoints = 2;
    m_Avatar->m_Permissions.SkillCover = 0;
    m_Avatar->m_DpadSkillSlots = {1, 2, 3, 4};
    VaelSaveGame saved;
    {
      const SaveStreamScope scope(saved);
      VisGame_cl::SendMsg(m_Avatar, VAEL_MSG_SAVE_STATE);
    }
    // Overwrites what was saved, so that the checks below can succeed only if loading restores it.
    m_Avatar->m_Blood.BloodPoints = 0;
    m_Avatar->m_Permissions.SkillCover = 1;
    m_Avatar->m_DpadSkillSlots = {};
    VaelSaveGame loaded(saved.TakeData());
    {
      const SaveStreamScope scope(loaded);
      VisGame_cl::SendMsg(m_Avatar, VAEL_MSG_LOAD_STATE);
    }
    // Loading has to read exactly as many bytes as saving wrote, or whatever follows in the stream
    // would be misread.
    EXPECT_TRUE(loaded.GetRemaining() == 0 && !loaded.HasOverrun());
    EXPECT_TRUE(m_Avatar->m_Blood.BloodPoints == 2 && m_Avatar->m_Permissions.SkillCover == 0 &&
                m_Avatar->m_DpadSkillSlots[3] == 4);
    EXPECT_EQ(m_Avatar->IsInCover(), state == AvatarMoveState::InCover);
    // No key is held, so one frame ends the cover that was loaded.
    RunFrames();
    EXPECT_EQ(m_Avatar->m_eMoveState, AvatarMoveState::Normal);
  }
}
}
