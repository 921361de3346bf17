/*
 * Checks on the CPU alone how lights are sorted into the tiles of a picture. Each frame runs in
 * the order BeginFrame, one Add call per light, then Run, after which the tiles hold their points
 * and spots with the region that each light covers. Fixed cases pin down the edges of tiles and
 * cones, and a random search looks for lit places that a tile does not know about.
 */
#include "Game/Rendering/Lights/LightTiles.h"

#include <algorithm>
#include <random>

#include <gtest/gtest.h>

namespace
{
// The camera's space is the same as the world's: x right, y down, z forward.
class LightTilesTest : public testing::Test
{
protected:
  static LightValues MakeLight(const hkvVec3& position, float radius, const hkvVec3& direction = {0, 0, 1},
                               float angle = 90.0f)
  {
    const float k = std::cos(angle * 0.5f / kDegreesPerRadian);
    // The values are stored ready for shading: the radius with its inverse, then the cosine k of
    // half the angle with 1 / (1 - k). For 90 degrees these are 0.707 and 3.41. An angle of 0
    // would divide by zero.
    return {{1, 1, 1, 1}, {position, 1}, {radius, 1 / radius, k, 1 / (1 - k)}, {direction.GetNormalized(), 0}};
  }

  // This gives 4 x 4 tiles. At 90 degrees the view reaches from -z to z, so at a depth of 100 the
  // tiles are 50 wide, with borders at -100, -50, 0, 50 and 100.
  LightTilesTest() { m_Task.SetGridParameters(400, 400, 100, 100, 90, 90); }

  int CountLitTiles() const
  {
    return static_cast<int>(std::ranges::count_if(
        m_Task.GetTiles(), [](const LightTile& tile) { return !tile.points.empty() || !tile.spots.empty(); }));
  }

