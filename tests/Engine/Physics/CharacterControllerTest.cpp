/*
 * Moves a character controller through small scenes and compares where it ends with places worked
 * out from its capsule. Each test starts with the walker at the origin of a floor. Its entity or
 * the controller itself is given a motion, a physics step carries it out against the scene, and
 * the new position is read from the entity. Filters, height and position last from one case to the
 * next, so tests with several cases put the walker back themselves.
 */
#include "tests/Engine/Physics/PhysicsTest.h"

class CharacterControllerTest : public PhysicsTest
{
protected:
  const VisStaticMeshInstance_cl* m_Floor = m_Scenery.AddFloor();
  vPhysXCharacterController* m_Walker = AddController({0, 0, 0});

  // The offset is the capsule's middle. Half the height of 1 and the radius of 30 reach from 10 to
  // 71, so the lower end stays where it was at full height.
  void Crouch()
  {
    m_Walker->SetCapsuleHeight(1);
    m_Walker->SetOffset({0, 0, 40.5f});
  }
};

TEST_F(CharacterControllerTest, FallsOntoTheFloorAndTellsTheSpeedOfItsLanding)
{
  m_Walker->SetPosition({0, 0, 300});
  float landingSpeed = 0.0f;
  GetEntity(m_Walker).m_OnContact = [&](const auto&) {
    // Contacts go on after the landing at lower speeds, so only the greatest counts.
    landingSpeed = std::max(landingSpeed, -m_Walker->GetGravityVelocity().z);
  };
  RunSteps(60);
  EXPECT_NEAR_POINT(GetPosition(m_Walker), hkvVec3(), 0.1f);
  // The square root of 2 * 980 * 300 is 767. Gravity adds about 16 in a step, so the landing may
  // be that far off.
  EXPECT_NEAR(landingSpeed, std::sqrt(2 * 980.0f * 300), 20);
  EXPECT_EQ(m_Walker->GetGravityVelocity(), hkvVec3());

  const hkvVec3 rest = GetPosition(m_Walker);
  GetEntity(m_Walker).m_Partners.clear();
  RunSteps(100);
  EXPECT_EQ(GetPosition(m_Walker), rest);
  EXPECT_EQ(GetEntity(m_Walker).m_Partners, std::vector<const VisTypedEngineObject_cl*>(100, m_Floor));
}

TEST_F(CharacterControllerTest, SlidesAlongAWallOfManyPiecesAndStopsInTheCorner)
{
  for (float y = -100; y < 1000; y += 50)
    m_Scenery.AddSolidBox({100, y, 0}, {120, y + 50, 300});
  m_Scenery.AddSolidBox({-500, 1000, 0}, {120, 1020, 300});
  // Two seconds at 300 would lead to (600, 600). The wall at 100 stops the radius of 30 at x = 70,
  // while y has to come through undiminished over the joints between the boxes.
  Walk(m_Walker, {300, 300, 0}, 120);
  EXPECT_NEAR_POINT(GetPosition(m_Walker), hkvVec3(70, 600, 0), 6.0f);
  Walk(m_Walker, {300, 300, 0}, 120);
  EXPECT_NEAR_POINT(GetPosition(m_Walker), hkvVec3(70, 970, 0), 0.5f);
  // A single step of 1667 must not jump through the wall.
  Walk(m_Walker, {100000, 0, 0}, 1);
  EXPECT_NEAR_POINT(GetPosition(m_Walker), hkvVec3(70, 970, 0), 0.5f);
}

TEST_F(CharacterControllerTest, MovesAlongAWallThatIsAMillimetreAway)
{
  m_Scenery.AddSolidBox({30.1f, -1800, 0}, {50, 1800, 450});
  Walk(m_Walker, {0, 120, 0}, 300);
  EXPECT_NEAR_POINT(GetPosition(m_Walker), hkvVec3(0, 600, 0), 0.5f);
}

TEST_F(CharacterControllerTest, ClimbsStepsUpToTheStepHeightAtAnySpeedAndSize)
{
  m_Scenery.AddSolidBox({100, -100, 0}, {2000, 100, 25});
  m_Scenery.AddSolidBox({-2000, -100, 0}, {-100, 100, 28});
  for (const bool isCrouched : {false, true})
  {
    if (isCrouched)
      Crouch();
    for (const float speed : {40.0f, 150.0f, 600.0f, 2400.0f})
    {
      SCOPED_TRACE(testing::Message() << speed << (isCrouched ? " crouched" : ""));
      // The way is 200 units at any speed: 300 steps at 40, but only 5 at 2400, each of them 40
      // long.
      const int steps = static_cast<int>(std::round(200 / speed / kStep));
      m_Walker->SetPosition({});
      Walk(m_Walker, {speed, 0, 0}, steps);
      EXPECT_NEAR_POINT(GetPosition(m_Walker), hkvVec3(200, 0, 25), 1.0f);
      m_Walker->SetPosition({});
      Walk(m_Walker, {-speed, 0, 0}, steps);
      // The round lower end has its centre at 40, so an edge at height 28 meets it 12 below, where
      // it is 27.5 wide instead of 30. The walker therefore stops between -72.5 and -70.
      EXPECT_NEAR_POINT(GetPosition(m_Walker), hkvVec3(-72, 0, 0), 1.5f);
    }
  }
}

