/*
 * Finds out which lights reach which tile of the screen. The grid is set up first, then BeginFrame
 * empties the lists, the Add functions fill them, and Run does the tests. Run moves the bounding
 * spheres into camera space, compares them with the pyramid of each tile in blocks, and appends
 * pointers to the hits to one shared array. The batches of the tiles are windows into that array,
 * and its pointers lead to the light lists, so results last only until the grid is rebuilt or the
 * lists are filled again.
 */
#include "Game/Rendering/Lights/LightTiles.h"

#include <algorithm>
#include <cmath>

// Returns the bounding sphere of a spotlight's cone. For a narrow cone, it goes through the tip and the rim; for a wide
// one, only through the rim.
hkvBoundingSphere GetSpotSphere(const LightValues& light, float range)
{
  // The z component is the cosine of half the cone angle. A negative one, from a cone wider than a
  // half-space, is treated as zero, which gives a sphere of the full range around the light.
  const float cosine = std::max(light.radiusAndAngle.z, 0.0f);
  const float sine = std::sqrt(1.0f - cosine * cosine);
  const bool isNarrow = cosine > sine;
  // With range 10 and cosine 0.8, the centre is 6.25 along the axis and the radius is 6.25, so the
  // tip and the rim are equally far away. With cosine 0.6, the centre is at 6 and the radius is 8.
  // A narrow cone has a cosine above 0.7, so the division can't fail.
  const float distance = isNarrow ? range * 0.5f / cosine : range * cosine;
  return {light.position.GetXyz() + light.direction.GetXyz() * distance, isNarrow ? distance : range * sine};
}

// The grid

void TileLightCullingTask::SetGridParameters(int renderWidth, int renderHeight, int tileWidth, int tileHeight,
                                             float fovX, float fovY)
{
  // Sizes of at least one pixel keep the divisions below valid, and a tile is never larger than
  // the screen.
  const int width = std::max(renderWidth, 1);
  const int height = std::max(renderHeight, 1);
  const std::array sizes = {width, height, std::clamp(tileWidth, 1, width), std::clamp(tileHeight, 1, height)};
  // This must be compared before the members are overwritten.
  const bool isSameGrid = sizes == std::array{m_View.width, m_View.height, m_TileWidth, m_TileHeight};
  m_View.width = sizes[0];
  m_View.height = sizes[1];
  m_TileWidth = sizes[2];
  m_TileHeight = sizes[3];
  m_View.lowerRight = {std::tan(fovX * 0.5f / kDegreesPerRadian), std::tan(fovY * 0.5f / kDegreesPerRadian)};
  m_View.upperLeft = m_View.lowerRight * -1.0f;
  if (!isSameGrid)
    RebuildGrid();
  // The frusta also depend on the field of view, so they are updated even if the grid stays the
  // same.
  ComputeTileFrusta();
}

void TileLightCullingTask::RebuildGrid()
{
  // Rounds up, so that a partial tile covers the rest: 1000 pixels in tiles of 64 need 16 columns,
  // and the last one ends at 1024.
  m_TilesAcross = (m_View.width + m_TileWidth - 1) / m_TileWidth;
  m_TilesDown = (m_View.height + m_TileHeight - 1) / m_TileHeight;
  m_Tiles.assign(static_cast<size_t>(m_TilesAcross * m_TilesDown), {});
  for (int i = 0; i < m_TilesAcross * m_TilesDown; ++i)
  {
    // The whole region supplies the depth range; the pixel borders are replaced below.
    LitRegion& region = m_Tiles[static_cast<size_t>(i)].region = m_View.GetWholeRegion();
    region.left = i % m_TilesAcross * m_TileWidth;
    region.top = i / m_TilesAcross * m_TileHeight;
    region.right = region.left + m_TileWidth;
    region.bottom = region.top + m_TileHeight;
  }
  // This is enough for the worst case, in which every light reaches every tile. Run never resizes
  // the array, so the batches that it hands out stay valid while it adds more.
  m_Entries.assign(m_Tiles.size() * kMaxLights, nullptr);
  m_AreResultsReady = false;
}

