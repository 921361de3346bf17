// The frame update of a steerer: it takes its owner's position, moves a point along the path, and passes the step to
// the owner.

#include "Engine/Base/Profiling.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/Animations/Steering/SteeringShared.h"
#include "Game/Animations/Steering/VaelSteerer.h"
#include "Game/App/MathHelpers.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

namespace
{
constexpr float kPredictionTime = 2.0f / 3.0f;  // seconds, like the next four
constexpr float kStuckTime = 2.0f;              // seconds between two checks of the progress
constexpr float kHandOverTime = 0.25f;
constexpr float kBrakingTime = 0.3f;
constexpr float kShortestStep = 0.0001f;
constexpr float kLeastProgress = 20.0f;  // cm, like the next four
constexpr float kBrakingRadius = 40.0f;
constexpr float kLookAhead = 20.0f;
constexpr float kRejoinDistance = 20.0f;
constexpr float kEvasionRadius = 80.0f;  // an evading steerer may move freely within this distance from the path
constexpr float kMaxAcceleration = 600.0f;
constexpr float kStallingShare = 0.6f;      // fraction of the desired speed
constexpr float kTurnedBackCosine = -0.1f;  // a step straight aside doesn't count as turning back
constexpr float kRejoinLength = 1.5f;       // length of the way back to the path, in multiples of the distance from it

hkvVec3 LimitLength(const hkvVec3& vector, float limit)
{
  return vector.GetLengthSquared() > limit * limit ? vector.GetNormalized() * limit : vector;
}

void DrawSteeredPath(const VisPath_cl& path, VColorRef color)
{
  const int segments = 8 * path.GetPathNodeCount();
  hkvVec3 start, end;
  path.EvalPoint(0.0f, end);
  for (int i = 1; i <= segments; ++i)
  {
    start = end;
    path.EvalPoint(static_cast<float>(i) / static_cast<float>(segments), end);
    GetDebugPrimitives().AddLine(start, end, color);
  }
}
}

// Passes

void VaelSteerer::Think()
{
  const float seconds = Vision::GetTimer()->GetTimeDifference();
  if (!IsBusy() || seconds == 0.0f)
    return;

  const VProfilingScope profiling(GetSteeringProfiling().think);
  // Keeps the component alive, because a listener to the end of the move may remove it.
  const VSmartPtr<VaelSteerer> self = this;
  UpdateLock();
  CheckSearch();
  if (m_Path)
    CheckRepath();
  if (!m_Path)
    return;

  m_HasMovedThisFrame = false;
  if (!UpdatePosition(seconds))
    return;
  RunFixedSteps(seconds);
  ApplyMovement();
}

void VaelSteerer::ParallelRenderThink()
{
  if (!m_Path)
    m_PredictedPosition = m_Object ? m_Object->GetPosition() : m_Position;
  else if (m_IsOnPath)
    m_PredictedPosition = GetPointAt(GetArcPositionAhead(m_DesiredSpeed * kPredictionTime));
  else
    m_PredictedPosition = Extrapolate(kPredictionTime);
}

// Steps of a frame

// When the player loses control, a slide ends, but the steering continues.
void VaelSteerer::UpdateLock()
{
  const bool isLocked = VaelGame::Get()->IsBlocked(BlockKind::Input);
  if (isLocked == std::exchange(m_WasLocked, isLocked))
    return;
  m_HasLockStarted = isLocked;
  if (isLocked && m_Character)
    m_Character->EndSlide();
}

// Returns false while the owner lies on the floor, and after a hopelessly stuck owner was put at the destination.
bool VaelSteerer::UpdatePosition(float seconds)
{
  if (!m_Object)
    return true;
  const hkvVec3 position = m_Object->GetPosition();
  if (m_Character && m_Character->IsRagdollEnabled())
  {
    m_Position = m_PreviousPosition = position;
    return false;
  }
  if (IsHopelesslyStuck(position, seconds))
  {
    TeleportOwner(m_Destination, true);
    FinishPath();
    return false;
  }
  if (g_ShowSteering)
  {
    GetDebugPrimitives().AddLine(m_PreviousPosition, m_PreviousPosition + (position - m_PreviousPosition) / seconds);
    GetDebugPrimitives().AddLine(m_PreviousPosition, m_PreviousPosition + m_AppliedVelocity, {0, 255, 255});
  }

  const bool hasArrived = HasArrived(m_PreviousPosition, position);
  m_Position = m_PreviousPosition = position;
  m_SquaredDistanceToDestination = Flatten(m_Destination - position).GetLengthSquared();
  if (hasArrived)
    FinishPath();
  return true;
}

