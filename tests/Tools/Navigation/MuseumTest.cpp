// Tests the museum's collision and navigation mesh that the build has made.

#include "Engine/Base/Files/Files.h"
#include "Engine/Navigation/PathSearch.h"
#include "Game/App/GameModule.h"
#include "Tools/Navigation/LevelGeometry.h"
#include "tests/Engine/Physics/PhysicsTest.h"

#include <random>

// Lets a character capsule walk through the level's real triangles along paths found on its
// navigation mesh, so a mismatch between the two shows up as a stuck or misplaced capsule. The
// avatar is already created by its member initializer when the constructor body runs.
class MuseumTest : public PhysicsTest
{
protected:
  // The data directory must be added before the mesh and the level are read from it. A file that
  // is missing or can't be read ends the construction with the exception of value().
  MuseumTest()
  {
    Vision::RegisterModule(&GameModule);
    Vision::File.AddDataDirectory(VAEL_DATA);
    m_Mesh.emplace(ReadNavMeshFile(Vision::File.ReadAll("Museum/Nocturne.nav"), "Nocturne.nav").value());
    VMeshData solid;
    const LevelGeometry level = LevelGeometry::Load("Museum/Nocturne.xml").value();
    for (const auto& [a, b, c] : level.triangles)
    {
      for (const hkvVec3& corner : {a, b, c})
      {
        // Corners aren't shared: each gets its own vertex, and its index is the vertex count
        // before that vertex is added. The second triangle thus gets 3, 4 and 5.
        solid.indices.push_back(static_cast<uint32_t>(solid.vertices.size()));
        solid.vertices.emplace_back().position = corner;
      }
    }
    solid.submeshes.emplace_back().indexCount = static_cast<uint32_t>(solid.indices.size());
    m_Scenery.AddSolidBox({}, {})->SetMesh(VStaticMesh::CreateFromData("museum", std::move(solid)));

    m_Avatar->InitCapsule(118.4f, 30.8f, 10, 25, 75, 10);
    m_Avatar->SetOffset({0, 0, 100});
  }
  ~MuseumTest() override
  {
    // The module and the directory are registered globally, so they are removed in reverse order
    // for the tests that follow.
    Vision::File.RemoveDataDirectory(VAEL_DATA);
    Vision::UnregisterModule(&GameModule);
  }

  // The generator starts from a fixed seed, so the same mesh gives the same nodes in every run.
  const NavMeshNode& PickNode() { return m_Mesh->GetNodes()[m_Random() % m_Mesh->GetNodes().size()]; }

  // Moves both ends to the mesh within 60 units. If init refuses the request, no search runs, and
  // the caller learns of it from the result in the returned request, which Follow checks.
  SearchRequest Search(const hkvVec3& start, const hkvVec3& goal) const
  {
    SearchRequest request(m_Mesh->searchNearestPoint(start, 60), m_Mesh->searchNearestPoint(goal, 60), SearchConfig());
    PathSearchInstance search(100, *m_Mesh);
    if (search.init(request))
      search.run();
    return request;
  }

  // Runs along the path. Fails if the capsule needs 50 % more time than expected.
  void Follow(const SearchRequest& request)
  {
    constexpr float kStride = 450 * kStep;
    ASSERT_EQ(request.result, SearchResult::Found);
    m_Avatar->SetPosition(request.start.position);
    // The budget holds for the whole path, not for each point. A path of cost 900 takes 2 s at
    // speed 450, so the steps of 3 s are allowed, and 20 more for short paths.
    int stepsLeft = static_cast<int>(1.5f * request.path.back().cost / kStride) + 20;
    for (const SearchPathPoint& point : request.path)
    {
      // Only the horizontal distance decides whether a point is reached. Stopping within one
      // stride keeps the avatar from running back and forth over the point.
      for (hkvVec3 way = point.position - GetPosition(m_Avatar); std::hypot(way.x, way.y) > kStride;
           way = point.position - GetPosition(m_Avatar))
      {
        ASSERT_GT(--stepsLeft, 0) << "stuck before " << point.position.x << " " << point.position.y;
        Walk(m_Avatar, hkvVec3(way.x, way.y, 0).GetNormalized() * (kStride / kStep), 1);
      }
      // A running character leaves the ground a little on the way down the stairs.
      ASSERT_NEAR(GetPosition(m_Avatar).z, point.position.z - 10, 45) << point.position.x << " " << point.position.y;
    }
  }

  std::optional<NavMeshContainer> m_Mesh;
  vPhysXCharacterController* m_Avatar = AddController({});
  std::minstd_rand m_Random{1};
};

TEST_F(MuseumTest, EveryRoomAndTheMezzanineCanBeReachedFromTheStart)
{
  // Both gallery places lie in the same zone: the one at height 360 is on the mezzanine, the other
  // on the floor.
  const std::pair<const char*, hkvVec3> kPlaces[] = {{"foyer", {300, 400, 0}},       {"garden", {3450, 1180, 0}},
                                                     {"gallery", {3300, 2760, 360}}, {"gallery", {2000, 2800, 0}},
                                                     {"clock", {4850, 2120, 0}},     {"clock", {4070, 2200, 0}}};
  for (const auto& [zone, place] : kPlaces)
  {
    SCOPED_TRACE(zone);
    const SearchRequest request = Search({-1300, -1600, 0}, place);
    Follow(request);
    ASSERT_TRUE(request.goal.node.IsValid());
    EXPECT_EQ(m_Mesh->GetSector(static_cast<int>(request.goal.node.GetSectorIndex()))->GetName(), zone);
  }
}

TEST_F(MuseumTest, NoPathSnagsTheAvatarsCapsule)
{
  for (int i = 0; i < 300; ++i)
  {
    // The start is drawn in a statement of its own, since C++ doesn't fix the order in which two
    // arguments of one call are evaluated. A failed Follow returns only from itself, so the
    // remaining paths are still tried.
    const hkvVec3 start = PickNode().middle;
    Follow(Search(start, PickNode().middle));
  }
}

TEST_F(MuseumTest, RunningIntoEverythingNeverLeadsOutOfTheRoomsOrIntoAWall)
{
  for (int run = 0; run < 300; ++run)
  {
    m_Avatar->SetPosition(PickNode().middle + hkvVec3(0, 0, 20));
    for (int leg = 0; leg < 4; ++leg)
    {
      const float angle = static_cast<float>(m_Random() % 360) / kDegreesPerRadian;
      // The legs follow on from each other without a new start. The last is four times as fast, to
      // press the capsule harder against whatever it meets.
      Walk(m_Avatar, hkvVec3(std::cos(angle), std::sin(angle), 0) * (leg == 3 ? 2000.0f : 500.0f), 40);
      const hkvVec3 at = GetPosition(m_Avatar);
      SCOPED_TRACE(testing::Message() << "run " << run << " at " << at.x << " " << at.y << " " << at.z);
      ASSERT_GT(at.z, -1);
      ASSERT_TRUE(m_Mesh->searchNearestPoint(at, 300).node.IsValid());
      // The segment is 159.2 - 40.8 = 118.4 long, as in InitCapsule, but the radius is 28 instead
      // of 30.8. Merely touching a wall therefore doesn't count as being inside it.
      ASSERT_EQ(GetScene().overlapCapsuleShapes({at + hkvVec3(0, 0, 40.8f), at + hkvVec3(0, 0, 159.2f), 28},
                                                {.staticOnly = true}),
                0);
    }
  }
}
