/*
 * Two behaviour-tree actions that walk a guard, one to a single destination taken from its
 * knowledge and one along its patrol path. Both give a request to the guard's steerer and then
 * poll moveState in the enemy data, which tells them whether the guard is moving, has arrived or
 * was stopped. They clear that state before each new request, since an old result would otherwise
 * be taken for the new one. The first also manages what surrounds the walk: leaving and entering
 * cover, the collision filter and the charge of a boss. The current goal is kept in the knowledge,
 * so other code can see where the guard is heading.
 */
#include "Engine/Base/Error.h"
#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/CharacterController.h"
#include "Engine/Physics/CollisionGroups.h"
#include "Game/AI/AIAction.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIDebug.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/AIUtil.h"
#include "Game/AI/Actions/Bullrush.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyAIData.h"
#include "Game/AI/World/AICampers.h"
#include "Game/AI/World/AITactics.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/Jobs/NavMeshPath.h"
#include "Game/AI/World/Search/AICovers.h"
#include "Game/AI/World/Search/AIWaypoints.h"
#include "Game/AI/World/WorldVariables.h"
#include "Game/Animations/Steering/VaelSteerer.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/TextHelpers.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Entities/VaelPath.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/Saves/SaveStream.h"

// Actions that walk a guard somewhere.

// A moving guard ignores these groups, so that the avatar can't block its way.
static constexpr uint32_t kAvatarCollisionGroups = 1u << kCollisionGroup_Avatar | 1u << kCollisionGroup_AvatarRagdoll;

static void StopSteering(AIContext& context)
{
  // The steerer can be missing. The enemy is told to stop in either case.
  if (VaelSteerer* steerer = context.steerer.Get())
    steerer->Stop(false);
  context.enemy->StopMoving();
}

// True when the steerer has dropped the guard's move without reporting it. That happens when a level script switches
// the steerer off and on, or hides and shows the guard.
static bool HasLostMove(const AIContext& context)
{
  const VaelSteerer* steerer = context.steerer.Get();
  // All conditions are needed: the enemy still counts as moving, but the steerer neither works on
  // a request nor has one waiting. A queued request is a move that is yet to begin, not a lost
  // one.
  return context.enemyData->moveState == kEnemyMoveState_Moving && steerer && !steerer->IsBusy() &&
         !steerer->HasQueuedRequests();
}

// A move that could not start counts as stopped, so that the behaviour tree chooses something else.
static void SetMoveState(AIContext& context, bool hasStarted)
{
  // A successful start writes nothing, so callers have to clear the old state before the request
  // and not after it.
  if (!hasStarted)
    context.enemyData->moveState = kEnemyMoveState_Stopped;
}

// A walk in the open goes from Moving straight to Finished. A walk from one cover to another
// passes through LeavingCover, Moving, EnteringCover and Finished.
AI_ENUM(MoveToPhase, kMyPhase_Invalid, kMyPhase_LeavingCover, kMyPhase_Moving, kMyPhase_EnteringCover,
        kMyPhase_Finished)

// Walks to one of the places in the guard's knowledge. The destination is chosen when the action starts.
class AIAction_MoveTo : public AIAction
{
public:
  // The random part is drawn once, so the guard keeps its pace for the whole walk. A speed of 1.0
  // with a maximum of 0.2 gives a factor between 1.0 and 1.2. The result is saved, so loading
  // doesn't change the pace.
  AIAction_MoveTo(AIContext& context, AIDestinationType type, float speed, float maxRandomSpeed, float slowdownDistance,
                  float slowdownSpeed)
      : AIAction(context),
        m_DestinationType(type),
        m_MoveSpeedModifier(speed + RandomBetween(0.0f, maxRandomSpeed)),
        m_SlowdownDistance(slowdownDistance),
        m_SlowdownSpeedModifier(slowdownSpeed)
  {}

  AIActionStatus doStartExecution() override
  {
    ChooseDestination();
    // Tested before the guard is told to leave its cover, so one that is already in place doesn't
    // step out for nothing.
    if (IsAtDestination())
    {
      // Arriving without a walk still replaces the guard's location, and FinishMovement() clears
      // the moving flag and restores the collision filter.
      Arrive();
      FinishMovement();
      return kAIActionStatus_Succeeded;
    }
    if (GetKnowledge().location.coverSpot)
    {
      // Leaving cover takes time. The walk is started by doExecute() once the guard is out, so no
      // steering request is made until then.
      m_Context.enemy->LeaveCover(false);
      m_Phase = kMyPhase_LeavingCover;
    }
    else
      StartMoving();
    return kAIActionStatus_Running;
  }

