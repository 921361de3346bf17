/*
 * Builds panels and blob shadows from the Sweep, Rectangle and Grid calls of Shape. Both outlines
 * run clockwise as seen from the side they face, so positive profile offsets lie outside the
 * rectangle and negative ones inside.
 */
#include "Tools/Places/Geometry/Mouldings.h"

#include <algorithm>

Path MakeFrontRectangle(float left, float right, float bottom, float top)
{
  return {{left, 0, bottom}, {left, 0, top}, {right, 0, top}, {right, 0, bottom}};
}

Path MakeFloorRectangle(hkvVec2 low, hkvVec2 high, float z)
{
  return {{low.x, low.y, z}, {low.x, high.y, z}, {high.x, high.y, z}, {high.x, low.y, z}};
}

void AddRaisedPanel(Shape& shape, Finish finish, float left, float right, float bottom, float top)
{
  // Both must equal the last point of Moulding::kPanel, (-8, 1.7), or a gap opens between moulding
  // and field. Width and height must exceed 16 cm.
  constexpr float kBorder = 8, kField = 1.7f;
  shape.Sweep(finish, Moulding::kPanel, MakeFrontRectangle(left, right, bottom, top), true, {0, -1, 0});
  shape.Rectangle(finish, {left + kBorder, -kField, bottom + kBorder}, {right - left - 2 * kBorder, 0, 0},
                  {0, 0, top - bottom - 2 * kBorder});
}

void AddRaisedPanels(Shape& shape, Finish finish, float left, float right, float bottom, float top, int count,
                     float gap)
{
  // Half a gap remains at either end: 0 to 100 with two panels and a gap of 4 gives 2 to 48 and 52
  // to 98.
  const float width = (right - left) / static_cast<float>(count);
  for (int i = 0; i < count; ++i)
    AddRaisedPanel(shape, finish, left + width * static_cast<float>(i) + gap / 2,
                   left + width * static_cast<float>(i + 1) - gap / 2, bottom, top);
}

void AddSoftShadow(Shape& shape, float halfWidth, float halfDepth, float softness)
{
  constexpr float kAboveFloor = 0.4f, kTexCoords[] = {0, 0.5f, 0.5f, 1};
  // The minimum keeps the inner lines in order when the softness exceeds the half size.
  const float innerX = std::max(halfWidth - softness, 0.1f), innerY = std::max(halfDepth - softness, 0.1f);
  const float x[] = {-halfWidth - softness, -innerX, innerX, halfWidth + softness};
  const float y[] = {halfDepth + softness, innerY, -innerY, -halfDepth - softness};
  std::vector<Shape::Point> points;
  for (int j = 0; j < 4; ++j)
    for (int i = 0; i < 4; ++i)
      points.push_back({{x[i], y[j], kAboveFloor}, {0, 0, 1}, {kTexCoords[i], kTexCoords[j]}});
  shape.Grid(Finish::SoftShadow, 4, points);
}
