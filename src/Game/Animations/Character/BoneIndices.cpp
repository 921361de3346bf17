/*
 * Translates between the bone numbers used by the game and the bone names stored in skeletons.
 * Both directions read one table whose position is the enum value, so number to name is a plain
 * array access, and name to number is a search that turns the position found back into the enum.
 */
#include "Game/Animations/Character/BoneIndices.h"

#include <algorithm>
#include <iterator>

// The order must match BoneIndices: entry 4, "HandBone001", is BONE_WEAPON, and entry 16,
// "HipsBone001", is BONE_HOLSTER.
static constexpr const char* kBoneNames[] = {"grannyRootBoneLocal",
                                             "Head",
                                             "Hips",
                                             "Spine2",
                                             "HandBone001",
                                             "RightLeg",
                                             "LeftLeg",
                                             "Spine1",
                                             "RightForeArm",
                                             "LeftForeArm",
                                             "LeftShoulder",
                                             "RightShoulder",
                                             "RightFoot",
                                             "RightToeBase",
                                             "LeftFoot",
                                             "LeftToeBase",
                                             "HipsBone001",
                                             "LeftHand",
                                             "RightHand",
                                             "LeftArm",
                                             "RightArm",
                                             "Neck",
                                             "Face_R_innereyebrow",
                                             "Face_L_innereyebrow",
                                             "Face_R_eyeblink_bottom",
                                             "Face_L_eyeblink_bottom",
                                             "Face_R_eyeblink_top",
                                             "Face_L_eyeblink_top"};
// Catches a missing or surplus name, but not two names in the wrong order.
static_assert(std::size(kBoneNames) == BONE_COUNT);

const char* GetBoneName(BoneIndices bone)
{
  // There is no range check, so BONE_COUNT or a negative value must not be passed.
  return kBoneNames[bone];
}

bool FindBoneIndexByName(std::string_view name, BoneIndices& bone)
{
  // Comparing with a string_view compares the characters, not the pointers.
  const auto found = std::find(std::begin(kBoneNames), std::end(kBoneNames), name);
  if (found == std::end(kBoneNames))
    return false;
  // "Hips" is found at offset 2, which is BONE_HIPS.
  bone = static_cast<BoneIndices>(found - std::begin(kBoneNames));
  return true;
}