// If the owner makes no progress, searches a new path. Returns true if it makes none until the next check either.
bool VaelSteerer::IsHopelesslyStuck(const hkvVec3& ownerPosition, float seconds)
{
  if (m_Velocity == hkvVec3())
    return false;
  m_Displacement += ownerPosition - m_PreviousPosition;
  m_StuckTime -= seconds;
  if (m_StuckTime > 0.0f)
    return false;

  const bool isStuck = m_Displacement.GetLengthSquared() < kLeastProgress * kLeastProgress;
  if (isStuck && m_WasStuck)
    return true;
  if (isStuck)
    StartRepath();
  m_WasStuck = isStuck;
  m_Displacement = {};
  m_StuckTime = kStuckTime;
  return false;
}

// Tests the whole way of this frame, because at a low frame rate a runner crosses the arrival radius within one frame.
bool VaelSteerer::HasArrived(const hkvVec3& lastPosition, const hkvVec3& position) const
{
  if (m_HandsOver)
    return m_HasHandedOver && m_Character->GetSlideTimeLeft() <= 0.0f;
  hkvVec3 nearest;
  ProjectPointOntoSegment(Flatten(m_Destination), Flatten(lastPosition), Flatten(position), nearest);
  return (Flatten(m_Destination) - nearest).GetLengthSquared() < m_ArrivalRadiusSquared &&
         std::abs(m_Destination.z - position.z) < kArrivalHeight;
}

void VaelSteerer::RunFixedSteps(float seconds)
{
  for (m_TimeAccumulator -= seconds; m_TimeAccumulator < 0.0f;)
  {
    m_IntegrationStep = std::min(kFixedSteeringStep, -m_TimeAccumulator);
    m_TimeAccumulator += m_IntegrationStep;
    if (m_IntegrationStep > kShortestStep)
      Integrate(m_IntegrationStep);
  }
}

// The acceleration is multiplied by the square root of the time step, because its values are tuned for that.
void VaelSteerer::Integrate(float seconds)
{
  if (m_OffPathTime > 0.0f)
    m_OffPathTime -= seconds;
  const hkvVec3 acceleration = LimitLength(CalculateAccelerations(), kMaxAcceleration);
  const bool isFirstStep = std::exchange(m_IsFirstStep, false);
  if (!IsBusy())
    return;

  m_Velocity = Flatten(m_Velocity + acceleration * std::sqrt(seconds));
  if (m_Velocity.GetLength() > m_MaxSpeed)
    m_Velocity = LimitLength(m_Velocity, m_MaxSpeed);
  else if (isFirstStep && !acceleration.IsZero())
    m_Velocity = Flatten(acceleration.GetNormalized()) * m_DesiredSpeed;
  m_Position += m_Velocity * seconds;
  if (g_ShowSteering)
    GetDebugPrimitives().AddPoint(m_Destination, {0, 0, 255});
}

void VaelSteerer::ApplyMovement()
{
  if (std::exchange(m_HasMovedThisFrame, true) || m_HasHandedOver)
    return;
  const float seconds = Vision::GetTimer()->GetTimeDifference();
  m_AppliedVelocity = LimitLength((m_Position - m_PreviousPosition) / seconds, m_DesiredSpeed);
  if (m_Character)
  {
    const VProfilingScope profiling(GetSteeringProfiling().move);
    m_Character->Move(m_AppliedVelocity.x / m_MaxSpeed, m_AppliedVelocity.y / m_MaxSpeed);
  }
  else if (m_Object)
  {
    m_Position = m_PreviousPosition + m_AppliedVelocity * seconds;
    m_Object->SetPosition(m_Position);
  }
}

// Accelerations

