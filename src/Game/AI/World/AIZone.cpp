/*
 * Keeps the shared state of one zone's guards: the reported threat, its last known position, the
 * timers for alarm and search, and the managers in the zone's context. Sightings come in through
 * TakeThreatFromAI and SetTarget. Update moves the zone's clock on, and UpdateThreat then decides
 * whether the threat still counts as perceived, becomes an LKP, or lets the zone calm down. While
 * the zone loads, PollWaypointLoadTask has to be called until it returns false. Serialize both
 * writes and reads the state, and rebuilds the search area instead of storing it.
 */
#include "Game/AI/World/AIZone.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Tasks.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Navigation/NavMeshResource.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Engine/Scene/Path.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/AIUtil.h"
#include "Game/AI/BehaviorTree/AIBTLib.h"
#include "Game/AI/BehaviorTree/AIBehaviorTree.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Quips.h"
#include "Game/AI/Senses/AISensor.h"
#include "Game/AI/Senses/SensorConfig.h"
#include "Game/AI/World/AICampers.h"
#include "Game/AI/World/AITactics.h"
#include "Game/AI/World/LinesOfFire.h"
#include "Game/AI/World/PositionSnapshot.h"
#include "Game/AI/World/Queries/AIAsyncJobs.h"
#include "Game/AI/World/Queries/AIJobRequests.h"
#include "Game/AI/World/Search/AICovers.h"
#include "Game/AI/World/Search/AIWaypoints.h"
#include "Game/AI/World/WorldVariables.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/GUI/Hud/AwarenessRadar.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/StageTable.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <algorithm>
#include <deque>

// Seconds from the alarm of one guard to the alarm of the whole zone.
static constexpr float kThreatPropagationTime = 2.0f;

// A security camera reports the intruder in each frame in which it sees him. Between two reports he still counts as
// seen. Otherwise each report would begin a new search, and the guards would never set off.
static constexpr float kReportTime = 1.0f;

// Life

AIZoneContext::AIZoneContext(AIZone& owner)
    : zone(owner),
      zoneName(owner.GetZoneResource() ? owner.GetZoneResource()->GetZoneName() : VString()),
      covers(std::make_unique<AICoverMgr>(owner)),
      camperBoxes(std::make_unique<AICamperBoxMgr>(owner)),
      waypoints(std::make_unique<AIWaypointMgr>(owner)),
      linesOfFire(std::make_unique<AILineOfFireRegistry>(*this)),
      requests(std::make_unique<AIZoneRequestQueue>()),
      quips(std::make_unique<AIQuipMgr>(clock))
{
  if (const AIBTLib* library = AIBTLib::Get())
  {
    library->CreateRegulators(regulators);
    library->CreateGates(gates);
    // The gates must exist by now, because the gate-syncs are built from them.
    library->CreateGateSyncs(gates, gateSyncs);
  }
}

AIZoneContext::~AIZoneContext()
{
  AIGateSync::DestroyAll(gateSyncs);  // gate-syncs refer to gates, so they go first
}

// Reads the tables for the search waypoints of the zone.
class AIZone::WaypointLoadTask : public VThreadedTask
{
public:
  WaypointLoadTask(VString fileName, std::vector<int64_t> ids) : m_FileName(std::move(fileName))
  {
    m_Tables.ids = std::move(ids);
  }
  // Runs on a worker thread and writes only to the task's own members. The zone reads them after
  // IsFinished returns true, so they need no lock.
  void Run() override { m_Tables.LoadTables(m_FileName.AsChar(), m_Error); }

  VString m_FileName;
  AIWaypointTables m_Tables;
  VString m_Error;
};

static std::vector<AIZone*> g_Zones;  // in order of creation

// m_Context is the last member of the class, so m_ZoneResource is already set when the constructor
// of AIZoneContext asks this zone for its resource and name. Keep that order of declaration.
AIZone::AIZone(ZoneResource* zone)
    : m_ZoneResource(zone),
      m_ThreatPropagationCountdown(kThreatPropagationTime),
      m_Context(*this)
{
  g_Zones.push_back(this);
}

