#pragma once

#include "Engine/Base/Math/Vector.h"

// The museum's paintings, in an atlas of four columns and two rows.
inline constexpr int kPaintingColumns = 4;
inline constexpr int kPaintingRows = 2;

enum class Painting
{
  MoonlitSea,  // 3 : 2, like all but the portraits and the flowers
  Astronomer,  // 4 : 5
  Evening,
  Collector,  // 4 : 5
  NightTown,
  Flowers,  // 4 : 5
  Storm,
  StarChart
};

float GetAspect(Painting painting);  // width / height

// Colour 0..1, gamma-encoded; x to the right, y up, 0..1. Without brush strokes.
hkvVec3 GetPaintingColor(Painting painting, float x, float y);
