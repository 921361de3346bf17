// Requests of the steerer: how moves start, find their paths and end.

#include "Game/Animations/Steering/VaelSteerer.h"

#include "Engine/Base/Profiling.h"
#include "Engine/Navigation/NavMeshResource.h"
#include "Game/AI/World/Jobs/NavMeshPath.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/Animations/Steering/SteeringShared.h"
#include "Game/App/GameModule.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <limits>

V_DEFINE_CLASS(VaelSteerer, VaelComponent, GameModule);

namespace
{
constexpr float kLeastSpeedFactor = 0.1f;
constexpr float kLeastArrivalRadius = 10.0f;  // cm, like the next three
constexpr float kApproachDistance = 100.0f;   // an owner farther from the path must walk to it first
constexpr float kPathSearchRadius = 300.0f;   // largest distance to the navigation mesh
constexpr float kRepathDistance = 400.0f;     // a chased target may move this far before the path is searched again
constexpr float kFirstStuckTime = 5.0f;       // seconds

XaitJobPtr<SearchXaitPathJob> StartPathJob(const hkvVec3& start, const hkvVec3& goal,
                                           std::unique_ptr<SearchConfig> config)
{
  return StartJob(std::make_unique<SearchXaitPathJob>(start, goal, kPathSearchRadius, std::move(config)));
}

// Returns the path that the finished job has found, moved down to the floor, or null if it has found none.
VSmartPtr<VisPath_cl> TakeFoundPath(XaitJobPtr<SearchXaitPathJob>& job)
{
  std::vector<hkvVec3> points;
  for (const hkvVec3& point : job->GetPoints())
    points.push_back(GetSceneNavMesh()->GetFloorBelow(point));
  // The points of a failed search are ignored. The reset below empties the caller's own member, so
  // the same result can't be taken twice.
  const VSmartPtr<VisPath_cl> path = job->IsFound() ? MakeRuntimePath(points) : nullptr;
  job.reset();
  return path;
}

struct ClosestPathPoint
{
  float parameter = 0.0f;
  hkvVec3 position;
  // Stays infinite if no sample compares as closer, for instance when the distances aren't
  // numbers. StartRequest tests for this before it approaches or teleports.
  float squaredDistance = std::numeric_limits<float>::infinity();
};

// Takes one sample for each centimetre of the path between the two parameters.
ClosestPathPoint FindClosestPoint(const VisPath_cl& path, float low, float high, const hkvVec3& position)
{
  constexpr float kMostSamples = 100000.0f;
  // The count comes from the length of the whole path, so a part of it is sampled more densely: on
  // a path of 500 cm, the range 0.5 to 1 also gets 501 samples. The cap bounds the cost of very
  // long paths, and an empty range tests just its low end.
  const float samples = high > low ? std::min(path.CalcLen(), kMostSamples) : 0.0f;
  ClosestPathPoint closest{low, position};
  for (int i = 0; i <= static_cast<int>(samples); ++i)
  {
    const float parameter = i > 0 ? low + (high - low) * static_cast<float>(i) / samples : low;
    hkvVec3 point;
    path.EvalPointSmooth(parameter, point);
    // The strict comparison keeps the earlier of two equally close samples, which matters where a
    // closed path meets itself.
    if (const float distance = (point - position).GetLengthSquared(); distance < closest.squaredDistance)
      closest = {parameter, point, distance};
  }
  return closest;
}
}

// The part of the path on which the owner may join it, in parameters of the smooth curve.
struct VaelSteerer::PathRange
{
  float low = 0.0f;
  float high = 1.0f;
};

VaelSteerer* GetSteerer(const VisTypedEngineObject_cl* object)
{
  return object ? object->FindComponent<VaelSteerer>() : nullptr;
}

// Life

VaelSteerer::VaelSteerer()
{
  GetSteeringProfiling();
}

VaelSteerer::~VaelSteerer()
{
  m_SearchJob.reset();
  m_RepathJob.reset();
  // The list holds raw pointers, so an entry left behind would dangle. Erasing does nothing if the
  // steerer was already disabled.
  std::erase(g_EnabledSteerers, this);
}

void VaelSteerer::OnAttach()
{
  m_Object = VCast<VisObject3D_cl>(GetOwner());
  m_Entity = VCast<VisBaseEntity_cl>(GetOwner());
  m_Character = VCast<GrannyEntity>(GetOwner());
  SetEnabled(true);
}

