#pragma once

#include "Engine/Scene/Meshes/MeshFile.h"

#include <functional>

struct VTriangle
{
  hkvVec3 a;
  hkvVec3 b;
  hkvVec3 c;
};

// Returns the fraction, 0 to 1, at which the segment hits either side of the triangle; greater than 1 for a miss.
float VTraceTriangle(const hkvVec3& start, const hkvVec3& end, const VTriangle& triangle);

// Bounding-volume hierarchy over a mesh's triangles. Only the most detailed level of detail is included.
class VMeshTree
{
public:
  explicit VMeshTree(const VMeshData& mesh);  // the mesh must outlive the tree

  // Returns the first triangle hit and sets the fraction, 0 to 1. Returns -1 and leaves the fraction unchanged for a
  // miss.
  int TraceLine(const hkvVec3& start, const hkvVec3& end, float& fraction) const;

  int GetTriangleCount() const { return static_cast<int>(m_Triangles.size()); }
  VTriangle GetTriangle(int number) const;
  int FindTriangleByArea(float share) const;    // for area-weighted sampling; the share runs from 0 to 1
  const uint32_t* GetCorners(int number) const  // three vertex indices of the triangle
  {
    return &m_Mesh.indices[m_Triangles[static_cast<size_t>(number)]];
  }

private:
  struct Node
  {
    hkvAlignedBBox box;
    uint32_t first = 0;  // index of the node's first triangle, or of the first of its two children
    uint32_t count = 0;  // triangle count; 0 for an inner node
  };
  void AddNode(uint32_t first, uint32_t count);
  void Split(uint32_t node);
  template <typename Test, typename Visitor>
  void VisitNodes(Test isWanted, Visitor visit) const;

  const VMeshData& m_Mesh;
  std::vector<uint32_t> m_Triangles;  // index-buffer offset of each triangle, in node order
  std::vector<float> m_AreaSums;      // cumulative triangle areas
  std::vector<Node> m_Nodes;
};
