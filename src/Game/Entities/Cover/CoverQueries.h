#pragma once

#include "Engine/Physics/Raycast.h"

#include <optional>

// The cover finder's tests against whatever a character can hide behind. Rays may be cast from any thread.
std::optional<VisPhysicsHit_t> CastCoverRay(const hkvVec3& start, const hkvVec3& end);
bool IsCoverSphereFree(const hkvVec3& center, float radius);

// Along a wall, to the left of one who faces it.
inline hkvVec3 GetCoverSide(const hkvVec3& wallNormal)
{
  return {wallNormal.y, -wallNormal.x, 0.0f};
}

// The cover finder's profiling elements, counted from its first one.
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
