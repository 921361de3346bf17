#pragma once

#include "Engine/Scene/TypedEngineObject.h"
#include "Game/AI/AITypes.h"
#include "Game/AI/World/Jobs/XaitAsyncManager.h"
#include "Game/AI/World/PositionSnapshot.h"

#include <vector>

class AIWaypoint;
class AIZone;
struct AIContext;

// A job of a guard. It copies the data that it needs on the main thread. Its zone lists it until it is cancelled or
// deleted.
class AIAsyncJob : public XaitAsyncTask
{
public:
  explicit AIAsyncJob(const AIContext& ai);
  ~AIAsyncJob() override;
  void OnCancelled() override { LeaveZone(); }
  bool IsHighPriority() const override { return true; }

private:
  friend class AIZone;
  void LeaveZone();

  AIZone* m_Zone;  // null once the zone no longer lists the job
};

// Searches for a part of the threat's body that the guard can see.
class AIAsyncJob_CheckLineOfFireToThreat : public AIAsyncJob
{
public:
  explicit AIAsyncJob_CheckLineOfFireToThreat(const AIContext& ai);
  void Execute() override;
  VString GetName() const override;

  // Results
  bool m_HasLineOfFire = false;
  hkvVec3 m_VisiblePoint;  // on the threat's body
  hkvVec3 m_EyePosition;   // the position from which the guard sees that point

private:
  hkvVec3 m_ThreatPosition;
  float m_ThreatHeight;
  int m_Number;
};

// Finds the straight line along which a guard charges at the threat or a terminal.
class AIAsyncJob_GetBullrushPath : public AIAsyncJob
{
public:
  AIAsyncJob_GetBullrushPath(const AIContext& ai, AIBullrushTargetType target);
  void Execute() override;
  VString GetName() const override;

  // Results
  bool m_IsReady = false;
  std::vector<hkvVec3> m_Path;

private:
  hkvVec3 m_Start;
  hkvVec3 m_Target;
  hkvVec3 m_Motion;  // velocity of the target; the charge continues in this direction
  int m_Number;
};

// Finds the last point on the path to the threat that the guard can see. The threat is expected to appear there.
class AIAsyncJob_AnticipateThreatAppearancePos : public AIAsyncJob
{
public:
  // If fromRandomSearchWaypoint is set, the path leads to a random search waypoint instead of the threat.
  AIAsyncJob_AnticipateThreatAppearancePos(const AIContext& ai, bool fromRandomSearchWaypoint);
  void Execute() override;
  VString GetName() const override;

  hkvVec3 m_AppearancePosition;  // the result

private:
  void DebugDraw() const;

  hkvVec3 m_EyePosition;
  hkvVec3 m_Start;
  hkvVec3 m_Target;
  float m_ThreatHeight;
  int m_Number;
  std::vector<hkvVec3> m_Points;
};

// Finds the search waypoint with the shortest path to it.
class AIAsyncJob_GetNearestWaypoint : public AIAsyncJob
{
public:
  AIAsyncJob_GetNearestWaypoint(const AIContext& ai, const std::vector<AIWaypoint*>& waypoints);
  void Execute() override;
  VString GetName() const override { return "AIAsyncJob_GetNearestWaypoint"; }

  // Returns the result; null if there is none, or if the waypoint no longer exists.
  AIWaypoint* GetNearestWaypoint() const;

private:
  struct Candidate
  {
    VWeakPtr<AIWaypoint> waypoint;  // may only be dereferenced on the main thread
    hkvVec3 position;
  };
  hkvVec3 m_Position;
  std::vector<Candidate> m_Candidates;
  const Candidate* m_Nearest = nullptr;
};

// Finds a path towards the threat that ends at the border of the area around the threat's last known position.
class AIAsyncJob_RequestPathToLKPArea : public AIAsyncJob
{
public:
  AIAsyncJob_RequestPathToLKPArea(const AIContext& ai, float areaRadius);
  void Execute() override;
  VString GetName() const override;

  // Results
  bool m_HasPath = false;
  std::vector<hkvVec3> m_Path;
  float m_PathLength = 0.0f;

private:
  AIPositionSnapshot m_Snapshot;
  float m_AreaRadius;
  int m_Number;
};

// Traces lines against the level's geometry.
class AIAsyncJob_TraceLinesAgainstGeometry : public AIAsyncJob
{
public:
  struct Line
  {
    hkvVec3 start;
    hkvVec3 end;
  };
  struct Result
  {
    hkvVec3 start;
    hkvVec3 end;
    hkvVec3 reached;  // the hit point, or the end of a free line
    bool isFree;
  };

  // The lines are drawn for the duration in seconds. A negative duration draws nothing.
  AIAsyncJob_TraceLinesAgainstGeometry(const AIContext& ai, float debugDuration)
      : AIAsyncJob(ai),
        m_DebugDuration(debugDuration)
  {}
  void Execute() override;
  VString GetName() const override { return "AIAsyncJob_TraceLinesAgainstGeometry"; }

  std::vector<Line> m_Lines;  // must be filled before the job is enqueued
  std::vector<Result> m_Results;

private:
  float m_DebugDuration;
};
