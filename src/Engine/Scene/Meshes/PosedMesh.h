#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Scene/Meshes/MeshTree.h"

#include <vector>

class VisBaseEntity_cl;

// The triangles of an entity where they are at the moment, with the pose of its bones. The entity has a mesh.
class VPosedMesh
{
public:
  explicit VPosedMesh(const VisBaseEntity_cl& entity);

  int GetTriangleCount() const { return m_Tree.GetTriangleCount(); }
  VTriangle GetTriangle(int number) const;  // in the world
  int FindTriangleByArea(float share) const { return m_Tree.FindTriangleByArea(share); }

private:
  hkvVec3 GetPosition(uint32_t vertex) const;

  const VMeshTree& m_Tree;
  const VMeshData& m_Mesh;
  hkvMat4 m_Transform;
  std::vector<hkvMat4> m_Bones;  // empty: at rest
};
