/*
 * Searches for ways across a flat navigation mesh of 2000 by 2000 and checks that they are
 * walkable and cost what they should. MakeRoom builds the mesh, with holes where a test wants
 * them. Search snaps both ends to the mesh, hands a request to a search instance and runs it to
 * its end. The result, the path and its costs come back in that request, where ExpectWalkable
 * examines them.
 */
#include "Engine/Navigation/PathSearch.h"
#include "tests/Support/PhysicsScenery.h"

#include <algorithm>
#include <random>

#include <gtest/gtest.h>

namespace
{
// Ways within a circle cost fifteen times as much.
struct DangerConfig : SearchConfig
{
  struct Compiled : CompiledSearchConfig
  {
    float computeEdgeCosts(const NavMeshNode& from, const NavMeshNode& to, float costSoFar) const override
    {
      const bool isInside = to.middle.GetDistanceTo({1000, 1000, 0}) < 400;
      return CompiledSearchConfig::computeEdgeCosts(from, to, costSoFar) * (isInside ? 15.0f : 1.0f);
    }
  };
  VSmartPtr<CompiledSearchConfig> compile() const override { return new Compiled; }
};

NavMeshData MakeRoom(const std::function<bool(const hkvVec3&)>& isWalkable = nullptr)
{
  return PhysicsScenery::MakeFlatNavMesh({0, 0, 0}, {2000, 2000, 0}, isWalkable);
}

SearchRequest Search(const NavMeshContainer& mesh, const hkvVec3& start, const hkvVec3& goal,
                     const SearchConfig& config = SearchConfig(), int pathDetail = 1)
{
  // An end may lie up to 2000 off the mesh and is moved to the nearest point, so ExpectWalkable
  // compares with the positions in the request.
  SearchRequest request(mesh.searchNearestPoint(start, 2000), mesh.searchNearestPoint(goal, 2000), config);
  request.pathDetail = pathDetail;
  const auto search = SubdivisionPathSearch(100, mesh).createInstance();
  EXPECT_TRUE(search->init(request));
  while (search->run(7))
  {}
  return request;
}

void ExpectWalkable(const NavMeshContainer& mesh, const SearchRequest& request)
{
  // Comes first because front and back need a path that is not empty. A failed assertion leaves
  // only this function; the calling test goes on.
  ASSERT_EQ(request.result, SearchResult::Found);
  EXPECT_EQ(request.path.front().position, request.start.position);
  EXPECT_EQ(request.path.back().position, request.goal.position);
  for (size_t i = 1; i < request.path.size(); ++i)
  {
    const hkvVec3 &from = request.path[i - 1].position, &to = request.path[i].position;
    // Steps are at most 100 long, the size given to the search, apart from a way within one node:
    // (110, 5) to (195, 90) is a single step of 120.
    ASSERT_LE(from.GetDistanceTo(to), request.start.node == request.goal.node ? 200.0f : 100.1f);
    ASSERT_GE(request.path[i].cost - request.path[i - 1].cost, from.GetDistanceTo(to) - 0.1f);
    for (float share = 0; share <= 1; share += 0.125f)
    {
      const hkvVec3 ground = from + (to - from) * share - hkvVec3(0, 0, 10);
      ASSERT_TRUE(mesh.searchNearestPoint(ground, 0.6f).node.IsValid()) << ground.x << " " << ground.y;
    }
  }
}
}

TEST(PathSearchTest, CrossesAnEmptyRoomInAStraightLine)
{
  const NavMeshContainer mesh(MakeRoom());
  const hkvVec3 start(130, 1710, 0);
  for (const hkvVec3& goal :
       {hkvVec3(1850, 120, 0), hkvVec3(1920, 1200, 0), hkvVec3(130, 20, 0), hkvVec3(2000, 2000, 0)})
  {
    const SearchRequest request = Search(mesh, start, goal);
    ExpectWalkable(mesh, request);
    EXPECT_NEAR(request.path.back().cost, start.GetDistanceTo(goal), 1.0f);
  }
  EXPECT_EQ(Search(mesh, {110, 5, 0}, {195, 90, 0}).path.size(), 2u) << "both ends on one node";
}