// On its way up a slope, a character moves itself upwards, too.
TEST_F(CharacterControllerTest, ALongFrameClimbsNoHigherSteps)
{
  m_Scenery.AddSolidBox({100, -100, 0}, {2000, 100, 32});
  for (const float seconds : {kStep, 0.1f, 0.25f})
  {
    m_Walker->SetPosition({});
    RunSteps(2);
    for (float time = 0.0f; time < 1.0f; time += seconds)
    {
      // In a frame of 0.25 s this lifts by 33.75, more than the step of 32. The character's own
      // rise must not add to what it can climb.
      GetEntity(m_Walker).IncMotionDeltaUser(hkvVec3(450, 0, 135) * seconds);
      RunSteps(1, seconds);
    }
    RunSteps(10);
    EXPECT_NEAR(GetPosition(m_Walker).z, 0, 1) << "in frames of " << seconds << " s";
  }
}

TEST_F(CharacterControllerTest, KeepsToStairsUpAndDownWithAndWithoutGravity)
{
  m_Scenery.AddStairs({100, 0, 0}, 20);
  m_Scenery.AddSolidBox({700, -100, 0}, {1000, 100, 360});
  for (const bool hasGravity : {true, false})
  {
    m_Walker->SetControllerGravityEnabled(hasGravity);
    for (const float direction : {1.0f, -1.0f})
    {
      for (int step = 0; step < 160; ++step)
      {
        Walk(m_Walker, {300 * direction, 0, 0}, 1);
        const hkvVec3 position = GetPosition(m_Walker);
        ASSERT_TRUE(m_Walker->IsOnGround()) << position.x;
        // The stairs rise 18 for every 30, which is 0.6, and the front of the capsule is 30 ahead
        // of its middle, so the climb begins at 70.
        ASSERT_NEAR(position.z, std::clamp(0.6f * (position.x - 70), 0.0f, 360.0f), 10) << position.x;
      }
      EXPECT_NEAR_POINT(GetPosition(m_Walker), direction > 0 ? hkvVec3(800, 0, 360) : hkvVec3(), 1.0f);
    }
  }
}

TEST_F(CharacterControllerTest, WalksUpGentleSlopesAndSlipsOffSteepOnes)
{
  VisStaticMeshInstance_cl* ramp = m_Scenery.AddSolidBox({0, -300, -10}, {1000, 300, 0});
  ramp->SetTransform({hkvEulerUtil::ConvertEulerToMat3_Deg(0, -40, 0), {100, 0, 0}});
  Walk(m_Walker, {200, 0, 0}, 120);
  // The slope is at 300 * tan(40) = 252 here. The round end touches it beside its axis, which
  // lifts the walker by another 30 / cos(40) - 30 = 9.
  EXPECT_NEAR_POINT(GetPosition(m_Walker), hkvVec3(400, 0, 261), 2.0f);
  RunSteps(60);
  EXPECT_NEAR(GetPosition(m_Walker).x, 400, 1.0f);

  ramp->SetTransform({hkvEulerUtil::ConvertEulerToMat3_Deg(0, -55, 0), {100, 0, 0}});
  m_Walker->SetPosition({300, 0, 400});
  RunSteps(120);
  Walk(m_Walker, {200, 0, 0}, 120);
  EXPECT_LT(GetPosition(m_Walker).x, 100);
  EXPECT_NEAR(GetPosition(m_Walker).z, 0, 0.1f);
}

TEST_F(CharacterControllerTest, WithoutGravityOnlyWalkingSettlesItOnTheGround)
{
  m_Walker->SetControllerGravityEnabled(false);
  m_Walker->SetPosition({0, 0, 20});
  RunSteps(10);
  EXPECT_EQ(GetPosition(m_Walker).z, 20);
  m_Walker->m_SettlesOnGround = false;
  Walk(m_Walker, {60, 0, 60}, 2);
  EXPECT_NEAR(GetPosition(m_Walker).z, 22, 0.01f);
  m_Walker->m_SettlesOnGround = true;
  Walk(m_Walker, {60, 0, 0}, 1);
  // Settling takes the whole 22 down in this one step, though the motion is level.
  EXPECT_NEAR(GetPosition(m_Walker).z, 0, 0.1f);
}

TEST_F(CharacterControllerTest, OnlyACrouchedCapsulePassesUnderATable)
{
  m_Scenery.AddSolidBox({100, -100, 75}, {200, 100, 80});
  Walk(m_Walker, {300, 0, 0}, 60);
  EXPECT_NEAR_POINT(GetPosition(m_Walker), hkvVec3(70, 0, 0), 0.5f);
  Crouch();
  // At 71 the top now fits under the table's 75, and 300 more lead from 70 to 370.
  Walk(m_Walker, {300, 0, 0}, 60);
  EXPECT_NEAR_POINT(GetPosition(m_Walker), hkvVec3(370, 0, 0), 0.5f);
}

