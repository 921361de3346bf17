/*
 * Drops, pushes and places rigid bodies in a physics scene and checks where they end up, how fast
 * they move and which partners they report. Each test adds bodies through the fixture, changes
 * them through the component or its actor, advances time with RunSteps and then reads the
 * position, the velocity or the entity's m_Partners. Lengths are in hundredths of a metre with z
 * upwards. The expected numbers rest on default boxes 60 high and, unless a test passes another
 * length, on steps of 1/60 second.
 */
#include "Engine/Base/Files/Files.h"
#include "tests/Engine/Physics/PhysicsTest.h"
#include "tests/Support/HeardErrors.h"
#include "tests/Support/TempFolder.h"

using RigidBodyTest = PhysicsTest;

TEST_F(RigidBodyTest, AStackOfCratesComesToRestAndFallsWhenItsBaseGoes)
{
  const VisStaticMeshInstance_cl* floor = m_Scenery.AddFloor();
  // The gaps below the crates are 5, 10 and 10, so the lowest one lands first and the floor
  // becomes its first partner. At rest the crates stand at 0, 60 and 120.
  const vPhysXRigidBody* crates[] = {AddBox({0, 0, 5}), AddBox({5, 0, 75}), AddBox({0, 5, 145})};
  RunSteps(300);
  EXPECT_NEAR_POINT(GetPosition(crates[2]), hkvVec3(0, 5, 120), 5.0f);
  EXPECT_TRUE(crates[2]->GetActor()->IsSleeping());
  EXPECT_EQ(GetEntity(crates[0]).m_Partners.at(0), floor);
  EXPECT_LE(GetEntity(crates[0]).m_Partners.size(), 6u) << "only the beginning of a touch is reported";

  // The upper crates are asleep by now, so removing the base must also wake them. The top one then
  // sinks by one crate, from 120 to 60.
  crates[0]->GetOwner()->DisposeObject();
  RunSteps(120);
  EXPECT_NEAR(GetPosition(crates[2]).z, 60, 1.5f);
}

TEST_F(RigidBodyTest, ADisabledBodyResumesAsItWas)
{
  vPhysXRigidBody *asleep = AddBox({0, 0, 0}), *held = AddBox({200, 0, 0}), *flying = AddBox({400, 0, 0});
  asleep->GetActor()->PutToSleep();
  held->GetActor()->RaiseBodyFlag(NX_BF_KINEMATIC);
  flying->GetActor()->SetLinearVelocity({600, 0, 0});
  // The first pass runs ten steps disabled, the second ten steps enabled. Only the second may move
  // the flying body: 600 / 60 * 10 = 100, from 400 to 500. The sleeping and kinematic states must
  // be readable in both passes.
  for (const bool enabled : {false, true})
  {
    for (vPhysXRigidBody* body : {asleep, held, flying})
      body->SetEnabled(enabled);
    EXPECT_TRUE(asleep->GetMotionState().isSleeping);
    EXPECT_TRUE(held->GetMotionState().isKinematic);
    RunSteps(10);
  }
  EXPECT_NEAR_POINT(GetPosition(asleep), hkvVec3(0, 0, 0), 0.01f);
  EXPECT_NEAR_POINT(GetPosition(held), hkvVec3(200, 0, 0), 0.01f);
  EXPECT_NEAR(GetPosition(flying).x, 500, 2);
}

TEST_F(RigidBodyTest, FallsAlikeAtAnyFrameRateAndTickCount)
{
  // Each row simulates one second, since it runs as many frames as there are in a second, so all
  // rows must fall equally far.
  const struct
  {
    int frames;
    int ticks;
  } kCases[] = {{60, 60}, {30, 60}, {5, 60}, {144, 60}, {600, 600}};
  for (const auto& row : kCases)
  {
    m_Physics.SetPhysicsTickCount(row.ticks);
    vPhysXRigidBody* crate = AddBox({0, 0, 0});
    for (int frame = 0; frame < row.frames; ++frame)
    {
      const float before = GetPosition(crate).z;
      RunSteps(1, 1.0f / static_cast<float>(row.frames));
      // At 144 frames and 60 ticks a tick comes only every 2.4 frames, so the position has to
      // advance between ticks too. The first four frames are exempt.
      ASSERT_TRUE(frame < 4 || GetPosition(crate).z < before) << "it moves in every frame";
    }
    EXPECT_NEAR(GetPosition(crate).z, -485, 12) << row.frames;
    crate->GetOwner()->DisposeObject();
  }
}

