#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Scene/Meshes/MeshTree.h"

#include <vector>

class VisBaseEntity_cl;

// An entity's triangles in its current pose, skinned on the CPU. The entity must have a mesh.
class VPosedMesh
{
public:
  explicit VPosedMesh(const VisBaseEntity_cl& entity);

  int GetTriangleCount() const { return m_Tree.GetTriangleCount(); }
  VTriangle GetTriangle(int number) const;  // world space
  int FindTriangleByArea(float share) const { return m_Tree.FindTriangleByArea(share); }

private:
  hkvVec3 GetPosition(uint32_t vertex) const;

  const VMeshTree& m_Tree;
  const VMeshData& m_Mesh;
  hkvMat4 m_Transform;
  std::vector<hkvMat4> m_Bones;  // empty in the rest pose
};
