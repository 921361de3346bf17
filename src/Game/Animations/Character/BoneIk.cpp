/*
 * Bends limbs and turns bones of the current pose towards points in space. RequestArmIk stores a
 * timed reach, and each UpdateArmIk derives a weight from its progress, applies it to arm and hand
 * and advances the time. The solvers share one scheme: find the bones, give up if one is missing,
 * blend between the present position and the target by the weight, and pass the result to Granny.
 */
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Game/Animations/Character/CharacterRig.h"
#include "Game/Animations/Character/Directions.h"
#include "Game/Animations/Character/PosedCharacter.h"

#include <algorithm>
#include <numbers>

// The arm reach

void PosedCharacter::RequestArmIk(const hkvVec3& target, const hkvVec3& normal, float duration, ArmSide side,
                                  ArmIkMode mode)
{
  // An invalid target or normal keeps the previous one, while the time always starts again from
  // zero.
  if (target.IsValid())
    m_ArmReach.m_ArmIkTarget = target;
  if (normal.IsValid())
    m_ArmReach.m_ArmIkNormal = normal;
  m_ArmReach.m_ArmIkDuration = duration;
  m_ArmReach.m_ArmIkTime = 0.0f;
  m_ArmReach.m_ArmIkSide = side;
  m_ArmReach.m_ArmIkMode = mode;
}

static float GetReachWeight(const ArmReach& reach)
{
  // A duration of zero or less counts as already finished, which also avoids a division by zero.
  const float progress =
      reach.m_ArmIkDuration > 0.0f ? std::min(reach.m_ArmIkTime / reach.m_ArmIkDuration, 1.0f) : 1.0f;
  // Half a sine wave: 0 at the start, 1 halfway and 0 at the end. Pi as a float is slightly too
  // large, so the sine can end just below zero; the maximum removes that.
  if (reach.m_ArmIkMode == ArmIkMode::InAndOut)
    return std::max(std::sin(progress * std::numbers::pi_v<float>), 0.0f);
  // A quarter of the way through, a fade in has the weight 0.25 and a fade out 0.75.
  return reach.m_ArmIkMode == ArmIkMode::FadeIn ? progress : 1.0f - progress;
}

void PosedCharacter::UpdateArmIk()
{
  constexpr hkvVec3 kPalmAxis(0, -1, 0);
  ArmReach& reach = m_ArmReach;
  const bool isRight = reach.m_ArmIkSide == ArmSide::Right;
  const char* hand = GetBoneName(isRight ? BONE_RIGHT_HAND : BONE_LEFT_HAND);
  const hkvVec3 pole(0.0f, 0.0f, isRight ? 1.0f : -1.0f);
  const float weight = GetReachWeight(reach);
  SolveArmIk(hand, GetBoneName(isRight ? BONE_RIGHT_FOREARM : BONE_LEFT_FOREARM),
             GetBoneName(isRight ? BONE_RIGHT_ARM : BONE_LEFT_ARM), reach.m_ArmIkTarget, weight, &pole);
  // The hand is aimed at a point 10 units behind the target, against the normal, so the palm faces
  // the surface.
  OrientBoneTowards(hand, weight, kPalmAxis, reach.m_ArmIkTarget - reach.m_ArmIkNormal * 10.0f);

  reach.m_ArmIkTime += Vision::GetTimer()->GetTimeDifference();
  // A fade in is never switched off here: its weight stays at 1 and holds the hand in place until
  // another request replaces it.
  if (reach.m_ArmIkTime >= reach.m_ArmIkDuration && reach.m_ArmIkMode != ArmIkMode::FadeIn)
    reach.m_ArmIkMode = ArmIkMode::Off;
}

// Inverse kinematics

// Returns -1 when there is nothing to solve, because the pose, the bone or the weight is missing.
int PosedCharacter::FindBoneToSolve(const char* name, float weight) const
{
  return weight != 0.0f && m_Rig->HasPose() ? m_Rig->FindBone(name) : -1;
}

