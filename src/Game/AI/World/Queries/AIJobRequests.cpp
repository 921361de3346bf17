/*
 * Serves the requests of a zone's guards in order and writes the answers into each guard's
 * knowledge. The queue starts the first waiting request and polls it until its status is no longer
 * Running. A request either answers within Start or starts a job there, whose results Update
 * copies before it drops the job. The queue holds plain pointers to requests that the actions own,
 * so an action must remove its request before deleting it. After loading, Serialize rebuilds the
 * queue and Resume has to follow.
 */
#include "Game/AI/World/Queries/AIJobRequests.h"

#include "Engine/Scene/Path.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/World/AICampers.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/Jobs/NavMeshPath.h"
#include "Game/AI/World/Queries/AIAsyncJobs.h"
#include "Game/AI/World/Queries/NavMeshBlacklist.h"
#include "Game/AI/World/Queries/NavMeshPositionQuery.h"
#include "Game/AI/World/Search/AIWaypoints.h"
#include "Game/Entities/VaelAnnotationBox.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <utility>

// The queue

void AIZoneRequestQueue::Add(AIJobRequest& request)
{
  // Resets an earlier answer, so the same request can be queued again.
  request.m_Status = kAIRequestStatus_NotStarted;
  m_Waiting.push_back(&request);
}

void AIZoneRequestQueue::Remove(AIJobRequest& request)
{
  // Cancelling drops the job, and Update of a request relies on having one. So the request must
  // also leave m_Current here, or the queue would go on polling it.
  request.Cancel();
  std::erase(m_Waiting, &request);
  if (m_Current == &request)
    m_Current = nullptr;
}

void AIZoneRequestQueue::RemoveAllOfAI(const AIContext& ai)
{
  const auto isOfAI = [&](const AIJobRequest* request) { return &request->GetAI() == &ai; };
  // Waiting requests haven't been started and have no job, so they need no cancelling, unlike the
  // current one.
  std::erase_if(m_Waiting, isOfAI);
  if (m_Current && isOfAI(m_Current))
    std::exchange(m_Current, nullptr)->Cancel();
}

// Some requests are answered at once. Then the next one starts in the same frame.
void AIZoneRequestQueue::Update()
{
  // Ends when the queue is empty or a request is still running. If a camper spot request is
  // answered in Start, the path request behind it starts in the same call, and the loop returns
  // once that one is waiting for its job.
  while (m_Current || !m_Waiting.empty())
  {
    if (!m_Current)
    {
      m_Current = m_Waiting.front();
      m_Waiting.pop_front();
      m_Current->m_Status = m_Current->Start();
    }
    if (m_Current->m_Status == kAIRequestStatus_Running)
      m_Current->m_Status = m_Current->Update();
    if (m_Current->m_Status == kAIRequestStatus_Running)
      return;
    // The answered request keeps its status, which its action can still read after the queue has
    // let go of it.
    m_Current = nullptr;
  }
}

// Saved games. The request that is being served is saved with place 0, the waiting ones with 1 and above.

void AIZoneRequestQueue::Serialize(AIJobRequest& request)
{
  const auto waiting = std::ranges::find(m_Waiting, &request);
  // An answered request is in neither place and gets a number past the end. That does no harm,
  // because loading ignores the place of answered requests.
  int32_t place = m_Current == &request ? 0 : static_cast<int32_t>(waiting - m_Waiting.begin()) + 1;
  SaveGameExchangeEnum(request.m_Status);
  SaveGameExchangeInt(place);
  if (GetSaveStream()->IsWriting() || request.m_Status > kAIRequestStatus_Running)
    return;
  // The job itself isn't saved, so a request that was running has to start from the beginning.
  request.m_Status = kAIRequestStatus_NotStarted;
  request.m_SavedPlace = place;
  // Guards may be loaded in any order; inserting by saved place restores the old one. Places 2, 0
  // and 1 end up as 0, 1 and 2.
  m_Waiting.insert(std::ranges::upper_bound(m_Waiting, place, {}, &AIJobRequest::m_SavedPlace), &request);
}