// The owner may be partly destroyed, so the steerer forgets it first.
void VaelSteerer::OnDetach()
{
  m_Object = m_Entity = m_Character = nullptr;
  // With the three pointers null, the Stop in here clears the queue, path and jobs without calling
  // the owner.
  SetEnabled(false);
}

void VaelSteerer::SetEnabled(bool enabled)
{
  Stop(false);
  if (!enabled)
  {
    LeaveTick();
    std::erase(g_EnabledSteerers, this);
    return;
  }
  RegisterForTick();
  // Enabling a steerer twice must not list it twice.
  if (std::ranges::find(g_EnabledSteerers, this) == g_EnabledSteerers.end())
    g_EnabledSteerers.push_back(this);
}

// Moves to a position

void VaelSteerer::MoveTo(const hkvVec3& position, float speedFactor, const hkvVec3& facing, float arrivalRadius,
                         bool handOver)
{
  MoveToWithConfig(position, std::make_unique<SearchConfig>(), speedFactor, facing, arrivalRadius, handOver);
}

// Ends at once if the owner is already there. Otherwise the request waits in m_PendingRequest,
// without a path, until CheckSearch finds the job done and starts it.
void VaelSteerer::MoveToWithConfig(const hkvVec3& position, std::unique_ptr<SearchConfig> config, float speedFactor,
                                   const hkvVec3& facing, float arrivalRadius, bool handOver)
{
  if (IsBusy())
    Stop(false);
  if (!GetSceneNavMesh() || !m_Object)
    return Stop(true);

  const hkvVec3 offset = position - m_Object->GetPosition();
  // Height is tested apart from the horizontal distance, so a goal on another storey doesn't count
  // as reached: with a radius of 10, an offset of 8 cm and 50 cm of height is an arrival, 8 cm and
  // 150 cm is not. A negative radius, as UpdateMoveTarget passes, never matches and so leads to a
  // search.
  if (Flatten(offset).GetLength() < arrivalRadius && std::abs(offset.z) < kArrivalHeight)
  {
    Stop(false);
    return OnDestinationReached(position);
  }

  m_PendingRequest = SteerRequest(speedFactor > 0.0f ? speedFactor : kLeastSpeedFactor, nullptr, facing);
  m_PendingRequest.arrivalRadius = arrivalRadius;
  m_PendingRequest.handOver = handOver;
  m_PendingDestination = position;
  StartSearch(std::move(config));
  NotifyStarted();
}

void VaelSteerer::UpdateMoveTarget(const hkvVec3& position)
{
  if (IsInvalidPosition(position))
  {
    if (IsBusy())
      Stop(true);
  }
  else if (!IsBusy())
    MoveTo(position, 1.0f, hkvVec3::Unset(), -1.0f, false);
  else
  {
    m_Destination = position;
    // Measured from the destination of the last search, not from the last call, so small steps add
    // up: three steps of 150 cm in one direction give 450 cm and start a new search.
    if (position.GetDistanceTo(m_LastDestination) > kRepathDistance)
      StartRepath();
  }
}

hkvVec3 VaelSteerer::GetDestination() const
{
  // The last queued request runs latest, so it takes precedence over the running move, and that
  // over a pending search.
  if (!m_Queue.empty() && m_Queue.back().request.endNode)
    return m_Queue.back().request.endNode->GetPosition();
  if (m_Path)
    return m_Destination;
  return m_SearchJob ? m_PendingDestination : hkvVec3::Unset();
}

// Path searches

void VaelSteerer::StartSearch(std::unique_ptr<SearchConfig> config)
{
  m_SearchJob = StartPathJob(m_Object->GetPosition(), m_PendingDestination, std::move(config));
}

void VaelSteerer::CheckSearch()
{
  if (!m_SearchJob || !m_SearchJob->IsDone())
    return;
  m_PendingRequest.SetPath(TakeFoundPath(m_SearchJob));
  // MoveTo has already returned, so a request that can't start is reported as a stop.
  if (!StartRequest(SteerRequest(m_PendingRequest), true))
    Stop(true);
}

void VaelSteerer::StartRepath()
{
  // A running search isn't restarted, so a target that keeps moving can't prevent it from
  // finishing.
  if (!m_RepathJob)
    m_RepathJob = StartPathJob(m_Position, m_Destination, std::make_unique<SearchConfig>());
}

