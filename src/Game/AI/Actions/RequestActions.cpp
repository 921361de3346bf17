/*
 * Turns requests to the zone into actions that run over several frames. Starting such an action
 * adds its request to the zone's queue, each later frame polls the request's status, and abort or
 * destruction takes it out again. The derived classes mostly choose the request type and its
 * arguments; the position requests differ in their lists of evaluators. One action stands apart:
 * it draws a random place from the area in the zone's reported threat and answers at once, without
 * the queue.
 */
#include "Engine/Base/Math/Random.h"
#include "Game/AI/AIAction.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/PositionSnapshot.h"
#include "Game/AI/World/Queries/AIJobRequests.h"
#include "Game/App/TextHelpers.h"

// Actions that ask the guard's zone for places and paths. The zone serves one request after the other and writes the
// answers into the guard's knowledge, where "$moveTo" finds them.

template <typename Request>
class AIAction_RequestBase : public AIAction
{
public:
  // The arguments are taken by value and copied into the request, so it doesn't depend on the
  // caller's objects. Derived classes that inherit this constructor accept whatever their request
  // type accepts.
  template <typename... Arguments>
  explicit AIAction_RequestBase(AIContext& context, Arguments... arguments)
      : AIAction(context),
        m_Request(context, arguments...)
  {}
  // The request is a member of this action, so it has to leave the queue before it is destroyed.
  // After an abort this does nothing, because m_Queue is already null.
  ~AIAction_RequestBase() override { LeaveQueue(); }

  AIActionStatus doStartExecution() override
  {
    m_Queue = m_Context.zone->requests.get();
    m_Queue->Add(m_Request);
    return kAIActionStatus_Running;
  }
  // Any status other than success or failure counts as running, so a request that is still waiting
  // in the queue simply keeps the action alive.
  AIActionStatus doExecute() override
  {
    if (m_Queue != m_Context.zone->requests.get())
      return doStartExecution();  // the guard has changed its zone, and the old zone has dropped the request
    switch (m_Request.GetStatus())
    {
      case kAIRequestStatus_Succeeded:
        return kAIActionStatus_Succeeded;
      case kAIRequestStatus_Failed:
        return kAIActionStatus_Failed;
      default:
        return kAIActionStatus_Running;
    }
  }
  void doAbort() override { LeaveQueue(); }
  // The queue pointer is set anew when loading as well. If it stayed null, doExecute would take
  // this for a change of zone and add the request a second time.
  void serialize(bool /*writing*/) override
  {
    m_Queue = m_Context.zone->requests.get();
    m_Queue->Serialize(m_Request);
  }

private:
  // A queue that no longer belongs to the guard's zone is only compared, not followed, because it
  // may have gone with the old zone. Calling this twice is harmless, since the pointer ends up
  // null.
  void LeaveQueue()
  {
    if (m_Queue && m_Context.zone && m_Queue == m_Context.zone->requests.get())
      m_Queue->Remove(m_Request);
    m_Queue = nullptr;
  }

  Request m_Request;
  AIZoneRequestQueue* m_Queue = nullptr;  // the queue that holds m_Request; null for none
};

// Places to stand

class AIAction_RequestPosition : public AIAction_RequestBase<AINavMeshPositionRequest>
{
public:
  AIAction_RequestPosition(AIContext& context, std::vector<AINavMeshPositionEvaluatorType> evaluators,
                           bool binaryTestsOnly = false)
      : AIAction_RequestBase(context, std::move(evaluators), binaryTestsOnly)
  {}
};

class AIAction_RequestBetterCombatPosition : public AIAction_RequestPosition
{
public:
  AIAction_RequestBetterCombatPosition(AIContext& context, bool skipCovers, bool binaryTestsOnly)
      : AIAction_RequestPosition(context, ChooseEvaluators(skipCovers), binaryTestsOnly)
  {}

private:
  // Static, because it runs while the arguments for the base constructor are built, before this
  // object's own part exists. With skipCovers, eight of the nine evaluators remain, in the same
  // order.
  static std::vector<AINavMeshPositionEvaluatorType> ChooseEvaluators(bool skipCovers)
  {
    std::vector<AINavMeshPositionEvaluatorType> evaluators{kAINavMeshPositionEvaluatorType_CombatDistanceToThreat,
                                                           kAINavMeshPositionEvaluatorType_LineOfFireToThreat,
                                                           kAINavMeshPositionEvaluatorType_NoOneInMyLineOfFire,
                                                           kAINavMeshPositionEvaluatorType_MeNotInOthersLineOfFire,
                                                           kAINavMeshPositionEvaluatorType_SpaceNotOccupiedByOthers,
                                                           kAINavMeshPositionEvaluatorType_TravelDistance,
                                                           kAINavMeshPositionEvaluatorType_Cover,
                                                           kAINavMeshPositionEvaluatorType_ThreatWithinViewDistance,
                                                           kAINavMeshPositionEvaluatorType_OwnZone};
    if (skipCovers)
      std::erase(evaluators, kAINavMeshPositionEvaluatorType_Cover);
    return evaluators;
  }
};

