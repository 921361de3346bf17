#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Timer.h"
#include "Engine/Media/Input/Input.h"
#include "Engine/Navigation/NavMeshResource.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "tests/Drive/Driver.h"
#include "tests/Drive/PlayerHands.h"

#include <random>

namespace
{
Avatar& GetPlayer()
{
  return *VaelGame::Get()->m_Avatar;
}

class LeapTour
{
public:
  explicit LeapTour(unsigned int seed) : m_Random(seed) {}

  // Returns a place in the player's zone where he can stand, mostly one that touches a wall, a door, furniture or the
  // edge of the floor. Other zones may be unloaded at any time.
  hkvVec3 ChooseStart()
  {
    constexpr float kStep = 5.0f, kLongestWay = 600.0f;
    constexpr int kOpenFloor = 4;  // one start in so many is anywhere
    hkvVec3 place = ChooseOpenPlace();
    if (m_Random() % kOpenFloor == 0)
      return place;
    const float angle = ChooseBetween(0.0f, 6.28f);
    const hkvVec3 step = hkvVec3(std::cos(angle), std::sin(angle), 0) * kStep;
    for (float way = 0.0f; way < kLongestWay; way += kStep)
    {
      hkvVec3 next = place + step;
      if (!FindFloor(next) || !CanStandAt(next))
        return place;
      place = next;
    }
    return place;
  }
  // Enters the zone as well, because the player may have run into another one since.
  void PlacePlayer(const hkvVec3& place)
  {
    ZoneSceneManager::Get()->EnterZone(m_Zone);
    GetPlayer().PlaceAt(place);
  }
  float ChooseBetween(float low, float high) { return std::uniform_real_distribution(low, high)(m_Random); }

private:
  hkvVec3 ChooseOpenPlace()
  {
    constexpr int kTries = 1000;
    const auto nodes = GetSceneNavMesh()->GetNodes();
    for (int i = 0; i < kTries; ++i)
    {
      const hkvVec3& place = nodes[m_Random() % nodes.size()].middle;
      if (CanStandAt(place))
        return place;
    }
    return GetPlayer().GetPosition();
  }
  bool CanStandAt(const hkvVec3& place) const
  {
    constexpr hkvVec3 kStepHeight(0, 0, 26);
    // The capsule also excludes places with doors.
    return ZoneSceneManager::Get()->FindZoneAtPosition(place) == m_Zone &&
           GetPlayer().IsCapsuleFreeAt(place + kStepHeight);
  }
  static bool FindFloor(hkvVec3& place)
  {
    constexpr hkvVec3 kAbove(0, 0, 30), kDown(0, 0, -60);
    const std::optional<hkvVec3> floor = GetPlayer().FindGroundBelow(place + kAbove, kDown);
    place.z = floor ? floor->z : place.z;
    return floor.has_value();
  }

  std::mt19937 m_Random;
  ZoneResource* m_Zone = ZoneSceneManager::Get()->GetCurrentZone();
};

// Returns true while the player leaps or climbs over a railing.
bool IsMoving()
{
  return VaelGame::Get()->IsBlocked(BlockKind::Input) ||
         (GetPlayer().m_eMoveState != AvatarMoveState::Normal && GetPlayer().m_eMoveState != AvatarMoveState::InCover);
}

// Returns null if the avatar can stand where he is. The mark is null after a leap onto a ledge, from which he has
// climbed on.
const char* FindFaultOfLanding(const hkvVec3* mark)
{
  constexpr float kTolerance = 30.0f, kStair = 50.0f;
  constexpr hkvVec3 kClearance(0, 0, 5);
  const CoverFinder& finder = VaelGame::Get()->GetCoverFinder();
  const hkvVec3& position = GetPlayer().GetPosition();
  if (!GetPlayer().IsAlive())
    return "into death";
  if (!ZoneSceneManager::Get()->FindZoneAtPosition(position))
    return "outside the level";
  if (IsMoving())
    return "without end";
  if (mark && (Flatten(position - *mark).GetLength() > kTolerance || std::abs(position.z - mark->z) > kStair))
    return "beside its mark";
  if (!finder.IsInsideAllowedArea(position))
    return "into a forbidden place";
  return finder.TestCapsule(position + kClearance, false, false, 0.7f) > 0 ? "into something solid" : nullptr;
}
}

void Driver::RunSeconds(float seconds)
{
  for (float time = 0.0f; time < seconds && !m_HasGameEnded; time += Vision::GetTimer()->GetTimeDifference())
    RunFrame();
}

