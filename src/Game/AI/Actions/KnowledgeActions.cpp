/*
 * Behaviour-tree actions that write to the guard's knowledge, to its zone or to the scene, mostly
 * in a single call. Two of them repeat their effect in each frame once a countdown has run out,
 * and one waits for a job on a worker thread before it stores the result. Simple effects are plain
 * functions that take the context and are wrapped into action classes by a template. The
 * registrations at the end bind each class to its name and parameters in the tree.
 */
#include "Engine/Base/Error.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Game/AI/AIAction.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/AIUtil.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Senses/AISensor.h"
#include "Game/AI/Senses/AIStimulus.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/KnownCorpses.h"
#include "Game/AI/World/Queries/AIAsyncJobs.h"
#include "Game/AI/World/Search/AICovers.h"
#include "Game/AI/World/WorldVariables.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/World/ConditionManager.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

#include <utility>

// Actions that change what the guard or its zone knows. The rest of the guard's tree and the other guards act upon it.

// Base of actions that repeat their effect in every frame, after a delay that depends on the difficulty.
class AIAction_DelayedForever : public AIAction
{
public:
  AIAction_DelayedForever(AIContext& context, float delay) : AIAction(context), m_Countdown(delay) {}

  AIActionStatus doStartExecution() override
  {
    // The boost is a percentage that lengthens the delay once, at the start: a delay of 2 s with a
    // boost of 50 becomes 2 * (1 + 50 * 0.01) = 3 s. Without an avatar the delay stays as
    // configured.
    if (Avatar* avatar = VaelGame::Get()->m_Avatar)
      m_Countdown *= 1.0f + avatar->GetSkillManager().GetValue("difficulty_threat_propagation_boost", 0.0f) * 0.01f;
    return kAIActionStatus_Running;
  }
  AIActionStatus doExecute() override
  {
    // Stops counting once the countdown is at or below zero, where it then stays, so apply() runs
    // in each later call as well.
    if (m_Countdown > 0.0f)
      m_Countdown -= Vision::GetTimer()->GetTimeDifference();
    // Tested after the subtraction, so the effect begins in the same frame in which the time runs
    // out. A delay of 0 applies it in the first call.
    if (m_Countdown <= 0.0f)
      apply();
    // The action doesn't finish by itself; the effect lasts until the tree stops executing it.
    return kAIActionStatus_Running;
  }
  // This is the time that is left, with the difficulty boost already included.
  void serialize(bool /*writing*/) override { SaveGameExchangeFloat(m_Countdown); }

protected:
  // Called once per frame after the delay, so an implementation has to bear being repeated.
  virtual void apply() = 0;

  float m_Countdown;  // seconds
};

class AIAction_PropagateThreatForever : public AIAction_DelayedForever
{
public:
  using AIAction_DelayedForever::AIAction_DelayedForever;
  VString getDebugText() override { return FormatString("countdown = %f", m_Countdown); }

protected:
  // Hands over this guard's whole context, so the zone takes whatever the guard believes in the
  // current frame, not what it believed when the delay began.
  void apply() override { m_Context.zone->zone.TakeThreatFromAI(m_Context); }
};

class AIAction_SetStateForever : public AIAction_DelayedForever
{
public:
  AIAction_SetStateForever(AIContext& context, AIStateType type, float delay)
      : AIAction_DelayedForever(context, delay),
        m_StateType(type)
  {}
  VString getDebugText() override
  {
    return FormatString("state = %s, countdown = %f", GetAIName(m_StateType), m_Countdown);
  }

protected:
  void apply() override
  {
    auto& state = m_Context.knowledge->state;
    // The special value kAIStateType_PreservePreviousState isn't stored itself; it is replaced by
    // the state that the knowledge holds as the previous one.
    state.actionType = m_StateType == kAIStateType_PreservePreviousState ? state.previousType : m_StateType;
    // The action can raise the state but not lower it, which relies on the enum values being in
    // ascending order. If state.type is already higher than actionType, it stays.
    state.type = std::max(state.type, state.actionType);
  }

private:
  AIStateType m_StateType;
};

// An action that only calls a function.
template <auto kCall>
class AIAction_Call : public AIInstantAction
{
public:
  using AIInstantAction::AIInstantAction;
  bool doInstant() override
  {
    // The function is a template argument, so each wrapped function gives a distinct action class
    // that needs no members. The result is success whatever the function did.
    kCall(m_Context);
    return true;
  }
};

// The zone's last known position of the threat

static void SetZoneThreatPosition(AIZoneContext& zone, const hkvVec3& position, AILKPSourceType type)
{
  // The report is filled in before SetLKP is called, so that zone code which reads it there finds
  // the new position and time.
  zone.reportedThreat.threatTime = zone.clock;
  zone.reportedThreat.valid = false;
  zone.reportedThreat.threatPosition = position;
  zone.zone.SetLKP(type);
}

