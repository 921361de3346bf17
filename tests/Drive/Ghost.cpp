/*
 * Steers the avatar to a goal from one hidden place to the next. The constructor lays a grid of
 * squares around the goal and computes each square's distance to it once. Step, called once per
 * frame, makes a new plan in every 20th call: it searches the grid from the avatar's position,
 * with the guards' present and predicted views as extra cost, and keeps the way to the best hidden
 * square in m_Path. Walk then turns the next point of m_Path into a push on the controls, and
 * measures how long he has made no progress.
 */
#include "tests/Drive/Ghost.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Game/AI/AIInstance.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/World/Jobs/NavMeshPath.h"
#include "Game/Animations/Character/Directions.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Entities/Physics/RaycastRequest.h"
#include "Game/World/VaelGame.h"
#include "tests/Drive/PlayerHands.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <queue>

// Guards

namespace
{
// A guard with his present or near future position.
struct Watcher
{
  const Enemy* enemy;
  hkvVec3 eye;
  hkvVec3 direction;
  AISensorConfig senses;
};

std::vector<Watcher> FindWatchers()
{
  constexpr float kLookAhead = 1.5f;  // seconds
  constexpr float kShortestWalk = 50.0f;
  std::vector<Watcher> watchers;
  for (const AIInstance* ai : AIInstance::GetAll())
  {
    const Enemy& enemy = *ai->GetContext().enemy;
    const AISensor& sensor = *ai->GetContext().sensor;
    if (!enemy.IsActive() || !enemy.IsCombatantType() || !sensor.GetEyePosition().IsValid())
      continue;
    const Watcher& now = watchers.emplace_back(
        Watcher{&enemy, sensor.GetEyePosition(), sensor.GetEyeRotation().GetColumn(0), sensor.GetConfig()});
    // A guard who walks counts twice: where he is, and where he will be in 1.5 s, looking in his
    // walking direction. At 100 cm/s the second watcher stands 150 cm ahead; below about 33 cm/s
    // there is none.
    const hkvVec3 walk = Flatten(enemy.GetRagdollSpineVelocity()) * kLookAhead;
    // The new Watcher is complete before push_back can move the storage of the vector, so it may
    // still read from now. After this line, now may dangle.
    if (walk.GetLength() > kShortestWalk)
      watchers.push_back(Watcher{&enemy, now.eye + walk, walk.GetNormalized(), now.senses});
  }
  return watchers;
}

// Returns how much a guard's certainty rises in a second if the player sneaks at the place; 1 is certain. The function
// also considers that the guard may turn round to a player who is close.
float GetNoticeRate(const Watcher& watcher, const hkvVec3& place)
{
  constexpr hkvVec3 kSneakingHeight(0, 0, 75);
  constexpr float kMoreAngle = 12.0f;
  constexpr float kMoreDistance = 1.1f;
  constexpr float kMoreNearness = 1.4f;
  constexpr float kUneasyDistance = 450.0f;
  constexpr float kUneasiness = 0.2f;
  const AISensorConfig& senses = watcher.senses;
  const hkvVec3 body = place + kSneakingHeight;
  const float distance = watcher.eye.GetDistanceTo(body);
  // AngleX is the whole viewing angle, so half of it lies on each side. With 90 degrees, a place
  // up to 57 degrees off counts as in front of him.
  const bool isBefore = std::abs(GetYawBetween(watcher.direction, body - watcher.eye)) < senses.AngleX / 2 + kMoreAngle;
  const bool isInView =
      distance < (isBefore ? senses.Distance * kMoreDistance : senses.Full360DegViewRadius * kMoreNearness);
  // The cheap tests come before the raycast, because FindWays calls this for each watcher at every
  // square it expands.
  if (!isInView && distance > kUneasyDistance)
    return 0.0f;
  WeaponLaserRaycast ray;
  ray.Aim(watcher.eye, body, watcher.enemy, VaelGame::Get()->m_Avatar);
  vPhysXModule::Get()->PerformRaycast(&ray, kCollisionMask_Sight);
  if (ray.m_HasHit)
    return 0.0f;
  // With half the viewing distance and an exponent of 2, farness is 0.25. If the acquire times are
  // 1 s and 3 s, he needs 1.5 s, which is a rate of 0.67.
  const float farness = std::pow(std::min(distance / senses.Distance, 1.0f), senses.ExponentialFactor);
  return isInView ? 1.0f / std::lerp(senses.MinAcquireTime, senses.MaxAcquireTime, farness) : kUneasiness;
}

float GetHighestAwareness()
{
  float highest = 0.0f;
  for (const AIInstance* ai : AIInstance::GetAll())
    if (ai->GetContext().enemy->IsCombatantType())
      highest = std::max(highest, ai->GetContext().knowledge->avatarAwareness);
  return highest;
}
}