  TileLightCullingTask m_Task;
};

TEST_F(LightTilesTest, TheGridCoversThePicture)
{
  m_Task.SetGridParameters(1920, 1080, 128, 128, 90, 58.7f);
  // 1080 / 128 is 8.4, which needs a ninth row. The last tile keeps its full size and ends at
  // 1152, below the picture.
  EXPECT_EQ(m_Task.GetTilesAcross(), 15);
  EXPECT_EQ(m_Task.GetTilesDown(), 9);
  EXPECT_EQ(m_Task.GetTiles().back().region.left, 1792);
  EXPECT_EQ(m_Task.GetTiles().back().region.bottom, 1152);

  // A width of 0 acts as 1 and gives four columns. The largest int as a height gives one row, and
  // rounding up must not overflow on the way.
  m_Task.SetGridParameters(4, 3, 0, 2147483647, 90, 70);
  EXPECT_EQ(m_Task.GetTiles().size(), 4u);
}

TEST_F(LightTilesTest, PointLightsAreInTheTilesThatTheyReach)
{
  struct Case
  {
    const char* what;
    hkvVec3 position;
    float radius;
    float range;
    int tiles;
  };
  // A light that only touches a border does not enter the next tile. Near the corner, a radius of
  // 6 crosses both borders at a distance of 5, but the corner is 7.07 away, so the diagonal tile
  // stays out. The light beside the camera is 71 from the edge of the view and 90 from the next
  // border, so a radius of 80 lights just the last column.
  const Case cases[] = {
      {"inside one tile", {25, 25, 100}, 5, 5, 1},
      {"touching the next one", {5, 25, 100}, 5, 5, 1},
      {"just into the next one", {5, 25, 100}, 5.5f, 5.5f, 2},
      {"near a corner, but not around it", {5, 5, 100}, 6, 6, 3},
      {"with a shorter range", {5, 25, 100}, 10, 4, 1},
      {"around the camera from behind", {0, 0, -50}, 60, 60, 16},
      {"behind the camera", {0, 0, -50}, 49, 49, 0},
      {"beside the camera, shining into the border of the view", {100, 0, -1}, 80, 80, 4},
  };
  for (const Case& test : cases)
  {
    m_Task.BeginFrame({});
    m_Task.AddPoint(MakeLight(test.position, test.radius), test.range);
    m_Task.Run();
    EXPECT_EQ(CountLitTiles(), test.tiles) << test.what;
  }
}

TEST_F(LightTilesTest, NothingThatALightReachesIsLeftOut)
{
  // The fixed seed repeats the same lights, so a failing round can be run again.
  std::mt19937 random(1);
  const auto between = [&](float low, float high) { return std::uniform_real_distribution(low, high)(random); };
  const auto within = [&](float size) {
    return hkvVec3{between(-size, size), between(-size, size), between(-size, size)};
  };
  int checked = 0;
  for (int round = 0; round < 2000; ++round)
  {
    const bool isSpot = round % 4 != 0;
    const float radius = between(20, 400);
    const LightValues light = MakeLight(within(300), radius, within(1), between(5, 220));
    m_Task.BeginFrame({});
    isSpot ? m_Task.AddSpot(light, radius) : m_Task.AddPoint(light, radius);
    m_Task.Run();
    for (int sample = 0; sample < 300; ++sample)
    {
      const hkvVec3 way = within(1).GetNormalized();
      // Distances are drawn up to twice the radius and then capped just below it, so about half of
      // the samples lie close to the rim, where culling errors show first.
      const hkvVec3 point = light.position.GetXyz() + way * (radius * std::min(between(0.1f, 2), 0.999f));
      const bool isLit = !isSpot || way.Dot(light.direction.GetXyz()) > light.radiusAndAngle.z;
      // This also drops points behind the camera, where z is not positive.
      if (!isLit || std::max(std::abs(point.x), std::abs(point.y)) >= point.z * 0.999f)
        continue;
      // The point {50, 0, 100} lands on pixel 300, 200 and thus in tile 2 * 4 + 3 = 11.
      const int x = static_cast<int>((point.x / point.z + 1) * 200);
      const int y = static_cast<int>((point.y / point.z + 1) * 200);
      const LightTile& tile = m_Task.GetTiles()[static_cast<size_t>(y / 100 * 4 + x / 100)];
      const LightBatch lights = isSpot ? tile.spots : tile.points;
      ASSERT_EQ(lights.size(), 1u) << "round " << round;
      const LitRegion pixel = {x, y, x + 1, y + 1, point.z - 0.01f, point.z + 0.01f};
      ASSERT_FALSE(lights[0]->region.GetIntersection(pixel).IsEmpty()) << "round " << round;
      ++checked;
    }
  }
  // Guards against a search that skips nearly all of its samples.
  EXPECT_GT(checked, 10000);
}

TEST_F(LightTilesTest, ASpotTakesNoMoreThanItsCone)
{
  m_Task.BeginFrame({});
  m_Task.AddSpot(MakeLight({-150, 100, 400}, 300, {1, 0, 0}, 20), 300);  // the light's sphere covers 12 tiles
  m_Task.Run();
  EXPECT_EQ(CountLitTiles(), 2);
  const LitRegion& region = m_Task.GetTiles()[9].spots[0]->region;
  // The tip lies at -150 / 400 of the half width, which is pixel 125. The cone is widest at its
  // rim, 300 * sin 10° = 52.1 from the axis, and that gives both depths.
  EXPECT_NEAR(region.left, 125, 1);
  EXPECT_NEAR(region.nearest, 400 - 52.1f, 0.1f);
  EXPECT_NEAR(region.farthest, 400 + 52.1f, 0.1f);
}

TEST_F(LightTilesTest, SpotsGiveWayFirstWhenThereAreTooManyLights)
{
  const LightValues light = MakeLight({0, 0, -10}, 500);
  m_Task.BeginFrame({});
  for (int i = 0; i < 250; ++i)
  {
    m_Task.AddSpot(light, 500);
    m_Task.AddPoint(light, 500);
    m_Task.AddDirectional(light);
  }
  m_Task.Run();
  // Spots are added before points in each round, so the points' larger share does not come from
  // the order. Together the three limits make 256 lights.
  EXPECT_EQ(m_Task.GetDirectionals().size(), 32u);
  EXPECT_EQ(m_Task.GetTiles()[5].points.size(), 196u);
  EXPECT_EQ(m_Task.GetTiles()[5].spots.size(), 28u);
}
}
