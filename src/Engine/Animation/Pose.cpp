/*
 * Stores, pools and converts poses. Local poses hold transforms relative to the parent, and world
 * poses hold one matrix per bone, built by multiplying down from the root transform. The builders
 * go through the bones once, which works because parents have smaller indices. Multiplying a world
 * matrix by the bone's inverse rest matrix gives the composite that carries a model at rest into
 * the pose.
 */
#include "Engine/Animation/Pose.h"

#include <algorithm>

namespace
{
// The return type follows the array, so a const pose yields a pointer to const. The pointer is
// valid until the array is resized.
template <typename Array>
auto GetElementOrNull(Array& array, int index)
{
  return index >= 0 && static_cast<size_t>(index) < array.size() ? &array[static_cast<size_t>(index)] : nullptr;
}
}

// Local poses

GrannyTransform* GrannyGetLocalPoseTransform(GrannyLocalPose& pose, int bone)
{
  return GetElementOrNull(pose.transforms, bone);
}

const GrannyTransform* GrannyGetLocalPoseTransform(const GrannyLocalPose& pose, int bone)
{
  return GetElementOrNull(pose.transforms, bone);
}

void GrannyBuildRestLocalPose(const GrannySkeleton& skeleton, GrannyLocalPose& pose)
{
  pose.transforms.resize(skeleton.bones.size());
  std::ranges::transform(skeleton.bones, pose.transforms.begin(), &GrannyBone::localTransform);
}

// The cache owns all its poses, and the free list only points to those not in use. A reused pose
// still holds transforms from its last use, so the caller must fill it. The bone count must not be
// negative.
GrannyLocalPose* GrannyPoseCache::Acquire(int boneCount)
{
  if (m_FreePoses.empty())
    m_FreePoses.push_back(m_Poses.emplace_back(std::make_unique<GrannyLocalPose>()).get());
  GrannyLocalPose* pose = m_FreePoses.back();
  m_FreePoses.pop_back();
  pose->transforms.resize(static_cast<size_t>(boneCount));
  return pose;
}

// The pose must come from this cache and be released once per Acquire; listed twice, it would be
// handed to two users at the same time.
void GrannyPoseCache::Release(GrannyLocalPose* pose)
{
  if (pose)
    m_FreePoses.push_back(pose);
}

GrannyPoseCache* GrannyNewPoseCache()
{
  return new GrannyPoseCache;
}

// Poses that are still acquired are destroyed with the cache that owns them.
void GrannyFreePoseCache(GrannyPoseCache* cache)
{
  delete cache;
}

void GrannyReleaseCachePose(GrannyPoseCache& cache, GrannyLocalPose* pose)
{
  cache.Release(pose);
}

// World poses

GrannyWorldPose* GrannyNewWorldPoseNoComposite(int boneCount)
{
  auto* pose = new GrannyWorldPose;
  // A negative count gives an empty pose.
  pose->matrices.resize(static_cast<size_t>(std::max(boneCount, 0)));
  return pose;
}

void GrannyFreeWorldPose(GrannyWorldPose* pose)
{
  delete pose;
}

GrannyMatrix4* GrannyGetWorldPose4x4(GrannyWorldPose& pose, int bone)
{
  return GetElementOrNull(pose.matrices, bone);
}

const GrannyMatrix4* GrannyGetWorldPose4x4(const GrannyWorldPose& pose, int bone)
{
  return GetElementOrNull(pose.matrices, bone);
}

std::span<GrannyMatrix4> GrannyGetWorldPose4x4Array(GrannyWorldPose& pose)
{
  return pose.matrices;
}

void GrannyBuildWorldPoseNoComposite(const GrannySkeleton& skeleton, const GrannyLocalPose& local,
                                     const GrannyMatrix4& root, GrannyWorldPose& world)
{
  // Resizing comes before the loop, so the reference to the parent's matrix stays valid while its
  // children are written.
  world.matrices.resize(skeleton.bones.size());
  for (size_t i = 0; i < skeleton.bones.size(); ++i)
  {
    const GrannyBone& bone = skeleton.bones[i];
    const GrannyMatrix4& parent = bone.parent < 0 ? root : world.matrices[static_cast<size_t>(bone.parent)];
    // A local pose may cover only the leading bones; the others follow their parents in the rest
    // pose.
    const GrannyTransform& transform = i < local.transforms.size() ? local.transforms[i] : bone.localTransform;
    world.matrices[i] = parent * GrannyBuildCompositeTransform4x4(transform);
  }
}

void GrannyBuildWorldPose(const GrannySkeleton& skeleton, const GrannyLocalPose& local, const GrannyMatrix4& root,
                          GrannyWorldPose& world)
{
  GrannyBuildWorldPoseNoComposite(skeleton, local, root, world);
  // For a skeleton in its rest pose each composite equals the root transform, up to rounding.
  world.composites.resize(skeleton.bones.size());
  for (size_t i = 0; i < skeleton.bones.size(); ++i)
    world.composites[i] = world.matrices[i] * skeleton.bones[i].inverseWorld;
}

void GrannyLocalPoseFromWorldPoseNoScale(const GrannySkeleton& skeleton, const GrannyWorldPose& world,
                                         const GrannyMatrix4& root, GrannyLocalPose& local)
{
  // Filling in the rest pose first gives bones without a world matrix a valid transform.
  GrannyBuildRestLocalPose(skeleton, local);
  for (size_t i = 0; i < std::min(skeleton.bones.size(), world.matrices.size()); ++i)
  {
    const int parentIndex = skeleton.bones[i].parent;
    const GrannyMatrix4& parent = parentIndex < 0 ? root : world.matrices[static_cast<size_t>(parentIndex)];
    // The transpose is the inverse only for a pure rotation, so the matrices must not contain
    // scale.
    const hkvMat3 intoParent = parent.GetRotation().GetTransposed();
    GrannyTransform& transform = local.transforms[i];
    transform.position = intoParent * (world.matrices[i].GetTranslation() - parent.GetTranslation());
    transform.orientation = (intoParent * world.matrices[i].GetRotation()).GetQuat();
    transform.orientation.Normalize();
  }
}

void GrannyBuildCompositeBufferTransposed(const GrannySkeleton& skeleton, const GrannyWorldPose& world,
                                          std::span<float> buffer)
{
  constexpr size_t kFloatsPerBone = 12;
  // A buffer that is too small receives whole bones only: 40 floats take three bones, and the last
  // four floats stay untouched.
  const size_t count = std::min({skeleton.bones.size(), world.matrices.size(), buffer.size() / kFloatsPerBone});
  for (size_t i = 0; i < count; ++i)
  {
    // Computed here and not read from the pose's composites, so a world pose built without them
    // works too.
    const GrannyMatrix4 composite = world.matrices[i] * skeleton.bones[i].inverseWorld;
    std::copy_n(composite.m, kFloatsPerBone, &buffer[i * kFloatsPerBone]);
  }
}
