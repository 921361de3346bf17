/*
 * Three tables of conditions cover the guard's cover spot, the camper boxes of its zone and the
 * places it is heading for. The cover tests go through AtCover, which looks up the spot first and
 * hands it to a small lambda, so the lambdas can rely on having one. Positions of the threat are
 * the believed ones from the guard's knowledge. Where an input can be absent, such as a spot, a
 * query result or a path, the condition ends with context.Fail() and a reason.
 */
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/BehaviorTree/AIConditionDescriptor.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/World/AICampers.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/Search/AICovers.h"

// Conditions that test where the guard is, and how far it is from its destinations. Distances are in centimetres.

// Covers

// Tests the cover spot at which the guard stands. False without one.
template <typename Test>
struct AtCover
{
  AtCover() = default;
  // The argument serves only to let the compiler deduce Test from a lambda. Nothing is stored, so
  // a default-constructed AtCover behaves the same.
  explicit AtCover(Test) {}
  AIConditionResult operator()(AIConditionEvalContext& context) const
  {
    const AICoverSpot* spot = context.ai.knowledge->location.coverSpot.Get();
    if (!spot)
      return context.Fail(": currently not at a cover-spot");
    // Creates a new Test for the call. Lambdas can be default-constructed only if they capture
    // nothing, so a test given to AtCover must work from its two arguments alone.
    return ToAIConditionResult(Test()(context.ai, *spot));
  }
};

static const AIConditionDescriptor s_CoverConditions[] = {
    {"$ai_isAtCover", [](const AIContext& ai) { return bool(ai.knowledge->location.coverSpot); }},
    {"$ai_isCoverSmall", AtCover([](const AIContext&, const AICoverSpot& spot) { return spot.IsLow(); })},
    {"$ai_coverUsageCanShootFromAbove", AtCover([](const AIContext& ai, const AICoverSpot&) {
       // The usage flags are a bit mask: 1 is shooting from above and 2 is shooting from the side.
       // A value of 3 passes both conditions.
       return (ai.knowledge->location.coverUsageFlags & 1) != 0;
     })},
    {"$ai_coverUsageCanShootFromSide", AtCover([](const AIContext& ai, const AICoverSpot&) {
       return (ai.knowledge->location.coverUsageFlags & 2) != 0;
     })},
    // True when the cover stands between the guard and the threat
    {"$ai_isCoverAngleToThreatFine", AtCover([](const AIContext& ai, const AICoverSpot& spot) {
       // Only the sign of the dot product matters, not the distance. With direction (1, 0, 0), a
       // threat at offset (-300, 50, 0) from the guard gives -300 and passes, one at (200, 0, 0)
       // fails, and one exactly sideways gives 0 and still passes.
       return spot.direction.Dot(ai.knowledge->believedThreat.position - ai.enemy->GetPosition()) <= 0.0f;
     })},
    {"$ai_isTransitioningToCoverLeanedIn",
     [](const AIContext& ai) { return ai.knowledge->location.transitioningToLeanedIn; }},
};

// Camper boxes

static const AICamperBox* GetCamperBoxAt(const AIContext& ai, const hkvVec3& position)
{
  // The guard must belong to a zone, since the boxes are reached through it.
  return ai.zone->camperBoxes->GetCamperBoxAt(position);
}

static const AIConditionDescriptor s_CamperConditions[] = {
    {"$ai_isAtCamperSpot", [](const AIContext& ai) { return bool(ai.knowledge->location.camperSpot); }},
    {"$ai_isInsideCamperBox",
     [](const AIContext& ai) { return GetCamperBoxAt(ai, ai.enemy->GetPosition()) != nullptr; }},
    {"$ai_isInsideSameCamperBoxAsThreat",
     [](const AIContext& ai) {
       const AICamperBox* box = GetCamperBoxAt(ai, ai.enemy->GetPosition());
       // Without the null check, a guard and a threat that are both outside the boxes would
       // compare null with null and count as sharing one.
       return box && box == GetCamperBoxAt(ai, ai.knowledge->believedThreat.position);
     }},
};

// Destinations

static AIConditionResult IsQueriedPositionCloserToThreat(AIConditionEvalContext& context)
{
  const AIKnowledge& knowledge = *context.ai.knowledge;
  if (!knowledge.navMeshPositionQueryResult.found)
    return context.Fail(": does not need a better position");
  const hkvVec3& threat = knowledge.believedThreat.position;
  // Squared lengths order the same way as lengths and need no square root. With the guard 500 from
  // the threat and the queried position 400 from it, 250000 > 160000 is true; equal distances give
  // false.
  return ToAIConditionResult((threat - context.ai.enemy->GetPosition()).GetLengthSquared() >
                             (threat - knowledge.navMeshPositionQueryResult.position).GetLengthSquared());
}

static AIConditionResult IsPathToLKPAreaWithin(AIConditionEvalContext& context, float range)
{
  const auto& result = context.ai.knowledge->pathToLKPAreaRequestResult;
  // The length is read only when there is a path, and a length equal to the range still counts as
  // within it.
  return result.path ? ToAIConditionResult(result.pathLength <= range) : context.Fail(": path to LKP area = NULL");
}

static const AIConditionDescriptor s_DestinationConditions[] = {
    {"$ai_isMovementDestinationWithinRange", AIParamKind_Float, "$range",
     [](const AIContext& ai, const AIConditionParam& param) {
       return ai.knowledge->moveDestination.GetDistanceTo(ai.enemy->GetPosition()) <= param.number;
     }},
    {"$ai_isQueriedNavMeshPositionCloserToThreat",
     [](AIConditionEvalContext& context) { return IsQueriedPositionCloserToThreat(context); }},
    {"$ai_isPathDistanceToLKPAreaWithinRange", AIParamKind_Float, "$range",
     [](AIConditionEvalContext& context, const AIConditionParam& param) {
       return IsPathToLKPAreaWithin(context, param.number);
     }},
    {"$ai_hasFinishedJumpPath",
     [](const AIContext& ai) {
       // True from the last point onwards: a path of 4 points is finished at index 3. An empty
       // path counts as finished at index 0.
       return ai.knowledge->jumpPathIndex + 1 >= static_cast<int>(ai.knowledge->jumpPath.size());
     }},
    {"$ai_isAtInitialOstroSniperPoint",
     [](const AIContext& ai) { return ai.knowledge->ostroSniperPoint == ai.knowledge->ostroInitialPoint; }},
};
