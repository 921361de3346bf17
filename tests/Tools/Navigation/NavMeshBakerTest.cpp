/*
 * Bakes navigation meshes from a small level built of boxes and checks which ground they cover,
 * how their nodes are shaped and what the waypoint tables say. A test first fills m_Level with
 * AddRooms and AddBox, then calls Bake, and only after that asks IsOnMesh.
 */
#include "Engine/Navigation/PathSearch.h"
#include "Tools/Navigation/NavMeshBaker.h"
#include "Tools/Navigation/WaypointTables.h"
#include "tests/Support/HeardErrors.h"
#include "tests/Support/PhysicsScenery.h"

#include <gtest/gtest.h>

// A level with two rooms of 10 x 10 m, one in each zone, and a wall between them.
class NavMeshBakerTest : public testing::Test
{
protected:
  // Appends the triangles of a box to the level. The resize gives the zone only to the new
  // entries, so earlier triangles keep theirs.
  void AddBox(const hkvVec3& low, const hkvVec3& high, int zone = 0)
  {
    const VMeshData box = MakeBoxMeshData(low, high);
    const auto getCorner = [&box](size_t index) { return box.vertices[box.indices[index]].position; };
    for (size_t i = 0; i < box.indices.size(); i += 3)
      m_Level.triangles.push_back({getCorner(i), getCorner(i + 1), getCorner(i + 2)});
    m_Level.triangleZones.resize(m_Level.triangles.size(), zone);
  }

  // Replaces the whole level, so it must come before any further boxes. The wall is open from y
  // 405 to 405 + doorWidth, for example to 515, and the last box closes it above the door. The
  // only start is in the west room.
  void AddRooms(float doorWidth, float doorHeight = 220)
  {
    m_Level = {{"west", "east"}, {}, {}, {{-500, 100, 0}}, {{}, {}}};
    AddBox({-1000, 0, -20}, {0, 1000, 0});
    AddBox({0, 0, -20}, {1000, 1000, 0}, 1);
    AddBox({-15, 0, 0}, {15, 405, 400});
    AddBox({-15, 405 + doorWidth, 0}, {15, 1000, 400});
    AddBox({-15, 0, doorHeight}, {15, 1000, 400});
  }

  // Takes the mesh through the file format and back, so the tests also cover writing and reading.
  // The returned reference is valid until the next call.
  const NavMeshContainer& Bake()
  {
    return m_Mesh.emplace(ReadNavMeshFile(WriteNavMeshFile(BakeNavMesh(m_Level).value()), "baked.nav").value());
  }
  bool IsOnMesh(const hkvVec3& point) const { return m_Mesh->searchNearestPoint(point, 20).node.IsValid(); }

  LevelGeometry m_Level;
  std::optional<NavMeshContainer> m_Mesh;
};

TEST_F(NavMeshBakerTest, OnlyGroundThatACharacterCanReachIsKept)
{
  const struct
  {
    float width, height;
    bool isPassable;
  } kDoors[] = {{110, 220, true}, {60, 220, false}, {110, 170, false}};
  for (const auto& door : kDoors)
  {
    AddRooms(door.width, door.height);
    AddBox({-900, 600, 0}, {-600, 900, 250});
    Bake();
    EXPECT_EQ(IsOnMesh({500, 500, 0}), door.isPassable);
    EXPECT_FALSE(IsOnMesh({-750, 750, 250}) || IsOnMesh({-750, 750, 0})) << "on or in the cupboard";
    // The wall's face is at x -15, so this point is only 10 units from it. As IsOnMesh searches 20
    // units around, the mesh has to end farther away still.
    EXPECT_FALSE(IsOnMesh({-25, 200, 0})) << "beside the wall";
  }
  // The level still has the low door of the last row, which cuts off the east room. A start inside
  // that room must be enough to keep its ground.
  m_Level.starts.push_back({500, 500, 0});
  Bake();
  EXPECT_TRUE(IsOnMesh({500, 500, 0}));
}

