/*
 * Checks static mesh instances, line traces against instances and entities, and the wallmarks that
 * lie on such surfaces. AddFloor supplies a square floor of 200 units at a chosen height and tilt,
 * and Drop sends a trace straight down and turns the result into a height. The expected numbers
 * follow from the geometry of these floors. Wallmarks live in one global manager, so the tests
 * that create them also leave it empty.
 */
#include "Engine/Base/Vision.h"
#include "Engine/Scene/Loading/SceneLoader.h"
#include "Engine/Scene/Meshes/AnimConfig.h"
#include "Engine/Scene/Meshes/CollisionToolkit.h"
#include "Engine/Scene/Meshes/StaticMesh.h"
#include "Engine/Scene/Particles/Wallmark.h"
#include "tests/Support/ModelFixture.h"

namespace
{
class StaticMeshTest : public ModelFixture
{
protected:
  VisStaticMeshInstance_cl* AddFloor(float height, const hkvMat3& axes = {})
  {
    // The floor reaches from -100 to 100 along x and y. Repeated calls write the same model again,
    // so several floors can stand in one test.
    Write("floor.model", MakeFloor(200, {"left", "right"}));
    VisStaticMeshInstance_cl* floor = Add<VisStaticMeshInstance_cl>();
    floor->SetMesh(VStaticMesh::LoadFromFile("floor.model"));
    floor->SetTransform({axes, {0, 0, height}});
    return floor;
  }
};
using TraceTest = StaticMeshTest;
using WallmarkTest = StaticMeshTest;

// Traces a line from above the point to below it. Returns the height of the first hit, or -1.
float Drop(const hkvVec3& point, const VisBaseEntity_cl* ignored = nullptr, VisTraceLineInfo_t* hit = nullptr)
{
  // Callers who need more than the height pass their own hit. Otherwise a local one receives the
  // result.
  VisTraceLineInfo_t own;
  VisTraceLineInfo_t& info = hit ? *hit : own;
  // TraceLine returns true when nothing is in the way, and info.point is used just when it returns
  // false. The tests expect no surface below zero, so -1 cannot be mistaken for a height.
  const bool isFree = VisCollisionToolkit_cl::TraceLine(point, point - hkvVec3(0, 0, 1000), ignored, -1, 0, &info);
  return isFree ? -1.0f : info.point.z;
}
}

TEST_F(StaticMeshTest, StandsInTheLevelAsItsFileSays)
{
  Write("wall.model", MakeFloor(100));
  m_Folder.Write("hall.zone", R"(<ZoneObjects version="1" zone="hall"><Layer name="hall">
    <Object class="VisStaticMeshInstance_cl" id="7" model="wall.model" pos="10/0/0" ori="90/0/0" scale="2/1/1">
      <P n="CollisionMask" v="0"/><P n="LightmapTexture" v="Textures/ligh/hall.dds"/>
    </Object></Layer></ZoneObjects>)");
  VObjectLoader loader("hall.zone", nullptr);
  loader.CreateAllObjects();
  ASSERT_EQ(VisStaticMeshInstance_cl::GetInstances().size(), 1u);
  VisStaticMeshInstance_cl* wall = VisStaticMeshInstance_cl::GetInstances()[0];
  // Keeps the instance valid after DisposeObject, which takes it off the list of instances at
  // once.
  const VSmartPtr<VisTypedEngineObject_cl> holder(wall);
  ASSERT_TRUE(wall->GetMesh());
  EXPECT_EQ(wall->GetCollisionBitmask(), 0u);
  EXPECT_EQ(wall->m_Lightmap.GetFileName(), "Textures/ligh/hall.dds");
  // Scaling comes before turning. The wall's half size of 50 becomes 100 along its own x, which
  // the turn by 90 degrees lays along y. Its own y of 50 ends up along x, and the position of 10
  // moves -50 to 50 on to -40 to 60.
  ExpectNear(wall->GetBoundingBox().m_vMin, {-40, -100, 0});
  ExpectNear(wall->GetBoundingBox().m_vMax, {60, 100, 0});
  EXPECT_TRUE(m_Errors.GetTexts().empty());
  wall->DisposeObject();
  EXPECT_TRUE(VisStaticMeshInstance_cl::GetInstances().empty());
}

