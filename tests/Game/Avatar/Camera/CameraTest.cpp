#include "Engine/Physics/CharacterController.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Engine/Scene/Camera.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Camera/OrbitCameraMode.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Entities/VaelDoor.h"
#include "tests/Support/GuardTest.h"
#include "tests/Support/PhysicsScenery.h"

#include <algorithm>
#include <cmath>

#include <gmock/gmock.h>

// A camera that follows a point on an empty plane.
class CameraTest : public GameTest
{
protected:
  CameraTest()
  {
    GetManager().SwitchModeWithTarget(m_Target, kCameraMode_Walk);
    GetManager().GetCurrentMode()->ResetBehindTarget(0.0f, true);
    GetManager().TakeOver();
  }
  ~CameraTest() override { VInput::Reset(); }

  CameraManager& GetManager() { return GetGame().GetCameraManager(); }
  VisContextCamera_cl& GetCamera() { return *GetMainCamera(); }

  static void UsePad()
  {
    VInput::InjectControl(CT_PAD_START, 1.0f);
    VInput::Update();
    VInput::InjectControl(CT_PAD_START, 0.0f);
  }

  // Adds something that the camera doesn't take for a wall: a roof that slopes down behind the target, and whose
  // surface is at x = 0 beside his head.
  static void AddSlopingRoof(PhysicsScenery& scenery)
  {
    scenery.AddSolidBox({-500, -2000, -500}, {0, 2000, 500})
        ->SetTransform({hkvEulerUtil::ConvertEulerToMat3_Deg(0, 25, 0), {-90, 0, 0}});
  }

  VisBaseEntity_cl* m_Target = Spawn("VisBaseEntity_cl");
};

// The target runs sideways through the picture, where even a small jitter is visible: a pixel is about a millimetre.
// Like a character, the target moves by the duration of the frame before.
TEST_F(CameraTest, FollowsWithoutShiveringAtAnyFrameRate)
{
  constexpr float kSpeed = 450.0f;
  const std::vector<float> kFrameTimes[] = {{1 / 20.0f}, {1 / 60.0f}, {1 / 240.0f}, {0.016f, 0.018f, 0.009f, 0.033f}};
  for (const bool usesPad : {false, true})
  {
    for (const std::vector<float>& frameTimes : kFrameTimes)
    {
      if (usesPad)
        UsePad();
      float lastLag = 0.0f, shiver = 0.0f, lastSeconds = 0.0f, time = 0.0f;
      for (size_t frame = 0; time < 4.0f; ++frame)
      {
        const float seconds = Vision::GetTimer()->GetTimeDifference();
        Vision::GetTimer()->SetFixedStep(frameTimes[frame % frameTimes.size()]);  // duration of the next frame
        m_Target->IncPosition({0.0f, kSpeed * lastSeconds, 0.0f});
        RunFrames();
        const float lag = m_Target->GetPosition().y - GetCamera().GetPosition().y;
        if (time > 3.0f)
          shiver = std::max(shiver, std::abs(lag - lastLag));
        lastLag = lag;
        lastSeconds = seconds;
        time += seconds;
      }
      EXPECT_LT(shiver, 0.05f) << (usesPad ? "pad, " : "mouse, ") << frameTimes.size() << " x " << frameTimes[0];
    }
  }
}

// The view belongs to the player's hand, so it doesn't slow down with the world.
TEST_F(CameraTest, TurnsAndStopsWithTheHandInSlowMotion)
{
  constexpr int kHalfSecond = 32;  // frames
  constexpr float kLongestGlide = 9.0f;
  const int kStick = GetControlCode("CT_PAD_RIGHT_STICK_X");
  const auto getYaw = [this] {
    return std::atan2(GetCamera().GetDirection().y, GetCamera().GetDirection().x) * kDegreesPerRadian;
  };
  for (const bool usesPad : {false, true})
  {
    float usualTurn = 0.0f;
    for (const float timeScale : {1.0f, 0.25f})
    {
      Vision::GetTimer()->SetSlowMotionScale(timeScale);
      Vision::GetTimer()->SetSlowMotion(timeScale != 1.0f);
      const float start = getYaw();
      if (usesPad)
        UsePad();
      VInput::InjectControl(kStick, usesPad ? 1.0f : 0.0f);
      for (int i = 0; i < kHalfSecond; ++i)
      {
        if (!usesPad)
          VInput::InjectMouseMove(15.0f, 0.0f);
        RunFrames();
      }
      VInput::InjectControl(kStick, 0.0f);
      RunFrames();
      const float stop = getYaw();
      RunFrames(kHalfSecond);
      const float turn = std::remainder(start - getYaw(), 360.0f);
      EXPECT_LT(std::abs(std::remainder(stop - getYaw(), 360.0f)), kLongestGlide) << usesPad << timeScale;
      EXPECT_GT(turn, 30.0f) << usesPad;
      usualTurn = timeScale == 1.0f ? turn : usualTurn;
      EXPECT_NEAR(turn, usualTurn, 1.0f) << usesPad;
    }
  }
  Vision::GetTimer()->SetSlowMotion(false);
}

