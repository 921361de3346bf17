/*
 * Two tables link the condition names used in behaviour trees to functions that read the guard's
 * enemy object, its AI data or its knowledge. Simple tests take the AIContext and return a bool.
 * The two cutscene conditions take the evaluation context instead, because their parameter can
 * hold an invalid type, which they report through context.Fail() before they look anything up.
 */
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/BehaviorTree/AIConditionDescriptor.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyAIData.h"
#include "Game/AI/Enemy/EnemyQueries.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Entities/Components/BrainHooks.h"

// Conditions that test the guard's own state and its tasks in the level.

static const AIConditionDescriptor s_StateConditions[] = {
    {"$ai_isDead", [](const AIContext& ai) { return ai.enemy->GetState() == kEnemyState_Dead; }},
    {"$ai_isInactive", [](const AIContext& ai) { return ai.enemy->GetState() == kEnemyState_Deactivated; }},
    {"$ai_isConfused", [](const AIContext& ai) { return ai.enemy->GetState() == kEnemyState_Confused; }},
    {"$ai_isStunned", [](const AIContext& ai) { return ai.enemy->IsInStateByPath("Stun"); }},
    {"$ai_isSneaking", [](const AIContext& ai) { return ai.enemy->IsSneaking(); }},
    {"$ai_isStanding", [](const AIContext& ai) { return ai.enemy->IsStanding(); }},
    {"$ai_isMoving", [](const AIContext& ai) { return ai.knowledge->moving; }},
    {"$ai_someHealthRemaining", [](const AIContext& ai) { return ai.enemy->m_HitPoints >= 1; }},
    {"$ai_remainingHitPointsEqual", AIParamKind_Int, "$hitPoints",
     [](const AIContext& ai, const AIConditionParam& param) { return ai.enemy->m_HitPoints == param.integer; }},
    {"$ai_remainingHitPointsLE", AIParamKind_Int, "$hitPoints",
     [](const AIContext& ai, const AIConditionParam& param) { return ai.enemy->m_HitPoints <= param.integer; }},
    {"$ai_remainingHitPointsGE", AIParamKind_Int, "$hitPoints",
     [](const AIContext& ai, const AIConditionParam& param) { return ai.enemy->m_HitPoints >= param.integer; }},
    {"$test_ai_uniqueDebugID", AIParamKind_Int, "$uniqueDebugID",
     [](const AIContext& ai, const AIConditionParam& param) { return ai.number == param.integer; }},
};

static AIConditionResult IsBehaviorEventPending(AIConditionEvalContext& context, int eventType)
{
  // Only negative numbers are invalid here, so 0 is a real event type. Override types differ:
  // there 0 is the invalid one.
  if (eventType < 0)
    return context.Fail(": BehaviorEventType_Invalid");
  // The links belong to this guard, so an event that is pending for another guard doesn't count.
  return ToAIConditionResult(context.ai.enemyData->cutsceneLinks.HasPendingCutscene(eventType));
}

static AIConditionResult IsBehaviorOverrideProvided(AIConditionEvalContext& context, int overrideType)
{
  // Must come before the cast below, which would otherwise turn the invalid type into a hook.
  if (overrideType == 0)
    return context.Fail(": BehaviorOverrideType_Invalid");
  // The number is cast straight to Hook, so override types and hooks have to keep the same
  // numbering.
  const Cutscene* cutscene = FindBrainHookCutscene(*context.ai.enemy, static_cast<Hook>(overrideType));
  // No cutscene on the hook is an ordinary false, not a failure. A cutscene that plays only once
  // counts until it has played; one that may repeat still counts afterwards.
  return ToAIConditionResult(cutscene && !(cutscene->m_PlayOnlyOnce && cutscene->HasPlayed()));
}

static const AIConditionDescriptor s_DutyConditions[] = {
    {"$ai_hasPatrolPath", [](const AIContext& ai) { return ai.enemyData->patrolPath != nullptr; }},
    {"$ai_isGuardPointDefensePointAsWell", [](const AIContext& ai) { return ai.enemyData->isDefensePoint; }},
    {"$ai_preserveWeaponStateInIdle", [](const AIContext& ai) { return ai.enemy->m_PreserveWeaponStateInIdle; }},
    {"$ai_isCutsceneBehaviorEventPending", AIParamKind_BehaviorEventType, "$behaviorEventType",
     [](AIConditionEvalContext& context, const AIConditionParam& param) {
       return IsBehaviorEventPending(context, param.integer);
     }},
    {"$ai_isCutsceneBehaviorOverrideProvided", AIParamKind_BehaviorOverrideType, "$behaviorOverrideType",
     [](AIConditionEvalContext& context, const AIConditionParam& param) {
       return IsBehaviorOverrideProvided(context, param.integer);
     }},
};
