/*
 * Builds a binary tree of boxes over triangles and walks it to find what a ray hits. The
 * constructor lets Split reorder the triangles in place, so that a leaf is just a range of them,
 * and append nodes depth first. Both queries run the same Search, which visits the nearer child
 * first and shrinks its limit with every accepted hit. The tree doesn't change after construction.
 */
#include "Tools/Places/Baking/RayTree.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

namespace
{
constexpr uint32_t kLeafSize = 4;
constexpr int kBins = 16;

hkvVec3 GetCenter(const RayTree::Triangle& triangle)
{
  return triangle.corner + (triangle.toSecond + triangle.toThird) / 3;
}

hkvAlignedBBox GetBox(const RayTree::Triangle& triangle)
{
  hkvAlignedBBox box(triangle.corner, triangle.corner);
  box.ExpandToInclude(triangle.corner + triangle.toSecond);
  box.ExpandToInclude(triangle.corner + triangle.toThird);
  return box;
}

// Returns half of the surface area, which is enough for comparing costs. An empty box counts as 0.
float GetSurface(const hkvAlignedBBox& box)
{
  if (!box.IsValid())
    return 0;
  const hkvVec3 size = box.GetExtent();
  return size.x * size.y + size.y * size.z + size.z * size.x;
}

// Axis -1 means that no useful plane was found.
struct Plane
{
  int axis = -1;
  float at = 0;
};

// Returns the plane that leaves the least work for rays. The work depends on the sizes of both halves and the number of
// their triangles.
Plane FindBestPlane(std::span<const RayTree::Triangle> triangles, const hkvAlignedBBox& centers)
{
  struct Bin
  {
    hkvAlignedBBox box;
    uint32_t count = 0;
  };
  Plane best;
  float lowestCost = 1e30f;
  for (int axis = 0; axis < 3; ++axis)
  {
    const float low = centers.m_vMin[axis], width = centers.m_vMax[axis] - low;
    // Centres that coincide on an axis can't be divided there, and the width is a divisor below.
    if (width < 1e-3f)
      continue;
    std::array<Bin, kBins> bins;
    for (const RayTree::Triangle& triangle : triangles)
    {
      // The limit catches the highest centre: with low 0 and width 8, a centre at 3 goes to bin 6,
      // but one at 8 would go to bin 16.
      const int index = std::min(kBins - 1, static_cast<int>((GetCenter(triangle)[axis] - low) / width * kBins));
      Bin& bin = bins[static_cast<size_t>(index)];
      bin.box.ExpandToInclude(GetBox(triangle));
      ++bin.count;
    }
    std::array<float, kBins> costsBelow{};
    Bin below, above;
    for (size_t i = 0; i + 1 < kBins; ++i)
    {
      below.box.ExpandToInclude(bins[i].box);
      below.count += bins[i].count;
      costsBelow[i] = GetSurface(below.box) * static_cast<float>(below.count);
    }
    // Plane i separates bins 0 to i - 1 from bins i to 15, so the cost from below is taken at i -
    // 1.
    for (size_t i = kBins - 1; i > 0; --i)
    {
      above.box.ExpandToInclude(bins[i].box);
      above.count += bins[i].count;
      const float cost = costsBelow[i - 1] + GetSurface(above.box) * static_cast<float>(above.count);
      if (cost < lowestCost)
      {
        lowestCost = cost;
        best = {axis, low + width * static_cast<float>(i) / kBins};
      }
    }
  }
  return best;
}

// Returns whether the ray enters the box before the limit.
bool Meets(const hkvAlignedBBox& box, const hkvVec3& from, const hkvVec3& inverse, float limit, float& entry)
{
  // Starting at 0 rejects boxes behind the ray and gives an entry of 0 when the ray starts inside.
  float begin = 0, end = limit;
  for (int axis = 0; axis < 3; ++axis)
  {
    const float a = (box.m_vMin[axis] - from[axis]) * inverse[axis],
                b = (box.m_vMax[axis] - from[axis]) * inverse[axis];
    begin = std::max(begin, std::min(a, b));
    end = std::min(end, std::max(a, b));
  }
  entry = begin;
  return begin <= end;
}

// Hashes the direction with the triangle's place in the tree and takes the top bit. The same ray
// therefore gets the same answer from the same triangle each time.
bool GoesThroughHole(const hkvVec3& direction, uint32_t number)
{
  uint32_t bits;
  const float sum = direction.x * 17 + direction.y * 31 + direction.z * 7;
  std::memcpy(&bits, &sum, sizeof bits);
  bits = (bits ^ number * 0x9E3779B1u) * 0x85EBCA77u;
  return bits >> 31;
}
}

RayTree::RayTree(std::vector<Triangle> triangles) : m_Triangles(std::move(triangles))
{
  // Without nodes, Search returns at once and leaves the hit unmet.
  if (m_Triangles.empty())
    return;
  m_Nodes.reserve(m_Triangles.size());
  m_Nodes.emplace_back();
  Split(0, 0, static_cast<uint32_t>(m_Triangles.size()), 0);
}

