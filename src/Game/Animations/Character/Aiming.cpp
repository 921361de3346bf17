#include "Game/Animations/Character/ActingCharacter.h"
#include "Game/Animations/Character/CharacterDebug.h"
#include "Game/Animations/Character/CharacterRig.h"
#include "Game/Animations/Character/Directions.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"

#include <algorithm>

namespace
{
constexpr hkvVec3 kAimForward(1, 0, 0);

// In the bones of the spine and the head, x points up and y forward. The weapon bone's x axis points along the barrel.
constexpr hkvVec3 kSpineForward(0, 1, 0);
constexpr hkvVec3 kSpineSide(0, 0, 1);
constexpr hkvVec3 kWeaponForward(1, 0, 0);
constexpr hkvVec3 kWeaponSide(0, 0, 1);

constexpr float kAimBlendRate = 2.0f;       // per second
constexpr float kOneShotBlendRate = 10.0f;  // per second; faster, so that a one-shot takes over the body quickly
constexpr float kSnapAimSpeed = 2.0f;       // above this speed, AimAt turns the body at once
constexpr float kLookDuration = 0.5f;       // seconds

// How far a bone may turn away from a reference. Angles are in degrees; positive yaw is to the left.
struct AimLimits
{
  float minYaw;
  float maxYaw;
  float maxPitch;
};
constexpr AimLimits kUnarmedLimits{-45.0f, 45.0f, 30.0f};
constexpr AimLimits kArmedLimits{-89.0f, 89.0f, 30.0f};
constexpr AimLimits kCoverLimits{-40.0f, 120.0f, 30.0f};
constexpr AimLimits kHeadLimits{-60.0f, 60.0f, 30.0f};

struct LimitedAim
{
  hkvQuat rotation;
  bool isYawLimited;
  bool isPitchLimited;
};

hkvQuat LookAlong(float yaw, float pitch)
{
  return hkvEulerUtil::ConvertEulerToMat3_Deg(yaw, pitch, 0.0f).GetQuat();
}

LimitedAim LimitAim(const hkvVec3& direction, const hkvVec3& reference, const AimLimits& limits)
{
  const float yaw = GetYawBetween(reference, direction);
  const float pitch = GetPitch(direction) - GetPitch(reference);
  const float limitedYaw = std::clamp(yaw, limits.minYaw, limits.maxYaw);
  const float limitedPitch = std::clamp(pitch, -limits.maxPitch, limits.maxPitch);
  return {LookAlong(GetYaw(reference) + limitedYaw, GetPitch(reference) + limitedPitch), limitedYaw != yaw,
          limitedPitch != pitch};
}
}

// Returns the rotation of a spine or head bone, converted to axes with x forward and z up.
hkvQuat ActingCharacter::GetAimAxes(BoneIndices bone) const
{
  const GrannyMatrix4* matrix = m_Rig->GetBoneMatrix(GetGrannyBone(bone));
  return (matrix ? hkvMat3(matrix->GetAxis(1), matrix->GetAxis(2), matrix->GetAxis(0)) : GetRotationMatrix()).GetQuat();
}

float ActingCharacter::GetBlendOutStep()
{
  return (IsPlayingOneShot() ? kOneShotBlendRate : kAimBlendRate) * m_fTimeStep;
}

// Starting and stopping

void ActingCharacter::StartAiming(const hkvVec3& direction)
{
  if (m_Aim.mode == AimMode::None)
  {
    hkvVec3 weaponPosition;
    if (!IsWeaponBusy() || !GetBoneWorldPose(GetGrannyBone(BONE_WEAPON), weaponPosition, m_Aim.rotation))
      m_Aim.rotation = GetAimAxes(BONE_SPINE2);
  }
  if (m_Aim.IsAiming())
    return;
  m_Aim.bodyYawRate = 0.0f;
  m_Aim.bodyYawTarget = GetOrientation();
  m_Aim.isOnTarget = IsAimedAlong(direction);
}

bool ActingCharacter::IsAimedAlong(const hkvVec3& direction) const
{
  constexpr float kTolerance = 3.0f;  // degrees
  return direction.GetAngleBetween(m_Aim.rotation * kAimForward) <= kTolerance && m_Aim.blend == 1.0f &&
         m_Aim.m_fAimWeight == (IsWeaponAnimationBusy() ? 1.0f : 0.0f);
}

