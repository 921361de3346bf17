#pragma once

#include "Engine/Animation/Pose.h"

// The pose that a solve works on. The world pose must have been built from the local pose and the root transform; a
// solve changes the local pose and keeps the world matrices in step. Targets and normals are in world space. A bad bone
// index or a target that is not finite leaves the pose as it is.
struct GrannyIKPose
{
  const GrannySkeleton& skeleton;
  GrannyLocalPose& local;
  const GrannyMatrix4& root;
  GrannyWorldPose& world;
};

// Turns the given number of parents above the bone, the nearest first, so that the bone comes close to the target.
void GrannyIKUpdate(const GrannyIKPose& pose, int bone, int linkCount, int iterationCount, const hkvVec3& target);

// Bends a limb so that its end reaches the target. The plane normal is (middle - base) x (end - middle) of the wanted
// bend; a zero vector keeps the current plane. Beyond reach x (1 - hyperExtensionStart) the distance to the target is
// multiplied by hyperExtensionScale, so that the limb does not snap straight; 0 and 0 only clamp it to the reach.
void GrannyIKUpdate2Bone(const GrannyIKPose& pose, int endBone, const hkvVec3& target, const hkvVec3& planeNormal,
                         float hyperExtensionStart, float hyperExtensionScale);
// Does the same as GrannyIKUpdate2Bone with a given base and middle joint. The bones between the joints stay rigid.
void GrannyIKUpdate2BoneDetailed(const GrannyIKPose& pose, int endBone, int middleBone, int baseBone,
                                 const hkvVec3& target, const hkvVec3& planeNormal, float hyperExtensionStart,
                                 float hyperExtensionScale);

// Turns one bone by the shortest arc so that its local axis points at the point.
void GrannyIKOrientTowards(const GrannyIKPose& pose, int bone, const hkvVec3& localAxis, const hkvVec3& point);

// Aims the ray that starts at the offset and runs along the aim axis, both in the bone's space. The bone is the first
// link; the first inactiveLinkCount links stay rigid and the others share the turn evenly. With a ground normal other
// than zero the chain also rolls about the ray until the level axis is parallel to the ground.
void GrannyIKAimAt(const GrannyIKPose& pose, int bone, int linkCount, int inactiveLinkCount, const hkvVec3& offset,
                   const hkvVec3& aimAxis, const hkvVec3& levelAxis, const hkvVec3& groundNormal,
                   const hkvVec3& target);
