#pragma once

#include "Engine/Base/Math/Vector.h"

#include <algorithm>
#include <cmath>

inline constexpr float kPi = 3.14159265f;

// Helpers for procedural textures.
constexpr float Mix(float a, float b, float share)
{
  return a + (b - a) * share;
}
constexpr hkvVec3 Mix(const hkvVec3& a, const hkvVec3& b, float share)
{
  return a + (b - a) * share;
}
constexpr float Clamp01(float value)
{
  return std::clamp(value, 0.0f, 1.0f);
}
inline float Fraction(float value)
{
  return value - std::floor(value);
}
// Returns a smooth step from 0 at the first value to 1 at the second. The values may be in either order.
constexpr float Rise(float from, float to, float value)
{
  const float share = Clamp01((value - from) / (to - from));
  return share * share * (3 - 2 * share);
}
constexpr int Wrap(int value, int count)
{
  const int rest = value % count;
  return rest < 0 ? rest + count : rest;
}

// Returns a hash of the arguments, from 0 to 1.
float Random(int a, int b = 0, int c = 0);

// Tileable noise from 0 to 1 over the unit square. The numbers of cells set its frequency.
float Bumps(float x, float y, int cellsX, int cellsY, int seed);                // x and y are in cells
float Clouds(float u, float v, int cellsU, int cellsV, int octaves, int seed);  // fractal noise
float Veins(float u, float v, int cells, int octaves, int seed);                // near 1 along thin lines

// Voronoi cells over the unit square, for irregular stones.
struct Stone
{
  float distance = 1e9f;  // distance from the stone's centre, in cells
  float edge = 1e9f;      // distance to the nearest border
  int id = 0;
  hkvVec2 toCenter;
};
Stone FindStone(float u, float v, int columns, int rows, float disorder, int seed, float shiftOfOddRows = 0.0f);
