#pragma once

#include "Engine/Base/Math/Bounds.h"

#include <cstdint>
#include <span>
#include <vector>

// Answers what a ray meets first among many triangles.
class RayTree
{
public:
  struct Triangle
  {
    hkvVec3 corner;
    hkvVec3 toSecond;
    hkvVec3 toThird;  // seen from outside the corners run anticlockwise
    uint32_t number;  // the caller's
    bool hasHoles;    // of leaves: half of the rays go through
  };
  struct Hit
  {
    uint32_t number = ~0u;
    float distance = 1e9f;
    float u = 0;  // share of the second corner, and of the third
    float v = 0;
    bool isBehind = false;  // the triangle was met from inside

    bool HasMet() const { return number != ~0u; }
  };

  explicit RayTree(std::vector<Triangle> triangles);

  Hit FindFirst(const hkvVec3& from, const hkvVec3& direction) const;
  bool IsBlocked(const hkvVec3& from, const hkvVec3& direction, float length) const;

private:
  struct Node
  {
    hkvAlignedBBox box;
    uint32_t first;  // triangle of a leaf, else the second child; the first one follows the node
    uint32_t count;  // triangles of a leaf, else 0
  };

  void Split(uint32_t node, uint32_t begin, uint32_t end, int depth);
  template <bool AnyHit>
  void Search(const hkvVec3& from, const hkvVec3& direction, Hit& hit) const;

  std::vector<Triangle> m_Triangles;
  std::vector<Node> m_Nodes;
};