// The ground, divided into squares, and the ways over it.
class SneakMap
{
public:
  // The defaults describe a square that no way has reached; Plan recognises it by the cost of 1e9.
  struct Way
  {
    float cost = 1e9f;
    float exposure = 0.0f;    // certainty of a guard along the way
    float noticeRate = 0.0f;  // rate of the certainty at the end of the way
    int previous = -1;        // index of the square before
  };

  explicit SneakMap(const hkvVec3& goal);
  std::vector<Way> FindWays(const hkvVec3& start, const std::vector<Watcher>& watchers) const;
  int FindSquare(const hkvVec3& place) const;  // finds the nearest walkable square
  const hkvVec3& GetPlace(int square) const { return m_Places[static_cast<size_t>(square)]; }
  float GetDistanceToGoal(int square) const { return m_WaysToGoal[static_cast<size_t>(square)].cost; }
  // The exact comparison works because the search in the constructor starts at the goal's square
  // with a cost of 0.
  bool IsGoal(int square) const { return GetDistanceToGoal(square) == 0.0f; }
  bool IsHidden(int square, const std::vector<Way>& ways) const;  // true if the square and its surroundings are hidden
  // The next call of FindWays avoids the square. The distances to the goal stay as the constructor
  // computed them.
  void Block(const hkvVec3& place) { m_Places[static_cast<size_t>(FindSquare(place))] = hkvVec3::Unset(); }

private:
  static constexpr float kSpacing = 50.0f;
  static constexpr int kColumns = 160;
  static constexpr int kSquares = kColumns * kColumns;
  // The range must be tested first, because GetPlace indexes without a check.
  bool IsWalkable(int square) const { return square >= 0 && square < kSquares && GetPlace(square).IsValid(); }

  hkvVec3 m_Corner;
  std::vector<hkvVec3> m_Places;  // not valid if the square is not walkable
  std::vector<Way> m_WaysToGoal;  // ways without any guards
};

// The map is 160 * 50 = 8000 wide, with the goal in the middle: square 80 * 160 + 80 lies 4000
// from the corner on both axes, which is the goal itself.
SneakMap::SneakMap(const hkvVec3& goal)
    : m_Corner(goal - hkvVec3(kSpacing, kSpacing, 0) * (kColumns / 2)),
      m_Places(kSquares, hkvVec3::Unset())
{
  constexpr hkvVec3 kKneeHeight(0, 0, 50);
  for (int square = 0; square < kSquares; ++square)
  {
    hkvVec3 place = m_Corner + kKneeHeight + hkvVec3(square % kColumns, square / kColumns, 0) * kSpacing;
    if (SnapToNavMeshGround(place))
      m_Places[static_cast<size_t>(square)] = place;
  }
  // The places must be complete before this search, which reads them. Without watchers the cost is
  // the plain length, so the cost from the goal to a square serves as the distance back.
  m_WaysToGoal = FindWays(goal, {});
}