  // The phases are tested one after another and not as alternatives, so a single call can pass
  // through several of them. A guard that arrives at a cover spot already checks for the lean-in
  // in the same call.
  AIActionStatus doExecute() override
  {
    // Showing or activating the guard during the load has reset its collision settings.
    if (std::exchange(m_IsLoaded, false) && m_Phase == kMyPhase_Moving)
      LetPassOthers();
    if (m_Phase == kMyPhase_LeavingCover)
    {
      if (m_Context.enemy->IsInEnemyCover())
        return kAIActionStatus_Running;
      StartMoving();
    }
    // CheckMovement() also moves the phase on: through Arrive() it becomes EnteringCover or
    // Finished, which the tests below then see.
    if (m_Phase == kMyPhase_Moving && !CheckMovement())
      return kAIActionStatus_Failed;
    if (m_Phase == kMyPhase_EnteringCover)
    {
      const bool isThere = m_Context.enemy->IsCoverLeanInActive();
      // Set while the guard is on its way into the lean, and cleared in the call that finds it
      // there.
      GetKnowledge().location.transitioningToLeanedIn = !isThere;
      if (isThere)
        m_Phase = kMyPhase_Finished;
    }
    return m_Phase == kMyPhase_Finished ? kAIActionStatus_Succeeded : kAIActionStatus_Running;
  }

  void doAbort() override
  {
    // A walk that is given up must not leave the avatar filtered out or the body of a charge in
    // place, so the clean-up is the same as after an arrival.
    StopSteering(m_Context);
    FinishMovement();
  }

  // The destination type and the slowdown values aren't saved, because they are parameters of the
  // constructor. The same calls read and write, so their order is the format of the save.
  void serialize(bool writing) override
  {
    m_IsLoaded = !writing;
    SaveGameExchangeFloat(m_MoveSpeedModifier);
    AISerializePath(m_path);
    SaveGameExchangeFloat(m_ArrivalRadius);
    AISerializeLocation(m_Context, m_newLocationInfo);
    SaveGameExchangeEnum(m_Phase);
    m_Bullrush.Serialize();
  }

  VString getDebugText() override
  {
    return FormatString("destinationType=%s phase=%s moveSpeedModifier=%f slowdownDistance=%f slowdownSpeedModifier=%f",
                        GetAIName(m_DestinationType), GetAIName(m_Phase), m_MoveSpeedModifier, m_SlowdownDistance,
                        m_SlowdownSpeedModifier);
  }

private:
  AIKnowledge& GetKnowledge() const { return *m_Context.knowledge; }
  bool IsBullrush() const { return m_DestinationType == kAIDestinationType_ThreatBullrush; }

  void Warn(const char* reason) const
  {
    VisError_cl::Warning("[AI #%i] AIAction_MoveTo::AIAction_MoveTo: %s: %s", m_Context.number,
                         GetAIName(m_DestinationType), reason);
  }

