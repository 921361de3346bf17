/*
 * Checks how the player's camera follows, turns, shakes and avoids walls, how its modes are read
 * from a file, and how figures that block the view fade. The tests inject mouse or stick input,
 * run frames, and then read the pose of the main camera or the opacity of an entity. A mode has to
 * be selected, placed behind its target and given control, in that order, before its view counts.
 * Most waiting times exist to let smoothing or fading finish. The later tests use guards as
 * obstacles or targets and set up the same camera themselves.
 */
#include "Engine/Physics/CharacterController.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Engine/Scene/Camera.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Camera/OrbitCameraMode.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Entities/VaelDoor.h"
#include "Game/World/JobList.h"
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
    // The target is created by its member initializer, so it exists before this body runs.
    // Resetting behind it at once spares the tests a glide from wherever the camera was.
    GetManager().SwitchModeWithTarget(m_Target, kCameraMode_Walk);
    GetManager().GetCurrentMode()->ResetBehindTarget(0.0f, true);
    GetManager().TakeOver();
  }
  // Drops controls that a test still holds, so that they don't act on the next one.
  ~CameraTest() override { VInput::Reset(); }

  CameraManager& GetManager() { return GetGame().GetCameraManager(); }
  VisContextCamera_cl& GetCamera() { return *GetMainCamera(); }

  static void UsePad()
  {
    // Pressing a button makes the pad the device in use. The start button doesn't turn the camera,
    // and the update is needed for the press to be seen before it is released.
    VInput::InjectControl(CT_PAD_START, 1.0f);
    VInput::Update();
    VInput::InjectControl(CT_PAD_START, 0.0f);
  }

  VisBaseEntity_cl* m_Target = Spawn("VisBaseEntity_cl");
};

// The target runs sideways through the picture, where even a small jitter is visible: a pixel is about a millimetre.
// Like a character, the target moves by the duration of the frame before.
TEST_F(CameraTest, FollowsWithoutShiveringAtAnyFrameRate)
{
  constexpr float kSpeed = 450.0f;
  // The last list mixes uneven frame times, which the modulo below repeats in a cycle.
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
        // Must be read before the new step is set, because that one applies to the next frame. The
        // target moves by the duration of the frame before.
        const float seconds = Vision::GetTimer()->GetTimeDifference();
        Vision::GetTimer()->SetFixedStep(frameTimes[frame % frameTimes.size()]);  // duration of the next frame
        m_Target->IncPosition({0.0f, kSpeed * lastSeconds, 0.0f});
        RunFrames();
        // A constant lag is harmless, since the target then stands still in the picture. A change
        // of the lag from one frame to the next is the jitter.
        const float lag = m_Target->GetPosition().y - GetCamera().GetPosition().y;
        // The first three seconds are left out, as the lag still grows while the camera picks up
        // speed.
        if (time > 3.0f)
          shiver = std::max(shiver, std::abs(lag - lastLag));
        lastLag = lag;
        lastSeconds = seconds;
        time += seconds;
      }
      // The limit is half a millimetre, although the target moves up to 450 * 0.033 = 15 cm in one
      // frame.
      EXPECT_LT(shiver, 0.05f) << (usesPad ? "pad, " : "mouse, ") << frameTimes.size() << " x " << frameTimes[0];
    }
  }
}

