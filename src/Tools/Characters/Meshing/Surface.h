#pragma once

#include "Engine/Base/Math/Bounds.h"

#include <cstdint>
#include <functional>
#include <vector>

// Triangles that share their vertices. They are counter-clockwise from outside.
struct Surface
{
  std::vector<hkvVec3> positions;
  std::vector<uint32_t> indices;

  size_t GetTriangleCount() const { return indices.size() / 3; }
  const hkvVec3& GetCorner(size_t triangle, size_t corner) const { return positions[indices[3 * triangle + corner]]; }
  hkvVec3 GetCenter(size_t triangle) const;
  hkvVec3 GetAreaNormal(size_t triangle) const;  // length: twice the triangle's area
};

// Extracts the surface on which a signed distance is 0, with one vertex in each grid cell that it crosses. The search
// starts where rays along x first meet the surface and follows it from there. So hidden bubbles are left out, and empty
// space costs nothing.
Surface ExtractSurface(const std::function<float(const hkvVec3&)>& getDistance, const hkvAlignedBBox& box,
                       float cellSize);

void RemoveTriangles(Surface& surface, const std::function<bool(const hkvVec3& center)>& isUnwanted);

// Collapses edges until about that many triangles remain. Errors are measured between magnified positions, so that a
// region with a higher magnification keeps more triangles.
void SimplifySurface(Surface& surface, size_t triangleCount, const std::function<hkvVec3(const hkvVec3&)>& magnify);
