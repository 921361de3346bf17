/*
 * Supplies the criteria by which a position query compares places for a guard. The factory at the
 * end turns a type into an evaluator, whose constructor takes what it needs from the AI context,
 * often the position where the guard believes the threat to be. The query then calls Evaluate for
 * its candidates and gets a score, a rejection or a dead end. BinaryTest belongs to a later pass
 * over the best candidates, and only the line of fire overrides it. The evaluators keep no results
 * between candidates.
 */
#include "Engine/Navigation/NavMeshResource.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/AIUtil.h"
#include "Game/AI/Enemy/AICharacterDef.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Senses/AISensor.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/AI/Weapons/WeaponDefs.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/LinesOfFire.h"
#include "Game/AI/World/Queries/NavMeshPositionQuery.h"
#include "Game/AI/World/Search/AICovers.h"
#include "Game/AI/World/WorldVariables.h"

#include <algorithm>
#include <cassert>

namespace
{
// Passing such a test adds the same score for each candidate, so it doesn't change their order. It
// does raise the totals, and with them the lead that the query's stickiness demands: at the
// default factor of 1.2, a present total of 2 asks for 0.4 more, a total of 3 for 0.6 more.
constexpr AINavMeshRating kAcceptedPosition{AINavMeshRating::Rated, 1.0f};
constexpr AINavMeshRating kRejectedPosition{AINavMeshRating::Rejected};
constexpr AINavMeshRating kDeadEnd{AINavMeshRating::DeadEnd};

constexpr AINavMeshRating RatePosition(float score)
{
  return {AINavMeshRating::Rated, score};
}

// Base of the evaluators that rate the distance to the threat.
class ThreatEvaluator : public AINavMeshPositionEvaluator
{
public:
  explicit ThreatEvaluator(const AIContext& ai) : m_Threat(ai.knowledge->believedThreat.position) {}

protected:
  float GetDistance(const AINavMeshCandidate& candidate) const { return candidate.position.GetDistanceTo(m_Threat); }