void RayTree::Split(uint32_t node, uint32_t begin, uint32_t end, int depth)
{
  hkvAlignedBBox box, centers;
  for (uint32_t i = begin; i < end; ++i)
  {
    box.ExpandToInclude(GetBox(m_Triangles[i]));
    centers.ExpandToInclude(GetCenter(m_Triangles[i]));
  }
  // The node starts as a leaf. It is reached by index, since adding nodes may move the array.
  m_Nodes[node] = {box, begin, end - begin};
  if (end - begin <= kLeafSize)
    return;
  // Below this depth nodes are halved exactly, so that the search's list is long enough.
  constexpr int kDepthOfPlanes = 40;
  const Plane plane =
      depth < kDepthOfPlanes ? FindBestPlane({m_Triangles.data() + begin, end - begin}, centers) : Plane{};
  const auto isBelow = [&](const Triangle& triangle) { return GetCenter(triangle)[plane.axis] < plane.at; };
  const auto first = m_Triangles.begin() + begin, last = m_Triangles.begin() + end;
  uint32_t middle =
      plane.axis < 0 ? begin : static_cast<uint32_t>(std::partition(first, last, isBelow) - m_Triangles.begin());
  // Happens without a plane or when all centres fall on one side. Halving by count keeps both
  // parts non-empty, without which the recursion would not end.
  if (middle == begin || middle == end)
    middle = (begin + end) / 2;

  // The first child must be added right before its own Split, because Search expects it at node +
  // 1. The second follows the whole first subtree, so its index has to be stored.
  m_Nodes.emplace_back();
  Split(static_cast<uint32_t>(m_Nodes.size()) - 1, begin, middle, depth + 1);
  const uint32_t second = static_cast<uint32_t>(m_Nodes.size());
  m_Nodes.emplace_back();
  Split(second, middle, end, depth + 1);
  m_Nodes[node].first = second;
  m_Nodes[node].count = 0;
}

// On entry, hit.distance is the limit of the search. With AnyHit it stops at the first triangle
// found, which need not be the nearest.
template <bool AnyHit>
void RayTree::Search(const hkvVec3& from, const hkvVec3& direction, Hit& hit) const
{
  if (m_Nodes.empty())
    return;
  // Replaces components near zero by a tiny value of the same sign, so that Meets never multiplies
  // zero by infinity.
  const auto invert = [](float value) {
    return 1 / (std::fabs(value) < 1e-12f ? std::copysign(1e-12f, value) : value);
  };
  const hkvVec3 inverse(invert(direction.x), invert(direction.y), invert(direction.z));
  // At most one node per level waits here. 40 levels of planes and 24 of halving down to 4
  // triangles are enough for 67 million triangles.
  std::array<uint32_t, 64> waiting;
  size_t waitingCount = 0;
  uint32_t current = 0;
  float entry;
  if (!Meets(m_Nodes[0].box, from, inverse, hit.distance, entry))
    return;
  while (true)
  {
    const Node& node = m_Nodes[current];
    for (uint32_t i = node.first; i < node.first + node.count; ++i)
    {
      const Triangle& triangle = m_Triangles[i];
      const hkvVec3 across = direction.Cross(triangle.toThird);
      const float determinant = triangle.toSecond.Dot(across);
      // The ray runs along the triangle's plane, or the triangle has no area.
      if (std::fabs(determinant) < 1e-9f)
        continue;
      const hkvVec3 offset = from - triangle.corner;
      const float u = offset.Dot(across) / determinant;
      if (u < 0 || u > 1)
        continue;
      const hkvVec3 normal = offset.Cross(triangle.toSecond);
      const float v = direction.Dot(normal) / determinant, distance = triangle.toThird.Dot(normal) / determinant;
      if (v < 0 || u + v > 1 || distance <= 0 || distance >= hit.distance ||
          (triangle.hasHoles && GoesThroughHole(direction, i)))
        continue;
      // The determinant is negative when the ray runs along the outward normal, that is, when it
      // comes from behind.
      hit = {triangle.number, distance, u, v, determinant < 0};
      if (AnyHit)
        return;
    }
    if (node.count == 0)
    {
      float entries[2];
      const bool meetsFirst = Meets(m_Nodes[current + 1].box, from, inverse, hit.distance, entries[0]);
      const bool meetsSecond = Meets(m_Nodes[node.first].box, from, inverse, hit.distance, entries[1]);
      if (meetsFirst && meetsSecond)
      {
        const bool isFirstNearer = entries[0] <= entries[1];
        waiting[waitingCount++] = isFirstNearer ? node.first : current + 1;
        current = isFirstNearer ? current + 1 : node.first;
        continue;
      }
      if (meetsFirst || meetsSecond)
      {
        current = meetsFirst ? current + 1 : node.first;
        continue;
      }
    }
    // Waiting boxes are tested again, since a hit found in the meantime may be nearer than they
    // are.
    do
    {
      if (waitingCount == 0)
        return;
      current = waiting[--waitingCount];
    } while (!Meets(m_Nodes[current].box, from, inverse, hit.distance, entry));
  }
}

RayTree::Hit RayTree::FindFirst(const hkvVec3& from, const hkvVec3& direction) const
{
  Hit hit;
  Search<false>(from, direction, hit);
  return hit;
}

// The length counts in multiples of the direction vector, so it is a true distance just for unit
// vectors. A hit exactly at that length doesn't block.
bool RayTree::IsBlocked(const hkvVec3& from, const hkvVec3& direction, float length) const
{
  Hit hit;
  hit.distance = length;
  Search<true>(from, direction, hit);
  return hit.HasMet();
}