void TileLightCullingTask::ComputeTileFrusta()
{
  const float scaleX = 1.0f / m_View.lowerRight.x;
  const float scaleY = 1.0f / m_View.lowerRight.y;
  const float stepX = 2.0f * static_cast<float>(m_TileWidth) / static_cast<float>(m_View.width);
  const float stepY = 2.0f * static_cast<float>(m_TileHeight) / static_cast<float>(m_View.height);
  for (int i = 0; i < static_cast<int>(m_Tiles.size()); ++i)
  {
    // Borders of the tile, from -1 to 1
    const float left = -1.0f + static_cast<float>(i % m_TilesAcross) * stepX;
    const float top = -1.0f + static_cast<float>(i / m_TilesAcross) * stepY;
    const float right = left + stepX;
    const float bottom = top + stepY;

    LightTile& tile = m_Tiles[static_cast<size_t>(i)];
    // All sides pass through the camera, so a plane needs no offset. For the left side, the
    // product with a point is left * z - scaleX * x, which is positive when the point lies to the
    // left of the border.
    tile.sidePlanes = {hkvVec3(-scaleX, 0, left), {0, -scaleY, top}, {scaleX, 0, -right}, {0, scaleY, -bottom}};
    for (hkvVec3& plane : tile.sidePlanes)
      plane.NormalizeIfNotZero();
    for (size_t corner = 0; corner < 4; ++corner)
      tile.cornerRays[corner] = tile.sidePlanes[corner].Cross(tile.sidePlanes[(corner + 1) % 4]).GetNormalized();
  }
}

// The lights of a frame

void TileLightCullingTask::BeginFrame(const hkvMat4& worldToCamera)
{
  m_View.worldToCamera = worldToCamera;
  m_Points.count = 0;
  m_Spots.count = 0;
  m_DirectionalCount = 0;
}

// Drops the light silently if the list is full. The same index is used in all arrays, so they must
// be filled together. The region stays unset until Run calculates it.
static void Add(LightTestList& list, int limit, const LightValues& light, const hkvBoundingSphere& sphere)
{
  if (list.count >= limit)
    return;
  const auto place = static_cast<size_t>(list.count++);
  list.lights[place] = {light, {}};
  list.centers[place] = sphere.m_vCenter;
  list.radius[place] = sphere.m_fRadius;
}

void TileLightCullingTask::AddPoint(const LightValues& light, float range)
{
  Add(m_Points, kMaxPoints, light, {light.position.GetXyz(), range});
}

void TileLightCullingTask::AddSpot(const LightValues& light, float range)
{
  Add(m_Spots, kMaxSpots, light, GetSpotSphere(light, range));
}

void TileLightCullingTask::AddDirectional(const LightValues& light)
{
  if (m_DirectionalCount < kMaxDirectionals)
    m_Directionals[static_cast<size_t>(m_DirectionalCount++)] = {light, m_View.GetWholeRegion()};
}

// The work

void TileLightCullingTask::Run()
{
  // With 32 directional and 196 point lights, 28 places are left for spotlights. The limit keeps
  // the entries of a tile within its share of m_Entries.
  m_Points.count = std::min(m_Points.count, kMaxLights - m_DirectionalCount);
  m_Spots.count = std::min(m_Spots.count, kMaxLights - m_DirectionalCount - m_Points.count);
  PlaceInView(m_Points, &LitView::FindPointRegion);
  PlaceInView(m_Spots, &LitView::FindSpotRegion);
  m_EntryCount = 0;
  // Directional lights are stored once, ahead of the entries of the tiles, because they are the
  // same for all of them.
  for (int i = 0; i < m_DirectionalCount; ++i)
    m_Entries[m_EntryCount++] = &m_Directionals[static_cast<size_t>(i)];
  m_DirectionalBatch = LightBatch(m_Entries).first(m_EntryCount);
  for (LightTile& tile : m_Tiles)
  {
    tile.points = FindLights(tile, m_Points);
    tile.spots = FindLights(tile, m_Spots);
  }
  m_AreResultsReady = true;
}

void TileLightCullingTask::PlaceInView(LightTestList& list,
                                       LitRegion (LitView::*findRegion)(const LightValues&) const) const
{
  for (size_t i = 0; i < static_cast<size_t>(list.count); ++i)
  {
    const hkvVec3 center = m_View.worldToCamera.TransformPoint(list.centers[i]);
    list.x[i] = center.x;
    list.y[i] = center.y;
    list.z[i] = center.z;
    list.lights[i].region = (m_View.*findRegion)(list.lights[i]);
  }
}

