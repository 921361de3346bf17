/*
 * Implements inversion, matrix conversion and direction alignment for rigid transforms. Products
 * apply the right operand first.
 */
#include "Engine/Animation/Transform.h"

GrannyTransform GrannyTransform::GetInverse() const
{
  const hkvQuat inverse = orientation.GetInverse();
  // Solving p = t + R * q for q gives the inverse rotation applied to p - t, hence the rotated
  // negative position.
  return {inverse * -position, inverse};
}

GrannyMatrix4 GrannyMatrix4::operator*(const GrannyMatrix4& child) const
{
  GrannyMatrix4 product;
  // The last row keeps its initial 0, 0, 0, 1, which holds for rigid operands.
  for (int row = 0; row < 12; row += 4)
  {
    for (int column = 0; column < 4; ++column)
    {
      product.m[row + column] = m[row] * child.m[column] + m[row + 1] * child.m[4 + column] +
                                m[row + 2] * child.m[8 + column] + m[row + 3] * child.m[12 + column];
    }
  }
  return product;
}

GrannyMatrix4 GrannyBuildCompositeTransform4x4(const GrannyTransform& transform)
{
  const auto [x, y, z, w] = transform.orientation;
  const hkvVec3& position = transform.position;
  // clang-format off
  return {{1 - 2 * (y * y + z * z), 2 * (x * y - z * w),     2 * (x * z + y * w),     position.x,
           2 * (x * y + z * w),     1 - 2 * (x * x + z * z), 2 * (y * z - x * w),     position.y,
           2 * (x * z - y * w),     2 * (y * z + x * w),     1 - 2 * (x * x + y * y), position.z,
           0,                       0,                       0,                       1}};
  // clang-format on
}

hkvQuat GrannyShortestArc(const hkvVec3& from, const hkvVec3& to)
{
  if (from.IsZero() || to.IsZero())
    return {};
  const hkvVec3 a = from.GetNormalized();
  const hkvVec3 b = to.GetNormalized();
  const float cosine = a.Dot(b);
  // For opposite vectors the cross product vanishes, so this makes a half turn about a
  // perpendicular axis. The helper is x when a lies close to z.
  if (cosine < -0.999999f)
    return hkvQuat::FromAxisAndAngle(a.Cross(std::abs(a.z) < 0.9f ? hkvVec3(0, 0, 1) : hkvVec3(1, 0, 0)), 180.0f);
  const hkvVec3 axis = a.Cross(b);
  // Normalising (sin, 1 + cos) yields the half angle: at 90 degrees both parts are 1 and become
  // 0.707.
  hkvQuat arc(axis.x, axis.y, axis.z, 1.0f + cosine);
  arc.Normalize();
  return arc;
}

hkvQuat GrannyAlignFrames(const hkvVec3& fromDirection, const hkvVec3& fromSide, const hkvVec3& toDirection,
                          const hkvVec3& toSide)
{
  const hkvQuat swing = GrannyShortestArc(fromDirection, toDirection);
  const hkvVec3 axis = toDirection.GetNormalized();
  const hkvVec3 side = axis.Cross((swing * fromSide).GetNormalized());
  const hkvVec3 wantedSide = axis.Cross(toSide.GetNormalized());
  // A side vector parallel to the direction defines no twist.
  if (side.IsZero(1e-4f) || wantedSide.IsZero(1e-4f))
    return swing;
  // Both arguments carry the same length factor, so atan2 needs no unit vectors. The twist follows
  // the swing and leaves the direction unchanged.
  const float twist = std::atan2(side.Cross(wantedSide).Dot(axis), side.Dot(wantedSide));
  return hkvQuat::FromAxisAndAngle(axis, twist * kDegreesPerRadian) * swing;
}
