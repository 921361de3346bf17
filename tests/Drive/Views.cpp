#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Media/Input/Input.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Game/Animations/Character/Directions.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Camera/CameraMode.h"
#include "Game/World/VaelGame.h"
#include "tests/Drive/Driver.h"
#include "tests/Drive/OddPlaces.h"
#include "tests/Drive/PlayerHands.h"

#include <random>

// Returns true if the avatar is in the picture, not behind a wall, and opaque enough. With a wall at his back, the
// camera may look over his head, and he isn't shown.
static bool SeesAvatar()
{
  constexpr float kEdgeOfPicture = 50.0f;  // degrees
  constexpr float kLeastOpacity = 0.45f;
  constexpr float kOverHisHead = 85.0f;  // horizontal distance
  const Avatar& avatar = *VaelGame::Get()->m_Avatar;
  const hkvVec3& eye = GetMainCamera()->GetPosition();
  const auto isFree = [&](float height) {
    const hkvVec3 part = avatar.GetPosition() + hkvVec3(0, 0, height);
    return !vPhysXModule::Get()->GetNxScene()->raycastClosestShape(eye, part, {.mask = kCollisionMask_Camera});
  };
  const float head = avatar.IsInCover() ? 100.0f : 165.0f;
  const float aside = GetYawBetween(avatar.GetPosition() - eye, GetMainCamera()->GetDirection());
  const bool looksOverHim = Flatten(avatar.GetPosition() - eye).GetLength() < kOverHisHead;
  return (looksOverHim || (avatar.GetOpacity() > kLeastOpacity && std::abs(aside) < kEdgeOfPicture)) &&
         (isFree(head) || isFree(0.7f * head));
}

// Runs against walls and furniture, turns the view, and waits there, sometimes in cover.
void Driver::LookAround(const VString& text)
{
  constexpr float kFastestTurn = 1800.0f, kTimeToTurn = 0.4f, kTimeToSettle = 1.6f;
  constexpr int kInCover = 3;  // one view in so many
  int count = 0;
  if (!ReadFrameCount(text, count))
    return;
  std::mt19937 random(EngineRand());
  const auto choose = [&](float low, float high) { return std::uniform_real_distribution(low, high)(random); };
  PlayerHands::Take(PlayerHands::Device::KeysAndMouse);
  for (int i = 0; i < count && !m_HasGameEnded; ++i)
  {
    const hkvVec3 direction = RotateAroundUpAxis({1, 0, 0}, choose(0.0f, 360.0f));
    const float seconds = choose(0.4f, 2.0f), turn = choose(-kFastestTurn, kFastestTurn);
    for (float time = 0.0f; time < seconds; time += Vision::GetTimer()->GetTimeDifference())
    {
      PlayerHands::Push(direction, 1.0f);
      if (time < kTimeToTurn)
        VInput::InjectMouseMove(turn * Vision::GetTimer()->GetTimeDifference(), 0.0f);
      RunFrame();
    }
    PlayerHands::Push({}, 0.0f);
    if (i % kInCover == 0)
      PlayerHands::Press(PlayerHands::Command::Cover);
    RunSeconds(kTimeToSettle);
    const hkvVec3& place = VaelGame::Get()->m_Avatar->GetPosition();
    const hkvVec3& eye = GetMainCamera()->GetPosition();
    if (!SeesAvatar())
      Fail(FormatString("Ilan, at %.0f %.0f %.0f, isn't seen from %.0f %.0f %.0f", place.x, place.y, place.z, eye.x,
                        eye.y, eye.z));
    PlayerHands::Release(PlayerHands::Command::Cover);
  }
}