class AIAction_SetZoneLKP : public AIInstantAction
{
public:
  // The position is looked up on construction, not in doInstant(). What gets reported is therefore
  // the place known when the action was created, even if the knowledge changes in between.
  AIAction_SetZoneLKP(AIContext& context, AILKPSourceType type)
      : AIInstantAction(context),
        m_LkpType(type),
        m_LkpPosition(FindPosition())
  {}

  bool doInstant() override
  {
    SetZoneThreatPosition(*m_Context.zone, m_LkpPosition, m_LkpType);
    return true;
  }
  VString getDebugText() override { return FormatString("lkpType = %s", GetAIName(m_LkpType)); }

private:
  hkvVec3 FindPosition() const
  {
    const AIKnowledge& knowledge = *m_Context.knowledge;
    switch (m_LkpType)
    {
      case kAILKPSourceType_Avatar:
        return knowledge.believedThreat.position;
      case kAILKPSourceType_Corpse:
        return knowledge.stimuli.corpse.pos;
      case kAILKPSourceType_DeadlyNoise:
        return knowledge.stimuli.deadlyNoise.pos;
      default:
        VisError_cl::Warning("[AI #%i] AIAction_SetZoneLKP::AIAction_SetZoneLKP: AILKPSourceType %s", m_Context.number,
                             GetAIName(m_LkpType));
        return hkvVec3();
    }
  }

  // Must stay declared before m_LkpPosition: members are initialised in order of declaration, and
  // FindPosition() reads the type.
  AILKPSourceType m_LkpType;
  hkvVec3 m_LkpPosition;
};

static void SetZoneLKPBehindSelf(AIContext& context)
{
  const Enemy& enemy = *context.enemy;
  // A point 150 units behind the guard and 120 above its position. A guard at the origin that
  // looks along +x reports (-150, 0, 120).
  const hkvVec3 position = enemy.GetPosition() - enemy.GetDirection() * 150.0f + hkvVec3(0, 0, 120);
  // Reported with the avatar as its source, although the place is derived from the guard and not
  // from believedThreat.
  SetZoneThreatPosition(*context.zone, position, kAILKPSourceType_Avatar);
}

static void SnapshootThreatPos(AIContext& context)
{
  // Keeps a copy that later updates of the believed position don't touch, until the next snapshot
  // overwrites it.
  context.knowledge->believedThreat.rememberedPosition = context.knowledge->believedThreat.position;
}

// Timers of the zone

static void RestartHostileCountdownInZone(AIContext& context)
{
  // The duration is a world variable shared by all zones, unlike the search countdown, whose
  // length comes from the tree.
  context.zone->zone.SetHostileTimer(ai_zoneHostileTimerDuration);
}

static void ExpireZoneSearchCountdown(AIContext& context)
{
  context.zone->zone.ExpireSearchCountdown();
}

class AIAction_StartZoneSearchCountdown : public AIInstantAction
{
public:
  AIAction_StartZoneSearchCountdown(AIContext& context, float seconds) : AIInstantAction(context), m_Duration(seconds)
  {}
  bool doInstant() override
  {
    // Shares the zone's search countdown with ExpireZoneSearchCountdown(), which ends it early. It
    // belongs to the zone, so it goes on after this action has finished.
    m_Context.zone->zone.StartSearchCountdown(m_Duration);
    return true;
  }

private:
  float m_Duration;
};

// The guard itself

class AIAction_SetSelfPreservationRadius : public AIInstantAction
{
public:
  AIAction_SetSelfPreservationRadius(AIContext& context, float radius) : AIInstantAction(context), m_Radius(radius) {}
  bool doInstant() override
  {
    // The radius stays in the knowledge after the action has ended. A tree that wants it for one
    // phase only has to set it again afterwards.
    m_Context.knowledge->selfPreservationRadius = m_Radius;
    return true;
  }

private:
  float m_Radius;
};

static void UpdateCoverUsageFlags(AIContext& context)
{
  const auto& threat = context.knowledge->believedThreat;
  AILocationInfo& location = context.knowledge->location;
  // The flags describe the current spot against the believed position and height of the threat, so
  // they grow stale when either moves. Without a cover spot the old flags stay.
  if (const AICoverSpot* spot = location.coverSpot.Get())
    location.coverUsageFlags = AITraceToTargetBody(*spot, threat.position, threat.height);
}

static void EventConfuseFinishedAfterAbortedDrain(AIContext& context)
{
  // Only raises the event. After a drain that wasn't aborted, the entry keeps the value it had.
  if (context.enemy->WasDrainAborted())
    context.knowledge->events[kAIEventType_ConfuseFinishedAfterAbortedDrain] = true;
}