// The player aims with short pushes of the stick. Each turns the view in proportion to its length, and a single long
// frame doesn't turn it past what he aims at.
TEST_F(CameraTest, TurnsInProportionToEachPushOfTheStick)
{
  const int kStick = GetControlCode("CT_PAD_RIGHT_STICK_X");
  const auto getYaw = [this] {
    return std::atan2(GetCamera().GetDirection().y, GetCamera().GetDirection().x) * kDegreesPerRadian;
  };
  const auto push = [&](int frames, float frameSeconds) {
    Vision::GetTimer()->SetFixedStep(frameSeconds);
    RunSeconds(1.0f);
    const float start = getYaw();
    VInput::InjectControl(kStick, 1.0f);
    RunFrames(frames);
    VInput::InjectControl(kStick, 0.0f);
    RunSeconds(1.0f);
    return std::remainder(start - getYaw(), 360.0f);
  };
  UsePad();
  for (const float frameSeconds : {1 / 60.0f, 1 / 12.0f})
    for (const float seconds : {1 / 12.0f, 1 / 6.0f, 1 / 3.0f, 1 / 2.0f})
    {
      const float turn = push(static_cast<int>(std::lround(seconds / frameSeconds)), frameSeconds);
      EXPECT_NEAR(turn / seconds, 130.0f, 12.0f) << seconds << " s, frames of " << frameSeconds;
    }
  EXPECT_LT(push(1, 0.25f), 15.0f);
}

// The camera is rotated in all directions, in a corner under a low ceiling. It must never show the inside of the walls
// or what is behind them.
// Only a wall that is cut away, but not the target, may be between them.
TEST_F(CameraTest, SeesNoWallBeforeItsTarget)
{
  PhysicsScenery scenery;
  scenery.AddFloor();
  scenery.AddSolidBox({60, -500, 0}, {100, 500, 400});
  scenery.AddSolidBox({-500, 50, 0}, {60, 90, 400});
  scenery.AddSolidBox({-500, -500, 200}, {100, 100, 240});
  const NxScene& scene = *vPhysXModule::Get()->GetNxScene();
  const hkvVec3 head(0, 0, 150);
  const int kStick = GetControlCode("CT_PAD_RIGHT_STICK_X");
  for (const bool usesPad : {false, true})
  {
    if (usesPad)
      UsePad();
    for (int i = 0; i < 400; ++i)
    {
      if (usesPad)
        VInput::InjectControl(kStick, i % 90 < 45 ? 1.0f : -0.7f);
      else
        VInput::InjectMouseMove(i % 90 < 45 ? 60.0f : -47.0f, i % 34 < 17 ? 40.0f : -43.0f);
      RunFrames();
      const hkvVec3& position = GetCamera().GetPosition();
      const bool isInWall = scene.overlapSphereShapes({position, 4.5f}, {}) > 0;
      ASSERT_TRUE(!isInWall || GetCamera().IsCutAway(position)) << position.x << " " << position.y;
      ASSERT_FALSE(GetCamera().IsCutAway(head)) << position.x << " " << position.y;
      ASSERT_FALSE(scene.raycastClosestShape(head, GetCamera().GetSightStart(head), {}))
          << position.x << " " << position.y;
    }
  }
}

TEST_F(CameraTest, IsNotShakenIntoTheFloor)
{
  PhysicsScenery scenery;
  scenery.AddFloor();
  VInput::InjectMouseMove(0.0f, -2000.0f);  // the camera looks up from just above the floor
  RunSeconds(1.0f);
  GetManager().AddCameraShake({.axisSpeeds = {1, 1, 3}, .axisLimits = {20, 20, 20}, .duration = 1000}, 0.0f);
  for (int i = 0; i < 60; ++i)
  {
    RunFrames();
    ASSERT_GT(GetCamera().GetPosition().z, 2.0f) << i;
  }
}

// The floor must not press the camera against the target, whose coat would hide what the player looks up to.
TEST_F(CameraTest, KeepsItsDistanceWhenItLooksUpFromTheFloor)
{
  PhysicsScenery scenery;
  scenery.AddFloor();
  for (const bool usesPad : {false, true})
  {
    if (usesPad)
      UsePad();
    else
      VInput::InjectMouseMove(0.0f, -500.0f);
    RunSeconds(2.0f);
    const hkvVec3 way = m_Target->GetPosition() - GetCamera().GetPosition();
    EXPECT_GT(std::hypot(way.x, way.y), 150.0f) << (usesPad ? "pad" : "mouse");
  }
}

TEST_F(CameraTest, LooksOverABarRightBehindACrouchingTarget)
{
  PhysicsScenery scenery;
  scenery.AddFloor();
  scenery.AddSolidBox({-24, -150, 110}, {-16, 150, 123});
  GetManager().SwitchModeWithTarget(m_Target, kCameraMode_Sneak);
  RunSeconds(2.0f);
  EXPECT_GT(GetCamera().GetPosition().GetDistanceTo({0, 0, 120}), 120.0f);
}

