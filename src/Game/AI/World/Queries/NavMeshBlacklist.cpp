/*
 * Remembers navmesh positions together with the place of the threat at the time they were ruled
 * out. Update drops entries once the threat has moved on, and GetPositions gives the position
 * query its own copy of the rest, so a running query isn't affected by later changes.
 */
#include "Game/AI/World/Queries/NavMeshBlacklist.h"

#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/World/Saves/SaveStream.h"

#include <algorithm>

float ai_navMeshBlacklistRadius = 100.0f;
static bool ai_showNavMeshBlacklist = false;

void RegisterNavMeshBlacklistConsoleVariables()
{
  new ConsoleFloatVariable(ai_navMeshBlacklistRadius, "ai_navMeshBlacklistRadius",
                           "radius around blacklisted positions");
  new ConsoleBoolVariable(ai_showNavMeshBlacklist, "ai_showNavMeshBlacklist",
                          "show currently blacklisted positions on the navmesh");
}

void AINavMeshBlacklist::Update(const hkvVec3& threatPosition)
{
  constexpr float kMaxThreatMove = 200.0f;
  constexpr VColorRef kBlue(0, 0, 255);
  // An entry stays while the threat is at most 200 away from its recorded place; at 201 the
  // position can be chosen again.
  std::erase_if(m_blacklist,
                [&](const Entry& entry) { return entry.threatPos.GetDistanceTo(threatPosition) > kMaxThreatMove; });
  if (!ai_showNavMeshBlacklist)
    return;
  for (const Entry& entry : m_blacklist)
    GetDebugPrimitives().AddCircle(entry.positionOnNavMesh, ai_navMeshBlacklistRadius, hkvVec3(0, 0, 1), 32, kBlue);
}

void AINavMeshBlacklist::Serialize()
{
  VaelSaveGame& stream = *GetSaveStream();
  // The count is exchanged first, so that on loading the resize creates the entries which the loop
  // then fills.
  m_blacklist.resize(static_cast<size_t>(stream.ExchangeCount(m_blacklist.size(), sizeof(Entry))));
  for (Entry& entry : m_blacklist)
  {
    stream.Exchange(entry.positionOnNavMesh);
    stream.Exchange(entry.threatPos);
  }
}

std::vector<hkvVec3> AINavMeshBlacklist::GetPositions() const
{
  std::vector<hkvVec3> positions;
  std::ranges::transform(m_blacklist, std::back_inserter(positions), &Entry::positionOnNavMesh);
  return positions;
}
