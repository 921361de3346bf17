/*
 * Finds the first triangle a segment hits, and picks triangles by area, without changing the mesh.
 * The constructor collects index offsets, then splits nodes at the median until the leaves are
 * small, reordering the offsets so that each leaf covers a consecutive range. TraceLine walks the
 * resulting boxes through VisitNodes and tests the triangles with VTraceTriangle. Triangle numbers
 * are positions in the reordered list, and positions are read from the mesh on each access, so the
 * mesh must not change while the tree exists.
 */
#include "Engine/Scene/Meshes/MeshTree.h"

#include <algorithm>
#include <array>

namespace
{
constexpr uint32_t kMaxTrianglesOfLeaf = 4;
constexpr size_t kMaxDepth = 40;  // enough for the largest possible mesh, because each level halves the triangles

hkvAlignedBBox GetBox(const VTriangle& triangle)
{
  hkvAlignedBBox box;
  for (const hkvVec3& corner : {triangle.a, triangle.b, triangle.c})
    box.ExpandToInclude(corner);
  return box;
}

int GetLongestAxis(const hkvVec3& extent)
{
  const int longest = extent.x >= extent.y ? 0 : 1;
  return extent[longest] >= extent.z ? longest : 2;
}
}

float VTraceTriangle(const hkvVec3& start, const hkvVec3& end, const VTriangle& triangle)
{
  constexpr float kMissed = 2.0f;
  const hkvVec3 way = end - start;
  const hkvVec3 ab = triangle.b - triangle.a;
  const hkvVec3 ac = triangle.c - triangle.a;
  const hkvVec3 normal = way.Cross(ac);
  const float determinant = ab.Dot(normal);
  // The determinant is 0 if the segment runs parallel to the triangle or the triangle has no area.
  // Its sign is not tested, which is why both sides can be hit.
  if (determinant == 0.0f)
    return kMissed;
  const hkvVec3 toStart = start - triangle.a;
  const float u = toStart.Dot(normal) / determinant;
  const hkvVec3 side = toStart.Cross(ab);
  const float v = way.Dot(side) / determinant;
  const float fraction = ac.Dot(side) / determinant;
  // u and v are the weights of b and c. For the triangle (0,0,0), (1,0,0), (0,1,0) and a segment
  // from (0.25,0.25,1) to (0.25,0.25,-1), the determinant is 2, u and v are 0.25 and the fraction
  // is 0.5. A plane crossed beyond the end gives more than 1, which also counts as a miss.
  return u >= 0.0f && v >= 0.0f && u + v <= 1.0f && fraction >= 0.0f ? fraction : kMissed;
}

VMeshTree::VMeshTree(const VMeshData& mesh) : m_Mesh(mesh)
{
  for (const VSubmeshData& submesh : mesh.submeshes)
  {
    for (uint32_t i = 0; i < submesh.indexCount && submesh.levelOfDetail <= 0; i += 3)
      m_Triangles.push_back(submesh.firstIndex + i);
  }
  AddNode(0, static_cast<uint32_t>(m_Triangles.size()));
  // Split appends nodes while this loop runs, so it goes by index and compares with the current
  // size. The children are thus visited later and split in turn.
  for (uint32_t node = 0; node < m_Nodes.size(); ++node)
  {
    if (m_Nodes[node].count > kMaxTrianglesOfLeaf)
      Split(node);
  }
  // The sums must wait until all splits are done, because splitting renumbers the triangles. The
  // cross product gives twice the area, which doesn't matter as only ratios are used.
  float sum = 0.0f;
  for (int i = 0; i < GetTriangleCount(); ++i)
  {
    const VTriangle triangle = GetTriangle(i);
    sum += (triangle.b - triangle.a).Cross(triangle.c - triangle.a).GetLength();
    m_AreaSums.push_back(sum);
  }
}