// Guards and jobs are detached here, in the body, while m_Context and its gates, regulators and
// managers still exist. The members are destroyed only afterwards.
AIZone::~AIZone()
{
  std::erase(g_Zones, this);
  // RemoveAI erases the guard from m_AIs, so each pass takes the new last entry until none is
  // left.
  while (!m_AIs.empty())
    RemoveAI(*m_AIs.back());
  // The loop relies on LeaveZone to take the job out of m_PendingJobs. Otherwise it would not end.
  while (!m_PendingJobs.empty())
    m_PendingJobs.begin()->first->LeaveZone();
  for (const VSmartPtr<VisParticleEffect_cl>& effect : m_Context.particleEffects)
  {
    effect->SetVisible(false);
    effect->SetFinished();
  }
  // The worker thread may still be writing to the task, which is freed together with this zone.
  if (m_WaypointLoadTask)
    Vision::GetThreadManager()->WaitForTask(m_WaypointLoadTask.get());
}

// The main layer, which has no resource, always counts as shown, and so does every zone as long as
// there is no current one.
bool AIZone::IsShown() const
{
  const ZoneSceneManager* scene = ZoneSceneManager::Get();
  const ZoneResource* current = scene ? scene->GetCurrentZone() : nullptr;
  return !current || !m_ZoneResource ||
         scene->GetNeighbourState(current, m_ZoneResource) == NeighbourState::SameOrShown;
}

// Returns the first match in order of creation. When the scene manager is missing or reports no
// current zone, the match is the zone without a resource, that is, the main layer.
AIZone* AIZone::GetCurrent()
{
  const auto zone = std::ranges::find_if(g_Zones, &AIZone::IsCurrentZone);
  return zone == g_Zones.end() ? nullptr : *zone;
}

bool AIZone::IsCurrentZone() const
{
  const ZoneSceneManager* scene = ZoneSceneManager::Get();
  return m_ZoneResource == (scene ? scene->GetCurrentZone() : nullptr);
}

// If the navigation mesh is not there yet, covers and sector have to wait for a later call of
// OnNavMeshLoaded.
void AIZone::OnZoneLoaded()
{
  m_Context.camperBoxes->AssignSpots();
  m_Context.pillarArena.SetUp();
  if (GetSceneNavMesh())
    OnNavMeshLoaded();
}

void AIZone::OnNavMeshLoaded()
{
  m_Context.covers->Rebuild();
  FindNavMeshSector();
}

// Finds the sector that bears the zone's name, regardless of case; the first match wins. Without a
// match the sector keeps its value, which is -1 at the start, and FindLKPArea then accepts nodes
// of all sectors.
void AIZone::FindNavMeshSector()
{
  const NavMeshContainer* mesh = GetSceneNavMesh();
  for (int i = 0; mesh && i < mesh->GetSectorCount(); ++i)
  {
    if (CompareNoCase(mesh->GetSector(i)->GetName(), m_Context.zoneName) != 0)
      continue;
    m_Context.sector = i;
    return;
  }
}

// The first call schedules the task, later calls return true until it has finished, and the call
// after that hands the tables over and returns false. A zone without waypoints never starts a
// task.
bool AIZone::PollWaypointLoadTask()
{
  constexpr int kPriority = 2;
  if (!m_WaypointLoadTask)
  {
    std::vector<int64_t> ids = m_Context.waypoints->GetWaypointIDs();
    if (m_HasLoadedWaypoints || ids.empty())
      return false;
    const VString name = FormatString("waypoints.%s.xml", m_Context.zoneName.AsChar());
    const VString& folder = VaelGame::Get()->m_SceneFolder;
    // With the folder "Scenes/Port" and the zone "Yard" the task reads
    // "Scenes/Port/waypoints.Yard.xml". Without a folder the name stands alone.
    m_WaypointLoadTask =
        std::make_unique<WaypointLoadTask>(folder.IsEmpty() ? name : folder + "/" + name, std::move(ids));
    Vision::GetThreadManager()->ScheduleTask(m_WaypointLoadTask.get(), kPriority);
  }
  if (!m_WaypointLoadTask->IsFinished())
    return true;
  // An error only leads to a warning. The tables are handed over as they are and the zone counts
  // as loaded, so the file is not tried again.
  if (!m_WaypointLoadTask->m_Error.IsEmpty())
    VisError_cl::Warning("%s", m_WaypointLoadTask->m_Error.AsChar());
  m_Context.waypoints->SetTables(std::move(m_WaypointLoadTask->m_Tables));
  m_WaypointLoadTask.reset();
  m_HasLoadedWaypoints = true;
  return false;
}