TEST_F(StaticMeshTest, EachSubmeshHasItsPlaceAndMask)
{
  VisStaticMeshInstance_cl* floor = AddFloor(30);
  // The mask is set on the instance but must reach the submesh instances, which keep their own.
  floor->SetVisibleBitmask(4);
  ASSERT_EQ(floor->GetSubmeshInstances().size(), 2u);
  const VisStaticSubmeshInstance_cl& right = floor->GetSubmeshInstances()[1];
  EXPECT_EQ(right.GetSurface()->GetName(), "right");
  EXPECT_EQ(right.m_VisibleBitmask, 4u);
  ExpectNear(right.GetBoundingBox().m_vMin, {-100, 0, 30});
  // A transformation with an unset position is refused as a whole, so the floor stays at its
  // height of 30.
  floor->SetTransform({{}, hkvVec3::Unset()});
  ExpectNear(floor->GetPosition(), {0, 0, 30});
}

TEST_F(TraceTest, FindsTheFirstSurfaceOnTheWay)
{
  AddFloor(0);
  const hkvMat3 steep = hkvEulerUtil::ConvertEulerToMat3_Deg(0, -45, 0);  // rises to the front
  VisStaticMeshInstance_cl* ramp = AddFloor(50, steep);
  VisTraceLineInfo_t hit;
  // The ramp rises one unit for each unit along x, so at x = 20 it is at 50 + 20 = 70. The line
  // starts at 300 and is 1000 long, which makes the fraction 230 / 1000 = 0.23.
  EXPECT_NEAR(Drop({20, 10, 300}, nullptr, &hit), 70, 0.01f);
  EXPECT_EQ(hit.object, ramp);
  EXPECT_NEAR(hit.fraction, 0.23f, 1e-4f);
  ExpectNear(hit.normal, hkvVec3(-1, 0, 1).GetNormalized());
  // The tilt shortens the ramp to 100 * cos 45 = 70.7 along x. At 90 the line misses it but still
  // meets the flat floor, which ends at 100. At 120 there is nothing.
  EXPECT_NEAR(Drop({90, 10, 300}), 0, 0.01f) << "beside the ramp";
  EXPECT_EQ(Drop({120, 10, 300}), -1);
  // An empty collision mask takes the ramp out of the way, and the floor below it is hit instead.
  ramp->SetCollisionBitmask(0);
  EXPECT_NEAR(Drop({20, 10, 300}), 0, 0.01f);
}

TEST_F(TraceTest, EntitiesCountByTheirAccuracy)
{
  Write("box.model", MakeBonedFloor());
  VisBaseEntity_cl* entity = AddAt<VisBaseEntity_cl>({0, 0, 40});
  entity->SetMesh(VDynamicMesh::LoadFromFile("box.model"));
  entity->SetOrientation({45, 0, 0});
  // Turned by 45 degrees, the square of 100 has its corners on the axes at 70.7. Its upright box
  // reaches 70.7 along x and y and so contains (60, 60), while the square itself does not.
  const hkvVec3 besideButInBox(60, 60, 100);
  // Before an accuracy is set, the entity counts as its bounding box.
  EXPECT_NEAR(Drop(besideButInBox), 40, 0.01f);
  entity->SetTraceAccuracy(VisBaseEntity_cl::kTrace_Mesh);
  EXPECT_EQ(Drop(besideButInBox), -1);
  EXPECT_NEAR(Drop({0, 20, 100}), 40, 0.01f);
  EXPECT_EQ(Drop({0, 20, 100}, entity), -1) << "ignored";

  const VSmartPtr<VisAnimConfig_cl> config = VisAnimConfig_cl::CreateSkeletalConfig(entity->GetMesh());
  // The bone's translation is a place in the world, so this half of the floor lies at 70 and not
  // at 40 + 70.
  config->GetFinalResult()->SetCustomBoneTranslation(1, {0, 0, 70});
  entity->SetAnimConfig(config);
  EXPECT_NEAR(Drop({0, 20, 100}), 70, 0.01f) << "where its bones are";
  entity->SetVisibleBitmask(0);
  EXPECT_EQ(Drop({0, 20, 100}), -1);
  // Made visible again, so that the next miss can come from the accuracy alone.
  entity->SetVisibleBitmask(1);
  entity->SetTraceAccuracy(VisBaseEntity_cl::kTrace_Nothing);
  EXPECT_EQ(Drop({0, 20, 100}), -1);
}