// A part of the wall that stays in its place would hide the room.
TEST_F(CameraTest, TheWallBesideARecessedDoorIsBehindTheCutPlaneToo)
{
  constexpr float kWall = -25.0f, kDoor = -32.0f;
  PhysicsScenery scenery;
  scenery.AddFloor();
  scenery.AddSolidBox({-100, -500, 0}, {kDoor, 500, 400});
  scenery.AddSolidBox({kDoor, -500, 0}, {kWall, -100, 400});
  scenery.AddSolidBox({kDoor, 100, 0}, {kWall, 500, 400});
  RunSeconds(2.0f);
  EXPECT_TRUE(GetCamera().IsCutAway({kWall + 1.0f, 150, 100}));
  EXPECT_FALSE(GetCamera().IsCutAway(m_Target->GetPosition()));
}

// If the target's back is close to a wall, the camera looks over his head, and turns only when the player turns it.
TEST_F(CameraTest, ShowsWhoeverStandsWithHisBackToAWallAndRests)
{
  PhysicsScenery scenery;
  scenery.AddFloor();
  scenery.AddSolidBox({-100, -500, 0}, {-46, 500, 400});
  const auto getWay = [this] { return m_Target->GetPosition() + hkvVec3(0, 0, 165) - GetCamera().GetPosition(); };
  for (const bool usesPad : {false, true})
  {
    if (usesPad)
      UsePad();
    m_Target->SetPosition({});
    GetManager().SwitchModeWithTarget(m_Target, kCameraMode_Stand);
    GetManager().GetCurrentMode()->ResetBehindTarget(0.0f, true);
    for (const int counts : {0, -400, 200})
    {
      VInput::InjectMouseMove(static_cast<float>(counts), 0.0f);
      RunSeconds(1.0f);
      const hkvVec3 chosen = GetCamera().GetDirection();
      EXPECT_GT(getWay().GetLength(), 120.0f) << counts << ": he would fill the picture";
      EXPECT_FALSE(GetCamera().IsCutAway(m_Target->GetPosition())) << counts;
      EXPECT_LT(getWay().GetAngleBetween(chosen), 45.0f) << counts;
      for (const float zoom : {0.0f, 30.0f, 0.0f})
      {
        GetManager().m_ZoomFieldOfView = zoom;
        RunSeconds(2.0f);
        EXPECT_LT(GetCamera().GetDirection().GetAngleBetween(chosen), 1.0f) << counts;
      }
    }
    m_Target->IncPosition({400, 0, 0});
    RunSeconds(3.0f);
    EXPECT_GT(getWay().GetLength(), 200.0f);
    EXPECT_NEAR(GetApp().GetRequestedFieldOfView().x, m_Globals->GetSettings().GetFloat("FOV.Fixed"), 1.0f);
  }
}

// What stands free in a room doesn't take the camera's room away. A line of sight begins behind it, because the player
// looks through it, too.
TEST_F(CameraTest, LooksThroughWhatStandsFreeAtTheTargetsBack)
{
  PhysicsScenery scenery;
  scenery.AddFloor();
  scenery.AddSolidBox({-150, -60, 0}, {-40, 60, 300})->m_GivesWay = true;
  scenery.AddSolidBox({400, -500, 0}, {500, 500, 300})->m_GivesWay = true;
  RunSeconds(2.0f);
  EXPECT_LT(GetCamera().GetPosition().x, -200.0f);
  const hkvVec3 before(300, 0, 100), behind(800, 0, 100);
  const auto isSeen = [this](const hkvVec3& point) {
    const NxScene& physics = *vPhysXModule::Get()->GetNxScene();
    return !physics.raycastClosestShape(GetManager().GetSightStart(point), point, {.mask = kCollisionMask_Selection});
  };
  EXPECT_TRUE(isSeen(before));
  EXPECT_FALSE(isSeen(behind));
}

// The player relies on the side on which he looks past the target, all the more at walls. There, the camera may look
// over his head, but his body never hides the middle of the picture.
TEST_F(CameraTest, NeverChangesSidesDuringATurnAtAWallOrInACorner)
{
  constexpr float kHalfBody = 20.0f, kTop = 182.0f;
  PhysicsScenery scenery;
  scenery.AddFloor();
  scenery.AddSolidBox({-100, -500, 0}, {-31, 500, 400});
  for (const char* place : {"wall", "corner"})
  {
    for (const bool usesPad : {false, true})
    {
      if (usesPad)
        UsePad();
      GetManager().SwitchModeWithTarget(m_Target, kCameraMode_Stand);
      GetManager().GetCurrentMode()->ResetBehindTarget(0.0f, true);
      RunSeconds(1.0f);
      for (int i = 0; i < 240; ++i)
      {
        VInput::InjectMouseMove(usesPad ? 0.0f : 15.0f, 0.0f);
        VInput::InjectControl(GetControlCode("CT_PAD_RIGHT_STICK_X"), usesPad ? 0.6f : 0.0f);
        RunFrames();
        const hkvVec3 way = GetCamera().GetRotationMatrix().GetTransposed() *
                            (m_Target->GetPosition() + hkvVec3(0, 0, kTop) - GetCamera().GetPosition());
        ASSERT_GT(way.y, -1.0f) << place << ", frame " << i << ": he is on the right";
        ASSERT_TRUE(way.y > kHalfBody || way.z < 0.0f) << place << ", frame " << i << ": he hides the middle";
      }
      VInput::InjectControl(GetControlCode("CT_PAD_RIGHT_STICK_X"), 0.0f);
    }
    scenery.AddSolidBox({-500, 31, 0}, {500, 100, 400});
  }
}

