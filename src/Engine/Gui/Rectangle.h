#pragma once

#include "Engine/Base/Math/Vector.h"

// An axis-aligned rectangle: GUI units, pixels or texture coordinates. The minimum is the top left corner.
struct VRectanglef
{
  hkvVec2 min;
  hkvVec2 max;

  static constexpr VRectanglef FromSize(hkvVec2 position, hkvVec2 size) { return {position, position + size}; }

  constexpr hkvVec2 GetSize() const { return max - min; }
  constexpr hkvVec2 GetCenter() const { return (min + max) * 0.5f; }
  constexpr bool operator==(const VRectanglef&) const = default;

  // Edges count as inside. A rectangle whose size is zero in both directions contains nothing.
  constexpr bool Contains(hkvVec2 point) const
  {
    return min != max && point.x >= min.x && point.x <= max.x && point.y >= min.y && point.y <= max.y;
  }

  // The point at the given fractions of the width and height.
  constexpr hkvVec2 GetPoint(hkvVec2 fractions) const
  {
    return {min.x + (max.x - min.x) * fractions.x, min.y + (max.y - min.y) * fractions.y};
  }
  constexpr VRectanglef GetPart(const VRectanglef& fractions) const
  {
    return {GetPoint(fractions.min), GetPoint(fractions.max)};
  }
};

inline constexpr VRectanglef kUnitRectangle{{0.0f, 0.0f}, {1.0f, 1.0f}};

// A 2D affine transform: the upper two rows of a 3 x 3 matrix. The default is the identity.
struct VTransform2D
{
  hkvVec2 xAxis{1.0f, 0.0f};
  hkvVec2 yAxis{0.0f, 1.0f};
  hkvVec2 translation;

  static VTransform2D RotationAbout(hkvVec2 center, float radians);  // positive angles turn clockwise on the screen

  constexpr hkvVec2 Apply(hkvVec2 point) const { return xAxis * point.x + yAxis * point.y + translation; }
  constexpr bool operator==(const VTransform2D&) const = default;
};

inline VTransform2D VTransform2D::RotationAbout(hkvVec2 center, float radians)
{
  const float cosine = std::cos(radians);
  const float sine = std::sin(radians);
  VTransform2D rotation{{cosine, sine}, {-sine, cosine}, {}};
  rotation.translation = center - rotation.Apply(center);
  return rotation;
}

// A scale followed by a translation.
struct VGuiTransform
{
  hkvVec2 scale{1.0f, 1.0f};
  hkvVec2 offset;

  constexpr hkvVec2 Apply(hkvVec2 point) const { return {point.x * scale.x + offset.x, point.y * scale.y + offset.y}; }
  constexpr VRectanglef Apply(const VRectanglef& box) const { return {Apply(box.min), Apply(box.max)}; }
};
