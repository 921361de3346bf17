/*
 * Tracks a zone's waypoints and spreads over them the probability that a lost threat is there.
 * Waypoints announce themselves through two global callbacks, and the manager of their zone enters
 * them in its list, where the index is the position. SetTables then ties each entry to its table
 * row by unique ID, which the distances and views need. A search begins with StartSearchAt, goes
 * on with DistributeProbability at each look around, and asks ChooseNextSearchWaypoint where to
 * go.
 */
#include "Game/AI/World/Search/AIWaypoints.h"

#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/PositionSnapshot.h"
#include "Game/App/GameModule.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/Zones/ZoneResource.h"

#include <algorithm>
#include <cmath>
#include <utility>

V_DEFINE_CLASS(AIWaypoint, VaelBaseEntity, GameModule);
V_REGISTER_VARIABLES(AIWaypoint, VaelBaseEntity_BuildVarList, "");

// Waypoints

bool AIWaypoint::PrepareResources()
{
  m_IsRegistered = true;
  ObjectCallbackData data(&g_Callbacks.OnAIWaypointAdded, this);
  g_Callbacks.OnAIWaypointAdded.TriggerCallbacks(&data);
  return false;
}

void AIWaypoint::DeInitFunction()
{
  // Announces the removal only if PrepareResources has announced the waypoint, and does so before
  // the base class cleans up.
  if (m_IsRegistered)
  {
    ObjectCallbackData data(&g_Callbacks.OnAIWaypointRemoved, this);
    g_Callbacks.OnAIWaypointRemoved.TriggerCallbacks(&data);
  }
  VaelBaseEntity::DeInitFunction();
  m_IsRegistered = false;
}

void AIWaypoint::Serialize(VArchive& archive)
{
  VaelBaseEntity::Serialize(archive);
  archive.ExchangeVersion(4);
}

// The manager

static std::vector<AIWaypointMgr*> g_WaypointMgrs;  // in the order of their creation

AIWaypointMgr::AIWaypointMgr(AIZone& zone) : m_Zone(zone)
{
  g_Callbacks.OnAIWaypointAdded.RegisterCallback(this);
  g_Callbacks.OnAIWaypointRemoved.RegisterCallback(this);
  g_WaypointMgrs.push_back(this);
}

AIWaypointMgr::~AIWaypointMgr()
{
  // Taking the last entry leaves nothing to renumber. RemoveWaypoint also clears the waypoint's
  // manager pointer, which would otherwise dangle.
  while (!m_Entries.empty())
    RemoveWaypoint(*m_Entries.back().waypoint);
  std::erase(g_WaypointMgrs, this);
}

AIWaypointMgr* AIWaypointMgr::GetCurrent()
{
  const auto manager =
      std::ranges::find_if(g_WaypointMgrs, [](const AIWaypointMgr* one) { return one->m_Zone.IsCurrentZone(); });
  return manager == g_WaypointMgrs.end() ? nullptr : *manager;
}

void AIWaypointMgr::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  auto& waypoint = static_cast<AIWaypoint&>(*static_cast<ObjectCallbackData*>(data)->m_Object);
  // Each manager hears of the waypoints of all zones. The owner is recognised by m_Manager and not
  // by the zone, so a removal works whatever the parent zone is by then.
  if (waypoint.m_Manager == this && data->m_pSender == &g_Callbacks.OnAIWaypointRemoved)
    return RemoveWaypoint(waypoint);
  const bool isInZone = waypoint.GetParentZone() == m_Zone.GetZoneResource();
  if (waypoint.m_Manager || data->m_pSender != &g_Callbacks.OnAIWaypointAdded || !isInZone)
    return;
  waypoint.m_Index = GetWaypointCount();
  waypoint.m_Manager = this;
  m_Entries.push_back({&waypoint});
}

// The other waypoints keep their rows in the tables.
void AIWaypointMgr::RemoveWaypoint(AIWaypoint& waypoint)
{
  m_Entries.erase(m_Entries.begin() + waypoint.m_Index);
  // The entries behind the gap have moved down by one. After removing index 1 of 4, the former 2
  // and 3 become 1 and 2, so don't keep an index across a removal.
  for (int i = waypoint.m_Index; i < GetWaypointCount(); ++i)
    GetWaypoint(i)->m_Index = i;
  waypoint.m_Index = -1;
  waypoint.m_Manager = nullptr;
}

float AIWaypointMgr::GetClock() const
{
  return m_Zone.GetContext().clock;
}

// Finding waypoints

AIWaypoint* AIWaypointMgr::FindWaypointByUniqueID(int64_t id) const
{
  const auto entry =
      std::ranges::find_if(m_Entries, [&](const Entry& one) { return one.waypoint->GetUniqueID() == id; });
  return entry == m_Entries.end() ? nullptr : entry->waypoint;
}

AIWaypoint* AIWaypointMgr::FindNearestWaypoint(const hkvVec3& position) const
{
  const auto nearest = std::ranges::min_element(
      m_Entries, {}, [&](const Entry& entry) { return (entry.waypoint->GetPosition() - position).GetLengthSquared(); });
  return nearest == m_Entries.end() ? nullptr : nearest->waypoint;
}