// In a fight, nobody waits until the camera has turned to a better view. The target runs to and fro along the wall, and
// stays in the picture.
TEST_F(CameraTest, SeesItsTargetWhileHeRunsWithHisSideToAWall)
{
  constexpr float kSpeed = 450.0f;
  constexpr int kFramesOneWay = 45;
  PhysicsScenery scenery;
  scenery.AddFloor();
  scenery.AddSolidBox({-100, -2000, 0}, {0, 2000, 400});
  for (const bool usesPad : {false, true})
  {
    if (usesPad)
      UsePad();
    for (const float distance : {45.0f, 60.0f, 90.0f})
    {
      m_Target->SetPosition({distance, 0, 0});
      GetManager().SwitchModeWithTarget(m_Target, kCameraMode_Run);
      GetManager().GetCurrentMode()->ResetBehindTarget(0.0f, true);
      int unseen = 0;
      float largestTurn = 0.0f;
      for (int i = 0; i < 6 * kFramesOneWay; ++i)
      {
        const hkvVec3 before = GetCamera().GetDirection();
        m_Target->IncPosition({0.0f, (i / kFramesOneWay % 2 ? kSpeed : -kSpeed) / 60.0f, 0.0f});
        RunFrames();
        const hkvVec3 way = m_Target->GetPosition() + hkvVec3(0, 0, 150) - GetCamera().GetPosition();
        unseen += way.GetLength() < 45.0f || way.GetAngleBetween(GetCamera().GetDirection()) > 55.0f;
        largestTurn = std::max(largestTurn, before.GetAngleBetween(GetCamera().GetDirection()));
      }
      EXPECT_LT(unseen, 20) << (usesPad ? "pad, " : "mouse, ") << distance;
      EXPECT_LT(largestTurn, 6.0f) << (usesPad ? "pad, " : "mouse, ") << distance;
    }
  }
}

// A wall that brings the camera closer must not move it behind the target's back: he would hide whom the player aims
// at.
TEST_F(CameraTest, KeepsTheMiddleOfThePictureFreeWhenAWallComesCloser)
{
  constexpr float kHalfBody = 28.0f;
  PhysicsScenery scenery;
  scenery.AddFloor();
  scenery.AddSolidBox({-500, -2000, 0}, {0, 2000, 400});
  for (const bool usesPad : {false, true})
  {
    if (usesPad)
      UsePad();
    m_Target->SetPosition({320, 0, 0});
    GetManager().SwitchModeWithTarget(m_Target, kCameraMode_Run);
    GetManager().GetCurrentMode()->ResetBehindTarget(0.0f, true);
    RunSeconds(1.0f);
    while (m_Target->GetPosition().x > 50.0f)  // he walks backwards to the wall
    {
      m_Target->IncPosition({-3.0f, 0, 0});
      RunFrames();
      const hkvVec3 way = m_Target->GetPosition() - GetCamera().GetPosition();
      const hkvVec3& view = GetCamera().GetDirection();
      EXPECT_GT(std::abs(way.x * view.y - way.y * view.x), kHalfBody)
          << (usesPad ? "pad, " : "mouse, ") << m_Target->GetPosition().x;
    }
  }
}

// Outside, the wall around the door would fill half of the picture, and hide who is in the room. Whoever runs through
// it isn't followed so closely.
TEST_F(CameraTest, ComesThroughTheDoorToATargetWhoStopsBehindIt)
{
  constexpr float kInside = 12.0f;  // the wall's surface
  PhysicsScenery scenery;
  scenery.AddFloor();
  scenery.AddSolidBox({-kInside, 55, 0}, {kInside, 1000, 400});
  scenery.AddSolidBox({-kInside, -1000, 0}, {kInside, -55, 400});
  for (const bool usesPad : {false, true})
  {
    if (usesPad)
      UsePad();
    m_Target->SetPosition({-100, 0, 0});
    GetManager().SwitchModeWithTarget(m_Target, kCameraMode_Walk);
    GetManager().GetCurrentMode()->ResetBehindTarget(0.0f, true);
    while (m_Target->GetPosition().x < 60.0f)
    {
      m_Target->IncPosition({3, 0, 0});
      RunFrames();
    }
    EXPECT_LT(GetCamera().GetPosition().x, -100.0f) << (usesPad ? "pad" : "mouse");
    RunSeconds(3.0f);
    EXPECT_GT(GetCamera().GetPosition().x, kInside) << (usesPad ? "pad" : "mouse");
  }
}

