/*
 * Carries out the action that the player requests. PerformAction picks one slot from the requested
 * bits, and ExecuteOnSlot keeps those that the slot offers, then passes them on to the code for
 * places, the lure, objects or enemies. The methods share m_Avatar, which PerformAction sets and
 * the others use without a null check, so requests must enter there. Slots and marker targets are
 * copied before the avatar acts, because acting can change them.
 */
#include "Engine/Base/Profiling.h"
#include "Engine/Base/Sync.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/SoundEvents.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Avatar/Selection/TargetMarkers.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Cutscenes/TutorialActionFilter.h"
#include "Game/Entities/Components/InteractionOverwrite.h"
#include "Game/Entities/VaelDoor.h"
#include "Game/Entities/VaelTrigger.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

// Refusals

static VSoundObjectPtr g_NoBloodSound;
static VSoundObjectPtr g_CooldownDenySound;

// Stops the last sound first, so repeated refusals restart it instead of overlapping.
void PlayNoBloodFeedback()
{
  if (VSoundInstance* sound = GetSoundInstance(g_NoBloodSound))
    sound->Stop();
  g_NoBloodSound = PlaySoundEvent("vael/sfx/character/noblood");
  if (GUIIngame* hud = GetGUIIngame())
    hud->m_Gauges.FlashBloodPointSlots();
}

// Lets a running sound finish, so repeated presses neither restart nor stack it.
void PlayCooldownDenyFeedback()
{
  if (!GetSoundInstance(g_CooldownDenySound))
    g_CooldownDenySound = PlaySoundEvent("vael/sfx/character/cooldown_deny");
}

// The request

bool SelectionManager::PerformAction(uint32_t requested)
{
  V_ASSERT_MAIN_THREAD();
  static const int element = GetProfilingElementId(kNoProfilingElement, "\tPerformAction");
  const VProfilingScope profiling(element);
  m_Avatar = VaelGame::Get()->m_Avatar;
  if (!m_Avatar || m_Avatar->GetSkillManager().IsSkillActive("vampiric_vision"))
    return false;
  // The groups are tested in a fixed order and the first match decides. A request with an
  // interaction bit never reaches the later groups, even if its slot refuses.
  if (requested & kInteractionActions)
    return ExecuteOnSlot(kSlot_Interaction, requested);
  if (requested & kTeleportActions)
  {
    const Skill* leap = m_Avatar->GetSkillManager().GetSkill("shadow_leap");
    // This only plays the sound. The request still goes on, and a leap is finally refused by
    // TryActivateSkill in ExecuteTeleport.
    if (leap && leap->m_fCooldownLeft > 0.0f && !leap->CanOverrideCooldown())
      PlayCooldownDenyFeedback();
    return ExecuteOnSlot(kSlot_Teleport, requested);
  }
  if (requested & UsableActionType::Drag)
    return ExecuteOnSlot(kSlot_Drag, requested);
  return requested & kSkillActions && ExecuteSkill(requested);
}

// Looks only at the slots. ExecuteOnSlot can still refuse an offered action, for example while the
// avatar is dragging somebody.
bool SelectionManager::IsOffered(uint32_t requested) const
{
  return std::ranges::any_of(m_Slots,
                             [requested](const SelectionCandidate& slot) { return (slot.actions & requested) != 0; });
}

// Uses the selected skill on its target, or immediately if it needs none.
bool SelectionManager::ExecuteSkill(uint32_t requested)
{
  if (ExecuteOnSlot(kSlot_Skill, requested))
    return true;
  SkillManager& skills = m_Avatar->GetSkillManager();
  const Skill* selected = skills.GetSelectedSkill();
  if (!selected)
    return false;
  if (!selected->NeedsTarget())
    return skills.ActivateSelectedSkill(nullptr);
  selected->ExplainRefusal();
  return false;
}

