/*
 * Turns hits, UV light and stuns into lost hit points, feedback for the player and finally death,
 * and looks after regeneration, blood and what guards perceive. Hits and UV light meet in
 * ApplyDamage, which scales the damage, adds it to m_Health.m_fDamageTaken and then either calls
 * Die or shows the hit. Health is thus a sum that grows with wounds and shrinks with healing, and
 * it is lethal once it reaches GetMaxHitPoints. Die clears m_bAlive as its last step, and from
 * then on the avatar can't be hurt, stunned or killed again.
 */
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/CharacterController.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/Platform/AchievementTracker.h"
#include "Game/App/SoundEvents.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/AvatarSwitches.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Entities/Surveillance/UvLight.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

// Turns a percentage into a multiplier: 25 gives 1.25, 0 gives 1 and -100 gives 0.
static float GetFactor(float percent)
{
  return 1.0f + percent / 100.0f;
}

// Hits

void Avatar::ApplyDamage(const hkvVec3& source, float damage, bool noFeedback, bool playHitReaction)
{
  // Stands before all checks, so even a hit without damage ends the shadow skill and a freeze.
  GetSkillManager().StopSkill("shadow");
  ReleaseFromFreeze();
  if (!m_bAlive)
    return;
  // Restarts the wait for regeneration. As this precedes the teleport check, a hit in flight
  // delays healing although it costs no hit points.
  if (damage > 0.0f)
    m_Health.m_fTimeSinceHit = 0.0f;
  if (playHitReaction && source.IsValid())
    PlayHitReaction(source);
  if (m_bTeleporting)
    return;
  if (GetInstantKillManager().IsDraining())
  {
    // A forced drain swallows the hit. Any other drain is broken off, and the hit counts.
    if (GetInstantKillManager().IsForcedDrain())
      return;
    GetInstantKillManager().AbortDrain();
  }
  // A damage of 0 still passes through the steps below: the hit direction and the cry remain,
  // while the flash and the camera shake need more than 0.
  damage = g_homoSuperior ? 0.0f : damage * GetDamageFactor();
  m_Health.m_fDamageTaken += damage;
  // Must stay between the sum and the test for death, because it can pull a lethal sum back below
  // the limit.
  LimitDamage();
  if (m_Health.m_fDamageTaken >= GetMaxHitPoints())
    Die(source);
  else if (!noFeedback)
    ShowHit(source, damage);
  if (!noFeedback)
    m_Voice.CryOut(GetPosition());
}

// Releases the avatar from a cutscene node that holds it still.
void Avatar::ReleaseFromFreeze()
{
  if (m_bControlEnabled)
    return;
  SetControlEnabled(true);
  ReturnToPrevious();
}

void Avatar::PlayHitReaction(const hkvVec3& source)
{
  if (IsBurningInUvLight() || GetInstantKillManager().IsRunning() || IsCastingRangedSkill())
    return;
  const hkvVec3 way = source - GetPosition();
  const hkvVec3& facing = GetDirection();
  // The sign of the 2D cross product gives the side. Facing (1, 0) with the source at (0, 5) from
  // him yields 5 * 1 - 0 * 0 = 5, so the hit comes from the left.
  const bool isFromLeft = way.y * facing.x - facing.y * way.x > 0.0f;
  if (CreateCutsceneNode(AnimPlayRequest(isFromLeft ? "pla_hit_left" : "pla_hit_right")) == 0)
    return;  // he is invisible; without a clip, nothing would raise his arms again
  for (ArmMask* arm : {&m_UpperBody.leftArm, &m_UpperBody.rightArm})
    if (arm->state != ArmMask::State::Off)
      arm->state = ArmMask::State::Falling;
}

// The boosts multiply instead of adding up: 50 and 20 percent give 1.5 * 1.2 = 1.8, not 1.7.
float Avatar::GetDamageFactor() const
{
  const SkillManager& skills = GetSkillManager();
  const float factor =
      GetFactor(skills.m_DifficultyPlayerDamageBoost) * GetFactor(skills.m_ToughCustomerPlayerDamageBoost);
  return skills.IsSkillActive("shadow") ? factor * GetFactor(skills.m_ShadowPlayerDamageBoost) : factor;
}

