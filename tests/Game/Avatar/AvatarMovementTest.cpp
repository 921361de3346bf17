/*
 * Drives the avatar with key presses and checks where he ends up, alone, with a dragged body or
 * after a leap. Several tests repeat the same movement with different fixed time steps and compare
 * the results, because movement must not depend on the frame rate. They set the step on the shared
 * timer, run rate * seconds frames, and mostly return to kFrameTime for settling. Obstacles are
 * built from boxes, with lengths in centimetres and z pointing up.
 */
#include "Engine/Scene/Camera.h"
#include "tests/Game/Avatar/AvatarTest.h"

namespace
{
using AvatarMovementTest = AvatarTest;

// The avatar runs, rests, walks and sneaks in all directions for ten seconds.
TEST_F(AvatarMovementTest, GoesTheSameWayAtEveryFrameRate)
{
  const struct
  {
    int seconds;
    std::initializer_list<const char*> keys;
  } kLegs[] = {
      {3, {"CT_KB_W", "CT_KB_LSHIFT"}}, {1, {}}, {2, {"CT_KB_D"}}, {2, {"CT_KB_LCTRL", "CT_KB_S", "CT_KB_LSHIFT"}},
      {1, {"CT_KB_W", "CT_KB_A"}},      {1, {}}};
  std::vector<hkvVec3> ends;
  for (const int rate : {60, 20, 240})
  {
    m_Avatar->PlaceAt({});
    m_Avatar->SetDirection({1, 0, 0});
    // A leg of 3 seconds takes 180 frames at 60 a second, 60 at 20 and 720 at 240. The second
    // before the legs lets him come to rest.
    Vision::GetTimer()->SetFixedStep(1.0f / static_cast<float>(rate));
    RunFrames(rate);
    for (const auto& [seconds, keys] : kLegs)
    {
      Press(keys);
      RunFrames(rate * seconds);
      Release(keys);
    }
    ends.push_back(m_Avatar->GetPosition());
    // The first rate is the yardstick for the others, with a tolerance of 5 percent of its
    // distance.
    EXPECT_TRUE(IsCloseTo(ends.back(), ends.front(), 0.05f * ends.front().GetLength())) << rate << " frames a second";
    // The fourth leg has pressed the sneak key, so he is made to stand up before the next rate.
    ToggleSneaking();
  }
  // Equal ends would prove nothing if he had hardly moved.
  EXPECT_GT(ends.front().GetLength(), 1000.0f);
}

TEST_F(AvatarMovementTest, AnswersInTheFrameOfTheInput)
{
  RunSeconds(1.0f);
  const hkvVec3 before = m_Avatar->GetDirection();
  Press({"CT_KB_D"});
  RunFrames();
  // A single frame must already turn him. The way he has gone is checked a little later.
  EXPECT_GT(m_Avatar->GetDirection().GetAngleBetween(before), 5.0f);
  RunSeconds(0.1f);
  EXPECT_GT(m_Avatar->GetPosition().GetLength(), 1.0f);
}

TEST_F(AvatarMovementTest, DragsABodyThatHasComeToRestEquallyFarAtEveryFrameRate)
{
  std::vector<float> ways;
  for (const int rate : {60, 5})
  {
    m_Avatar->PlaceAt({});
    GrannyEntity* body = SpawnCharacter({150, 0, 0});
    body->SetRagdollEnabled(true);
    // The body must lie still before dragging starts, since its own fall would distort the
    // measured way.
    RunSeconds(7.0f);
    const hkvVec3 before = body->GetPosition();
    m_Avatar->StartDragging(body);
    Press({"CT_KB_W", "CT_KB_D", "CT_KB_LSHIFT"});
    // Just the dragging runs at the tested rate, for six seconds: 360 frames or 30. Falling and
    // settling use the usual step.
    Vision::GetTimer()->SetFixedStep(1.0f / static_cast<float>(rate));
    RunFrames(6 * rate);
    Vision::GetTimer()->SetFixedStep(kFrameTime);
    ways.push_back(body->GetPosition().GetDistanceTo(before));
    EXPECT_GT(ways.back(), 200.0f);
    EXPECT_NEAR(ways.back(), ways.front(), 0.2f * ways.front()) << rate << " frames a second";
    EXPECT_LT(body->GetPosition().GetDistanceTo(m_Avatar->GetPosition()),
              m_Avatar->m_Properties.DraggingDistanceMax + 10.0f);
    m_Avatar->StopDragging();
    Release({"CT_KB_W", "CT_KB_D", "CT_KB_LSHIFT"});
    RunSeconds(0.5f);
    EXPECT_TRUE(m_Avatar->IsVisible());
    // Otherwise the body would lie in the way of the next pass.
    body->DisposeObject();
  }
}

TEST_F(AvatarMovementTest, DragsABodyOverAThresholdAndUpStairsWithoutThrowingIt)
{
  constexpr int kSteps = 15;
  constexpr float kRise = 18.0f, kRun = 30.0f, kFirstStep = 400.0f;
  // The stairs climb 15 * 18 = 270 and end at 400 + 15 * 30 = 850, where a landing of the same
  // height begins.
  constexpr float kTop = kSteps * kRise, kLanding = kFirstStep + kSteps * kRun;
  m_Scenery.AddSolidBox({150, -200, 0}, {210, 200, 10});
  m_Scenery.AddStairs({kFirstStep, 0, 0}, kSteps, kRise, kRun, 400);
  m_Scenery.AddSolidBox({kLanding, -200, 0}, {kLanding + 1000, 200, kTop});
  GrannyEntity* body = SpawnCharacter({-120, 0, 0});
  body->SetRagdollEnabled(true);
  RunSeconds(2.0f);
  m_Avatar->StartDragging(body);
  Press({"CT_KB_W", "CT_KB_LSHIFT"});
  float highest = 0.0f;  // height above the stairs
  // The limit on frames ends the loop if the body gets stuck, and the check after it then fails.
  for (int i = 0; i < 1800 && body->GetPosition().x < kLanding; ++i)
  {
    RunFrames();
    const hkvVec3& position = body->GetPosition();
    // Subtracts the slope of the stairs below the body. At x = 550 that is 150 / 30 * 18 = 90, and
    // clamping makes it 0 before the stairs and 270 on the landing.
    highest = std::max(highest, position.z - std::clamp((position.x - kFirstStep) / kRun * kRise, 0.0f, kTop));
  }
  EXPECT_GE(body->GetPosition().x, kLanding);
  EXPECT_LT(highest, 80.0f);
}

TEST_F(AvatarMovementTest, ABodyThatIsCaughtHoldsHimBack)
{
  for (const float side : {-200.0f, 180.0f})  // the walls of a pen that the body can't leave
    m_Scenery.AddSolidBox({-500, side, 0}, {-260, side + 20, 150});
  for (const float end : {-520.0f, -260.0f})
    m_Scenery.AddSolidBox({end, -200, 0}, {end + 20, 200, 150});
  GrannyEntity* body = SpawnCharacter({-350, 0, 0});
  body->SetRagdollEnabled(true);
  RunSeconds(2.0f);
  m_Avatar->StartDragging(body);
  Press({"CT_KB_W", "CT_KB_LSHIFT"});
  RunSeconds(2.0f);
  // Two seconds of running would take him much farther if the body didn't hold him.
  EXPECT_LT(m_Avatar->GetPosition().x, 100.0f);
}

// The avatar is invisible while it drags a body or the camera is zoomed, but its death must be visible.
TEST_F(AvatarMovementTest, DeathEndsWhatHeDoes)
{
  GrannyEntity* body = SpawnCharacter({150, 0, 0});
  body->SetRagdollEnabled(true);
  RunSeconds(1.0f);
  m_Avatar->StartDragging(body);
  RunSeconds(3.0f);
  // Makes sure that dragging has hidden him, or the check after his death would pass without
  // meaning.
  ASSERT_FALSE(m_Avatar->IsVisible());
  m_Avatar->Die(hkvVec3::Unset());
  RunSeconds(0.5f);
  EXPECT_FALSE(m_Avatar->IsDragging());
  EXPECT_TRUE(m_Avatar->IsVisible());
}

TEST_F(AvatarMovementTest, LeapsOfEveryLengthEndAtTheirMarkAtEveryFrameRate)
{
  for (const int rate : {60, 4})
  {
    m_Avatar->PlaceAt({});
    for (const float length : {20.0f, 52.0f, 60.0f, 80.0f, 100.0f, 900.0f})
    {
      // Leaps follow one another, each from where the last has ended. The frame limit keeps a leap
      // that doesn't end from hanging the test.
      const hkvVec3 target = m_Avatar->GetPosition() + hkvVec3(0, length, 0);
      Vision::GetTimer()->SetFixedStep(1.0f / static_cast<float>(rate));
      m_Avatar->StartTeleport(target);
      for (int i = 0; i < 130 && m_Avatar->IsTeleporting(); ++i)
        RunFrames();
      Vision::GetTimer()->SetFixedStep(kFrameTime);
      RunSeconds(0.5f);
      EXPECT_TRUE(IsCloseTo(m_Avatar->GetPosition(), target, 5.0f))
          << length << " cm at " << rate << " frames a second";
    }
  }
}

// As when somebody runs the avatar down while he drags a body.
TEST_F(AvatarMovementTest, LetsGoOfABodyWhoseControlWasReleasedWhileHeCouldNotAct)
{
  GrannyEntity* body = SpawnCharacter({150, 0, 0});
  body->SetRagdollEnabled(true);
  // The control has to be down before the dragging starts, because releasing it is what ends the
  // dragging.
  Press({"CT_KB_E"});
  RunFrames();
  m_Avatar->StartDragging(body);
  // In the first pass the key stays down, so he must still hold the body when the block ends. The
  // second pass needs that, as it releases the key during the block.
  for (const bool isReleased : {false, true})
  {
    GetGame().PushBlock(BlockKind::Input);
    RunFrames(2);
    if (isReleased)
      Release({"CT_KB_E"});
    RunFrames(2);
    GetGame().PopBlock(BlockKind::Input);
    RunFrames(2);
    EXPECT_EQ(m_Avatar->IsDragging(), !isReleased);
  }
}

TEST_F(AvatarMovementTest, CrouchesBelowTheBarrierOfACoverIntoWhichHeHasLeapt)
{
  // The barrier hangs just beyond the target, with its underside at 102, so there is room below it
  // for a crouching man.
  m_Scenery.AddSolidBox({304, -100, 102}, {312, 100, 113});
  m_Scenery.AddSolidBox({280, 25, 0}, {320, 100, 80});  // the wall of the cover
  RunSeconds(0.5f);
  CoverCandidate cover;
  cover.isValid = true;
  cover.target = {300, 0, 0};
  cover.wallNormal = {-1, 0, 0};
  m_Avatar->StartCoverMove(cover, false);
  RunSeconds(3.0f);
  EXPECT_TRUE(IsCloseTo(m_Avatar->GetPosition(), cover.target, 5.0f));
  EXPECT_TRUE(m_Avatar->WantsToSneak());
}

TEST_F(AvatarMovementTest, RunsAwayWhileASceneTurnsHim)
{
  const hkvVec3 start = m_Avatar->GetPosition();
  Press({"CT_KB_W", "CT_KB_LSHIFT"});
  RunSeconds(0.2f);
  m_Avatar->TurnTowards({0, 1, 0}, true);
  RunSeconds(1.5f);
  EXPECT_GT((m_Avatar->GetPosition() - start).GetLength(), 300.0f);
  // The turn must come to an end although the keys keep pulling him another way.
  EXPECT_FALSE(m_Avatar->m_Turn.isTurning);
  Release({"CT_KB_W", "CT_KB_LSHIFT"});
}

TEST_F(AvatarMovementTest, StandsUpOnlyWhereThereIsRoom)
{
  ToggleSneaking();
  EXPECT_TRUE(m_Avatar->WantsToSneak());
  // The underside at 130 is too low for standing. The refused toggle leaves him sneaking, and once
  // the ceiling isn't solid the same key lifts him.
  VisStaticMeshInstance_cl* ceiling = m_Scenery.AddSolidBox({-100, -100, 130}, {100, 100, 160});
  RunSeconds(0.5f);
  ToggleSneaking();
  EXPECT_TRUE(m_Avatar->WantsToSneak());
  ceiling->SetSolid(false);
  ToggleSneaking();
  EXPECT_FALSE(m_Avatar->WantsToSneak());
}
}