// Runs near walls and furniture like somebody who is hunted: ahead, towards the camera and sideways. The view turns now
// and then. Use it with the console command views_watch.
void Driver::RoamAlongWalls(const VString& text)
{
  constexpr float kFastestTurn = 250.0f, kTimeToTurn = 0.5f, kTimeToRest = 0.8f;  // degrees a second; seconds
  constexpr float kShortestRun = 0.3f, kLongestRun = 1.0f;
  constexpr float kRuns[] = {0.0f, 180.0f, 90.0f, 180.0f, -90.0f};  // degrees to the left of the view
  int count = 0;
  if (!ReadFrameCount(text, count))
    return;
  OddPlaces places(EngineRand());
  for (int i = 0; i < count && !m_HasGameEnded; ++i)
  {
    PlayerHands::Take(i % 2 == 0 ? PlayerHands::Device::KeysAndMouse : PlayerHands::Device::Pad);
    places.PlacePlayer(places.ChooseStart());
    if (CameraMode* mode = VaelGame::Get()->GetCameraManager().GetCurrentMode())
      mode->ResetBehindTarget(0.0f, true);
    const float turn = places.ChooseBetween(-kFastestTurn, kFastestTurn);
    const hkvVec3 view = Flatten(GetMainCamera()->GetDirection());
    for (float time = 0.0f; time < kTimeToTurn; time += Vision::GetTimer()->GetTimeDifference())
    {
      PlayerHands::LookAt(GetMainCamera()->GetPosition() + RotateAroundUpAxis(view, turn * time) * 1000.0f);
      RunFrame();
    }
    PlayerHands::StopLooking();
    for (const float angle : kRuns)
    {
      const hkvVec3 direction = RotateAroundUpAxis(Avatar::GetCameraRelativeMove(0.0f, 1.0f), angle);
      const float seconds = places.ChooseBetween(kShortestRun, kLongestRun);
      for (float time = 0.0f; time < seconds; time += Vision::GetTimer()->GetTimeDifference())
      {
        PlayerHands::Push(direction, 1.0f);
        RunFrame();
      }
    }
    PlayerHands::Push({}, 0.0f);
    RunSeconds(kTimeToRest);
  }
}

// Turns the view to the left. A pad's stick turns it at its own speed.
void Driver::TurnView(float degreesPerSecond, float seconds)
{
  constexpr float kCountsPerDegree = 10.0f;
  const bool usesPad = PlayerHands::GetDevice() == PlayerHands::Device::Pad;
  if (usesPad)
    VInput::InjectControl(GetControlCode("CT_PAD_RIGHT_STICK_X"), std::copysign(1.0f, -degreesPerSecond));
  for (float time = 0.0f; time < seconds; time += Vision::GetTimer()->GetTimeDifference())
  {
    if (!usesPad)
      VInput::InjectMouseMove(-degreesPerSecond * kCountsPerDegree * Vision::GetTimer()->GetTimeDifference(), 0.0f);
    RunFrame();
  }
  PlayerHands::StopLooking();
}

// Stands near walls and furniture and looks around: half a turn in a fifth of a second, and a whole one steadily. Use
// it with the console command views_watch.
void Driver::TurnAround(const VString& text)
{
  constexpr float kFastTurn = 900.0f, kSteadyTurn = 120.0f;  // degrees per second
  constexpr float kPitches[] = {0.0f, 0.0f, 30.0f, 0.0f, -25.0f};
  constexpr int kPostures = 3;  // upright, crouching, in cover
  constexpr float kTimeToSettle = 0.6f;
  int count = 0;
  if (!ReadFrameCount(text, count))
    return;
  OddPlaces places(EngineRand());
  const VaelGame& game = *VaelGame::Get();
  for (int i = 0; i < count && !m_HasGameEnded; ++i)
  {
    PlayerHands::Take(i % 2 == 0 ? PlayerHands::Device::KeysAndMouse : PlayerHands::Device::Pad);
    places.PlacePlayer(places.ChooseStart());
    if (CameraMode* mode = game.GetCameraManager().GetCurrentMode())
      mode->ResetBehindTarget(0.0f, true);
    const int posture = i / 2 % kPostures;
    if (game.m_Avatar->WantsToSneak() != (posture == 1))
    {
      PlayerHands::Press(PlayerHands::Command::Sneak);
      RunFrame();
      PlayerHands::Release(PlayerHands::Command::Sneak);
    }
    if (posture == 2)
      PlayerHands::Press(PlayerHands::Command::Cover);
    const float pitch = kPitches[i % std::size(kPitches)];
    VInput::InjectMouseMove(0.0f, pitch * 10.0f);
    RunSeconds(kTimeToSettle);
    const float side = places.ChooseBetween(-1.0f, 1.0f) < 0.0f ? -1.0f : 1.0f;
    TurnView(side * kFastTurn, 0.2f);
    RunSeconds(kTimeToSettle);
    TurnView(side * kSteadyTurn, 360.0f / kSteadyTurn);
    RunSeconds(kTimeToSettle);
    TurnView(-side * kFastTurn, 0.2f);
    RunSeconds(kTimeToSettle);
    PlayerHands::Release(PlayerHands::Command::Cover);
  }
}