  hkvVec3 m_Threat;
};

// Rates positions best from where the threat is in the middle of the weapon's range.
class CombatDistanceEvaluator : public ThreatEvaluator
{
public:
  explicit CombatDistanceEvaluator(const AIContext& ai) : ThreatEvaluator(ai)
  {
    const Weapon* weapon = ai.enemy->GetWeapon();
    // A guard without a weapon is rated by the weapon that his character definition names. If that
    // isn't found either, m_HasRange stays false and Evaluate accepts every distance.
    const WeaponDef* definition = weapon ? &weapon->GetDef() : g_WeaponDefs.Find(ai.characterDef->WeaponDef);
    if (!definition)
      return;
    m_HasRange = true;
    m_MinDistance = definition->projectile->minDesiredDistanceToTarget;
    m_MaxDistance = definition->projectile->maxTravelDistance;
  }
  AINavMeshRating Evaluate(const AINavMeshCandidate& candidate) const override
  {
    constexpr float kLeastRange = 0.1f;
    if (!m_HasRange)
      return kAcceptedPosition;
    const float distance = GetDistance(candidate);
    if (distance < m_MinDistance || distance > m_MaxDistance)
      return kRejectedPosition;
    // With a range of 200 to 1000, middle is 400: a distance of 400 scores 0.5, 600 scores 1, and
    // 800 gives an offset of 1.5 and so 0.5 again. The least range avoids a division by zero when
    // both limits are equal.
    const float middle = std::max(m_MaxDistance - m_MinDistance, kLeastRange) * 0.5f;
    const float offset = (distance - m_MinDistance) / middle;  // 0 to 2; 1 is the middle of the range
    return RatePosition(offset < 1.0f ? offset : 2.0f - offset);
  }

private:
  bool m_HasRange = false;
  float m_MinDistance = 0.0f;
  float m_MaxDistance = 0.0f;
};

// Scores the share of the present distance that a move would save: for a guard 1000 away, a
// candidate at 250 scores 0.75. Places farther away than now score 0 but aren't rejected. A
// present distance of 0 never becomes a divisor, because no distance is smaller.
class ClosenessEvaluator : public ThreatEvaluator
{
public:
  explicit ClosenessEvaluator(const AIContext& ai)
      : ThreatEvaluator(ai),
        m_PresentDistance(ai.enemy->GetPosition().GetDistanceTo(m_Threat))
  {}
  AINavMeshRating Evaluate(const AINavMeshCandidate& candidate) const override
  {
    const float distance = GetDistance(candidate);
    return RatePosition(distance < m_PresentDistance ? 1.0f - distance / m_PresentDistance : 0.0f);
  }

private:
  float m_PresentDistance;
};

class LineOfFireEvaluator : public ThreatEvaluator
{
public:
  explicit LineOfFireEvaluator(const AIContext& ai)
      : ThreatEvaluator(ai),
        m_ThreatHeight(ai.knowledge->believedThreat.height)
  {}
  // Adds nothing to the total, so this evaluator doesn't influence the order of the candidates; it
  // can only exclude them through BinaryTest.
  AINavMeshRating Evaluate(const AINavMeshCandidate&) const override { return RatePosition(0.0f); }
  bool BinaryTest(const AINavMeshCandidate& candidate) const override
  {
    constexpr hkvVec3 kEyeHeight(0, 0, 133);
    // At a cover the trace takes the spot itself, while on open ground it uses a point 133 above
    // the candidate's position.
    if (candidate.cover)
      return AITraceToTargetBody(*candidate.cover, m_Threat, m_ThreatHeight) != 0;
    return TraceLineAtBodyHeights(m_Threat, candidate.position + kEyeHeight, m_ThreatHeight);
  }

private:
  float m_ThreatHeight;
};

class NoOneInMyLineOfFireEvaluator : public AINavMeshPositionEvaluator
{
public:
  explicit NoOneInMyLineOfFireEvaluator(const AIContext& ai) : m_Snapshot(ai) {}
  AINavMeshRating Evaluate(const AINavMeshCandidate& candidate) const override
  {
    return m_Snapshot.IsLineOfFireBlockedByOthers(candidate.position, false) ? kRejectedPosition : kAcceptedPosition;
  }

private:
  AIPositionSnapshot m_Snapshot;
};

class MeNotInOthersLineOfFireEvaluator : public AINavMeshPositionEvaluator
{
public:
  explicit MeNotInOthersLineOfFireEvaluator(const AIContext& ai)
  {
    if (ai.zone)
      ai.zone->linesOfFire->CollectLinesOfOthers(m_Lines, ai);
  }
  AINavMeshRating Evaluate(const AINavMeshCandidate& candidate) const override
  {
    // The guard's own node is exempt, so a line of fire across it doesn't reject his present
    // position or short moves on the same node.
    const bool isInLine =
        !candidate.isOnOwnNode && AILineOfFireRegistry::IsPointInLinesOfFire(m_Lines, candidate.position);
    return isInLine ? kRejectedPosition : kAcceptedPosition;
  }

private:
  std::vector<AILineOfFire> m_Lines;
};

class SpaceNotOccupiedEvaluator : public AINavMeshPositionEvaluator
{
public:
  explicit SpaceNotOccupiedEvaluator(const AIContext& ai) : m_Snapshot(ai) {}
  AINavMeshRating Evaluate(const AINavMeshCandidate& candidate) const override
  {
    return m_Snapshot.IsSpaceFreeOfOthers(candidate.position) ? kAcceptedPosition : kRejectedPosition;
  }

private:
  AIPositionSnapshot m_Snapshot;
};

class TravelDistanceEvaluator : public AINavMeshPositionEvaluator
{
public:
  AINavMeshRating Evaluate(const AINavMeshCandidate& candidate) const override
  {
    // With a maximum of 2000, a path of 500 scores 0.75 and one of 2000 scores 0. Anything longer
    // is a dead end rather than a rejection: the walk only adds to the distance, so going on from
    // there can't give a shorter path.
    const float maximum = ai_travelDistanceMax;
    return candidate.travelDistance > maximum ? kDeadEnd : RatePosition(1.0f - candidate.travelDistance / maximum);
  }
};

// Rates a position best if its cover stands right between the guard and the threat.
class CoverEvaluator : public ThreatEvaluator
{
public:
  using ThreatEvaluator::ThreatEvaluator;
  AINavMeshRating Evaluate(const AINavMeshCandidate& candidate) const override
  {
    constexpr float kMinDegrees = 135.0f, kMaxDegrees = 180.0f;
    if (!candidate.cover)
      return RatePosition(0.0f);
    // The direction of a cover spot points away from the cover object, so at 180 degrees the
    // object is exactly between the spot and the threat. An angle of 157.5 degrees scores 0.5.
    // Open ground scores 0 above but stays eligible.
    const float degrees = (m_Threat - candidate.cover->position).GetAngleBetween(candidate.cover->direction);
    return degrees < kMinDegrees ? kRejectedPosition
                                 : RatePosition((degrees - kMinDegrees) / (kMaxDegrees - kMinDegrees));
  }
};

class ViewDistanceEvaluator : public ThreatEvaluator
{
public:
  explicit ViewDistanceEvaluator(const AIContext& ai)
      : ThreatEvaluator(ai),
        m_ViewDistance(std::max(ai.sensor->GetConfig().Distance, ai.sensor->GetConfig().Full360DegViewRadius))
  {}
  AINavMeshRating Evaluate(const AINavMeshCandidate& candidate) const override
  {
    return GetDistance(candidate) <= m_ViewDistance ? kAcceptedPosition : kRejectedPosition;
  }

private:
  float m_ViewDistance;
};

class OwnZoneEvaluator : public AINavMeshPositionEvaluator
{
public:
  // Without a zone the sector is -1, which lifts the restriction. Evaluate must check the sign
  // first, since the cast would turn -1 into a huge sector number.
  explicit OwnZoneEvaluator(const AIContext& ai) : m_Sector(ai.zone ? ai.zone->sector : -1) {}
  AINavMeshRating Evaluate(const AINavMeshCandidate& candidate) const override
  {
    return m_Sector < 0 || candidate.sector == static_cast<uint32_t>(m_Sector) ? kAcceptedPosition : kDeadEnd;
  }

private:
  int m_Sector;
};

class FleeEvaluator : public ThreatEvaluator
{
public:
  using ThreatEvaluator::ThreatEvaluator;
  AINavMeshRating Evaluate(const AINavMeshCandidate& candidate) const override
  {
    constexpr float kMaxTravelDistance = 1500.0f, kMinDistance = 750.0f;
    if (candidate.travelDistance > kMaxTravelDistance)
      return kDeadEnd;
    const float distance = GetDistance(candidate);
    // A distance of 750 scores 0, 1500 scores 1 and 2250 scores 2. The score isn't capped at 1, so
    // a great distance can outweigh several other criteria.
    return distance < kMinDistance ? kRejectedPosition : RatePosition((distance - kMinDistance) / kMinDistance);
  }
};
}

