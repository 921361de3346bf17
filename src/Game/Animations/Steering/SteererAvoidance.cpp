// The accelerations that keep a steerer clear of other steerers and of the level.

#include "Engine/Base/Profiling.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/Animations/Steering/SteeringShared.h"
#include "Game/Animations/Steering/VaelSteerer.h"
#include "Game/App/MathHelpers.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"

#include <algorithm>

namespace
{
constexpr float kCrowdDistanceSquared = 3600.0f;      // cm², like the next two
constexpr float kCollisionDistanceSquared = 4500.0f;  // squared distance between predicted positions
// Squared distance within which another steerer occupies the destination.
constexpr float kOnGoalDistanceSquared = 1350.0f;
// Two who are both this close to the destination can't both stand on it.
constexpr float kBesideGoalDistanceSquared = 6400.0f;
constexpr float kPassingDistance = 150.0f;  // distance in cm that an evasion lasts
constexpr float kBodyRadius = 30.0f;
constexpr float kStoppingTime = 0.6f;  // a steerer that reaches its path's end within these seconds counts as standing
constexpr float kShortEvasionTime = 0.5f;
constexpr float kParallelCosine = 0.707f;
constexpr float kProbeDegrees = 25.0f;
constexpr float kObstacleAcceleration = 50.0f;

bool IsWithin(const hkvVec3& a, const hkvVec3& b, float squaredDistance)
{
  return (a - b).GetLengthSquared() < squaredDistance;
}

hkvVec3 TurnLeft(const hkvVec3& vector)
{
  return {-vector.y, vector.x, vector.z};
}

bool IsPlaceBlocked(const hkvVec3& point)
{
  const vPhysXModule* physics = vPhysXModule::Get();
  const NxCapsule body{point + hkvVec3(0, 0, 40), point + hkvVec3(0, 0, 140), kBodyRadius};
  const bool isBlocked = physics && physics->GetNxScene()->overlapCapsuleShapes(body, {.staticOnly = true}) > 0;
  if (g_ShowSteering)
    GetDebugPrimitives().AddCircle(point, kBodyRadius, {0, 0, 1}, 16,
                                   isBlocked ? VColorRef(0, 0, 255) : VColorRef(255, 0, 0));
  return isBlocked;
}
}

void VaelSteerer::LeavePath(float seconds)
{
  m_IsOnPath = false;
  m_OffPathTime = std::max(m_OffPathTime, seconds);
}

bool VaelSteerer::MustAvoid(const VaelSteerer& other) const
{
  if (&other == this || !other.m_Object)
    return false;
  const auto* enemy = VCast<Enemy>(other.m_Object);
  const bool isBodyAtGoal = enemy && enemy->GetState() == kEnemyState_Dead &&
                            IsWithin(enemy->GetPosition(), m_Destination, kBesideGoalDistanceSquared);
  return !isBodyAtGoal && !(enemy && enemy->IsDeactivatedAndHidden());
}

// Returns the acceleration that avoids the first steerer in the way. The loops must end there, because finishing the
// path may change the list.
hkvVec3 VaelSteerer::AvoidSteerers()
{
  const VProfilingScope profiling(GetSteeringProfiling().avoidSteerers);
  if (!m_AvoidsOthers || m_Velocity == hkvVec3())
    return {};
  if (const hkvVec3 sidestep = AvoidCrowdAtGoal(); sidestep != hkvVec3() || !IsBusy())
    return sidestep;

  for (const VaelSteerer* other : g_EnabledSteerers)
    if (MustAvoid(*other) && IsWithin(other->m_PredictedPosition, m_PredictedPosition, kCollisionDistanceSquared))
      if (const std::optional<hkvVec3> acceleration = AvoidSteerer(*other))
        return *acceleration;
  return {};
}

