#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Game/Animations/Character/Directions.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "tests/Drive/Driver.h"
#include "tests/Drive/OddPlaces.h"
#include "tests/Drive/PlayerHands.h"

#include <algorithm>
#include <deque>
#include <map>

// Returns whether there is room for the player all the way. The capsule is a little slimmer, because he touches what
// has stopped him.
static bool IsWayFree(hkvVec3 place, const hkvVec3& way)
{
  constexpr float kStep = 5.0f, kRadiusScale = 0.97f;
  constexpr hkvVec3 kStepHeight(0, 0, 26);
  const CoverFinder& finder = VaelGame::Get()->GetCoverFinder();
  for (float distance = 0.0f; distance < way.GetLength(); distance += kStep)
  {
    place += way.GetNormalized() * kStep;
    if (!OddPlaces::FindFloor(place) || finder.TestCapsule(place + kStepHeight, false, false, kRadiusScale) > 0)
      return false;
  }
  return true;
}

// Returns whether a step aside is enough to run on, at most at a slant to the direction.
static bool HasWayRound(const hkvVec3& start, const hkvVec3& direction)
{
  constexpr float kWidestSlant = 45.0f, kTurn = 15.0f;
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

// Runs against whatever stands in the way, from many sides and at any angle.
void Driver::RunIntoObstacles(const VString& text)
{
  constexpr float kWidestAngle = 1.0f;  // radians between the run and the way to the obstacle
  constexpr float kTimeToArrive = 0.5f, kPatience = 1.0f, kProgress = 25.0f;
  int count = 0;
  const VWeakPtr<Avatar> avatar = VaelGame::Get()->m_Avatar;
  if (!ReadFrameCount(text, count))
    return;
  OddPlaces places(EngineRand());
  int held = 0, stands = 0, bumps = 0;
  for (int tries = 0; tries < count && !m_HasGameEnded; ++tries)
  {
    hkvVec3 ahead;
    const hkvVec3 start = places.ChooseObstacle(ahead);
    if (ahead.IsZero())
      continue;
    ++bumps;
    const hkvVec3 direction = RotateAroundUpAxis(ahead, places.ChooseBetween(-kWidestAngle, kWidestAngle) * 57.3f);
    hkvVec3 begin = start;
    if (const char* at = getenv("AT"))
    {
      float yaw = 0;
      sscanf(at, "%f %f %f %f", &begin.x, &begin.y, &begin.z, &yaw);
      const_cast<hkvVec3&>(direction) = RotateAroundUpAxis({1, 0, 0}, yaw);
    }
    avatar->PlaceAt(begin);
    PlayerHands::Push({}, 0.0f);
    RunSeconds(0.1f);
    const auto run = [this, &direction](float seconds) {
      for (float time = 0.0f; time < seconds; time += Vision::GetTimer()->GetTimeDifference())
      {
        PlayerHands::Push(direction, 1.0f);
        RunFrame();
      }
    };
    run(kTimeToArrive);
    const hkvVec3 before = avatar->GetPosition();
    run(kPatience);
    const hkvVec3 stop = avatar->GetPosition();
    if (stop.GetDistanceTo(before) >= kProgress)
      continue;
    ++stands;
    if (!HasWayRound(stop, direction))
      continue;
    ++held;
    ConsolePrint("held at %.0f %.0f %.0f running to %.0f", stop.x, stop.y, stop.z, GetYaw(direction));
  }
  PlayerHands::Push({}, 0.0f);
  ConsolePrint("obstacles: %i runs, stands %i, held %i times", bumps, stands, held);
}

namespace
{
// The floor of the player's zone as a grid: where a slim person would fit, and where the player does.
class FloorGrid
{
public:
  static constexpr float kCell = 10.0f;
  struct Cell
  {
    float height = 0.0f;
    bool hasRoom = false;  // for the player
  };
  using Key = std::pair<int, int>;

  FloorGrid()
  {
    const hkvVec3& start = VaelGame::Get()->m_Avatar->GetPosition();
    const Key first = ToKey(start);
    m_Cells[first] = {start.z, true};
    std::deque<Key> open{first};
    for (; !open.empty(); open.pop_front())
      for (const auto& [dx, dy] : {Key{1, 0}, Key{-1, 0}, Key{0, 1}, Key{0, -1}})
      {
        const Key next{open.front().first + dx, open.front().second + dy};
        if (!m_Cells.contains(next) && Add(next, m_Cells[open.front()].height))
          open.push_back(next);
      }
  }
  bool HasRoom(const Key& key) const
  {
    const auto cell = m_Cells.find(key);
    return cell != m_Cells.end() && cell->second.hasRoom;
  }
  const std::map<Key, Cell>& GetCells() const { return m_Cells; }
  // Returns whether the player gets from one to the other without a long way round.
  bool IsNear(const Key& from, const Key& to) const
  {
    constexpr size_t kMostSteps = 45;
    std::map<Key, size_t> steps{{from, 0}};
    std::deque<Key> open{from};
    for (; !open.empty() && steps[open.front()] < kMostSteps; open.pop_front())
      for (int dx = -1; dx <= 1; ++dx)
        for (int dy = -1; dy <= 1; ++dy)
        {
          const Key next{open.front().first + dx, open.front().second + dy};
          if (next == to)
            return true;
          if (HasRoom(next) && steps.emplace(next, steps[open.front()] + 1).second)
            open.push_back(next);
        }
    return false;
  }

private:
  static Key ToKey(const hkvVec3& place)
  {
    return {static_cast<int>(std::lround(place.x / kCell)), static_cast<int>(std::lround(place.y / kCell))};
  }
  bool Add(const Key& key, float height)
  {
    constexpr float kSlim = 0.65f;
    constexpr hkvVec3 kStepHeight(0, 0, 26);
    hkvVec3 place(static_cast<float>(key.first) * kCell, static_cast<float>(key.second) * kCell, height);
    const ZoneSceneManager& zones = *ZoneSceneManager::Get();
    const CoverFinder& finder = VaelGame::Get()->GetCoverFinder();
    if (!OddPlaces::FindFloor(place) || zones.FindZoneAtPosition(place) != zones.GetCurrentZone() ||
        finder.TestCapsule(place + kStepHeight, false, false, kSlim) > 0)
      return false;
    m_Cells[key] = {place.z, finder.TestCapsule(place + kStepHeight, false, false, 1.0f) == 0};
    return true;
  }

  std::map<Key, Cell> m_Cells;
};
}

// Lists gaps that look open, but are too narrow for the player.
void Driver::FindNarrowGaps(const VString& /*text*/)
{
  constexpr int kLongest = 12;
  const FloorGrid grid;
  std::vector<hkvVec3> gaps;
  for (const auto& [key, cell] : grid.GetCells())
    for (const auto& [dx, dy] : {std::pair{1, 0}, std::pair{0, 1}, std::pair{1, 1}, std::pair{1, -1}})
    {
      if (!cell.hasRoom)
        continue;
      int length = 1;
      const auto at = [&](int step) { return FloorGrid::Key{key.first + dx * step, key.second + dy * step}; };
      while (length < kLongest && grid.GetCells().contains(at(length)) && !grid.HasRoom(at(length)))
        ++length;
      if (length == 1 || !grid.HasRoom(at(length)))
        continue;
      const FloorGrid::Key middle = at(length / 2);
      const hkvVec3 gap(static_cast<float>(middle.first) * FloorGrid::kCell,
                        static_cast<float>(middle.second) * FloorGrid::kCell, cell.height);
      const auto isSame = [&gap](const hkvVec3& other) { return other.GetDistanceTo(gap) < 100.0f; };
      if (std::ranges::any_of(gaps, isSame) || grid.IsNear(key, at(length)))
        continue;
      gaps.push_back(gap);
      ConsolePrint("gap at %.0f %.0f %.0f", gap.x, gap.y, gap.z);
    }
  ConsolePrint("gaps: %i in %i cells", static_cast<int>(gaps.size()), static_cast<int>(grid.GetCells().size()));
}