int SneakMap::FindSquare(const hkvVec3& place) const
{
  const auto getDistance = [&](const hkvVec3& candidate) {
    return candidate.IsValid() ? candidate.GetDistanceTo(place) : 1e9f;
  };
  // If no square is walkable, all tie at 1e9 and the result is square 0.
  return static_cast<int>(std::ranges::min_element(m_Places, {}, getDistance) - m_Places.begin());
}

bool SneakMap::IsHidden(int square, const std::vector<Way>& ways) const
{
  return std::ranges::all_of(std::array{0, 1, -1, kColumns, -kColumns}, [&](int step) {
    // The neighbours count too, so that he does not stop right at the edge of a guard's view.
    // Neighbours that are not walkable do not matter.
    const int near = square + step;
    return !IsWalkable(near) || ways[static_cast<size_t>(near)].noticeRate == 0.0f;
  });
}

// Finds the cheapest ways to all squares. Detours outside of the guards' sight are accepted.
std::vector<SneakMap::Way> SneakMap::FindWays(const hkvVec3& start, const std::vector<Watcher>& watchers) const
{
  constexpr float kSpeed = 200.0f;  // cm/s
  constexpr float kFear = 3000.0f;  // length of a detour that is worth not being recognised
  std::vector<Way> ways(kSquares);
  std::priority_queue<std::pair<float, int>, std::vector<std::pair<float, int>>, std::greater<>> open;
  const int first = FindSquare(start);
  ways[static_cast<size_t>(first)].cost = 0.0f;
  open.emplace(0.0f, first);
  while (!open.empty())
  {
    const auto [cost, square] = open.top();
    open.pop();
    Way& way = ways[static_cast<size_t>(square)];
    // A square is queued again whenever a cheaper way to it is found. The older, dearer entries
    // are dropped here.
    if (cost > way.cost)
      continue;
    for (const Watcher& watcher : watchers)
      way.noticeRate = std::max(way.noticeRate, GetNoticeRate(watcher, GetPlace(square)));
    for (const int step : {1, -1, kColumns, -kColumns, kColumns + 1, kColumns - 1, 1 - kColumns, -kColumns - 1})
    {
      const int next = square + step;
      if (!IsWalkable(next))
        continue;
      const float length = GetPlace(next).GetDistanceTo(GetPlace(square));
      // Leaving a square costs its own notice rate for the time of the step. 50 cm at a rate of
      // 0.4 take 0.25 s and add 0.1 of certainty, so the step costs 50 + 0.1 * 3000 = 350.
      const float exposure = length / kSpeed * way.noticeRate;
      Way& further = ways[static_cast<size_t>(next)];
      if (const float nextCost = cost + length + exposure * kFear; nextCost < further.cost)
      {
        // This also resets noticeRate, but only for squares not yet expanded: costs never shrink
        // along a way, so an expanded square cannot become cheaper.
        further = {.cost = nextCost, .exposure = way.exposure + exposure, .previous = square};
        open.emplace(nextCost, next);
      }
    }
  }
  return ways;
}

// The player

Ghost::Ghost(const hkvVec3& goal) : m_Goal(goal), m_Map(std::make_unique<SneakMap>(goal)) {}

Ghost::~Ghost()
{
  PlayerHands::Push({}, 0.0f);
  PlayerHands::Release(PlayerHands::Command::Sneak);
}

bool Ghost::HasArrived() const
{
  constexpr float kNear = 30.0f;
  return Flatten(VaelGame::Get()->m_Avatar->GetPosition() - m_Goal).GetLength() < kNear;
}

void Ghost::Step()
{
  constexpr int kFramesBetweenPlans = 20;
  if (m_Frame % kFramesBetweenPlans == 0)
    Plan();
  // The increment must stay in the first operand, which is evaluated in every call. The key is
  // pressed for one step and released in the next, and he tries again 20 frames later if he does
  // not sneak yet.
  if (m_Frame++ % kFramesBetweenPlans == 0 && !VaelGame::Get()->m_Avatar->WantsToSneak())
    PlayerHands::Press(PlayerHands::Command::Sneak);
  else
    PlayerHands::Release(PlayerHands::Command::Sneak);
  Walk();
}

