/*
 * Asks the physics scene for rays, overlaps, sweeps and the ground, and compares its answers with
 * places worked out from the boxes in each test. Fractions run from 0 at the start of a way to 1
 * at its end, so a sphere sweep that meets nothing gives 1. The last test asks from four threads
 * while the main thread changes the scene.
 */
#include "tests/Engine/Physics/PhysicsTest.h"

#include <atomic>
#include <thread>

using QueriesTest = PhysicsTest;

TEST_F(QueriesTest, ARayDescribesTheNearestShapeThatItsFilterAdmits)
{
  const VisStaticMeshInstance_cl* wall = m_Scenery.AddSolidBox({500, -100, 0}, {520, 100, 300}, "meta_hall_plate");
  const vPhysXRigidBody* crate = AddBox({300, 0, 0});
  const vPhysXCharacterController* guard = AddController({100, 0, 0});
  const struct
  {
    NxQueryFilter filter;
    float x;
    VisHitType type;
    const VisTypedEngineObject_cl* object;
    const char* surface;
  } kCases[] = {{{}, 70, VisHitType::Character, guard->GetOwner(), ""},
                {{.mask = kCollisionMask_Ground}, 270, VisHitType::EntityBody, crate->GetOwner(), ""},
                {{.ignoredObjects = {guard->GetOwner()}}, 270, VisHitType::EntityBody, crate->GetOwner(), ""},
                {{.staticOnly = true}, 500, VisHitType::StaticMesh, wall, "meta_hall_plate"}};
  // The guard's surface is at 100 - 30, the crate's at 300 - 30 and the wall's at 500. As the ray
  // is 1000 long, the fraction for the guard is 0.07.
  for (const auto& row : kCases)
  {
    const auto hit = GetScene().raycastClosestShape({0, 0, 50}, {1000, 0, 50}, row.filter);
    ASSERT_TRUE(hit);
    EXPECT_NEAR_POINT(hit->point, hkvVec3(row.x, 0, 50), 1.0f);
    EXPECT_NEAR_POINT(hit->normal, hkvVec3(-1, 0, 0), 0.05f);
    EXPECT_NEAR(hit->fraction, row.x / 1000, 0.001f);
    EXPECT_EQ(hit->type, row.type);
    EXPECT_EQ(hit->object, row.object);
    EXPECT_EQ(hit->surfaceName, row.surface);
  }
}

TEST_F(QueriesTest, VeryLongRaysStayExactAndSenselessOnesHitNothing)
{
  m_Scenery.AddSolidBox({500, -100, 0}, {520, 100, 300});
  // Floats near 1e7 are a whole unit apart, yet the point has to be right to 0.1.
  EXPECT_NEAR_POINT(GetScene().raycastClosestShape({0, 0, 50}, {1e7f, 0, 50}, {}).value().point, hkvVec3(500, 0, 50),
                    0.1f);
  EXPECT_FALSE(GetScene().raycastClosestShape({500, 0, 50}, {500, 0, 50}, {}));
  EXPECT_FALSE(GetScene().raycastClosestShape({0, 0, 50}, hkvVec3::Unset(), {}));
  // The ends are valid floats, but their distance of 6e38 is beyond the greatest float.
  EXPECT_FALSE(GetScene().raycastClosestShape({-3e38f, 0, 50}, {3e38f, 0, 50}, {}));
  EXPECT_EQ(GetScene().overlapSphereShapes({hkvVec3::Unset(), 10}, {}), 0);
  EXPECT_EQ(GetScene().linearSphereSweep({{0, 0, 50}, 10}, hkvVec3::Unset(), {}), 1.0f);
}

TEST_F(QueriesTest, AStaticMeshCollidesWhereItIsAndWhileItIsSolid)
{
  VisStaticMeshInstance_cl* block = m_Scenery.AddSolidBox({0, 0, 0}, {100, 100, 100});
  const auto getTop = [this](float x) {
    const auto hit = GetScene().raycastClosestShape({x, 50, 1000}, {x, 50, -10}, {});
    // Tops lie at 100 or 300 here, so -1 can only mean no hit.
    return hit ? std::round(hit->point.z) : -1.0f;
  };
  EXPECT_EQ(getTop(50), 100);
  // Mirrors and stretches x to 800 to 1000 and the height to 300, so a ray at 820 meets the block
  // where its own x is 90.
  block->SetTransform({hkvMat3({-2, 0, 0}, {0, 1, 0}, {0, 0, 3}), {1000, 0, 0}});
  EXPECT_EQ(getTop(50), -1);
  EXPECT_EQ(getTop(820), 300);
  block->SetSolid(false);
  EXPECT_EQ(getTop(820), -1);
  block->SetSolid(true);
  m_Physics.ClearCookedMeshCache();
  EXPECT_EQ(getTop(820), 300);
  block->DisposeObject();
  EXPECT_EQ(getTop(820), -1);
}

