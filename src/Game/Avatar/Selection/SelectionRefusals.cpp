/*
 * Answers a press that can't be carried out with a sound and, if there is a HUD, with a text that
 * gives the reason. RefuseWithNotice joins the two, and the member functions choose the text or
 * let the skill explain itself. The sound handles are static, so all callers share one sound of
 * each kind.
 */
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
  // Stopped first, because the handle is about to be overwritten and the old sound would play on
  // beside the new one.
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
  // The result is ignored: the notice appears even if the sound of an earlier refusal is still
  // playing.
  PlayCooldownDenyFeedback();
  if (GUIIngame* hud = GetGUIIngame())
    hud->AnswerWithNotice(textId, argument);
}

void SelectionManager::RefuseLeap() const
{
  const Skill* leap = m_Avatar->GetSkillManager().GetSkill("shadow_leap");
  // If the skill itself is ready, only a place to land can be missing. Without the skill, there is
  // no answer at all.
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
  // Serves as limit and as best value so far: an enemy at 0.3 is never taken, and one at 0.1
  // replaces one at 0.2.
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
  // A distance of 0 rules out the range as the reason, so a refusal here comes from the target
  // itself.
  if (target && !skill.CanUseOn(target, 0.0f))
    return RefuseWithNotice(skill.ExplainImmunity(*target));
  // A target that the skill accepts at its real distance isn't too far away, so only the general
  // text fits. What remains below is the range: 800 units are shown as 8.
  if (!target || skill.CanUseOn(target, GetObjectBBoxDistance(*target)))
    return RefuseWithNotice("ui_notice_skill_no_target");
  RefuseWithNotice("ui_notice_skill_too_far", FormatString("%.0f", skill.GetMaxDistance() / kCentimetresPerMetre));
}
