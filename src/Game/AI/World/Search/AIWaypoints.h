#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Color.h"
#include "Game/AI/local/AIMemory/AIMemAlloc.h"
#include "Game/Entities/VaelBaseEntity.h"

#include <vector>

class AIPositionSnapshot;
class AIWaypointMgr;
class AIZone;
struct AIContext;

// A place that guards search for a player whom they have lost.
class AIWaypoint : public VaelBaseEntity
{
  V_DECLARE_CLASS

public:
  bool PrepareResources() override;
  void DeInitFunction() override;
  void Serialize(VArchive& archive) override;

  int GetIndex() const { return m_Index; }  // index in its manager; -1 without a manager
  AIWaypointMgr* GetManager() const { return m_Manager; }
  void DebugDraw(VColorRef color) const;

private:
  friend class AIWaypointMgr;
  int m_Index = -1;
  AIWaypointMgr* m_Manager = nullptr;
  bool m_IsRegistered = false;
};

// Tells which waypoints see each other, and how long the paths between them are. The level's build writes the tables
// into "waypoints.<zone>.xml". Both are symmetric, with one row for each waypoint in the order of the IDs.
struct AIWaypointTables
{
  // May be called from any thread. Returns false with the reason on an error, and keeps the values that it has read
  // before.
  bool LoadTables(const char* fileName, VString& errorText);

  std::vector<int64_t> ids;
  std::vector<bool> visibility;
  std::vector<float> reachability;  // length of the path; negative if there is none
};

// The search waypoints of a zone. For each of them, the manager keeps the probability that the threat is there. It
// calculates that from the tables, which tell which waypoints see each other and how far apart they are.
class AIWaypointMgr : public IVisCallbackHandler_cl
{
public:
  explicit AIWaypointMgr(AIZone& zone);
  ~AIWaypointMgr() override;
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  static AIWaypointMgr* GetCurrent();  // the manager of the zone in which the player is; null if there is none

  std::vector<int64_t> GetWaypointIDs() const;
  void SetTables(AIWaypointTables tables);  // waypoints that are added later count as unreachable
  void Update();

  // Waypoints. All functions except the first two may return null.
  int GetWaypointCount() const { return static_cast<int>(m_Entries.size()); }
  AIWaypoint* GetWaypoint(int index) const { return GetEntry(index).waypoint; }
  AIWaypoint* FindWaypointByUniqueID(int64_t id) const;
  AIWaypoint* FindNearestWaypoint(const hkvVec3& position) const;
  AIWaypoint* GetRandomFarWaypoint(const hkvVec3& position) const;  // chooses one at a distance of at least 1000
  void CollectFreeWaypoints(const AIPositionSnapshot& snapshot, std::vector<AIWaypoint*>& waypoints) const;

  // The tables, by index
  bool CanSee(int from, int to) const;
  float GetPathDistance(int from, int to) const;  // negative if there is no path

  // The search
  void StartSearchAt(const hkvVec3& position);  // the position is the threat's last known position
  void InitProbabilityDistribution();
  // Probability that the threat is at the waypoint.
  float GetProbability(int index) const { return GetEntry(index).probability; }
  void SetProbability(const AIWaypoint& waypoint, float probability);
  void DistributeProbability(const AIWaypoint& waypoint);  // called when a guard looks around from the waypoint
  AIWaypoint* ChooseNextSearchWaypoint(const AIContext& ai, const AIWaypoint& current) const;  // null if there is none
  bool IsEveryWaypointVisited() const;
  void Serialize();  // reads or writes the search's progress in the current save stream

  static void RegisterConsoleCommands();

private:
  struct Entry
  {
    AIWaypoint* waypoint;
    int row = -1;              // row in the tables; -1 if it has none
    float probability = 0.0f;  // probability that the threat is here
    float lastSeen = 0.0f;     // time on the zone's clock
    bool isVisited = false;
  };
  const Entry& GetEntry(int index) const { return m_Entries[static_cast<size_t>(index)]; }
  float GetClock() const;
  int GetTableCell(int from, int to) const;  // -1 if there is none
  void RemoveWaypoint(AIWaypoint& waypoint);
  float GetNearness(int from, int to) const;  // the inverse of the path's length

  // Debugging
  struct Console;
  static void RegisterSearchVariables();
  static bool ShowPathDistanceRatings(float duration);
  void DebugDraw() const;
  void DrawPairs() const;
  AIWaypoint* FindWaypointBeforeCamera() const;  // null if there is none

  AIZone& m_Zone;
  AIVector<Entry> m_Entries;
  AIWaypointTables m_Tables;
};