// A press uses only a door or a switch whose prompt the player sees.
bool SelectionManager::ExecuteOnSlot(Slot slot, uint32_t requested)
{
  const SelectionCandidate chosen = m_Slots[slot];  // copied, because the action may change the slot
  const VisBaseEntity_cl* forcedDrainTarget = GetInstantKillManager().m_pForcedDrainTarget.Get();
  // A script that waits for a drain would wait in vain if its target were killed, so the request
  // becomes a drain. The whole mask is replaced: Kill | Confuse turns into Drain alone, which then
  // works only if the slot offers it.
  if (requested & UsableActionType::Kill && forcedDrainTarget && chosen.object.Get() == forcedDrainTarget)
    requested = UsableActionType::Drain;
  const uint32_t actions = chosen.actions & requested;
  VisTypedEngineObject_cl* object = chosen.object.Get();
  // Applies to doors and switches only; other actions need no highlighted object.
  const bool lacksPrompt =
      actions & (UsableActionType::Door | UsableActionType::Trigger) && object != m_Highlighted.object.Get();
  if (m_Avatar->IsDragging() || GetInstantKillManager().IsRunning() || actions == 0 || lacksPrompt)
    return false;
  if (InteractionOverwrite* overwrite = GetInteractionOverwrite(object); overwrite && overwrite->Enabled)
  {
    // The order sets the priority, and only the first match is reported: for Drain | Kill the
    // overwrite gets the name of Drain.
    for (const uint32_t action :
         {UsableActionType::Drain, UsableActionType::Kill, UsableActionType::DrainTeleport, UsableActionType::Confuse,
          UsableActionType::Drag, UsableActionType::LedgeTeleport, UsableActionType::Door, UsableActionType::Trigger})
    {
      if (!(actions & action))
        continue;
      overwrite->Perform(GetUsableActionName(action));
      break;
    }
    // The overwrite takes the place of the normal action, so the result is false even after
    // Perform.
    return false;
  }
  if (actions & (kTeleportActions | UsableActionType::CoverSwitch))
    return ExecuteTeleport(chosen, actions);
  // Must come before ExecuteOnObject, which refuses a null object: the lure is aimed at a place
  // and its skill gets no target. The selected skill may have changed since the slot was filled,
  // so it is checked again.
  if (actions & UsableActionType::Lure)
  {
    const Skill* selected = m_Avatar->GetSkillManager().GetSelectedSkill();
    return selected && selected->m_Id == "shadow_lure" && m_Markers->GetFlags() & kTarget_Lure &&
           m_Avatar->GetSkillManager().ActivateSelectedSkill(nullptr);
  }
  return ExecuteOnObject(object, actions);
}

// Objects

bool SelectionManager::ExecuteOnObject(VisTypedEngineObject_cl* object, uint32_t actions)
{
  if (!object)
    return false;
  if (actions & (UsableActionType::Door | UsableActionType::Trigger))
  {
    auto* door = VCast<VaelDoor>(object);
    auto* trigger = VCast<VaelTrigger>(object);
    if (door)
      m_Avatar->PlayOpenDoor(*door);
    else if (trigger)
      FireTriggerTargets(trigger->GetTriggerSource());
    return door || trigger;
  }
  // Doors and switches have returned by now and keep their highlight.
  ClearHighlight(object);
  if (actions & (UsableActionType::Drag | UsableActionType::Drain | UsableActionType::Kill))
    return ExecuteOnEnemy(VCast<Enemy>(object), actions);
  // What remains, such as Confuse, is done by the selected skill.
  auto* entity = VCast<VisBaseEntity_cl>(object);
  return entity && m_Avatar->GetSkillManager().ActivateSelectedSkill(entity);
}

bool SelectionManager::TryActivateSkill(const char* id, VisBaseEntity_cl* target) const
{
  Skill* skill = m_Avatar->GetSkillManager().GetSkill(id);
  return skill && skill->TryActivate(target);
}

bool SelectionManager::ExecuteOnEnemy(Enemy* enemy, uint32_t actions)
{
  if (!enemy)
    return false;
  // Drain wins if both bits are set. Dragging isn't a skill and starts directly below.
  if (!(actions & UsableActionType::Drag))
    return TryActivateSkill(actions & UsableActionType::Drain ? "drain" : "instant_kill", enemy);
  m_Avatar->StartDragging(enemy);
  return true;
}

// Places

// False if the target has been lost since the choice, or if a tutorial refuses it. That never happens to ledges.
static bool IsAllowed(uint32_t actions, const CoverCandidate& target)
{
  using Teleport = TutorialActionFilter::Teleport;
  TutorialActionFilter* tutorial = VaelGame::Get()->m_TutorialFilter;
  const Teleport kind = actions & UsableActionType::CoverSwitch ? Teleport::Switch : Teleport::Leap;
  // A ledge jump takes its goal from the slot, not from this target, so the target needn't be
  // valid.
  return actions & UsableActionType::LedgeTeleport ||
         (target.isValid && (!tutorial || tutorial->AllowTeleport(kind, target)));
}

bool SelectionManager::ExecuteTeleport(const SelectionCandidate& chosen, uint32_t actions)
{
  const CoverCandidate target = m_Markers->GetTarget();  // copied, because leaving the cover may change it
  if (!IsAllowed(actions, target))
    return false;
  // A switch between covers doesn't activate "shadow_leap", so the skill can't refuse it.
  if (actions & UsableActionType::CoverSwitch)
  {
    m_Avatar->LeaveCover(true);
    return m_Avatar->StartCoverMove(target, true);
  }
  auto* ledge = VCast<VaelLedge>(chosen.object.Get());
  // The order matters: a lost ledge is noticed before the skill is activated, so no leap is spent
  // on a jump that can't start.
  if ((actions & UsableActionType::LedgeTeleport && !ledge) || !TryActivateSkill("shadow_leap", nullptr))
    return false;
  if (actions & UsableActionType::LedgeTeleport)
  {
    m_Avatar->StartRailingJump(ledge, chosen.position);
    return true;
  }
  // Done only after the skill has been activated, so a refused leap leaves the avatar in his
  // cover.
  m_Avatar->LeaveCover(true);
  if (target.kind == CoverKind::Cover)  // the slot may still hold the kind of the last frame's target
    return m_Avatar->StartCoverMove(target, false);
  m_Avatar->StartTeleport(target.target);
  return true;
}
