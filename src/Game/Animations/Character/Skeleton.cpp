#include "Engine/Scene/Meshes/Skeleton.h"

#include "Engine/Scene/Meshes/Mesh.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/Animations/Character/CharacterDebug.h"
#include "Game/Animations/Character/CharacterRig.h"
#include "Game/Animations/GrannyEntity.h"

const VisSkeleton_cl* GrannyEntity::GetEngineSkeleton() const
{
  return GetMesh() ? GetMesh()->GetSkeleton() : nullptr;
}

// Bones

void GrannyEntity::ResolveBoneMaps()
{
  m_Rig->ResolveBoneMaps(GetEngineSkeleton());
}

int GrannyEntity::GetGrannyBone(BoneIndices bone) const
{
  return m_Rig->GetGrannyBone(bone);
}

int GrannyEntity::GetEngineBone(BoneIndices bone) const
{
  return m_Rig->GetEngineBone(bone);
}

int GrannyEntity::FindGrannyBone(std::string_view name) const
{
  return m_Rig->FindBone(name);
}

bool GrannyEntity::HasBone(std::string_view name) const
{
  const VisSkeleton_cl* skeleton = m_DetailMesh ? m_DetailMesh->GetSkeleton() : nullptr;
  return IsAvatar() || (skeleton && skeleton->GetBoneIndexByName(name) >= 0);
}

bool GrannyEntity::GetBoneWorldPosition(int bone, hkvVec3& position, hkvMat3& rotation) const
{
  const VProfilingScope profiling(g_CharacterProfiling.boneQueries);
  const GrannyMatrix4* matrix = m_Rig->GetBoneMatrix(bone);
  if (!matrix)
    return false;
  position = matrix->GetTranslation();
  rotation = matrix->GetRotation();
  return true;
}

bool GrannyEntity::GetBoneWorldPose(int bone, hkvVec3& position, hkvQuat& rotation) const
{
  hkvMat3 axes;
  if (!GetBoneWorldPosition(bone, position, axes))
    return false;
  rotation = axes.GetQuat();
  return true;
}

hkvVec3 GrannyEntity::GetBonePosition(BoneIndices bone) const
{
  const GrannyMatrix4* matrix = m_Rig->GetBoneMatrix(GetGrannyBone(bone));
  return matrix ? matrix->GetTranslation() : GetPosition();
}

void GrannyEntity::OnTransformChanged()
{
  VaelBaseEntity::OnTransformChanged();
  m_Rig->InvalidateWorldPose();
  UpdateVisibilityBounds();
}

// Skinning

void GrannyEntity::ApplyPoseToSkeleton()
{
  if (m_Rig->HasPose() && !IsRagdollAsleep())
    UpdateSkinning();
}

void GrannyEntity::UpdateSkinning()
{
  const VProfilingScope profiling(g_CharacterProfiling.skeleton);
  m_Rig->BuildSkinningMatrices();
  if (const VisSkeleton_cl* skeleton = GetEngineSkeleton())
    m_Rig->ComputeBoneBounds(*skeleton, m_IsSimple || m_AnimSetId == AnimationSet::Avatar);
  UpdateVisibilityBounds();
}

// Updates the bounding box of unseen characters, too. Otherwise they could never walk back into view.
void GrannyEntity::UpdateVisibilityBounds()
{
  const std::optional<hkvAlignedBBox>& bones = m_Rig->GetBoneBounds();
  SetVisibilityBoundingBox(bones ? bones->GetTransformed(GetWorldTransform()) : hkvAlignedBBox());
}

// Enables skinning. The engine owns the texture, and fills it from GetSkinningMatrices in every frame that draws the
// character.
void GrannyEntity::EnableSkinningTexture()
{
  if (const VisSkeleton_cl* skeleton = GetEngineSkeleton())
    m_Rig->EnableSkinning(*skeleton);
  else
    m_Rig->DisableSkinning();
}

void GrannyEntity::ReleaseSkinningTexture()
{
  m_Rig->DisableSkinning();
}

bool GrannyEntity::HasBonesInWorld() const
{
  return !m_Rig->GetSkinningBuffer().empty();
}

bool GrannyEntity::GetSkinningMatrices(std::vector<hkvMat4>& matrices) const
{
  if (!HasBonesInWorld())
    return false;
  const hkvMat4 placement(GetRotationMatrix(), GetPosition());
  matrices = m_Rig->GetSkinningBuffer();
  for (hkvMat4& matrix : matrices)
    matrix = placement * matrix;
  return true;
}

// Meshes

void GrannyEntity::SetMesh(VDynamicMesh* mesh)
{
  if (!mesh || mesh == GetMesh())
    return;
  VaelBaseEntity::SetMesh(mesh);
  EnableSkinningTexture();
}

// Bone proxies need no update, because they look up their bone by name in every frame.
void GrannyEntity::ChangeMesh(VDynamicMesh* mesh)
{
  if (!mesh || mesh == GetMesh())
    return;
  SetMesh(mesh);
  ResolveBoneMaps();
  ApplyPoseToSkeleton();
}

VDynamicMesh* GrannyEntity::GetRenderMesh() const
{
  return m_IsSimple ? GetMesh() : m_DetailMesh.Get();
}

VampireVisionKind GrannyEntity::GetVampireVisionHighlight() const
{
  const auto* enemy = VCast<Enemy>(this);
  if (enemy && enemy->GetState() == kEnemyState_Deactivated)
    return VampireVisionKind::None;
  const bool isDead = enemy ? enemy->GetState() == kEnemyState_Dead : IsRagdollEnabled();
  switch (m_VampireVisionHighlight)
  {
    case HighlightProperty::Automatic:
      if (!enemy || enemy->IsUndead())
        return enemy ? VampireVisionKind::Undead : VampireVisionKind::None;
      [[fallthrough]];
    case HighlightProperty::Human:
      return isDead ? VampireVisionKind::DeadHuman : VampireVisionKind::LivingHuman;
    case HighlightProperty::HumanAlive:
      return VampireVisionKind::LivingHuman;
    case HighlightProperty::HumanDead:
      return VampireVisionKind::DeadHuman;
    case HighlightProperty::Undead:
      return VampireVisionKind::Undead;
    case HighlightProperty::None:
      break;
  }
  return VampireVisionKind::None;
}
