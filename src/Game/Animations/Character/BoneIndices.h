#pragma once

#include <string_view>

// The bones that the game addresses by number. Every character resolves them once after loading.
enum BoneIndices : int
{
  BONE_ROOT,
  BONE_HEAD,
  BONE_HIPS,
  BONE_SPINE2,
  BONE_WEAPON,
  BONE_RIGHT_LEG,
  BONE_LEFT_LEG,
  BONE_SPINE1,
  BONE_RIGHT_FOREARM,
  BONE_LEFT_FOREARM,
  BONE_LEFT_SHOULDER,
  BONE_RIGHT_SHOULDER,
  BONE_RIGHT_FOOT,
  BONE_RIGHT_TOE,
  BONE_LEFT_FOOT,
  BONE_LEFT_TOE,
  BONE_HOLSTER,
  BONE_LEFT_HAND,
  BONE_RIGHT_HAND,
  BONE_LEFT_ARM,
  BONE_RIGHT_ARM,
  BONE_NECK,
  BONE_RIGHT_EYEBROW,
  BONE_LEFT_EYEBROW,
  BONE_RIGHT_LOWER_LID,
  BONE_LEFT_LOWER_LID,
  BONE_RIGHT_UPPER_LID,
  BONE_LEFT_UPPER_LID,
  BONE_COUNT
};

const char* GetBoneName(BoneIndices bone);
// Case-sensitive; leaves the bone unchanged and returns false for an unknown name.
bool FindBoneIndexByName(std::string_view name, BoneIndices& bone);
