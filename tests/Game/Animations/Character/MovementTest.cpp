/*
 * Drives characters through input, turns, aiming, slides and teleports, and compares where they
 * end up with numbers worked out beforehand. Most tests walk a character for a fixed time and then
 * look at position, direction and active state. Where ground, ceilings or a navigation mesh
 * matter, the test builds them before it spawns anyone, and the other tests do without any
 * scenery.
 */
#include "Engine/Physics/CharacterController.h"
#include "Game/Animations/Character/Directions.h"
#include "tests/Support/CharacterTest.h"

using CharacterMovement = CharacterTest;

TEST_F(CharacterMovement, TravelsAtTheSpeedOfItsInputAndStopsWithoutOne)
{
  const struct
  {
    bool isPlayer;
    MOVETYPE type;
    float input;
    // Expected speed in units per second. Half the walk input gives half the walk speed, and a
    // sneaking player with input 0.45 reaches 90, which is 0.45 of 200.
    float speed;
  } kCases[] = {
      {false, MOVE_NORMAL, kWalkInput, kWalkSpeed}, {false, MOVE_NORMAL, kWalkInput / 2.0f, kWalkSpeed / 2.0f},
      {false, MOVE_NORMAL, 1.0f, kRunSpeed},        {false, MOVE_SNEAK, 1.0f, 200.0f},
      {true, MOVE_NORMAL, 0.6f, 0.6f * kRunSpeed},  {true, MOVE_SNEAK, 0.45f, 90.0f},
  };
  for (const auto& row : kCases)
  {
    GrannyEntity* character = row.isPlayer ? SpawnPlayer() : SpawnCharacter();
    character->SetMoveType(row.type);
    const hkvVec3 direction = hkvVec3(1, 1, 0).GetNormalized();
    // These two seconds are for turning to the diagonal and getting up to speed. The next walk
    // lasts exactly one second, so its distance equals the speed.
    Walk(*character, direction * row.input, 2.0f);
    const hkvVec3 start = character->GetPosition();
    Walk(*character, direction * row.input, 1.0f);
    EXPECT_TRUE(IsCloseTo(character->GetPosition() - start, direction * row.speed, 1.0f)) << row.speed;
    EXPECT_TRUE(IsCloseTo(character->GetDirection(), direction, 0.01f));

    RunSeconds(0.5f);
    EXPECT_TRUE(character->IsStateCurrent(character->GetState(BodyState::StandStill)));
    character->DisposeObject();
  }
}

TEST_F(CharacterMovement, AnArmedGuardKeepsItsArmedWalk)
{
  GrannyEntity* guard = SpawnCharacter();
  guard->DrawWeapon();
  Walk(*guard, {kWalkInput, 0, 0}, 1.0f);
  EXPECT_TRUE(guard->IsStateCurrent(guard->GetState(BodyState::WalkRunAttack)));
}

TEST_F(CharacterMovement, AShortPauseInTheInputDoesNotStopTheWalk)
{
  GrannyEntity* guard = SpawnCharacter();
  Walk(*guard, {kWalkInput, 0, 0}, 1.0f);
  // The limit lies between 0.13 and 0.18 seconds without input: the first pause is bridged, and
  // 0.05 seconds more start the stop.
  Walk(*guard, {}, 0.13f);
  EXPECT_FALSE(guard->IsAnyActive(BodyState::StandStill));
  Walk(*guard, {}, 0.05f);
  EXPECT_TRUE(guard->IsAnyActive(BodyState::StandStill));
}

TEST_F(CharacterMovement, TurnsOnTheSpotBeforeWalkingBack)
{
  // The turn on the spot begins between 119 and 121 degrees. At 119 the guard walks in a curve,
  // 121 starts the left turn, and -170 the right one.
  for (const float yaw : {119.0f, 121.0f, -170.0f})
  {
    GrannyEntity* guard = SpawnCharacter();
    const hkvVec3 direction = EulerToDirection(yaw, 0, 0);
    Walk(*guard, direction * kWalkInput, 0.25f);
    EXPECT_EQ(guard->IsAnyActive(BodyState::TurnLeft180), yaw == 121.0f);
    EXPECT_EQ(guard->IsAnyActive(BodyState::TurnRight180), yaw == -170.0f);
    Walk(*guard, direction * kWalkInput, 2.0f);
    EXPECT_TRUE(IsCloseTo(guard->GetDirection(), direction, 0.01f));
    // Seen from the origin, the guard must lie in the walking direction, so it may hardly stray to
    // the side while it turns.
    EXPECT_TRUE(IsCloseTo(guard->GetPosition().GetNormalized(), direction, 0.02f));
    guard->DisposeObject();
  }
}