void VaelSteerer::CheckRepath()
{
  if (!m_RepathJob || !m_RepathJob->IsDone())
    return;
  const VSmartPtr<VisPath_cl> path = TakeFoundPath(m_RepathJob);
  if (!path)
    return Stop(true);

  m_LastDestination = m_Destination;
  m_Path = path;
  // The new path leads from where the search began to the destination, so progress starts at 0,
  // the target is its full length and the direction is +1. The queue, the speeds and the end
  // facing stay as they are.
  m_ArcPosition = 0.0f;
  m_TargetArcPosition = path->CalcLen();
  m_Direction = 1;
  m_Velocity = {};
  // The owner may have moved on while the job ran, so it counts as off the path, with no delay
  // before it returns.
  m_IsOnPath = false;
  m_OffPathTime = 0.0f;
  m_IsFirstStep = true;
}

// Moves along a path

bool VaelSteerer::RequestMoveTo(VisPathNode_cl* startNode, VisPathNode_cl* endNode, SteerDirection direction,
                                float speedFactor, float arrivalRadius, bool handOver)
{
  const VSmartPtr<VisPath_cl> nodeOwner =
      endNode ? endNode->GetPath() : nullptr;  // the running move may hold the last reference to it
  if (IsBusy())
    Stop(false);
  SteerRequest request(speedFactor, startNode, endNode, direction);
  request.arrivalRadius = arrivalRadius;
  request.handOver = handOver;
  return StartRequest(request, true);
}

void VaelSteerer::SetRequest(const SteerRequest& request)
{
  const VSmartPtr<VisPath_cl> nodeOwner = request.endNode ? request.endNode->GetPath() : nullptr;
  Stop(false);
  QueueOrStartRequest(request);
}

void VaelSteerer::QueueOrStartRequest(const SteerRequest& request)
{
  // Testing the queue as well keeps a later request from overtaking those that wait.
  if (HasQueuedRequests() || IsBusy())
    m_Queue.push_back({request, request.endNode ? request.endNode->GetPath() : nullptr});
  else
    StartRequest(request, true);
}

// Resets the state of the move, finds the closest point at which the owner may join the path, and
// gets the owner there on foot or by teleport if it is too far away. Progress, direction and
// speeds are then set from that point.
bool VaelSteerer::StartRequest(const SteerRequest& request, bool mayApproach)
{
  const VProfilingScope profiling(GetSteeringProfiling().setup);
  const VSmartPtr<VisPath_cl> path = request.endNode ? request.endNode->GetPath() : nullptr;
  // Refusals come before EnterPath, so they leave the running move untouched. The negated
  // comparison also rejects a length that isn't a number.
  if (!path || !m_Object || !(path->CalcLen() > 0.0f) || IsInvalidPosition(request.endNode->GetPosition()))
    return false;

  EnterPath(request, *path);
  // Needs the m_Path that EnterPath has just set, as the search below needs its m_Position.
  const PathRange range = ChooseRange(request);
  const ClosestPathPoint closest = FindClosestPoint(*path, range.low, range.high, m_Position);
  // Both sides are squared: 150 cm gives 22500 > 10000 and needs an approach, 80 cm gives 6400 and
  // joins directly. For the approach path itself mayApproach is false, which ends the recursion.
  if (mayApproach && std::isfinite(closest.squaredDistance) &&
      closest.squaredDistance > kApproachDistance * kApproachDistance)
  {
    const VSmartPtr<VisPath_cl> approachPath = CalculateApproachPath(m_Position, closest.position);
    if (approachPath && approachPath->CalcLen() > 0.0f)
      return StartApproach(request, approachPath);
    TeleportOwner(closest.position, false);
  }

  m_ArcPosition = path->CalcLen() * closest.parameter;
  // The direction follows from the place of joining, not from the nodes: joining at 600 with the
  // target at 200 gives -1 even for Forwards. The two branches differ only when both places are
  // equal. A ByNodeOrder request with a start node keeps the direction from ChooseRange.
  if (request.direction == SteerDirection::Backwards)
    m_Direction = m_TargetArcPosition <= m_ArcPosition ? -1 : 1;
  else if (request.direction == SteerDirection::Forwards || !request.startNode)
    m_Direction = m_ArcPosition <= m_TargetArcPosition ? 1 : -1;
  m_IsOnPath = true;
  m_OffPathTime = 0.0f;
  UpdateSpeeds();
  m_Destination = m_LastDestination = request.endNode->GetPosition();
  m_SquaredDistanceToDestination = (m_Destination - m_Position).GetLengthSquared();
  NotifyStarted();
  m_LastMoveDirection = m_Direction;
  return true;
}

