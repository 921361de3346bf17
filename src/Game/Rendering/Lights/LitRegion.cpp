/*
 * Computes a light's shader constants and the part of the picture that it can reach.
 * FindPointRegion and FindSpotRegion take position, direction and radius from the constants of
 * GetLightValues and move them into camera space as a Sector. Each edge of the resulting rectangle
 * comes from a search over planes through the eye, the depth range from the volume's extent along
 * the view axis.
 */
#include "Game/Rendering/Lights/LitRegion.h"

#include "Engine/Scene/Light.h"

#include <algorithm>
#include <cmath>
#include <limits>

LightValues GetLightValues(const VisLightSource_cl& light, float fade)
{
  // Keeps 1 - k above zero; an angle of 0 would give k = 1 and a division by zero. A cone of 60
  // degrees gives k = 0.866 and 1 / (1 - k) = 7.46.
  constexpr float kNarrowestCone = 1.0f;  // degrees
  const VColorRef color = light.GetColor();
  const float k = std::cos(std::max(light.GetProjectionAngle(), kNarrowestCone) * 0.5f / kDegreesPerRadian);
  return {.color = {hkvVec3(color.r, color.g, color.b) * (light.GetMultiplier() * fade / 255.0f), 1.0f},
          .position = {light.GetPosition(), 1.0f},
          .radiusAndAngle = {light.GetRadius(), 1.0f / light.GetRadius(), k, 1.0f / (1.0f - k)},
          .direction = {light.GetDirection().GetNormalized(), 0.0f}};
}

void LitRegion::Include(const LitRegion& other)
{
  *this = {std::min(left, other.left),     std::min(top, other.top),         std::max(right, other.right),
           std::max(bottom, other.bottom), std::min(nearest, other.nearest), std::max(farthest, other.farthest)};
}

LitRegion LitRegion::GetIntersection(const LitRegion& other) const
{
  return {std::max(left, other.left),     std::max(top, other.top),         std::min(right, other.right),
          std::min(bottom, other.bottom), std::max(nearest, other.nearest), std::min(farthest, other.farthest)};
}

namespace
{
// The volume that a light reaches, in camera space. It is the intersection of a sphere and a cone.
struct Sector
{
  hkvVec3 tip;
  hkvVec3 axis;
  float radius;
  float cosine;  // cosine of half the cone's angle; -1 stands for the whole sphere

  // Returns the largest dot product of a point in the volume and the direction.
  float GetExtent(const hkvVec3& direction) const
  {
    const float length = direction.GetLength();
    const float along = direction.Dot(axis);
    // Within the cone, the farthest point lies on the round cap. A cosine of -1 makes this true
    // for each direction, which gives a sphere.
    if (along >= cosine * length)
      return direction.Dot(tip) + radius * length;
    // Otherwise it lies on the cap's rim, or at the tip if the rim is behind the tip; hence the
    // maximum with 0.
    const float across = std::sqrt(std::max(length * length - along * along, 0.0f) * (1.0f - cosine * cosine));
    return direction.Dot(tip) + radius * std::max(along * cosine + across, 0.0f);
  }
};

// Returns the number of pixel rows or columns at one border of the picture that the light doesn't reach.
int CountDarkLines(const Sector& sector, const hkvVec3& toBorder, hkvVec2 corner, hkvVec2 oppositeCorner, int lineCount)
{
  const float border = corner.Dot({toBorder.x, toBorder.y});
  const float step = (oppositeCorner.Dot({toBorder.x, toBorder.y}) - border) / static_cast<float>(lineCount);
  int dark = 0;
  // Binary search. Rounding count up guarantees progress: with dark = 3 and most = 4, rounding
  // down would test 3 forever.
  for (int most = lineCount; dark < most;)
  {
    const int count = (dark + most + 1) / 2;
    const float slope = border + step * static_cast<float>(count);
    // The plane through the eye and this line has the whole volume on its inner side. If the eye
    // is inside the volume, the extent is positive and no line counts as dark.
    if (sector.GetExtent(toBorder - hkvVec3(0.0f, 0.0f, slope)) <= 0.0f)
      dark = count;
    else
      most = count - 1;
  }
  return dark;
}

LitRegion FindRegion(const LitView& view, const LightValues& light, float cosine)
{
  const Sector sector = {view.worldToCamera.TransformPoint(light.position.GetXyz()),
                         view.worldToCamera.TransformDirection(light.direction.GetXyz()), light.radiusAndAngle.x,
                         cosine};
  // A light entirely behind the camera gets a farthest of at most 0 while nearest is clamped to 0,
  // so its region is empty.
  return {.left = CountDarkLines(sector, {-1, 0, 0}, view.upperLeft, view.lowerRight, view.width),
          .top = CountDarkLines(sector, {0, -1, 0}, view.upperLeft, view.lowerRight, view.height),
          .right = view.width - CountDarkLines(sector, {1, 0, 0}, view.lowerRight, view.upperLeft, view.width),
          .bottom = view.height - CountDarkLines(sector, {0, 1, 0}, view.lowerRight, view.upperLeft, view.height),
          .nearest = std::max(-sector.GetExtent({0, 0, -1}), 0.0f),
          .farthest = sector.GetExtent({0, 0, 1})};
}
}

LitRegion LitView::GetWholeRegion() const
{
  return {0, 0, width, height, 0.0f, std::numeric_limits<float>::max()};
}

LitRegion LitView::FindPointRegion(const LightValues& light) const
{
  return FindRegion(*this, light, -1.0f);
}

LitRegion LitView::FindSpotRegion(const LightValues& light) const
{
  return FindRegion(*this, light, light.radiusAndAngle.z);
}