void AIZoneRequestQueue::Resume()
{
  // A first place other than 0 means that nothing was being served; the next Update then starts
  // the queue as usual.
  if (m_Current || m_Waiting.empty() || m_Waiting.front()->m_SavedPlace != 0)
    return;
  m_Current = m_Waiting.front();
  m_Waiting.pop_front();
  // If the request is answered at once, the next Update sees that it isn't running and moves on.
  m_Current->m_Status = m_Current->Start();
}

// Requests

AIRequestStatus AIJobRequest::SucceedWith(const hkvVec3& destination)
{
  // A failed request doesn't come through here and leaves the previous destination in place, so
  // check the status before using it.
  m_AI.knowledge->requestDestination = destination;
  m_AI.knowledge->hasRequestDestination = true;
  return kAIRequestStatus_Succeeded;
}

// A place to stand

AINavMeshPositionRequest::AINavMeshPositionRequest(AIContext& ai,
                                                   std::vector<AINavMeshPositionEvaluatorType> evaluators,
                                                   bool binaryTestsOnly)
    : AIJobRequest(ai),
      m_Evaluators(std::move(evaluators)),
      m_BinaryTestsOnly(binaryTestsOnly)
{}

AIRequestStatus AINavMeshPositionRequest::Start()
{
  // Clears the previous answer, so that it can't be taken for the new one while the job runs.
  m_AI.knowledge->navMeshPositionQueryResult.found = false;
  m_Job = StartJob(std::make_unique<AIAsyncJob_NavMeshPositionQuery>(m_AI, m_Evaluators, m_BinaryTestsOnly));
  return kAIRequestStatus_Running;
}

AIRequestStatus AINavMeshPositionRequest::Update()
{
  if (!m_Job->IsDone())
    return kAIRequestStatus_Running;
  AIRequestStatus status = kAIRequestStatus_Failed;
  auto& result = m_AI.knowledge->navMeshPositionQueryResult;
  result.found = m_Job->m_IsFound;
  if (m_Job->m_IsFound)
  {
    result.position = m_Job->m_ResultPosition;
    result.coverSpot = m_Job->GetResultCover();
    // Not measured here: the flag tells whether the line-of-fire evaluator was among those that
    // rated the position.
    result.hasLineOfFire =
        std::ranges::find(m_Evaluators, kAINavMeshPositionEvaluatorType_LineOfFireToThreat) != m_Evaluators.end();
    status = SucceedWith(m_Job->m_ResultPosition);
  }
  // Independent of the search's success: a rejected current position goes onto the blacklist
  // together with the threat position it was judged against.
  if (m_Job->m_IsCurrentPositionRejected)
    m_AI.navMeshBlacklist->Add(m_AI.enemy->GetPosition(), m_AI.knowledge->believedThreat.position);
  m_Job.reset();
  return status;
}

// The way of a charge

AIRequestStatus AIBullrushPathRequest::Start()
{
  m_AI.knowledge->bullrushPath.clear();
  m_Job = StartJob(std::make_unique<AIAsyncJob_GetBullrushPath>(m_AI, m_Target));
  return kAIRequestStatus_Running;
}

AIRequestStatus AIBullrushPathRequest::Update()
{
  if (!m_Job->IsDone())
    return kAIRequestStatus_Running;
  AIRequestStatus status = kAIRequestStatus_Failed;
  if (m_Job->m_IsReady)
  {
    m_AI.knowledge->bullrushPath = m_Job->m_Path;
    // The path can't be empty here, because the job stores two points before it sets m_IsReady.
    status = SucceedWith(m_Job->m_Path.back());
  }
  m_Job.reset();
  return status;
}

// A camper spot

