#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Physics/CharacterController.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Game/AI/AITypes.h"
#include "Game/AI/Senses/AIStimulus.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Platform/AchievementTracker.h"
#include "Game/App/SoundEvents.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/AvatarSwitches.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Avatar/Skills/SkillObjects.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Entities/Surveillance/UvLight.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

static float GetFactor(float percent)
{
  return 1.0f + percent / 100.0f;
}

// Hits

void Avatar::ApplyDamage(const hkvVec3& source, float damage, bool noFeedback, bool playHitReaction)
{
  GetSkillManager().StopSkill("shadow");
  ReleaseFromFreeze();
  if (!m_bAlive)
    return;
  if (damage > 0.0f)
    m_fTimeSinceHit = 0.0f;
  if (playHitReaction && source.IsValid())
    PlayHitReaction(source);
  if (m_bTeleporting)
    return;
  if (GetInstantKillManager().IsDraining())
  {
    if (GetInstantKillManager().IsForcedDrain())
      return;
    GetInstantKillManager().AbortDrain();
  }
  const bool isSafe = g_homoSuperior || GetInstantKillManager().HasVictimFallen();  // a won fight can't be lost
  damage = isSafe ? 0.0f : damage * GetDamageFactor();
  m_fDamageTaken += damage;
  LimitDamage();
  if (m_fDamageTaken >= GetMaxHitPoints())
    Die(source);
  else if (!noFeedback)
    ShowHit(source, damage);
  if (!noFeedback)
    SayPainQuip();
}

// A hit frees him from a cutscene that holds him still.
void Avatar::ReleaseFromFreeze()
{
  if (m_bControlEnabled)
    return;
  m_bMovementEnabled = m_bControlEnabled = true;
  ReturnToPrevious();
}

void Avatar::PlayHitReaction(const hkvVec3& source)
{
  if (IsBurningInUvLight() || GetInstantKillManager().IsRunning() || IsCastingRangedSkill())
    return;
  const hkvVec3 way = source - GetPosition();
  const hkvVec3& facing = GetDirection();
  const bool isFromLeft = way.y * facing.x - facing.y * way.x > 0.0f;
  CreateCutsceneNode(AnimPlayRequest(isFromLeft ? "pla_hit_left" : "pla_hit_right"));
  for (ArmMask* arm : {&m_UpperBody.leftArm, &m_UpperBody.rightArm})
    if (arm->state != ArmMask::State::Off)
      arm->state = ArmMask::State::Falling;
}

float Avatar::GetDamageFactor() const
{
  const SkillManager& skills = GetSkillManager();
  const float factor =
      GetFactor(skills.m_DifficultyPlayerDamageBoost) * GetFactor(skills.m_ToughCustomerPlayerDamageBoost);
  return skills.IsSkillActive("shadow") ? factor * GetFactor(skills.m_ShadowPlayerDamageBoost) : factor;
}

// Neither a cheater nor somebody who watches a cutscene can die.
void Avatar::LimitDamage()
{
  const VaelGame& game = *VaelGame::Get();
  const bool isInCutscene = game.IsBlocked(BlockKind::Input) && game.IsBlocked(BlockKind::Borders);
  if (g_AvatarSwitches.godMode || isInCutscene)
    m_fDamageTaken = std::min(m_fDamageTaken, GetMaxHitPoints() * 0.5f);
}

void Avatar::ShowHit(const hkvVec3& source, float damage)
{
  constexpr float kFlashTime = 0.25f;  // seconds
  if (source.IsValid())
    GetGUIIngame()->ShowHitDirection(source);
  if (source.IsValid() && damage > 0.0f)
    GetGUIIngame()->m_DamageFlash = kFlashTime;
  if (damage <= 0.0f || g_AvatarSwitches.noCameraShake)
    return;
  GetCamera().AddCameraShake(
      {.axisSpeeds = {m_Properties.ShakeOnDamage_XaxisSpeed, m_Properties.ShakeOnDamage_YaxisSpeed,
                      m_Properties.ShakeOnDamage_ZaxisSpeed},
       .axisLimits = {m_Properties.ShakeOnDamage_XaxisLimit, m_Properties.ShakeOnDamage_YaxisLimit,
                      m_Properties.ShakeOnDamage_ZaxisLimit},
       .rollSpeed = m_Properties.ShakeOnDamage_RollSpeed,
       .duration = m_Properties.ShakeOnDamage_DurationInMs,
       .pitchSpeed = m_Properties.ShakeOnDamage_PitchSpeed,
       .rollLimit = m_Properties.ShakeOnDamage_RollLimit,
       .pitchLimit = m_Properties.ShakeOnDamage_PitchLimit,
       .yawSpeed = m_Properties.ShakeOnDamage_YawSpeed,
       .yawLimit = m_Properties.ShakeOnDamage_YawLimit,
       .isPlayerCameraOnly = true},
      1.0f);
}

