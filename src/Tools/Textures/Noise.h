#pragma once

#include "Engine/Base/Math/Vector.h"

#include <algorithm>
#include <cmath>

inline constexpr float kPi = 3.14159265f;

// Small helpers of everything that is drawn by formulas.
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
// 0 up to the first value, 1 from the second one on, smooth between; also downwards.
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

// Always the same number 0..1 for the same arguments.
float Random(int a, int b = 0, int c = 0);

// Noise 0..1 over the unit square that repeats beyond its borders. Cells: how many bumps fit into the square.
float Bumps(float x, float y, int cellsX, int cellsY, int seed);                // positions in cells
float Clouds(float u, float v, int cellsU, int cellsV, int octaves, int seed);  // finer ones over coarse ones
float Veins(float u, float v, int cells, int octaves, int seed);                // near 1 along thin lines

// The square divided into irregular stones.
struct Stone
{
  float distance = 1e9f;  // from its centre, in cells
  float edge = 1e9f;      // to the nearest neighbour's border
  int id = 0;
  hkvVec2 toCenter;
};
Stone FindStone(float u, float v, int columns, int rows, float disorder, int seed, float shiftOfOddRows = 0.0f);
