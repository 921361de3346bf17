/*
 * Conditions in two tables compare the guard's picture of the threat with its own position, its
 * zone and its aim. They work from believedThreat, which is what the guard thinks and may differ
 * from where the threat really is. The zone test also needs the nav-mesh of the scene, and the
 * tests for other guards in the way build a position snapshot for each evaluation.
 */
#include "Engine/Navigation/NavMeshResource.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/BehaviorTree/AIConditionDescriptor.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/PositionSnapshot.h"

// Conditions that test what the guard knows of the threat, and whether it can shoot at it. Distances are in
// centimetres.

static float GetDistanceToThreat(const AIContext& ai)
{
  return ai.enemy->GetPosition().GetDistanceTo(ai.knowledge->believedThreat.position);
}

static AIConditionResult IsThreatInsideOwnZone(AIConditionEvalContext& context)
{
  constexpr float kSearchRadius = 500.0f;
  const AIZoneContext* zone = context.ai.zone;
  // Checked first because the sector below is read through the zone.
  if (!zone || !zone->zone.GetZoneResource())
    return context.Fail(": ai is in no zone (you should have received a similar message when loading the zone)");
  const NavMeshContainer* mesh = GetSceneNavMesh();
  // A negative sector means that the zone has none on the nav-mesh, so there would be nothing to
  // compare the threat's sector with.
  if (!mesh || zone->sector < 0)
    return context.Fail(
        ": zone has no nav-mesh surface-type (you should have received a similar message when loading "
        "the zone)");
  const GlobalNodeID node = mesh->searchNearestPoint(context.ai.knowledge->believedThreat.position, kSearchRadius).node;
  // A threat with no nav-mesh within the search radius counts as inside; only a node in another
  // sector makes this false. For a zone with sector 3, a node in sector 3 or no node gives true,
  // and a node in sector 4 gives false. IsValid() has to be tested before the sector index is
  // used.
  return ToAIConditionResult(!node.IsValid() || static_cast<int>(node.GetSectorIndex()) == zone->sector);
}

// Full awareness is an exact comparison with 1, so 0.99 is not enough. The two range conditions
// include the limit itself.
static const AIConditionDescriptor s_ThreatConditions[] = {
    {"$ai_isFullyAware", [](const AIContext& ai) { return ai.knowledge->avatarAwareness == 1.0f; }},
    {"$ai_isThreatWithinRange", AIParamKind_Float, "$range",
     [](const AIContext& ai, const AIConditionParam& param) { return GetDistanceToThreat(ai) <= param.number; }},
    {"$ai_isThreatMovementWithinRange", AIParamKind_Float, "$range",
     [](const AIContext& ai, const AIConditionParam& param) {
       const AIKnowledge& knowledge = *ai.knowledge;
       // Measures how far the believed position has moved from the remembered one; the guard's own
       // position plays no part.
       return knowledge.believedThreat.position.GetDistanceTo(knowledge.believedThreat.rememberedPosition) <=
              param.number;
     }},
    {"$ai_isThreatInsideOwnZone", [](AIConditionEvalContext& context) { return IsThreatInsideOwnZone(context); }},
    {"$ai_hasNewerThreatInfoThanZone",
     [](const AIContext& ai) { return ai.knowledge->seen.threatFullySeenTime > ai.zone->reportedThreat.threatTime; }},
    {"$ai_zoneThreatNewerThanLastHostileStateTime",
     [](const AIContext& ai) {
       // Compares the zone's report with the last time recorded for this guard's hostile state.
       // Equal times don't count as newer.
       return ai.zone->reportedThreat.threatTime > ai.knowledge->state.lastStateTimes[kAIStateType_Hostile];
     }},
    {"$ai_isSuspiciousNoiseFromSoundTrap",
     [](const AIContext& ai) { return ai.knowledge->stimuli.suspiciousNoiseIsSoundTrap; }},
};

// Shooting

static AIConditionResult IsTargetInAimFocus(AIConditionEvalContext& context)
{
  // The aim state says something useful only while at least one aim request is active, so without
  // one the condition fails instead of reading it.
  if (context.ai.knowledge->aimRequestCount <= 0)
    return context.Fail(" is currently not aiming - call Dellan");
  const AimState& aim = context.ai.enemy->m_Aim;
  return ToAIConditionResult(aim.HasSettled());
}

static const AIConditionDescriptor s_ShootingConditions[] = {
    {"$ai_isTargetInAimFocus", [](AIConditionEvalContext& context) { return IsTargetInAimFocus(context); }},
    {"$ai_hasLineOfFireToThreat", [](const AIContext& ai) { return ai.knowledge->lineOfFire.found; }},
    {"$ai_isSomeoneStandingInMyLineOfFire",
     [](const AIContext& ai) {
       return AIPositionSnapshot(ai).IsLineOfFireBlockedByOthers(ai.enemy->GetPosition(), true);
     }},
    {"$ai_isTooCloseToOthers",
     [](const AIContext& ai) { return !AIPositionSnapshot(ai).IsSpaceFreeOfOthers(ai.enemy->GetPosition()); }},
};
