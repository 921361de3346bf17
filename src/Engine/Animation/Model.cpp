/*
 * Turns skeleton data into a model with rest transforms and their inverse matrices, and answers
 * questions about its bone list. Name lookup and level of detail share one linear search that
 * reports the first match and writes the index only on success.
 */
#include "Engine/Animation/Model.h"

#include "Engine/Scene/Meshes/Skeleton.h"

#include <algorithm>

namespace
{
GrannyTransform MakeUnitTransform(const hkvVec3& position, hkvQuat orientation)
{
  orientation.Normalize();
  return {position, orientation};
}

template <typename Predicate>
bool FindBoneIf(const GrannySkeleton& skeleton, int& index, Predicate isWanted)
{
  const auto bone = std::ranges::find_if(skeleton.bones, isWanted);
  if (bone == skeleton.bones.end())
    return false;
  index = static_cast<int>(bone - skeleton.bones.begin());
  return true;
}
}

GrannyModel::GrannyModel(const VSkeletonData& data)
    : name(data.name),
      initialPlacement(MakeUnitTransform(data.position, data.orientation))
{
  std::vector<GrannyTransform> inModel;
  skeleton.bones.reserve(data.bones.size());
  for (const VBoneData& bone : data.bones)
  {
    const GrannyTransform local = MakeUnitTransform(bone.position, bone.orientation);
    // A parent must precede its children, since its transform is looked up among those already
    // computed. The model's own placement is not included, so inverseWorld starts from model
    // space.
    inModel.push_back(bone.parent < 0 ? local : inModel[static_cast<size_t>(bone.parent)] * local);
    skeleton.bones.push_back({bone.name, bone.parent, local,
                              GrannyBuildCompositeTransform4x4(inModel.back().GetInverse()), bone.levelOfDetailError});
  }
}

GrannyModelInstance* GrannyInstantiateModel(const GrannyModel& model)
{
  return new GrannyModelInstance{{}, &model};
}

void GrannyFreeModelInstance(GrannyModelInstance* instance)
{
  delete instance;
}

bool GrannyFindBoneByName(const GrannySkeleton& skeleton, std::string_view name, int& index)
{
  return FindBoneIf(skeleton, index, [&](const GrannyBone& bone) { return bone.name == name; });
}

bool GrannyFindBoneByNameLowercase(const GrannySkeleton& skeleton, std::string_view name, int& index)
{
  return FindBoneIf(skeleton, index, [&](const GrannyBone& bone) {
    return bone.name.View().size() == name.size() && bone.name.EqualsI(name);
  });
}

// For example, 2 pixels at 1080 cm with a viewport height of 1080 and a field of view of 90
// degrees cover 4 cm.
float GrannyFindAllowedLODError(float pixels, float viewportHeight, float fieldOfView, float distance)
{
  return viewportHeight > 0.0f ? pixels * 2.0f * distance * std::tan(fieldOfView * 0.5f) / viewportHeight : 0.0f;
}

int GrannyGetBoneCountForLOD(const GrannySkeleton& skeleton, float allowedError)
{
  if (skeleton.lodType == GrannySkeletonLodType::None)
    return skeleton.GetBoneCount();
  // The full count remains if no bone is below the allowed error. Descending order makes the first
  // match the cut: for the joints of HumanoidRig an error of 4 keeps 27 bones and drops the face.
  int firstDropped = skeleton.GetBoneCount();
  FindBoneIf(skeleton, firstDropped, [&](const GrannyBone& bone) { return bone.lodError < allowedError; });
  return firstDropped;
}
