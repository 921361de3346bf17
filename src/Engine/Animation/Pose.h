#pragma once

#include "Engine/Animation/Model.h"

#include <memory>
#include <span>

// The New and Free functions in this file are for callers that need an object on the heap. The game has only members.

// The transform of every bone relative to its parent.
struct GrannyLocalPose : GrannyAllocated
{
  GrannyArray<GrannyTransform> transforms;
};
GrannyTransform* GrannyGetLocalPoseTransform(GrannyLocalPose& pose, int bone);  // null outside the pose
const GrannyTransform* GrannyGetLocalPoseTransform(const GrannyLocalPose& pose, int bone);
void GrannyBuildRestLocalPose(const GrannySkeleton& skeleton, GrannyLocalPose& pose);

// Lends local poses, so that sampling does not allocate. Freeing the cache frees the poses that are still lent, too.
class GrannyPoseCache : public GrannyAllocated
{
public:
  GrannyLocalPose* Acquire(int boneCount);  // with undefined content
  void Release(GrannyLocalPose* pose);

private:
  GrannyArray<std::unique_ptr<GrannyLocalPose>> m_Poses;
  GrannyArray<GrannyLocalPose*> m_FreePoses;
};
GrannyPoseCache* GrannyNewPoseCache();
void GrannyFreePoseCache(GrannyPoseCache* cache);
void GrannyReleaseCachePose(GrannyPoseCache& cache, GrannyLocalPose* pose);  // null is allowed

// The matrix of every bone in the space of the root transform that it was built with.
struct GrannyWorldPose : GrannyAllocated
{
  GrannyArray<GrannyMatrix4> matrices;
  GrannyArray<GrannyMatrix4> composites;  // matrix x inverse rest matrix; only GrannyBuildWorldPose fills it
};
GrannyWorldPose* GrannyNewWorldPoseNoComposite(int boneCount);
void GrannyFreeWorldPose(GrannyWorldPose* pose);
GrannyMatrix4* GrannyGetWorldPose4x4(GrannyWorldPose& pose, int bone);  // null outside the pose
const GrannyMatrix4* GrannyGetWorldPose4x4(const GrannyWorldPose& pose, int bone);
std::span<GrannyMatrix4> GrannyGetWorldPose4x4Array(GrannyWorldPose& pose);

// The output is resized to the skeleton. Bones that the input lacks are at rest.
void GrannyBuildWorldPoseNoComposite(const GrannySkeleton& skeleton, const GrannyLocalPose& local,
                                     const GrannyMatrix4& root, GrannyWorldPose& world);
void GrannyBuildWorldPose(const GrannySkeleton& skeleton, const GrannyLocalPose& local, const GrannyMatrix4& root,
                          GrannyWorldPose& world);
void GrannyLocalPoseFromWorldPoseNoScale(const GrannySkeleton& skeleton, const GrannyWorldPose& world,
                                         const GrannyMatrix4& root, GrannyLocalPose& local);

// Skinning matrices: three rows of four floats a bone, in bone order, for as many bones as fit into the buffer.
void GrannyBuildCompositeBufferTransposed(const GrannySkeleton& skeleton, const GrannyWorldPose& world,
                                          std::span<float> buffer);