void Avatar::SayPainQuip()
{
  constexpr float kPause = 2.0f;  // seconds
  if (GetSoundInstance(m_pQuipSound) || m_fQuipCooldown > 0.0f)
    return;
  m_pQuipSound = Say("quip_got_hit_jorenhask");
  m_fQuipCooldown = kPause;
}

void Avatar::StartDamageOverTime(float damage, float seconds)
{
  m_fDotDamage = damage;
  m_fDotTimeLeft = m_fDotDuration = seconds;
}

void Avatar::ApplyUvLightDamage(const hkvVec3& lightPosition, const UvLight& uvLight)
{
  m_bInUvLight = true;
  const float damageRate = UvLight::IsObjectActive(uvLight.GetOwner()) ? uvLight.GetDamageRate() : 0.0f;
  ApplyDamage(lightPosition, damageRate * Vision::GetTimer()->GetTimeDifference(), !lightPosition.IsValid(), false);
}

// Death

void Avatar::Die(const hkvVec3& source)
{
  constexpr int kStatistic_TutorialDeath = 27;
  constexpr float kThrow = 40000.0f;  // kg cm/s
  if (!m_bAlive)
    return;
  if (VaelGame::Get()->m_SceneName.Contains("Tutorial"))
    GetAchievementTracker().IncrementStat(kStatistic_TutorialDeath);
  GetSkillManager().EndSkills();
  LetGoOfEverything();
  VaelGame::Get()->PushBlock(BlockKind::Input);
  SetFootIkEnabled(false);
  if (GetController())
    GetController()->SetControllerGravityEnabled(false);
  SetRagdollEnabled(true);
  const hkvVec3 direction = (source.IsValid() ? GetPosition() - source : GetDirection()).GetNormalized();
  AddForceToRagdollActor("Spine2", hkvVec3(direction.x, direction.y, 0.3f) * kThrow);
  m_bAlive = false;
}

// Ends all moves at death. They would go on with the body, and the player would not see it.
void Avatar::LetGoOfEverything()
{
  if (m_bTeleporting)
    FinishTeleport(false);
  if (m_bDashing)
    FinishDash(false);
  EndMoves();
  if (IsUsingLedge())
    LeaveLedge();
  SetZoom(false);
}

// Health and blood

float Avatar::GetMaxHitPoints() const
{
  return m_Properties.HitPointsMaxBase + GetSkillManager().GetValue("health_bonus", 0.0f);
}

void Avatar::UpdateRegeneration(float seconds)
{
  m_fTimeSinceHit += seconds;
  if (m_fTimeSinceHit > m_Properties.HPRegenerationDelay)
  {
    const float speed =
        m_Properties.RegenerationSpeed * GetSkillManager().GetBoostFactor("toughcustomer_regeneration_boost");
    m_fDamageTaken = std::max(m_fDamageTaken - speed * seconds, 0.0f);
  }
  if (g_AvatarSwitches.regenerateBloodPoints)
    m_Blood.BloodPoints = std::min(m_Blood.BloodPoints + 1, m_Blood.BloodPointsMax);
}

void Avatar::AddBloodPoints(int amount, bool playSound)
{
  if (playSound)
    PlaySoundEvent("vael/sfx/character/blood_refill");
  m_Blood.BloodPoints = std::min(m_Blood.BloodPoints + amount, m_Blood.BloodPointsMax);
}

void Avatar::RemoveBloodPoints(int amount)
{
  m_Blood.BloodPoints = std::max(m_Blood.BloodPoints - amount, 0);
}

// Stun

void Avatar::Stun(float stunTime, float stunImmunity)
{
  StartStunCutscene("avatar_stun",
                    {{"stun_time", FormatString("%f", stunTime)}, {"stun_immunity", FormatString("%f", stunImmunity)}});
}

// Throws him on his back, away from the source.
void Avatar::KnockDown(const hkvVec3& source)
{
  if (StartStunCutscene("avatar_knocked_down", {}))
    SetDirection(Flatten(source - GetPosition()));
}

