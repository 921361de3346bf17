#pragma once

#include "Engine/Scene/TypedEngineObject.h"
#include "Game/AI/AITypes.h"
#include "Game/AI/World/Jobs/XaitAsyncManager.h"
#include "Game/AI/World/PositionSnapshot.h"

#include <vector>

class AIWaypoint;
class AIZone;
struct AIContext;

// A job of a guard. It copies what it needs on the main thread. Its zone lists it until it is cancelled or deleted.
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

  AIZone* m_Zone;  // null once it is no longer listed there
};

// Looks for a part of the threat's body that the guard can see.
class AIAsyncJob_CheckLineOfFireToThreat : public AIAsyncJob
{
public:
  explicit AIAsyncJob_CheckLineOfFireToThreat(const AIContext& ai);
  void Execute() override;
  VString GetName() const override;

  // Results
  bool m_HasLineOfFire = false;
  hkvVec3 m_VisiblePoint;  // on the threat's body
  hkvVec3 m_EyePosition;   // that was used

private:
  hkvVec3 m_ThreatPosition;
  float m_ThreatHeight;
  int m_Number;
};

// Finds the straight way along which a guard charges at the threat or a terminal.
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
  hkvVec3 m_Motion;  // of the target; the charge runs on in its direction
  int m_Number;
};

// Finds the last point on the way to the threat that the guard can see: the threat will appear there.
class AIAsyncJob_AnticipateThreatAppearancePos : public AIAsyncJob
{
public:
  // Instead of the threat it can take a random search waypoint as the goal.
  AIAsyncJob_AnticipateThreatAppearancePos(const AIContext& ai, bool fromRandomSearchWaypoint);
  void Execute() override;
  VString GetName() const override;

  hkvVec3 m_AppearancePosition;  // result

private:
  void DebugDraw() const;

  hkvVec3 m_EyePosition;
  hkvVec3 m_Start;
  hkvVec3 m_Target;
  float m_ThreatHeight;
  int m_Number;
  std::vector<hkvVec3> m_Points;
};

// Finds the search waypoint with the shortest way to it.
class AIAsyncJob_GetNearestWaypoint : public AIAsyncJob
{
public:
  AIAsyncJob_GetNearestWaypoint(const AIContext& ai, const std::vector<AIWaypoint*>& waypoints);
  void Execute() override;
  VString GetName() const override { return "AIAsyncJob_GetNearestWaypoint"; }

  // Result; null for none, and when the waypoint no longer exists
  AIWaypoint* GetNearestWaypoint() const;

private:
  struct Candidate
  {
    VWeakPtr<AIWaypoint> waypoint;  // for the main thread
    hkvVec3 position;
  };
  hkvVec3 m_Position;
  std::vector<Candidate> m_Candidates;
  const Candidate* m_Nearest = nullptr;
};

// Finds a way towards the threat that ends at the border of the area around its last known position.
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

// Traces lines through the level's geometry.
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

  // The lines are shown for the duration in seconds; a negative one shows nothing.
  AIAsyncJob_TraceLinesAgainstGeometry(const AIContext& ai, float debugDuration)
      : AIAsyncJob(ai),
        m_DebugDuration(debugDuration)
  {}
  void Execute() override;
  VString GetName() const override { return "AIAsyncJob_TraceLinesAgainstGeometry"; }

  std::vector<Line> m_Lines;  // fill it before the job is enqueued
  std::vector<Result> m_Results;

private:
  float m_DebugDuration;
};