int VMeshTree::FindTriangleByArea(float share) const
{
  // With sums of 2, 2 and 6, a share of 0.5 looks for the first sum above 3 and finds triangle 2.
  // A share of 1 finds none and is limited to the last triangle. The tree must have at least one
  // triangle.
  const auto triangle = std::ranges::upper_bound(m_AreaSums, share * m_AreaSums.back());
  return std::min(static_cast<int>(triangle - m_AreaSums.begin()), GetTriangleCount() - 1);
}

void VMeshTree::AddNode(uint32_t first, uint32_t count)
{
  Node node{{}, first, count};
  for (uint32_t i = first; i < first + count; ++i)
    node.box.ExpandToInclude(GetBox(GetTriangle(static_cast<int>(i))));
  m_Nodes.push_back(node);
}

void VMeshTree::Split(uint32_t node)
{
  // Both values are copied, because the node's own are overwritten below and AddNode may move the
  // nodes in memory.
  const uint32_t first = m_Nodes[node].first;
  const uint32_t count = m_Nodes[node].count;
  const uint32_t half = count / 2;
  const int axis = GetLongestAxis(m_Nodes[node].box.GetExtent());
  // The sum of the three corners is three times the center, which sorts the same without a
  // division.
  const auto getPlace = [&](uint32_t triangle) {
    const uint32_t* corners = &m_Mesh.indices[triangle];
    return m_Mesh.vertices[corners[0]].position[axis] + m_Mesh.vertices[corners[1]].position[axis] +
           m_Mesh.vertices[corners[2]].position[axis];
  };
  const auto begin = m_Triangles.begin() + first;
  // Only the halves are separated, not fully sorted. The split goes by number, so it works even if
  // all centers coincide: 9 triangles become 4 and 5.
  std::nth_element(begin, begin + half, begin + count,
                   [&](uint32_t left, uint32_t right) { return getPlace(left) < getPlace(right); });
  // The next node added gets this index and its sibling the one after, so a single index is enough
  // for both children.
  m_Nodes[node].first = static_cast<uint32_t>(m_Nodes.size());
  m_Nodes[node].count = 0;
  AddNode(first, half);
  AddNode(first + half, count - half);
}

VTriangle VMeshTree::GetTriangle(int number) const
{
  const uint32_t* corners = GetCorners(number);
  return {m_Mesh.vertices[corners[0]].position, m_Mesh.vertices[corners[1]].position,
          m_Mesh.vertices[corners[2]].position};
}

// Visits every triangle of the nodes that pass the test.
template <typename Test, typename Visitor>
void VMeshTree::VisitNodes(Test isWanted, Visitor visit) const
{
  // Each inner node is replaced by its two children, so the stack grows by at most one entry per
  // level and the depth limits its size.
  std::array<uint32_t, kMaxDepth> waiting = {0};
  size_t waitingCount = 1;
  while (waitingCount > 0)
  {
    const Node& node = m_Nodes[waiting[--waitingCount]];
    if (!isWanted(node))
      continue;
    for (uint32_t i = 0; i < node.count; ++i)
      visit(static_cast<int>(node.first + i));
    // No child can have index 0, which is the root's. A count and first of 0 therefore mean the
    // root of an empty mesh.
    const bool hasChildren = node.count == 0 && node.first > 0;
    if (!hasChildren)
      continue;
    waiting[waitingCount++] = node.first + 1;
    waiting[waitingCount++] = node.first;
  }
}

int VMeshTree::TraceLine(const hkvVec3& start, const hkvVec3& end, float& fraction) const
{
  int nearest = -1;
  float shortest = 1.0f;
  // The segment is cut off at the nearest hit so far, so boxes behind it are skipped.
  VisitNodes([&](const Node& node) { return node.box.IntersectsRay(start, start + (end - start) * shortest); },
             [&](int triangle) {
               const float crossing = VTraceTriangle(start, end, GetTriangle(triangle));
               // A hit exactly at the end, with fraction 1, still counts while nothing else is
               // found. Among equal hits the first one visited stays.
               if (crossing > shortest || (crossing == shortest && nearest >= 0))
                 return;
               shortest = crossing;
               nearest = triangle;
             });
  if (nearest >= 0)
    fraction = shortest;
  return nearest;
}