// In the thickness of a wall, there is no room for the camera, and little beside it.
TEST_F(CameraTest, SeesATargetInADoorwayFromAllSides)
{
  constexpr float kFarthestDown = 45.0f;  // degrees; a camera above his head would look past him
  PhysicsScenery scenery;
  scenery.AddFloor();
  scenery.AddSolidBox({-25, 100, 0}, {25, 1000, 400});
  scenery.AddSolidBox({-25, -1000, 0}, {25, -100, 400});
  for (const float place : {-65.0f, 0.0f, 65.0f})
  {
    m_Target->SetPosition({0, place, 0});
    for (int i = 0; i < 24; ++i)
    {
      VInput::InjectMouseMove(150.0f, 0.0f);
      RunSeconds(1.0f);
      const hkvVec3 way = m_Target->GetPosition() + hkvVec3(0, 0, 150) - GetCamera().GetPosition();
      EXPECT_LT(way.GetAngleBetween(GetCamera().GetDirection()), kFarthestDown) << place << ", " << i;
    }
  }
}

// From right beside a pillar, the camera could only show him by turning away from what the player looks at.
TEST_F(CameraTest, KeepsTheViewOfATargetWhoStopsAtAPillar)
{
  PhysicsScenery scenery;
  scenery.AddFloor();
  scenery.AddSolidBox({-120, 30, 0}, {-30, 120, 400});
  for (const float side : {-10.0f, 20.0f, 50.0f})
  {
    m_Target->SetPosition({-200, side, 0});
    GetManager().SwitchModeWithTarget(m_Target, kCameraMode_Walk);
    GetManager().GetCurrentMode()->ResetBehindTarget(0.0f, true);
    m_Target->SetPosition({0, side, 0});
    RunSeconds(0.25f);
    const hkvVec3 view = GetCamera().GetDirection();
    RunSeconds(3.0f);
    EXPECT_LT(view.GetAngleBetween(GetCamera().GetDirection()), 5.0f) << side;
  }
}

// From the height of his eyes, his face would fill the picture.
TEST_F(CameraTest, RisesOverTheHeadOfATargetWhoPressesItAgainstARoof)
{
  constexpr float kClose = 65.0f, kHead = 180.0f, kLargestStep = 12.0f;
  PhysicsScenery scenery;
  scenery.AddFloor();
  AddSlopingRoof(scenery);
  scenery.AddSolidBox({0, -100, 0}, {2000, -50, 400});
  scenery.AddSolidBox({0, 50, 0}, {2000, 100, 400});
  for (const bool usesPad : {false, true})
  {
    if (usesPad)
      UsePad();
    m_Target->SetPosition({450, 0, 0});
    GetManager().SwitchModeWithTarget(m_Target, kCameraMode_Run);
    GetManager().GetCurrentMode()->ResetBehindTarget(0.0f, true);
    for (int i = 0; i < 120; ++i)
    {
      const float heightBefore = GetCamera().GetPosition().z;
      m_Target->SetPosition({std::max(m_Target->GetPosition().x - 6.0f, 46.0f), 0, 0});
      RunFrames();
      EXPECT_LT(std::abs(GetCamera().GetPosition().z - heightBefore), kLargestStep) << "it must not jump";
    }
    EXPECT_LT(Flatten(GetCamera().GetPosition() - m_Target->GetPosition()).GetLength(), kClose);
    EXPECT_GT(GetCamera().GetPosition().z, kHead) << (usesPad ? "pad" : "mouse");
  }
}

TEST_F(CameraTest, TurnsAsThePlayerHasSetIt)
{
  const auto turn = [this](float x, float y) {
    const hkvVec3 before = GetCamera().GetOrientation();
    VInput::InjectMouseMove(x, y);
    RunSeconds(1.0f);
    return GetCamera().GetOrientation() - before;
  };
  constexpr float kDegreesPerCount = 0.1f;
  EXPECT_NEAR(turn(100, 0).x, -100 * kDegreesPerCount, 0.1f);  // to the right
  EXPECT_NEAR(turn(0, 50).y, 50 * kDegreesPerCount, 0.1f);     // down

  Settings& settings = m_Globals->GetSettings();
  settings.Set("Gameplay.x_sensitivity", "1.5");
  settings.Set("Gameplay.invertcontrollery", "true");
  GetManager().UpdateSensitivity();
  GetManager().UpdateInvertY();
  EXPECT_NEAR(turn(100, 0).x, -200 * kDegreesPerCount, 0.1f);
  EXPECT_NEAR(turn(0, 50).y, -50 * kDegreesPerCount, 0.1f);

  GetManager().m_ZoomFieldOfView = settings.GetFloat("FOV.Fixed") / 4;
  EXPECT_NEAR(turn(100, 0).x, -50 * kDegreesPerCount, 0.1f);
  RunSeconds(2.0f);
  EXPECT_NEAR(GetApp().GetRequestedFieldOfView().x, settings.GetFloat("FOV.Fixed") / 4, 1.0f);
}

TEST_F(CameraTest, SurvivesAnySensitivityInTheSettingsFile)
{
  for (const char* value : {"20", "1000", "-1000"})
  {
    m_Globals->GetSettings().Set("Gameplay.x_sensitivity", value);
    m_Globals->GetSettings().Set("Gameplay.y_sensitivity", value);
    GetManager().UpdateSensitivity();
    VInput::InjectMouseMove(100, 100);
    RunSeconds(0.5f);
    EXPECT_TRUE(GetCamera().GetPosition().IsValid() && GetCamera().GetDirection().IsValid()) << value;
  }
}

