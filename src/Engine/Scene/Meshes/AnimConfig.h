#pragma once

#include "Engine/Scene/Meshes/Skeleton.h"

#include <vector>

class VDynamicMesh;

enum class VBoneOverride
{
  Final = 5  // the values are the bone's matrix for skinning: from the model at rest into the world
};

// Where the bones of an entity end up.
class VisAnimFinalSkeletalResult_cl : public VRefTarget
{
public:
  explicit VisAnimFinalSkeletalResult_cl(VisSkeleton_cl* skeleton);

  VisSkeleton_cl* GetSkeleton() const { return m_Skeleton; }

  // Bones that code moves. Both ignore bones that aren't there and values that aren't finite.
  void SetCustomBoneRotation(int bone, const hkvQuat& rotation, VBoneOverride mode = VBoneOverride::Final);
  void SetCustomBoneTranslation(int bone, const hkvVec3& translation, VBoneOverride mode = VBoneOverride::Final);
  void ResetCustomBones();

  // One matrix a bone, from the model at rest into the world. Bones that nobody moves stay at rest on the entity; false
  // when all of them do.
  bool GetSkinningMatrices(const hkvMat4& entityTransform, std::vector<hkvMat4>& matrices) const;

private:
  struct CustomBone
  {
    bool isSet = false;
    hkvQuat rotation;
    hkvVec3 translation;
  };
  CustomBone* TakeCustomBone(int bone);  // from now on set; null when it isn't there

  VSmartPtr<VisSkeleton_cl> m_Skeleton;
  std::vector<CustomBone> m_CustomBones;  // one a bone
};

// How an entity that is no character moves its bones. Without one it stands in its rest pose.
class VisAnimConfig_cl : public VRefTarget
{
public:
  static VSmartPtr<VisAnimConfig_cl> CreateSkeletalConfig(VDynamicMesh* mesh);  // null without skeleton

  VisAnimFinalSkeletalResult_cl* GetFinalResult() const { return m_FinalResult; }

private:
  explicit VisAnimConfig_cl(VisSkeleton_cl* skeleton);

  VSmartPtr<VisAnimFinalSkeletalResult_cl> m_FinalResult;
};
