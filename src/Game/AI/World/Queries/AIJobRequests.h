#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Game/AI/AITypes.h"
#include "Game/AI/World/Queries/NavMeshPositionQuery.h"
#include "Game/AI/local/AIMemory/AIMemAlloc.h"

#include <vector>

class AIWaypoint;
struct AIContext;

enum AIRequestStatus : int
{
  kAIRequestStatus_NotStarted = 0,
  kAIRequestStatus_Running = 1,
  kAIRequestStatus_Succeeded = 2,
  kAIRequestStatus_Failed = 3
};

// A request that a guard makes to its zone. The action that makes the request owns it and puts it into the zone's
// queue. The answer is stored in the guard's knowledge as its request destination.
class AIJobRequest
{
public:
  explicit AIJobRequest(AIContext& ai) : m_AI(ai) {}
  virtual ~AIJobRequest() = default;
  AIJobRequest(const AIJobRequest&) = delete;
  AIJobRequest& operator=(const AIJobRequest&) = delete;

  virtual AIRequestStatus Start() = 0;
  virtual AIRequestStatus Update() = 0;
  virtual void Cancel() {}
  AIRequestStatus GetStatus() const { return m_Status; }
  const AIContext& GetAI() const { return m_AI; }

protected:
  AIRequestStatus SucceedWith(const hkvVec3& destination);

  AIContext& m_AI;

private:
  friend class AIZoneRequestQueue;
  AIRequestStatus m_Status = kAIRequestStatus_NotStarted;
  int32_t m_SavedPlace = 0;  // position in the queue when the game was saved
};

// Serves the requests of a zone one after the other.
class AIZoneRequestQueue
{
public:
  void Add(AIJobRequest& request);
  void Remove(AIJobRequest& request);  // also cancels the request
  // Reads or writes the request; loading adds it to the queue again unless it was answered.
  void Serialize(AIJobRequest& request);
  void Resume();                            // call this after loading; it restarts the request that was being served
  void RemoveAllOfAI(const AIContext& ai);  // doesn't delete the requests, because their actions own them
  void Update();

private:
  AIDeque<AIJobRequest*> m_Waiting;
  AIJobRequest* m_Current = nullptr;  // the request that is being served; not in m_Waiting
};

// Searches a position for the guard to stand at. The evaluators rate the candidates.
class AINavMeshPositionRequest : public AIJobRequest
{
public:
  // With binaryTestsOnly, the guard stays at its position as long as that passes every test.
  AINavMeshPositionRequest(AIContext& ai, std::vector<AINavMeshPositionEvaluatorType> evaluators, bool binaryTestsOnly);
  AIRequestStatus Start() override;
  AIRequestStatus Update() override;
  void Cancel() override { m_Job.reset(); }

private:
  std::vector<AINavMeshPositionEvaluatorType> m_Evaluators;
  bool m_BinaryTestsOnly;
  XaitJobPtr<AIAsyncJob_NavMeshPositionQuery> m_Job;
};

class AIBullrushPathRequest : public AIJobRequest
{
public:
  AIBullrushPathRequest(AIContext& ai, AIBullrushTargetType target) : AIJobRequest(ai), m_Target(target) {}
  AIRequestStatus Start() override;
  AIRequestStatus Update() override;
  void Cancel() override { m_Job.reset(); }

private:
  AIBullrushTargetType m_Target;
  XaitJobPtr<AIAsyncJob_GetBullrushPath> m_Job;
};

// Searches the nearest free camper spot of the camper box that the guard is in. Answered at once.
class AICamperSpotRequest : public AIJobRequest
{
public:
  using AIJobRequest::AIJobRequest;
  AIRequestStatus Start() override;
  AIRequestStatus Update() override { return kAIRequestStatus_Succeeded; }
};

class AIPathToLKPAreaRequest : public AIJobRequest
{
public:
  AIPathToLKPAreaRequest(AIContext& ai, float areaRadius) : AIJobRequest(ai), m_AreaRadius(areaRadius) {}
  AIRequestStatus Start() override;
  AIRequestStatus Update() override;
  void Cancel() override { m_Job.reset(); }

private:
  float m_AreaRadius;
  XaitJobPtr<AIAsyncJob_RequestPathToLKPArea> m_Job;
};

// Chooses the guard's next search waypoint, or the nearest one if the guard has none yet.
class AISearchWaypointRequest : public AIJobRequest
{
public:
  using AIJobRequest::AIJobRequest;
  AIRequestStatus Start() override;
  AIRequestStatus Update() override;
  void Cancel() override { m_Job.reset(); }

private:
  AIRequestStatus Finish(AIWaypoint* waypoint);

  XaitJobPtr<AIAsyncJob_GetNearestWaypoint> m_Job;
};
