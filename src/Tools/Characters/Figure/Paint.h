#pragma once

#include "Tools/Characters/Figure/Figure.h"

// The look of a point on a figure's surface.
struct Paint
{
  hkvVec3 color;    // linear
  float gloss = 0;  // 0 to 1
};
Paint GetPaint(const Figure& figure, FigurePart part, const hkvVec3& p, Material material);

// Returns the height of the fine structure in cm above the surface. It only changes the normal map, never the mesh.
float GetRelief(const Figure& figure, FigurePart part, const hkvVec3& p, Material material);

inline hkvVec3 Tint(const hkvVec3& color, const hkvVec3& factors)
{
  return {color.x * factors.x, color.y * factors.y, color.z * factors.z};
}