void VaelSteerer::EnterPath(const SteerRequest& request, VisPath_cl& path)
{
  m_Displacement = {};
  m_AvoidsOthers = true;
  m_IsFirstStep = true;
  m_HasLockStarted = false;
  m_StuckTime = kFirstStuckTime;
  m_Path = &path;

  m_SpeedFactor = std::max(kLeastSpeedFactor, request.speedFactor);
  m_BrakeFactor = request.brakeFactor;
  // Squaring makes the -1 of UpdateMoveTarget a 1, which the lower bound raises to 100, that is 10
  // cm.
  m_ArrivalRadiusSquared =
      std::max(kLeastArrivalRadius * kLeastArrivalRadius, request.arrivalRadius * request.arrivalRadius);
  m_HandsOver = request.handOver && m_Character;
  m_HasHandedOver = false;
  m_Position = m_PreviousPosition = m_Object->GetPosition();
}

// Also sets m_TargetArcPosition, m_Direction and m_EndFacing.
VaelSteerer::PathRange VaelSteerer::ChooseRange(const SteerRequest& request)
{
  int start = request.startNode ? request.startNode->GetIndex() : 0;
  int end = request.endNode->GetIndex();
  if (m_Path->IsClosed() && request.direction != SteerDirection::ByNodeOrder)
  {
    // The last node repeats the first. A move starts at the one of them that lies behind the owner, and ends at the one
    // ahead.
    const int last = m_Path->GetPathNodeCount() - 1;
    // With five nodes, last is 4. Forwards gives behind 0 and ahead 4, so a move from node 0 to
    // node 0 becomes 0 to 4, a full round instead of an empty range.
    const int behind = request.direction == SteerDirection::Forwards ? 0 : last, ahead = last - behind;
    start = start == ahead ? behind : start;
    end = end == behind ? ahead : end;
  }

  const float startParameter = m_Path->GetNodeParameterSmooth(start),
              endParameter = m_Path->GetNodeParameterSmooth(end);
  m_TargetArcPosition = m_Path->CalcLen() * endParameter;
  m_Direction = request.startNode && startParameter > endParameter ? -1 : 1;
  m_EndFacing = m_Direction > 0 ? request.forwardFacing : request.backwardFacing;
  // Without a start node the owner may join anywhere, so the default range from 0 to 1 covers the
  // whole path.
  if (!request.startNode)
    return {};
  // A backward move has its start above its end: 0.75 to 0.25 gives direction -1 and the range
  // 0.25 to 0.75.
  return {std::min(startParameter, endParameter), std::max(startParameter, endParameter)};
}

// Walks to the path first. Meanwhile the request waits at the end of the queue.
bool VaelSteerer::StartApproach(const SteerRequest& request, VisPath_cl* approachPath)
{
  // A successful start sets m_Path and makes the steerer busy, so QueueOrStartRequest below queues
  // the real request instead of starting it.
  const bool hasStarted = StartRequest(SteerRequest(request.speedFactor, approachPath, hkvVec3::Unset()), false);
  if (hasStarted)
    QueueOrStartRequest(request);
  else
    Stop(true);
  return hasStarted;
}

void VaelSteerer::TeleportOwner(const hkvVec3& position, bool resetToIdle)
{
  if (m_Character)
    m_Character->TeleportTo(position, resetToIdle, true);
  else
    m_Object->SetPosition(position);
  // Both are set, so that their difference doesn't show the jump as a movement.
  m_Position = m_PreviousPosition = position;
}

// Speeds

void VaelSteerer::SetSpeedFactor(float speedFactor)
{
  m_SpeedFactor = speedFactor;
  UpdateSpeeds();
}

void VaelSteerer::UpdateSpeeds()
{
  // The owner's speeds are taken as a pair. If walking is zero or faster than running, both
  // defaults apply.
  const bool hasOwnSpeeds =
      m_Character && m_Character->GetWalkSpeed() > 0.0f && m_Character->GetWalkSpeed() <= m_Character->GetRunSpeed();
  m_MaxSpeed = hasOwnSpeeds ? m_Character->GetRunSpeed() : kDefaultRunSpeed;
  // With the defaults, a factor of 4 gives 560 cm/s, which is cut to 450.
  m_DesiredSpeed =
      std::min(m_SpeedFactor * (hasOwnSpeeds ? m_Character->GetWalkSpeed() : kDefaultWalkSpeed), m_MaxSpeed);
  // SetSpeedFactor doesn't limit its value, so a factor of 0 or less ends here as 1 cm/s.
  if (!(m_DesiredSpeed > 0.0f))
    m_DesiredSpeed = 1.0f;
  // The brake factor is in seconds: 140 cm/s for 2 s gives a radius of 280 cm, stored squared as
  // 78400.
  const float slowDownRadius = m_DesiredSpeed * m_BrakeFactor;
  m_SlowDownRadiusSquared = slowDownRadius * slowDownRadius;
}