TEST(PathSearchTest, GoesRoundAWallByItsCornersAndTellsWhenThereIsNoWay)
{
  const auto hasGap = [](const hkvVec3& at) { return at.x < 900 || at.x > 1100 || at.y > 1800; };
  const NavMeshContainer mesh(MakeRoom(hasGap));
  const SearchRequest request = Search(mesh, {500, 200, 0}, {1500, 200, 0});
  ExpectWalkable(mesh, request);
  // The way bends at (900, 1800) and (1100, 1800): 1649 up, 200 across and 1649 down, about 3498
  // in all.
  EXPECT_NEAR(request.path.back().cost, 2 * std::hypot(400.0f, 1600.0f) + 200, 10.0f);

  const SearchRequest costOnly = Search(mesh, {500, 200, 0}, {1500, 200, 0}, SearchConfig(), 0);
  EXPECT_EQ(costOnly.path.size(), 2u);
  EXPECT_EQ(costOnly.path.back().cost, request.path.back().cost);

  const NavMeshContainer split(MakeRoom([](const hkvVec3& at) { return at.x < 900 || at.x > 1100; }));
  EXPECT_EQ(Search(split, {500, 200, 0}, {1500, 200, 0}).result, SearchResult::NoPath);
  SearchRequest offMesh({}, request.goal, SearchConfig());
  EXPECT_FALSE(PathSearchInstance(100, mesh).init(offMesh));
}

TEST(PathSearchTest, AvoidsDearGroundAndPaysForItWhenItMust)
{
  const NavMeshContainer mesh(MakeRoom());
  const SearchRequest around = Search(mesh, {210, 1020, 0}, {1820, 1030, 0}, DangerConfig());
  ExpectWalkable(mesh, around);
  // The middle of the node that is entered decides the cost, so the way may cut into the circle of
  // 400 by part of a node.
  for (const SearchPathPoint& point : around.path)
    EXPECT_GT(point.position.GetDistanceTo({1000, 1000, 0}), 320);
  EXPECT_LT(around.path.back().cost, 2100);
  // Half of the 800 units lie inside the circle, which makes 400 + 6000 = 6400. The tolerance lets
  // the dear part begin about 85 units earlier or later.
  EXPECT_NEAR(Search(mesh, {210, 1020, 0}, {1010, 1020, 0}, DangerConfig()).path.back().cost, 400 + 15 * 400, 1200);
}

// Starts and goals on vertices and edges, and several corners in a row, are the difficult cases of a funnel algorithm.
TEST(PathSearchTest, EveryPathThroughARandomMazeStaysOnTheMesh)
{
  std::minstd_rand random(7);
  for (int maze = 0; maze < 10; ++maze)
  {
    const NavMeshContainer mesh(MakeRoom([&](const hkvVec3&) { return random() % 4 != 0; }));
    for (int i = 0; i < 100; ++i)
    {
      const unsigned int grid = i % 2 == 0 ? 50 : 1;
      // With a grid of 50, 1234 becomes 1200; with 1 it stays as it is.
      const auto pick = [&] { return static_cast<float>(random() % 2000 / grid * grid); };
      // Braces evaluate from left to right, so the seed gives the same points with every compiler.
      const hkvVec3 start{pick(), pick(), 0}, goal{pick(), pick(), 0};
      SCOPED_TRACE(testing::Message() << "maze " << maze << ", path " << i);
      // A maze may cut the goal off, so having no way is no failure here.
      if (const SearchRequest request = Search(mesh, start, goal); request.result == SearchResult::Found)
        ExpectWalkable(mesh, request);
    }
  }
}