hkvVec3 VaelSteerer::CalculateAccelerations()
{
  const VProfilingScope profiling(GetSteeringProfiling().accelerations);
  hkvVec3 acceleration;
  if (!m_IsFirstStep)
  {
    const hkvVec3 evasion = AvoidSteerers();
    const bool meetsBeyondGoal =
        IsBusy() && (m_PredictedPosition - m_Position).GetLengthSquared() > m_SquaredDistanceToDestination;
    acceleration = (meetsBeyondGoal ? hkvVec3() : evasion) + AvoidObstacles();
  }
  acceleration += FollowPath();
  if (acceleration != hkvVec3() || m_Velocity.GetLength() >= m_DesiredSpeed)
    return acceleration;

  const bool isStanding = m_Velocity.x == 0.0f && m_Velocity.y == 0.0f;
  return Flatten(isStanding && m_Object ? m_Object->GetDirection() : m_Velocity).GetNormalized() * m_DesiredSpeed;
}

hkvVec3 VaelSteerer::Seek(const hkvVec3& target) const
{
  return (target - m_Position).GetNormalized() * m_DesiredSpeed - m_Velocity;
}

hkvVec3 VaelSteerer::Arrive(const hkvVec3& target, float radius) const
{
  const hkvVec3 offset = target - m_Position;
  const float share = std::clamp(offset.GetLengthSquared() / (radius * radius), 0.25f, 1.0f);
  return offset.GetNormalized() * (m_DesiredSpeed * share) - m_Velocity;
}

hkvVec3 VaelSteerer::FollowPath()
{
  const VProfilingScope profiling(GetSteeringProfiling().followPath);
  if (!m_Path)
    return Arrive(m_Position, 1.0f);
  if (g_ShowSteering)
    DrawPaths();

  m_PathPoint = GetPointAt(m_ArcPosition);
  ApplyEndFacing();
  if (TryHandOver())
    return {};
  // A running character needs a longer way to stop, but one that needn't stop exactly at the end doesn't brake for it.
  const bool mustStopExactly = m_Character && m_ArrivalRadiusSquared < kBrakingRadius * kBrakingRadius;
  const float brakingRadius =
      mustStopExactly ? std::max(kBrakingRadius, m_DesiredSpeed * kBrakingTime) : kBrakingRadius;
  if (!m_HandsOver &&
      (m_ArcPosition == m_TargetArcPosition || m_SquaredDistanceToDestination < brakingRadius * brakingRadius))
  {
    // A destination in the middle of a path is passed at full speed.
    const hkvVec3 target(m_Destination.x, m_Destination.y, m_Position.z);
    const bool isEndOfPath = m_TargetArcPosition == 0.0f || m_TargetArcPosition == m_Path->CalcLen();
    return isEndOfPath ? Arrive(target, brakingRadius) : Seek(target);
  }

  // The pull of the path and an evasion can cancel each other out. A steerer that has slowed down because of this stays
  // off the path. Otherwise it would hesitate in front of somebody who stands on the path.
  const float squaredDistance = AdvanceArcPosition();
  const bool isStalling = m_Velocity.GetLength() < kStallingShare * m_DesiredSpeed;
  if (m_OffPathTime <= 0.0f || (squaredDistance < kRejoinDistance * kRejoinDistance && !isStalling))
  {
    if (!m_IsOnPath && squaredDistance > kEvasionRadius * kEvasionRadius)
      StartRepath();  // there may be a wall between the steerer and the path
    m_IsOnPath = true;
  }
  if (!m_IsOnPath)
    return ReturnToPath(squaredDistance);
  const hkvVec3 ahead = GetPointAt(GetArcPositionAhead(kLookAhead));
  return Seek({ahead.x, ahead.y, m_Position.z});
}

void VaelSteerer::ApplyEndFacing()
{
  if (m_IsEndFacingApplied || !m_EndFacing.IsValid() || !m_Character ||
      (m_Destination - m_PathPoint).GetLengthSquared() > m_SlowDownRadiusSquared)
    return;
  m_Character->UpdateAimDirection(m_EndFacing);
  m_IsEndFacingApplied = true;
  if (g_ShowSteering)
    GetDebugPrimitives().AddLine(m_Destination, m_Destination + m_EndFacing * 100.0f, {0, 255, 0}, 0.0f, 2.0f);
}

