/*
 * Carries a skill through the life cycle that its subclasses share. Named balance values fill its
 * fields, TryActivate checks the conditions and takes the blood, Update runs down the cooldown and
 * the active time, and End closes the skill. Activate is left to the subclass, which may rely on
 * IsUsableNow having passed unless ExchangeState is restoring a saved skill.
 */
#include "Game/Avatar/Skills/Skill.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Platform/AchievementTracker.h"
#include "Game/App/SoundEvents.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Cutscenes/TutorialActionFilter.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

Skill::Skill(SkillManager& manager, const char* id, int SkillPermissions::*permission)
    : m_Id(ToLowerCopy(id)),
      m_Manager(manager),
      m_Avatar(manager.GetAvatar()),
      m_LearnedFlag("skill_" + m_Id),
      m_Permission(permission)
{
  // The manager's table may have been filled before this object existed, so its values are
  // replayed here. An override of SetValue in a subclass can't run during this constructor; it
  // gets its values from the next SkillManager::UpdateValues.
  for (const auto& [name, value] : manager.GetValues())
    Skill::SetValue(name, value);
  for (const SkillManager::LearnableSkill& record : manager.GetLearnableSkills())
    if (record.m_Name == m_Id && m_iSlot == 0)
      m_iSlot = record.m_Slot;
  m_bLearned = GetGameGlobals()->IsFlagSet(m_LearnedFlag.View(), false);
}

void Skill::SetValue(const VString& name, float value)
{
  if (!name.BeginsWith(m_Id.View()))
    return;
  // For the ID "confuse", "confuse_cost" leaves "_cost" and sets the cost. "shadow_leap_distance"
  // leaves "_distance" for "shadow_leap", which matches no branch and is ignored here.
  const std::string_view suffix = name.View().substr(m_Id.View().size());
  if (suffix == "_cost")
    m_iCost = static_cast<int>(value);
  else if (suffix == "_cooldown")
    m_fCooldown = value;
  else if (suffix == "_cancelable")
    m_bCancelable = value != 0.0f;
  else if (suffix == "_duration")
    m_fDuration = value;
  else if (suffix == "_is_far_skill")
    m_bFarSkill = value != 0.0f;
}

float Skill::GetValue(const char* parameter) const
{
  return m_Manager.GetValue(FormatString("%s_%s", m_Id.AsChar(), parameter).View());
}

void Skill::ConfuseEnemiesAround(const hkvVec3& centre, const Enemy* excluded) const
{
  // A value missing from the table reads as 0, so a skill without "soi_duration" confuses nobody.
  if (const float seconds = GetValue("soi_duration"); seconds > 0.0f)
    Avatar::ConfuseEnemiesInRadius(GetValue("soi_radius"), centre, seconds, excluded);
}

// Whether it can be used

bool Skill::CanOverrideCooldown() const
{
  // The extra point comes on top of the cost: a skill that costs 2 needs 3 points to skip its
  // cooldown.
  return m_bCooldownOverride && m_Avatar.m_Blood.BloodPoints >= m_iCost + 1;
}

bool Skill::IsAvailable() const
{
  const VProfilingScope profiling(GetSkillProfiling().isAvailable);
  return m_bLearned && (!m_Permission || m_Avatar.m_Permissions.*m_Permission != 0) && !m_Avatar.IsBurningInUvLight();
}

bool Skill::IsUsableNow() const
{
  const VProfilingScope profiling(GetSkillProfiling().isUsableNow);
  const TutorialActionFilter* tutorial = VaelGame::Get()->m_TutorialFilter;
  return IsAvailable() && m_Avatar.m_Blood.BloodPoints >= m_iCost &&
         (m_fCooldownLeft <= 0.0f || CanOverrideCooldown()) && (!tutorial || tutorial->IsSkillAllowed(m_Id));
}

bool Skill::CanUseOn(const VisBaseEntity_cl* /*target*/, float distance) const
{
  return IsUsableNow() && GetMaxDistance() >= distance;
}

