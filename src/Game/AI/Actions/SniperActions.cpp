#include "Game/AI/AIAction.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/World/AICampers.h"

#include <algorithm>

// Choose among the sniper points of a guard.

static float GetDistanceToThreat(const AIKnowledge& knowledge, const AISniperPoint& point)
{
  return point.GetPosition().GetDistanceTo(knowledge.threat.position);
}

// The point that is farthest from the threat, and farther than the given distance; or null.
static AISniperPoint* FindFarthestSniperPoint(const AIKnowledge& knowledge, float minDistance)
{
  AISniperPoint* best = nullptr;
  for (AISniperPoint* point : knowledge.sniperPoints)
  {
    const float distance = GetDistanceToThreat(knowledge, *point);
    if (distance <= minDistance)
      continue;
    best = point;
    minDistance = distance;
  }
  return best;
}

class AIAction_SniperResetSelectedSniperPoint : public AIInstantAction
{
public:
  using AIInstantAction::AIInstantAction;
  bool doInstant() override
  {
    m_Context.knowledge->sniperPoint = nullptr;
    return true;
  }
};

class AIAction_SniperSelectAttackSniperPoint : public AIInstantAction
{
public:
  using AIInstantAction::AIInstantAction;
  bool doInstant() override
  {
    AIKnowledge& knowledge = *m_Context.knowledge;
    AISniperPoint* best = knowledge.threat.isKnown ? FindFarthestSniperPoint(knowledge, -1.0f) : nullptr;
    if (!best || best == knowledge.sniperPoint)
      return false;
    knowledge.sniperPoint = best;
    return true;
  }
};

class AIAction_SniperSelectSelfPreservationSniperPoint : public AIInstantAction
{
public:
  using AIInstantAction::AIInstantAction;
  bool doInstant() override
  {
    AIKnowledge& knowledge = *m_Context.knowledge;
    const float radius = std::abs(knowledge.selfPreservationRadius);
    const AISniperPoint* current = knowledge.sniperPoint;
    if (!knowledge.threat.isKnown || (current && GetDistanceToThreat(knowledge, *current) > radius))
      return false;
    AISniperPoint* best = FindFarthestSniperPoint(knowledge, radius);
    if (best)
      knowledge.sniperPoint = best;
    return best != nullptr;
  }
};

static const auto s_SniperResetSelectedSniperPoint =
    RegisterAIAction<AIAction_SniperResetSelectedSniperPoint>("$sniperResetSelectedSniperPoint");
static const auto s_SniperSelectAttackSniperPoint =
    RegisterAIAction<AIAction_SniperSelectAttackSniperPoint>("$sniperSelectAttackSniperPoint");
static const auto s_SniperSelectSelfPreservationSniperPoint =
    RegisterAIAction<AIAction_SniperSelectSelfPreservationSniperPoint>("$sniperSelectSelfPreservationSniperPoint");