AIRequestStatus AICamperSpotRequest::Start()
{
  constexpr hkvVec3 kBodyCenter(0, 0, 100);  // the guard's origin is at its feet, but boxes may begin above the floor
  m_AI.knowledge->camperSpotRequestResult.foundCamperSpot = nullptr;
  const hkvVec3& position = m_AI.enemy->GetPosition();
  const AICamperBox* box = m_AI.zone->camperBoxes->GetCamperBoxAt(position + kBodyCenter);
  const auto& threat = m_AI.knowledge->believedThreat;
  // A box that also holds the known threat is no place to camp. If the threat's position isn't
  // known, the box is accepted.
  if (!box || (threat.isKnown && box->box->ContainsPoint(threat.position + kBodyCenter)))
    return kAIRequestStatus_Failed;

  std::vector<AICamperSpot*> spots;
  AICamperBoxMgr::CollectFreeSpots(*box, spots, AIPositionSnapshot(m_AI));
  // Compares straight distances rather than paths, which is cheap enough to answer without a job.
  // An empty list yields the end iterator and the request fails.
  const auto nearest = std::ranges::min_element(
      spots, {}, [&](const AICamperSpot* spot) { return spot->GetPosition().GetDistanceTo(position); });
  if (nearest == spots.end())
    return kAIRequestStatus_Failed;
  m_AI.knowledge->camperSpotRequestResult.foundCamperSpot = *nearest;
  return SucceedWith((*nearest)->GetPosition());
}

// The way to the LKP area

AIRequestStatus AIPathToLKPAreaRequest::Start()
{
  m_AI.knowledge->pathToLKPAreaRequestResult = {};
  m_Job = StartJob(std::make_unique<AIAsyncJob_RequestPathToLKPArea>(m_AI, m_AreaRadius));
  return kAIRequestStatus_Running;
}

AIRequestStatus AIPathToLKPAreaRequest::Update()
{
  if (!m_Job->IsDone())
    return kAIRequestStatus_Running;
  AIRequestStatus status = kAIRequestStatus_Failed;
  // A path of one point leads nowhere, so it counts as a failure although the search itself
  // succeeded.
  if (m_Job->m_HasPath && m_Job->m_Path.size() >= 2)
  {
    m_AI.knowledge->pathToLKPAreaRequestResult = {CreateVisPath(m_Job->m_Path), m_Job->m_PathLength};
    status = SucceedWith(m_Job->m_Path.back());
  }
  m_Job.reset();
  return status;
}

// A search waypoint

AIRequestStatus AISearchWaypointRequest::Start()
{
  m_AI.knowledge->searchWaypointRequestResult.foundWaypoint = nullptr;
  // A guard that already has a waypoint gets the next one from that waypoint's manager, without a
  // job. Otherwise the free waypoints of the zone go to a job that compares the paths to them.
  if (const AIWaypoint* current = m_AI.knowledge->location.searchWaypoint.Get(); current && current->GetManager())
    return Finish(current->GetManager()->ChooseNextSearchWaypoint(m_AI, *current));
  std::vector<AIWaypoint*> candidates;
  m_AI.zone->waypoints->CollectFreeWaypoints(AIPositionSnapshot(m_AI), candidates);
  m_Job = StartJob(std::make_unique<AIAsyncJob_GetNearestWaypoint>(m_AI, candidates));
  return kAIRequestStatus_Running;
}

AIRequestStatus AISearchWaypointRequest::Update()
{
  if (!m_Job->IsDone())
    return kAIRequestStatus_Running;
  // Must come before the reset, because the job owns the candidate list that holds the result.
  AIWaypoint* waypoint = m_Job->GetNearestWaypoint();
  m_Job.reset();
  return Finish(waypoint);
}

AIRequestStatus AISearchWaypointRequest::Finish(AIWaypoint* waypoint)
{
  // Covers an empty candidate list, unreachable waypoints and one that has vanished since the job
  // began. The stored result is still null from Start.
  if (!waypoint)
    return kAIRequestStatus_Failed;
  m_AI.knowledge->searchWaypointRequestResult.foundWaypoint = waypoint;
  return SucceedWith(waypoint->GetPosition());
}