// Keeps the avatar alive in god mode and during cutscenes.
void Avatar::LimitDamage()
{
  const VaelGame& game = *VaelGame::Get();
  // Blocked input alone doesn't prove a cutscene, since death, dash and teleport block it too.
  const bool isInCutscene = game.IsBlocked(BlockKind::Input) && game.IsBlocked(BlockKind::Borders);
  // With 200 hit points the sum stops at 100. A sum that was already higher is lowered to 100 as
  // well.
  if (g_AvatarSwitches.godMode || isInCutscene)
    m_Health.m_fDamageTaken = std::min(m_Health.m_fDamageTaken, GetMaxHitPoints() * 0.5f);
}

// The direction needs a valid source, the flash needs a source and damage, and the shake needs
// only damage, so harm of unknown origin still shakes the camera.
void Avatar::ShowHit(const hkvVec3& source, float damage)
{
  if (source.IsValid())
    GetGUIIngame()->m_Damage.ShowHitDirection(source);
  if (source.IsValid() && damage > 0.0f)
    GetGUIIngame()->m_Damage.Flash();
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

// Scales the rate by the frame time, so that the loss doesn't depend on the frame rate: 20 per
// second in a frame of 0.05 seconds costs 1 point before boosts. An inactive light does no damage
// but still sets m_bInUvLight.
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
  // Skills and moves end before the physics change hands. Finishing a dash or teleport restores
  // collisions and gravity, which would undo the switching off of gravity below if it came later.
  GetSkillManager().EndSkills();
  LetGoOfEverything();
  m_DeathBlock.emplace(BlockKind::Input);
  SetFootIkEnabled(false);
  if (GetController())
    GetController()->SetControllerGravityEnabled(false);
  SetRagdollEnabled(true);
  // Without a valid source, as after a fall out of the world, or with one exactly above or below
  // him, there is no way to point away from it. The body then flies in the direction he faces.
  const hkvVec3 away = source.IsValid() ? Flatten(GetPosition() - source) : hkvVec3();
  const hkvVec3 direction = away.IsZero() ? GetDirection() : away.GetNormalized();
  AddForceToRagdollActor("Spine2", hkvVec3(direction.x, direction.y, 0.3f) * kThrow);
  m_bAlive = false;
}

// Ends all moves when the avatar dies. They would otherwise continue with the body, and the avatar would stay
// invisible.
void Avatar::LetGoOfEverything()
{
  // False means that he hasn't arrived: a teleport ends at a free place on the way back, a dash
  // where he is now.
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

// The timer runs on during healing, and the next damaging hit sets it back to 0. The blood switch
// adds one point per call, whatever the frame time.
void Avatar::UpdateRegeneration(float seconds)
{
  m_Health.m_fTimeSinceHit += seconds;
  if (m_Health.m_fTimeSinceHit > m_Properties.HPRegenerationDelay)
  {
    const float speed =
        m_Properties.RegenerationSpeed * GetSkillManager().GetBoostFactor("toughcustomer_regeneration_boost");
    m_Health.Heal(speed * seconds);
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

// Stops at 0 without reporting a shortfall: taking 5 from 3 leaves 0. Callers must check
// beforehand whether a price can be paid.
void Avatar::RemoveBloodPoints(int amount)
{
  m_Blood.BloodPoints = std::max(m_Blood.BloodPoints - amount, 0);
}

// Stun

void Avatar::Stun(float stunTime, float stunImmunity)
{
  const Cutscene* running = m_pStunCutscene.Get();
  if (!m_bAlive || g_AvatarSwitches.noStun || m_bTeleporting || (running && running->IsRunning()))
    return;
  // A drain gives way to the stun. The check after it then catches a kill that is still running.
  if (GetInstantKillManager().IsDraining())
    GetInstantKillManager().AbortDrain();
  if (GetInstantKillManager().IsRunning())  // a stun would separate the avatar from its victim
    return;
  if (auto* stun = VCast<Cutscene>(ResolveObjectReference("avatar_stun")))
    m_pStunCutscene = stun->SpawnWithParams({{"stun_time", FormatString("%f", stunTime)},
                                             {"stun_immunity", FormatString("%f", stunImmunity)}})
                          .Get();
}

// Stimuli for guards

void Avatar::UpdateStimuli()
{
  // In cover this holds the normal of the wall, not a speed; otherwise it is zero.
  m_vStimulusVelocity = IsTakingCover() && m_CoverTarget.isValid ? m_CoverTarget.wallNormal : hkvVec3();
  // Relies on the order of AvatarMoveState: TeleportingToLedge and all later states count as
  // invisible.
  const bool isVisible = m_bAlive && m_eMoveState < AvatarMoveState::TeleportingToLedge && !IsShadowKillSelected();
  m_Stimuli.Update(isVisible, m_vStimulusVelocity, IsSneaking());
}