AIWaypoint* AIWaypointMgr::GetRandomFarWaypoint(const hkvVec3& position) const
{
  constexpr float kFarDistance = 1000.0f;
  std::vector<AIWaypoint*> waypoints;
  for (const Entry& entry : m_Entries)
  {
    if ((entry.waypoint->GetPosition() - position).GetLengthSquared() >= kFarDistance * kFarDistance)
      waypoints.push_back(entry.waypoint);
  }
  return waypoints.empty() ? nullptr : waypoints[static_cast<size_t>(EngineRand()) % waypoints.size()];
}

void AIWaypointMgr::CollectFreeWaypoints(const AIPositionSnapshot& snapshot, std::vector<AIWaypoint*>& waypoints) const
{
  for (const Entry& entry : m_Entries)
  {
    if (snapshot.IsSpaceFreeOfOthers(entry.waypoint->GetPosition()))
      waypoints.push_back(entry.waypoint);
  }
}

// The tables

std::vector<int64_t> AIWaypointMgr::GetWaypointIDs() const
{
  std::vector<int64_t> ids;
  for (const Entry& entry : m_Entries)
    ids.push_back(entry.waypoint->GetUniqueID());
  return ids;
}

void AIWaypointMgr::SetTables(AIWaypointTables tables)
{
  m_Tables = std::move(tables);
  // Rows follow the order of the IDs in the tables, which may differ from the order of the
  // entries. This also overwrites rows that belonged to earlier tables.
  for (Entry& entry : m_Entries)
  {
    const auto id = std::ranges::find(m_Tables.ids, entry.waypoint->GetUniqueID());
    entry.row = id == m_Tables.ids.end() ? -1 : static_cast<int>(id - m_Tables.ids.begin());
  }
}

int AIWaypointMgr::GetTableCell(int from, int to) const
{
  // The tables are stored row after row: with 10 IDs, row 2 and column 3 give cell 2 * 10 + 3 =
  // 23. Callers don't check the upper bound, so both tables need a value for each pair of IDs.
  const int row = GetEntry(from).row, column = GetEntry(to).row;
  return row >= 0 && column >= 0 ? row * static_cast<int>(m_Tables.ids.size()) + column : -1;
}

bool AIWaypointMgr::CanSee(int from, int to) const
{
  const int cell = GetTableCell(from, to);
  return cell >= 0 && m_Tables.visibility[static_cast<size_t>(cell)];
}

float AIWaypointMgr::GetPathDistance(int from, int to) const
{
  const int cell = GetTableCell(from, to);
  return cell >= 0 ? m_Tables.reachability[static_cast<size_t>(cell)] : -1.0f;
}

// Returns the inverse of the distance. If the tables could not be read, all distances are 0.
float AIWaypointMgr::GetNearness(int from, int to) const
{
  // The limit of 1 prevents a division by 0: a distance of 4 gives 0.25, but 0.5 and 0 give 1. A
  // missing path (-1) also gives 1, the highest nearness, so DistributeProbability and
  // ChooseNextSearchWaypoint drop unreachable waypoints first.
  return 1.0f / std::max(GetPathDistance(from, to), 1.0f);
}

// The search. Whenever a guard looks around at a waypoint, the probability of all waypoints that it sees moves to those
// that it can't see. Near waypoints get more of it, and so do waypoints that nobody has seen for a long time.

static float aiwpm_exponentPathWeightsForDistribution = 1.0f;
// An exponent of 0 turns its factor into 1 and so switches it off; a larger one favours the
// highest shares more.
static float aiwpm_exponentTimeWeightsForDistribution = 1.0f;
static float aiwpm_exponentPathWeightsForAI = 1.0f;
static constexpr float kJustBefore = 0.001f;  // keeps the time since a waypoint was seen above 0

void AIWaypointMgr::RegisterSearchVariables()
{
  new ConsoleFloatVariable(aiwpm_exponentPathWeightsForDistribution, "aiwpm_exponentPathWeightsForDistribution", "",
                           1.0f);
  new ConsoleFloatVariable(aiwpm_exponentTimeWeightsForDistribution, "aiwpm_exponentTimeWeightsForDistribution", "",
                           1.0f);
  new ConsoleFloatVariable(aiwpm_exponentPathWeightsForAI, "aiwpm_exponentPathWeightsForAI", "", 1.0f);
}

void AIWaypointMgr::StartSearchAt(const hkvVec3& position)
{
  const AIWaypoint* nearest = FindNearestWaypoint(position);
  if (!nearest)
    return;
  // The order matters: the old search is cleared, the nearest waypoint gets all the probability,
  // and the look around from there passes it on, provided that the tables let the waypoint see
  // itself.
  InitProbabilityDistribution();
  SetProbability(*nearest, 1.0f);
  DistributeProbability(*nearest);
}

void AIWaypointMgr::InitProbabilityDistribution()
{
  for (Entry& entry : m_Entries)
  {
    entry.probability = 0.0f;
    // All waypoints start with the same time, so at first only the path lengths tell the unseen
    // ones apart.
    entry.lastSeen = GetClock() - kJustBefore;
    entry.isVisited = false;
  }
}

