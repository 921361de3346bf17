#include "Tools/Characters/Meshing/Charts.h"

#include <algorithm>
#include <map>

namespace
{
constexpr size_t kNoTriangle = ~size_t{0}, kNoChart = kNoTriangle;
constexpr int kFacingCount = 6;  // the six directions along the axes of a wish: +x, -x, +y, -y, +z, -z
using Neighbours = std::vector<std::array<size_t, 3>>;
using FlatTriangle = std::array<hkvVec2, 3>;

struct Chart
{
  std::vector<size_t> triangles;
  std::vector<FlatTriangle> flat;  // the same triangles, projected on the first u and v
  hkvVec3 normal;
  hkvVec3 u, v;  // unit vectors in the chart's plane
  float density = 1;
  hkvVec2 low, size;      // bounds of the chart's projection in cm
  int left = 0, top = 0;  // position in the texture
};

Neighbours FindNeighbours(const Surface& surface)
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
    neighbours[corner / 3][corner % 3] = other != triangleOfEdge.end() ? other->second : kNoTriangle;
  }
  return neighbours;
}

hkvVec3 GetFacingDirection(const ChartWish& wish, int facing)
{
  return wish.axes[static_cast<size_t>(facing / 2)] * (facing % 2 ? -1.0f : 1.0f);
}

// Gives each triangle the direction that it faces best. Then smooths ragged borders, as far as the stretch allows.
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
        if (other != kNoTriangle && wishes[other].group == wishes[triangle].group)
          ++votes[static_cast<size_t>(facings[other])];
      for (int facing = 0; facing < kFacingCount; ++facing)
        if (votes[static_cast<size_t>(facing)] > votes[static_cast<size_t>(facings[triangle])] &&
            getCosine(triangle, facing) > kLeastCosine)
          facings[triangle] = facing;
    }
  return facings;
}

// Calculates the chart's bounds, with a margin that gets the colours of the border. At a distance, pixels mix texels
// that are this far apart.
void MeasureChart(const Surface& surface, Chart& chart)
{
  constexpr hkvVec2 kMargin(0.5f, 0.5f);  // cm
  hkvAlignedBBox box;
  for (const size_t triangle : chart.triangles)
    for (size_t corner = 0; corner < 3; ++corner)
      box.ExpandToInclude(
          {surface.GetCorner(triangle, corner).Dot(chart.u), surface.GetCorner(triangle, corner).Dot(chart.v), 0});
  chart.low = hkvVec2(box.m_vMin.x, box.m_vMin.y) - kMargin;
  chart.size = hkvVec2(box.m_vMax.x, box.m_vMax.y) + kMargin - chart.low;
}

// Rotates the chart in its plane to the smallest bounding rectangle, which is wider than high.
void OrientChart(const Surface& surface, Chart& chart)
{
  const hkvVec3 u = chart.u, v = chart.v;
  float leastArea = 1e30f;
  Chart turned = chart;
  for (int degrees = 0; degrees < 180; degrees += 10)
  {
    const float angle = static_cast<float>(degrees) / kDegreesPerRadian;
    turned.u = u * std::cos(angle) + v * std::sin(angle);
    turned.v = chart.normal.Cross(turned.u);
    MeasureChart(surface, turned);
    const float area = turned.size.x * turned.size.y * (turned.size.x < turned.size.y ? 1.05f : 1.0f);
    if (area < leastArea)
    {
      leastArea = area;
      chart = turned;
    }
  }
}

// Tests two triangles with the separating axis theorem. Triangles that only touch don't overlap.
bool Overlap(const FlatTriangle& a, const FlatTriangle& b)
{
  constexpr float kTolerance = 0.02f;  // cm
  const auto areApartAlong = [&](const hkvVec2& axis) {
    const auto [lowA, highA] = std::minmax({a[0].Dot(axis), a[1].Dot(axis), a[2].Dot(axis)});
    const auto [lowB, highB] = std::minmax({b[0].Dot(axis), b[1].Dot(axis), b[2].Dot(axis)});
    return std::min(highA, highB) - std::max(lowA, lowB) < kTolerance * axis.GetLength();
  };
  if (areApartAlong({1, 0}) || areApartAlong({0, 1}))
    return false;
  for (const FlatTriangle& triangle : {a, b})
    for (size_t i = 0; i < 3; ++i)
    {
      const hkvVec2 edge = triangle[(i + 1) % 3] - triangle[i];
      if (areApartAlong({edge.y, -edge.x}))
        return false;
    }
  return true;
}

