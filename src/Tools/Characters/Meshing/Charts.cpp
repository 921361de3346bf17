#include "Tools/Characters/Meshing/Charts.h"

#include <algorithm>
#include <map>

namespace
{
constexpr size_t kNoTriangle = ~size_t{0};
constexpr int kFacingCount = 6;  // +x, -x, +y, -y, +z, -z of a wish's axes
using Neighbours = std::vector<std::array<size_t, 3>>;

struct Chart
{
  std::vector<size_t> triangles;
  hkvVec3 u, v;  // unit vectors in its plane
  float density = 1;
  hkvVec2 low, size;      // of its projection, cm
  int left = 0, top = 0;  // in the texture
};

Neighbours FindNeighbours(const Surface& surface, std::span<const ChartWish> wishes)
{
  const auto getEdge = [&](size_t corner) {
    return std::pair(surface.indices[corner], surface.indices[corner / 3 * 3 + (corner + 1) % 3]);
  };
  std::map<std::pair<uint32_t, uint32_t>, size_t> triangleOfEdge;
  for (size_t corner = 0; corner < surface.indices.size(); ++corner)
    triangleOfEdge[getEdge(corner)] = corner / 3;

  Neighbours neighbours(surface.GetTriangleCount());
  for (size_t corner = 0; corner < surface.indices.size(); ++corner)
  {
    const auto [start, end] = getEdge(corner);
    const auto other = triangleOfEdge.find({end, start});
    const bool isNeighbour = other != triangleOfEdge.end() && wishes[other->second].group == wishes[corner / 3].group;
    neighbours[corner / 3][corner % 3] = isNeighbour ? other->second : kNoTriangle;
  }
  return neighbours;
}

hkvVec3 GetFacingDirection(const ChartWish& wish, int facing)
{
  return wish.axes[static_cast<size_t>(facing / 2)] * (facing % 2 ? -1.0f : 1.0f);
}

// Each triangle takes the direction that it faces best. Then ragged borders are smoothed, as far as the stretch allows.
std::vector<int> ChooseFacings(const Surface& surface, std::span<const ChartWish> wishes, const Neighbours& neighbours)
{
  constexpr int kSmoothingRounds = 8;
  constexpr float kLeastCosine = 0.3f;
  std::vector<int> facings(surface.GetTriangleCount(), 0);
  const auto getCosine = [&](size_t triangle, int facing) {
    return surface.GetAreaNormal(triangle).GetNormalized().Dot(GetFacingDirection(wishes[triangle], facing));
  };
  for (size_t triangle = 0; triangle < facings.size(); ++triangle)
  {
    const auto getScore = [&](int facing) {
      return getCosine(triangle, facing) * wishes[triangle].preference[facing / 2];
    };
    for (int facing = 1; facing < kFacingCount; ++facing)
      if (getScore(facing) > getScore(facings[triangle]))
        facings[triangle] = facing;
  }

  for (int round = 0; round < kSmoothingRounds; ++round)
    for (size_t triangle = 0; triangle < facings.size(); ++triangle)
    {
      std::array<int, kFacingCount> votes{};
      for (const size_t other : neighbours[triangle])
        if (other != kNoTriangle)
          ++votes[static_cast<size_t>(facings[other])];
      for (int facing = 0; facing < kFacingCount; ++facing)
        if (votes[static_cast<size_t>(facing)] > votes[static_cast<size_t>(facings[triangle])] &&
            getCosine(triangle, facing) > kLeastCosine)
          facings[triangle] = facing;
    }
  return facings;
}

void MeasureChart(const Surface& surface, Chart& chart)
{
  hkvAlignedBBox box;
  for (const size_t triangle : chart.triangles)
    for (size_t corner = 0; corner < 3; ++corner)
      box.ExpandToInclude(
          {surface.GetCorner(triangle, corner).Dot(chart.u), surface.GetCorner(triangle, corner).Dot(chart.v), 0});
  chart.low = {box.m_vMin.x, box.m_vMin.y};
  chart.size = hkvVec2(box.m_vMax.x, box.m_vMax.y) - chart.low;
}

// Turns the chart in its plane until its bounding rectangle is smallest, and wider than high.
void OrientChart(const Surface& surface, Chart& chart, const hkvVec3& normal, const hkvVec3& inPlane)
{
  float leastArea = 1e30f;
  Chart turned = chart;
  for (int degrees = 0; degrees < 180; degrees += 10)
  {
    const float angle = static_cast<float>(degrees) / kDegreesPerRadian;
    turned.u = inPlane * std::cos(angle) + normal.Cross(inPlane) * std::sin(angle);
    turned.v = normal.Cross(turned.u);
    MeasureChart(surface, turned);
    const float area = turned.size.x * turned.size.y * (turned.size.x < turned.size.y ? 1.05f : 1.0f);
    if (area < leastArea)
    {
      leastArea = area;
      chart = turned;
    }
  }
}

// A chart is a connected region of triangles with the same facing.
std::vector<Chart> FindCharts(const Surface& surface, std::span<const ChartWish> wishes)
{
  const Neighbours neighbours = FindNeighbours(surface, wishes);
  const std::vector<int> facings = ChooseFacings(surface, wishes, neighbours);
  std::vector<bool> isTaken(facings.size(), false);
  std::vector<Chart> charts;
  for (size_t seed = 0; seed < facings.size(); ++seed)
  {
    if (isTaken[seed])
      continue;
    Chart& chart = charts.emplace_back();
    chart.triangles = {seed};
    chart.density = wishes[seed].density;
    isTaken[seed] = true;
    for (size_t next = 0; next < chart.triangles.size(); ++next)
      for (const size_t other : neighbours[chart.triangles[next]])
        if (other != kNoTriangle && !isTaken[other] && facings[other] == facings[seed])
        {
          isTaken[other] = true;
          chart.triangles.push_back(other);
        }
    OrientChart(surface, chart, GetFacingDirection(wishes[seed], facings[seed]),
                GetFacingDirection(wishes[seed], (facings[seed] + 2) % kFacingCount));
  }
  return charts;
}

// Drops each chart onto the lowest place of the skyline. Returns false when they don't fit.
bool PackCharts(std::vector<Chart>& charts, float texelsPerCm, int gap, int textureSize)
{
  const int columnWidth = std::max(1, textureSize / 256);
  std::vector<int> skyline(static_cast<size_t>(textureSize / columnWidth), 0);
  for (Chart& chart : charts)
  {
    const hkvVec2 size = chart.size * (chart.density * texelsPerCm);
    const int columns = (static_cast<int>(size.x) + gap + columnWidth) / columnWidth,
              height = static_cast<int>(size.y) + gap + 1;
    int bestColumn = 0;
    chart.top = textureSize;
    for (int column = 0; column + columns <= std::ssize(skyline); ++column)
    {
      const auto first = skyline.begin() + column;
      const int top = *first < chart.top ? *std::max_element(first, first + columns) : textureSize;
      if (top < chart.top)
        std::tie(chart.top, bestColumn) = std::pair(top, column);
    }
    if (chart.top + height > textureSize)
      return false;
    chart.left = bestColumn * columnWidth;
    std::fill_n(skyline.begin() + bestColumn, columns, chart.top + height);
  }
  return true;
}
}