static void DisableControllerCollision(AIContext& context)
{
  context.enemy->SetRigidBodyCollision(false);
  // AIAction_MoveTo checks this flag and then leaves the controller's filter mask alone, both when
  // it starts and when it finishes. The two lines belong together: without the flag, the next move
  // would set a mask again.
  context.knowledge->isControllerCollisionDisabled = true;
}

static void DecreaseHitPoints(AIContext& context)
{
  --context.enemy->m_HitPoints;
}

// The world

static void AcknowledgeCorpsesToZone(AIContext& context)
{
  // Hands over the complete list on each run, including corpses that were passed on before. The
  // guard's own list isn't changed.
  for (const VWeakPtr<VisBaseEntity_cl>& corpse : context.knownCorpses->GetCorpses())
    context.zone->zone.AddKnownCorpse(corpse.Get());
}

class AIAction_ClearConditionManagerFlagInScene : public AIInstantAction
{
public:
  AIAction_ClearConditionManagerFlagInScene(AIContext& context, const AIString& flag)
      : AIInstantAction(context),
        m_Flag(flag)
  {}
  bool doInstant() override
  {
    // The flag is cleared in the manager of the scene, so the effect reaches beyond this guard and
    // its zone.
    ConditionManager::GetSceneConditionManager()->ClearFlag(m_Flag);
    return true;
  }
  VString getDebugText() override { return m_Flag.c_str(); }

private:
  AIString m_Flag;
};

class AIAction_OneTimeStimulus : public AIInstantAction
{
public:
  AIAction_OneTimeStimulus(AIContext& context, AIStimulusType type) : AIInstantAction(context), m_StimType(type) {}
  bool doInstant() override
  {
    // The guard itself is the source, and the stimulus starts at its position at this moment with
    // a scale of 1.
    EmitAIStimulusScaled(m_StimType, m_Context.enemy, m_Context.enemy->GetPosition(), 1.0f);
    return true;
  }
  VString getDebugText() override { return GetAIName(m_StimType); }

private:
  AIStimulusType m_StimType;
};

// Calculates on a worker thread where the threat will come into view.
class AIAction_AnticipateThreatAppearancePos : public AIAction
{
public:
  AIAction_AnticipateThreatAppearancePos(AIContext& context, bool fromRandomSearchWaypoint)
      : AIAction(context),
        m_FromRandomSearchWaypoint(fromRandomSearchWaypoint)
  {}

  AIActionStatus doStartExecution() override
  {
    // The same function also restarts the job after loading, so it must not depend on anything but
    // the context and the saved parameter.
    m_Job = StartJob(std::make_unique<AIAsyncJob_AnticipateThreatAppearancePos>(m_Context, m_FromRandomSearchWaypoint));
    return kAIActionStatus_Running;
  }
  AIActionStatus doExecute() override
  {
    // Having no job counts as finished. That is the case after loading a save in which the job was
    // already done: the next call then succeeds and leaves the loaded position as it is.
    if (m_Job && !m_Job->IsDone())
      return kAIActionStatus_Running;
    // The result goes into the knowledge here, on the thread that executes the action, and only
    // once the job is done.
    if (m_Job)
      m_Context.knowledge->believedThreat.appearancePosition = m_Job->m_AppearancePosition;
    m_Job.reset();
    return kAIActionStatus_Succeeded;
  }
  // Dropping the job before its result was fetched leaves the previous appearancePosition in the
  // knowledge.
  void doAbort() override { m_Job.reset(); }
  void serialize(bool writing) override
  {
    // A job can't be saved, so the save holds whether it was still running and a position. A job
    // that is done but not yet fetched is saved as not running, with its result as the position.
    bool isRunning = m_Job && !m_Job->IsDone();
    hkvVec3 position = m_Job ? m_Job->m_AppearancePosition : m_Context.knowledge->believedThreat.appearancePosition;
    SaveGameExchangeBool(isRunning);
    SaveGameExchangeBool(m_FromRandomSearchWaypoint);
    SaveGameExchangeVec3(position);
    if (writing)
      return;
    // Stored before the restart, so the guard has the saved position until the new job delivers
    // its own.
    m_Context.knowledge->believedThreat.appearancePosition = position;
    // The calculation starts again from the beginning. m_FromRandomSearchWaypoint has been loaded
    // by now, and the new job needs it.
    if (isRunning)
      doStartExecution();
  }

private:
  bool m_FromRandomSearchWaypoint;
  XaitJobPtr<AIAsyncJob_AnticipateThreatAppearancePos> m_Job;
};

