#pragma once

#include "Engine/Base/Math/Matrix.h"

// A rigid transform: the rotation first, then the translation. Bones are never scaled.
struct GrannyTransform
{
  hkvVec3 position;
  hkvQuat orientation;

  GrannyTransform operator*(const GrannyTransform& child) const
  {
    return {TransformPoint(child.position), orientation * child.orientation};
  }
  hkvVec3 TransformPoint(const hkvVec3& point) const { return position + orientation * point; }
  GrannyTransform GetInverse() const;
};

// A rigid 4x4 matrix stored row by row, translation in floats 3, 7 and 11: the transpose of an hkvMat4's storage.
struct GrannyMatrix4
{
  float m[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

  hkvVec3 GetTranslation() const { return {m[3], m[7], m[11]}; }
  hkvVec3 GetAxis(int axis) const { return {m[axis], m[4 + axis], m[8 + axis]}; }  // the direction of a local axis
  hkvMat3 GetRotation() const { return {GetAxis(0), GetAxis(1), GetAxis(2)}; }

  hkvVec3 TransformDirection(const hkvVec3& direction) const
  {
    return GetAxis(0) * direction.x + GetAxis(1) * direction.y + GetAxis(2) * direction.z;
  }
  hkvVec3 TransformPoint(const hkvVec3& point) const { return TransformDirection(point) + GetTranslation(); }
  GrannyMatrix4 operator*(const GrannyMatrix4& child) const;
};

GrannyMatrix4 GrannyBuildCompositeTransform4x4(const GrannyTransform& transform);

// Normalised linear interpolation along the shorter arc. Cheaper than a slerp, and close to it for poses that blend.
inline hkvQuat GrannyBlendRotations(const hkvQuat& from, const hkvQuat& to, float weight)
{
  const float a = 1.0f - weight;
  const float b = from.Dot(to) < 0.0f ? -weight : weight;
  const hkvQuat sum(a * from.x + b * to.x, a * from.y + b * to.y, a * from.z + b * to.z, a * from.w + b * to.w);
  const float scale = 1.0f / std::sqrt(sum.Dot(sum));
  return {sum.x * scale, sum.y * scale, sum.z * scale, sum.w * scale};
}

inline GrannyTransform GrannyBlendTransforms(const GrannyTransform& from, const GrannyTransform& to, float weight)
{
  return {from.position + (to.position - from.position) * weight,
          GrannyBlendRotations(from.orientation, to.orientation, weight)};
}

// The smallest rotation that turns one direction into another. The identity when either vector is zero.
hkvQuat GrannyShortestArc(const hkvVec3& from, const hkvVec3& to);

// The rotation that turns a direction into another and, about that direction, one side vector towards the other.
hkvQuat GrannyAlignFrames(const hkvVec3& fromDirection, const hkvVec3& fromSide, const hkvVec3& toDirection,
                          const hkvVec3& toSide);
