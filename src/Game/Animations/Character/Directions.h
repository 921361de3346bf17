#pragma once

#include "Game/App/MathHelpers.h"

// Directions in the ground plane. Angles are in degrees.

inline float GetYaw(const hkvVec3& direction)  // measured from the x axis, positive to the left
{
  return std::atan2(direction.y, direction.x) * kDegreesPerRadian;
}

inline float GetPitch(const hkvVec3& direction)  // positive looks down
{
  return std::atan2(-direction.z, Flatten(direction).GetLength()) * kDegreesPerRadian;
}

inline float WrapAngle180(float degrees)
{
  return WrapAngle360(degrees + 180.0f) - 180.0f;
}

// Returns the shorter turn from one direction to another, positive to the left. Returns 0 if one of them has no
// horizontal part.
inline float GetYawBetween(const hkvVec3& from, const hkvVec3& to)
{
  if (Flatten(from).IsZero() || Flatten(to).IsZero())
    return 0.0f;
  return std::atan2(from.x * to.y - from.y * to.x, from.x * to.x + from.y * to.y) * kDegreesPerRadian;
}

inline hkvVec3 Interpolate(const hkvVec3& from, const hkvVec3& to, float fraction)
{
  return from + (to - from) * fraction;
}
