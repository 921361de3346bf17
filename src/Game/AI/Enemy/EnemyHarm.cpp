/*
 * Lets an enemy die, take blows, recover and be confused. Kill ends what he is doing and then
 * either shuts him down standing or drops him as a ragdoll; a vanishing body also fades out
 * through a chain of jobs whose notification leads to OnBodyFadedOut. TakeBlow and SetConfused
 * start timers that UpdateRecovery and UpdateConfusion count down by the frame time. Both ways
 * back can lead to PickWeaponUp, and m_State and m_IsBeingKilled decide which of them takes the
 * weapon.
 */
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyAIData.h"
#include "Game/AI/IAIInstance.h"
#include "Game/AI/Senses/AIStimulus.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/Animations/Character/CharacterRagdoll.h"
#include "Game/Animations/Steering/VaelSteerer.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/SoundEvents.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/World/JobList.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

// Death

void Enemy::Kill(bool isCorpseNoticeable, const hkvVec3& impulse, const char* boneName)
{
  // Set before the check, so a second call can still change whether an existing corpse is
  // noticeable.
  m_IsCorpseNoticeable = isCorpseNoticeable;
  if (m_State == kEnemyState_Dead)
    return;
  if (m_AIData)
    m_AIData->cutsceneLinks.ReleaseEnemy();
  if (VaelSteerer* steerer = GetSteerer(this); steerer && (steerer->IsBusy() || steerer->HasQueuedRequests()))
    steerer->Stop(true);
  if (m_ConfusionEffect)
    m_ConfusionEffect->SetVisible(false);
  DropHeldGrenade();
  // The state must be Dead before EndConfusion, which would otherwise set a confused enemy back to
  // Normal and let him pick up his weapon.
  m_State = kEnemyState_Dead;
  EndConfusion();
  if (StaysOnFeet())
    ShutDown();
  else
    Collapse(impulse, boneName);
  if (m_VanishOnDeath)
    Vanish();
}

// Returns whether the enemy survives the blow, but does not kill him itself. With 2 hit points the
// first blow leaves 1 and returns true, and the second returns false. At 0 nothing more is
// subtracted.
bool Enemy::TakeBlow()
{
  if (m_HitPoints <= 0 || --m_HitPoints == 0)
    return false;
  if (StaysOnFeet())  // an armour can be struck again at once
    return true;
  m_RecoveryTime = kTimeToAct;
  if (m_IsBeingKilled)
    SetRagdollEnabled(true);
  return true;
}

void Enemy::BreakFree()
{
  if (IsBoss())
    m_RecoveryTime = kTimeToAct;
}

void Enemy::UpdateRecovery()
{
  constexpr float kLongestFrame = 0.05f;  // a behaviour tree needs several frames to act, however long they are
  if (m_IsBeingKilled || !IsRecovering())
    return;
  // A frame of 0.2 seconds counts as 0.05, so each second of recovery lasts at least 20 frames.
  m_RecoveryTime -= std::min(Vision::GetTimer()->GetTimeDifference(), kLongestFrame);
  if (!IsRecovering() && !m_IsBeaming && IsActive())
    GetUp();
}

// In the first frames after a load, the ragdoll is not enabled yet.
void Enemy::GetUp()
{
  if (IsRagdollEnabled() || m_Ragdoll->m_RagdollRestoreFrames >= 0)
  {
    SetRagdollEnabled(false);
    // A ragdoll's position lies at the hips, a standing enemy's at the feet, hence the shift by
    // the hip height.
    TeleportTo(GetPosition() - hkvVec3(0, 0, GetHipHeight()), true, false);
  }
  AttachCharacterController();
  // A confused enemy leaves the weapon where it is; EndConfusion picks it up later.
  if (m_State != kEnemyState_Confused)
    PickWeaponUp();
}

// Kills a heavy armour.
void Enemy::ShutDown()
{
  const auto sparks = VStartParticleEffect("particles/part_charelectricdamage.xml", GetPosition(), GetOrientation());
  if (sparks)
  {
    sparks->SetMeshEmitter(this);
    sparks->AttachToParent(this);
  }
  StartShortCircuitSound();
  AnimPlayRequest request("foe_cha_shutdown_loop");
  request.m_Loop = true;
  PlayAnimation(request);
}

// Also called after loading, for a dead armour that still stands. ShowEquipment stops the sound
// through m_KillSound.
void Enemy::StartShortCircuitSound()
{
  m_KillSound = PlaySoundEvent(GetPosition(), "vael/sfx/office/bluesparks");
}