TEST_F(NavMeshBakerTest, NodesAreSmallLieOnTheGroundAndBelongToTheirZone)
{
  AddRooms(110);
  // Builds ten stairs that overlap up to x 1000: the first begins at x 300 with height 18, the
  // last at x 570 with height 180.
  for (float step = 0; step < 10; ++step)
    AddBox({300 + 30 * step, 0, 0}, {1000, 300, 18 * (step + 1)}, 1);
  const NavMeshContainer& mesh = Bake();
  EXPECT_EQ(mesh.GetSector(1)->GetName(), "east");
  EXPECT_TRUE(IsOnMesh({800, 150, 180}));
  for (const NavMeshNode& node : mesh.GetNodes())
  {
    const hkvVec3& middle = node.middle;
    // Close to the border at x 0 a node may belong to either zone.
    EXPECT_TRUE(std::abs(middle.x) < 10 || node.id.GetSectorIndex() == (middle.x > 0 ? 1u : 0u));
    EXPECT_EQ(node.surfaceType, node.id.GetSectorIndex());
    // The height of the stair below the node: x 315 gives floor(45 / 30) = 1, so 18, and from x
    // 570 on it stays 180. The tolerance of 20 in the east is a little more than one stair, while
    // the flat west must fit almost exactly.
    const float ground = middle.y < 300 ? std::clamp(18 * std::floor((middle.x - 270) / 30), 0.0f, 180.0f) : 0.0f;
    EXPECT_NEAR(middle.z, ground, middle.x < 0 ? 0.01f : 20.0f) << middle.x << " " << middle.y;
    for (size_t k = 0; k < 3; ++k)
      EXPECT_LE(node.vertices[k].GetDistanceTo(node.vertices[(k + 1) % 3]), 250);
  }
}

TEST_F(NavMeshBakerTest, WaypointTablesKnowWallsAndTheWayRoundThem)
{
  AddRooms(110);
  // The manager is global and keeps this mesh until UnloadAll at the end of the test.
  VXaitMapNavmeshResourceManager::GlobalManager().Add("baked.nav", BakeNavMesh(m_Level).value());
  m_Level.waypoints[0] = {{1, {-500, 100, 0}}, {2, {500, 100, 0}}, {3, {-500, 460, 0}}, {4, {500, 460, 0}}};
  const std::string tables = WriteWaypointTables(m_Level, 0).value();
  // Reads the number behind the matching start tag, or returns -2 if there is no such entry. The
  // quotes around the IDs keep 1 from matching 12.
  const auto getValue = [&](const std::string& kind, int from, int to) {
    const std::string entry = kind + " fromWaypointUniqueID=\"" + std::to_string(from) + "\" toWaypointUniqueID=\"" +
                              std::to_string(to) + "\">";
    const size_t start = tables.find(entry);
    return start == std::string::npos ? -2.0f : std::stof(tables.substr(start + entry.size()));
  };
  EXPECT_EQ(getValue("Visibility", 1, 3), 1);
  EXPECT_EQ(getValue("Visibility", 1, 2), 0) << "through the wall";
  EXPECT_EQ(getValue("Visibility", 3, 4), 1) << "through the door";
  EXPECT_EQ(getValue("Reachability", 1, 1), 1);
  EXPECT_NEAR(getValue("Reachability", 1, 3), 360, 1);
  // The straight line of 1000 is blocked. Even the corner of the door at y 405 makes it 2 *
  // sqrt(500² + 305²), about 1171.
  EXPECT_GT(getValue("Reachability", 1, 2), 1150);
  EXPECT_EQ(getValue("Reachability", 2, 1), -2) << "is told once";

  HeardErrors errors;
  m_Level.waypoints[1] = {{5, {0, 200, 0}}};
  EXPECT_FALSE(WriteWaypointTables(m_Level, 1)) << "in the wall";
  EXPECT_EQ(errors.GetTexts().size(), 1u);
  VXaitMapNavmeshResourceManager::GlobalManager().UnloadAll();
}
