/*
 * Checks that the mark of a leap follows a quick turn of the view. Each try draws a start and a
 * goal, looks at the goal until the camera rests, turns away sideways, and then turns back by the
 * same amount while pressing Leap. A quarter of a second later, the mark has to be near the goal.
 * Tries without a clear view of the goal don't count as leaps.
 */
#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Media/Input/Input.h"
#include "Engine/Physics/CollisionGroups.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Game/AI/AIUtil.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/World/VaelGame.h"
#include "tests/Drive/Driver.h"
#include "tests/Drive/OddPlaces.h"
#include "tests/Drive/PlayerHands.h"

// Looks away, turns the view back to a place on the floor, and counts how often the mark is there a quarter of a second
// later.
void Driver::LeapQuickly(const VString& text)
{
  constexpr float kNearest = 250.0f, kFarthest = 800.0f, kSamePlace = 100.0f, kFarthestTurn = 900.0f;
  constexpr float kTimeToAim = 1.2f, kTimeToSettle = 0.5f, kTimeToClick = 0.25f;  // seconds
  constexpr int kTriesPerLeap = 100, kLeapsPerMiss = 8;
  constexpr hkvVec3 kEyes(0, 0, 165), kAboveFloor(0, 0, 5);
  int count = 0;
  if (!ReadFrameCount(text, count))
    return;
  OddPlaces tour(EngineRand());
  PlayerHands::Take(PlayerHands::Device::KeysAndMouse);
  int leaps = 0, misses = 0;
  for (int tries = 0; leaps < count && tries < count * kTriesPerLeap && !m_HasGameEnded; ++tries)
  {
    const hkvVec3 start = tour.ChooseStart(), place = tour.ChooseStart();
    const float distance = start.GetDistanceTo(place);
    const auto isSeenFrom = [&](const hkvVec3& eye) {
      // The line ends a little above the floor, so that the floor itself doesn't block it.
      return AITraceLine(eye, place + kAboveFloor, nullptr, kCollisionMask_Geometry);
    };
    // The view is estimated from eye height here, because the player isn't at the start yet. It is
    // checked again from the real camera after aiming.
    if (distance < kNearest || distance > kFarthest || !isSeenFrom(start + kEyes) ||
        !VaelGame::Get()->GetCoverFinder().IsInsideAllowedArea(place))
      continue;
    tour.PlacePlayer(start);
    for (float time = 0.0f; time < kTimeToAim; time += Vision::GetTimer()->GetTimeDifference())
    {
      PlayerHands::LookAt(place);
      RunFrame();
    }
    // The camera follows the mouse with a delay, so it gets time to rest before the turn.
    RunSeconds(kTimeToSettle);
    if (!isSeenFrom(GetMainCamera()->GetPosition()))
      continue;
    ++leaps;
    const float turn = tour.ChooseBetween(-kFarthestTurn, kFarthestTurn);
    VInput::InjectMouseMove(turn, 0.0f);
    RunSeconds(kTimeToSettle);
    PlayerHands::Press(PlayerHands::Command::Leap);
    VInput::InjectMouseMove(-turn, 0.0f);
    RunSeconds(kTimeToClick);
    const CoverCandidate* mark = GetSelectionManager()->GetTeleportTarget();
    // The mark is judged while Leap is still held. Having no mark at all is a miss, too.
    if (!mark || mark->target.GetDistanceTo(place) > kSamePlace)
    {
      ++misses;
      ConsolePrint("a quick leap from %.0f %.0f %.0f misses %.0f %.0f %.0f", start.x, start.y, start.z, place.x,
                   place.y, place.z);
    }
    PlayerHands::Release(PlayerHands::Command::Leap);
  }
  ConsolePrint("%i of %i quick leaps miss their place", misses, leaps);
  // 20 leaps may have 2 misses; fewer than 8 may have none.
  if (leaps < count || misses > count / kLeapsPerMiss)
    Fail("quick leaps don't lead where the player looks");
}