// The view belongs to the player's hand, so it doesn't slow down with the world.
TEST_F(CameraTest, TurnsAndStopsWithTheHandInSlowMotion)
{
  constexpr int kHalfSecond = 32;  // frames
  constexpr float kLongestGlide = 16.0f;
  const int kStick = GetControlCode("CT_PAD_RIGHT_STICK_X");
  const auto getYaw = [this] {
    return std::atan2(GetCamera().GetDirection().y, GetCamera().GetDirection().x) * kDegreesPerRadian;
  };
  for (const bool usesPad : {false, true})
  {
    float usualTurn = 0.0f;
    // Normal speed must come first, because its turn is what the slow one is compared with.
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
        // Mouse movement is injected again for each frame, while the stick keeps its value until
        // it is changed.
        if (!usesPad)
          VInput::InjectMouseMove(15.0f, 0.0f);
        RunFrames();
      }
      VInput::InjectControl(kStick, 0.0f);
      // One frame passes without input before the angle is taken, so what follows is only the
      // glide.
      RunFrames();
      const float stop = getYaw();
      RunFrames(kHalfSecond);
      // The remainder keeps the difference within half a turn: from -170 to 170 degrees is a turn
      // of 20, not of 340.
      const float turn = std::remainder(start - getYaw(), 360.0f);
      EXPECT_LT(std::abs(std::remainder(stop - getYaw(), 360.0f)), kLongestGlide) << usesPad << timeScale;
      EXPECT_GT(turn, 30.0f) << usesPad;
      usualTurn = timeScale == 1.0f ? turn : usualTurn;
      EXPECT_NEAR(turn, usualTurn, 1.0f) << usesPad;
    }
  }
  Vision::GetTimer()->SetSlowMotion(false);
}

// The player aims with short pushes of the stick.
TEST_F(CameraTest, TurnsInProportionToEachPushOfTheStick)
{
  const int kStick = GetControlCode("CT_PAD_RIGHT_STICK_X");
  const auto getYaw = [this] {
    return std::atan2(GetCamera().GetDirection().y, GetCamera().GetDirection().x) * kDegreesPerRadian;
  };
  // Returns the degrees turned by a push. The second before it lets older motion end, and the
  // second after it includes the glide in the result.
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
      // A push of 1/12 s lasts 5 frames at 60 a second and one frame at 12. Rounding is needed
      // because the quotient may lie just below a whole number. Both pushes must turn the view by
      // 180 / 12 = 15 degrees.
      const float turn = push(static_cast<int>(std::lround(seconds / frameSeconds)), frameSeconds);
      EXPECT_NEAR(turn / seconds, 180.0f, 3.0f) << seconds << " s, frames of " << frameSeconds;
    }
}

// The camera is rotated in all directions, in a corner under a low ceiling. It must never show the inside of the walls
// or what is behind them.
TEST_F(CameraTest, SeesNoWallBeforeItsTarget)
{
  PhysicsScenery scenery;
  scenery.AddFloor();
  // Two walls meet close to the target, and the ceiling is 50 above its head.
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
      // The way back is weaker than the way there, so the view drifts on from one swing to the
      // next and gets round. The mouse also swings up and down with another period, which varies
      // the pairs of angles.
      if (usesPad)
        VInput::InjectControl(kStick, i % 90 < 45 ? 1.0f : -0.7f);
      else
        VInput::InjectMouseMove(i % 90 < 45 ? 60.0f : -47.0f, i % 34 < 17 ? 40.0f : -43.0f);
      RunFrames();
      const hkvVec3& position = GetCamera().GetPosition();
      // The small sphere stands for the space right around the eye that must be free of walls. The
      // ray then makes sure that no wall lies between the head and the camera.
      ASSERT_EQ(scene.overlapSphereShapes({position, 4.5f}, {}), 0) << position.x << " " << position.y;
      ASSERT_FALSE(scene.raycastClosestShape(head, position, {})) << position.x << " " << position.y;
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
  // The frames stay within the second that the shake lasts.
  for (int i = 0; i < 60; ++i)
  {
    RunFrames();
    ASSERT_GT(GetCamera().GetPosition().z, 2.0f) << i;
  }
}

TEST_F(CameraTest, TurnsAsThePlayerHasSetIt)
{
  // Returns the change of orientation after the smoothing has ended: x is the yaw, y the pitch.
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
  // Makes the manager take over the changed settings.
  GetManager().UpdateSensitivity();
  GetManager().UpdateInvertY();
  // The setting of 1.5 doubles the turn to 20 degrees for 100 counts. The vertical sensitivity is
  // unchanged, so the pitch merely changes its sign.
  EXPECT_NEAR(turn(100, 0).x, -200 * kDegreesPerCount, 0.1f);
  EXPECT_NEAR(turn(0, 50).y, -50 * kDegreesPerCount, 0.1f);

  // A quarter of the field of view turns at a quarter of the speed, so that aiming feels the same:
  // 20 / 4 = 5 degrees.
  GetManager().m_ZoomFieldOfView = settings.GetFloat("FOV.Fixed") / 4;
  EXPECT_NEAR(turn(100, 0).x, -50 * kDegreesPerCount, 0.1f);
  RunSeconds(2.0f);
  EXPECT_NEAR(GetApp().GetRequestedFieldOfView().x, settings.GetFloat("FOV.Fixed") / 4, 1.0f);
}