bool AIZone::HasRunningJobs() const
{
  return std::ranges::any_of(m_PendingJobs, [](const auto& entry) { return !entry.first->IsDone(); });
}

// Jobs that have not begun are skipped, because they may be held back, for instance by a loading screen.
void AIZone::EndJobs()
{
  // A job that is already running is not cut short; the loop below blocks the calling thread until
  // it is done. The entries stay in m_PendingJobs.
  for (const auto& [job, frame] : m_PendingJobs)
    VaelGame::Get()->GetAsyncManager().Skip(*job);
  while (HasRunningJobs())
    VSleep(1);
}

// Guards

static bool IsActive(const AIContext* ai)
{
  return ai->enemy->IsActive();
}

// The guard must not be in the list yet, since duplicates are not checked. Its zone pointer leads
// into this object, so it has to be cleared by RemoveAI before the zone is gone.
void AIZone::AddAI(AIContext& ai)
{
  m_AIs.push_back(&ai);
  ai.zone = &m_Context;
}

// The behaviour tree is released first, because its nodes refer to the zone's gates and regulators.
void AIZone::RemoveAI(AIContext& ai)
{
  if (ai.behaviorTree)
    ai.behaviorTree->Release();
  std::erase(m_AIs, &ai);
  // This list holds plain pointers too, and it is rebuilt only while the zone is the current one.
  std::erase(m_Reinforcements, &ai);
  ReleaseHoldings(ai);
  ai.zone = nullptr;
}

// Asks every tactic, regulator, gate and debug tag without checking first whether the guard is in
// it, so these calls must accept a guard that they don't know. The guard itself stays in m_AIs.
void AIZone::ReleaseHoldings(AIContext& ai)
{
  m_Context.linesOfFire->RemoveLinesOfAI(ai);
  m_Context.requests->RemoveAllOfAI(ai);
  for (const std::unique_ptr<AITacticInstance>& tactic : m_Context.tactics)
    tactic->RemoveAI(ai);
  for (const auto& [name, regulator] : m_Context.regulators)
    regulator->Leave(ai);
  for (const auto& [name, gate] : m_Context.gates)
    gate->Leave(ai);
  for (auto& [name, guards] : m_Context.debugTags)
    guards.Leave(ai);
}

bool AIZone::GetDistanceToNearestAI(const hkvVec3& position, float* distance) const
{
  // FLT_MAX stands for "no active guard found". In that case the caller's distance is left
  // untouched.
  float nearest = FLT_MAX;
  for (const AIContext* ai : m_AIs)
  {
    if (IsActive(ai))
      nearest = std::min(nearest, ai->enemy->GetPosition().GetDistanceTo(position));
  }
  if (nearest == FLT_MAX)
    return false;
  if (distance)
    *distance = nearest;
  return true;
}

// A move in progress takes precedence over a destination that has only been requested. The guard's
// own position counts only when there is neither.
hkvVec3 AIZone::GetOccupiedPosition(const AIContext& ai, bool* isCurrent)
{
  const AIKnowledge& knowledge = *ai.knowledge;
  if (isCurrent)
    *isCurrent = !knowledge.moving && !knowledge.hasRequestDestination;
  return knowledge.moving                  ? knowledge.moveDestination
         : knowledge.hasRequestDestination ? knowledge.requestDestination
                                           : ai.enemy->GetPosition();
}

// Leaves out the requester and inactive guards. A guard on its way is entered at its destination,
// so that the place it is heading for counts as taken.
void AIZone::CollectOtherAIs(AIPositionSnapshot& snapshot, const AIContext& requester) const
{
  for (const AIContext* ai : m_AIs)
  {
    if (ai == &requester || !IsActive(ai))
      continue;
    bool isStanding = false;
    const hkvVec3 position = GetOccupiedPosition(*ai, &isStanding);
    snapshot.m_Others.push_back({position, AIPositionSnapshot::Body(*ai->enemy), isStanding});
  }
}

