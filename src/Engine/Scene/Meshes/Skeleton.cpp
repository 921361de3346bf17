/*
 * Exchanges a model's skeleton with an archive and derives each bone's rest matrices and bounding
 * box from it. Loading checks that parents precede their children; the constructor relies on this
 * to chain the matrices in a single pass.
 */
#include "Engine/Scene/Meshes/Skeleton.h"

#include "Engine/Base/Files/ChunkFile.h"
#include "Engine/Scene/Meshes/MeshFile.h"

#include <cmath>

namespace
{
bool IsPlace(const hkvVec3& position, const hkvQuat& orientation)
{
  // A zero quaternion can't be normalized, so it is refused here, before the constructor calls
  // Normalize.
  const float lengthSquared = orientation.Dot(orientation);
  return position.IsValid() && std::isfinite(lengthSquared) && lengthSquared > 0.0f;
}

int GetHeaviestBone(const VBoneWeights& weights)
{
  int heaviest = 0;
  for (int i = 1; i < 4; ++i)
  {
    // A tie keeps the earlier slot: weights 100, 100, 55, 0 select slot 0.
    if (weights.weights[i] > weights.weights[heaviest])
      heaviest = i;
  }
  return weights.bones[heaviest];
}
}

void VSkeletonData::Serialize(VArchive& archive)
{
  ExchangeShortText(archive, name);
  archive.Exchange(position, orientation);
  uint16_t count = static_cast<uint16_t>(bones.size());
  archive.ExchangeRaw(&count, sizeof count);
  bones.resize(count);
  bool isSound = IsPlace(position, orientation);
  for (int i = 0; i < count; ++i)
  {
    VBoneData& bone = bones[static_cast<size_t>(i)];
    ExchangeShortText(archive, bone.name);
    archive.Exchange(bone.parent, bone.position, bone.orientation, bone.levelOfDetailError);
    // With parent < i, bone 0 can only be a root.
    isSound &= bone.parent >= -1 && bone.parent < i && IsPlace(bone.position, bone.orientation);
  }
  if (archive.IsLoading() && !isSound)
    archive.SetFailed();
}

VisSkeleton_cl::VisSkeleton_cl(const VMeshData& mesh)
{
  for (const VBoneData& data : mesh.skeleton.bones)
  {
    Bone bone{data, {}, {}, {}};
    bone.data.orientation.Normalize();
    bone.rest = hkvMat4(hkvMat3(bone.data.orientation), data.position);
    // The parent is already in m_Bones with its model-space matrix, so one multiplication covers
    // the whole chain.
    if (data.parent >= 0)
      bone.rest = GetRestMatrix(data.parent) * bone.rest;
    bone.inverseRest = bone.rest;
    bone.inverseRest.invert();
    m_Bones.push_back(bone);
  }
  for (size_t i = 0; i < mesh.boneWeights.size(); ++i)
  {
    // A vertex enlarges only one box, even if several bones move it.
    Bone& bone = m_Bones[static_cast<size_t>(GetHeaviestBone(mesh.boneWeights[i]))];
    bone.box.ExpandToInclude(bone.inverseRest.TransformPoint(mesh.vertices[i].position));
  }
}

int VisSkeleton_cl::GetBoneIndexByName(std::string_view name) const
{
  for (int i = 0; i < GetBoneCount(); ++i)
  {
    if (GetBoneName(i) == name)
      return i;
  }
  return -1;
}
