#pragma once

#include "Tools/Navigation/LevelGeometry.h"

#include <array>

// The ground on which a character's centre may be. The triangles share their vertices.
struct WalkableMesh
{
  static constexpr float kCellSize = 10.0f;
  static constexpr float kWallDistance = 40.0f;  // a character's radius of 35, rounded up to whole cells
  static constexpr float kMaxSlope = 45.0f;      // degrees
  static constexpr int kMaxZones = 62;

  struct Face
  {
    std::array<uint32_t, 3> corners;  // counter-clockwise from above
    int zone;
  };
  std::vector<hkvVec3> vertices;
  std::vector<Face> faces;
};

// Returns Recast's result: a few long triangles that float a little above the ground. Returns nothing after a warning.
std::optional<WalkableMesh> FindWalkableMesh(const LevelGeometry& geometry);