// Tries all directions.
bool Driver::CanWalkAway()
{
  constexpr float kWay = 60.0f, kPatience = 0.8f;
  const hkvVec3 start = GetPlayer().GetPosition();
  const auto isAway = [&start] { return Flatten(GetPlayer().GetPosition() - start).GetLength() > kWay; };
  for (int direction = 0; direction < 8 && !isAway() && !m_HasGameEnded; ++direction)
  {
    const float angle = static_cast<float>(direction) * 0.785f;
    for (float time = 0.0f; time < kPatience && !isAway(); time += Vision::GetTimer()->GetTimeDifference())
    {
      PlayerHands::Push({std::cos(angle), std::sin(angle), 0}, 1.0f);
      RunFrame();
    }
  }
  PlayerHands::Push({}, 0.0f);
  return isAway();
}

// Leaps from random places in random directions, using the controls. After each leap, the player runs until something
// stops him, and gets away from there.
void Driver::LeapAround(const VString& text)
{
  constexpr float kTimeToAim = 0.4f, kLongestLeap = 6.0f, kTimeToSettle = 0.5f, kLongestRun = 1.5f;  // seconds
  constexpr int kFramesToTrustMark = 3;  // the view is still turning
  constexpr int kTriesPerLeap = 10;
  constexpr unsigned int kFromCover = 4;  // he takes cover before one leap in so many
  int count = 0;
  if (!ReadFrameCount(text, count))
    return;
  LeapTour tour(EngineRand());
  PlayerHands::Take(PlayerHands::Device::KeysAndMouse);
  int places[3] = {};  // counts of leaps onto free ground, into cover, and onto a ledge
  int leaps = 0;
  for (int tries = 0; leaps < count && tries < count * kTriesPerLeap && !m_HasGameEnded; ++tries)
  {
    const hkvVec3 start = tour.ChooseStart();
    tour.PlacePlayer(start);
    if (tries % kFromCover == 0)
      PlayerHands::Press(PlayerHands::Command::Cover);
    RunSeconds(kTimeToSettle);
    VInput::InjectMouseMove(tour.ChooseBetween(-1500, 1500), tour.ChooseBetween(-150, 150));
    PlayerHands::Press(PlayerHands::Command::Leap);
    RunSeconds(kTimeToAim);
    int framesWithMark = 0;
    for (int i = 0; i < kFramesToTrustMark; ++i)
    {
      RunFrame();
      framesWithMark += GetSelectionManager()->GetTeleportTarget() ? 1 : 0;
    }
    const CoverCandidate* aim = GetSelectionManager()->GetTeleportTarget();
    const CoverCandidate target = aim ? *aim : CoverCandidate();
    if (aim)  // otherwise, the control would open doors and letters
      PlayerHands::Press(PlayerHands::Command::Use);
    RunFrame();
    for (const auto command : {PlayerHands::Command::Use, PlayerHands::Command::Leap, PlayerHands::Command::Cover})
      PlayerHands::Release(command);
    const VString way = FormatString("from %.0f %.0f %.0f to %.0f %.0f %.0f", start.x, start.y, start.z,
                                     target.target.x, target.target.y, target.target.z);
    if (!GetPlayer().IsTeleporting())
    {
      if (framesWithMark == kFramesToTrustMark && GetSelectionManager()->GetTeleportTarget())
        Fail("there was a mark, but no leap " + way);
      RunFrame();
      continue;
    }
    ++leaps;
    const bool isOntoLedge = GetPlayer().IsUsingLedge();
    ++places[isOntoLedge ? 2 : target.kind == CoverKind::Cover ? 1 : 0];
    for (float time = 0.0f; time < kLongestLeap && IsMoving(); time += Vision::GetTimer()->GetTimeDifference())
      RunFrame();
    RunSeconds(kTimeToSettle);
    const hkvVec3 end = GetPlayer().GetPosition();
    const char* fault = FindFaultOfLanding(isOntoLedge ? nullptr : &target.target);
    if (!fault && !CanWalkAway())
      fault = "where he can't walk";
    if (fault)
      Fail("a leap " + way + FormatString(" went %s, to %.0f %.0f %.0f", fault, end.x, end.y, end.z));
    const float angle = tour.ChooseBetween(0.0f, 6.28f);
    for (float time = 0.0f; time < kLongestRun && !fault; time += Vision::GetTimer()->GetTimeDifference())
    {
      PlayerHands::Push({std::cos(angle), std::sin(angle), 0}, 1.0f);
      RunFrame();
    }
    const hkvVec3 stop = GetPlayer().GetPosition();
    if (!fault && !IsMoving() && !CanWalkAway())
      Fail(FormatString("he is stuck at %.0f %.0f %.0f", stop.x, stop.y, stop.z));
  }
  if (leaps < count)
    Fail(FormatString("only %i leaps were possible", leaps));
  ConsolePrint("leaps: %i to free ground, %i into cover, %i onto ledges", places[0], places[1], places[2]);
}
