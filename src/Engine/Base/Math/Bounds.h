#pragma once

#include "Engine/Base/Math/Vector.h"

struct hkvMat4;

// An axis-aligned box. Starts empty; an empty box contains nothing and grows from its first point.
struct hkvAlignedBBox
{
  hkvVec3 m_vMin{3.4028235e38f, 3.4028235e38f, 3.4028235e38f};
  hkvVec3 m_vMax{-3.4028235e38f, -3.4028235e38f, -3.4028235e38f};

  constexpr hkvAlignedBBox() = default;
  constexpr hkvAlignedBBox(const hkvVec3& minimum, const hkvVec3& maximum) : m_vMin(minimum), m_vMax(maximum) {}

  bool IsValid() const { return m_vMin.x <= m_vMax.x && m_vMin.y <= m_vMax.y && m_vMin.z <= m_vMax.z; }
  hkvVec3 GetCenter() const { return (m_vMin + m_vMax) * 0.5f; }
  hkvVec3 GetExtent() const { return m_vMax - m_vMin; }  // full size along each axis
  bool Contains(const hkvVec3& point) const;             // borders included
  bool Overlaps(const hkvAlignedBBox& other) const;      // touching counts
  void ExpandToInclude(const hkvVec3& point);
  void ExpandToInclude(const hkvAlignedBBox& other);
  void AddBoundary(float size);                                        // grows by the size on every side
  bool IntersectsRay(const hkvVec3& start, const hkvVec3& end) const;  // tests the line segment, not an infinite ray
  hkvAlignedBBox GetTransformed(const hkvMat4& transform) const;       // encloses all eight transformed corners
};

struct hkvBoundingSphere
{
  hkvVec3 m_vCenter;
  float m_fRadius = -1.0f;  // below 0 while empty

  void set(const hkvVec3* points, int count);  // a sphere that holds all points
};