TEST_F(CameraTest, SurvivesAnySensitivityInTheSettingsFile)
{
  // The speed of turning doesn't matter here. The position and direction must merely stay valid
  // numbers.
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
  // Halfway through, the roll is a quarter of its limit: 11.25 / 4 = 2.8125.
  EXPECT_NEAR(GetCamera().GetOrientation().z, -2.8125f, 0.01f);
  shake(true);  // ignored while the first shake is running
  // 33 frames have passed in all, just over half a second, so the first shake is over. Had the
  // second one been accepted, the camera would still be moving.
  RunFrames(17);
  EXPECT_NEAR(GetCamera().GetOrientation().z, 0.0f, 0.01f);
  EXPECT_LT(GetCamera().GetPosition().GetDistanceTo(position), 0.01f);

  // A cutscene has moved the camera, and leaves it there.
  GetManager().StopHandheldManipulation();
  GetCamera().Set(hkvMat3(), {1000, 0, 200});
  // A shake meant for the player's camera must not move one that something else controls.
  shake(true);
  RunFrames(10);
  EXPECT_EQ(GetCamera().GetPosition(), hkvVec3(1000, 0, 200));
  // The last shake would still be running, and the next one would be ignored.
  GetManager().ClearShakes();
  shake(false);
  RunFrames(10);
  EXPECT_NE(GetCamera().GetPosition(), hkvVec3(1000, 0, 200));
  // After 40 frames the shake has ended, and the camera must be back at exactly the same place,
  // without a remainder that adds up over several shakes.
  RunFrames(30);
  EXPECT_EQ(GetCamera().GetPosition(), hkvVec3(1000, 0, 200));
}

// The modes' file

class CameraModesFileTest : public CameraTest
{
protected:
  // Builds one mode that spans two lines, which matters for the line numbers in warnings. The
  // distance is text so that tests can pass damaged values.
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

  // Four seconds let the camera reach its distance, which is measured without the difference in
  // height.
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
  // A list of types must match without a blank after the comma, so number 3 stays undefined, like
  // the fixed mode 1. Of two modes with the same number the later one counts, and 2e2 is read as
  // 200.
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
  // Walls and floor can shorten the distance to the target, but a mode that is near by design must
  // keep its 60.
  EXPECT_NEAR(MeasureDistance(kCameraMode_Stand), 60.0f, 1.0f);
}

TEST_F(CameraModesFileTest, ReloadsWhileItIsUsed)
{
  ASSERT_TRUE(Load(DescribeMode("type='Orbit' enum='1'", "300")));
  EXPECT_NEAR(MeasureDistance(1), 300.0f, 1.0f);
  const hkvVec3 direction = GetCamera().GetDirection();
  // The new file starts at a yaw of 90, but a reload during play must not turn the player's view.
  // Just the distance changes.
  ASSERT_TRUE(Load(DescribeMode("type='Orbit' enum='1'", "150", "90"), true));
  RunFrames(2);
  // Still above 200 after two frames, so the camera hasn't jumped from 300 to 150.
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

  // The file breaks off on its second line. It is refused as a whole before it can replace the
  // modes in use.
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
  // A copy of the starting point, from which the places of the guard are measured.
  const hkvVec3 eye = GetMainCamera()->GetPosition();
  GrannyEntity* guard = SpawnCharacter({eye.x + 70.0f, eye.y, 0.0f});
  RunSeconds(1.0f);
  EXPECT_EQ(guard->GetOpacity(), 0.5f);
  guard->SetRagdollEnabled(true);
  RunSeconds(3.0f);
  EXPECT_EQ(guard->GetOpacity(), 1.0f) << "he lies below the line of sight";
  guard->SetRagdollEnabled(false);
  guard->SetPosition({eye.x + 70.0f, eye.y, 0.0f});
  RunSeconds(1.0f);
  EXPECT_EQ(guard->GetOpacity(), 0.5f);
  // Beside the camera he is faded out completely instead of by half.
  guard->SetPosition({eye.x, eye.y + 55.0f, 0.0f});
  RunSeconds(1.0f);
  EXPECT_EQ(guard->GetOpacity(), 0.0f) << "a part of him would look like a grid of dots";
  // Beyond the target he hides nothing, so he must become opaque again.
  guard->SetPosition({400, 0, 0});
  RunSeconds(1.0f);
  EXPECT_EQ(guard->GetOpacity(), 1.0f);
}

