/*
 * Computes triangles of an entity's mesh in world space one at a time, so a query pays only for
 * those it asks for. It refers to the mesh's tree and data without owning them, and captures the
 * pose once, on construction.
 */
#include "Engine/Scene/Meshes/PosedMesh.h"

#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Meshes/Mesh.h"

VPosedMesh::VPosedMesh(const VisBaseEntity_cl& entity)
    : m_Tree(entity.GetMesh()->GetTree()),
      m_Mesh(entity.GetMesh()->GetData()),
      m_Transform(entity.GetWorldTransform())
{
  if (!m_Mesh.boneWeights.empty())
    entity.GetSkinningMatrices(m_Bones);
}

VTriangle VPosedMesh::GetTriangle(int number) const
{
  const uint32_t* corners = m_Tree.GetCorners(number);
  return {GetPosition(corners[0]), GetPosition(corners[1]), GetPosition(corners[2])};
}

hkvVec3 VPosedMesh::GetPosition(uint32_t vertex) const
{
  const hkvVec3& atRest = m_Mesh.vertices[vertex].position;
  if (m_Bones.empty())
    return m_Transform.TransformPoint(atRest);
  // Weights are bytes: 204 and 51 blend two bones as 0.8 and 0.2.
  constexpr float kWholeWeight = 255.0f;
  const VBoneWeights& weights = m_Mesh.boneWeights[vertex];
  hkvVec3 position;
  for (int i = 0; i < 4; ++i)
  {
    if (weights.weights[i] > 0)
      position += m_Bones[weights.bones[i]].TransformPoint(atRest) * (weights.weights[i] / kWholeWeight);
  }
  return position;
}