// Adds a triangle, unless it would overlap another one of the chart. Otherwise an ear, for example, would share texels
// with the hair behind it.
bool AddToChart(const Surface& surface, size_t triangle, Chart& chart)
{
  FlatTriangle flat;
  for (size_t i = 0; i < 3; ++i)
    flat[i] = {surface.GetCorner(triangle, i).Dot(chart.u), surface.GetCorner(triangle, i).Dot(chart.v)};
  if (std::ranges::any_of(chart.flat, [&](const FlatTriangle& other) { return Overlap(flat, other); }))
    return false;
  chart.triangles.push_back(triangle);
  chart.flat.push_back(flat);
  return true;
}

// Moves the triangles of small charts to larger neighbouring charts, even if they get fewer texels there. At a
// distance, other charts shine through the border of each chart, so small charts would look like specks.
void DissolveSmallCharts(const Surface& surface, const Neighbours& neighbours, std::vector<size_t>& chartOfTriangle,
                         std::vector<Chart>& charts)
{
  constexpr int kRounds = 4;
  constexpr size_t kSmallCount = 24;  // triangles
  constexpr float kLeastCosine = 0.1f;
  const auto findLargerChart = [&](size_t triangle, size_t size) {
    const hkvVec3 normal = surface.GetAreaNormal(triangle).GetNormalized();
    for (const size_t other : neighbours[triangle])
    {
      if (other == kNoTriangle)
        continue;
      Chart& chart = charts[chartOfTriangle[other]];
      const bool isBetter = chart.triangles.size() > size && normal.Dot(chart.normal) > kLeastCosine;
      if (isBetter && AddToChart(surface, triangle, chart))
        return chartOfTriangle[other];
    }
    return chartOfTriangle[triangle];
  };
  for (int round = 0; round < kRounds; ++round)
    for (size_t index = 0; index < charts.size(); ++index)
    {
      Chart& chart = charts[index];
      for (size_t i = chart.triangles.size(); i-- > 0 && chart.triangles.size() <= kSmallCount;)
      {
        size_t& place = chartOfTriangle[chart.triangles[i]];
        place = findLargerChart(chart.triangles[i], chart.triangles.size());
        if (place == index)
          continue;
        chart.triangles.erase(chart.triangles.begin() + static_cast<ptrdiff_t>(i));
        chart.flat.erase(chart.flat.begin() + static_cast<ptrdiff_t>(i));
      }
    }
  std::erase_if(charts, [](const Chart& chart) { return chart.triangles.empty(); });
}

// A chart is a connected region of triangles with the same facing.
std::vector<Chart> FindCharts(const Surface& surface, std::span<const ChartWish> wishes)
{
  const Neighbours neighbours = FindNeighbours(surface);
  const std::vector<int> facings = ChooseFacings(surface, wishes, neighbours);
  std::vector<size_t> chartOfTriangle(facings.size(), kNoChart);
  std::vector<Chart> charts;
  for (size_t seed = 0; seed < facings.size(); ++seed)
  {
    if (chartOfTriangle[seed] != kNoChart)
      continue;
    Chart& chart = charts.emplace_back();
    chart.normal = GetFacingDirection(wishes[seed], facings[seed]);
    chart.u = GetFacingDirection(wishes[seed], (facings[seed] + 2) % kFacingCount);
    chart.v = chart.normal.Cross(chart.u);
    chart.density = wishes[seed].density;
    const auto add = [&](size_t triangle) {
      if (AddToChart(surface, triangle, chart))
        chartOfTriangle[triangle] = charts.size() - 1;
    };
    add(seed);
    for (size_t next = 0; next < chart.triangles.size(); ++next)
      for (const size_t other : neighbours[chart.triangles[next]])
        if (other != kNoTriangle && chartOfTriangle[other] == kNoChart && facings[other] == facings[seed] &&
            wishes[other].group == wishes[seed].group)
          add(other);
  }
  DissolveSmallCharts(surface, neighbours, chartOfTriangle, charts);
  for (Chart& chart : charts)
    OrientChart(surface, chart);
  return charts;
}

// Puts each chart on the lowest place of the skyline. Returns false if the charts don't fit into the texture.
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

  constexpr int kGap = 2;
  float area = 0;
  for (const Chart& chart : charts)
    area += chart.size.x * chart.size.y * chart.density * chart.density;
  float texelsPerCm = static_cast<float>(textureSize) / std::sqrt(area);
  for (int attempt = 0; attempt < 200 && !PackCharts(charts, texelsPerCm, kGap, textureSize); ++attempt)
    texelsPerCm *= 0.97f;

  Atlas atlas;
  atlas.indices.resize(surface.indices.size());
  for (const Chart& chart : charts)
  {
    const hkvVec2 origin(static_cast<float>(chart.left + kGap / 2), static_cast<float>(chart.top + kGap / 2));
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
