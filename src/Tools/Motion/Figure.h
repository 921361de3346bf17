#pragma once

#include "Engine/Animation/HumanoidRig.h"
#include "Engine/Animation/Transform.h"

#include <array>

namespace Motion
{
inline const hkvVec3& GetRestPosition(int bone)
{
  return HumanoidRig::GetJoints()[static_cast<size_t>(bone)].position;
}

// A pose of the rig in the space of its clip. A bone's rotation is relative to the rest pose, about the character's
// axes. In the rest pose all rotations are the identity.
class Figure
{
public:
  GrannyTransform& operator[](int bone) { return m_Bones[static_cast<size_t>(bone)]; }
  const GrannyTransform& operator[](int bone) const { return m_Bones[static_cast<size_t>(bone)]; }

  // Returns the position of a point that moves with the bone. The point is given in the rest pose.
  hkvVec3 Carry(int bone, const hkvVec3& restPoint) const
  {
    return (*this)[bone].TransformPoint(restPoint - GetRestPosition(bone));
  }
  // Attaches the bone to its parent with the given rotation.
  void Place(int bone, const hkvQuat& turn) { (*this)[bone] = {Carry(GetParent(bone), GetRestPosition(bone)), turn}; }
  void PlaceRigidly(int bone) { Place(bone, (*this)[GetParent(bone)].orientation); }

  void Move(const GrannyTransform& transform)
  {
    for (GrannyTransform& bone : m_Bones)
      bone = transform * bone;
  }

  static int GetParent(int bone) { return HumanoidRig::GetJoints()[static_cast<size_t>(bone)].parent; }

private:
  std::array<GrannyTransform, HumanoidRig::kBoneCount> m_Bones;
};
}