namespace
{
template <typename T>
using Block = std::array<T, LightTestList::kBlockSize>;  // one value for each light in a block
using Flags = Block<int32_t>;  // 0 or 1, in a type of the same size as float for vectorisation

Block<float> Dot(const hkvVec3& vector, const float* x, const float* y, const float* z)
{
  Block<float> result;
  for (size_t i = 0; i < result.size(); ++i)
    result[i] = vector.x * x[i] + vector.y * y[i] + vector.z * z[i];
  return result;
}

// Tells which spheres of a block are outside of the tile's pyramid. A sphere is outside if it is completely in front of
// the nearest side, edge or tip of the pyramid. Spheres that only touch the pyramid count as outside.
Flags FindMisses(const LightTile& tile, const LightTestList& list, size_t first)
{
  // A full block is read even if fewer lights are left. For 196 lights, the last block covers
  // indices 192 to 199, which still fits the capacity of 200.
  const float* x = &list.x[first];
  const float* y = &list.y[first];
  const float* z = &list.z[first];
  const float* radius = &list.radius[first];

  Flags misses = {};
  std::array<Block<float>, 4> heights;  // distance in front of each side
  for (size_t side = 0; side < 4; ++side)
  {
    heights[side] = Dot(tile.sidePlanes[side], x, y, z);
    for (size_t i = 0; i < misses.size(); ++i)
      misses[i] |= heights[side][i] >= radius[i];
  }

  // This stays set only if the centre lies behind the camera along all four rays.
  Flags isBehind;  // the sphere is behind the tip
  isBehind.fill(1);
  for (size_t edge = 0; edge < 4; ++edge)
  {
    const hkvVec3& ray = tile.cornerRays[edge];
    const Block<float> along = Dot(ray, x, y, z);
    const Block<float>& a = heights[edge];
    const Block<float>& b = heights[(edge + 1) % 4];
    const float cosine = tile.sidePlanes[edge].Dot(tile.sidePlanes[(edge + 1) % 4]);
    for (size_t i = 0; i < misses.size(); ++i)
    {
      const float awayX = x[i] - along[i] * ray.x;
      const float awayY = y[i] - along[i] * ray.y;
      const float awayZ = z[i] - along[i] * ray.z;
      // Both comparisons hold if the centre lies in the wedge between the two outward normals,
      // where the edge is closer than either side.
      const int32_t isNearest = int32_t{a[i] >= cosine * b[i]} & int32_t{b[i] >= cosine * a[i]};
      // This catches spheres that pass both side tests. With perpendicular sides at distances 3
      // and 4 and a radius of 4.5, neither side rejects the sphere, but the edge is 5 away.
      misses[i] |= isNearest & (awayX * awayX + awayY * awayY + awayZ * awayZ >= radius[i] * radius[i]);
      isBehind[i] &= along[i] <= 0.0f;
    }
  }
  // Behind the tip, the closest point of the pyramid is the camera itself, so the distance to the
  // origin counts.
  for (size_t i = 0; i < misses.size(); ++i)
    misses[i] |= isBehind[i] & (x[i] * x[i] + y[i] * y[i] + z[i] * z[i] >= radius[i] * radius[i]);
  return misses;
}
}

LightBatch TileLightCullingTask::FindLights(const LightTile& tile, const LightTestList& list)
{
  const size_t firstEntry = m_EntryCount;
  const auto count = static_cast<size_t>(list.count);
  for (size_t first = 0; first < count; first += LightTestList::kBlockSize)
  {
    const auto misses = FindMisses(tile, list, first);
    // The upper limit skips the unused end of the last block, which may hold values of an earlier
    // frame. The region test also rejects lights whose sphere touches the pyramid but whose own
    // pixels or depth range miss the tile.
    for (size_t i = first; i < std::min(first + misses.size(), count); ++i)
      if (!misses[i - first] && !list.lights[i].region.GetIntersection(tile.region).IsEmpty())
        m_Entries[m_EntryCount++] = &list.lights[i];
  }
  // Lights with similar regions are drawn together, so that the pixels drawn for a light are close to those that it
  // reaches.
  const auto found = std::span(m_Entries).subspan(firstEntry, m_EntryCount - firstEntry);
  // The address breaks ties, so lights with equal depth keep the order in which they were added.
  std::ranges::sort(found, {}, [](const TiledLightRecord* light) { return std::pair(light->region.farthest, light); });
  return found;
}
