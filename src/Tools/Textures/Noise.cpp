/*
 * Derives tileable noise and Voronoi cells from one integer hash, without tables or stored state,
 * so equal arguments give equal results on any thread. Bumps blends the hashes of four lattice
 * points, Clouds and Veins add up layers of Bumps, and FindStone hashes one displaced centre per
 * cell. Tiling depends on wrapping the lattice indices before hashing them, so cell counts must be
 * positive.
 */
#include "Tools/Textures/Noise.h"

#include <cstdint>

float Random(int a, int b, int c)
{
  uint32_t hash = static_cast<uint32_t>(a) * 0x9E3779B1u ^ (static_cast<uint32_t>(b) * 0x85EBCA77u + 0x27d4eb2fu) ^
                  (static_cast<uint32_t>(c) * 0xC2B2AE3Du + 0x165667b1u);
  for (const auto& [shift, factor] : {std::pair(15, 0x2c1b3c6du), std::pair(12, 0x297a2d39u)})
  {
    hash ^= hash >> shift;
    hash *= factor;
  }
  hash ^= hash >> 15;
  // A float holds 24 bits exactly, so the result stays below 1. Callers rely on this when they
  // scale it to an array index.
  return static_cast<float>(hash >> 8) / 16777216.0f;
}

namespace
{
float Ease(float share)
{
  // The slope and the curvature are 0 at both ends, so no creases show along the lattice lines.
  return share * share * share * (share * (share * 6 - 15) + 10);
}
}

float Bumps(float x, float y, int cellsX, int cellsY, int seed)
{
  // Each layer has another offset. Otherwise all layers would be flat along the border, which would be visible.
  x += static_cast<float>(cellsX) * Random(seed, 77);
  y += static_cast<float>(cellsY) * Random(seed, 78);
  const float left = std::floor(x), top = std::floor(y);
  // The last cell blends back to the first: with 4 cells, x0 = 3 gives x1 = 0.
  const int x0 = Wrap(static_cast<int>(left), cellsX), x1 = Wrap(x0 + 1, cellsX);
  const int y0 = Wrap(static_cast<int>(top), cellsY), y1 = Wrap(y0 + 1, cellsY);
  const float shareX = Ease(x - left), shareY = Ease(y - top);
  return Mix(Mix(Random(x0, y0, seed), Random(x1, y0, seed), shareX),
             Mix(Random(x0, y1, seed), Random(x1, y1, seed), shareX), shareY);
}

float Clouds(float u, float v, int cellsU, int cellsV, int octaves, int seed)
{
  float sum = 0, total = 0, weight = 0.5f;
  // Doubling keeps the cell counts whole, so each layer still tiles. At least one octave is
  // needed, as the sum is divided by the total weight.
  for (; octaves > 0; --octaves, cellsU *= 2, cellsV *= 2, weight /= 2, seed += 17)
  {
    sum += weight * Bumps(u * static_cast<float>(cellsU), v * static_cast<float>(cellsV), cellsU, cellsV, seed);
    total += weight;
  }
  return sum / total;
}

float Veins(float u, float v, int cells, int octaves, int seed)
{
  float sum = 0, total = 0, weight = 0.5f;
  for (; octaves > 0; --octaves, cells *= 2, weight /= 2, seed += 17)
  {
    const float size = static_cast<float>(cells);
    // Folds each layer at 0.5 before adding it, which gives sharp ridges instead of soft hills.
    sum += weight * (1 - std::fabs(2 * Bumps(u * size, v * size, cells, cells, seed) - 1));
    total += weight;
  }
  return sum / total;
}

Stone FindStone(float u, float v, int columns, int rows, float disorder, int seed, float shiftOfOddRows)
{
  // Shifted rows move centres further from their cells, so the search must look further.
  const int reach = shiftOfOddRows > 0 ? 2 : 1;
  const float x = u * static_cast<float>(columns), y = v * static_cast<float>(rows);
  const int column = static_cast<int>(std::floor(x)), row = static_cast<int>(std::floor(y));
  const auto getOffset = [&](int i, int j) {
    const int a = Wrap(i, columns), b = Wrap(j, rows);
    // The position uses the unwrapped index and the hash the wrapped one, so a stone across the
    // border keeps its shape. Rows alternate across the border only if their number is even.
    return hkvVec2(
        static_cast<float>(i) + 0.5f + disorder * (Random(a, b, seed) - 0.5f) + (b & 1 ? shiftOfOddRows : 0) - x,
        static_cast<float>(j) + 0.5f + disorder * (Random(a, b, seed + 1) - 0.5f) - y);
  };

  Stone stone;
  int nearestColumn = 0, nearestRow = 0;
  for (int j = row - reach; j <= row + reach; ++j)
    for (int i = column - reach; i <= column + reach; ++i)
      if (const hkvVec2 offset = getOffset(i, j); offset.Dot(offset) < stone.distance)
      {
        // Squared until the search ends, which saves a root per candidate.
        stone.distance = offset.Dot(offset);
        stone.toCenter = offset;
        nearestColumn = i;
        nearestRow = j;
      }
  stone.distance = std::sqrt(stone.distance);
  stone.id = Wrap(nearestColumn, columns) * 131 + Wrap(nearestRow, rows);

  for (int j = nearestRow - reach; j <= nearestRow + reach; ++j)
    for (int i = nearestColumn - reach; i <= nearestColumn + reach; ++i)
    {
      // The stone itself would give a zero length to divide by.
      if (i == nearestColumn && j == nearestRow)
        continue;
      const hkvVec2 offset = getOffset(i, j), between = offset - stone.toCenter;
      // Projects the midpoint of both centres onto the line between them. With centres at 0.2 and
      // -0.8, the border is 0.3 away.
      stone.edge = std::min(stone.edge, (offset + stone.toCenter).Dot(between) * 0.5f / between.GetLength());
    }
  return stone;
}