std::unique_ptr<AINavMeshPositionEvaluator> CreateNavMeshPositionEvaluator(AINavMeshPositionEvaluatorType type,
                                                                           const AIContext& ai)
{
  switch (type)
  {
    case kAINavMeshPositionEvaluatorType_CombatDistanceToThreat:
      return std::make_unique<CombatDistanceEvaluator>(ai);
    case kAINavMeshPositionEvaluatorType_ClosenessToThreat:
      return std::make_unique<ClosenessEvaluator>(ai);
    case kAINavMeshPositionEvaluatorType_LineOfFireToThreat:
      return std::make_unique<LineOfFireEvaluator>(ai);
    case kAINavMeshPositionEvaluatorType_NoOneInMyLineOfFire:
      return std::make_unique<NoOneInMyLineOfFireEvaluator>(ai);
    case kAINavMeshPositionEvaluatorType_MeNotInOthersLineOfFire:
      return std::make_unique<MeNotInOthersLineOfFireEvaluator>(ai);
    case kAINavMeshPositionEvaluatorType_SpaceNotOccupiedByOthers:
      return std::make_unique<SpaceNotOccupiedEvaluator>(ai);
    case kAINavMeshPositionEvaluatorType_TravelDistance:
      return std::make_unique<TravelDistanceEvaluator>();
    case kAINavMeshPositionEvaluatorType_Cover:
      return std::make_unique<CoverEvaluator>(ai);
    case kAINavMeshPositionEvaluatorType_ThreatWithinViewDistance:
      return std::make_unique<ViewDistanceEvaluator>(ai);
    case kAINavMeshPositionEvaluatorType_OwnZone:
      return std::make_unique<OwnZoneEvaluator>(ai);
    case kAINavMeshPositionEvaluatorType_FleeFromThreat:
      return std::make_unique<FleeEvaluator>(ai);
  }
  // The query calls its evaluators without checking for null, so a new type needs its own case
  // above before it is used.
  return nullptr;
}