void AIWaypointMgr::SetProbability(const AIWaypoint& waypoint, float probability)
{
  m_Entries[static_cast<size_t>(waypoint.GetIndex())].probability = probability;
}

void AIWaypointMgr::DistributeProbability(const AIWaypoint& waypoint)
{
  const int from = waypoint.GetIndex();
  const float now = GetClock();
  float removed = 0.0f;
  std::vector<int> unseen;
  for (int i = 0; i < GetWaypointCount(); ++i)
  {
    // Waypoints that can't be reached from here keep their probability, time and visited flag.
    if (GetPathDistance(from, i) < 0.0f)
      continue;
    if (!CanSee(from, i))
    {
      unseen.push_back(i);
      continue;
    }
    Entry& entry = m_Entries[static_cast<size_t>(i)];
    removed += std::exchange(entry.probability, 0.0f);
    entry.isVisited = true;
    entry.lastSeen = now - kJustBefore;
  }

  float nearnessSum = 0.0f, timeSum = 0.0f;
  for (const int i : unseen)
  {
    nearnessSum += GetNearness(from, i);
    // The limit is needed because a float loses the subtracted 0.001 once the clock is well above
    // 32768. The time would then be 0, and so might be the sum by which it is divided.
    timeSum += std::max(now - GetEntry(i).lastSeen, kJustBefore);
  }
  std::vector<float> weights;
  float weightSum = 0.0f;
  for (const int i : unseen)
  {
    const float time = std::max(now - GetEntry(i).lastSeen, kJustBefore);
    // Dividing by the sums first lets the exponents act on shares. Path lengths of 100 and 300
    // give 0.75 and 0.25; times of 10 and 30 give 0.25 and 0.75. With exponents of 1, both weights
    // are 0.1875, so each waypoint gets half of the removed probability.
    weights.push_back(std::pow(GetNearness(from, i) / nearnessSum, aiwpm_exponentPathWeightsForDistribution) *
                      std::pow(time / timeSum, aiwpm_exponentTimeWeightsForDistribution));
    weightSum += weights.back();
  }
  if (weightSum <= 0.0f)  // there is no unseen waypoint, or the exponents are too large
    return;
  // Products of shares don't add up to 1, so they are divided by their sum. This keeps the total
  // probability unchanged.
  for (size_t i = 0; i < unseen.size(); ++i)
    m_Entries[static_cast<size_t>(unseen[i])].probability += weights[i] / weightSum * removed;
}

bool AIWaypointMgr::IsEveryWaypointVisited() const
{
  return std::ranges::all_of(m_Entries, &Entry::isVisited);
}

// Loading skips waypoints that no longer exist; new waypoints count as not yet searched.
void AIWaypointMgr::Serialize()
{
  VaelSaveGame& stream = *GetSaveStream();
  std::vector<std::pair<int64_t, Entry>> saved;
  for (const Entry& entry : m_Entries)
    saved.emplace_back(entry.waypoint->GetUniqueID(), entry);
  saved.resize(static_cast<size_t>(stream.ExchangeCount(saved.size(), sizeof(int64_t))));
  for (auto& [id, state] : saved)
  {
    // All four values must pass through the stream in this order, even for a waypoint that is then
    // skipped, or the next record would be read from the wrong place.
    stream.Exchange(id);
    stream.Exchange(state.probability);
    stream.Exchange(state.lastSeen);
    stream.Exchange(state.isVisited);
    const AIWaypoint* waypoint = stream.IsWriting() ? nullptr : FindWaypointByUniqueID(id);
    if (!waypoint)
      continue;
    Entry& entry = m_Entries[static_cast<size_t>(waypoint->GetIndex())];
    entry.probability = state.probability;
    entry.lastSeen = state.lastSeen;
    entry.isVisited = state.isVisited;
  }
}

AIWaypoint* AIWaypointMgr::ChooseNextSearchWaypoint(const AIContext& ai, const AIWaypoint& current) const
{
  const AIPositionSnapshot snapshot(ai);
  const int from = current.GetIndex();
  std::vector<int> candidates;
  float nearnessSum = 0.0f;
  for (int i = 0; i < GetWaypointCount(); ++i)
  {
    if (i == from || GetPathDistance(from, i) < 0.0f || !snapshot.IsSpaceFreeOfOthers(GetWaypoint(i)->GetPosition()))
      continue;
    candidates.push_back(i);
    nearnessSum += GetNearness(from, i);
  }
  const auto best = std::ranges::max_element(candidates, {}, [&](int i) {
    // Path lengths of 200 and 600 give shares of 0.75 and 0.25. With probabilities of 0.2 and 0.5
    // the ratings are 0.15 and 0.125, so the nearer waypoint wins. If all ratings are 0, the first
    // candidate is chosen.
    return std::pow(GetNearness(from, i) / nearnessSum, aiwpm_exponentPathWeightsForAI) * GetEntry(i).probability;
  });
  return best == candidates.end() ? nullptr : GetWaypoint(*best);
}
