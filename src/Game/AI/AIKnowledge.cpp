/*
 * Implements the link to a cover spot, which joins that spot's list of referrers, and the combined
 * list of the boss's points.
 */
#include "Game/AI/AIKnowledge.h"

#include "Engine/Scene/Particles/Particles.h"
#include "Game/AI/World/Search/AICovers.h"

AICoverSpotLink& AICoverSpotLink::operator=(AICoverSpot* spot)
{
  m_Node.LinkTo(spot ? &spot->referrers : nullptr);
  return *this;
}

AIKnowledge::AIKnowledge() = default;

AIKnowledge::~AIKnowledge() = default;

AIVector<OstroSniperPointBase*> AIKnowledge::GetAllOstroSniperPoints() const
{
  AIVector<OstroSniperPointBase*> points = ostroSniperPoints;
  // Each goes to the front, so the initial point ends up before the final one.
  for (OstroSniperPointBase* point : {ostroFinalPoint, ostroInitialPoint})
  {
    if (point)
      points.insert(points.begin(), point);
  }
  return points;
}