// Reacts to a steerer that is very close. If it stands on the destination or close beside it, the move ends. Otherwise
// this steerer steps aside, or to the other side if there is a wall.
hkvVec3 VaelSteerer::AvoidCrowdAtGoal()
{
  const auto neighbour = std::ranges::find_if(g_EnabledSteerers, [&](const VaelSteerer* other) {
    return MustAvoid(*other) && IsWithin(other->m_Object->GetPosition(), m_Position, kCrowdDistanceSquared);
  });
  if (neighbour == g_EnabledSteerers.end())
    return {};
  const hkvVec3 position = (*neighbour)->m_Object->GetPosition();
  const bool isBesideGoal = m_HandsOver && IsWithin(position, m_Destination, kBesideGoalDistanceSquared) &&
                            IsWithin(m_Position, m_Destination, kBesideGoalDistanceSquared);
  if (IsWithin(position, m_Destination, kOnGoalDistanceSquared) || (isBesideGoal && !(*neighbour)->IsBusy()))
  {
    FinishPath();
    return {};
  }

  LeavePath(kShortEvasionTime);
  const hkvVec3 heading = m_Velocity.IsZero(1e-5f) && m_Object ? m_Object->GetDirection() : m_Velocity.GetNormalized();
  const hkvVec3 away = m_Position - position;
  const hkvVec3 aside = (away - heading * away.Dot(heading)).GetNormalized();
  const bool isAgainstWall = IsPlaceBlocked(m_Position + aside * kBodyRadius);
  return isAgainstWall ? aside * -m_DesiredSpeed : aside * (m_DesiredSpeed / 2);
}

// Avoids a steerer that will soon be at the same place. Returns nothing if both move exactly alike.
std::optional<hkvVec3> VaelSteerer::AvoidSteerer(const VaelSteerer& other)
{
  const hkvVec3 offset = other.m_Object->GetPosition() - m_Position;
  const bool isStopping = other.GetTimeToPathEnd() <= kStoppingTime;
  const bool isOnGoal = IsWithin(other.m_Object->GetPosition(), m_Destination, kOnGoalDistanceSquared);
  if (isStopping && isOnGoal && offset.GetLengthSquared() < kCollisionDistanceSquared)
  {
    FinishPath();
    return hkvVec3();
  }
  if (g_ShowSteering)
    for (const hkvVec3& center : {m_PredictedPosition, other.m_PredictedPosition})
      GetDebugPrimitives().AddCircle(center, kBodyRadius, {0, 0, 1}, 16, {255, 0, 255});

  LeavePath(kPassingDistance / m_DesiredSpeed);
  if (IsWithin(m_Velocity, other.m_Velocity, 0.0001f))
    return std::nullopt;

  const hkvVec3 heading = m_Velocity.GetNormalized();
  const hkvVec3 left = TurnLeft(heading) * m_DesiredSpeed;
  const hkvVec3 away = offset.Dot(left) > 0.0f ? -left : left;
  if (isStopping)
    return isOnGoal ? Arrive(m_Destination, 1.0f) : away;

  const float cosine = heading.Dot(other.m_Velocity.GetNormalized());
  if (cosine < -kParallelCosine)  // head-on, so both keep right
    return -left;
  if (cosine > kParallelCosine)
    return away * 0.25f;
  // The paths cross: the slower steerer brakes and passes behind the other.
  return m_Velocity.GetLengthSquared() <= other.m_Velocity.GetLengthSquared() ? -away - m_Velocity * 0.1f : hkvVec3();
}

// Avoids walls. Only evading steerers need it, because the path itself is free.
hkvVec3 VaelSteerer::AvoidObstacles()
{
  const VProfilingScope profiling(GetSteeringProfiling().avoidObstacles);
  const hkvVec3 ahead = Flatten(m_PredictedPosition - m_Position);
  if (m_IsOnPath || !m_Path || ahead.GetLengthSquared() > m_SquaredDistanceToDestination ||
      !IsPlaceBlocked(m_PredictedPosition))
    return {};

  LeavePath(kShortEvasionTime);
  const bool isRightBlocked = IsPlaceBlocked(m_Position + RotateAroundUpAxis(ahead * 1.2f, -kProbeDegrees));
  const bool isLeftBlocked = IsPlaceBlocked(m_Position + RotateAroundUpAxis(ahead * 1.2f, kProbeDegrees));
  if (isRightBlocked && isLeftBlocked)
  {
    StartRepath();
    return {};
  }
  const bool turnsLeft = isRightBlocked || (!isLeftBlocked && TurnSign(m_PathPoint - m_Position, ahead) <= 0);
  return TurnLeft(ahead.GetNormalized()) * (turnsLeft ? kObstacleAcceleration : -kObstacleAcceleration);
}
