#pragma once

#include "Engine/Physics/Raycast.h"

#include <optional>

// Physics tests of the cover finder. They only hit objects that can hide a character. Rays may be cast from any thread.
std::optional<VisPhysicsHit_t> CastCoverRay(const hkvVec3& start, const hkvVec3& end);
bool IsCoverSphereFree(const hkvVec3& center, float radius);

// Returns the direction along a wall, to the left of somebody who faces it.
inline hkvVec3 GetCoverSide(const hkvVec3& wallNormal)
{
  return {wallNormal.y, -wallNormal.x, 0.0f};
}

// Offsets of the cover finder's profiling elements from its first one.
enum CoverProfilingElement
{
  kCoverProfiling_All,
  kCoverProfiling_WallRay,
  kCoverProfiling_GroundRay,
  kCoverProfiling_Overlap,
  kCoverProfiling_WallSolid,
  kCoverProfiling_Width,
  kCoverProfilingCount
};