TEST_F(RigidBodyTest, EachForceModeChangesTheVelocityInItsOwnWay)
{
  // With a mass of 12 and a step of 1/60 second, 720 gives 720 / 12 = 60 as an impulse, 720 as a
  // change of velocity, 720 / 12 / 60 = 1 as a force and 720 / 60 = 12 as an acceleration.
  const std::pair<NxForceMode, float> kCases[] = {
      {NX_IMPULSE, 60}, {NX_VELOCITY_CHANGE, 720}, {NX_FORCE, 1}, {NX_ACCELERATION, 12}};
  for (const auto& [mode, speed] : kCases)
  {
    NxActor* actor = AddBox({0, 1000.0f * static_cast<float>(mode), 0})->GetActor();
    actor->RaiseBodyFlag(NX_BF_DISABLE_GRAVITY);
    // The body sleeps first, so AddForce has to wake it. Two steps follow, but the force may act
    // in one only: acting in both, NX_FORCE would give 2 and NX_ACCELERATION 24.
    actor->PutToSleep();
    actor->AddForce({720, 0, 0}, mode);
    RunSteps(2);
    EXPECT_NEAR_POINT(actor->GetLinearVelocity(), hkvVec3(speed, 0, 0), 0.01f * speed);
  }
}

TEST_F(RigidBodyTest, AReleasedBodyFliesOnUnlessItsLastMoveWasAJump)
{
  // At 60 steps a second, 600 means 10 units a step and is kept on release. 9000 means 150 units a
  // step, which counts as a jump and leaves no sideways speed. In both cases gravity must act
  // again.
  for (const auto& [speed, kept] : {std::pair(600.0f, 600.0f), std::pair(9000.0f, 0.0f)})
  {
    vPhysXRigidBody* grenade = AddBox({0, speed, 0}, PhysicsMode::Kinematic);
    Walk(grenade, {speed, 0, 0}, 3);
    grenade->GetActor()->ClearBodyFlag(NX_BF_KINEMATIC);
    RunSteps();
    EXPECT_NEAR(grenade->GetVelocity().x, kept, 2);
    EXPECT_LT(grenade->GetVelocity().z, -10);
  }
}

TEST_F(RigidBodyTest, GroupsDecideWhatAFallingBodyLandsOn)
{
  m_Scenery.AddFloor();
  const struct
  {
    int group;
    float start;
    bool touchesController;
    bool touchesFloor;
  } kCases[] = {{kCollisionGroup_Grenade, 200, true, true},
                {kCollisionGroup_Grenade, 100, false, true},  // a grenade starts inside the capsule
                {kCollisionGroup_Debris, 200, false, true},
                {kCollisionGroup_None, 200, false, false}};
  for (const auto& row : kCases)
  {
    // The index of the row sets the lane, 400 units apart, so guards and bodies of earlier rows,
    // which stay in the scene, do not interfere.
    const float y = 400.0f * static_cast<float>(&row - kCases);
    const vPhysXCharacterController* guard = AddController({0, y, 0});
    vPhysXRigidBody* body = AddBox({15, y, row.start}, PhysicsMode::Dynamic, {10, 10, 10});
    body->SetGroup(row.group);
    RunSteps(120);
    EXPECT_EQ(std::ranges::count(GetEntity(body).m_Partners, guard->GetOwner()) > 0, row.touchesController) << y;
    // The floor is judged by height alone: a body that passes through it is far below -10 after
    // two seconds.
    EXPECT_EQ(GetPosition(body).z > -10, row.touchesFloor) << y;
    EXPECT_NEAR_POINT(GetPosition(guard), hkvVec3(0, y, 0), 0.1f);
  }
}

TEST_F(RigidBodyTest, AFastSmallBodyDoesNotPassAWall)
{
  m_Scenery.AddSolidBox({300, -500, -500}, {301, 500, 500});
  vPhysXRigidBody* grenade = AddBox({0, 0, 0}, PhysicsMode::Dynamic, {8, 8, 8});
  // This is about 67 units a step, while the wall is 1 thick and the box 8 wide. Checked only at
  // the ends of steps, the box would be at 267 and then at 333, and never touch the wall.
  grenade->GetActor()->SetLinearVelocity({4000, 0, 0});
  RunSteps(20);
  EXPECT_LT(GetPosition(grenade).x, 300);
  EXPECT_FALSE(GetEntity(grenade).m_Partners.empty());
}

TEST_F(RigidBodyTest, ABodyBelowTheWorldSleepsUnseenUntilItIsPlacedAgain)
{
  // The crate starts just above -10000 and would fall hundreds of units in the 60 steps, yet it
  // must stop within 10 units below that height and no longer be found by queries.
  vPhysXRigidBody* crate = AddBox({0, 0, -9990});
  RunSteps(60);
  EXPECT_TRUE(crate->GetActor()->IsSleeping());
  EXPECT_GT(GetPosition(crate).z, -10010);
  EXPECT_EQ(GetScene().overlapSphereShapes({{0, 0, -10000}, 100}, {}), 0);
  crate->SetPosition({});
  // Unset vectors must not spoil the placement just made, so the sphere around the origin still
  // finds one shape.
  crate->GetActor()->SetGlobalPosition(hkvVec3::Unset());
  crate->GetActor()->SetLinearVelocity(hkvVec3::Unset());
  RunSteps();
  EXPECT_EQ(GetScene().overlapSphereShapes({{}, 100}, {}), 1);
}