// Guards that came from other zones keep their behaviour trees as they are.
void AIZone::ResetBehaviorTrees()
{
  // The loop walks a copy, so it stays valid even if a reset changes m_AIs.
  const std::vector<AIContext*> guards(m_AIs.begin(), m_AIs.end());
  for (AIContext* ai : guards)
  {
    if (ai->enemy->IsInHomeZone())
      ai->behaviorTree->Reset();
  }
}

// The threat

static float GetAimHeight(const VisBaseEntity_cl* entity)
{
  // The two round ends add twice the radius to the capsule's height. Height 120 and radius 30 make
  // 180, so guards aim at 135 on an upright avatar, but at the full 180 if a sneaking one had that
  // capsule. Anything that isn't an avatar gets 0 and is aimed at directly at its position.
  constexpr float kUprightFactor = 0.75f;  // height of the chest as a part of an upright body
  const auto* avatar = VCast<const Avatar>(entity);
  if (!avatar || !avatar->GetController())
    return 0.0f;
  const CapsuleRecord capsule = avatar->GetCapsule();
  return (capsule.height + 2.0f * capsule.radius) * (avatar->GetMoveType() == MOVE_SNEAK ? 1.0f : kUprightFactor);
}

// The entity must not be null. Each call fills the report countdown again, which keeps the threat
// valid in UpdateThreat although no guard perceives it.
void AIZone::SetTarget(VisBaseEntity_cl* entity)
{
  AIZoneTargetInfo& info = m_Context.reportedThreat;
  info.valid = true;
  info.threatPosition = entity->GetPosition();
  info.threatTime = info.lkpTime = m_Context.clock;
  info.threatAimHeight = GetAimHeight(entity);
  m_ReportCountdown = kReportTime;
}

void AIZone::TakeThreatFromAI(const AIContext& ai)
{
  const AIKnowledge& knowledge = *ai.knowledge;
  AIZoneTargetInfo& info = m_Context.reportedThreat;
  // Only a newer sighting replaces the stored one. When several guards report, the latest wins,
  // and repeating the same sighting changes nothing.
  if (knowledge.seen.threatFullySeenTime <= info.threatTime)
    return;
  info.threatTime = knowledge.seen.threatFullySeenTime;
  info.threatPosition = knowledge.seen.threatPos;
  info.threatMotion = knowledge.seen.threatMotion;
  info.threatAimHeight = knowledge.seen.threatAimHeight;
  info.threatHeight = knowledge.seen.threatHeight;
  // The guard no longer perceives the threat fully, so the position just stored becomes the LKP at
  // once. SetLKP also fills the hostile timer.
  if (knowledge.avatarAwareness != 1.0f)
    return SetLKP(kAILKPSourceType_Avatar);
  info.valid = true;
  m_HostileTimer = ai_zoneHostileTimerDuration;
}

// Callers must store threatPosition first, because the waypoint search and FindLKPArea both start
// from it.
void AIZone::SetLKP(AILKPSourceType type)
{
  AIZoneTargetInfo& info = m_Context.reportedThreat;
  info.lkpTime = m_Context.clock;
  info.valid = false;
  info.lkpSourceType = type;
  // Allows StartSearchCountdown to take effect again, as each new LKP begins a new search.
  m_SearchCountdownState = kAISearchCountdown_StartPending;
  for (AIContext* ai : m_AIs)
    ai->knowledge->events[kAIEventType_LKPGotUpdated] = true;
  m_Context.waypoints->StartSearchAt(info.threatPosition);
  m_HostileTimer = ai_zoneHostileTimerDuration;
  FindLKPArea();
}

void AIZone::ClearLKP()
{
  m_Context.reportedThreat.lkpSourceType = kAILKPSourceType_Invalid;
  m_Context.reportedThreat.lkpTime = 0.0f;
}

void AIZone::ResetHostility()
{
  ClearLKP();
  m_Context.reportedThreat.valid = false;
  // A zone that is already calm keeps its idleStartTime, because CalmDown would set it to the
  // present.
  if (m_HostileTimer > 0.0f)
    CalmDown();
}

