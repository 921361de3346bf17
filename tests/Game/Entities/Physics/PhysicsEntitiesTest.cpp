/*
 * Checks entities that own a physics body: crates, sound traps and blockers. They are loaded from
 * XML text above a floor, time is run, and the outcome is read from the entity, its actor or a ray
 * cast into the physics scene. Saves go through one exchange routine for both directions, so a
 * state can be taken, the object changed and the state put back. The remaining checks cover
 * collision sounds, hidden layers and archives of older versions.
 */
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Physics/Actor.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Engine/Scene/Messages.h"
#include "Game/Entities/Physics/VaelPhysXEntity.h"
#include "Game/Entities/Physics/VaelPhysicBlocker.h"
#include "Game/Entities/VaelSoundTrap.h"
#include "Game/World/ObjectKinds.h"
#include "Game/World/Saves/ObjectState.h"
#include "Game/World/Saves/SaveStream.h"
#include "tests/Support/GameTest.h"
#include "tests/Support/PhysicsScenery.h"
#include "tests/Support/SoundProject.h"

class PhysicsEntitiesTest : public GameTest
{
protected:
  PhysicsEntitiesTest()
  {
    // The cube stands on its origin, so an entity's z is the height of its underside and a crate
    // at rest is at z = 0.
    VMeshData cube = MakeBoxMeshData({-30, -30, 0}, {30, 30, 60});
    const std::vector<uint8_t> file = MakeMeshFile(cube);
    m_Data.Write("cube.model", {reinterpret_cast<const char*>(file.data()), file.size()});
    m_Scenery.AddFloor();
  }

  VaelPhysXEntity* LoadCrate(float height)
  {
    LoadObjects(FormatString(R"(<Object class="VaelPhysXEntity" id="10" model="cube.model" pos="0/0/%g">
                             <P n="m_fMass" v="12"/><P n="CollisionSoundEventName" v="knock"/></Object>)",
                             height));
    return Find<VaelPhysXEntity>("10");
  }

  // Returns the collision group of the object that stands on the floor at x.
  static int GetGroupAt(float x)
  {
    // The ray ends at a height of 10, above the floor, so an empty place gives
    // kCollisionGroup_None and not the floor's group. The mask lets it hit every group.
    const auto hit = vPhysXModule::Get()->GetNxScene()->raycastClosestShape({x, 0, 500}, {x, 0, 10}, {.mask = ~0u});
    return hit ? hit->group : kCollisionGroup_None;
  }

  static void ExchangeState(VaelSaveGame& stream, VisTypedEngineObject_cl& object)
  {
    // Only objects with a place in the scene have a transform. The order of the three parts must
    // stay the same, since saving and restoring both run through here.
    if (auto* placed = VCast<VisObject3D_cl>(&object))
      ExchangeTransform(stream, *placed);
    ExchangeActivity(stream, object);
    ExchangeOwnState(stream, object);
  }
  static std::vector<uint8_t> Save(VisTypedEngineObject_cl& object)
  {
    VaelSaveGame stream;
    ExchangeState(stream, object);
    return stream.TakeData();
  }
  static void Restore(VisTypedEngineObject_cl& object, const std::vector<uint8_t>& state)
  {
    VaelSaveGame stream(state);
    ExchangeState(stream, object);
    // All bytes must be used and none be missing, which shows that reading takes exactly what
    // writing produced.
    EXPECT_TRUE(stream.GetRemaining() == 0 && !stream.HasOverrun());
  }

  PhysicsScenery m_Scenery;
};

TEST_F(PhysicsEntitiesTest, ACrateOfALevelSleepsUntilItIsWoken)
{
  VaelPhysXEntity* crate = LoadCrate(100);
  EXPECT_EQ(crate->GetComponents().GetCount(), 1);
  EXPECT_EQ(crate->GetActor()->GetMass(), 12);
  RunSeconds(0.5f);
  // It hangs 100 units above the floor and has not fallen, because a loaded body starts asleep.
  EXPECT_EQ(crate->GetPosition().z, 100);
  crate->MakeKinematic();
  crate->SetPosition({500, 0, 200});
  RunSeconds(0.5f);
  // Moving the entity while it is kinematic has to carry its body along.
  EXPECT_EQ(GetGroupAt(500), kCollisionGroup_DynamicBody);
  crate->MakeDynamic();
  RunSeconds(2.0f);
  EXPECT_LT(crate->GetPosition().GetDistanceTo({500, 0, 0}), 5.0f);
}

TEST_F(PhysicsEntitiesTest, ACrateThatLeavesTheWorldStopsThinking)
{
  // Close enough to the lower end of the world that one second of falling crosses it.
  VaelPhysXEntity* crate = LoadCrate(-9900);
  crate->MakeDynamic();
  RunSeconds(1.0f);
  EXPECT_TRUE(crate->GetActor()->IsSleeping());
  EXPECT_FALSE(crate->GetThinkFunctionStatus());
}