  // Sets the guard's destination. When the requested one is missing, the previous destination stays.
  void ChooseDestination()
  {
    AIKnowledge& knowledge = GetKnowledge();
    // Most destinations are plain positions and share this. It clears movingToFiringPosition, so a
    // case that wants the flag set has to do so after the call.
    const auto go = [&](const hkvVec3& position, float arrivalRadius = 0.0f) {
      knowledge.moveDestination = position;
      knowledge.movingToFiringPosition = false;
      m_ArrivalRadius = arrivalRadius;
    };
    switch (m_DestinationType)
    {
      case kAIDestinationType_GuardPos:
        return go(m_Context.enemyData->guardPosition);
      case kAIDestinationType_Threat:
        // Stops up to 100 units short, since the guard needn't stand exactly where it believes the
        // threat to be.
        return go(knowledge.believedThreat.position, 100.0f);
      case kAIDestinationType_ThreatBullrush:
        return ChooseBullrushPath();
      case kAIDestinationType_RandomLKPAreaPosition:
        return go(knowledge.randomLKPAreaPosition, 100.0f);
      case kAIDestinationType_QueriedNavMeshPosition:
        if (!knowledge.navMeshPositionQueryResult.found)
          return Warn("no better combat position selected in the BT");
        // go() has to come first, because it resets the flag that the next line takes from the
        // query.
        go(knowledge.navMeshPositionQueryResult.position);
        knowledge.movingToFiringPosition = knowledge.navMeshPositionQueryResult.hasLineOfFire;
        // Only noted for now. The guard doesn't occupy the spot until Arrive() copies
        // m_newLocationInfo into its knowledge.
        m_newLocationInfo.coverSpot = knowledge.navMeshPositionQueryResult.coverSpot.Get();
        return;
      case kAIDestinationType_SniperPoint:
        if (knowledge.sniperPoints.empty() || !knowledge.sniperPoint)
          return Warn("the list of sniper-points is empty or a sniper-point has not yet been selected in the BT");
        return go(knowledge.sniperPoint->GetPosition());
      case kAIDestinationType_SuspiciousNoise:
        return go(knowledge.stimuli.suspiciousNoise.pos, 100.0f);
      case kAIDestinationType_CamperSpot:
      {
        AICamperSpot* spot = knowledge.camperSpotRequestResult.foundCamperSpot.Get();
        if (!spot)
          return Warn("no camper-spot selected by the BT");
        m_newLocationInfo.camperSpot = spot;
        return go(spot->GetPosition());
      }
      case kAIDestinationType_SearchWaypoint:
      {
        AIWaypoint* waypoint = knowledge.searchWaypointRequestResult.foundWaypoint.Get();
        if (!waypoint)
          return Warn("no search wayopint selected by the BT");
        m_newLocationInfo.searchWaypoint = waypoint;
        return go(waypoint->GetPosition());
      }
      case kAIDestinationType_MorvikPillarClimbSpot:
        return ChoosePillarClimbSpot();
      case kAIDestinationType_PathToLKPArea:
        knowledge.movingToFiringPosition = false;
        // With a path set, SteerToDestination() follows its nodes and ignores the arrival radius.
        // It also fills in moveDestination, which isn't touched here.
        m_path = knowledge.pathToLKPAreaRequestResult.path;
        return m_path ? void() : Warn("no path to the LKP area selected by the BT");
      case kAIDestinationType_Lure:
        // The random radius lets guards that go to the same lure stop at different distances from
        // it, between 100 and 300 units.
        return go(knowledge.stimuli.lure.pos, RandomBetween(100.0f, 300.0f));
      case kAIDestinationType_Corpse:
        return go(knowledge.stimuli.corpse.pos, 200.0f);
      case kAIDestinationType_Invalid:
        return;
    }
  }

  void ChooseBullrushPath()
  {
    GetKnowledge().movingToFiringPosition = false;
    if (GetKnowledge().bullrushPath.empty())
      return Warn(
          "the bull-rush path is empty (AIAction_RequestBullrushPath should have been called prior through the "
          "BT)");
    // Turns the stored points into a path object, so that a charge is steered along fixed nodes
    // like the path to the LKP area and isn't searched on the navigation mesh.
    m_path = CreateVisPath(GetKnowledge().bullrushPath);
  }

  void ChoosePillarClimbSpot()
  {
    const auto& pillars = m_Context.zone->pillarArena.pillars;
    const auto distance = [&](const AIPillarInfo& pillar) {
      // Squared lengths are enough to find the nearest one and save the square root.
      return (pillar.landingPoint - m_Context.enemy->GetPosition()).GetLengthSquared();
    };
    const auto nearest = std::ranges::min_element(pillars, {}, distance);
    // min_element returns end() for an arena without pillars. On top of a pillar nothing is
    // chosen, and IsAtDestination() then ends the action at once as arrived.
    if (nearest == pillars.end() || IsOnPillar())
      return;
    // The iterator is turned into an index into the pillars, which goes into the location on
    // arrival.
    m_newLocationInfo.pillarClimbSpot = static_cast<int>(nearest - pillars.begin());
    GetKnowledge().moveDestination = nearest->landingPoint;
    GetKnowledge().movingToFiringPosition = false;
  }

  // The boss may have been stopped up there, from where no way leads down to a climb spot.
  bool IsOnPillar() const
  {
    constexpr float kReach = 120.0f;
    const hkvVec3& position = m_Context.enemy->GetPosition();
    const VisPathNode_cl* top = FindNearestPathNode(position, m_Context.zone->pillarArena.path);
    // Compares with the nearest node of the arena's path. Without such a node the boss counts as
    // standing on the ground.
    return top && top->GetPosition().GetDistanceTo(position) < kReach;
  }