// Collects the centres of navigation-mesh nodes that are connected to the LKP and lie in a ring around it.
void AIZone::FindLKPArea()
{
  // The search radius only serves to find a mesh node near the LKP. The other two bound the ring
  // from which positions are collected.
  constexpr float kSearchRadius = 500.0f, kInnerRadius = 500.0f, kOuterRadius = 1200.0f;
  AIZoneTargetInfo& info = m_Context.reportedThreat;
  info.lkpArea.clear();
  // Set even if no node is found. Serialize takes a radius above 0 as the sign that an area has to
  // be rebuilt after loading.
  info.lkpAreaRadius = kOuterRadius;
  const NavMeshContainer* mesh = GetSceneNavMesh();
  const GlobalNodeID start = mesh ? mesh->searchNearestPoint(info.threatPosition, kSearchRadius).node : GlobalNodeID();
  if (!start.IsValid())
    return;

  // Nodes are marked when they are queued and not when they are visited. A node with several
  // neighbours in the queue is therefore added just once.
  std::vector<bool> isQueued(mesh->GetNodes().size(), false);
  std::deque<const NavMeshNode*> queue;
  const auto add = [&](GlobalNodeID id) {
    if (!id.IsValid() || isQueued[mesh->GetIndex(id)])
      return;
    isQueued[mesh->GetIndex(id)] = true;
    queue.push_back(mesh->FindNode(id));
  };
  for (add(start); !queue.empty(); queue.pop_front())
  {
    const NavMeshNode& node = *queue.front();
    const float distance = node.middle.GetDistanceTo(info.threatPosition);
    const bool isInZone = m_Context.sector < 0 || static_cast<int>(node.id.GetSectorIndex()) == m_Context.sector;
    // A node that is too far away or in another sector also ends its branch, since its neighbours
    // are not queued. A node at 300 is passed through but not collected, one at 800 is collected,
    // and one at 1300 is dropped. If the start node fails this test, the area stays empty.
    if (!isInZone || distance > kOuterRadius)
      continue;
    if (distance >= kInnerRadius)
      info.lkpArea.push_back(node.middle);
    std::ranges::for_each(node.neighbours, add);
  }
}

// One hostile guard decides the result at once, while a suspicious one is only remembered, because
// a hostile one may follow. Unlike HasHostileAI, this doesn't ask whether a guard is active.
int AIZone::GetAlarmOfGuards() const
{
  int alarm = AwarenessRadar::Normal;
  for (const AIContext* ai : m_AIs)
  {
    if (ai->knowledge->state.type == kAIStateType_Hostile)
      return AwarenessRadar::Hostile;
    if (ai->knowledge->state.type == kAIStateType_Suspicious)
      alarm = AwarenessRadar::Suspicious;
  }
  return alarm;
}

static bool PerceivesThreat(const AIContext* ai)
{
  // Only full awareness counts; a guard at 0.99 does not perceive the threat yet.
  return ai->knowledge->avatarAwareness == 1.0f;
}

// Hostile takes precedence over aware. A suspicious guard whose awareness is below 1 leaves the
// level at normal.
AIAlertLevel AIZone::GetAlertLevel() const
{
  if (GetAlarmOfGuards() == AwarenessRadar::Hostile)
    return kAIAlertLevel_Hostile;
  return std::ranges::any_of(m_AIs, PerceivesThreat) ? kAIAlertLevel_Aware : kAIAlertLevel_Normal;
}

void AIZone::MarkAIsNearTeleport(const hkvVec3& position)
{
  constexpr float kMaxDistance = 100.0f;
  for (const AIContext* ai : m_AIs)
  {
    // A guard counts as a witness if it is fully aware and last saw the threat within 100 units of
    // the given position.
    if (IsActive(ai) && ai->knowledge->avatarAwareness >= 1.0f &&
        ai->knowledge->seen.threatPos.GetDistanceTo(position) <= kMaxDistance)
      ai->knowledge->events[kAIEventType_AvatarTeleportWitnessed] = true;
  }
}

// The first guard to call this after a new LKP sets the time. Calls while the countdown runs or
// after it has expired are ignored until SetLKP makes it pending again.
void AIZone::StartSearchCountdown(float seconds)
{
  if (m_SearchCountdownState != kAISearchCountdown_StartPending)
    return;
  m_SearchCountdownState = kAISearchCountdown_Running;
  m_SearchCountdown = seconds;
}

void AIZone::AddHackedTerminal(VisBaseEntity_cl* entity)
{
  std::vector<VWeakPtr<VisBaseEntity_cl>>& terminals = m_Context.pillarArena.hackedTerminals;
  // Null is ignored, and a terminal that is hacked again is not listed twice.
  if (entity && std::ranges::find(terminals, entity, &VWeakPtr<VisBaseEntity_cl>::Get) == terminals.end())
    terminals.emplace_back(entity);
}

