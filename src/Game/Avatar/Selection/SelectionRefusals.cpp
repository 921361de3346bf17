#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyRange.h"
#include "Game/App/SoundEvents.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Avatar/Selection/SelectionView.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Entities/Surveillance/UvLight.h"
#include "Game/GUI/Hud/GUIIngame.h"

#include <cfloat>

// Refusals

static VSoundObjectPtr g_NoBloodSound;
static VSoundObjectPtr g_CooldownDenySound;

void PlayNoBloodFeedback()
{
  if (VSoundInstance* sound = GetSoundInstance(g_NoBloodSound))
    sound->Stop();
  g_NoBloodSound = PlaySoundEvent("vael/sfx/character/noblood");
  if (GUIIngame* hud = GetGUIIngame())
    hud->FlashBloodPointSlots();
}

bool PlayCooldownDenyFeedback()
{
  if (GetSoundInstance(g_CooldownDenySound))
    return false;
  g_CooldownDenySound = PlaySoundEvent("vael/sfx/character/cooldown_deny");
  return true;
}

void RefuseWithNotice(const char* textId, const VString& argument)
{
  PlayCooldownDenyFeedback();
  if (GUIIngame* hud = GetGUIIngame())
    hud->AnswerWithNotice(textId, argument);
}

// Presses without an effect

// Returns the ID of a text that tells why the avatar doesn't strike somebody within reach, or null. That no blow hurts
// an enemy is explained from any distance.
const char* SelectionManager::ExplainMissedBlow(const Enemy& enemy) const
{
  const bool isInReach = GetObjectBBoxDistance(enemy) <= GetSkillRange("instant_kill");
  const bool isMeant = isInReach || GetDistanceToMiddle(enemy) <= kMiddleRadius;
  if (!enemy.IsCombatantType() || enemy.m_IsBeingKilled || !isMeant)
    return nullptr;
  if (!enemy.m_IsSelectable)
    return "ui_notice_no_blow";
  if (!isInReach)
    return nullptr;
  if (UvLight::IsLit(enemy.GetPosition()))
    return "ui_notice_violet_light";
  if (enemy.IsRecovering())
    return "ui_notice_blow_later";
  if (!CanStrikeFromHere(enemy))
    return "ui_notice_armour";
  return GetInstantKillManager().CanReach(enemy) ? nullptr : "ui_notice_no_way";
}

// Returns the ID of a text that tells why there is nobody to strike and nothing to use, or null if the player knows it,
// because he has just struck or used something. He may have missed somebody by far, or pressed when a prompt was only
// coming up.
const char* SelectionManager::ExplainMissingInteraction() const
{
  constexpr float kAroundMiddle = 0.5f;  // fraction of the picture's height
  constexpr float kSecondClick = 1.5f;   // seconds in which a double click ends
  const char* reason = nullptr;
  bool isTooFar = m_IsOpponentAhead;
  float nearest = kAroundMiddle;  // the player means whoever he sees nearest to the middle
  for (const Enemy& enemy : EnemyRange())
  {
    const float distance = GetDistanceToMiddle(enemy);
    if (!enemy.IsActive() || !enemy.IsVisible() || enemy.IsFadingOut() || enemy.m_IsBeaming || distance > nearest ||
        !IsFaceOrChestInSight(enemy))
      continue;
    const char* ownReason = ExplainMissedBlow(enemy);
    const bool isFar = !ownReason && IsWatched(enemy, kAroundMiddle);
    if (!ownReason && !isFar)
      continue;
    reason = ownReason;
    isTooFar |= isFar;
    nearest = distance;
  }
  if (reason)
    return reason;
  if (m_EscapeTimeLeft > 0.0f)
    return "ui_notice_escaped";
  if (m_IsRefusedInFight)
    return "ui_notice_fight";
  if (isTooFar)
    return "ui_notice_too_far";
  if (m_BlowTimeLeft > 0.0f || m_Time < m_UseTime + kSecondClick)
    return nullptr;
  const SelectionCandidate& slot = m_Slots[kSlot_Interaction];
  const bool hasPrompt = slot.actions != 0 && slot.object.Get() == m_Highlighted.object.Get();
  return hasPrompt ? "ui_notice_press_again" : "ui_notice_nothing_here";
}

void SelectionManager::ExplainMiss(uint32_t requested) const
{
  const char* reason = nullptr;
  if (requested & UsableActionType::Drag)
    reason = m_IsSeen ? "ui_notice_fight" : "ui_notice_no_body";
  else
    reason = ExplainMissingInteraction();
  if (reason)
    RefuseWithNotice(reason);
}

void SelectionManager::RefuseLeap() const
{
  const Skill* leap = m_Avatar->GetSkillManager().GetSkill("shadow_leap");
  if (leap && leap->IsUsableNow())
    RefuseWithNotice("ui_notice_leap_no_place");
  else if (leap)
    leap->ExplainRefusal();
}

// Tells why the skill, which is ready, has no target. The player aims at whoever he sees nearest to the middle of the
// picture: a boss, somebody in ultraviolet light, or a guard who is too far away.
void SelectionManager::ExplainMissingTarget(const Skill& skill) const
{
  constexpr float kCentimetresPerMetre = 100.0f;
  const Enemy* target = nullptr;
  float nearest = 0.25f;  // fraction of the picture's height
  for (const Enemy& enemy : EnemyRange())
  {
    const bool canBeSeen = enemy.IsActive() && enemy.IsVisible();
    const float distance = canBeSeen ? GetDistanceToMiddle(enemy) : FLT_MAX;
    if (distance >= nearest || !IsFaceOrChestInSight(enemy))
      continue;
    target = &enemy;
    nearest = distance;
  }
  if (target && !skill.CanUseOn(target, 0.0f))
    return RefuseWithNotice(skill.ExplainImmunity(*target));
  if (!target || skill.CanUseOn(target, GetObjectBBoxDistance(*target)))
    return RefuseWithNotice("ui_notice_skill_no_target");
  RefuseWithNotice("ui_notice_skill_too_far", FormatString("%.0f", skill.GetMaxDistance() / kCentimetresPerMetre));
}
