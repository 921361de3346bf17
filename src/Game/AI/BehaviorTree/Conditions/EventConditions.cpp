#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/BehaviorTree/AIConditionDescriptor.h"

// Conditions that test what has happened to the guard since the last tick of its tree. Each event lasts for one tick.

static bool HasPerceivedLure(const AIContext& ai)
{
  ai.knowledge->checkedConditions[1] = true;  // lets the game tell the player that a lure would attract this guard
  return ai.knowledge->events[kAIEventType_Lure];
}

static AIConditionResult HasOccurred(AIConditionEvalContext& context, int eventType)
{
  if (eventType == kAIEventType_Invalid)
    return context.Fail(": AIEventType_Invalid");
  if (eventType == kAIEventType_Lure)
    return ToAIConditionResult(HasPerceivedLure(context));
  return ToAIConditionResult(context.ai.knowledge->events[eventType]);
}

template <AIEventType Event>
struct HasPerceived
{
  bool operator()(const AIContext& ai) const { return ai.knowledge->events[Event]; }
};

static const AIConditionDescriptor s_EventConditions[] = {
    {"$ai_event", AIParamKind_EventType, "$eventType",
     [](AIConditionEvalContext& context, const AIConditionParam& param) {
       return HasOccurred(context, param.integer);
     }},
    {"$ai_hasPerceivedLure", [](const AIContext& ai) { return HasPerceivedLure(ai); }},
    {"$ai_hasPerceivedCorpse", HasPerceived<kAIEventType_Corpse>()},
    {"$ai_hasPerceivedSuspiciousNoise", HasPerceived<kAIEventType_SuspiciousNoise>()},
    {"$ai_hasPerceivedDeadlyNoise", HasPerceived<kAIEventType_DeadlyNoise>()},
    {"$ai_hasPerceivedGhoulYell", HasPerceived<kAIEventType_GhoulYell>()},
    {"$ai_hasJunctionEncountered", HasPerceived<kAIEventType_JunctionEncountered>()},
    {"$ai_bullrushedIntoWall", HasPerceived<kAIEventType_BullrushedIntoWall>()},
    {"$ai_zoneLKPGotUpdated", HasPerceived<kAIEventType_LKPGotUpdated>()},
};