TEST_F(CharacterControllerTest, FiltersDecideWhetherAnotherControllerStopsIt)
{
  vPhysXCharacterController* other = AddController({200, 0, 0});
  const struct
  {
    std::function<void()> change;
    // Where the walk ends: 140 is 200 less both radii, 400 is straight through. Changes add up
    // from row to row, so the order of the rows matters.
    float x;
  } kCases[] = {{[] {}, 140},
                {[&] { other->SetControllerGroup(kCollisionGroup_None); }, 400},
                {[&] { other->SetControllerGroup(kCollisionGroup_Enemy); }, 140},
                {[&] { m_Walker->SetFilterMask(kCollisionMask_Ground); }, 400},
                {[&] { m_Walker->SetFilterMask(kCollisionMask_Controller); }, 140},
                {[&] { m_Walker->SetCollisionEnabled(false); }, 400},
                {[&] { m_Walker->SetCollisionEnabled(true); }, 140},
                {[&] { other->GetOwner()->RemoveComponent(other); }, 400}};
  // Fetched now, because the last row removes the controller through which the entity is found.
  const ContactListener& otherEntity = GetEntity(other);
  for (const auto& row : kCases)
  {
    row.change();
    m_Walker->SetPosition({});
    Walk(m_Walker, {400, 0, 0}, 60);
    EXPECT_NEAR(GetPosition(m_Walker).x, row.x, 0.5f) << "row " << &row - kCases;
  }
  EXPECT_GT(std::ranges::count(otherEntity.m_Partners, m_Walker->GetOwner()), 0);
}

TEST_F(CharacterControllerTest, AStepThatAWallWouldStopIsNotTakenWithoutCollisions)
{
  m_Scenery.AddSolidBox({40, -500, 0}, {60, 500, 300});
  const std::function<void()> kWaysToPassWalls[] = {[&] { m_Walker->SetCollisionEnabled(false); },
                                                    [&] { m_Walker->SetFilterMask(0); }};
  for (const auto& passWalls : kWaysToPassWalls)
  {
    GetEntity(m_Walker).IncMotionDeltaUser({100, 0, 0});
    m_Walker->IncMotionDelta({100, 0, 0});
    passWalls();
    RunSteps(1, 0.25f);
    // The wall would have let it go 10 far, but motion that was asked for before the change is
    // dropped whole.
    EXPECT_EQ(GetPosition(m_Walker).x, 0);
    m_Walker->IncMotionDelta({100, 0, 0});
    RunSteps(1, 0.25f);
    EXPECT_EQ(GetPosition(m_Walker).x, 100) << "whatever moves him now knows that he passes walls";
    m_Walker->SetPosition({});
    m_Walker->SetCollisionEnabled(true);
  }
}

TEST_F(CharacterControllerTest, WithoutGravityALeapOntoSomebodysHeadEndsOnTheFloorBesideHim)
{
  vPhysXCharacterController* other = AddController({200, 0, 0});
  m_Walker->SetControllerGravityEnabled(false);
  m_Walker->m_SettlesOnGround = false;
  m_Walker->SetPosition({200, 0, 300});
  Walk(m_Walker, {0, 0, -600}, 40);
  EXPECT_NEAR(GetPosition(m_Walker).z, 0.0f, 0.5f);
  RunSteps(60);
  EXPECT_GT(GetPosition(m_Walker).GetDistanceTo(GetPosition(other)), 58);
}

TEST_F(CharacterControllerTest, LeavesAnotherCharacterWhoHasAWallBehindHim)
{
  m_Scenery.AddSolidBox({230, -500, 0}, {250, 500, 300});
  for (const float give : {0.0f, 30.0f})
    for (const float seconds : {kStep, 0.25f})
    {
      vPhysXCharacterController* cornered = AddController({199, 0, 0});
      m_Walker->m_Give = give;
      // The two overlap by 51 and only the walker has room, as the wall is 1 behind the other.
      m_Walker->SetPosition({190, 0, 0});
      RunSteps(60, seconds);
      EXPECT_NEAR(GetPosition(m_Walker).GetDistanceTo(GetPosition(cornered)), 60, 2) << give << ' ' << seconds;
      EXPECT_LT(GetPosition(cornered).x, 200.5f) << give << ' ' << seconds;
      cornered->GetOwner()->RemoveComponent(cornered);
    }
}

TEST_F(CharacterControllerTest, PushesACrateAndIsPushedByADoor)
{
  const vPhysXRigidBody* crate = AddBox({100, 0, 0});
  crate->GetActor()->PutToSleep();
  Walk(m_Walker, {150, 0, 0}, 120);
  EXPECT_GT(GetPosition(crate).GetDistanceTo({100, 0, 0}), 100);
  EXPECT_GT(GetPosition(m_Walker).x, 180);

  m_Walker->SetPosition({0, 1000, 0});
  // The door is 6 thick and travels 200 to x = 100. Its face at 103 plus the radius gives 133.
  Walk(AddBox({-100, 1000, 0}, PhysicsMode::Kinematic, {6, 200, 220}), {120, 0, 0}, 100);
  EXPECT_NEAR_POINT(GetPosition(m_Walker), hkvVec3(133, 1000, 0), 4.0f);
}