// Lets the owner slide the rest of the way, down to the ground at the destination.
bool VaelSteerer::TryHandOver()
{
  // Somebody beside the destination may keep the owner off the path there.
  const bool isAtEnd = m_IsOnPath || m_SquaredDistanceToDestination < kBrakingRadius * kBrakingRadius;
  if (!m_HandsOver || m_HasHandedOver || !isAtEnd || GetRemainingLength() >= m_DesiredSpeed * kHandOverTime / 2)
    return false;
  hkvVec3 target = m_Destination;
  if (const std::optional<hkvVec3> ground = m_Character->FindGroundBelow(target + hkvVec3(0, 0, 100), {0, 0, -200}))
    target.z = ground->z + 0.5f;
  m_Character->SetDesiredMovement(target, m_EndFacing, kHandOverTime);
  m_HasHandedOver = true;
  return true;
}

// Advances the point on the path as long as it gets nearer to the steerer. Returns the remaining squared horizontal
// distance.
float VaelSteerer::AdvanceArcPosition()
{
  float best = Flatten(m_PathPoint - m_Position).GetLengthSquared();
  for (float candidate; (candidate = GetArcPositionAhead(m_IntegrationStep * m_DesiredSpeed)) != m_ArcPosition;)
  {
    const hkvVec3 point = GetPointAt(candidate);
    const float distance = Flatten(point - m_Position).GetLengthSquared();
    if (distance > best)
      break;
    m_ArcPosition = candidate;
    m_PathPoint = point;
    best = distance;
  }
  if (g_ShowSteering)
    GetDebugPrimitives().AddPoint(m_PathPoint);
  return best;
}

// Leads an evading steerer back to a point ahead on the path, and past the end of the path, back to the end. Returns no
// acceleration while the steerer is close to the path and doesn't move backwards.
hkvVec3 VaelSteerer::ReturnToPath(float squaredDistance) const
{
  const float radius = std::min(m_OffPathTime, 1.0f) * kEvasionRadius;
  if (g_ShowSteering)
    GetDebugPrimitives().AddCircle(m_Position, radius, {0, 0, 1}, 16);

  const float lookAhead = std::max(kLookAhead, std::sqrt(squaredDistance) * kRejoinLength);
  const hkvVec3 ahead = GetPointAt(GetArcPositionAhead(lookAhead));
  const hkvVec3 way = ahead - m_PathPoint;  // zero at the end and beyond
  const bool isTurnedBack = m_Velocity.Dot(way) <= kTurnedBackCosine * m_Velocity.GetLength() * way.GetLength();
  if (!isTurnedBack && squaredDistance < radius * radius)
    return {};
  return Seek({ahead.x, ahead.y, m_Position.z});
}

// Places on the path

hkvVec3 VaelSteerer::GetPointAt(float arcPosition) const
{
  const float length = m_Path->CalcLen();
  hkvVec3 point = m_Destination;
  m_Path->EvalPointSmooth(length > 0.0f ? arcPosition / length : 0.0f, point);
  return point;
}

float VaelSteerer::GetArcPositionAhead(float distance) const
{
  return m_Direction > 0 ? std::min(m_ArcPosition + distance, m_TargetArcPosition)
                         : std::max(m_ArcPosition - distance, m_TargetArcPosition);
}

float VaelSteerer::GetRemainingLength() const
{
  return std::abs(m_TargetArcPosition - m_ArcPosition);
}

hkvVec3 VaelSteerer::Extrapolate(float seconds) const
{
  if (IsBusy())
    return m_Position + m_Velocity * seconds;
  return m_Object ? m_Object->GetPosition() : hkvVec3::Unset();
}

float VaelSteerer::GetTimeToPathEnd() const
{
  if (!m_Path)
    return 0.0f;
  const float detour = m_IsOnPath ? 0.0f : Extrapolate(m_OffPathTime).GetDistanceTo(m_PathPoint);
  return (GetRemainingLength() + detour) / m_DesiredSpeed;
}

void VaelSteerer::DrawPaths() const
{
  DrawSteeredPath(*m_Path, {255, 255, 0});
  for (const QueuedRequest& queued : m_Queue)
    if (queued.nodeOwner)
      DrawSteeredPath(*queued.nodeOwner, {64, 64, 0});
}