  // True if the guard needn't walk at all.
  bool IsAtDestination() const
  {
    // A guard within 50 units of its post stays where it is, which spares it tiny corrections.
    // Only this destination and the pillar spot are tested; for all others the steerer is asked.
    if (m_DestinationType == kAIDestinationType_GuardPos)
      return m_Context.enemy->GetPosition().GetDistanceTo(m_Context.enemyData->guardPosition) < 50.0f;
    return m_DestinationType == kAIDestinationType_MorvikPillarClimbSpot && IsOnPillar();
  }

  void StartMoving()
  {
    Enemy& enemy = *m_Context.enemy;
    AIKnowledge& knowledge = GetKnowledge();
    m_Phase = kMyPhase_Moving;
    enemy.SetMoveType(MOVE_NORMAL);
    knowledge.moving = true;
    knowledge.hasRequestDestination = false;
    // The guard gives up its cover spot, waypoint and other places as soon as it walks. Arrive()
    // fills in the new ones.
    knowledge.location = {};
    // Must come before the steering request, which sets kEnemyMoveState_Stopped if it can't start.
    // Clearing the state later would hide that failure.
    m_Context.enemyData->moveState = kEnemyMoveState_None;  // clears the result of the previous move
    if (VaelSteerer* steerer = m_Context.steerer.Get())
      SteerToDestination(*steerer);
    LetPassOthers();
    m_Bullrush.Start();
  }

  void LetPassOthers() const
  {
    // Takes the two avatar bits out of the full mask and not out of the current one, so repeated
    // calls give the same result. A collision switched off by AIAction_DisableControllerCollision
    // is left as it is.
    if (!GetKnowledge().isControllerCollisionDisabled)
      SetCollisionMask(m_Context.enemy->GetControllerCollisionMask() & ~kAvatarCollisionGroups);
    if (IsBullrush())
      m_Bullrush.ChangeBody(true);
  }

  void SteerToDestination(VaelSteerer& steerer)
  {
    AIKnowledge& knowledge = GetKnowledge();
    if (m_path)
    {
      VisPathNode_cl* end = m_path->GetPathNode(m_path->GetPathNodeCount() - 1);
      // A charging boss is too fast to stop exactly at the point.
      constexpr float kArrivalRadius = 10.0f, kArrivalRadiusOfCharge = 30.0f;
      // Runs from the first node to the last in the order of the nodes. The tolerance at the end
      // is 30 units for a charge and 10 for other paths.
      SetMoveState(m_Context,
                   steerer.RequestMoveTo(m_path->GetPathNode(0), end, SteerDirection::ByNodeOrder, m_MoveSpeedModifier,
                                         IsBullrush() ? kArrivalRadiusOfCharge : kArrivalRadius, false));
      // The path decides where the walk ends, so the knowledge is brought in line with it.
      if (end)
        knowledge.moveDestination = end->GetPosition();
      return;
    }
    std::unique_ptr<SearchConfig> config;
    // Both of these searches avoid the believed position of the threat. They differ in the radius:
    // a world variable when going for the threat itself, and the zone's LKP area when going for a
    // random place in that area.
    if (m_DestinationType == kAIDestinationType_Threat)
      config = std::make_unique<ThreatAvoidanceSearchConfig>(knowledge.believedThreat.position,
                                                             ai_threatAvoidanceRadiusForPathFinding);
    else if (m_DestinationType == kAIDestinationType_RandomLKPAreaPosition)
      config = std::make_unique<ThreatAvoidanceSearchConfig>(knowledge.believedThreat.position,
                                                             m_Context.zone->reportedThreat.lkpAreaRadius);
    else
      config = std::make_unique<SearchConfig>();
    // The steerer takes ownership of the search configuration. The last argument is true for exact
    // destinations, such as the guard position with its radius of 0, and false for loose ones with
    // 100 or more.
    steerer.MoveToWithConfig(knowledge.moveDestination, std::move(config), m_MoveSpeedModifier, hkvVec3::Unset(),
                             m_ArrivalRadius, m_ArrivalRadius <= 10.0f);
  }

