#pragma once

#include "Engine/Animation/Allocation.h"
#include "Engine/Animation/Transform.h"
#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"

struct VSkeletonData;

inline constexpr int kGrannyMaxBones = 128;
inline constexpr const char* kGrannyRootName = "grannyRootBoneLocal";  // root bone, preferred model and track group

struct GrannyBone
{
  VString name;
  int parent = -1;                 // a smaller index; -1 for none
  GrannyTransform localTransform;  // rest pose, relative to the parent
  GrannyMatrix4 inverseWorld;      // transforms from the model at rest into the bone
  float lodError = 0.0f;           // cm; the bone is sampled while the allowed error is at most this
};

enum class GrannySkeletonLodType
{
  None,       // every bone is always sampled
  Estimated,  // bones are dropped by their lodError
};

struct GrannySkeleton
{
  GrannyArray<GrannyBone> bones;  // by descending lodError
  GrannySkeletonLodType lodType = GrannySkeletonLodType::None;

  int GetBoneCount() const { return static_cast<int>(bones.size()); }
  GrannyBone& GetBone(int bone) { return bones[static_cast<size_t>(bone)]; }
  const GrannyBone& GetBone(int bone) const { return bones[static_cast<size_t>(bone)]; }
};

// A skeleton with its placement. Counted: instances keep it alive after its file has been freed.
struct GrannyModel : VRefTarget, GrannyAllocated
{
  explicit GrannyModel(const VSkeletonData& data);

  VString name;
  GrannyTransform initialPlacement;
  GrannySkeleton skeleton;
};

// One character's use of a model.
struct GrannyModelInstance : GrannyAllocated
{
  VSmartPtr<const GrannyModel> model;
};
GrannyModelInstance* GrannyInstantiateModel(const GrannyModel& model);
void GrannyFreeModelInstance(GrannyModelInstance* instance);

// Both return false and leave the index untouched when there is no such bone.
bool GrannyFindBoneByName(const GrannySkeleton& skeleton, std::string_view name, int& index);
bool GrannyFindBoneByNameLowercase(const GrannySkeleton& skeleton, std::string_view name, int& index);  // ignores case

// Level of detail
// The size in cm that covers the given number of pixels at a distance. The field of view is vertical, in radians.
float GrannyFindAllowedLODError(float pixels, float viewportHeight, float fieldOfView, float distance);
int GrannyGetBoneCountForLOD(const GrannySkeleton& skeleton, float allowedError);  // number of leading bones to sample
