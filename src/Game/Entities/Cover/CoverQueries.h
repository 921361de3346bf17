#pragma once

#include "Engine/Physics/Raycast.h"

#include <optional>

struct CoverCandidate;

// Physics tests of the cover finder. They only hit objects that can hide a character. Rays may be cast from any thread.
std::optional<VisPhysicsHit_t> CastCoverRay(const hkvVec3& start, const hkvVec3& end);
// The same for the player's view. It passes through the glass of showcases, but not through windows.
std::optional<VisPhysicsHit_t> CastViewRay(const hkvVec3& start, const hkvVec3& end);
bool IsCoverSphereFree(const hkvVec3& center, float radius);
// True if the wall of the cover hides somebody who stands upright.
bool HidesStanding(const CoverCandidate& cover);
// True if ultraviolet light reaches any part of the avatar when his feet are there.
bool IsInUvLight(const hkvVec3& place);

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