float Skill::GetMaxDistance() const
{
  const VProfilingScope profiling(GetSkillProfiling().getMaxDistance);
  return m_bFarSkill ? m_Manager.m_FarRange : m_Manager.m_NearRange;
}

// Use

void Skill::ExplainRefusal() const
{
  // Blood is checked first, so its sound wins if both reasons apply. Other reasons, such as an
  // unlearned skill or UV light, stay silent.
  if (m_Avatar.m_Blood.BloodPoints < m_iCost)
    PlayNoBloodFeedback();
  else if (m_fCooldownLeft > 0.0f && !CanOverrideCooldown())
    PlayCooldownDenyFeedback();
}

bool Skill::TryActivate(VisBaseEntity_cl* target)
{
  constexpr int kStatistic_SkillUse = 18;
  if (!IsUsableNow())
  {
    ExplainRefusal();
    return false;
  }
  if (m_iSlot >= 1)
    GetAchievementTracker().IncrementStat(kStatistic_SkillUse);
  // Must come before the cooldown is restarted below, because the old remainder shows whether the
  // override was used. With a cost of 2, such a use takes 1 + 2 = 3 points.
  if (m_fCooldownLeft > 0.0f)
    m_Avatar.RemoveBloodPoints(1);
  Activate(target);
  // Handlers run before the cost is taken and the cooldown restarts.
  SkillActivatedData data(&g_Callbacks.OnSkillActivated, m_Id);
  g_Callbacks.OnSkillActivated.TriggerCallbacks(&data);
  m_Avatar.RemoveBloodPoints(m_iCost);
  m_fCooldownLeft = m_fCooldown;
  return true;
}

void Skill::Stop()
{
  if (!m_bActive || !m_bCancelable)
    return;
  End();
  m_bActive = false;
}

// A skill that is under way is saved as if it had not been used: with a cost of 2, the save gets
// no cooldown and a refund of 2, which loading adds to the blood points. Reading and writing share
// the order of the three exchanges.
void Skill::ExchangeState()
{
  float cooldownLeft = IsUnderWay() ? 0.0f : m_fCooldownLeft;
  float timeLeft = m_bActive && OutlastsLoading() ? m_fTimeLeft : 0.0f;
  int32_t refund = IsUnderWay() ? m_iCost : 0;  // blood points
  SaveGameExchangeFloat(cooldownLeft);
  SaveGameExchangeFloat(timeLeft);
  SaveGameExchangeInt(refund);
  if (GetSaveStream()->IsWriting())
    return;
  m_fCooldownLeft = cooldownLeft;
  m_Avatar.m_Blood.BloodPoints += refund;
  if (timeLeft <= 0.0f)
    return;
  // Bypasses TryActivate, so a restored skill costs nothing again. The saved time is set
  // afterwards to replace any duration that Activate sets. Skills that outlast loading must accept
  // a null target.
  Activate(nullptr);
  m_fTimeLeft = timeLeft;
}

void Skill::Update(float seconds)
{
  m_bLearned = GetGameGlobals()->IsFlagSet(m_LearnedFlag.View(), false);
  if (m_fCooldownLeft > 0.0f)
    m_fCooldownLeft -= seconds;
  if (m_fCooldownLeft < 0.0f)
  {
    // Clamping to 0 keeps the sound from repeating in the next frame.
    m_fCooldownLeft = 0.0f;
    if (m_Manager.GetSelectedSkill() == this || m_Id == "shadow_leap")
      PlaySoundEvent("vael/sfx/character/cooldown_done");
  }
  if (!m_bActive)
    return;
  m_fTimeLeft -= Vision::GetTimer()->GetTimeDifference();
  if (m_fTimeLeft > 0.0f)
    return;
  // Cleared before End, so CastGesture::Finish returns false for a clip that ran out without its
  // event.
  m_bActive = false;
  End();
}
