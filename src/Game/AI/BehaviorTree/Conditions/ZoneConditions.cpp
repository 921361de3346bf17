/*
 * Connects condition names to state that guards share through their zone, such as the reported
 * threat, timers, waypoints, gates and gate-syncs, and to the guard's own role in a tactic. Gate
 * conditions don't look up a name when they run: their parameter carries a link whose owner is the
 * gate or gate-sync. The templates IsSearchCountdown and HasRole turn one comparison into a
 * separate function object for each state or role.
 */
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/BehaviorTree/AIConditionDescriptor.h"
#include "Game/AI/BehaviorTree/AIGates.h"
#include "Game/AI/World/AITactics.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/Search/AIWaypoints.h"
#include "Game/World/ConditionManager.h"

// Conditions that test what the guards of a zone share, and the guard's part in it.

static AIConditionResult IsGateOpen(AIConditionEvalContext& context, const IntrusiveListNode& link)
{
  // The link sits in the gate's m_References list, which names the gate as its owner. The owner is
  // null when the link is attached to no gate.
  const AIGate* gate = link.GetOwner<AIGate>();
  // One guard inside is enough to open the gate, and it closes again when the last one leaves.
  return gate ? ToAIConditionResult(gate->GetCount() > 0)
              : context.Fail(": gate is NULL (a related error should have already been reported earlier)");
}

static AIConditionResult AreGatesInSync(AIConditionEvalContext& context, const IntrusiveListNode& link)
{
  const AIGateSync* gateSync = link.GetOwner<AIGateSync>();
  // Reads the result stored by the last refresh, not the present counts. If gates at 2 and 2
  // become 3 and 2 later in the same update, this stays true until RefreshAll() runs again.
  return gateSync ? ToAIConditionResult(gateSync->IsInSync())
                  : context.Fail(": gateSync is NULL (a related error should have already been reported earlier)");
}

template <AISearchCountdownState State>
struct IsSearchCountdown
{
  // The state is a template argument, so the object holds no data and each table entry is a type
  // of its own.
  bool operator()(const AIContext& ai) const { return ai.zone->zone.GetSearchCountdownState() == State; }
};

static const AIConditionDescriptor s_ZoneConditions[] = {
    {"$zone_isThreatValid", [](const AIContext& ai) { return ai.zone->reportedThreat.valid; }},
    {"$zone_gateIsOpen", AIParamKind_Gate, "$gateName",
     [](AIConditionEvalContext& context, const AIConditionParam& param) { return IsGateOpen(context, param.link); }},
    {"$zone_areGatesInSync", AIParamKind_GateSync, "$gateSyncName",
     [](AIConditionEvalContext& context, const AIConditionParam& param) {
       return AreGatesInSync(context, param.link);
     }},
    {"$zone_isHostileTimerRunning", [](const AIContext& ai) { return ai.zone->zone.GetHostileTimer() > 0.0f; }},
    {"$zone_isSearchCountdownStartPending", IsSearchCountdown<kAISearchCountdown_StartPending>()},
    {"$zone_isSearchCountdownRunning", IsSearchCountdown<kAISearchCountdown_Running>()},
    {"$zone_hasSearchCountdownExpired", IsSearchCountdown<kAISearchCountdown_Expired>()},
    {"$zone_isEveryWaypointVisited", [](const AIContext& ai) { return ai.zone->waypoints->IsEveryWaypointVisited(); }},
    {"$zone_hasPendingReinforcements", [](const AIContext& ai) { return ai.zone->zone.HasPendingReinforcements(); }},
    {"$zone_hackedTerminalsLE", AIParamKind_Int, "$count",
     [](const AIContext& ai, const AIConditionParam& param) {
       // The cast keeps the comparison signed. Compared as unsigned, a parameter of -1 would
       // become a huge number and the test would pass with any count.
       return static_cast<int>(ai.zone->pillarArena.hackedTerminals.size()) <= param.integer;
     }},
    {"$scene_hasConditionManagerFlagSet", AIParamKind_String, "$flag",
     [](const AIContext&, const AIConditionParam& param) {
       // This flag belongs to the scene, so guards of different zones get the same answer.
       return ConditionManager::GetSceneConditionManager()->IsFlagSet(param.text);
     }},
};

// The guard's part in a tactic

template <AITacticRole AIKnowledge::*Tactic, AITacticRole Role>
struct HasRole
{
  // Tactic is a pointer to a member of AIKnowledge, so the same code can test the role field of
  // either tactic.
  bool operator()(const AIContext& ai) const { return ai.knowledge->*Tactic == Role; }
};

// Both conditions of a tactic compare the same field, so at most one of them is true at a time.
// With any role other than candidate or appointed, both are false.
static const AIConditionDescriptor s_TacticConditions[] = {
    {"$ai_inspectSuspiciousNoiseTactic_CompetitionStillRunning",
     HasRole<&AIKnowledge::inspectSuspiciousNoiseRole, kAITacticRole_Candidate>()},
    {"$ai_inspectSuspiciousNoiseTactic_GotTheJob",
     HasRole<&AIKnowledge::inspectSuspiciousNoiseRole, kAITacticRole_Appointed>()},
    {"$ai_lkpInspectorTactic_CompetitionStillRunning",
     HasRole<&AIKnowledge::lkpInspectorRole, kAITacticRole_Candidate>()},
    {"$ai_lkpInspectorTactic_GotTheJob", HasRole<&AIKnowledge::lkpInspectorRole, kAITacticRole_Appointed>()},
};