  // Returns false once the move has failed.
  bool CheckMovement()
  {
    const EnemyAIData& enemyData = *m_Context.enemyData;
    // Asks again for the same destination. Since enemyData is a reference, the switch below
    // already sees whether the new request was refused.
    if (HasLostMove(m_Context))
      SteerToDestination(*m_Context.steerer.Get());
    switch (enemyData.moveState)
    {
      case kEnemyMoveState_Moving:
        // With a slowdown distance of 200, a guard with 150 units left gets the slower factor. The
        // default distance of 0 isn't greater than any remaining length, so it leaves the speed
        // alone.
        if (m_SlowdownDistance > enemyData.remainingPathLength)
          m_Context.steerer->SetSpeedFactor(m_SlowdownSpeedModifier);
        // Only a charge is updated here. When its update returns false the charge is over,
        // although the steerer may still have way left, and the guard has to be stopped by hand.
        if (!IsBullrush() || m_Bullrush.Update())
          return true;
        StopSteering(m_Context);
        FinishMovement();
        // Comes last, after the steerer has stopped and the body and filter of the charge are
        // reset, so that the reaction to the wall starts from a guard at rest. The action then
        // fails, as it didn't reach its destination.
        m_Bullrush.HitWall();
        return false;
      case kEnemyMoveState_Arrived:
        // Arrive() replaces the whole location, so FinishMovement() has to follow it to clear the
        // lean-in flag in the new one.
        Arrive();
        FinishMovement();
        return true;
      case kEnemyMoveState_Stopped:
        FinishMovement();
        return false;
      // The request was made but the guard hasn't set off yet, so the action keeps waiting.
      default:
        return true;
    }
  }

  void Arrive()
  {
    AILocationInfo& location = GetKnowledge().location;
    // The complete structure is replaced, so places that this walk didn't aim for end up empty.
    location = m_newLocationInfo;
    m_Phase = kMyPhase_Finished;
    if (const AICoverSpot* spot = location.coverSpot.Get())
    {
      m_Context.enemy->EnterCover(spot->floor, spot->direction, {spot->stepOut.x, spot->stepOut.y},
                                  spot->IsLow() ? CoverSize::Small : CoverSize::Big);
      // Overrides the Finished set above: the action goes on until the guard leans in at the spot.
      m_Phase = kMyPhase_EnteringCover;
    }
    // Done on arrival only, so a walk to a waypoint that fails or is aborted leaves the
    // probabilities alone.
    if (const AIWaypoint* waypoint = location.searchWaypoint.Get())
      m_Context.zone->waypoints->DistributeProbability(*waypoint);
  }

  // Undoes what StartMoving() has set up. It runs on arrival, on a stop, on abort and at the end
  // of a charge, and also when no walk was started, so each step must be harmless if there is
  // nothing to undo.
  void FinishMovement()
  {
    AIKnowledge& knowledge = GetKnowledge();
    knowledge.location.transitioningToLeanedIn = false;
    knowledge.moving = false;
    // Same test as in LetPassOthers(), so a filter that wasn't changed at the start isn't
    // overwritten at the end.
    if (!knowledge.isControllerCollisionDisabled)
      SetCollisionMask(m_Context.enemy->GetControllerCollisionMask());
    if (IsBullrush())
      m_Bullrush.ChangeBody(false);
  }

  void SetCollisionMask(uint32_t mask) const
  {
    // A guard without a controller has no filter to set, and the walk goes on without it.
    if (vPhysXCharacterController* controller = m_Context.enemy->GetController())
      controller->SetFilterMask(mask);
  }

  AIDestinationType m_DestinationType;
  float m_MoveSpeedModifier;  // factor on the walk speed
  float m_SlowdownDistance;   // the guard slows down when its remaining way is shorter
  float m_SlowdownSpeedModifier;
  VSmartPtr<VisPath_cl> m_path;  // null to search a path on the navigation mesh
  // How far from moveDestination the walk may end, in world units. 0 asks for the exact point, and
  // a walk along m_path doesn't use it.
  float m_ArrivalRadius = 0.0f;
  AILocationInfo m_newLocationInfo;  // the places that the guard occupies on arrival
  Bullrush m_Bullrush{m_Context};    // only used if the destination is a charge
  MoveToPhase m_Phase = kMyPhase_Invalid;
  bool m_IsLoaded = false;  // the action was loaded and has not been executed since
};