TEST_F(RigidBodyTest, AContactReceiverMayRemoveItsPartner)
{
  const vPhysXRigidBody *first = AddBox({0, 0, 0}), *second = AddBox({59, 0, 0});
  // The entity is fetched before the steps, because the body it is reached through goes away with
  // it during the contact report.
  const ContactListener& secondEntity = GetEntity(second);
  // The boxes overlap by 1, so they touch at once. The handler disposes of the second entity in
  // the middle of reporting, and that entity must not hear of the contact afterwards.
  GetEntity(first).m_OnContact = [](const vPhysXContactReport& report) {
    report.partners[1].object->GetOwner()->DisposeObject();
  };
  RunSteps(2);
  EXPECT_TRUE(secondEntity.IsDisposed());
  EXPECT_TRUE(secondEntity.m_Partners.empty());
}

TEST_F(RigidBodyTest, AnEntityWithoutABodyMovesByItsDeltaDirectly)
{
  VisBaseEntity_cl* entity = AddEntity({1, 2, 3});
  // The delta is used up by the first step: after two steps x is 11, not 21.
  entity->SetMotionDeltaUser({10, 0, 0});
  RunSteps(2);
  EXPECT_EQ(entity->GetPosition(), hkvVec3(11, 2, 3));
}

TEST_F(RigidBodyTest, TakesItsShapeFromTheModelOrAFile)
{
  const TempFolder folder;
  const HeardErrors errors;
  VMeshData wedge = MakeBoxMeshData({-50, -50, 0}, {50, 50, 100}, "wood_wedge");
  // The top now slopes from 20 at x = -50 to 100 at x = 50, so it is 60 high in the middle, or 120
  // after scaling.
  for (VMeshVertex& vertex : wedge.vertices)
    vertex.position.z *= vertex.position.x > 0 ? 1.0f : 0.2f;
  const std::vector<uint8_t> file = MakeMeshFile(wedge);
  folder.Write("wedge.model", {reinterpret_cast<const char*>(file.data()), file.size()});
  folder.Write("two.xml", R"(<shapes><body shape="sphere" radius="10" at="0 0 30"/>
                                     <body shape="box" size="10 10 10" at="40 0 0"/></shapes>)");
  Vision::File.AddDataDirectory(folder.GetPath());
  // The box and the sphere enclose the whole model and reach 200, while hull and mesh follow the
  // slope to 120. Only the kinematic mesh names its surface. The sphere in two.xml ends at 30 + 10
  // = 40, scaled to 80, and its box lies beside the ray. A missing file falls back to the model's
  // shape at 120.
  const struct
  {
    PhysicsGeometry geometry;
    PhysicsMode mode;
    const char* file;
    float top;  // height of the body's top at the origin; the entity is scaled by 2
    const char* surface;
  } kCases[] = {{PhysicsGeometry::Box, PhysicsMode::Dynamic, "", 200, ""},
                {PhysicsGeometry::Sphere, PhysicsMode::Dynamic, "", 200, ""},
                {PhysicsGeometry::Hull, PhysicsMode::Dynamic, "", 120, ""},
                {PhysicsGeometry::Mesh, PhysicsMode::Kinematic, "", 120, "wood_wedge"},
                {PhysicsGeometry::Mesh, PhysicsMode::Dynamic, "", 120, ""},
                {PhysicsGeometry::File, PhysicsMode::Dynamic, "two.xml", 80, ""},
                {PhysicsGeometry::File, PhysicsMode::Dynamic, "missing.xml", 120, ""}};
  for (const auto& row : kCases)
  {
    VisBaseEntity_cl* entity = AddEntity({});
    entity->SetMesh(VDynamicMesh::LoadFromFile("wedge.model"));
    entity->SetScaling({2, 2, 2});
    auto* body = new vPhysXRigidBody;
    // Geometry, mode and file name are set before AddComponent, and the ray is cast right after it
    // without a step in between.
    body->m_Geometry = row.geometry;
    body->m_MotionType = row.mode;
    body->m_FileName = row.file;
    entity->AddComponent(body);
    const auto hit = GetScene().raycastClosestShape({0, 1, 500}, {0, 1, 0}, {});
    EXPECT_NEAR(hit.value().point.z, row.top, 1.5f) << "row " << &row - kCases;
    EXPECT_EQ(hit->surfaceName, row.surface);
    if (row.geometry == PhysicsGeometry::Box)
    {
      EXPECT_NEAR(body->GetActor()->GetMass(), 80, 0.01f) << "8 cubic metres at the default density";
    }
    entity->DisposeObject();
  }
  // Only the row with the missing file may report an error.
  EXPECT_EQ(errors.GetTexts().size(), 1u);
  Vision::File.RemoveDataDirectory(folder.GetPath());
}