TEST_F(CharacterMovement, APreciseTurnEndsExactlyOnItsTarget)
{
  GrannyEntity* guard = SpawnCharacter();
  guard->TurnTowards(EulerToDirection(8, 0, 0), true);
  // Eight degrees are too few to start a turn.
  EXPECT_FALSE(guard->m_Turn.isTurning);
  for (const float yaw : {40.0f, -100.0f, 75.0f, 90.0f})
  {
    const hkvVec3 goal = EulerToDirection(yaw, 0, 0);
    // The signed way from the present direction, so after 40 the goal of -100 gives -140, and the
    // goal of 75 then gives 175.
    const float way = GetYawBetween(guard->GetDirection(), goal);
    guard->TurnTowards(goal, true);
    float shortestRest = std::abs(way);
    for (int i = 0; i < 30; ++i)
    {
      RunSeconds(0.1f);
      // The sign of the way is taken out, so the rest shrinks towards 0 for left and right turns
      // alike and is negative only after an overshoot. On a way of -140 a rest of -20 counts as
      // 20, and a rest of 3 as -3.
      shortestRest = std::min(shortestRest, GetYawBetween(guard->GetDirection(), goal) * (way < 0.0f ? -1.0f : 1.0f));
    }
    EXPECT_GT(shortestRest, -0.1f) << "it turns too far, and back again";
    EXPECT_NEAR(GetYaw(guard->GetDirection()), yaw, 0.01f);
    EXPECT_FALSE(guard->m_Turn.isTurning);
  }
}

TEST_F(CharacterMovement, StrafesWhileItAimsAndFacesAheadAfterwards)
{
  GrannyEntity* guard = SpawnCharacter();
  // The target is so far away that a few steps to the side barely change the direction to it.
  guard->AimAt({100000, 0, 130}, 0.0f);
  Walk(*guard, {0, -kWalkInput, 0}, 1.0f);
  // Facing x and walking towards negative y is a walk to the right, which the parameter gives as
  // 90 degrees.
  EXPECT_NEAR(guard->GetNodeParameter(guard->GetState(BodyState::LocomotionParameters), 0), 90.0f, 1.0f);
  EXPECT_TRUE(IsCloseTo(guard->GetDirection(), {1, 0, 0}, 0.02f));
  EXPECT_LT(guard->GetPosition().y, -80.0f);

  guard->StopAiming(false);
  Walk(*guard, {0, -kWalkInput, 0}, 2.0f);
  EXPECT_TRUE(IsCloseTo(guard->GetDirection(), {0, -1, 0}, 0.01f));
  EXPECT_EQ(guard->m_Aim.target, hkvVec3());
}

TEST_F(CharacterMovement, ASlideArrivesExactly)
{
  GrannyEntity* guard = SpawnCharacter();
  guard->SetDesiredMovement({100, 50, 0}, {0, 1, 0}, 1.0f);
  RunSeconds(0.1f);
  // A turn the long way round would show a negative yaw this early.
  EXPECT_GT(GetYaw(guard->GetDirection()), 0.0f) << "it turns the short way";
  RunSeconds(1.0f);
  // Compared exactly, since a slide must end on its goal and not just near it.
  EXPECT_EQ(guard->GetPosition(), hkvVec3(100, 50, 0));
  EXPECT_TRUE(IsCloseTo(guard->GetDirection(), {0, 1, 0}, 0.001f));
}

TEST_F(CharacterMovement, AnUnseenCharacterWalksOnAndTakesItsBoxAlong)
{
  GrannyEntity* guard = SpawnCharacter();
  guard->m_IsAlwaysVisible = false;
  Walk(*guard, {1, 0, 0}, 2.0f);
  EXPECT_GT(guard->GetPosition().x, 700.0f);
  // The box is needed to notice that the character comes into view again, so it has to follow even
  // while nothing is drawn.
  EXPECT_TRUE(guard->GetVisibilityBoundingBox().Contains(guard->GetPosition() + hkvVec3(0, 0, 100)));

  hkvVec3 drawnHead;
  hkvQuat rotation;
  guard->GetBoneCurrentWorldSpaceTransformation(guard->GetEngineBone(BONE_HEAD), drawnHead, rotation);
  // The drawn skeleton and the character's own bone query must agree on the head, also after
  // moving unseen.
  EXPECT_TRUE(IsCloseTo(drawnHead, guard->GetPosition() + hkvVec3(2, 0, 158), 0.1f));
  EXPECT_TRUE(IsCloseTo(guard->GetBonePosition(BONE_HEAD), drawnHead, 0.1f));
}