// Ending

void VaelSteerer::Stop(bool notify)
{
  m_Queue.clear();
  // Queue and path are dropped before anybody is notified, so a listener finds the steerer idle.
  ClearPath();
  if (notify)
  {
    if (m_Character)
      m_Character->OnSteeringStopped();
    NotifyListeners(g_Callbacks.OnMovementStopped);
  }
  if (m_Character)
    m_Character->StopMoving();
}

void VaelSteerer::ResetPath()
{
  ClearPath();
  // An empty queue counts as success and ends the move silently. If the next request can't start,
  // Stop also drops those behind it.
  if (!StartNextRequest())
    Stop(true);
}

// Leaves the queue alone, since ResetPath and FinishPath take the next request from it afterwards.
void VaelSteerer::ClearPath()
{
  m_Path = nullptr;
  m_Destination = m_LastDestination = m_Position;
  m_ArcPosition = m_TargetArcPosition = m_SquaredDistanceToDestination = 0.0f;
  m_BrakeFactor = m_SlowDownRadiusSquared = 0.0f;
  m_WasStuck = m_HandsOver = m_HasHandedOver = false;
  m_AvoidsOthers = true;
  m_SearchJob.reset();
  m_RepathJob.reset();  // its result would replace the path of the next move

  // Has to come before m_EndFacing is unset below, because the character is still turned to it.
  if (m_Character && m_IsEndFacingApplied)
  {
    m_Character->StopAiming(true);
    m_Character->TurnTowards(m_EndFacing, true);
  }
  m_DesiredSpeed = m_Character ? m_Character->GetWalkSpeed() : kDefaultWalkSpeed;
  m_MaxSpeed = m_Character ? m_Character->GetRunSpeed() : kDefaultRunSpeed;
  m_EndFacing = hkvVec3::Unset();
  m_IsEndFacingApplied = false;
  m_Velocity = {};
}

// Returns false if the first request of the queue can't start.
bool VaelSteerer::StartNextRequest()
{
  if (m_Queue.empty())
    return true;
  // The entry is taken out first, because StartRequest may add to the queue or clear it. The local
  // copy keeps the path of the nodes alive meanwhile.
  const QueuedRequest next = std::move(m_Queue.front());
  m_Queue.pop_front();
  return StartRequest(next.request, true);
}

void VaelSteerer::FinishPath()
{
  // The last step is applied while the velocity still exists, and the destination is saved because
  // ClearPath overwrites it with the current position.
  ApplyMovement();
  const hkvVec3 destination = m_Destination;
  ClearPath();
  // Arrival is reported only when nothing follows. If another request starts, the end of this one
  // passes silently, as after an approach to a path.
  if (!StartNextRequest())
    Stop(true);
  else if (!IsBusy())
    OnDestinationReached(destination);
}

void VaelSteerer::OnDestinationReached(const hkvVec3& position)
{
  // Another object is put exactly on the goal if the radius is the smallest one, 10 cm. With 50 cm
  // (2500 > 100) it stays where it stopped. ClearPath keeps the radius, so the test still works
  // after FinishPath has called it.
  if (m_Character)
    m_Character->OnSteeringArrived(position);
  else if (m_Object && m_ArrivalRadiusSquared <= kLeastArrivalRadius * kLeastArrivalRadius)
    m_Object->SetPosition(position);
  NotifyListeners(g_Callbacks.OnMovementFinished);
}

void VaelSteerer::NotifyStarted() const
{
  if (m_Character && m_Character->IsEnemy())
    m_Character->OnSteeringStarted();
}

void VaelSteerer::NotifyListeners(VisCallback_cl& callback) const
{
  if (!m_Entity)
    return;
  // The event data lives on the stack, so listeners can use it just during the call.
  EntityEventData data(&callback, m_Entity);
  callback.TriggerCallbacks(&data);
}
