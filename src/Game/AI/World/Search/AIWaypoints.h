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

// A place where guards look for a player that they have lost.
class AIWaypoint : public VaelBaseEntity
{
  V_DECLARE_CLASS

public:
  bool PrepareResources() override;
  void DeInitFunction() override;
  void Serialize(VArchive& archive) override;

  int GetIndex() const { return m_Index; }  // in its manager; -1 without one
  AIWaypointMgr* GetManager() const { return m_Manager; }
  void DebugDraw(VColorRef color) const;

private:
  friend class AIWaypointMgr;
  int m_Index = -1;
  AIWaypointMgr* m_Manager = nullptr;
  bool m_IsRegistered = false;
};

// Which waypoints see each other, and how far apart they are on foot. The level's build writes them into
// "waypoints.<zone>.xml". Both tables are symmetric; one row for each waypoint, in the order of the IDs.
struct AIWaypointTables
{
  // Reads the file, on any thread. Returns false with the reason, and keeps what it has read up to there.
  bool LoadTables(const char* fileName, VString& errorText);

  std::vector<int64_t> ids;
  std::vector<bool> visibility;
  std::vector<float> reachability;  // a negative distance means that there is no way
};

// The search waypoints of a zone. The build computes which of them see each other and how far apart they are. From that
// the manager keeps, for each waypoint, the probability that the threat is there.
class AIWaypointMgr : public IVisCallbackHandler_cl
{
public:
  explicit AIWaypointMgr(AIZone& zone);
  ~AIWaypointMgr() override;
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  static AIWaypointMgr* GetCurrent();  // of the zone that the player is in; or null

  std::vector<int64_t> GetWaypointIDs() const;
  void SetTables(AIWaypointTables tables);  // waypoints that come later count as unreachable
  void Update();

  // Waypoints; all but the first two may return null
  int GetWaypointCount() const { return static_cast<int>(m_Entries.size()); }
  AIWaypoint* GetWaypoint(int index) const { return GetEntry(index).waypoint; }
  AIWaypoint* FindWaypointByUniqueID(int64_t id) const;
  AIWaypoint* FindNearestWaypoint(const hkvVec3& position) const;
  AIWaypoint* GetRandomFarWaypoint(const hkvVec3& position) const;  // at least 1000 away
  void CollectFreeWaypoints(const AIPositionSnapshot& snapshot, std::vector<AIWaypoint*>& waypoints) const;

  // The tables, by index
  bool CanSee(int from, int to) const;
  float GetPathDistance(int from, int to) const;  // negative when there is no way

  // The search
  void StartSearchAt(const hkvVec3& position);  // the threat was last known to be there
  void InitProbabilityDistribution();
  float GetProbability(int index) const { return GetEntry(index).probability; }  // that the threat is there
  void SetProbability(const AIWaypoint& waypoint, float probability);
  void DistributeProbability(const AIWaypoint& waypoint);  // a guard looks around from there
  AIWaypoint* ChooseNextSearchWaypoint(const AIContext& ai, const AIWaypoint& current) const;  // or null
  bool IsEveryWaypointVisited() const { return m_IsEveryWaypointVisited; }
  void Serialize();  // how far it is, through the current save stream

  static void RegisterConsoleCommands();

private:
  struct Entry
  {
    AIWaypoint* waypoint;
    int row = -1;              // in the tables; -1 without one
    float probability = 0.0f;  // that the threat is there
    float lastSeen = 0.0f;     // on the zone's clock
    bool isVisited = false;
  };
  const Entry& GetEntry(int index) const { return m_Entries[static_cast<size_t>(index)]; }
  float GetClock() const;
  int GetTableCell(int from, int to) const;  // -1 without one
  void RemoveWaypoint(AIWaypoint& waypoint);
  float GetNearness(int from, int to) const;  // the inverse of the distance

  // Debugging
  struct Console;
  static void RegisterSearchVariables();
  static bool ShowPathDistanceRatings(float duration);
  void DebugDraw() const;
  void DrawPairs() const;
  AIWaypoint* FindWaypointBeforeCamera() const;  // or null

  AIZone& m_Zone;
  AIVector<Entry> m_Entries;
  AIWaypointTables m_Tables;
  bool m_IsEveryWaypointVisited = true;
};