void PosedCharacter::SolveArmIk(const char* handName, const char* foreArmName, const char* upperArmName,
                                const hkvVec3& target, float weight, const hkvVec3* pole)
{
  constexpr float kHyperExtensionStart = 0.2f;
  constexpr float kHyperExtensionScale = 0.5f;
  const int hand = FindBoneToSolve(handName, weight);
  const int foreArm = FindBoneToSolve(foreArmName, weight);
  const int upperArm = FindBoneToSolve(upperArmName, weight);
  if (hand < 0 || foreArm < 0 || upperArm < 0)
    return;
  const hkvVec3 wrist = m_Rig->GetBoneMatrix(hand)->GetTranslation();
  const hkvVec3 elbow = m_Rig->GetBoneMatrix(foreArm)->GetTranslation();
  const hkvVec3 shoulder = m_Rig->GetBoneMatrix(upperArm)->GetTranslation();

  // The arm's length is measured from the pose. With 30 and 25 units it reaches 55, so a target 80
  // units from the shoulder is moved to 55 in the same direction.
  const float reach = wrist.GetDistanceTo(elbow) + elbow.GetDistanceTo(shoulder);
  const hkvVec3 reachable =
      target.GetDistanceTo(shoulder) > reach ? shoulder + (target - shoulder).GetNormalized() * reach : target;
  // The cross product of the two arm bones is the normal of the plane in which the elbow bends.
  // Passing it on keeps the animation's bend unless a pole pulls it elsewhere.
  const hkvVec3 bend = (elbow - shoulder).Cross(wrist - elbow).GetNormalized();
  GrannyIKUpdate2BoneDetailed(m_Rig->GetIkPose(), hand, foreArm, upperArm, Interpolate(wrist, reachable, weight),
                              pole ? Interpolate(bend, *pole, weight) : bend, kHyperExtensionStart,
                              kHyperExtensionScale);
}

void PosedCharacter::OrientBoneTowards(const char* name, float weight, const hkvVec3& localAxis, const hkvVec3& point)
{
  const int bone = FindBoneToSolve(name, weight);
  if (bone < 0)
    return;
  // A point far along the bone's present axis stands for where it points now. Blending from there
  // to the goal gives a partial turn for weights below 1.
  const hkvVec3 current = m_Rig->GetBoneMatrix(bone)->TransformPoint(localAxis * 100.0f);
  GrannyIKOrientTowards(m_Rig->GetIkPose(), bone, localAxis, Interpolate(current, point, weight));
}

void PosedCharacter::AimBoneAt(const char* name, const hkvVec3& target, int linkCount, int inactiveLinkCount,
                               float weight, const hkvVec3& aimAxis, const hkvVec3& levelAxis, const hkvVec3& offset)
{
  const int bone = FindBoneToSolve(name, weight);
  if (bone < 0)
    return;
  const GrannyMatrix4& matrix = *m_Rig->GetBoneMatrix(bone);
  // The present aim is taken at the target's distance, so both ends of the blend are equally far
  // from the bone.
  const hkvVec3 current =
      matrix.TransformPoint(aimAxis.GetNormalized() * target.GetDistanceTo(matrix.GetTranslation()));
  GrannyIKAimAt(m_Rig->GetIkPose(), bone, linkCount, inactiveLinkCount, offset, aimAxis, levelAxis, hkvVec3(),
                Interpolate(current, target, weight));
}

void PosedCharacter::SolveIKForBone(const hkvVec3& target, const char* name, int linkCount, float weight)
{
  const int bone = FindBoneToSolve(name, weight);
  if (bone < 0)
    return;
  const hkvVec3 current = m_Rig->GetBoneMatrix(bone)->GetTranslation();
  GrannyIKUpdate(m_Rig->GetIkPose(), bone, linkCount, 1, Interpolate(current, target, weight));
}

void PosedCharacter::SolveLegIk(const char* name, const hkvVec3& target, float weight)
{
  const int foot = FindBoneToSolve(name, weight);
  // The leg is found by walking up the skeleton from the foot. A missing bone passes -1 along the
  // chain, so checking the hip covers all three.
  const int knee = foot >= 0 ? m_Rig->GetSkeleton().GetBone(foot).parent : -1;
  const int hip = knee >= 0 ? m_Rig->GetSkeleton().GetBone(knee).parent : -1;
  if (hip < 0)
    return;
  const hkvVec3 footPosition = m_Rig->GetBoneMatrix(foot)->GetTranslation();
  const hkvVec3 kneePosition = m_Rig->GetBoneMatrix(knee)->GetTranslation();
  const hkvVec3 hipPosition = m_Rig->GetBoneMatrix(hip)->GetTranslation();
  const hkvVec3 bend = (hipPosition - kneePosition).Cross(kneePosition - footPosition).GetNormalized();
  GrannyIKUpdate2Bone(m_Rig->GetIkPose(), foot, Interpolate(footPosition, target, weight), bend, 0.0f, 0.0f);
}

// Turns the foot so that the toe points at the target.
void PosedCharacter::SolveToeIk(const char* name, const hkvVec3& target, float weight)
{
  SolveIKForBone(target, name, 1, weight);
}
