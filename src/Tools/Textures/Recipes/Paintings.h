#pragma once

#include "Engine/Base/Math/Vector.h"

// The museum's paintings. The texture has four columns and two rows of them.
inline constexpr int kPaintingColumns = 4;
inline constexpr int kPaintingRows = 2;

enum class Painting
{
  MoonlitSea,  // 3 : 2, like all others without a comment
  Astronomer,  // 4 : 5
  Evening,
  Collector,  // 4 : 5
  NightTown,
  Flowers,  // 4 : 5
  Storm,
  StarChart
};

float GetAspect(Painting painting);  // returns width / height

// Returns the colour without brush strokes, from 0 to 1 and gamma-encoded. x runs to the right and y up, both from 0 to
// 1.
hkvVec3 GetPaintingColor(Painting painting, float x, float y);