TEST_F(CameraTest, ShakesFadeOutAndLeaveNoTrace)
{
  const auto shake = [this](bool isPlayerCameraOnly) {
    GetManager().AddCameraShake({.axisSpeeds = {1, 2, 3},
                                 .axisLimits = {5, 5, 5},
                                 .rollSpeed = 3,
                                 .duration = 500,
                                 .rollLimit = 11.25f,
                                 .isPlayerCameraOnly = isPlayerCameraOnly},
                                0.0f);
  };
  const hkvVec3 position = GetCamera().GetPosition();
  shake(true);
  RunFrames(16);  // a quarter of a second
  EXPECT_NEAR(GetCamera().GetOrientation().z, -2.8125f, 0.01f);
  shake(true);  // ignored while the first shake is running
  RunFrames(17);
  EXPECT_NEAR(GetCamera().GetOrientation().z, 0.0f, 0.01f);
  EXPECT_LT(GetCamera().GetPosition().GetDistanceTo(position), 0.01f);

  // A cutscene has moved the camera, and leaves it there.
  GetManager().StopHandheldManipulation();
  GetCamera().Set(hkvMat3(), {1000, 0, 200});
  shake(true);
  RunFrames(10);
  EXPECT_EQ(GetCamera().GetPosition(), hkvVec3(1000, 0, 200));
  GetManager().ClearShakes();
  shake(false);
  RunFrames(10);
  EXPECT_NE(GetCamera().GetPosition(), hkvVec3(1000, 0, 200));
  RunFrames(30);
  EXPECT_EQ(GetCamera().GetPosition(), hkvVec3(1000, 0, 200));
}

// The modes' file

class CameraModesFileTest : public CameraTest
{
protected:
  static VString DescribeMode(const char* attributes, const char* distance = "300", const char* yaw = "0")
  {
    return FormatString(
        "<Mode %s><Smoothness value='6'/><FOVMod value='1'/><Yaw value='%s' limitLow='-181' limitHigh='181'/>"
        "<Pitch value='0' limitLow='-90' limitHigh='90'/><Distance value='%s'/><HeightCorrection value='100'/>\n"
        "<SideCorrection value='0'/><IgnoreBaseEntitiesOrientation value='1'/></Mode>\n",
        attributes, yaw, distance);
  }

  bool Load(const VString& modes, bool reload = false)
  {
    m_Data.Write("modes.xml", VString("<Settings><SwitchCameraSmoothness distance='1' height='1' side='1' time='0'/>"
                                      "</Settings>\n<CameraModes>\n") +
                                  modes + "</CameraModes>");
    return GetManager().LoadModesFile("modes.xml", reload);
  }

  float MeasureDistance(int mode)
  {
    GetManager().SwitchModeWithTarget(m_Target, mode);
    GetManager().TakeOver();
    RunSeconds(4.0f);
    return Flatten(GetCamera().GetPosition() - m_Target->GetPosition()).GetLength();
  }
};

TEST_F(CameraModesFileTest, DefinesModesByTypeAndNumber)
{
  ASSERT_TRUE(Load(DescribeMode("type='Fixed' enum='1'") + DescribeMode("type='HeadMounted,Orbit' enum='2'") +
                   DescribeMode("type='HeadMounted, Orbit' enum='3'") + DescribeMode("type='Orbit' enum='4'", "100") +
                   DescribeMode("type='Orbit' enum='4'", "2e2")));
  EXPECT_NEAR(MeasureDistance(2), 300.0f, 1.0f);
  EXPECT_NEAR(MeasureDistance(4), 200.0f, 1.0f) << "the later one replaces the earlier";
  for (const int undefined : {1, 3, 5})
  {
    GetManager().SwitchModeWithTarget(m_Target, undefined);
    EXPECT_FALSE(GetManager().GetCurrentMode());
    EXPECT_FALSE(GetManager().m_IsPlayerCameraActive) << "it gives the camera away";
  }
}

TEST_F(CameraModesFileTest, ANearModeKeepsItsDistance)
{
  PhysicsScenery scenery;
  scenery.AddFloor();
  ASSERT_TRUE(Load(DescribeMode("type='Orbit' enum='6'", "60")));
  EXPECT_NEAR(MeasureDistance(kCameraMode_Stand), 60.0f, 1.0f);
}

TEST_F(CameraModesFileTest, ReloadsWhileItIsUsed)
{
  ASSERT_TRUE(Load(DescribeMode("type='Orbit' enum='1'", "300")));
  EXPECT_NEAR(MeasureDistance(1), 300.0f, 1.0f);
  const hkvVec3 direction = GetCamera().GetDirection();
  ASSERT_TRUE(Load(DescribeMode("type='Orbit' enum='1'", "150", "90"), true));
  RunFrames(2);
  EXPECT_GT(Flatten(GetCamera().GetPosition()).GetLength(), 200.0f) << "it glides to the new distance";
  EXPECT_NEAR(MeasureDistance(1), 150.0f, 1.0f);
  EXPECT_LT(GetCamera().GetDirection().GetAngleBetween(direction), 1.0f);
}