void ActingCharacter::AimAt(const hkvVec3& target, float speed)
{
  if (!target.IsValid())
    return;
  StartAiming(target - GetBonePosition(BONE_SPINE2));
  m_Aim.target = target;
  m_Aim.mode = AimMode::AtPoint;
  m_Aim.speed = speed;
  if (speed <= kSnapAimSpeed)
    return;
  SetDirection(Flatten(target - GetPosition()));
  m_Aim.isOnTarget = true;
}

void ActingCharacter::UpdateAimDirection(const hkvVec3& direction)
{
  m_Aim.speed = 0.0f;
  hkvVec3 horizontal = Flatten(direction).GetNormalized();
  if (!horizontal.IsValid() || horizontal.IsZero())
    return;
  if ((horizontal + kAimForward).GetLengthSquared() < 0.001f)  // keeps the yaw away from the wrap-around at 180 degrees
    horizontal = hkvVec3(-0.99f, 0.01f, 0.0f).GetNormalized();
  StartAiming(horizontal);
  m_Aim.direction = horizontal;
  m_Aim.mode = AimMode::AlongDirection;
  m_Aim.bodyYawTarget = GetOrientation();
  if (g_CharacterSwitches.showAiming)
    GetDebugPrimitives().AddLine(GetPosition(), GetPosition() + horizontal * 100.0f, CharacterColors::kGreen);
}

void ActingCharacter::StopAiming(bool immediate)
{
  if (m_Aim.IsAiming())
    m_Aim.bodyYawRate = 0.0f;
  if (immediate || GetTraits().isAvatar)
    m_Aim.target = hkvVec3();
  if (m_Aim.mode != AimMode::None)
    m_Aim.mode = immediate ? AimMode::None : AimMode::Stopping;
  if (g_CharacterSwitches.showAiming)
    ShowTextAbove(*this, 50.0f, "Stop Aiming", CharacterColors::kBlue, 2.0f);
  StopLookAt();
}

// Every frame

void ActingCharacter::UpdateAiming()
{
  UpdateAimBlend();
  if (m_Aim.mode == AimMode::AlongDirection)
    m_Aim.target = GetBonePosition(BONE_SPINE2) + m_Aim.direction * 100.0f;
  if (m_Aim.mode != AimMode::None && m_Aim.blend > 0.0f)
    FollowAimTarget();
  UpdateBodyYawTarget();
  if (m_Aim.speed > kSnapAimSpeed)
    m_Aim.isOnTarget = true;
}

void ActingCharacter::UpdateAimBlend()
{
  if (m_Aim.IsAiming())
    m_Aim.blend = std::min(m_Aim.blend + kAimBlendRate * m_fTimeStep, 1.0f);
  else if (m_Aim.mode == AimMode::Stopping)
  {
    m_Aim.blend = std::max(m_Aim.blend - GetBlendOutStep(), 0.0f);
    if (m_Aim.blend > 0.0f)
      return;
    m_Aim.mode = AimMode::None;
    m_Aim.isOnTarget = false;
  }
}

// Turns the spine and the head towards the target, and the feet when the spine can't turn far enough.
void ActingCharacter::FollowAimTarget()
{
  constexpr float kLargestTwist = 50.0f;  // degrees
  const hkvVec3 origin = GetBonePosition(BONE_SPINE2);
  // The target was dropped: fade out along the last aim, not towards the world's origin.
  if (m_Aim.target == hkvVec3())
    return BendSpineTowards(origin + m_Aim.rotation * kAimForward * 300.0f);

  AimSpine(origin);
  LookAt(m_Aim.target);
  const hkvVec3 toTarget = m_Aim.target - GetPosition();
  if (m_Aim.IsAiming() && std::abs(GetYawBetween(GetDirection(), toTarget)) > kLargestTwist &&
      !IsAnyActive(BodyState::Locomotion) && !m_Turn.isTurning)
    TurnTowards(toTarget, false);
}

void ActingCharacter::AimSpine(const hkvVec3& origin)
{
  constexpr float kNearestTarget = 300.0f;
  const bool isInCover = IsEnemy() && IsInEnemyCover();
  const AimLimits& limits = isInCover ? kCoverLimits : IsEnemy() && IsWeaponBusy() ? kArmedLimits : kUnarmedLimits;
  const hkvVec3 hips = Flatten(GetAimAxes(BONE_HIPS) * kAimForward);
  const hkvVec3 toTarget = m_Aim.target - origin;

  const LimitedAim goal = LimitAim(toTarget, hips, limits);
  m_Aim.isAtLimit = (goal.isYawLimited && isInCover) || goal.isPitchLimited;
  const hkvQuat turned = RotateTowards(m_Aim.rotation, goal.rotation, m_Aim.spineTurnRate * m_fTimeStep);
  m_Aim.rotation = LimitAim(turned * kAimForward, hips, limits).rotation;
  m_Aim.isOnTarget = IsAimedAlong(toTarget);
  BendSpineTowards(origin + m_Aim.rotation * kAimForward * std::max(toTarget.GetLength(), kNearestTarget));
}

