#pragma once

#include "Engine/Base/Math/Bounds.h"

#include <cstdint>
#include <span>
#include <vector>

// Bounding-volume hierarchy for finding the first triangle that a ray hits.
class RayTree
{
public:
  struct Triangle
  {
    hkvVec3 corner;
    hkvVec3 toSecond;
    hkvVec3 toThird;  // corners are counter-clockwise seen from outside
    uint32_t number;  // the caller's index
    bool hasHoles;    // foliage: half of the rays pass through
  };
  struct Hit
  {
    uint32_t number = ~0u;
    float distance = 1e9f;
    float u = 0;  // barycentric weights of the second and third corners
    float v = 0;
    bool isBehind = false;  // a back face was hit

    bool HasMet() const { return number != ~0u; }
  };

  explicit RayTree(std::vector<Triangle> triangles);

  Hit FindFirst(const hkvVec3& from, const hkvVec3& direction) const;
  bool IsBlocked(const hkvVec3& from, const hkvVec3& direction, float length) const;

private:
  struct Node
  {
    hkvAlignedBBox box;
    uint32_t first;  // a leaf's first triangle, or the second child; the first child follows the node
    uint32_t count;  // a leaf's triangle count; 0 for an inner node
  };

  void Split(uint32_t node, uint32_t begin, uint32_t end, int depth);
  template <bool AnyHit>
  void Search(const hkvVec3& from, const hkvVec3& direction, Hit& hit) const;

  std::vector<Triangle> m_Triangles;
  std::vector<Node> m_Nodes;
};