TEST_F(CameraModesFileTest, KeepsDefaultsForWhatIsDamagedAfterOneWarningEach)
{
  EXPECT_TRUE(Load(DescribeMode("type='Orbit' enum='1'", "far") + DescribeMode("type='Orbit' enum='2'", "")));
  ASSERT_EQ(m_Errors.GetTexts().size(), 2u);
  EXPECT_THAT(m_Errors.GetTexts()[0].AsChar(), testing::HasSubstr("modes.xml(3)"));
  EXPECT_NEAR(MeasureDistance(1), 200.0f, 1.0f);
  Load(DescribeMode("type='Orbit' enum='1'", "far") + DescribeMode("type='Orbit' enum='2'", ""), true);
  EXPECT_EQ(m_Errors.GetTexts().size(), 2u) << "the same faults are reported once";

  m_Data.Write("broken.xml", "<Settings>\n<CameraModes");
  EXPECT_FALSE(GetManager().LoadModesFile("broken.xml", false));
  EXPECT_THAT(m_Errors.GetTexts().back().AsChar(), testing::HasSubstr("broken.xml(2)"));
  EXPECT_NEAR(MeasureDistance(1), 200.0f, 1.0f) << "the old modes stay";
}

// A guard close to the camera would fill the picture.
TEST_F(CharacterTest, WhoeverStandsBetweenCameraAndTargetFades)
{
  m_Scenery.AddFloor();
  CameraManager& manager = GetGame().GetCameraManager();
  manager.SwitchModeWithTarget(Spawn("VisBaseEntity_cl"), kCameraMode_Walk);
  manager.GetCurrentMode()->ResetBehindTarget(0.0f, true);
  manager.TakeOver();
  const hkvVec3 eye = GetMainCamera()->GetPosition();
  GrannyEntity* guard = SpawnCharacter({eye.x + 70.0f, eye.y, 0.0f});
  RunSeconds(1.0f);
  EXPECT_LT(guard->GetOpacity(), 0.5f);
  guard->SetRagdollEnabled(true);
  RunSeconds(3.0f);
  EXPECT_EQ(guard->GetOpacity(), 1.0f) << "he lies below the line of sight";
  guard->SetRagdollEnabled(false);
  guard->SetPosition({eye.x + 70.0f, eye.y, 0.0f});
  RunSeconds(1.0f);
  EXPECT_LT(guard->GetOpacity(), 0.5f);
  guard->SetPosition({400, 0, 0});
  RunSeconds(1.0f);
  EXPECT_EQ(guard->GetOpacity(), 1.0f);
}

// An open door would fill the picture of whoever has just come through it. A closed one hides the next room.
TEST_F(CameraTest, TheLeafOfAnOpenDoorFadesBeforeTheCamera)
{
  VMeshData leaf = MakeBoxMeshData({0, -2, -100}, {100, 2, 100});
  const std::vector<uint8_t> file = MakeMeshFile(leaf);
  m_Data.Write("leaf.model", {reinterpret_cast<const char*>(file.data()), file.size()});
  const hkvVec3 place = GetCamera().GetPosition() + hkvVec3(50, 0, 0);
  const auto door = GetGame().SpawnEntity("VaelDoor", "leaf.model", place, "DoorType=DOOR_ROTATING;EndPosRel=90/0/0");
  for (const bool isOpen : {false, true, false})
  {
    if (static_cast<VaelDoor*>(door.Get())->IsOpen != isOpen)
      static_cast<VaelDoor*>(door.Get())->Toggle(nullptr);
    RunSeconds(3.0f);
    EXPECT_EQ(door->GetOpacity() < 0.5f, isOpen);
  }
}

// A lock of hair in the corner of the picture would look like a fault.
TEST_F(CameraTest, TheTargetDisappearsWhereANicheLeavesNoMoreThanItsHairInThePicture)
{
  VisRenderContext_cl::GetMainContext()->SetViewport(0, 0, 1600, 900);
  VisRenderContext_cl::GetMainContext()->SetFOV(112.0f, 80.0f);
  PhysicsScenery scenery;
  scenery.AddFloor();
  AddSlopingRoof(scenery);
  scenery.AddSolidBox({0, -500, 0}, {200, -35, 400});
  scenery.AddSolidBox({0, 35, 0}, {200, 500, 400});
  for (const auto& [distance, opacity] : {std::pair(400.0f, 1.0f), {36.0f, 0.0f}, {400.0f, 1.0f}})
  {
    m_Target->SetPosition({distance, 0, 0});
    RunSeconds(1.5f);
    EXPECT_EQ(m_Target->GetOpacity(), opacity) << distance;
  }
}

// In a narrow and low corridor, the camera can only look from right behind him.
TEST_F(CameraTest, TheTargetFadesWhileHeHidesWhatThePlayerAimsAt)
{
  PhysicsScenery scenery;
  scenery.AddFloor();
  scenery.AddSolidBox({-1000, 28, 0}, {1000, 100, 400});
  scenery.AddSolidBox({-1000, -100, 0}, {1000, -28, 400});
  scenery.AddSolidBox({-1000, -100, 170}, {1000, 100, 400});
  RunSeconds(2.0f);
  EXPECT_EQ(m_Target->GetOpacity(), 1.0f);
  GetManager().m_ZoomFieldOfView = 80.0f;
  RunSeconds(1.0f);
  EXPECT_LT(m_Target->GetOpacity(), 0.7f);
  GetManager().m_ZoomFieldOfView = 0.0f;
  RunSeconds(1.0f);
  EXPECT_EQ(m_Target->GetOpacity(), 1.0f);
}