Atlas MakeAtlas(const Surface& surface, std::span<const ChartWish> wishes, int textureSize)
{
  std::vector<Chart> charts = FindCharts(surface, wishes);
  std::ranges::stable_sort(charts, std::greater(),
                           [](const Chart& chart) { return (chart.size.y + 0.3f * chart.size.x) * chart.density; });

  const int gap = textureSize >= 512 ? 4 : 2;
  float area = 0;
  for (const Chart& chart : charts)
    area += chart.size.x * chart.size.y * chart.density * chart.density;
  float texelsPerCm = static_cast<float>(textureSize) / std::sqrt(area);
  for (int attempt = 0; attempt < 200 && !PackCharts(charts, texelsPerCm, gap, textureSize); ++attempt)
    texelsPerCm *= 0.97f;

  Atlas atlas;
  atlas.indices.resize(surface.indices.size());
  for (const Chart& chart : charts)
  {
    const hkvVec2 origin(static_cast<float>(chart.left + gap / 2), static_cast<float>(chart.top + gap / 2));
    std::map<uint32_t, uint32_t> vertexOfSource;
    for (const size_t triangle : chart.triangles)
      for (size_t corner = 3 * triangle; corner < 3 * triangle + 3; ++corner)
      {
        const uint32_t source = surface.indices[corner];
        const auto [entry, isNew] = vertexOfSource.emplace(source, atlas.vertices.size());
        const hkvVec2 projected(surface.positions[source].Dot(chart.u), surface.positions[source].Dot(chart.v));
        if (isNew)
          atlas.vertices.push_back({source, origin + (projected - chart.low) * (chart.density * texelsPerCm), chart.u});
        atlas.indices[corner] = entry->second;
      }
  }
  return atlas;
}