void AIZone::SetSensorModification(const char* name)
{
  if (const AISensorModification* modification = FindAISensorModification(name))
    m_SensorModification = modification;
}

// The frame

void AIZone::Update()
{
  const float seconds = Vision::GetTimer()->GetTimeDifference();
  // Advanced first, so that every time stamp taken during this update already carries the new
  // time.
  m_Context.clock += seconds;
  UpdateThreat(seconds);
  if (IsCurrentZone())
    UpdateReinforcements();
  UpdateSearchCountdown(seconds);
  m_KnownCorpses.PurgeDead();
  m_Context.requests->Update();
  m_Context.waypoints->Update();
  m_Context.linesOfFire->Update();
  UpdateTacticInstances(m_Context.tactics);
  AIGateSync::RefreshAll(m_Context.gateSyncs);
  // Drops terminals whose entity no longer exists. DebugDraw below uses the remaining ones without
  // a check, so this has to come first.
  std::erase_if(m_Context.pillarArena.hackedTerminals, [](const auto& terminal) { return !terminal; });
  if (AwarenessRadar* radar = GetAwarenessRadar())
    ReportToRadar(*radar);
  DebugDraw();
}

bool AIZone::HasHostileAI() const
{
  return std::ranges::any_of(
      m_AIs, [](const AIContext* ai) { return IsActive(ai) && ai->knowledge->state.type == kAIStateType_Hostile; });
}

// The steps build on each other: a lost threat becomes an LKP, a zone without a hostile guard
// calms down, a lasting sighting alarms the zone, and only then may the hostile timer run.
void AIZone::UpdateThreat(float seconds)
{
  AIZoneTargetInfo& info = m_Context.reportedThreat;
  const bool isHostile = HasHostileAI();
  const bool isPerceived =
      std::ranges::any_of(m_AIs, [](const AIContext* ai) { return IsActive(ai) && PerceivesThreat(ai); });
  // Clamped to exactly 0, which the comparison below needs: 0.01 left minus a frame of 0.016 gives
  // 0 and not a negative number.
  m_ReportCountdown = std::max(m_ReportCountdown - seconds, 0.0f);
  if (!isPerceived && m_ReportCountdown == 0.0f && info.valid)
    SetLKP(kAILKPSourceType_Avatar);
  // Comes after SetLKP, which has just filled the timer. Without an active hostile guard the timer
  // is back at 0 in the same frame, so the countdown below only runs while a guard is hostile.
  if (!isHostile && m_HostileTimer > 0.0f)
    CalmDown();

  bool isArmed = false;
  if (isPerceived && isHostile)
    isArmed = PropagateThreat(seconds);
  else
    m_ThreatPropagationCountdown = kThreatPropagationTime;

  // While the threat is valid there is no LKP and the hostile timer stands still. It runs only
  // after the threat has been lost.
  if (info.valid)
    info.lkpSourceType = kAILKPSourceType_Invalid;
  else if (m_HostileTimer > 0.0f && !isArmed)
  {
    // The timer runs at a different rate in a zone that the player has left. With a factor of 3,
    // one second takes off 3.
    m_HostileTimer -= seconds * (IsCurrentZone() ? 1.0f : ai_zoneHostileTimerDurationSpeedUpForDifferentZone);
    if (m_HostileTimer <= 0.0f)
      CalmDown();
  }
}

void AIZone::CalmDown()
{
  m_HostileTimer = 0.0f;
  m_Context.idleStartTime = m_Context.clock;
}

