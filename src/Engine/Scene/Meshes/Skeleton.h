#pragma once

#include "Engine/Base/Math/Bounds.h"
#include "Engine/Base/Math/Matrix.h"
#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"

#include <string_view>
#include <vector>

class VArchive;
class VMeshData;

struct VBoneData
{
  VString name;
  int16_t parent = -1;  // index of an earlier bone; -1 for a root
  hkvVec3 position;     // rest position relative to the parent
  hkvQuat orientation;
  float levelOfDetailError = 0.0f;
};

// The "MODL" chunk of a model file.
struct VSkeletonData
{
  VString name;
  hkvVec3 position;  // the model's initial placement
  hkvQuat orientation;
  std::vector<VBoneData> bones;

  void Serialize(VArchive& archive);  // reading fails if a parent follows its child or a transform is not finite
};

// The bones of a model in its rest pose.
class VisSkeleton_cl : public VRefTarget
{
public:
  explicit VisSkeleton_cl(const VMeshData& mesh);  // the mesh must have at least one bone

  int GetBoneCount() const { return static_cast<int>(m_Bones.size()); }
  int GetBoneIndexByName(std::string_view name) const;  // case-sensitive; -1 if not found
  const VString& GetBoneName(int bone) const { return Get(bone).data.name; }
  int GetParent(int bone) const { return Get(bone).data.parent; }
  const hkvVec3& GetLocalPosition(int bone) const { return Get(bone).data.position; }  // relative to the bone's parent
  const hkvQuat& GetLocalOrientation(int bone) const { return Get(bone).data.orientation; }
  const hkvMat4& GetRestMatrix(int bone) const { return Get(bone).rest; }  // transforms from bone space to model space
  const hkvMat4& GetInverseRestMatrix(int bone) const { return Get(bone).inverseRest; }
  const hkvAlignedBBox& GetBoundingBox(int bone) const { return Get(bone).box; }  // in the bone's space; may be empty

private:
  struct Bone
  {
    VBoneData data;
    hkvMat4 rest;
    hkvMat4 inverseRest;
    hkvAlignedBBox box;  // encloses the vertices that this bone influences most
  };
  const Bone& Get(int bone) const { return m_Bones[static_cast<size_t>(bone)]; }

  std::vector<Bone> m_Bones;
};