// An open door would fill the picture of whoever has just come through it. A closed one hides the next room.
TEST_F(CameraTest, TheLeafOfAnOpenDoorFadesBeforeTheCamera)
{
  VMeshData leaf = MakeBoxMeshData({0, -2, -100}, {100, 2, 100});
  // The door needs a model, so a plain box is written to the data folder as a mesh file.
  const std::vector<uint8_t> file = MakeMeshFile(leaf);
  m_Data.Write("leaf.model", {reinterpret_cast<const char*>(file.data()), file.size()});
  const hkvVec3 place = GetCamera().GetPosition() + hkvVec3(50, 0, 0);
  const auto door = GetGame().SpawnEntity("VaelDoor", "leaf.model", place, "DoorType=DOOR_ROTATING;EndPosRel=90/0/0");
  // The first pass leaves the door as it was spawned, the second opens it, the third closes it
  // again. This shows that the fading is also undone.
  for (const bool isOpen : {false, true, false})
  {
    if (static_cast<VaelDoor*>(door.Get())->IsOpen != isOpen)
      static_cast<VaelDoor*>(door.Get())->Toggle(nullptr);
    RunSeconds(3.0f);
    EXPECT_EQ(door->GetOpacity() < 0.5f, isOpen);
  }
}

// In a narrow and low corridor, the camera can only look from right behind him.
TEST_F(CameraTest, TheTargetFadesWhileHeHidesWhatThePlayerAimsAt)
{
  PhysicsScenery scenery;
  scenery.AddFloor();
  // The walls leave a width of 56 and the ceiling a height of 190, so the camera can't step aside
  // or rise above him.
  scenery.AddSolidBox({-1000, 28, 0}, {1000, 100, 400});
  scenery.AddSolidBox({-1000, -100, 0}, {1000, -28, 400});
  scenery.AddSolidBox({-1000, -100, 190}, {1000, 100, 400});
  RunSeconds(2.0f);
  EXPECT_EQ(m_Target->GetOpacity(), 1.0f);
  // Zooming is what aiming means to the camera. Setting 0 ends it, and the target must return.
  GetManager().m_ZoomFieldOfView = 80.0f;
  RunSeconds(1.0f);
  EXPECT_LT(m_Target->GetOpacity(), 0.7f);
  GetManager().m_ZoomFieldOfView = 0.0f;
  RunSeconds(1.0f);
  EXPECT_EQ(m_Target->GetOpacity(), 1.0f);
}

// He may land with his back to a wall. Then the camera is so close to him that he would fill the picture.
TEST_F(CameraTest, TheTargetStaysGoneBeforeANearCameraWhileALeapFadesHimIn)
{
  PhysicsScenery scenery;
  scenery.AddFloor();
  scenery.AddSolidBox({-1000, -1000, 0}, {-29, 1000, 400});
  RunSeconds(2.0f);
  EXPECT_EQ(m_Target->GetOpacity(), 0.0f);
  // The job raises the opacity over half a second while the camera wants it at 0. It is checked
  // after each frame, for longer than the job lasts, since even one visible frame would flicker.
  GetGame().GetJobs().AddJob(new EntityFadeJob(m_Target, 0.5f, false));
  for (int i = 0; i < 40; ++i)
  {
    RunFrames();
    EXPECT_EQ(m_Target->GetOpacity(), 0.0f) << i;
  }
}

