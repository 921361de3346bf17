/*
 * Connects a character's rig with its mesh and its place in the world. The rig holds the pose, the
 * skinning buffer and the bone bounds; the methods here pass queries on to it, and add the
 * entity's transform where the skinning matrices or the bounds are needed in the world. A new pose
 * flows from ApplyPoseToSkeleton through UpdateSkinning into the visibility box. A new mesh needs
 * its skinning set up and its bone maps resolved before the pose is applied, which is the order
 * ChangeMesh keeps.
 */
#include "Engine/Scene/Meshes/Skeleton.h"

#include "Engine/Scene/Meshes/Mesh.h"
#include "Game/Animations/Character/CharacterDebug.h"
#include "Game/Animations/Character/CharacterRig.h"
#include "Game/Animations/Character/PosedCharacter.h"

const VisSkeleton_cl* PosedCharacter::GetEngineSkeleton() const
{
  return GetMesh() ? GetMesh()->GetSkeleton() : nullptr;
}

// Bones

void PosedCharacter::ResolveBoneMaps()
{
  m_Rig->ResolveBoneMaps(GetEngineSkeleton());
}

int PosedCharacter::GetGrannyBone(BoneIndices bone) const
{
  return m_Rig->GetGrannyBone(bone);
}

int PosedCharacter::GetEngineBone(BoneIndices bone) const
{
  return m_Rig->GetEngineBone(bone);
}

int PosedCharacter::FindGrannyBone(std::string_view name) const
{
  return m_Rig->FindBone(name);
}

// An avatar answers true for every name, without a lookup. Others are checked against the skeleton
// of m_DetailMesh, not that of GetMesh(), and a missing mesh or skeleton counts as no bone.
bool PosedCharacter::HasBone(std::string_view name) const
{
  const VisSkeleton_cl* skeleton = m_DetailMesh ? m_DetailMesh->GetSkeleton() : nullptr;
  return IsAvatar() || (skeleton && skeleton->GetBoneIndexByName(name) >= 0);
}

// Expects a Granny index, as GetGrannyBone and FindGrannyBone return it, not an engine index. If
// the rig has no matrix for it, both outputs stay untouched.
bool PosedCharacter::GetBoneWorldPosition(int bone, hkvVec3& position, hkvMat3& rotation) const
{
  const VProfilingScope profiling(g_CharacterProfiling.boneQueries);
  const GrannyMatrix4* matrix = m_Rig->GetBoneMatrix(bone);
  if (!matrix)
    return false;
  position = matrix->GetTranslation();
  rotation = matrix->GetRotation();
  return true;
}

bool PosedCharacter::GetBoneWorldPose(int bone, hkvVec3& position, hkvQuat& rotation) const
{
  hkvMat3 axes;
  if (!GetBoneWorldPosition(bone, position, axes))
    return false;
  rotation = axes.GetQuat();
  return true;
}

hkvVec3 PosedCharacter::GetBonePosition(BoneIndices bone) const
{
  const GrannyMatrix4* matrix = m_Rig->GetBoneMatrix(GetGrannyBone(bone));
  // Falls back to the entity's own position, so callers can't tell a missing bone from a real one.
  return matrix ? matrix->GetTranslation() : GetPosition();
}

void PosedCharacter::OnTransformChanged()
{
  VaelBaseEntity::OnTransformChanged();
  // The skinning buffer needs no rebuild after a move, because the entity's placement is applied
  // only when the matrices are read.
  m_Rig->InvalidateWorldPose();
  UpdateVisibilityBounds();
}

// Skinning

void PosedCharacter::ApplyPoseToSkeleton()
{
  // A sleeping ragdoll keeps the buffer of its last update.
  if (m_Rig->HasPose() && !IsRagdollAsleep())
    UpdateSkinning();
}

void PosedCharacter::UpdateSkinning()
{
  const VProfilingScope profiling(g_CharacterProfiling.skeleton);
  m_Rig->BuildSkinningMatrices();
  if (const VisSkeleton_cl* skeleton = GetEngineSkeleton())
    m_Rig->ComputeBoneBounds(*skeleton, m_IsSimple || GetTraits().isAvatar);
  // Has to come last, because it reads the bounds that were just computed.
  UpdateVisibilityBounds();
}

// Updates the bounding box of unseen characters, too. Otherwise they could never walk back into view.
void PosedCharacter::UpdateVisibilityBounds()
{
  const std::optional<hkvAlignedBBox>& bones = m_Rig->GetBoneBounds();
  SetVisibilityBoundingBox(bones ? bones->GetTransformed(GetWorldTransform()) : hkvAlignedBBox());
}

// Enables skinning. The engine owns the texture, and fills it from GetSkinningMatrices in every frame that draws the
// character.
void PosedCharacter::EnableSkinningTexture()
{
  if (const VisSkeleton_cl* skeleton = GetEngineSkeleton())
    m_Rig->EnableSkinning(*skeleton);
  else
    m_Rig->DisableSkinning();
}

void PosedCharacter::ReleaseSkinningTexture()
{
  m_Rig->DisableSkinning();
}

bool PosedCharacter::HasBonesInWorld() const
{
  return !m_Rig->GetSkinningBuffer().empty();
}

bool PosedCharacter::GetSkinningMatrices(std::vector<hkvMat4>& matrices) const
{
  if (!HasBonesInWorld())
    return false;
  const hkvMat4 placement(GetRotationMatrix(), GetPosition());
  matrices = m_Rig->GetSkinningBuffer();
  // The placement stands on the left, so it acts after the skinning. Only the copy is changed;
  // writing to the rig's buffer would add the placement again on each call.
  for (hkvMat4& matrix : matrices)
    matrix = placement * matrix;
  return true;
}

bool PosedCharacter::GetPoseBoneMatrix(int engineBone, hkvMat4& matrix) const
{
  const std::vector<hkvMat4>& matrices = m_Rig->GetSkinningBuffer();
  // With 60 matrices, 0 to 59 pass, while -1 and 60 fail. An empty buffer rejects every index.
  if (engineBone < 0 || engineBone >= std::ssize(matrices))
    return false;
  matrix = hkvMat4(GetRotationMatrix(), GetPosition()) * matrices[static_cast<size_t>(engineBone)];
  return true;
}

// Meshes

void PosedCharacter::SetMesh(VDynamicMesh* mesh)
{
  // Null is ignored and doesn't remove the current mesh.
  if (!mesh || mesh == GetMesh())
    return;
  VaelBaseEntity::SetMesh(mesh);
  // Needs the new mesh in place, because it reads the skeleton through GetMesh().
  EnableSkinningTexture();
}

// Bone proxies need no update, because they look up their bone by name in every frame.
void PosedCharacter::ChangeMesh(VDynamicMesh* mesh)
{
  if (!mesh || mesh == GetMesh())
    return;
  SetMesh(mesh);
  ResolveBoneMaps();
  ApplyPoseToSkeleton();
}

VDynamicMesh* PosedCharacter::GetRenderMesh() const
{
  return m_IsSimple ? GetMesh() : m_DetailMesh.Get();
}