void ActingCharacter::BendSpineTowards(const hkvVec3& point)
{
  constexpr int kWeaponChainLinks = 9;  // bones from the weapon to the lower spine
  constexpr int kRigidLinks = 7;        // the bones of the arm and the chest
  if (!GetTraits().canAimWeapon)
    return OrientBoneTowards(GetBoneName(BONE_SPINE2), m_Aim.blend, kSpineForward, point);
  AimBoneAt(GetBoneName(BONE_WEAPON), point, kWeaponChainLinks, kRigidLinks, m_Aim.m_fAimWeight * m_Aim.blend,
            kWeaponForward, kWeaponSide, GetMuzzleOffset());
}

// Turns the facing towards the aim. The turn is fast far from the target and slows down near it.
void ActingCharacter::UpdateBodyYawTarget()
{
  constexpr float kNearAngle = 5.0f;    // degrees
  constexpr float kAdaptation = 10.0f;  // per second
  const float goal = GetYaw(m_Aim.IsAiming() ? m_Aim.rotation * kAimForward : m_Locomotion.desiredDirection);
  const bool isNear = std::abs(WrapAngle180(goal - m_Aim.bodyYawTarget.x)) < kNearAngle;
  const float rate = std::lerp(m_Aim.bodyYawRate, isNear ? 0.0f : m_Turn.maxFacingRate, kAdaptation * m_fTimeStep);
  m_Aim.bodyYawRate = std::max(1.0f, std::min(rate, m_Turn.maxFacingRate));
  EulerDifference(m_Aim.bodyYawTarget, {goal, 0.0f, 0.0f}, m_Aim.bodyYawRate, m_fTimeStep);
}

// Looking

void ActingCharacter::LookAt(const hkvVec3& target)
{
  if (!target.IsValid())
    return;
  m_Look.m_fLookTimeLeft = kLookDuration;
  if (m_Look.m_LookState == LookState::Off)
    m_Look.rotation = GetAimAxes(BONE_HEAD);
  if (m_Look.m_LookState != LookState::Looking)
    m_Look.blendTimer = 0.0f;
  m_Look.m_LookTarget = target;
  m_Look.m_LookState = LookState::Looking;
}

void ActingCharacter::StopLookAt()
{
  if (m_Look.m_LookState != LookState::Looking)
    return;
  m_Look.blendTimer = 0.0f;
  m_Look.m_LookState = LookState::Returning;
}

void ActingCharacter::UpdateHeadLookAt()
{
  constexpr int kHeadChainLinks = 2;  // the bones of the head and the neck
  if (m_Look.m_LookState == LookState::Off)
    return;
  const bool isLooking = m_Look.m_LookState == LookState::Looking;
  m_Look.weight =
      std::clamp(m_Look.weight + (isLooking ? kAimBlendRate * m_fTimeStep : -GetBlendOutStep()), 0.0f, 1.0f);
  if (m_Look.weight == 0.0f)
  {
    if (!isLooking)
      m_Look.m_LookState = LookState::Off;
    return;
  }
  const hkvVec3 head = GetBonePosition(BONE_HEAD);
  const hkvVec3 toTarget = m_Look.m_LookTarget - head;
  const hkvQuat turned = RotateTowards(m_Look.rotation, LookAlong(GetYaw(toTarget), GetPitch(toTarget)),
                                       m_Look.headTurnRate * m_fTimeStep);
  m_Look.rotation = LimitAim(turned * kAimForward, GetAimAxes(BONE_SPINE2) * kAimForward, kHeadLimits).rotation;
  AimBoneAt(GetBoneName(BONE_HEAD), head + m_Look.rotation * kAimForward * 100.0f, kHeadChainLinks, 0, m_Look.weight,
            kSpineForward, kSpineSide, hkvVec3());
}

void ActingCharacter::UpdateLookTimers()
{
  if (m_Look.m_fLookReleaseDelay > 0.0f)
  {
    m_Look.m_fLookReleaseDelay -= m_fTimeStep;
    if (m_Look.m_fLookReleaseDelay <= 0.0f)
      StopLookAt();
  }
  if (m_Look.m_fLookTimeLeft <= 0.0f)
    StopLookAt();
  else
    m_Look.m_fLookTimeLeft -= m_fTimeStep;
}