// Alarms the zone when a hostile guard has seen the threat for some time, unless the player starts an instant kill
// before. Returns true if the zone is alarmed.
bool AIZone::PropagateThreat(float seconds)
{
  // Only pauses the countdown: the time left is kept and goes on from there when no guard awaits
  // the kill any more.
  if (std::ranges::any_of(m_AIs,
                          [](const AIContext* ai) { return IsActive(ai) && ai->knowledge->isAwaitingInstantKill; }))
    return false;
  if (m_ThreatPropagationCountdown > 0.0f)
  {
    Avatar* avatar = VaelGame::Get()->m_Avatar;
    // The boost is a percentage. A value of 50 makes the countdown run 1.5 times as fast, so 2
    // seconds pass in about 1.33.
    const float boost = avatar ? avatar->GetSkillManager().GetValue("difficulty_threat_propagation_boost", 0.0f) : 0.0f;
    m_ThreatPropagationCountdown -= seconds * (1.0f + boost * 0.01f);
  }
  if (m_ThreatPropagationCountdown > 0.0f)
    return false;
  // The countdown stays at or below 0 while the sighting lasts, so the timer is filled again in
  // every frame until then.
  m_HostileTimer = ai_zoneHostileTimerDuration;
  return true;
}

void AIZone::UpdateReinforcements()
{
  const VaelStageState* stage = GetStageOfZone(m_ZoneResource);
  // Rebuilt in each update, even when no guard is hostile, so that HasPendingReinforcements can
  // also answer in a calm zone.
  m_Reinforcements.clear();
  for (AIContext* ai : m_AIs)
  {
    if (ai->enemy->GetState() != kEnemyState_Deactivated || !ai->enemy->m_IsReinforcementFutzi)
      continue;
    const VString layer = ZoneSceneManager::Get()->GetObjectLayerName(ai->enemy);
    // A guard without a layer is always eligible, but one on a layer only if that is the child
    // layer of the zone's present stage. If there is no stage, just the guards without a layer
    // remain.
    if (layer.IsEmpty() || (stage && stage->m_ChildLayer.EqualsI(layer)))
      m_Reinforcements.push_back(ai);
  }
  if (!HasHostileAI())
    return;
  for (const AIContext* ai : m_Reinforcements)
  {
    ai->enemy->SetActive(true, true);
    ai->enemy->ShowEquipment(true);  // shows the guard and its weapon
  }
}

void AIZone::UpdateSearchCountdown(float seconds)
{
  if (m_SearchCountdownState != kAISearchCountdown_Running)
    return;
  m_SearchCountdown -= seconds;
  // The state stays expired until SetLKP makes it pending again.
  if (m_SearchCountdown <= 0.0f)
    m_SearchCountdownState = kAISearchCountdown_Expired;
}

void AIZone::ReportToRadar(AwarenessRadar& radar) const
{
  for (const AIContext* ai : m_AIs)
    ai->sensor->ReportToAwarenessRadar(radar);
}

// Saved games

void AIZone::Serialize()
{
  VaelSaveGame& stream = *GetSaveStream();
  AIZoneTargetInfo& info = m_Context.reportedThreat;
  // The same calls write and read, so their order is the format of the saved data. A field that is
  // added or moved changes it for both directions.
  stream.Exchange(info.valid);
  stream.Exchange(info.threatPosition);
  stream.Exchange(info.threatMotion);
  stream.Exchange(info.threatAimHeight);
  stream.Exchange(info.threatHeight);
  stream.Exchange(info.threatTime);
  SaveGameExchangeEnum(info.lkpSourceType);
  stream.Exchange(info.lkpTime);
  stream.Exchange(info.lkpAreaRadius);
  m_Context.waypoints->Serialize();
  stream.IsWriting() ? m_KnownCorpses.Save() : m_KnownCorpses.Load();
  stream.Exchange(m_HostileTimer);
  stream.Exchange(m_ThreatPropagationCountdown);
  stream.Exchange(m_SearchCountdown);
  SaveGameExchangeEnum(m_SearchCountdownState);
  stream.Exchange(m_Context.clock);
  stream.Exchange(m_Context.idleStartTime);
  AISerializeEntityRefList(m_Context.pillarArena.hackedTerminals);
  m_Context.quips->Serialize();
  // The name is stored, since a pointer would mean nothing in a later session. It is looked up
  // again after loading.
  VString modification = m_SensorModification ? m_SensorModification->name : VString();
  stream.Exchange(modification);
  if (stream.IsWriting())
    return;
  // Cleared first, because SetSensorModification ignores a name that it doesn't know and the
  // modification from before loading would remain.
  ClearSensorModification();
  SetSensorModification(modification.AsChar());
  // The area itself is not saved. It is computed again from the loaded threatPosition, which must
  // have been read by now.
  if (info.lkpAreaRadius > 0.0f)
    FindLKPArea();
}
