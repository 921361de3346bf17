/*
 * Checks the queries of a navigation mesh and its file format on a small scene of two floors, one
 * partly above the other. The query tests give points, whose expected heights follow from the
 * slope of the upper floor. The file tests write the same scene to bytes and read it back, whole
 * or damaged, and a damaged file must give no mesh and a single warning.
 */
#include "tests/Support/HeardErrors.h"
#include "tests/Support/PhysicsScenery.h"

#include <gtest/gtest.h>

// Makes a ground floor of 10 x 10 m. Above half of it, a second sector rises from 300 to 400.
static NavMeshData MakeTwoFloors()
{
  NavMeshData data = PhysicsScenery::MakeFlatNavMesh({0, 0, 0}, {1000, 1000, 0});
  data.sectors.push_back(PhysicsScenery::MakeFlatNavMesh({0, 0, 300}, {500, 1000, 300}).sectors[0]);
  data.sectors[1].name = "upstairs";
  for (hkvVec3& vertex : data.sectors[1].vertices)
    vertex.z += vertex.x / 5;
  // Has to follow the adding of the second sector, which came from a mesh where its index was 0.
  // Its neighbours must name sector 1.
  data.LinkNeighbours();
  return data;
}

TEST(NavMeshTest, TheNearestPointLiesRaisedOnTheNearestFloorWithinTheRadius)
{
  const NavMeshContainer mesh(MakeTwoFloors());
  const struct
  {
    hkvVec3 point;
    float radius;
    int sector;  // -1 for none
    // The result lies 10 above the floor. At x = 250 the upper floor is at 300 + 250 / 5 = 350,
    // which gives 360. The third row keeps its x of 399, so the point is taken straight down and
    // not at a right angle to the slope. In the fifth row the corner is exactly 5000 away, so the
    // radius itself still counts.
    hkvVec3 nearest;
  } kCases[] = {{{233, 417, 40}, 100, 0, {233, 417, 10}},
                {{250, 417, 290}, 100, 1, {250, 417, 360}},
                {{399, 417, 470}, 100, 1, {399, 417, 389.8f}},
                {{1060, 450, 0}, 100, 0, {1000, 450, 10}},
                {{4000, 5000, 0}, 5000, 0, {1000, 1000, 10}},
                {{1060, 450, 0}, 59, -1, {}},
                {{800, 450, 150}, 100, -1, {}},
                {hkvVec3::Unset(), 100, -1, {}}};
  for (const auto& row : kCases)
  {
    const NavMeshPoint found = mesh.searchNearestPoint(row.point, row.radius);
    ASSERT_EQ(found.node.IsValid(), row.sector >= 0) << "row " << &row - kCases;
    if (row.sector < 0)
      continue;
    EXPECT_EQ(found.node.GetSectorIndex(), static_cast<uint32_t>(row.sector));
    EXPECT_LT(found.position.GetDistanceTo(row.nearest), 0.01f) << "row " << &row - kCases;
    EXPECT_TRUE(mesh.FindNode(found.node)->Contains(found.position.x, found.position.y));
  }
}

TEST(NavMeshTest, TheGroundIsTheHighestFloorBelowAPoint)
{
  const NavMeshContainer mesh(MakeTwoFloors());
  // The upper floor is at 350 here, so 349 falls through to the ground. Below both floors the
  // point stays as it was. Unlike the nearest point, the result is not raised.
  for (const auto& [start, ground] : {std::pair(900.0f, 350.0f), std::pair(349.0f, 0.0f), std::pair(-1.0f, -1.0f)})
  {
    hkvVec3 point(250, 400, start);
    EXPECT_EQ(mesh.setToGroundHeight(point), start >= 0);
    EXPECT_LT(point.GetDistanceTo({250, 400, ground}), 0.01f);
  }
  EXPECT_TRUE(mesh.intersect({{250, 400, 400}, {250, 400, 300}}));
  // Passes between the floors without touching one. The next line crosses the height of the
  // ground, but outside its edge.
  EXPECT_FALSE(mesh.intersect({{250, 400, 250}, {250, 400, 50}}));
  EXPECT_FALSE(mesh.intersect({{1250, 400, 50}, {1250, 400, -50}}));
}