TEST_F(TraceTest, LooksOutOfTheBoxThatItStartsIn)
{
  VMeshData mesh = MakeFloor(100);
  // The box now reaches up to 200, although the floor itself lies at 0.
  mesh.boundingBox.m_vMax.z = 200;
  Write("person.model", mesh);
  VisBaseEntity_cl* person = Add<VisBaseEntity_cl>();
  person->SetMesh(VDynamicMesh::LoadFromFile("person.model"));
  // This line starts inside the box and must not hit it on the way out. The one from 300 enters
  // through the top at 200.
  EXPECT_EQ(Drop({0, 0, 100}), -1);
  EXPECT_NEAR(Drop({0, 0, 300}), 200, 0.01f);
}

TEST_F(WallmarkTest, LiesOnTheSurface)
{
  AddFloor(50, hkvEulerUtil::ConvertEulerToMat3_Deg(0, -45, 0));
  hkvVec3 position;
  hkvMat3 rotation;
  ASSERT_TRUE(VWallmarkManager::TryAlignWallmark({20, 0, 75}, {0, 0, 1}, 24, 10, 0, position, rotation));
  const hkvVec3 normal = hkvVec3(-1, 0, 1).GetNormalized();
  // The mark is moved from its point at 75 to the surface at 70, then lifted by one unit along the
  // surface's normal, not along the given direction.
  ExpectNear(position, hkvVec3(20, 0, 70) + normal);
  ExpectNear(rotation.GetColumn(0), normal);
  // The columns hold half the sizes: 24 / 2 = 12 and 10 / 2 = 5.
  EXPECT_NEAR(rotation.GetColumn(1).GetLength(), 12, 0.01f);
  EXPECT_NEAR(rotation.GetColumn(2).GetLength(), 5, 0.01f);
  // The surface is 50 below this point, which is too far for the mark to be put there.
  EXPECT_FALSE(VWallmarkManager::TryAlignWallmark({20, 0, 120}, {0, 0, 1}, 24, 24, 0, position, rotation));
}

TEST_F(WallmarkTest, FadesAndGoes)
{
  VWallmarkManager& manager = VWallmarkManager::GlobalManager();
  const VSmartPtr<VParticleWallmark> mark =
      manager.CreateWallmark(nullptr, 2, {}, {}, VColorRef(255, 255, 255, 200), 4.0f, 2.0f);
  const VSmartPtr<VParticleWallmark> poster = manager.CreateWallmark(nullptr, 2, {}, {}, {}, -1.0f, 0.0f);
  manager.Update(2.0f);
  // The mark lives for 4 seconds and fades during the last 2, so at 2 seconds it is still at full
  // strength. At 3 seconds half of the fading is left: 200 * 1 / 2 = 100.
  EXPECT_EQ(mark->GetColor().a, 200);
  manager.Update(1.0f);
  EXPECT_EQ(mark->GetColor().a, 100);
  manager.Update(1.0f);
  EXPECT_FALSE(mark->IsInScene());
  // A negative life time means that the mark stays until Remove is called.
  EXPECT_TRUE(poster->IsInScene());
  poster->Remove();
  EXPECT_TRUE(manager.GetWallmarks().empty());
}

TEST_F(WallmarkTest, KeepsTheNewestOfThoseThatNobodyHolds)
{
  VWallmarkManager& manager = VWallmarkManager::GlobalManager();
  const VSmartPtr<VParticleWallmark> held = manager.CreateWallmark(nullptr, 2, {}, {}, {}, 0.0f, 0.0f);
  for (int i = 0; i < 1000; ++i)
    manager.CreateWallmark(nullptr, 2, {static_cast<float>(i), 0, 0}, {}, {}, 0.0f, 0.0f);
  // The oldest mark would be the first to go, but the smart pointer protects it. Of the others,
  // the early ones make room for the newest.
  EXPECT_TRUE(held->IsInScene());
  EXPECT_LT(manager.GetWallmarks().size(), 300u);
  EXPECT_EQ(manager.GetWallmarks().back()->GetCenter().x, 999.0f);
  // The end of the world clears everything, held marks included.
  Vision::Callbacks.OnWorldDeInit.TriggerCallbacks();
  EXPECT_TRUE(manager.GetWallmarks().empty());
}
