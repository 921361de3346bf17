/*
 * Turns the triangles of a level into a coarse walkable mesh with Recast. The triangles are
 * rotated to Recast's axes and rasterized into a heightfield, which is then filtered, shrunk by
 * the wall distance and cut into regions, contours and triangles. At the end the corners are
 * rotated back. A triangle's zone travels through all steps as Recast's area number, and so comes
 * out again with each face.
 */
#include "Tools/Navigation/WalkableMesh.h"

#include "Engine/Base/Error.h"

#include <memory>
#include <numeric>

#include <recastnavigation/Recast.h>

namespace
{
// Small, because heights are rounded to it. Otherwise a rim that is a little higher than a step could count as one.
constexpr float kCellHeight = 1.0f;
// Recast counts heights and distances in cells: 180 cm are 180 cells of height. The casts cut off
// fractions, so values should be multiples of the cell size.
constexpr int kHeadroomCells = static_cast<int>(180.0f / kCellHeight);
constexpr int kStepCells = static_cast<int>(25.0f / kCellHeight);
// 40 / 10 = 4 cells.
constexpr int kRadiusCells = static_cast<int>(WalkableMesh::kWallDistance / WalkableMesh::kCellSize);
constexpr int kMaxEdgeCells = static_cast<int>(600.0f / WalkableMesh::kCellSize);
constexpr float kMaxSimplificationError = 1.0f;  // cells
// Both areas are numbers of cells of 10 x 10 cm. Isolated regions below 64 cells (0.64 square
// metres) are dropped, and regions below 400 cells are merged into neighbours where possible.
constexpr int kMinRegionArea = 64;
constexpr int kMergeRegionArea = 400;
constexpr int kCornersPerPolygon = 3;

// Recast's objects must be released by its own functions, so the pointer carries the matching one.
template <typename T>
using RecastPtr = std::unique_ptr<T, void (*)(T*)>;

// Converts the triangles to Recast's coordinates, whose y axis points up.
std::vector<float> ToRecastCoordinates(const std::vector<VTriangle>& triangles)
{
  std::vector<float> coordinates;
  for (const VTriangle& triangle : triangles)
  {
    // The minus makes this a rotation and not a mirroring: (1, 2, 3) becomes (1, 3, -2). Mirrored
    // triangles would face down and count as unwalkable.
    for (const hkvVec3& corner : {triangle.a, triangle.b, triangle.c})
      coordinates.insert(coordinates.end(), {corner.x, corner.z, -corner.y});
  }
  return coordinates;
}

// Marks walkable triangles with an area number: their zone plus 1. Regions never cross areas, so every face belongs to
// one zone.
bool RasterizeLevel(rcContext& context, const LevelGeometry& geometry, rcHeightfield& field)
{
  const std::vector<float> coordinates = ToRecastCoordinates(geometry.triangles);
  const int count = static_cast<int>(geometry.triangles.size());
  std::vector<int> indices(3 * geometry.triangles.size());
  std::iota(indices.begin(), indices.end(), 0);
  std::vector<unsigned char> areas(geometry.triangles.size(), RC_NULL_AREA);
  rcMarkWalkableTriangles(&context, WalkableMesh::kMaxSlope, coordinates.data(), 3 * count, indices.data(), count,
                          areas.data());
  for (size_t i = 0; i < areas.size(); ++i)
  {
    // The plus 1 keeps zone 0 apart from RC_NULL_AREA, which is 0. With 62 zones the highest
    // number is 62, which still fits into the six bits of a span's area.
    if (areas[i] != RC_NULL_AREA)
      areas[i] = static_cast<unsigned char>(geometry.triangleZones[i] + 1);
  }

  float low[3], high[3];
  int width = 0, depth = 0;
  rcCalcBounds(coordinates.data(), 3 * count, low, high);
  // Puts a floor at the lowest height into the middle of a cell, at 0.5, and not on a border where
  // rounding could tip it either way.
  low[1] -= 0.5f * kCellHeight;
  high[1] += kCellHeight;
  rcCalcGridSize(low, high, WalkableMesh::kCellSize, &width, &depth);
  // The last argument is a merge limit: where the tops of merged spans differ by at most a step,
  // the larger area number wins, so walkable beats unwalkable.
  return rcCreateHeightfield(&context, field, width, depth, low, high, WalkableMesh::kCellSize, kCellHeight) &&
         rcRasterizeTriangles(&context, coordinates.data(), areas.data(), count, field, kStepCells);
}

bool BuildPolygons(rcContext& context, rcHeightfield& field, rcPolyMesh& polygons)
{
  // The filters change the areas in the field, so they must run before the compact copy is made.
  // Low obstacles on walkable ground become walkable, then ledges and places without headroom are
  // taken out.
  rcFilterLowHangingWalkableObstacles(&context, kStepCells, field);
  rcFilterLedgeSpans(&context, kHeadroomCells, kStepCells, field);
  rcFilterWalkableLowHeightSpans(&context, kHeadroomCells, field);
  const RecastPtr<rcCompactHeightfield> compact(rcAllocCompactHeightfield(), rcFreeCompactHeightfield);
  const RecastPtr<rcContourSet> contours(rcAllocContourSet(), rcFreeContourSet);
  // Each step needs the result of the one before, and the first failure stops the chain. Erosion
  // comes before the regions, so that the mesh keeps its distance from walls.
  return rcBuildCompactHeightfield(&context, kHeadroomCells, kStepCells, field, *compact) &&
         rcErodeWalkableArea(&context, kRadiusCells, *compact) && rcBuildDistanceField(&context, *compact) &&
         rcBuildRegions(&context, *compact, 0, kMinRegionArea, kMergeRegionArea) &&
         rcBuildContours(&context, *compact, kMaxSimplificationError, kMaxEdgeCells, *contours) &&
         rcBuildPolyMesh(&context, *contours, kCornersPerPolygon, polygons);
}

WalkableMesh FromRecastPolygons(const rcPolyMesh& polygons)
{
  WalkableMesh mesh;
  for (int i = 0; i < polygons.nverts; ++i)
  {
    const unsigned short* cell = &polygons.verts[3 * i];
    // Undoes the rotation and the cell units. With a lower bound of -500, cell 20 gives -(-500 +
    // 20 * 10) = 300 for y.
    mesh.vertices.emplace_back(polygons.bmin[0] + cell[0] * polygons.cs, -(polygons.bmin[2] + cell[2] * polygons.cs),
                               polygons.bmin[1] + cell[1] * polygons.ch);
  }
  for (int i = 0; i < polygons.npolys; ++i)
  {
    // Recast stores six numbers for a triangle: three corners, then three neighbours.
    const unsigned short* corners = &polygons.polys[2 * kCornersPerPolygon * i];
    const hkvVec3 &a = mesh.vertices[corners[0]], &b = mesh.vertices[corners[1]], &c = mesh.vertices[corners[2]];
    if ((b - a).Cross(c - a).z > 1.0f)  // skips the few faces without area that Recast leaves
      mesh.faces.push_back({{corners[0], corners[1], corners[2]}, polygons.areas[i] - 1});
  }
  return mesh;
}
}

std::optional<WalkableMesh> FindWalkableMesh(const LevelGeometry& geometry)
{
  if (geometry.zoneNames.size() > WalkableMesh::kMaxZones)
  {
    VisError_cl::Warning("FindWalkableMesh: a scene may have at most %d zones", WalkableMesh::kMaxZones);
    return std::nullopt;
  }
  // A level without triangles gives an empty mesh and no failure. Recast's bounds need at least
  // one vertex.
  if (geometry.triangles.empty())
    return WalkableMesh();
  rcContext context(false);
  const RecastPtr<rcHeightfield> field(rcAllocHeightfield(), rcFreeHeightField);
  const RecastPtr<rcPolyMesh> polygons(rcAllocPolyMesh(), rcFreePolyMesh);
  if (RasterizeLevel(context, geometry, *field) && BuildPolygons(context, *field, *polygons))
    return FromRecastPolygons(*polygons);
  VisError_cl::Warning("FindWalkableMesh: the scene is too large for one navigation mesh");
  return std::nullopt;
}
