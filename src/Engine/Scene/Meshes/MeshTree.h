#pragma once

#include "Engine/Scene/Meshes/MeshFile.h"

#include <functional>

struct VTriangle
{
  hkvVec3 a;
  hkvVec3 b;
  hkvVec3 c;
};

// Where a line from start to end crosses a triangle, from either side: 0 to 1; more when it doesn't.
float VTraceTriangle(const hkvVec3& start, const hkvVec3& end, const VTriangle& triangle);

// Finds the triangles of a mesh by place: boxes in boxes. Of submeshes with levels of detail the finest counts.
class VMeshTree
{
public:
  explicit VMeshTree(const VMeshData& mesh);  // which must outlive it

  // The first triangle that the line crosses and where, 0 to 1; -1, untouched, without any.
  int TraceLine(const hkvVec3& start, const hkvVec3& end, float& fraction) const;
  void ForEachTriangleInside(const hkvAlignedBBox& box, const std::function<void(const VTriangle&)>& visit) const;

  int GetTriangleCount() const { return static_cast<int>(m_Triangles.size()); }
  VTriangle GetTriangle(int number) const;
  int FindTriangleByArea(float share) const;    // the one at that share, 0 to 1, of the whole surface
  const uint32_t* GetCorners(int number) const  // three vertices
  {
    return &m_Mesh.indices[m_Triangles[static_cast<size_t>(number)]];
  }

private:
  struct Node
  {
    hkvAlignedBBox box;
    uint32_t first = 0;  // of its triangles, or of its two children
    uint32_t count = 0;  // of triangles; 0 for a node with children
  };
  void AddNode(uint32_t first, uint32_t count);
  void Split(uint32_t node);
  template <typename Test, typename Visitor>
  void VisitNodes(Test isWanted, Visitor visit) const;

  const VMeshData& m_Mesh;
  std::vector<uint32_t> m_Triangles;  // their first indices, in the order of the nodes
  std::vector<float> m_AreaSums;      // of a triangle and all before it
  std::vector<Node> m_Nodes;
};