TEST_F(QueriesTest, AGapOfAMillimetreIsNoOverlap)
{
  m_Scenery.AddSolidBox({100, -1800, 0}, {120, 1800, 450});
  AddBox({-130, 0, 0}, PhysicsMode::Static, {60, 600, 300});
  for (const float side : {1.0f, -1.0f})
  {
    // The walls face each other at 100 and -100. A radius of 30.9 leaves 0.1 free at a distance of
    // 31 and reaches 0.2 in at 30.7.
    for (const auto& [distance, count] : {std::pair(31.0f, 0), std::pair(30.7f, 1)})
    {
      const float x = side * (100 - distance);
      EXPECT_EQ(GetScene().overlapCapsuleShapes({{x, 7, 40}, {x, 7, 160}, 30.9f}, {}), count) << x;
      EXPECT_EQ(GetScene().overlapSphereShapes({{x, 7, 40}, 30.9f}, {}), count) << x;
      EXPECT_EQ(GetScene().overlapOBBShapes({{x, 7, 80}, {30.9f, 10, 10}, {}}, {}), count) << x;
    }
  }
  EXPECT_EQ(GetScene().overlapCapsuleShapes({{-110, 0, 50}, {110, 0, 50}, 5}, {}, 256), 2);
}

TEST_F(QueriesTest, SweepsStopAtTheFirstShapeOrAtOnceInsideOne)
{
  m_Scenery.AddSolidBox({100, -100, 0}, {120, 100, 300});
  // The sphere touches when its middle has gone 80 of 200.
  EXPECT_NEAR(GetScene().linearSphereSweep({{0, 0, 100}, 20}, {200, 0, 0}, {}), 0.4f, 0.002f);
  EXPECT_EQ(GetScene().linearSphereSweep({{0, 0, 100}, 20}, {-200, 0, 0}, {}), 1.0f);
  // Starts 10 inside the wall and gets no way at all, though it moves out.
  EXPECT_EQ(GetScene().linearSphereSweep({{90, 0, 100}, 20}, {-200, 0, 0}, {}), 0.0f);
  const auto hits = GetScene().linearCapsuleSweep({{0, 0, 50}, {0, 0, 150}, 20}, {200, 0, 0}, {});
  ASSERT_FALSE(hits.empty());
  EXPECT_NEAR(hits.front().point.x, 100, 0.2f);
  EXPECT_EQ(GetScene().linearCapsuleSweep({{90, 0, 50}, {90, 0, 150}, 20}, {-50, 0, 0}, {}).at(0).point,
            hkvVec3(90, 0, 50));
}

TEST_F(QueriesTest, TheGroundIsTheHighestFloorOnTheWayDownAndNeverALowCeiling)
{
  m_Scenery.AddFloor();
  m_Scenery.AddSolidBox({-100, -100, 220}, {100, 100, 225});
  m_Scenery.AddSolidBox({300, -100, 0}, {400, 100, 80});
  AddBox({600, 0, 0}, PhysicsMode::Kinematic);
  const auto findGround = [this](float x, float z) {
    // The capsule's lower end starts at z + 100 and sinks by 100 to z. At z = 20 it stops 20 above
    // the floor and finds nothing.
    return GetScene().FindGround({{x, 0, z + 115}, {x, 0, z + 235}, 15}, {0, 0, -100});
  };
  // The slab at 220 lies within the capsule's start, 100 to 250, and must not pass for ground.
  EXPECT_NEAR(findGround(0, 0).value().z, 0, 0.1f);
  EXPECT_NEAR(findGround(350, 0).value().z, 80, 0.1f);
  EXPECT_NEAR(findGround(600, 0).value().z, 0, 0.1f);
  EXPECT_FALSE(findGround(900, 20));
}

TEST_F(QueriesTest, TheDebugRenderableShowsShapesOnlyWhileItIsSwitchedOn)
{
  m_Scenery.AddFloor();
  AddBox({0, 0, 0});
  RunSteps(2);
  EXPECT_TRUE(GetScene().getDebugRenderable().lines.empty());
  GetScene().SetVisualizationScale(1.0f);
  const NxDebugRenderable renderable = GetScene().getDebugRenderable();
  EXPECT_EQ(renderable.GetWireframe().size(), 12u * 3 + 12);
  EXPECT_FALSE(renderable.points.empty());
}

TEST_F(QueriesTest, RaysFromFourThreadsAreRightWhileTheWorldChanges)
{
  m_Scenery.AddFloor();
  for (int i = 0; i < 50; ++i)
    m_Scenery.AddSolidBox({30.0f * static_cast<float>(i), 0, 0},
                          {30.0f * static_cast<float>(i + 1), 50, static_cast<float>(i + 1)});
  RunSteps();
  std::atomic<bool> isOver = false;
  std::atomic<int> wrongAnswers = 0;
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i)
    threads.emplace_back([&] {
      for (int n = 0; n < 500 || !isOver; ++n)
      {
        // The box of a column is 30 wide and column + 1 high, so a ray 11 units into it must end
        // at that height.
        const float column = static_cast<float>(n % 50), x = 30 * column + 11;
        // Crates and controllers come and go meanwhile, but staticOnly keeps them out of the
        // answer.
        const auto hit = GetScene().raycastClosestShape({x, 20, 500}, {x, 20, -100}, {.staticOnly = true});
        wrongAnswers += !hit || std::abs(hit->point.z - column - 1) > 0.1f;
      }
    });
  for (int frame = 0; frame < 60; ++frame)
  {
    vPhysXRigidBody* crate = AddBox({25.0f * static_cast<float>(frame), 20, 150});
    Walk(AddController({25.0f * static_cast<float>(frame), -200, 0}), {0, 300, 0}, 1);
    crate->SetGroup(kCollisionGroup_Debris);
    if (frame % 2 == 0)
      crate->GetOwner()->DisposeObject();
  }
  // Set before joining, or the threads would run on for ever.
  isOver = true;
  for (std::thread& thread : threads)
    thread.join();
  EXPECT_EQ(wrongAnswers, 0);
}