TEST(NavMeshTest, AnEmptyMeshAnswersNothing)
{
  const NavMeshContainer mesh(ReadNavMeshFile(WriteNavMeshFile({}), "empty.nav").value());
  hkvVec3 point;
  EXPECT_FALSE(mesh.searchNearestPoint(point, 5000).node.IsValid());
  EXPECT_FALSE(mesh.setToGroundHeight(point));
  EXPECT_FALSE(mesh.GetSector(0));
  EXPECT_FALSE(mesh.FindNode(GlobalNodeID::INVALID_NODEID));
}

TEST(NavMeshTest, AFileKeepsEverything)
{
  NavMeshData data = MakeTwoFloors();
  data.heightOffset = 12;
  // More than one byte can hold, so a type cut to 8 bits would show.
  data.sectors[1].nodes[3].surfaceType = 700;
  const std::vector<uint8_t> file = WriteNavMeshFile(data);
  // The two sectors have 600 vertices of 12 bytes and 300 nodes of 28. The 8 is the length of
  // "upstairs".
  EXPECT_EQ(file.size(), 28u + 2 * 10 + 4 + 8 + 600 * 12 + 300 * 28);
  const NavMeshContainer mesh(ReadNavMeshFile(file, "two.nav").value());
  EXPECT_EQ(mesh.GetHeightOffset(), 12);
  EXPECT_EQ(mesh.GetSector(1)->GetName(), "upstairs");
  EXPECT_EQ(mesh.GetSector(1)->GetNode(3).surfaceType, 700);
  // An id holds the sector above the lowest 18 bits and the node within them, here sector 1 and
  // node 1.
  EXPECT_EQ(mesh.GetSector(1)->GetNode(0).neighbours[2], GlobalNodeID{1 << 18 | 1});
}

TEST(NavMeshTest, ADamagedFileGivesNoMeshAndOneWarning)
{
  std::vector<std::vector<uint8_t>> files;
  // The indices lie just past the end: sector 1 has vertices 0 to 199 and nodes 0 to 99. The
  // triangle 0, 0, 1 has no area. Node 77 in the last case exists, so a link within range can
  // still be wrong.
  const std::function<void(NavMeshData&)> kDamages[] = {
      [](NavMeshData& data) { data.heightOffset = 0; },
      [](NavMeshData& data) { data.sectors[0].vertices[7] = hkvVec3::Unset(); },
      [](NavMeshData& data) { data.sectors[1].nodes[5].vertices[1] = 200; },
      [](NavMeshData& data) {
        data.sectors[1].nodes[5].vertices = {0, 0, 1};
      },
      [](NavMeshData& data) { data.sectors[0].nodes[5].neighbours[0] = GlobalNodeID::Make(2, 0); },
      [](NavMeshData& data) { data.sectors[0].nodes[5].neighbours[0] = GlobalNodeID::Make(1, 100); },
      [](NavMeshData& data) { data.sectors[0].nodes[5].neighbours[0] = GlobalNodeID::Make(0, 77); }};
  for (const auto& damage : kDamages)
  {
    NavMeshData data = MakeTwoFloors();
    damage(data);
    files.push_back(WriteNavMeshFile(data));
  }
  const std::vector<uint8_t> sound = WriteNavMeshFile(MakeTwoFloors());
  for (const size_t size : {size_t{0}, size_t{6}, size_t{30}, sound.size() - 1})
    files.emplace_back(sound.data(), sound.data() + size);
  for (const size_t byte : {0, 4, 27})  // signature, version, number of sectors
    files.emplace_back(sound)[byte] = 0xff;

  // In a failure message, files 0 to 6 are the damaged meshes, 7 to 10 the shortened files and 11
  // to 13 those with a changed byte.
  for (const std::vector<uint8_t>& file : files)
  {
    const HeardErrors errors;
    EXPECT_FALSE(ReadNavMeshFile(file, "bad.nav")) << "file " << &file - files.data();
    ASSERT_EQ(errors.GetTexts().size(), 1u);
    EXPECT_TRUE(errors.GetTexts()[0].Contains("bad.nav"));
  }
}
