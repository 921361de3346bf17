/*
 * Converts vectors, rotations and poses between the engine and Bullet. Positions go through
 * ToBullet and FromBullet, which scale, while directions keep their length: a normal stays one
 * unit long, but a distance of 250 units becomes 2.5 metres.
 */
#pragma once

// The headers of this folder are private to Engine/Physics.

#include "Engine/Base/Math/Matrix.h"

#include <LinearMath/btTransform.h>

// Bullet's tolerances are made for metres, so every length, velocity and force is scaled at this border.
inline constexpr float kMetresPerUnit = 0.01f;
inline constexpr float kUnitsPerMetre = 100.0f;

inline btVector3 ToBulletDirection(const hkvVec3& vector)
{
  return {vector.x, vector.y, vector.z};
}

inline hkvVec3 FromBulletDirection(const btVector3& vector)
{
  return {vector.x(), vector.y(), vector.z()};
}

inline btVector3 ToBullet(const hkvVec3& vector)
{
  return ToBulletDirection(vector * kMetresPerUnit);
}

inline hkvVec3 FromBullet(const btVector3& vector)
{
  return FromBulletDirection(vector) * kUnitsPerMetre;
}

// Bullet's constructor takes the elements row by row, so the first row gathers the x of all three
// columns.
inline btMatrix3x3 ToBullet(const hkvMat3& rotation)
{
  const auto& [x, y, z] = rotation.columns;
  return {x.x, y.x, z.x, x.y, y.y, z.y, x.z, y.z, z.z};
}

inline btTransform ToBullet(const hkvMat4& pose)
{
  return btTransform(ToBullet(pose.GetRotation()), ToBullet(pose.GetTranslation()));
}

inline hkvMat4 FromBullet(const btTransform& pose)
{
  const auto getAxis = [&](int index) { return FromBulletDirection(pose.getBasis().getColumn(index)); };
  return {hkvMat3(getAxis(0), getAxis(1), getAxis(2)), FromBullet(pose.getOrigin())};
}

// One NaN or infinity anywhere makes the sum non-finite, since infinities of opposite sign add up
// to NaN.
inline bool IsFinitePose(const hkvMat4& pose)
{
  float sum = 0.0f;
  for (const float value : pose.m)
    sum += value;
  return std::isfinite(sum);
}