// Asks for closeness instead of combat distance and leaves out the tests for lines of fire and
// cover, so the place found may be exposed.
class AIAction_RequestPositionCloseToThreat : public AIAction_RequestPosition
{
public:
  AIAction_RequestPositionCloseToThreat(AIContext& context, bool binaryTestsOnly)
      : AIAction_RequestPosition(
            context,
            {kAINavMeshPositionEvaluatorType_ClosenessToThreat,
             kAINavMeshPositionEvaluatorType_SpaceNotOccupiedByOthers, kAINavMeshPositionEvaluatorType_OwnZone},
            binaryTestsOnly)
  {}
};

// Has no parameter for binaryTestsOnly, so the base class's default of false applies.
class AIAction_RequestFleePosition : public AIAction_RequestPosition
{
public:
  explicit AIAction_RequestFleePosition(AIContext& context)
      : AIAction_RequestPosition(
            context, {kAINavMeshPositionEvaluatorType_MeNotInOthersLineOfFire,
                      kAINavMeshPositionEvaluatorType_SpaceNotOccupiedByOthers, kAINavMeshPositionEvaluatorType_OwnZone,
                      kAINavMeshPositionEvaluatorType_FleeFromThreat})
  {}
};

// Tries up to ten random places of the area and keeps the first that no one else occupies. A place
// can be drawn twice, so the action may fail although a free one exists: if one of four is free
// and the draws are even, all ten miss in about 6 of 100 cases.
class AIAction_RequestRandomPositionInLKPArea : public AIInstantAction
{
public:
  using AIInstantAction::AIInstantAction;

  bool doInstant() override
  {
    constexpr int kAttempts = 10;
    const auto& area = m_Context.zone->reportedThreat.lkpArea;
    // Must come before the loop, where the size of the area is a divisor.
    if (area.empty())
      return false;
    // Taken once, so that all attempts are judged against the same snapshot.
    const AIPositionSnapshot snapshot(m_Context);
    for (int i = 0; i < kAttempts; ++i)
    {
      const hkvVec3& position = area[static_cast<size_t>(EngineRand()) % area.size()];
      if (!snapshot.IsSpaceFreeOfOthers(position))
        continue;
      m_Context.knowledge->randomLKPAreaPosition = position;
      return true;
    }
    return false;
  }
};

// Other places and paths

class AIAction_RequestCamperSpot : public AIAction_RequestBase<AICamperSpotRequest>
{
public:
  using AIAction_RequestBase::AIAction_RequestBase;
};

class AIAction_RequestSearchWaypoint : public AIAction_RequestBase<AISearchWaypointRequest>
{
public:
  using AIAction_RequestBase::AIAction_RequestBase;
};

class AIAction_RequestPathToLKPArea : public AIAction_RequestBase<AIPathToLKPAreaRequest>
{
public:
  AIAction_RequestPathToLKPArea(AIContext& context, float areaRadius)
      : AIAction_RequestBase(context, areaRadius),
        m_AreaRadius(areaRadius)
  {}
  VString getDebugText() override { return FormatString("lkpAreaRadius = %f", m_AreaRadius); }

private:
  // Kept only for the debug text; the request has received its own copy.
  float m_AreaRadius;
};

class AIAction_RequestBullrushPath : public AIAction_RequestBase<AIBullrushPathRequest>
{
public:
  using AIAction_RequestBase::AIAction_RequestBase;
};

// The specs must keep the order of the constructor's parameters. Both are bools, so the compiler
// would not notice if they were swapped.
static const auto s_RequestBetterCombatPosition = RegisterAIAction<AIAction_RequestBetterCombatPosition>(
    "$requestBetterCombatPosition", AIBTBoolParamSpec("$skipCovers", false),
    AIBTBoolParamSpec("$binaryTestsOnly", false));
static const auto s_RequestPositionCloseToThreat = RegisterAIAction<AIAction_RequestPositionCloseToThreat>(
    "$requestPositionCloseToThreat", AIBTBoolParamSpec("$binaryTestsOnly", false));
static const auto s_RequestFleePosition = RegisterAIAction<AIAction_RequestFleePosition>("$requestFleePosition");
static const auto s_RequestRandomPositionInLKPArea =
    RegisterAIAction<AIAction_RequestRandomPositionInLKPArea>("$requestRandomPositionInLKPArea");
static const auto s_RequestCamperSpot = RegisterAIAction<AIAction_RequestCamperSpot>("$requestCamperSpot");
static const auto s_RequestSearchWaypoint = RegisterAIAction<AIAction_RequestSearchWaypoint>("$requestSearchWaypoint");
static const auto s_RequestPathToLKPArea =
    RegisterAIAction<AIAction_RequestPathToLKPArea>("$requestPathToLKPArea", AIBTFloatParamSpec("$lkpAreaRadius"));
// The target type is the only argument after the context, and the inherited constructor hands it
// on to the request.
static const auto s_RequestBullrushPath = RegisterAIAction<AIAction_RequestBullrushPath>(
    "$requestBullrushPath", AIBTEnumParamSpec<AIBullrushTargetType>{"$bullrushTarget", ParseAIBullrushTargetType});
