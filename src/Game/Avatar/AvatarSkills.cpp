/*
 * Connects the avatar's skills to the rest of the game: the pace of the world, the guards, the
 * noise of kills and the reward in experience. GetSkillManager creates the skills on first use,
 * and the methods that need a skill's state or a tuned value go through it. ApplyWorldSpeedup
 * passes one time factor to timer, physics and sound, which must agree.
 */
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Game/AI/AITypes.h"
#include "Game/AI/Enemy/EnemyRange.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/SoundEvents.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Avatar/Skills/SkillObjects.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/World/VaelGame.h"

#include <utility>

SkillManager& Avatar::GetSkillManager() const
{
  if (!m_pSkillManager)
  {
    // The manager needs a non-const avatar, hence the cast. The pointer is set before LoadSkills,
    // so a call of this method during loading finds the manager and doesn't create a second one.
    m_pSkillManager = std::make_unique<SkillManager>(const_cast<Avatar&>(*this));
    m_pSkillManager->LoadSkills();
  }
  return *m_pSkillManager;
}

// Speed of the world

void Avatar::ApplyWorldSpeedup()
{
  constexpr float kSlowest = 0.1f;
  constexpr float kTicksPerSecond = 60.0f;
  const SkillManager& skills = GetSkillManager();
  const Skill* vision = skills.GetSkill("vampiric_vision");
  const bool isPlaying = VaelGame::Get()->GetPlayGameMode() != nullptr;
  const bool hasVision = isPlaying && vision && vision->m_bActive;
  const bool hasBuff = isPlaying && skills.IsSkillActive("speedbuff");
  m_bWorldSlowed = hasVision || hasBuff;
  // Vision wins over the buff when both are active; the factors aren't multiplied.
  const float factor = hasVision ? skills.GetValue("vampiric_vision_speedup_factor", 0.5f)
                       : hasBuff ? skills.GetValue("speedbuff_world_speedup_factor", 0.75f)
                                 : 1.0f;
  // The lower bound keeps the division below away from zero, and the upper one keeps a skill from
  // speeding the world up.
  m_fWorldTimeFactor = std::clamp(factor, kSlowest, 1.0f);
  Vision::GetTimer()->SetSlowMotion(m_bWorldSlowed);
  Vision::GetTimer()->SetSlowMotionScale(m_fWorldTimeFactor);
  // A slower world gets more physics ticks: at a factor of 0.5 it is 60 / 0.5 = 120.
  vPhysXModule::Get()->SetPhysicsTickCount(static_cast<int>(kTicksPerSecond / m_fWorldTimeFactor));
  VSoundManager::GlobalManager().SetTimeScale(m_fWorldTimeFactor);
}

// Effects on guards

bool Avatar::IsShadowKillSelected() const
{
  const Skill* selected = GetSkillManager().GetSelectedSkill();
  // The id must be compared before the cast, which is valid only for a ShadowKillSkill.
  return m_bTeleporting ||
         (selected && selected->m_Id == "shadow_kill" && static_cast<const ShadowKillSkill*>(selected)->m_bExecuting);
}

void Avatar::ConfuseEnemiesInRadius(float radius, const hkvVec3& centre, float seconds, const Enemy* excluded)
{
  for (Enemy& enemy : EnemyRange())
  {
    const bool isInReach = enemy.GetPosition().GetDistanceTo(centre) < radius;
    // Guards in any state but the normal one are left alone. A null excluded spares nobody.
    if (&enemy != excluded && isInReach && enemy.IsVisible() && enemy.GetState() == kEnemyState_Normal &&
        enemy.CanBeConfused())
      enemy.SetConfused(seconds, false);
  }
}

bool Avatar::GetStimulusRadius(AIStimulusType type, float& radius) const
{
  const SkillManager& skills = GetSkillManager();
  switch (type)
  {
    case kAIStimulus_SilentKillNoise:
    case kAIStimulus_DefaultKillNoise:
      radius = skills.GetValue(GetInstantKillManager().IsTeleportKillRunning() ? "shadow_kill_noise" : "kill_noise");
      return true;
    case kAIStimulus_DrainKillNoise:
      radius = skills.GetValue("drain_noise", 0.0f);
      // Scaling would turn the marker -1 into an ordinary number, so it skips the boost.
      if (radius != -1.0f)  // -1 stands for the type's own radius
        radius *= skills.GetBoostFactor("drain_noise_boost");
      return true;
    default:
      return false;
  }
}

// Experience

// Adds experience and the skill points that it yields. A negative value takes both away.
void Avatar::AddExperience(const char* noticeTextId, int xp, int extraSkillPoints, bool isBonus)
{
  // Challenge mode ignores extra skill points too.
  if (VaelGame::Get()->m_ChallengeMode)
    return;
  const TextTable& texts = GetGameGlobals()->GetTexts();
  const int perPoint = m_Experience.GetSkillPointPrice();
  const int before = std::exchange(m_Experience.XP, m_Experience.XP + xp);
  // Counts the multiples of the price that were crossed. At 5000, going from 4800 to 5200 gives 1
  // - 0 = 1 point; losing those 400 again gives -1.
  const int points = extraSkillPoints + m_Experience.XP / perPoint - before / perPoint;
  m_Experience.UnusedSkillPoints += points;
  if (points > 0)
  {
    PlaySoundEvent("vael/sfx/skillpoint_gained");
    GetGUIIngame()->m_Notices.ShowEventText(texts.ResolveText("ui_notice_sp_levelup"));
  }
  // An award of skill points alone ends here, without a notice about XP.
  if (xp == 0)
    return;
  if (noticeTextId)
    GetGUIIngame()->m_Notices.ShowEventText(FormatString("%s (%s%i%s)", texts.GetText(noticeTextId).AsChar(),
                                                         isBonus && xp >= 0 ? "+" : "", xp,
                                                         texts.GetText("ui_hud_xp").AsChar()));
  GetGUIIngame()->m_Notices.SetXpProgress(static_cast<float>(before % perPoint) / static_cast<float>(perPoint));
  if (!isBonus)
    PlaySoundEvent("vael/sfx/xp");
}
