/*
 * Builds the six culling planes of a view, from a position, rotation and angles or from a
 * view-projection matrix, and tests boxes and points against them. Both ways store the planes in
 * PlaneIndex order with outward normals, so a positive distance to a single plane proves that
 * something is outside.
 */
#include "Engine/Render/Visibility/Visibility.h"

void VisFrustum_cl::Set(const hkvVec3& position, const hkvMat3& rotation, float fovX, float fovY, float nearPlane,
                        float farPlane)
{
  const hkvVec3& forward = rotation.GetColumn(0);
  const hkvVec3& left = rotation.GetColumn(1);
  const hkvVec3& up = rotation.GetColumn(2);
  const auto makePlane = [](const hkvVec3& normal, const hkvVec3& point) { return Plane{normal, -normal.Dot(point)}; };
  // Makes a plane through the eye, half the angle away from the viewing direction.
  const auto makeSide = [&](const hkvVec3& side, float angle) {
    const float half = angle * 0.5f / kDegreesPerRadian;
    // With an angle of 90 degrees, half is 45 and the normal is 0.71 * (side - forward). A point
    // 10 ahead and 10 to that side then has distance 0 and lies on the plane.
    return makePlane(side * std::cos(half) - forward * std::sin(half), position);
  };
  m_Planes = {makePlane(-forward, position + forward * nearPlane),
              makePlane(forward, position + forward * farPlane),
              makeSide(left, fovX),
              makeSide(-left, fovX),
              makeSide(up, fovY),
              makeSide(-up, fovY)};
}

void VisFrustum_cl::Set(const hkvMat4& worldToClip)
{
  const auto getRow = [&](int row) {
    return hkvVec4(worldToClip.At(row, 0), worldToClip.At(row, 1), worldToClip.At(row, 2), worldToClip.At(row, 3));
  };
  // Makes a plane from a condition such as x <= w, which holds for points inside the frustum.
  const auto makePlane = [](const hkvVec4& outwards) {
    const float length = outwards.GetXyz().GetLength();
    // A condition without a direction gives a plane with the same distance everywhere instead of a
    // division by zero.
    return length > 0.0f ? Plane{outwards.GetXyz() / length, outwards.w / length} : Plane{{}, outwards.w};
  };
  const hkvVec4 x = getRow(0);
  const hkvVec4 y = getRow(1);
  const hkvVec4 z = getRow(2);
  const hkvVec4 w = getRow(3);
  m_Planes = {makePlane(z * -1.0f), makePlane(z - w), makePlane((x + w) * -1.0f),
              makePlane(x - w),     makePlane(y - w), makePlane((y + w) * -1.0f)};
}

bool VisFrustum_cl::Overlaps(const hkvAlignedBBox& box) const
{
  for (const Plane& plane : m_Planes)
  {
    // This corner lies farthest against the normal, so if it is outside, the whole box is. For
    // normal (1, 0, 0), distance -5 and a box from x = 6 to 8, its distance is 1.
    const hkvVec3 innermost(plane.normal.x > 0.0f ? box.m_vMin.x : box.m_vMax.x,
                            plane.normal.y > 0.0f ? box.m_vMin.y : box.m_vMax.y,
                            plane.normal.z > 0.0f ? box.m_vMin.z : box.m_vMax.z);
    if (plane.GetDistanceTo(innermost) > 0.0f)
      return false;
  }
  return true;
}

bool VisFrustum_cl::Contains(const hkvVec3& point) const
{
  return Overlaps({point, point});
}
