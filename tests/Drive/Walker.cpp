/*
 * Steers the avatar along a path on the navigation mesh by setting the player's controls, one
 * frame at a time. StepTowards first lets FindPath keep or renew m_Path, then drops the corners
 * already reached, and finally either opens a door ahead or pushes towards the next corner. Its
 * timers grow by one frame's time per call, so it has to be called once in a frame.
 */
#include "tests/Drive/Walker.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Game/AI/Enemy/EnemyRange.h"
#include "Game/AI/World/AITactics.h"
#include "Game/AI/World/Jobs/NavMeshPath.h"
#include "Game/App/MathHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Entities/VaelDoor.h"
#include "Game/World/VaelGame.h"
#include "tests/Drive/PlayerHands.h"

#include <algorithm>
#include <cmath>

static bool IsStraightWay(const hkvVec3& from, const hkvVec3& to)
{
  // The way counts as straight if the path is less than 5% longer than the horizontal distance:
  // for points 400 cm apart, below 420 cm.
  constexpr float kSearchRadius = 30.0f;
  constexpr float kDetour = 1.05f;
  float length = 0.0f;
  return SearchNavMeshPath(from, to, kSearchRadius, 0, nullptr, &length, {}) &&
         length < kDetour * Flatten(to - from).GetLength();
}

bool Walker::StepTowards(const hkvVec3& goal, float push)
{
  constexpr float kDoorPatience = 2.0f;  // seconds
  constexpr float kSmallestCornerRadius = 30.0f;
  constexpr float kRunningSpeed = 450.0f;  // cm/s
  // The radius covers what a runner covers in one frame, or he would overshoot a corner and turn
  // back. At 10 frames a second it is 45 cm, at 60 the minimum of 30 holds.
  const float cornerRadius = std::max(kSmallestCornerRadius, kRunningSpeed * Vision::GetTimer()->GetTimeDifference());
  const hkvVec3& position = VaelGame::Get()->m_Avatar->GetPosition();
  if (!FindPath(position, goal))
  {
    Stop();
    return false;
  }
  const auto isPast = [&](const hkvVec3& corner, const hkvVec3& next) {
    const float distance = Flatten(corner - position).GetLength();
    // Beyond the smallest radius, a corner is dropped early only if the next one can be reached
    // straight from here, so that he doesn't cut it through a wall.
    return distance < kSmallestCornerRadius || (distance < cornerRadius && IsStraightWay(position, next));
  };
  // The last point always stays, because front() below and GetEnd need one.
  while (m_Path.size() > 1 && isPast(m_Path[0], m_Path[1]))
    m_Path.erase(m_Path.begin());
  const hkvVec3 way = Flatten(m_Path.front() - position).GetNormalized();
  const VaelDoor* door = m_DoorHabit == DoorHabit::Open ? FindDoorAhead(position, way) : nullptr;
  m_IsAtDoor = door != nullptr;
  // While a door stays ahead, he tries it for two seconds, walks on for two, and tries again:
  // after 5 s, fmod gives 1, so he is trying.
  m_Wait = door ? m_Wait + Vision::GetTimer()->GetTimeDifference() : 0.0f;
  // The other time is for doors that can't be used from here.
  if (door && std::fmod(m_Wait, 2.0f * kDoorPatience) < kDoorPatience)
    OpenDoor(*door);
  else
    PlayerHands::Push(IsSteppingAside(position) ? hkvVec3(-way.y, way.x, 0.0f) * m_Side : way, push);
  return true;
}

// Makes paths avoid the armour, which stays on its feet when it has fallen. The navigation mesh goes on below it.
static ThreatAvoidanceSearchConfig AvoidFallenArmour()
{
  constexpr float kRadius = 300.0f;
  for (const Enemy& enemy : EnemyRange())
    if (enemy.GetState() == kEnemyState_Dead && enemy.StaysOnFeet())
      return {enemy.GetPosition(), kRadius};
  return {{}, 0.0f};
}