// Each round goes from walking to a stop at the node, which is a cutscene, a wait or neither, and
// back to walking. GoOn() is the way back in all three cases.
AI_ENUM(PatrolState, stateMoveToPathNode, stateWait, stateCutscene)

// Walks along the guard's patrol path: round and round on a closed path, back and forth on an open one.
class AIAction_Patrol : public AIAction
{
public:
  using AIAction::AIAction;

  AIActionStatus doStartExecution() override
  {
    // Two nodes are the least that ChooseNextNode() can work with: turning round on an open path
    // picks count - 2, which would be -1 for a single node.
    if (GetUsableNodeCount() < 2)
      return kAIActionStatus_Failed;
    GetKnowledge().patrolNode = 0;
    GetKnowledge().isPatrollingBackwards = false;
    MoveToNode();
    return kAIActionStatus_Running;
  }

  AIActionStatus doExecute() override
  {
    // Tested again in each call, because a script can replace or shorten the path during the
    // patrol.
    if (GetUsableNodeCount() < 2)
      return kAIActionStatus_Failed;
    if (g_AIDebug.ai_debugPatrolState)
      DebugPrintFrame("AIAction_Patrol::doExecute: AI #%i is currently in %s\n", m_Context.number, GetAIName(m_State));
    switch (m_State)
    {
      case stateWait:
        m_WaitLeft -= Vision::GetTimer()->GetTimeDifference();
        if (m_WaitLeft <= 0.0f)
          GoOn();
        return kAIActionStatus_Running;
      case stateCutscene:
        // A cutscene that is gone counts like one that has ended, so the guard doesn't wait for it
        // forever.
        if (!m_Cutscene || !m_Cutscene->IsRunning())
          GoOn();
        return kAIActionStatus_Running;
      default:
        return CheckMovement() ? kAIActionStatus_Running : kAIActionStatus_Failed;
    }
  }

  void doAbort() override
  {
    // The cutscene has captured the guard, so it is cancelled before the steering is stopped and
    // the action lets go of it.
    if (m_Cutscene)
      m_Cutscene->Cancel();
    m_Cutscene = nullptr;
    StopSteering(m_Context);
  }

  // The node that the guard is heading for and its direction aren't saved here, because they
  // belong to the knowledge.
  void serialize(bool /*writing*/) override
  {
    SaveGameExchangeInt(m_ReachedNode);
    SaveGameExchangeEnum(m_State);
    SaveGameExchangeFloat(m_WaitLeft);
    AISerializeCutsceneRef(m_Cutscene);
  }

private:
  AIKnowledge& GetKnowledge() const { return *m_Context.knowledge; }
  VisPath_cl* GetPath() const { return m_Context.enemyData->patrolPath; }
  int GetUsableNodeCount() const
  {
    const VisPath_cl* path = GetPath();
    // The last node of a closed path isn't a stop of its own. With 5 nodes a closed path uses 0 to
    // 3, an open one 0 to 4. Without a path the count is 0, which makes the action fail.
    return path ? path->GetPathNodeCount() - (path->IsClosed() ? 1 : 0) : 0;
  }

  void MoveToNode()
  {
    m_State = stateMoveToPathNode;
    VisPath_cl& path = *GetPath();
    const bool isBackwards = GetKnowledge().isPatrollingBackwards;
    if (g_AIDebug.ai_debugPatrolPath)
      DebugPrint("AI #%i is moving to patrol node #%i now\n", m_Context.number, GetKnowledge().patrolNode);
    // Clears the arrival at the previous node; otherwise CheckMovement() would take it for an
    // arrival at the next one and skip ahead.
    m_Context.enemyData->moveState = kEnemyMoveState_None;
    if (VaelSteerer* steerer = m_Context.steerer.Get())
      SetMoveState(m_Context,
                   steerer->RequestMoveTo(path.GetPathNode(m_ReachedNode), path.GetPathNode(GetKnowledge().patrolNode),
                                          isBackwards ? SteerDirection::Backwards : SteerDirection::Forwards, 1.0f,
                                          10.0f, false));
  }