// Action for the house's script that makes a guard hostile for good.
static constexpr const char* kHostile =
    "<Action name='$setStateForever'><Param name='$stateType' value='kAIStateType_Hostile'/></Action>";

// Lets the player's camera follow the target, from its usual place behind him.
static void FollowFromBehind(VisBaseEntity_cl* target)
{
  // The same steps as in the fixture for the camera, for tests that are built on the one for
  // guards.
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
  for (const auto& [distance, opacity] : {std::pair(10.0f, 0.0f), {70.0f, 0.5f}, {150.0f, 0.5f}})
  {
    // Taken anew for each distance, as the camera may have moved meanwhile.
    const hkvVec3 eye = GetMainCamera()->GetPosition();
    bill.SetPosition({eye.x + distance, eye.y, 0.0f});
    RunSeconds(1.0f);
    EXPECT_NEAR(bill.GetOpacity(), opacity, 0.1f) << distance;
  }
  m_Scenery.AddSolidBox({500, 0, 0}, {569, 1000, 400});  // brings the camera closer
  // He is now 32 beyond the target at 600, so he is near the camera but hides nothing.
  bill.SetPosition({632, 500, 0});
  RunSeconds(2.0f);
  EXPECT_EQ(bill.GetOpacity(), 1.0f) << "he stands before the target";
}

// Whoever crouches bends forwards, so his head may be near the camera while his feet are not.
TEST_F(GuardTest, TheHeadOfACrouchingTargetDoesNotFillThePicture)
{
  LoadHouse("<Assumption name='$ai_isDead'/>");
  m_Scenery.AddFloor();
  m_Scenery.AddSolidBox({400, 0, 0}, {542, 1000, 400});  // brings the camera closer
  Enemy& bill = GetGuard("bill");
  bill.SetPosition({600, 500, 0});
  bill.SetOrientation({});
  bill.SetMoveType(MOVE_SNEAK);
  FollowFromBehind(&bill);
  // The sneaking mode follows after the camera has been placed, so it starts from behind him.
  VaelGame::Get()->GetCameraManager().SwitchModeWithTarget(&bill, kCameraMode_SneakStand);
  VInput::InjectMouseMove(0.0f, -250.0f);  // looks up
  // His feet stay where they are. At 0 degrees he bends away from the camera and is shown, at 180
  // his head comes close to it and he must vanish.
  for (const auto& [yaw, isShown] : {std::pair(0.0f, true), {180.0f, false}})
  {
    bill.SetOrientation({yaw, 0, 0});
    RunSeconds(2.0f);
    EXPECT_EQ(bill.GetOpacity() > 0.0f, isShown) << yaw;
  }
}

// A charge is over before the camera has stepped aside.
TEST_F(GuardTest, TheTargetFadesAtOnceWhenHeHidesACharge)
{
  LoadHouse(kHostile);
  m_Scenery.AddFloor();
  VisBaseEntity_cl* target = Spawn("VisBaseEntity_cl", {500, 500, 0});
  FollowFromBehind(target);
  // Level direction from the camera through the target. An enemy on this line is hidden by the
  // target.
  const hkvVec3 way = Flatten(target->GetPosition() - GetMainCamera()->GetPosition()).GetNormalized();
  Enemy& bill = GetGuard("bill");
  // Waits at the side first, so that the target is known to be opaque before the charge.
  bill.SetPosition({500, 900, 0});
  RunSeconds(1.0f);
  EXPECT_EQ(target->GetOpacity(), 1.0f);
  bill.SetPosition(target->GetPosition() + way * 650.0f);
  // He comes 15 * 10 = 150 closer in less than a quarter of a second, and the target must have
  // faded noticeably by then.
  for (int i = 0; i < 15; ++i)
  {
    bill.GetController()->IncMotionDelta(way * -10.0f);
    RunFrames();
  }
  EXPECT_LT(target->GetOpacity(), 0.6f);
}
