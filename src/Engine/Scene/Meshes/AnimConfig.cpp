/*
 * Lets game code replace the skinning matrices of single bones. A config owns one result object,
 * which stores the overrides by bone index until GetSkinningMatrices combines them with the
 * entity's transform.
 */
#include "Engine/Scene/Meshes/AnimConfig.h"

#include "Engine/Scene/Meshes/Mesh.h"

#include <algorithm>
#include <cmath>

VisAnimFinalSkeletalResult_cl::VisAnimFinalSkeletalResult_cl(VisSkeleton_cl* skeleton)
    : m_Skeleton(skeleton),
      m_CustomBones(static_cast<size_t>(skeleton->GetBoneCount()))
{}

VisAnimFinalSkeletalResult_cl::CustomBone* VisAnimFinalSkeletalResult_cl::TakeCustomBone(int bone)
{
  if (bone < 0 || bone >= m_Skeleton->GetBoneCount())
    return nullptr;
  CustomBone& custom = m_CustomBones[static_cast<size_t>(bone)];
  // Either setter marks the whole bone, which then no longer follows the entity. Callers should
  // set both rotation and translation.
  custom.isSet = true;
  return &custom;
}

void VisAnimFinalSkeletalResult_cl::SetCustomBoneRotation(int bone, const hkvQuat& rotation, VBoneOverride)
{
  // The dot product sums the squares of all components, so one NaN or infinity makes it
  // non-finite. The bone then isn't marked.
  CustomBone* custom = std::isfinite(rotation.Dot(rotation)) ? TakeCustomBone(bone) : nullptr;
  if (custom)
    custom->rotation = rotation;
}

void VisAnimFinalSkeletalResult_cl::SetCustomBoneTranslation(int bone, const hkvVec3& translation, VBoneOverride)
{
  CustomBone* custom = translation.IsValid() ? TakeCustomBone(bone) : nullptr;
  if (custom)
    custom->translation = translation;
}

bool VisAnimFinalSkeletalResult_cl::GetSkinningMatrices(const hkvMat4& entityTransform,
                                                        std::vector<hkvMat4>& matrices) const
{
  // In this case the caller's vector is left as it was.
  if (std::ranges::none_of(m_CustomBones, &CustomBone::isSet))
    return false;
  matrices.clear();
  for (const CustomBone& bone : m_CustomBones)
    matrices.push_back(bone.isSet ? hkvMat4(hkvMat3(bone.rotation), bone.translation) : entityTransform);
  return true;
}

VSmartPtr<VisAnimConfig_cl> VisAnimConfig_cl::CreateSkeletalConfig(VDynamicMesh* mesh)
{
  // A null mesh is accepted and gives null too.
  return mesh && mesh->GetSkeleton() ? new VisAnimConfig_cl(mesh->GetSkeleton()) : nullptr;
}

VisAnimConfig_cl::VisAnimConfig_cl(VisSkeleton_cl* skeleton)
    : m_FinalResult(new VisAnimFinalSkeletalResult_cl(skeleton))
{}