  // Returns false once the move has failed.
  bool CheckMovement()
  {
    if (HasLostMove(m_Context))
      MoveToNode();
    // Read after a lost move was requested again, so a request that was refused is noticed in this
    // same call.
    const EnemyMoveState moveState = m_Context.enemyData->moveState;
    // Anything but an arrival or a stop counts as still being on the way.
    if (moveState != kEnemyMoveState_Arrived)
      return moveState != kEnemyMoveState_Stopped;
    if (g_AIDebug.ai_debugPatrolPath)
      DebugPrint("AI #%i has reached patrol node #%i\n", m_Context.number, GetKnowledge().patrolNode);
    m_ReachedNode = GetKnowledge().patrolNode;
    const VisPathNode_cl* node = GetPath()->GetPathNode(m_ReachedNode);  // null if a script has set a shorter path
    const VaelPathNodeData* data = node ? VaelPath::GetNodeData(*node) : nullptr;
    // A cutscene takes precedence over a waiting time. The time is used only if no cutscene could
    // be started, and without either the guard walks on in the same call.
    if (data && StartNodeCutscene(*data))
      m_State = stateCutscene;
    else if (data && data->m_WaitTime > 0.0f)
    {
      m_WaitLeft = data->m_WaitTime;
      m_Context.enemy->LeaveSpecialMoveState();
      m_State = stateWait;
    }
    else
      GoOn();
    return true;
  }

  bool StartNodeCutscene(const VaelPathNodeData& data)
  {
    Cutscene* cutscene = VCast<Cutscene>(ResolveObjectReference(data.m_Cutscene.AsChar()));
    // A node without a valid reference to a cutscene isn't an error; the caller then looks at the
    // waiting time.
    if (!cutscene)
      return false;
    CutsceneParameterMap parameters = data.BuildCutsceneParameters();
    // Set after the node's own parameters, so the guard's ID replaces a Param1 that the node may
    // bring along.
    parameters["Param1"] = UniqueIDToString(m_Context.enemy);
    m_Cutscene = cutscene->SpawnWithParams(parameters, m_Context.enemy);
    if (m_Cutscene)
      m_Cutscene->GetActors().AttachEnemy(m_Context.enemy);  // captures the guard at once, because he is idle already
    return m_Cutscene != nullptr;
  }

  void GoOn()
  {
    m_Cutscene = nullptr;
    // The node must be chosen first, because MoveToNode() reads the number and the direction from
    // the knowledge.
    ChooseNextNode();
    MoveToNode();
  }

  void ChooseNextNode()
  {
    int& node = GetKnowledge().patrolNode;
    bool& isBackwards = GetKnowledge().isPatrollingBackwards;
    const int count = GetUsableNodeCount();
    // With 4 usable nodes, an open path gives 0 1 2 3 2 1 0 1 and a closed one 0 1 2 3 0 1.
    node += isBackwards ? -1 : 1;
    if (node >= count)
    {
      // Stepping past the end turns an open path round. The guard stands on the last node, so the
      // next one is count - 2: after node 3 of 4 comes node 2. A closed path starts again at 0.
      isBackwards = !GetPath()->IsClosed();
      node = isBackwards ? count - 2 : 0;
    }
    else if (node < 0)
    {
      // Back at the start of an open path. The guard already stands on node 0, so it goes on to
      // node 1.
      isBackwards = false;
      node = 1;
    }
    if (g_AIDebug.ai_debugPatrolPath)
      DebugPrint("AI #%i has picked patrol node #%i as new destination\n", m_Context.number, node);
  }

  // The node where the current stretch begins, which is not the one in the knowledge that the
  // guard is heading for. It is -1 until a first node has been reached.
  int32_t m_ReachedNode = -1;
  PatrolState m_State = stateMoveToPathNode;
  float m_WaitLeft = 0.0f;  // seconds
  // Set only while the guard takes part in a node's cutscene; GoOn() and doAbort() release it.
  VSmartPtr<Cutscene> m_Cutscene;
};

// The parameters follow the order of the constructor. By default the guard walks at normal speed,
// without a random part and without slowing down.
static const auto s_MoveTo = RegisterAIAction<AIAction_MoveTo>(
    "$moveTo", AIBTEnumParamSpec<AIDestinationType>{"$destinationType", ParseAIDestinationType},
    AIBTFloatParamSpec("$moveSpeedModifier", 1.0f), AIBTFloatParamSpec("$additionalMaxRandomMoveSpeedModifier", 0.0f),
    AIBTFloatParamSpec("$slowdownDistance", 0.0f), AIBTFloatParamSpec("$slowdownSpeedModifier", 0.0f));
static const auto s_Patrol = RegisterAIAction<AIAction_Patrol>("$patrol");
