/*
 * Axis-aligned boxes and bounding spheres, with overlap, segment and transform operations. A
 * single point is handled as a box of zero size, so the point versions run through the box
 * versions. An empty box has its minimum above its maximum; growing it by min and max needs no
 * special case, while a transform or a sphere checks IsValid first.
 */
#include "Engine/Base/Math/Bounds.h"

#include "Engine/Base/Math/Matrix.h"

#include <algorithm>

bool hkvAlignedBBox::Contains(const hkvVec3& point) const
{
  return Overlaps({point, point});
}

bool hkvAlignedBBox::Overlaps(const hkvAlignedBBox& other) const
{
  return m_vMin.x <= other.m_vMax.x && other.m_vMin.x <= m_vMax.x && m_vMin.y <= other.m_vMax.y &&
         other.m_vMin.y <= m_vMax.y && m_vMin.z <= other.m_vMax.z && other.m_vMin.z <= m_vMax.z;
}

void hkvAlignedBBox::ExpandToInclude(const hkvVec3& point)
{
  ExpandToInclude({point, point});
}

void hkvAlignedBBox::ExpandToInclude(const hkvAlignedBBox& other)
{
  for (int axis = 0; axis < 3; ++axis)
  {
    m_vMin[axis] = std::min(m_vMin[axis], other.m_vMin[axis]);
    m_vMax[axis] = std::max(m_vMax[axis], other.m_vMax[axis]);
  }
}

void hkvAlignedBBox::AddBoundary(float size)
{
  m_vMin -= {size, size, size};
  m_vMax += {size, size, size};
}

bool hkvAlignedBBox::IntersectsRay(const hkvVec3& start, const hkvVec3& end) const
{
  // The part of the segment, as fractions of its length, that lies inside the box along the axes tested so far.
  float enter = 0.0f;
  float leave = 1.0f;
  for (int axis = 0; axis < 3; ++axis)
  {
    const float length = end[axis] - start[axis];
    // A segment without movement along this axis would divide by 0. It lies between the two planes
    // along its whole length or misses the box.
    if (length == 0.0f)
    {
      if (start[axis] < m_vMin[axis] || start[axis] > m_vMax[axis])
        return false;
      continue;
    }
    const float atMin = (m_vMin[axis] - start[axis]) / length;
    const float atMax = (m_vMax[axis] - start[axis]) / length;
    // Moving backward reaches the maximum plane first, hence the min and max. With a box from 0 to
    // 2, a segment from -1 to 3 is inside from 0.25 to 0.75.
    enter = std::max(enter, std::min(atMin, atMax));
    leave = std::min(leave, std::max(atMin, atMax));
  }
  return enter <= leave;
}

hkvAlignedBBox hkvAlignedBBox::GetTransformed(const hkvMat4& transform) const
{
  if (!IsValid())
    return {};
  const hkvVec3 center = transform.TransformPoint(GetCenter());
  const hkvVec3 half = GetExtent() * 0.5f;
  hkvVec3 reach;
  for (int row = 0; row < 3; ++row)
  {
    // Absolute values add up the worst case of all corners: a 45 degree turn of half sizes (1, 1)
    // reaches about 1.41 along both axes.
    for (int column = 0; column < 3; ++column)
      reach[row] += std::abs(transform.At(row, column)) * half[column];
  }
  return {center - reach, center + reach};
}

void hkvBoundingSphere::set(const hkvVec3* points, int count)
{
  *this = hkvBoundingSphere();
  hkvAlignedBBox box;
  for (int i = 0; i < count; ++i)
    box.ExpandToInclude(points[i]);
  if (!box.IsValid())
    return;
  m_vCenter = box.GetCenter();
  for (int i = 0; i < count; ++i)
    m_fRadius = std::max(m_fRadius, m_vCenter.GetDistanceTo(points[i]));
}