// Selects the hidden place nearest to the goal that the player can reach without being recognised. If his present place
// is good, he stays.
void Ghost::Plan()
{
  constexpr float kBoldness = 0.45f;  // certainty that a guard may reach
  constexpr float kRecklessness = 20000.0f;
  constexpr float kWorthAMove = 100.0f;
  const hkvVec3& position = VaelGame::Get()->m_Avatar->GetPosition();
  const std::vector<SneakMap::Way> ways = m_Map->FindWays(position, FindWatchers());
  // What the guards know already uses up the allowance. With an awareness of 0.25 it is 0.2, and a
  // way with an exposure of 0.3 costs 0.1 * 20000 = 2000 cm extra.
  const float allowed = kBoldness - GetHighestAwareness();
  const int start = m_Map->FindSquare(position);
  const auto getScore = [&](int square) {
    const SneakMap::Way& way = ways[static_cast<size_t>(square)];
    const bool isHidden = way.cost < 1e9f && m_Map->IsHidden(square, ways);
    // The bonus for his present square keeps him from moving for less than 100 cm of gain. The
    // goal gets the same bonus, or he would stop in a hidden place just before it.
    return isHidden ? m_Map->GetDistanceToGoal(square) + kRecklessness * std::max(way.exposure - allowed, 0.0f) -
                          (square == start || m_Map->IsGoal(square) ? kWorthAMove : 0.0f)
                    : 1e9f;
  };
  // If no reachable square is hidden, all scores are 1e9 and he stays where he is.
  int best = start;
  for (int square = 0; square < static_cast<int>(ways.size()); ++square)
    if (getScore(square) < getScore(best))
      best = square;
  m_Path.clear();
  if (m_Map->IsGoal(best))
    m_Path.push_back(m_Goal);
  // The way is followed backwards from its end, so the next point comes last and Walk can pop it.
  // The start square is left out.
  for (int square = best; square != start && square >= 0; square = ways[static_cast<size_t>(square)].previous)
    m_Path.push_back(m_Map->GetPlace(square));
}

void Ghost::Walk()
{
  constexpr float kStep = 60.0f;
  constexpr float kProgress = 50.0f;
  constexpr int kPatience = 45;  // frames
  const hkvVec3& position = VaelGame::Get()->m_Avatar->GetPosition();
  // The last point is never dropped, so that he walks right up to it.
  while (m_Path.size() > 1 && Flatten(m_Path.back() - position).GetLength() < kStep)
    m_Path.pop_back();
  const bool isMoving =
      m_Path.empty() || !VaelGame::Get()->m_Avatar->CanAct() || m_LastPosition.GetDistanceTo(position) > 0.3f;
  m_StuckFrames = isMoving ? 0 : m_StuckFrames + 1;
  m_LastPosition = position;
  if (m_StuckFrames > kPatience)  // an open door or a crate is probably in the way
  {
    // The path cannot be empty here, because an empty path counts as moving and resets
    // m_StuckFrames. He then stands still until the next plan.
    m_Map->Block(m_Path.back());
    m_Path.clear();
    m_StuckFrames = 0;
  }
  PlayerHands::Push(m_Path.empty() ? hkvVec3() : Flatten(m_Path.back() - position).GetNormalized(),
                    m_Path.empty() ? 0.0f : 1.0f);

  m_WaitingTime += Vision::GetTimer()->GetTimeDifference();
  const float distance = m_Map->GetDistanceToGoal(m_Map->FindSquare(position));
  // Only a gain of 50 over the best distance so far ends the waiting time, so pacing to and fro
  // does not. Slow progress adds up, as m_NearestDistance stays until then.
  if (distance > m_NearestDistance - kProgress)
    return;
  m_NearestDistance = distance;
  m_WaitingTime = 0.0f;
}
