#pragma once

#include "Engine/Scene/Meshes/Skeleton.h"

#include <vector>

class VDynamicMesh;

enum class VBoneOverride
{
  Final = 5  // the values form the bone's skinning matrix, from bind pose to world space
};

// The final bone transforms of an entity.
class VisAnimFinalSkeletalResult_cl : public VRefTarget
{
public:
  explicit VisAnimFinalSkeletalResult_cl(VisSkeleton_cl* skeleton);

  // These functions override the transform of a bone. They ignore invalid bone indices and non-finite values.
  void SetCustomBoneRotation(int bone, const hkvQuat& rotation, VBoneOverride mode = VBoneOverride::Final);
  void SetCustomBoneTranslation(int bone, const hkvVec3& translation, VBoneOverride mode = VBoneOverride::Final);

  // Returns a matrix for each bone, from bind pose to world space. Bones without an override follow the entity; returns
  // false if none has one.
  bool GetSkinningMatrices(const hkvMat4& entityTransform, std::vector<hkvMat4>& matrices) const;

private:
  struct CustomBone
  {
    bool isSet = false;
    hkvQuat rotation;
    hkvVec3 translation;
  };
  CustomBone* TakeCustomBone(int bone);  // marks the bone as overridden; null for an invalid index

  VSmartPtr<VisSkeleton_cl> m_Skeleton;
  std::vector<CustomBone> m_CustomBones;  // one for each bone
};

// Bone animation for entities that are not characters. An entity without it is in its rest pose.
class VisAnimConfig_cl : public VRefTarget
{
public:
  static VSmartPtr<VisAnimConfig_cl> CreateSkeletalConfig(VDynamicMesh* mesh);  // null without skeleton

  VisAnimFinalSkeletalResult_cl* GetFinalResult() const { return m_FinalResult; }

private:
  explicit VisAnimConfig_cl(VisSkeleton_cl* skeleton);

  VSmartPtr<VisAnimFinalSkeletalResult_cl> m_FinalResult;
};
