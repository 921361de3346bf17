#pragma once

#include "Engine/Scene/Meshes/Skeleton.h"

#include <span>

// The skeleton that all characters and their animations share. Character space: x forward, y left, z up, feet at 0,
// arms stretched sideways with the palms down.
namespace HumanoidRig
{
// In bone order, which is also the order in which the level of detail keeps bones.
// clang-format off
enum Bone
{
  kRoot, kHips, kSpine, kSpine1, kSpine2, kNeck, kHead,
  kLeftUpLeg, kRightUpLeg, kLeftLeg, kRightLeg,
  kLeftShoulder, kRightShoulder, kLeftArm, kRightArm, kLeftForeArm, kRightForeArm,
  kLeftFoot, kRightFoot, kLeftForeArmRoll, kRightForeArmRoll, kLeftHand, kRightHand,
  kWeapon, kLeftToeBase, kRightToeBase, kHolster,
  kRightBrow, kLeftBrow, kRightLowerLid, kLeftLowerLid, kRightUpperLid, kLeftUpperLid, kJaw, kLeftMouth, kRightMouth,
  kBoneCount,
  kBodyBoneCount = kRightBrow,  // the face comes last
  // No clip moves these: they share the forearms' joints, and the game turns them half as far.
  kLeftElbow = kBoneCount, kRightElbow,
  kSkinBoneCount
};
// clang-format on

// A bone at rest, in character space.
struct Joint
{
  const char* name;
  int parent;
  hkvVec3 position;
  hkvVec3 xAxis;
  hkvVec3 yAxis;  // z = x cross y
  float lodError;

  hkvQuat GetOrientation() const { return hkvMat3(xAxis, yAxis, xAxis.Cross(yAxis)).GetQuat(); }
};

std::span<const Joint> GetJoints();      // indexed by Bone
std::span<const Joint> GetSkinJoints();  // the joints of all bones and of the elbows

// The "MODL" chunk of a character. A model with extra bones passes an edited copy of the joints.
VSkeletonData MakeSkeleton(std::span<const Joint> joints = GetJoints());
}