static constexpr const char* kHostile =
    "<Action name='$setStateForever'><Param name='$stateType' value='kAIStateType_Hostile'/></Action>";

// Lets the player's camera follow the target, from its usual place behind him.
static void FollowFromBehind(VisBaseEntity_cl* target)
{
  CameraManager& manager = VaelGame::Get()->GetCameraManager();
  manager.SwitchModeWithTarget(target, kCameraMode_Walk);
  manager.GetCurrentMode()->ResetBehindTarget(0.0f, true);
  manager.TakeOver();
}

// The player must see who strikes. Only an enemy whom the camera touches would fill the picture.
TEST_F(GuardTest, AnEnemyBeforeTheCameraFadesButStaysVisible)
{
  LoadHouse("<Assumption name='$ai_isDead'/>");
  FollowFromBehind(Spawn("VisBaseEntity_cl", {600, 500, 0}));
  Enemy& bill = GetGuard("bill");
  for (const auto& [distance, opacity] : {std::pair(10.0f, 0.0f), {70.0f, 0.5f}, {170.0f, 0.5f}})
  {
    const hkvVec3 eye = GetMainCamera()->GetPosition();
    bill.SetPosition({eye.x + distance, eye.y, 0.0f});
    RunSeconds(1.0f);
    EXPECT_NEAR(bill.GetOpacity(), opacity, 0.1f) << distance;
  }
  m_Scenery.AddSolidBox({500, 0, 0}, {569, 1000, 400});  // brings the camera closer
  bill.SetPosition({632, 500, 0});
  RunSeconds(2.0f);
  EXPECT_EQ(bill.GetOpacity(), 1.0f) << "he stands before the target";
}

TEST_F(GuardTest, TheCameraStepsAsideToShowAnOpponentWhomTheTargetHides)
{
  LoadHouse(kHostile);
  m_Scenery.AddFloor();
  VisBaseEntity_cl* target = Spawn("VisBaseEntity_cl", {500, 500, 0});
  FollowFromBehind(target);
  const hkvVec3 eye = GetMainCamera()->GetPosition();
  GetGuard("bill").SetPosition(target->GetPosition() + Flatten(target->GetPosition() - eye).GetNormalized() * 450.0f);
  RunSeconds(1.5f);
  const float aside = GetMainCamera()->GetPosition().GetDistanceTo(eye);
  EXPECT_GT(aside, 30.0f);
  EXPECT_EQ(target->GetOpacity(), 1.0f);
  RunSeconds(2.0f);
  EXPECT_NEAR(GetMainCamera()->GetPosition().GetDistanceTo(eye), aside, 5.0f) << "it stays there";
  GetGuard("bill").SetPosition({500, 900, 0});
  RunSeconds(2.0f);
  EXPECT_LT(GetMainCamera()->GetPosition().GetDistanceTo(eye), 5.0f);
}

// A charge is over before the camera has stepped aside.
TEST_F(GuardTest, TheTargetFadesAtOnceWhenHeHidesACharge)
{
  LoadHouse(kHostile);
  m_Scenery.AddFloor();
  VisBaseEntity_cl* target = Spawn("VisBaseEntity_cl", {500, 500, 0});
  FollowFromBehind(target);
  const hkvVec3 way = Flatten(target->GetPosition() - GetMainCamera()->GetPosition()).GetNormalized();
  Enemy& bill = GetGuard("bill");
  bill.SetPosition({500, 900, 0});
  RunSeconds(1.0f);
  EXPECT_EQ(target->GetOpacity(), 1.0f);
  bill.SetPosition(target->GetPosition() + way * 650.0f);
  for (int i = 0; i < 15; ++i)
  {
    bill.GetController()->IncMotionDelta(way * -10.0f);
    RunFrames();
  }
  EXPECT_LT(target->GetOpacity(), 0.6f);
}

// With a wall at his back, the camera stands above his head, and can't show both him and whoever comes at him.
TEST_F(GuardTest, TheViewFollowsThePlayersHandAtAWallInDanger)
{
  constexpr float kStep = 12.0f, kCountsPerDegree = 10.0f;  // degrees
  LoadHouse(kHostile);
  m_Scenery.AddFloor();
  m_Scenery.AddSolidBox({400, 0, 0}, {469, 1000, 400});
  FollowFromBehind(Spawn("VisBaseEntity_cl", {500, 500, 0}));
  RunSeconds(1.0f);
  for (float turned = 0.0f; turned < 360.0f; turned += kStep)
  {
    const hkvVec3 before = Flatten(GetMainCamera()->GetDirection());
    VInput::InjectMouseMove(kStep * kCountsPerDegree, 0.0f);
    RunSeconds(0.5f);
    EXPECT_NEAR(before.GetAngleBetween(Flatten(GetMainCamera()->GetDirection())), kStep, 3.0f) << turned;
    EXPECT_NEAR(GetMainCamera()->GetDirection().z, 0.0f, 0.05f) << turned;
  }
}
