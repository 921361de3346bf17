#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/World/VaelGame.h"
#include "tests/Drive/Driver.h"
#include "tests/Drive/OddPlaces.h"
#include "tests/Drive/PlayerHands.h"

// Returns whether somebody fits there. Steps don't count, so his feet are higher than the floor.
static bool HasRoomAt(const hkvVec3& floor, float radius)
{
  constexpr float kHighestStep = 26.0f, kHeight = 150.0f;
  const hkvVec3 low = floor + hkvVec3(0, 0, kHighestStep + radius), high = floor + hkvVec3(0, 0, kHeight - radius);
  const NxQueryFilter filter{.mask = kCollisionMask_Controller, .ignoredObjects = {VaelGame::Get()->m_Avatar}};
  return vPhysXModule::Get()->GetNxScene()->overlapCapsuleShapes({low, high, radius}, filter) == 0;
}

// Returns whether there is room for the player all the way. He is a little slimmer, because he touches what has stopped
// him.
static bool IsWayFree(hkvVec3 place, const hkvVec3& way)
{
  constexpr float kStep = 5.0f, kRadius = 30.0f;
  for (float distance = 0.0f; distance < way.GetLength(); distance += kStep)
  {
    place += way.GetNormalized() * kStep;
    if (!OddPlaces::FindFloor(place) || !HasRoomAt(place, kRadius))
      return false;
  }
  return true;
}

// Returns whether a step aside is enough to run on, at most at a slant to the direction.
static bool HasWayRound(const hkvVec3& start, const hkvVec3& direction)
{
  constexpr float kWidestSlant = 30.0f, kTurn = 15.0f;
  constexpr float kLongestStep = 40.0f, kStep = 5.0f, kWayAhead = 80.0f;
  for (float slant = -kWidestSlant; slant <= kWidestSlant; slant += kTurn)
  {
    const hkvVec3 way = RotateAroundUpAxis(direction, slant);
    const hkvVec3 aside(-way.y, way.x, 0);
    for (float step = -kLongestStep; step <= kLongestStep; step += kStep)
      if (IsWayFree(start, aside * step) && IsWayFree(start + aside * step, way * kWayAhead))
        return true;
  }
  return false;
}

// Runs against walls, posts and furniture from many sides, at any angle.
void Driver::RunIntoObstacles(const VString& text)
{
  constexpr float kWidestAngle = 60.0f;  // degrees between the run and the way to the obstacle
  constexpr float kTimeToRest = 0.1f, kTimeToArrive = 0.5f, kPatience = 1.0f;
  constexpr float kProgress = 25.0f;
  int count = 0;
  if (!ReadFrameCount(text, count))
    return;
  OddPlaces places(EngineRand());
  const VWeakPtr<Avatar> avatar = VaelGame::Get()->m_Avatar;
  const auto run = [this](const hkvVec3& direction, float seconds) {
    for (float time = 0.0f; time < seconds; time += Vision::GetTimer()->GetTimeDifference())
    {
      PlayerHands::Push(direction, 1.0f);
      RunFrame();
    }
  };
  for (int i = 0; i < count && !m_HasGameEnded; ++i)
  {
    hkvVec3 ahead;
    places.PlacePlayer(places.ChooseObstacle(ahead));
    const hkvVec3 direction = RotateAroundUpAxis(ahead, places.ChooseBetween(-kWidestAngle, kWidestAngle));
    PlayerHands::Push({}, 0.0f);
    RunSeconds(kTimeToRest);
    run(direction, kTimeToArrive);
    const hkvVec3 before = avatar->GetPosition();
    run(direction, kPatience);
    const hkvVec3 stop = avatar->GetPosition();
    if (stop.GetDistanceTo(before) < kProgress && HasWayRound(stop, direction))
      Fail(FormatString("he is held at %.0f %.0f %.0f while he runs towards %.0f %.0f, although a step aside would do",
                        stop.x, stop.y, stop.z, stop.x + direction.x * 100.0f, stop.y + direction.y * 100.0f));
  }
  PlayerHands::Push({}, 0.0f);
}
