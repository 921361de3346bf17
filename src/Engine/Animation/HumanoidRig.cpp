/*
 * Keeps the rest pose of the shared character skeleton as one table in character space, and turns
 * such a list of joints into skeleton data whose bones are relative to their parents. Both
 * accessors are views of that table, and MakeSkeleton accepts either view or an edited copy. The
 * rows must stay in the order of the Bone enum, because parents are indices into the same list. A
 * parent must also stand before its children, since GrannyModel resolves the bones in a single
 * pass.
 */
#include "Engine/Animation/HumanoidRig.h"

#include "Engine/Animation/Model.h"

namespace HumanoidRig
{
namespace
{
// The table pairs these only with a perpendicular partner, so the cross product in GetOrientation
// is a unit vector too and the three axes form a pure rotation.
constexpr hkvVec3 kForward{1, 0, 0};
constexpr hkvVec3 kLeft{0, 1, 0};
constexpr hkvVec3 kRight{0, -1, 0};
constexpr hkvVec3 kUp{0, 0, 1};
constexpr hkvVec3 kDown{0, 0, -1};

// The game relies on these axes: it reads y of the root and the head as the viewing direction, lowers the hips along x,
// turns -y of a hand to the wall, and takes x of the weapon bone as the barrel.
constexpr Joint kJoints[kSkinBoneCount] = {
    {kGrannyRootName, -1, {0, 0, 0}, kUp, kForward, 100},
    {"Hips", kRoot, {0, 0, 96}, kUp, kForward, 100},
    {"Spine", kHips, {0, 0, 106}, kUp, kForward, 100},
    {"Spine1", kSpine, {0, 0, 118}, kUp, kForward, 100},
    {"Spine2", kSpine1, {0, 0, 131}, kUp, kForward, 100},
    {"Neck", kSpine2, {0, 0, 150}, kUp, kForward, 100},
    {"Head", kNeck, {2, 0, 158}, kUp, kForward, 100},
    {"LeftUpLeg", kHips, {0, 9, 93}, kDown, kForward, 100},
    {"RightUpLeg", kHips, {0, -9, 93}, kDown, kForward, 100},
    {"LeftLeg", kLeftUpLeg, {1, 9, 50}, kDown, kForward, 100},
    {"RightLeg", kRightUpLeg, {1, -9, 50}, kDown, kForward, 100},
    {"LeftShoulder", kSpine2, {0, 4, 146}, kLeft, kUp, 100},
    {"RightShoulder", kSpine2, {0, -4, 146}, kRight, kUp, 100},
    {"LeftArm", kLeftShoulder, {0, 18, 146}, kLeft, kUp, 100},
    {"RightArm", kRightShoulder, {0, -18, 146}, kRight, kUp, 100},
    {"LeftForeArm", kLeftArm, {0, 46, 146}, kLeft, kUp, 100},
    {"RightForeArm", kRightArm, {0, -46, 146}, kRight, kUp, 100},
    {"LeftFoot", kLeftLeg, {-2, 9, 9}, kDown, kForward, 25},
    {"RightFoot", kRightLeg, {-2, -9, 9}, kDown, kForward, 25},
    {"LeftForeArmRoll", kLeftForeArm, {0, 58, 146}, kLeft, kUp, 20},
    {"RightForeArmRoll", kRightForeArm, {0, -58, 146}, kRight, kUp, 20},
    {"LeftHand", kLeftForeArmRoll, {0, 71, 146}, kLeft, kUp, 20},
    {"RightHand", kRightForeArmRoll, {0, -71, 146}, kRight, kUp, 20},
    {"HandBone001", kRightHand, {2, -80, 144}, kRight, kDown, 10},
    {"LeftToeBase", kLeftFoot, {11, 9, 2}, kForward, kUp, 8},
    {"RightToeBase", kRightFoot, {11, -9, 2}, kForward, kUp, 8},
    {"HipsBone001", kHips, {0, -16, 93}, kDown, kForward, 5},
    {"Face_R_innereyebrow", kHead, {10.9f, -2.0f, 172.9f}, kUp, kForward, 2},
    {"Face_L_innereyebrow", kHead, {10.9f, 2.0f, 172.9f}, kUp, kForward, 2},
    // The lids sit at the centre of the eyeball, so that a plain rotation slides them over it.
    {"Face_R_eyeblink_bottom", kHead, {8.45f, -3.37f, 170.6f}, kUp, kForward, 2},
    {"Face_L_eyeblink_bottom", kHead, {8.45f, 3.37f, 170.6f}, kUp, kForward, 2},
    {"Face_R_eyeblink_top", kHead, {8.45f, -3.37f, 170.6f}, kUp, kForward, 2},
    {"Face_L_eyeblink_top", kHead, {8.45f, 3.37f, 170.6f}, kUp, kForward, 2},
    {"Face_jaw", kHead, {1.3f, 0, 166.9f}, kUp, kForward, 2},
    {"Face_L_mouth", kHead, {10.3f, 2.7f, 163.2f}, kUp, kForward, 2},
    {"Face_R_mouth", kHead, {10.3f, -2.7f, 163.2f}, kUp, kForward, 2},
    {"LeftElbow", kLeftArm, {0, 46, 146}, kLeft, kUp, 2},
    {"RightElbow", kRightArm, {0, -46, 146}, kRight, kUp, 2},
};
}

// The two elbows are the last rows, so the first 36 of the 38 joints are the animated bones, and
// an index means the same joint in both views.
std::span<const Joint> GetJoints()
{
  return std::span(kJoints).first(kBoneCount);
}

std::span<const Joint> GetSkinJoints()
{
  return kJoints;
}

// For example, LeftLeg lies (1, 0, -43) from LeftUpLeg, whose x axis points down and y axis
// forward, so its local position is (43, 1, 0). Both joints have the same axes, so the local
// orientation is no rotation at all.
VSkeletonData MakeSkeleton(std::span<const Joint> joints)
{
  VSkeletonData skeleton;
  skeleton.name = kGrannyRootName;
  for (const Joint& joint : joints)
  {
    // Starts with the values in character space, which are final for a joint without a parent.
    VBoneData bone{joint.name, static_cast<int16_t>(joint.parent), joint.position, joint.GetOrientation(),
                   joint.lodError};
    if (joint.parent >= 0)
    {
      // Reads the parent from the joints and not from the finished bones, because those are
      // already relative to their own parents.
      const Joint& parent = joints[static_cast<size_t>(joint.parent)];
      const hkvQuat intoParent = parent.GetOrientation().GetInverse();
      bone.position = intoParent * (joint.position - parent.position);
      bone.orientation = intoParent * bone.orientation;
    }
    skeleton.bones.push_back(std::move(bone));
  }
  return skeleton;
}
}