TEST_F(PhysicsEntitiesTest, ACollisionSoundsWhenFastAndDynamicAtMostTwiceASecond)
{
  const TestSoundProject sounds(R"(<event name="knock"><stage><sound wave="sine" seconds="1"/></stage></event>)");
  VaelPhysXEntity* crate = LoadCrate(100);
  // Reports a contact by hand and tells whether it made a sound. Earlier sounds are stopped first,
  // so that a playing event can only come from this contact. The crate is put to sleep afterwards,
  // or it would move on and have real contacts.
  const auto collide = [&](float secondsLater, float speed) {
    RunSeconds(secondsLater);
    VSoundManager::GlobalManager().StopAll();
    crate->GetActor()->SetLinearVelocity({speed, 0, 0});
    const vPhysXContactReport report;
    VisGame_cl::SendMsg(crate, VAEL_MSG_CONTACT, reinterpret_cast<intptr_t>(&report), kContactReportSize);
    crate->GetActor()->PutToSleep();
    return !VSoundManager::GlobalManager().GetPlayingEvents().empty();
  };
  EXPECT_FALSE(collide(1.0f, 19));
  // Sounds with no wait at all, so the slow contact before it did not start the pause.
  EXPECT_TRUE(collide(0.0f, 21));
  EXPECT_FALSE(collide(0.4f, 100));
  // Now 0.6 seconds after the last sound. The silent contact in between did not start the pause
  // again.
  EXPECT_TRUE(collide(0.2f, 100));
  crate->MakeKinematic();
  EXPECT_FALSE(collide(1.0f, 100));

  // The last contact left no sound playing. A fall of 1 m takes about 0.45 seconds, so the crate
  // lands just within the half second.
  crate->MakeDynamic();
  RunSeconds(0.5f);
  EXPECT_EQ(VSoundManager::GlobalManager().GetPlayingEvents().size(), 1u) << "a real fall of 1 m";
}

TEST_F(PhysicsEntitiesTest, ASaveKeepsTheFlightOrTheSleepOfABody)
{
  VaelPhysXEntity* crate = LoadCrate(400);
  const std::vector<uint8_t> asleep = Save(*crate);
  crate->GetActor()->SetLinearVelocity({200, 0, 0});
  crate->GetActor()->SetAngularVelocity({0, 0, 2});
  // The state is saved in the middle of the flight. The next 16 frames give the reference that the
  // restored flight must repeat.
  RunFrames(16);
  const std::vector<uint8_t> flying = Save(*crate);
  RunFrames(16);
  const hkvVec3 position = crate->GetPosition(), direction = crate->GetDirection();

  Restore(*crate, asleep);
  RunFrames(16);
  // Compared exactly: a body restored as sleeping must not move at all, although it was flying
  // just before.
  EXPECT_EQ(crate->GetPosition(), hkvVec3(0, 0, 400));
  Restore(*crate, flying);
  RunFrames(16);
  // This only works if both velocities were saved and the body is woken again.
  EXPECT_LT(crate->GetPosition().GetDistanceTo(position), 0.5f);
  EXPECT_LT(crate->GetDirection().GetAngleBetween(direction), 0.5f);
}

TEST_F(PhysicsEntitiesTest, ABodyOfAHiddenLayerIsNotThereEvenAfterALoad)
{
  VaelPhysXEntity* crate = LoadCrate(0);
  SetObjectActive(crate, false);
  EXPECT_EQ(GetGroupAt(0), kCollisionGroup_None);
  const std::vector<uint8_t> hidden = Save(*crate);
  SetObjectActive(crate, true);
  EXPECT_EQ(GetGroupAt(0), kCollisionGroup_DynamicBody);
  // The body is present again at this point, so loading the hidden state has to take it out of the
  // scene.
  Restore(*crate, hidden);
  EXPECT_EQ(GetGroupAt(0), kCollisionGroup_None);
}

TEST_F(PhysicsEntitiesTest, AnInvisibleSoundTrapStaysInvisibleWhenItsLayerIsShown)
{
  LoadObjects(R"(<Object class="VaelSoundTrap" id="1" key="leaves" model="cube.model">
      <P n="m_IsVisible" v="FALSE"/></Object>
    <Object class="VaelSoundTrap" id="2" key="rubbish" model="cube.model" pos="300/0/0"/>)");
  // Hides both layers and then shows them. The first trap gets its collision back but not its
  // visibility, which its own variable forbids.
  for (const bool isShown : {false, true})
  {
    SetObjectActive(Find<VaelSoundTrap>("leaves"), isShown);
    SetObjectActive(Find<VaelSoundTrap>("rubbish"), isShown);
    EXPECT_EQ(GetGroupAt(0) != kCollisionGroup_None, isShown);
    EXPECT_FALSE(Find<VaelSoundTrap>("leaves")->IsVisible());
    EXPECT_EQ(Find<VaelSoundTrap>("rubbish")->IsVisible(), isShown);
  }
}