// True while the avatar steps aside because something or somebody has held him up.
bool Walker::IsSteppingAside(const hkvVec3& position)
{
  constexpr float kPatience = 1.5f, kTimeAside = 0.6f;  // seconds
  constexpr float kProgress = 20.0f;
  m_HeldTime += Vision::GetTimer()->GetTimeDifference();
  // Once his patience has run out, progress no longer resets the time, so a step aside lasts its
  // full 0.6 s, from 1.5 to 2.1 s. Then the side changes for the next one.
  if (m_HeldTime < kPatience && position.GetDistanceTo(m_LastPlace) > kProgress)
  {
    m_LastPlace = position;
    m_HeldTime = 0.0f;
  }
  if (m_HeldTime > kPatience + kTimeAside)
  {
    m_HeldTime = 0.0f;
    m_Side = -m_Side;
  }
  return m_HeldTime >= kPatience;
}

void Walker::Stop()
{
  // The path is empty afterwards, so GetEnd mustn't be called until StepTowards has succeeded
  // again.
  PlayerHands::Push({}, 0.0f);
  m_Path.clear();
  m_IsAtDoor = false;
}

bool Walker::FindPath(const hkvVec3& position, const hkvVec3& goal)
{
  constexpr float kFreshTime = 0.49f;  // seconds
  constexpr float kTolerance = 40.0f;
  constexpr float kSearchRadius = 150.0f;
  // The goal is compared with that of the last search, not of the last frame, so that a slow drift
  // adds up and leads to a new search too.
  if (!m_Path.empty() && (m_PathAge += Vision::GetTimer()->GetTimeDifference()) < kFreshTime &&
      goal.GetDistanceTo(m_Goal) < kTolerance)
    return true;
  m_Path.clear();
  m_Goal = goal;
  m_PathAge = 0.0f;
  if (!SearchNavMeshPath(position, goal, kSearchRadius, 1, &m_Path, nullptr, AvoidFallenArmour()))
    return false;
  if (m_Path.size() > 1)
    m_Path.erase(m_Path.begin());  // removes the start
  return !m_Path.empty();
}

// Doors

const VaelDoor* Walker::FindDoorAhead(const hkvVec3& position, const hkvVec3& way)
{
  constexpr float kReach = 180.0f;
  constexpr float kAhead = 0.6f;  // cosine
  // Takes the first door that fits, not the nearest. One 100 cm ahead and 100 aside has a cosine
  // of 0.71 and fits; 140 aside gives 0.58 and doesn't.
  for (int i = 0; i < VisElementManager_cl::GetElementCount(); ++i)
  {
    const auto* door = VCast<VaelDoor>(VisElementManager_cl::GetElement(i));
    if (!door || door->IsOpen || !door->PlayerCanOpen || !door->Enabled)
      continue;
    const hkvVec3 offset = Flatten(door->GetBoundingBox().GetCenter() - position);
    if (offset.GetLength() < kReach && offset.GetNormalized().Dot(way) > kAhead)
      return door;
  }
  return nullptr;
}

void Walker::OpenDoor(const VaelDoor& door)
{
  constexpr float kTimeBetweenPresses = 0.33f;  // seconds
  PlayerHands::Push({}, 0.0f);
  const bool isFacing = PlayerHands::LookAt(door.GetBoundingBox().GetCenter());
  // This time grows only while he is at a door, and the first press has to wait for it too.
  m_DoorTime += Vision::GetTimer()->GetTimeDifference();
  // Another press would close a door that is just opening.
  if (!isFacing || m_DoorTime < kTimeBetweenPresses || door.GetState() == DoorState::Opening)
    return PlayerHands::Release(PlayerHands::Command::Use);
  m_DoorTime = 0.0f;
  PlayerHands::Press(PlayerHands::Command::Use);
}
