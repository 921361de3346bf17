#include "Tools/Places/Baking/RayTree.h"
#include "Tools/Places/Catalogue/Parts.h"
#include "Tools/Places/Geometry/Shape.h"
#include "Tools/Places/Walls.h"
#include "Tools/Textures/Noise.h"

#include <gtest/gtest.h>

namespace
{
RayTree MakeTree(const Shape& shape)
{
  std::vector<RayTree::Triangle> triangles;
  for (uint32_t i = 0; i < shape.triangles.size(); ++i)
  {
    const uint32_t* corners = shape.triangles[i].vertices;
    const hkvVec3& first = shape.vertices[corners[0]].position;
    triangles.push_back(
        {first, shape.vertices[corners[1]].position - first, shape.vertices[corners[2]].position - first, i, false});
  }
  return RayTree(std::move(triangles));
}

// Returns the volume, which is positive if the faces of a closed body point outwards.
float GetVolume(const Shape& shape)
{
  float volume = 0;
  for (const ShapeTriangle& triangle : shape.triangles)
  {
    const auto at = [&](int corner) { return shape.vertices[triangle.vertices[corner]].position; };
    volume += at(0).Dot(at(1).Cross(at(2))) / 6;
  }
  return volume;
}

void ExpectSound(const Shape& shape)
{
  for (const ShapeVertex& vertex : shape.vertices)
  {
    ASSERT_TRUE(vertex.position.IsValid());
    ASSERT_NEAR(vertex.normal.GetLength(), 1, 1e-3f);
    ASSERT_NEAR(vertex.tangent.GetXyz().GetLength(), 1, 1e-3f);
    ASSERT_NEAR(vertex.tangent.GetXyz().Dot(vertex.normal), 0, 1e-3f);
    ASSERT_LT(vertex.chart, static_cast<int>(shape.charts.size()));
    ASSERT_TRUE(vertex.lightPlace.x >= 0 && vertex.lightPlace.x <= 1.0001f && vertex.lightPlace.y >= 0 &&
                vertex.lightPlace.y <= 1.0001f);
  }
}
}

TEST(ShapeTest, BodiesLookOutwards)
{
  const struct
  {
    const char* name;
    float volume;
    void (*build)(Shape& shape);
  } kBodies[] = {
      {"box", 24000,
       [](Shape& shape) {
         shape.Box(Finish::Oak, {-10, -20, 0}, {10, 20, 30});
       }},
      {"box with bevels", 23800,
       [](Shape& shape) {
         shape.Box(Finish::Oak, {-10, -20, 0}, {10, 20, 30}, 1);
       }},
      {"cylinder", 31400,
       [](Shape& shape) {
         shape.Lathe(Finish::Brass, {{0, 0}, {10, 0}, {10, 100}, {0, 100}}, 64);
       }},
      {"ball", 4190,
       [](Shape& shape) {
         shape.Ball(Finish::Brass, {5, 5, 5}, 10, 48);
       }},
      {"ring", 3948,
       [](Shape& shape) {
         shape.Sweep(Finish::Brass, MakeCircle(2, 24), MakeRing(50, 64), true, {0, 0, 1});
       }},
      {"turned and shrunk", 3000,
       [](Shape& shape) {
         shape.At(
             {100, 0, 0}, 30,
             [&] {
               shape.Box(Finish::Oak, {-10, -20, 0}, {10, 20, 30});
             },
             0.5f);
       }},
  };
  for (const auto& body : kBodies)
  {
    SCOPED_TRACE(body.name);
    Shape shape;
    body.build(shape);
    ExpectSound(shape);
    EXPECT_NEAR(GetVolume(shape), body.volume, body.volume * 0.02f);
  }
}

// Stones must lie on their long sides. A wall's courses must continue around its corners and from one box to the next.
TEST(ShapeTest, CoursesOfMasonryAreLevel)
{
  for (const hkvVec3& size : {hkvVec3(300, 40, 100), hkvVec3(60, 80, 400)})
  {
    Shape shape;
    shape.At({70, 20, 10}, 30, [&] { shape.Box(Finish::Ashlar, {}, size); });
    for (const ShapeVertex& vertex : shape.vertices)
    {
      const bool isUpright = std::fabs(vertex.normal.z) < 0.1f;
      EXPECT_TRUE(!isUpright ||
                  std::fabs(vertex.texCoord.y * GetTileSize(Finish::Ashlar).y + vertex.position.z) < 0.1f);
    }
  }
}

TEST(ShapeTest, WallsAreOpenWhereTheirOpeningsAre)
{
  WallOpening door;
  door.left = 100;
  door.right = 200;
  door.top = 220;
  WallOpening window = door;
  window.left = 400;
  window.right = 500;
  window.bottom = 120;
  window.isArched = true;
  window.pane = Finish::NightWindow;
  Shape shape;
  AddWall(shape, *FindWallStyle("foyer"), 800, 450, {door, window});
  ExpectSound(shape);

  const RayTree tree = MakeTree(shape);
  const struct
  {
    float x, z;
    bool isOpen;
  } kRays[] = {{150, 20, true},   {150, 219, true}, {90, 100, false},  {150, 235, false},
               {300, 300, false}, {450, 60, false}, {410, 218, false}, {799, 440, false}};
  for (const auto& ray : kRays)
    EXPECT_EQ(!tree.IsBlocked({ray.x, -100, ray.z}, {0, 1, 0}, 105), ray.isOpen) << ray.x << ' ' << ray.z;
  const RayTree::Hit pane = tree.FindFirst({431, -100, 191}, {0, 1, 0});
  ASSERT_TRUE(pane.HasMet());
  EXPECT_EQ(shape.triangles[pane.number].finish, Finish::NightWindow);
}

TEST(ShapeTest, RaysMeetTheNearestTriangle)
{
  std::vector<RayTree::Triangle> triangles;
  const auto getPlace = [](int seed, float size) {
    return hkvVec3(Random(seed, 1) - 0.5f, Random(seed, 2) - 0.5f, Random(seed, 3) - 0.5f) * size;
  };
  for (int i = 0; i < 2000; ++i)
    triangles.push_back(
        {getPlace(i, 1000), getPlace(i + 10000, 100), getPlace(i + 20000, 100), static_cast<uint32_t>(i), false});
  const RayTree tree(triangles);
  int hits = 0;
  for (int i = 0; i < 500; ++i)
  {
    const hkvVec3 from = getPlace(i + 30000, 1200), direction = getPlace(i + 40000, 1).GetNormalized();
    RayTree::Hit nearest;
    for (const RayTree::Triangle& triangle : triangles)
      if (const RayTree::Hit hit = RayTree({triangle}).FindFirst(from, direction); hit.distance < nearest.distance)
        nearest = hit;
    const RayTree::Hit found = tree.FindFirst(from, direction);
    EXPECT_EQ(found.number, nearest.number);
    EXPECT_EQ(tree.IsBlocked(from, direction, 1e9f), nearest.HasMet());
    hits += nearest.HasMet();
  }
  EXPECT_GT(hits, 100);
}