TEST_F(PhysicsEntitiesTest, OlderArchivesLeaveTheLaterFieldsAtTheirDefaults)
{
  for (const int32_t version : {0, 1, 2})
  {
    VClipboard clipboard("test");
    {
      // The inner block ends the archive and its stream before the same data is opened for
      // reading.
      const VOutStreamPtr stream = clipboard.OpenForWriting("body");
      VArchive archive("body", stream.get());
      Spawn<VaelBaseEntity>()->Serialize(archive);
      // The fields are the same for each version; only the number differs. Reading must stop
      // earlier for older ones: version 0 before the 7, version 1 before the 9.
      archive << version << PhysicsMode::Static << PhysicsGeometry::Sphere << 5.0f << 40.0f << hkvVec3() << hkvVec3()
              << 7.0f << VString("shape.xml") << int32_t{9};
    }
    const VInStreamPtr stream = clipboard.OpenForReading("body");
    VArchive archive("body", stream.get());
    vPhysXEntity* entity = Add<vPhysXEntity>();
    entity->Serialize(archive);
    EXPECT_EQ(entity->m_fMass, version > 0 ? 7 : 0);
    EXPECT_EQ(entity->PhysXFile, version > 0 ? "shape.xml" : "");
    EXPECT_EQ(entity->GetRigidBody()->m_ExtraValue, version > 1 ? 9 : 0);
    EXPECT_TRUE(entity->GetActor()->IsStatic());
    // The archive chose a sphere, so the radius is offered for editing and the box size is hidden.
    EXPECT_FALSE(entity->GetVariableAttributes(*entity->GetVariable("m_fRadius")).isHidden);
    EXPECT_TRUE(entity->GetVariableAttributes(*entity->GetVariable("m_vBBoxSize")).isHidden);
  }
}

TEST_F(PhysicsEntitiesTest, TheFlagsOfABlockerChooseItsGroupWhichSurvivesLayersAndSaves)
{
  const struct
  {
    // The group is 17, plus 4 if PhysicBlocker is off, plus 2 if Coverable is off, plus 1 if
    // LineOfSightBlocker is on. So 0, 0, 1 gives 17 + 4 + 2 + 1 = 24.
    int physic, coverable, sight, group;
  } kCases[] = {{1, 1, 0, 17}, {1, 1, 1, 18}, {1, 0, 0, 19}, {1, 0, 1, 20},
                {0, 1, 0, 21}, {0, 1, 1, 22}, {0, 0, 0, 23}, {0, 0, 1, 24}};
  for (const auto& row : kCases)
  {
    // Puts the blockers 100 units apart, from -300 to 400. The cubes are 60 wide, so a ray meets
    // only the one it is meant for.
    const float x = 100.0f * static_cast<float>(row.group - 20);
    LoadObjects(FormatString(R"(<Object class="VaelPhysicBlocker" id="%d" model="cube.model" pos="%g/0/0">
        <P n="PhysicBlocker" v="%d"/><P n="Coverable" v="%d"/><P n="LineOfSightBlocker" v="%d"/></Object>)",
                             row.group, x, row.physic, row.coverable, row.sight));
    VaelPhysicBlocker& blocker = *Find<VaelPhysicBlocker>(std::to_string(row.group).c_str());
    EXPECT_EQ(GetGroupAt(x), row.group);
    const std::vector<uint8_t> enabled = Save(blocker);
    SetObjectActive(&blocker, false);
    EXPECT_EQ(GetGroupAt(x), kCollisionGroup_None);
    const std::vector<uint8_t> disabled = Save(blocker);

    // Changed after saving, so the old group can only return through the saved state. For the
    // first row, the changed flag alone would give 19 instead of 17.
    blocker.Coverable = !blocker.Coverable;
    Restore(blocker, enabled);
    EXPECT_EQ(GetGroupAt(x), row.group);
    Restore(blocker, disabled);
    EXPECT_EQ(blocker.GetCollisionBitmask(), 0u);
    // The state was saved while the blocker had no collision, yet its group has to be known when
    // the layer is shown again.
    SetObjectActive(&blocker, true);
    EXPECT_EQ(GetGroupAt(x), row.group);
    // A blocker is never drawn, even while it is active.
    EXPECT_EQ(blocker.GetSubmeshInstances()[0].m_VisibleBitmask, 0u);
  }
}