TEST_F(CharacterMovement, ThePlayerStaysCrouchedUnderALowCeiling)
{
  m_Scenery.AddSolidBox({-500, -500, -10}, {1000, 500, 0});
  // The underside is at 120, over x from 100 to 300. The loop below sneaks the player in to 180,
  // and its time limit ends the test if the player gets stuck.
  m_Scenery.AddSolidBox({100, -500, 120}, {300, 500, 140});
  GrannyEntity* player = SpawnPlayer();
  const float standingHeight = player->GetCapsule().height;
  player->SetMoveType(MOVE_SNEAK);
  while (player->GetPosition().x < 180.0f && Vision::GetTimer()->GetTime() < 1000.0f)
    Walk(*player, {0.45f, 0, 0}, kFrameTime);
  player->SetMoveType(MOVE_NORMAL);
  RunSeconds(0.5f);
  // The request to stand up had half a second to take effect and must have been turned down,
  // because the standing capsule would reach into the ceiling.
  EXPECT_EQ(player->GetMoveType(), MOVE_SNEAK);
  EXPECT_EQ(player->CheckCapsuleOverlap(), 1);

  // Without a cover, the character stands up, and never leaves the ground.
  Walk(*player, {1, 0, 0}, 1.5f);
  RunSeconds(0.5f);
  EXPECT_EQ(player->CheckCapsuleOverlap(), 0);
  player->SetMoveType(MOVE_NORMAL);
  // Checked in every frame, as a capsule that grows from its middle could lift the player for just
  // a moment.
  for (int frame = 0; frame < 32; ++frame)
  {
    RunFrames();
    EXPECT_NEAR(player->GetPosition().z, 0.0f, 1.5f);
  }
  EXPECT_TRUE(player->IsStanding());
  EXPECT_EQ(player->GetCapsule().height, standingHeight);
}

TEST_F(CharacterMovement, TeleportsOntoTheGround)
{
  m_Scenery.AddSolidBox({-500, -500, -10}, {500, 500, 0});
  m_Scenery.AddSolidBox({200, -100, 0}, {400, 100, 60});
  GrannyEntity* guard = SpawnCharacter();
  // Target and expected height. The character is placed 1 above what is below it, so 1 on the
  // floor and 61 on the box with its top at 60. At 300 the ground is too far down, and the height
  // stays.
  const std::pair<hkvVec3, float> kCases[] = {{{-100, 0, 0}, 1.0f}, {{300, 0, 0}, 61.0f}, {{-100, 0, 300}, 300.0f}};
  for (const auto& [target, height] : kCases)
  {
    guard->TeleportTo(target, false, true);
    EXPECT_TRUE(IsCloseTo(guard->GetPosition(), {target.x, target.y, height}, 0.3f));
  }
  // An unset position means to stay, so the height of the last case is kept.
  guard->TeleportTo(hkvVec3::Unset(), true, true);
  EXPECT_EQ(guard->GetPosition().z, 300.0f);

  const GrannyEntity* other = SpawnCharacter({0, 200, 0});
  EXPECT_FALSE(guard->IsCapsuleFreeAt({0, 190, 5}));
  // The other guard stands only 10 away from this spot and blocks it, unless it is passed as the
  // one to ignore. That does not help against the solid box in the next line.
  EXPECT_TRUE(guard->IsCapsuleFreeAt({0, 190, 5}, other));
  EXPECT_FALSE(guard->IsCapsuleFreeAt({190, 0, 5}, other));
}

TEST_F(CharacterMovement, IsPutBackAfterFallingOutOfTheWorld)
{
  m_Scenery.AddFlatNavMesh({-500, -500, 40}, {500, 500, 40});
  GrannyEntity* guard = SpawnCharacter({1, 2, 40});
  // Just below -10000 counts as fallen out. At x = 100 there is navigation mesh above, and the
  // guard is put on it at 40. At x = 9000 there is none, so it returns to where it was spawned.
  guard->TeleportTo({100, 0, -10001}, false, false);
  RunFrames(2);
  EXPECT_TRUE(IsCloseTo(guard->GetPosition(), {100, 0, 40}, 0.1f));
  guard->TeleportTo({9000, 0, -10001}, false, false);
  RunFrames(2);
  EXPECT_TRUE(IsCloseTo(guard->GetPosition(), {1, 2, 40}, 0.1f));
}