using AIAction_SetZoneLKPBehindSelf = AIAction_Call<SetZoneLKPBehindSelf>;
using AIAction_SnapshotThreatPos = AIAction_Call<SnapshootThreatPos>;
using AIAction_RestartHostileCountdownInZone = AIAction_Call<RestartHostileCountdownInZone>;
using AIAction_ExpireZoneSearchCountdown = AIAction_Call<ExpireZoneSearchCountdown>;
using AIAction_ResetAwarenessOfAvatar = AIAction_Call<AIResetAvatarAwareness>;
using AIAction_UpdateCoverUsageFlags = AIAction_Call<UpdateCoverUsageFlags>;
using AIAction_EventConfuseFinishedAfterAbortedDrain = AIAction_Call<EventConfuseFinishedAfterAbortedDrain>;
using AIAction_DisableControllerCollision = AIAction_Call<DisableControllerCollision>;
using AIAction_DecreaseHitPoints = AIAction_Call<DecreaseHitPoints>;
using AIAction_AcknowledgeCorpsesToZone = AIAction_Call<AcknowledgeCorpsesToZone>;

// The parameters are listed in the order in which the constructor takes them after the context.
// With the default delay of 0 the effect begins at once.
static const auto s_PropagateThreatForever =
    RegisterAIAction<AIAction_PropagateThreatForever>("$propagateThreatForever", AIBTFloatParamSpec("$delay", 0.0f));
static const auto s_SetStateForever = RegisterAIAction<AIAction_SetStateForever>(
    "$setStateForever", AIBTEnumParamSpec<AIStateType>{"$stateType", ParseAIStateType},
    AIBTFloatParamSpec("$delay", 0.0f));
static const auto s_SetZoneLKP = RegisterAIAction<AIAction_SetZoneLKP>(
    "$setZoneLKP", AIBTEnumParamSpec<AILKPSourceType>{"$lkpType", ParseAILKPSourceType});
static const auto s_SetZoneLKPBehindSelf = RegisterAIAction<AIAction_SetZoneLKPBehindSelf>("$setZoneLKPBehindSelf");
// The quoted name is the one that the action is registered under, so its spelling has to match the
// trees, whatever the class is called.
static const auto s_SnapshootThreatPos = RegisterAIAction<AIAction_SnapshotThreatPos>("$snapshootThreatPos");
static const auto s_RestartHostileCountdownInZone =
    RegisterAIAction<AIAction_RestartHostileCountdownInZone>("$restartHostileCountdownInZone");
// Unlike $delay above, the duration is given no default value.
static const auto s_StartZoneSearchCountdown =
    RegisterAIAction<AIAction_StartZoneSearchCountdown>("$startZoneSearchCountdown", AIBTFloatParamSpec("$duration"));
static const auto s_ExpireZoneSearchCountdown =
    RegisterAIAction<AIAction_ExpireZoneSearchCountdown>("$expireZoneSearchCountdown");
static const auto s_ResetAwarenessOfAvatar =
    RegisterAIAction<AIAction_ResetAwarenessOfAvatar>("$resetAwarenessOfAvatar");
static const auto s_SetSelfPreservationRadius =
    RegisterAIAction<AIAction_SetSelfPreservationRadius>("$setSelfPreservationRadius", AIBTFloatParamSpec("$radius"));
static const auto s_UpdateCoverUsageFlags = RegisterAIAction<AIAction_UpdateCoverUsageFlags>("$updateCoverUsageFlags");
static const auto s_EventConfuseFinishedAfterAbortedDrain =
    RegisterAIAction<AIAction_EventConfuseFinishedAfterAbortedDrain>("$eventConfuseFinishedAfterAbortedDrain");
static const auto s_DisableControllerCollision =
    RegisterAIAction<AIAction_DisableControllerCollision>("$disableControllerCollision");
static const auto s_DecreaseHitPoints = RegisterAIAction<AIAction_DecreaseHitPoints>("$decreaseHitPoints");
static const auto s_AcknowledgeCorpsesToZone =
    RegisterAIAction<AIAction_AcknowledgeCorpsesToZone>("$acknowledgeCorpsesToZone");
static const auto s_ClearConditionManagerFlagInScene = RegisterAIAction<AIAction_ClearConditionManagerFlagInScene>(
    "$clearConditionManagerFlagInScene", AIBTStringParamSpec("$flag"));
static const auto s_OneTimeStimulus = RegisterAIAction<AIAction_OneTimeStimulus>(
    "$oneTimeStimulus", AIBTEnumParamSpec<AIStimulusType>{"$stimType", ParseAIStimulusType});
static const auto s_AnticipateThreatAppearancePos = RegisterAIAction<AIAction_AnticipateThreatAppearancePos>(
    "$anticipateThreatAppearancePos", AIBTBoolParamSpec("$fromRandomSearchWaypoint", false));
