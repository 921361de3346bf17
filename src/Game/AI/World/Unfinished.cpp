// TODO(ai): replace these bodies.

#include "Engine/Scene/Particles/Particles.h"
#include "Engine/Scene/Path.h"
#include "Game/AI/World/AICampers.h"
#include "Game/AI/World/AITactics.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/AIZoneMgr.h"
#include "Game/AI/World/LinesOfFire.h"
#include "Game/AI/World/PositionSnapshot.h"
#include "Game/AI/World/Queries/AIAsyncJobs.h"
#include "Game/AI/World/Queries/AIJobRequests.h"
#include "Game/AI/World/Search/AICovers.h"
#include "Game/AI/World/Search/AIWaypoints.h"
#include "Game/AI/World/SoundPropagationGraph.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <algorithm>

// Positions of others

AIPositionSnapshot::AIPositionSnapshot(const AIContext&) {}
bool AIPositionSnapshot::IsSpaceFreeOfOthers(const hkvVec3&) const
{
  return true;
}
bool AIPositionSnapshot::IsLineOfFireBlockedByOthers(const hkvVec3&, bool) const
{
  return false;
}
bool AIPositionSnapshot::IsSegmentNearOthers(const hkvVec3&, const hkvVec3&) const
{
  return false;
}

void AILineOfFireRegistry::Update() {}
void AILineOfFireRegistry::AddLine(const AIContext&) {}
void AILineOfFireRegistry::RemoveLinesOfAI(const AIContext&) {}
void AILineOfFireRegistry::Serialize(const AIContext&) {}
void RegisterLineOfFireConsoleVariables() {}

AITacticInstance* FindOrCreateTacticInstance(AITacticList&, AIContext&, AITacticType)
{
  return nullptr;
}
VSmartPtr<CompiledSearchConfig> ThreatAvoidanceSearchConfig::compile() const
{
  return SearchConfig::compile();
}
VSmartPtr<CompiledSearchConfig> AvoidOthersSearchConfig::compile() const
{
  return SearchConfig::compile();
}

// Covers

AICoverSpot* AICover::GetSpot(int) const
{
  return nullptr;
}
int AICover::GetSpotIndex(const AICoverSpot*) const
{
  return -1;
}
void AICover::DestroySpots() {}
AICoverMgr::AICoverMgr(AIZone& zone) : m_Zone(zone) {}
AICoverMgr::~AICoverMgr() = default;
void AICoverMgr::OnHandleCallback(IVisCallbackDataObject_cl*) {}
AICover* AICoverMgr::FindCoverByUniqueID(int64_t) const
{
  return nullptr;
}
void RegisterCoverConsoleCommands() {}

// Jobs and requests

AIAsyncJob::AIAsyncJob(const AIContext&) : m_Zone(nullptr) {}
AIAsyncJob::~AIAsyncJob() = default;
void AIAsyncJob::LeaveZone() {}
AIAsyncJob_CheckLineOfFireToThreat::AIAsyncJob_CheckLineOfFireToThreat(const AIContext& ai) : AIAsyncJob(ai) {}
void AIAsyncJob_CheckLineOfFireToThreat::Execute() {}
VString AIAsyncJob_CheckLineOfFireToThreat::GetName() const
{
  return "";
}
void AIAsyncJob_TraceLinesAgainstGeometry::Execute() {}
void AIZoneRequestQueue::Remove(AIJobRequest&) {}

// Zones

AIZoneContext::AIZoneContext(AIZone& owner)
    : zone(owner),
      covers(std::make_unique<AICoverMgr>(owner)),
      camperBoxes(std::make_unique<AICamperBoxMgr>(owner)),
      waypoints(std::make_unique<AIWaypointMgr>(owner)),
      linesOfFire(std::make_unique<AILineOfFireRegistry>(*this)),
      requests(std::make_unique<AIZoneRequestQueue>())
{}
AIZoneContext::~AIZoneContext() = default;

AIZone::AIZone(ZoneResource* zone) : m_ZoneResource(zone), m_Context(*this) {}
AIZone::~AIZone() = default;
bool AIZone::PollWaypointLoadTask()
{
  return false;
}
void AIZone::SetTarget(VisBaseEntity_cl*) {}
void AIZone::TakeThreatFromAI(const AIContext&) {}
void AIZone::SetLKP(AILKPSourceType) {}
int AIZone::GetAlertLevel() const
{
  return 1;
}
void AIZone::MarkAIsNearTeleport(const hkvVec3&) {}
void AIZone::SetSensorModification(const char*) {}
void AIZone::Serialize() {}
void AIZone::RegisterConsoleCommands() {}
void AIZone::ResetBehaviorTrees() {}
bool AIZone::GetDistanceToNearestAI(const hkvVec3&, float*) const
{
  return false;
}
hkvVec3 AIZone::GetOccupiedPosition(const AIContext&, bool*)
{
  return {};
}
void AIZone::StartSearchCountdown(float) {}
void AIZone::AddHackedTerminal(VisBaseEntity_cl*) {}
bool AIZone::IsCurrentZone() const
{
  return m_ZoneResource == ZoneSceneManager::Get()->GetCurrentZone();
}
void AIZone::AddAI(AIContext& ai)
{
  m_AIs.push_back(&ai);
}
void AIZone::RemoveAI(AIContext& ai)
{
  std::erase(m_AIs, &ai);
}

AIZoneMgr::AIZoneMgr() = default;
AIZoneMgr::~AIZoneMgr() = default;
AIZoneMgr* AIZoneMgr::Get()
{
  return nullptr;
}
void AIZoneMgr::OnHandleCallback(IVisCallbackDataObject_cl*) {}
void AIZoneMgr::Update() {}
AIZone* AIZoneMgr::FindZone(const char*) const
{
  return nullptr;
}
AIZone* AIZoneMgr::FindActiveZone(const char*) const
{
  return nullptr;
}
AIZone* AIZoneMgr::FindZoneOfResource(const ZoneResource*) const
{
  return nullptr;
}
AIZone* AIZoneMgr::GetCurrentActiveZone() const
{
  return nullptr;
}

AISoundPropagationGraph::AISoundPropagationGraph() = default;
AISoundPropagationGraph::~AISoundPropagationGraph() = default;
AISoundPropagationGraph* AISoundPropagationGraph::Get()
{
  return nullptr;
}
void AISoundPropagationGraph::OnHandleCallback(IVisCallbackDataObject_cl*) {}
bool AISoundPropagationGraph::ComputeSoundPath(const hkvVec3&, const hkvVec3&, float*, float) const
{
  return false;
}
