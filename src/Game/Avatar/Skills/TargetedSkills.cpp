/*
 * Decides which enemies the targeted skills accept, and carries out confusion and takedowns. A
 * CanUseOn adds its own conditions to those of its base class. The two confusion skills only start
 * a gesture in Activate and take effect in End, provided that Finish returns true, whereas the
 * takedowns turn to the instant kill code at once. ShadowKillSkill also waits for callbacks, which
 * Activate registers and End deregisters.
 */
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Messages.h"
#include "Game/AI/AITypes.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyRange.h"
#include "Game/AI/Senses/AIStimulus.h"
#include "Game/App/SoundEvents.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Avatar/Selection/SelectionView.h"
#include "Game/Avatar/Selection/UsableActions.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Avatar/Skills/SkillObjects.h"
#include "Game/World/ProgramCallbacks.h"

// Possible targets

static bool IsUsableTarget(const Enemy& enemy)
{
  return enemy.IsVisible() && !enemy.IsFadingOut() && enemy.IsActive();
}

bool TargetedSkill::CanUseOn(const VisBaseEntity_cl* target, float distance) const
{
  const auto* enemy = VCast<const Enemy>(target);
  const bool isHeavy = enemy && enemy->GetCharacterType() == kAICharacterType_M17Heavy;
  // The null check comes first, because the later conditions dereference enemy. A heavy guard
  // passes only if the skill has set m_bWorksOnHeavyGuards.
  return enemy && IsUsableTarget(*enemy) && enemy->IsCombatantType() && (m_bWorksOnHeavyGuards || !isHeavy) &&
         Skill::CanUseOn(target, distance);
}

bool DrainSkill::CanUseOn(const VisBaseEntity_cl* target, float distance) const
{
  const auto* enemy = VCast<const Enemy>(target);
  // DrainSkill derives directly from Skill, so the conditions of TargetedSkill don't apply. The
  // character type is tested instead of IsCombatantType, and a victim with 0 blood points is
  // refused.
  const bool hasBlood =
      enemy && enemy->m_BloodPoints >= 1 &&
      (enemy->GetCharacterType() == kAICharacterType_Default || enemy->GetCharacterType() == kAICharacterType_Vampire);
  return hasBlood && IsUsableTarget(*enemy) && Skill::CanUseOn(target, distance);
}

// Confusion

ConfuseSkill::ConfuseSkill(SkillManager& manager) : TargetedSkill(manager, "confuse", &SkillPermissions::SkillConfuse)
{
  m_ActionTypes = kEnemySkillActions;
}

bool ConfuseSkill::CanUseOn(const VisBaseEntity_cl* target, float distance) const
{
  const auto* enemy = VCast<const Enemy>(target);
  return enemy && enemy->CanBeConfused() && TargetedSkill::CanUseOn(target, distance);
}

void ConfuseSkill::Activate(VisBaseEntity_cl* target)
{
  m_Gesture.Start("pla_rangecombat_confuse", target ? target->GetPosition() : hkvVec3::Unset());
  m_TargetLink = VCast<Enemy>(target);
}

void ConfuseSkill::End()
{
  // The target may be gone or may have changed since Activate, so the weak pointer and
  // CanBeConfused are checked now. If Finish returns false, nobody is confused.
  Enemy* enemy = m_Gesture.Finish() ? m_TargetLink.Get() : nullptr;
  if (!enemy || !enemy->CanBeConfused())
    return;
  enemy->SetConfused(GetValue("effectduration"), false);
  ConfuseEnemiesAround(enemy->GetPosition(), enemy);
}

MassConfuseSkill::MassConfuseSkill(SkillManager& manager)
    : TargetedSkill(manager, "massconfuse", &SkillPermissions::SkillConfuse)
{}

void MassConfuseSkill::Activate(VisBaseEntity_cl* /*target*/)
{
  m_Gesture.Start("pla_rangecombat_massconfuse");
}

void MassConfuseSkill::End()
{
  if (!m_Gesture.Finish())
    return;
  const VisZoneResource_cl* zone = m_Avatar.GetParentZone();
  // If the avatar has no zone, enemies that have none either are still confused, but they don't
  // get the message.
  const bool makesForget = zone && GetValue("awarenessreset") != 0.0f;
  for (Enemy& enemy : EnemyRange())
  {
    if (!enemy.IsVisible() || !enemy.CanBeConfused() || enemy.GetParentZone() != zone)
      continue;
    enemy.SetConfused(GetValue("effectduration"), false);
    if (makesForget)
      VisGame_cl::SendMsg(&enemy, VAEL_MSG_MASS_CONFUSION);
  }
}

// Takedowns. They end the skills that hide the avatar.