void Enemy::Collapse(const hkvVec3& impulse, const char* boneName)
{
  if (impulse.IsValid())
    HitRagdollActor(impulse, boneName);
  else
    SetRagdollEnabled(true);
  if (Weapon* weapon = GetWeapon())
    weapon->FadeOut();
  DetachCharacterController();
}

void Enemy::Vanish()
{
  m_DisappearEffect = VStartParticleEffect("particles/part_shadowgripdisappear.xml", GetPosition(), GetOrientation());
  if (m_DisappearEffect)
    m_DisappearEffect->SetMeshEmitter(this);
  FadeOutBody(GetGameGlobals()->GetConstants().objectfadetime.enemyShadowBoltFadeOut);
}

void Enemy::FadeOutBody(float seconds)
{
  // Only one chain runs at a time. The pointer stays set until OnBodyFadedOut, and saving reads it
  // to tell whether the body is fading.
  if (m_FadeOutChain)
    return;
  // The notification carries this enemy's address, by which OnHandleCallback tells his fade from
  // that of another enemy.
  m_FadeOutChain = new JobChain(CompositeJob::Attach(
      new EntityFadeJob(this, seconds, true), new NotifyJob("FinishedFadeOut", reinterpret_cast<intptr_t>(this))));
  VaelGame::Get()->GetJobs().AddJob(m_FadeOutChain);
  g_Callbacks.OnJobNotification.RegisterCallback(this);
  if (SelectionManager* selection = GetSelectionManager())
    selection->ClearHighlight(this);
}

void Enemy::OnBodyFadedOut()
{
  if (m_DisappearEffect)
    m_DisappearEffect->SetFinished();
  m_DisappearEffect = nullptr;
  m_FadeOutChain = nullptr;
  ShowEquipment(false);
}

void Enemy::UpdateCorpseStimuli()
{
  if (!m_CorpseStimuli)
    return;
  AIStimulusWrapperParams params;
  params.enabled = m_State == kEnemyState_Dead && m_IsCorpseNoticeable && IsVisible();
  m_CorpseStimuli->Update(params);
}

// Confusion

bool Enemy::CanBeConfused() const
{
  return IsActive() && (!m_AIInstance || m_AIInstance->CanBeConfused());
}

void Enemy::SetConfused(float seconds, bool abortedDrain)
{
  if (!IsActive())
    return;
  // Zero or less ends a confusion. A positive time replaces the remaining one, so 3 seconds after
  // 5 leave 3.
  if (seconds <= 0.0f)
    EndConfusion();
  m_IsAbortedDrainConfusion = abortedDrain;
  if (seconds <= 0.0f)
    return;
  m_State = kEnemyState_Confused;
  m_ConfusionTime = seconds;
  PlaySoundEvent("vael/sfx/character/confusion");
  StartConfusionEffect();
}

void Enemy::StartConfusionEffect()
{
  if (m_ConfusionEffect)
    m_ConfusionEffect->SetFinished();
  // The entity's position serves as the default in case the bone lookup does not write one.
  hkvVec3 position = GetPosition();
  hkvMat3 rotation;
  GetBoneWorldPosition(GetGrannyBone(BONE_HEAD), position, rotation);
  m_ConfusionEffect = VStartParticleEffect("particles/part_unconsciouseffect.xml", position, {});
  if (!m_ConfusionEffect)
    return;
  m_ConfusionEffect->SetRotationMatrix(rotation);
  m_ConfusionEffect->AttachToParent(this);
}

void Enemy::UpdateConfusion()
{
  if (m_ConfusionTime <= 0.0f)
    return;
  m_ConfusionTime -= Vision::GetTimer()->GetTimeDifference();
  if (m_ConfusionTime <= 0.0f || m_State != kEnemyState_Confused)
    return EndConfusion();
  if (!m_ConfusionEffect)
    StartConfusionEffect();  // needed after loading a saved game
  if (!m_ConfusionEffect)
    return;
  hkvVec3 position;
  hkvMat3 rotation;
  GetBoneWorldPosition(GetGrannyBone(BONE_HEAD), position, rotation);
  m_ConfusionEffect->SetPosition(position);
  m_ConfusionEffect->SetRotationMatrix(rotation);
}

// Also picks up the weapon that the enemy dropped when the avatar bit him.
void Enemy::EndConfusion()
{
  m_ConfusionTime = 0.0f;
  if (m_State == kEnemyState_Confused)
  {
    m_State = kEnemyState_Normal;
    if (!m_IsBeingKilled)
      PickWeaponUp();
  }
  if (m_ConfusionEffect)
    m_ConfusionEffect->SetFinished();
  m_ConfusionEffect = nullptr;
}