bool Avatar::IsStunned() const
{
  const Cutscene* cutscene = m_pStunCutscene.Get();
  return cutscene && cutscene->IsRunning();
}

// The level's cutscene does everything. Returns false when he can't be stunned now.
bool Avatar::StartStunCutscene(const char* key, const std::map<VString, VString>& parameters)
{
  if (!m_bAlive || g_AvatarSwitches.noStun || m_bTeleporting || IsStunned())
    return false;
  if (GetInstantKillManager().IsDraining())
    GetInstantKillManager().AbortDrain();
  if (GetInstantKillManager().IsRunning())  // it would tear the pair apart
    return false;
  auto* stun = VCast<Cutscene>(ResolveObjectReference(key));
  m_pStunCutscene = stun ? stun->SpawnWithParams(parameters).Get() : nullptr;
  return stun != nullptr;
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
  const float factor = hasVision ? skills.GetValue("vampiric_vision_speedup_factor", 0.5f)
                       : hasBuff ? skills.GetValue("speedbuff_world_speedup_factor", 0.75f)
                                 : 1.0f;
  m_fWorldTimeFactor = std::clamp(factor, kSlowest, 1.0f);
  Vision::GetTimer()->SetSlowMotion(m_bWorldSlowed);
  Vision::GetTimer()->SetSlowMotionScale(m_fWorldTimeFactor);
  vPhysXModule::Get()->SetPhysicsTickCount(static_cast<int>(kTicksPerSecond / m_fWorldTimeFactor));
  VSoundManager::GlobalManager().SetTimeScale(m_fWorldTimeFactor);
}

// What guards notice

static constexpr float kSneakingHeight = 75.0f;  // up to which they may see him

bool Avatar::IsShadowKillSelected() const
{
  const Skill* selected = GetSkillManager().GetSelectedSkill();
  return m_bTeleporting ||
         (selected && selected->m_Id == "shadow_kill" && static_cast<const ShadowKillSkill*>(selected)->m_bExecuting);
}

void Avatar::CreateStimuli()
{
  for (std::unique_ptr<AIStimulusWrapperSet>* set : {&m_VisibleStimuli, &m_ExtraStimuli1, &m_ExtraStimuli2})
  {
    *set = std::make_unique<AIStimulusWrapperSet>(this);
    for (const BoneIndices bone : {BONE_SPINE1, BONE_RIGHT_LEG, BONE_LEFT_LEG, BONE_NECK})
      (*set)->AddWrapper(kAIStimulus_AvatarVisible, bone, set != &m_VisibleStimuli);
  }
}

void Avatar::UpdateStimuli()
{
  if (!m_VisibleStimuli)
    return;
  const bool isBehindWall =
      m_eMoveState == AvatarMoveState::InCover || m_eMoveState == AvatarMoveState::EnteringCover ||
      m_eMoveState == AvatarMoveState::ChangingCover || m_eMoveState == AvatarMoveState::HoldingCoverAgain;
  m_vStimulusVelocity = isBehindWall && m_CoverTarget.isValid ? m_CoverTarget.wallNormal : hkvVec3();

  AIStimulusWrapperParams params;
  params.enabled = m_bAlive && m_eMoveState < AvatarMoveState::TeleportingToLedge && !IsShadowKillSelected();
  if (m_vStimulusVelocity != hkvVec3())
    params.direction = m_vStimulusVelocity;
  if (IsSneaking())
    params.heightLimit = kSneakingHeight;
  m_VisibleStimuli->Update(params);
  UpdateExtraStimuli(*m_ExtraStimuli1, m_PendingStimulus1);
  UpdateExtraStimuli(*m_ExtraStimuli2, m_PendingStimulus2);
}

void Avatar::UpdateExtraStimuli(AIStimulusWrapperSet& stimuli, PendingStimulusRecord& record) const
{
  AIStimulusWrapperParams params;
  if (record.pending)
  {
    params.enabled = true;
    params.position = record.position;
    if (record.hasVelocity)
      params.direction = record.velocity;
    if (record.lowerWhenSneaking && IsSneaking())
      params.heightLimit = kSneakingHeight;
    params.observerSet = record.observers;
  }
  stimuli.Update(params);
  record = {};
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
      if (radius != -1.0f)  // the type's own radius
        radius *= skills.GetBoostFactor("drain_noise_boost");
      return true;
    default:
      return false;
  }
}