static void EndConcealment(const SkillManager& skills)
{
  skills.StopSkill("shadow");
  skills.StopSkill("vampiric_vision");
}

InstantKillSkill::InstantKillSkill(SkillManager& manager)
    : TargetedSkill(manager, "instant_kill", &SkillPermissions::SkillInstantKill)
{
  m_bWorksOnHeavyGuards = true;
}

void InstantKillSkill::Activate(VisBaseEntity_cl* target)
{
  EndConcealment(m_Manager);
  // The two flags tell the takedowns apart: DrainSkill sets the first, ShadowKillSkill the second.
  RequestInstantKill(VCast<Enemy>(target), false, false);
}

DrainSkill::DrainSkill(SkillManager& manager) : Skill(manager, "drain", &SkillPermissions::SkillDrain) {}

void DrainSkill::SetValue(const VString& name, float value)
{
  Skill::SetValue(name, value);
  // The avatar's blood data needs the maximum, too, as a whole number in a byte: 5.9 becomes 5.
  if (name == "max_blood_points")
    m_Avatar.m_Blood.BloodPointsMax = static_cast<uint8_t>(static_cast<int>(value));
}

void DrainSkill::Activate(VisBaseEntity_cl* target)
{
  EndConcealment(m_Manager);
  auto* enemy = VCast<Enemy>(target);
  if (!enemy)
    return;
  // Read before the request and EndConfusion, because both may change the state. The |= below
  // keeps a mark from an earlier drain.
  const bool isConfused = enemy->GetState() == kEnemyState_Confused;
  enemy->m_WasConfusedWhenDrained |= isConfused;
  RequestInstantKill(enemy, true, false);
  if (isConfused)
    enemy->EndConfusion();  // now that he is held, so that he doesn't take up a weapon that lies on the ground
}

ShadowKillSkill::ShadowKillSkill(SkillManager& manager)
    : TargetedSkill(manager, "shadow_kill", &SkillPermissions::SkillTeleportInstantKill)
{
  m_ActionTypes = kEnemySkillActions;
}

void ShadowKillSkill::Activate(VisBaseEntity_cl* target)
{
  EndConcealment(m_Manager);
  m_Target = target;
  // The flag and the callbacks are set up before the request, so that a callback sent during it
  // already finds the skill executing.
  m_bExecuting = true;
  g_Callbacks.OnAvatarTeleported.RegisterCallback(this);
  g_Callbacks.OnInstantKillFinished.RegisterCallback(this);
  RequestInstantKill(VCast<Enemy>(target), false, true);
}

// Ends the skill if no kill was possible or the cutscene was cancelled.
void ShadowKillSkill::Update(float seconds)
{
  TargetedSkill::Update(seconds);
  if (m_bExecuting && !GetInstantKillManager().IsRunning())
    End();
}

void ShadowKillSkill::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  // Either callback ends the skill, but only the teleport goes on to the shockwave and the
  // confusion. End leaves m_Target alone, so it can still be read here.
  End();
  const VisBaseEntity_cl* target = m_Target.Get();
  if (data->m_pSender != &g_Callbacks.OnAvatarTeleported || !target)
    return;
  StartEffectAt(LoadEffectFile("particles/part_skillshockwave.xml"), target->GetPosition());
  ConfuseEnemiesAround(target->GetPosition(), VCast<const Enemy>(target));
}

void ShadowKillSkill::End()
{
  g_Callbacks.OnAvatarTeleported.DeregisterCallback(this);
  g_Callbacks.OnInstantKillFinished.DeregisterCallback(this);
  m_bExecuting = false;
}

ShadowGripSkill::ShadowGripSkill(SkillManager& manager)
    : TargetedSkill(manager, "shadow_grip", &SkillPermissions::SkillConfuse)
{
  m_ActionTypes = kEnemySkillActions;
}

void ShadowGripSkill::Activate(VisBaseEntity_cl* target)
{
  auto* enemy = VCast<Enemy>(target);
  if (!enemy)
    return;
  // A noise of 0 emits no stimulus. Otherwise the value is the radius around the middle of the
  // victim, with the avatar as the source.
  if (const float noise = GetValue("noise"); noise > 0.0f)
    EmitAIStimulusWithRadius(kAIStimulus_SuspiciousNoise, &m_Avatar, enemy->GetBoundingBox().GetCenter(), noise);
  // Set before the kill starts, so that the mark is there when the victim dies.
  if (GetValue("destroycorpse") == 1.0f)
    enemy->m_VanishOnDeath = true;
  ConfuseEnemiesAround(enemy->GetPosition(), enemy);
  // Goes straight to the manager and, unlike the other takedowns here, without a call of
  // EndConcealment.
  GetInstantKillManager().StartInstantKill(enemy, true, KillType_ShadowGrip, KillCounter::ByChance);
}
