#pragma once

#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"
#include "Game/AI/AITypes.h"
#include "Game/AI/BehaviorTree/AIGates.h"
#include "Game/AI/World/KnownCorpses.h"

#include <memory>
#include <vector>

class AIAsyncJob;
class AICamperBoxMgr;
class AICoverMgr;
class AILineOfFireRegistry;
class AIPositionSnapshot;
class AIQuipMgr;
class AITacticInstance;
class AIWaypointMgr;
class AIZone;
class AIZoneRequestQueue;
class AwarenessRadar;
class VisParticleEffect_cl;
class VisPath_cl;
class VisPathNode_cl;
class ZoneResource;
struct AIContext;
struct AIDebugTextLine;
struct AISensorModification;

enum AIAlertLevel : int
{
  kAIAlertLevel_Normal = 1,
  kAIAlertLevel_Aware = 2,   // a guard perceives the threat
  kAIAlertLevel_Hostile = 3  // a guard is hostile
};

enum AIZoneStatus : int
{
  kZoneStatus_Invalid = 0,
  kZoneStatus_Loading = 1,
  kZoneStatus_Active = 2,
  kZoneStatus_Unloading = 3
};

enum AISearchCountdownState : int
{
  kAISearchCountdown_StartPending = 0,
  kAISearchCountdown_Running = 1,
  kAISearchCountdown_Expired = 2
};

// The threat as the guards of a zone have reported it to each other. Times are on the zone's clock.
struct AIZoneTargetInfo
{
  bool valid = false;            // a guard perceives the threat right now
  hkvVec3 threatPosition;        // the last reported position; it is the last known position (LKP) once valid is false
  hkvVec3 threatMotion;          // velocity
  float threatAimHeight = 0.0f;  // height above the position at which guards aim
  float threatHeight = 0.0f;
  float threatTime = 0.0f;  // time of the last report
  AILKPSourceType lkpSourceType = kAILKPSourceType_Invalid;
  float lkpTime = 0.0f;
  AIVector<hkvVec3> lkpArea;  // walkable positions in a ring around the LKP, where guards search
  float lkpAreaRadius = 0.0f;
};

// The pillars that a boss jumps down from. The list is empty in all zones without such an arena.
struct AIPillarInfo
{
  hkvVec3 landingPoint;
  hkvVec3 jumpDirection;   // unit vector
  VisPathNode_cl* pillar;  // node of the arena's path on top of the pillar
};
struct AIPillarArena
{
  AIVector<AIPillarInfo> pillars;
  VSmartPtr<VisPath_cl> path;
  std::vector<VWeakPtr<VisBaseEntity_cl>> hackedTerminals;

  void SetUp();                    // reads the objects with the key "morvik_end_fight"
  float GetStompStrength() const;  // 0.5 .. 1; the boss stamps harder after each hacked terminal
  void DebugDraw() const;
};

// What the guards of a zone share. Each guard's AIContext points to it.
struct AIZoneContext
{
  explicit AIZoneContext(AIZone& owner);
  ~AIZoneContext();

  AIZone& zone;
  VString zoneName;            // "" for the main layer
  float clock = 0.0f;          // seconds for which the zone was updated; saved
  float idleStartTime = 0.0f;  // when the zone last stopped being hostile
  AIZoneTargetInfo reportedThreat;
  int sector = -1;  // sector of the navigation mesh; -1 for none
  AIPillarArena pillarArena;

  // Never null
  std::unique_ptr<AICoverMgr> covers;
  std::unique_ptr<AICamperBoxMgr> camperBoxes;
  std::unique_ptr<AIWaypointMgr> waypoints;
  std::unique_ptr<AILineOfFireRegistry> linesOfFire;
  std::unique_ptr<AIZoneRequestQueue> requests;
  std::unique_ptr<AIQuipMgr> quips;

  AIRegulatorMap regulators;
  AIGateMap gates;
  AIGateSyncMap gateSyncs;
  AIVector<std::unique_ptr<AITacticInstance>> tactics;

  AIVector<VSmartPtr<VisParticleEffect_cl>> particleEffects;  // effects that the boss has attached
  AIMap<AIString, AIEntitySet> debugTags;                     // the guards that are running each debug tag's branches
};

// Keeps what the guards of a streamed zone know about the threat, and owns the managers that they share.
class AIZone
{
public:
  explicit AIZone(ZoneResource* zone);  // null for the main layer
  ~AIZone();
  AIZone(const AIZone&) = delete;
  AIZone& operator=(const AIZone&) = delete;

  // Life cycle, controlled by AIZoneMgr and the loading of the zone
  AIZoneStatus m_Status = kZoneStatus_Invalid;
  bool PollWaypointLoadTask();  // true while the waypoint tables load
  void OnZoneLoaded();
  void OnNavMeshLoaded();
  void Update();
  void EndJobs();  // must be called before the zone is unloaded

  AIZoneContext& GetContext() { return m_Context; }
  const AIZoneContext& GetContext() const { return m_Context; }
  ZoneResource* GetZoneResource() const { return m_ZoneResource; }
  bool IsCurrentZone() const;   // true while the player is in the zone
  bool IsShown() const;         // false while its guards stand still, because the player is too far away
  static AIZone* GetCurrent();  // the zone that the player is in, in any state; null if there is none

  // Guards
  void AddAI(AIContext& ai);
  void RemoveAI(AIContext& ai);
  // Removes the guard from gates, regulators and tactics, and deletes its requests and lines of fire.
  void ReleaseHoldings(AIContext& ai);
  const AIVector<AIContext*>& GetAIs() const { return m_AIs; }
  bool HasPendingReinforcements() const { return !m_Reinforcements.empty(); }
  // Returns false when no guard is alive and active. The distance may be null.
  bool GetDistanceToNearestAI(const hkvVec3& position, float* distance) const;
  // Returns the guard's destination, or its position if it has none. isCurrent may be null; it tells which of the two
  // was returned.
  static hkvVec3 GetOccupiedPosition(const AIContext& ai, bool* isCurrent = nullptr);
  void CollectOtherAIs(AIPositionSnapshot& snapshot, const AIContext& ai) const;
  void ResetBehaviorTrees();  // only resets the trees of guards that are in their home zone

  // The threat
  void SetTarget(VisBaseEntity_cl* entity);  // the entity is perceived right now
  void TakeThreatFromAI(const AIContext& ai);
  void SetLKP(AILKPSourceType type);  // the LKP is reportedThreat.threatPosition
  void ClearLKP();
  void ResetHostility();  // forgets the threat and ends the alarm
  AIAlertLevel GetAlertLevel() const;
  int GetAlarmOfGuards() const;                       // returns a state of the AwarenessRadar
  void MarkAIsNearTeleport(const hkvVec3& position);  // marks guards that see the avatar vanish from there

  // Timers, in seconds
  float GetHostileTimer() const { return m_HostileTimer; }  // the zone stays hostile for this time
  void SetHostileTimer(float seconds) { m_HostileTimer = seconds; }
  void StartSearchCountdown(float seconds);  // only has an effect when a countdown is to be started
  void ExpireSearchCountdown() { m_SearchCountdownState = kAISearchCountdown_Expired; }
  AISearchCountdownState GetSearchCountdownState() const { return m_SearchCountdownState; }

  // Corpses and terminals
  void AddKnownCorpse(VisBaseEntity_cl* entity) { m_KnownCorpses.Add(entity); }
  bool IsKnownCorpse(const VisBaseEntity_cl* entity) const { return m_KnownCorpses.Contains(entity); }
  void AddHackedTerminal(VisBaseEntity_cl* entity);

  // Changes the senses of all guards in the zone. An unknown name changes nothing.
  void SetSensorModification(const char* name);
  void ClearSensorModification() { m_SensorModification = nullptr; }
  const AISensorModification* GetSensorModification() const { return m_SensorModification; }  // null if there is none

  // Saved games. These functions use the current save stream.
  void Save() { Serialize(); }
  void Load() { Serialize(); }

  static void RegisterConsoleCommands();

private:
  friend class AIAsyncJob;
  class WaypointLoadTask;

  void FindNavMeshSector();
  bool HasRunningJobs() const;
  void FindLKPArea();
  bool HasHostileAI() const;

  void UpdateThreat(float seconds);
  bool PropagateThreat(float seconds);
  void CalmDown();
  void UpdateReinforcements();
  void UpdateSearchCountdown(float seconds);
  void ReportToRadar(AwarenessRadar& radar) const;
  void Serialize();

  // Debugging
  void DebugDraw() const;
  void DrawGuards() const;
  void DrawCurrentZone() const;
  void AddCurrentZoneText(std::vector<AIDebugTextLine>& lines) const;
  void AddStateText(std::vector<AIDebugTextLine>& lines) const;
  void AddJobText(std::vector<AIDebugTextLine>& lines) const;
  const char* GetSensorModificationName() const;  // "" if there is none

  ZoneResource* m_ZoneResource;
  AIVector<AIContext*> m_AIs;
  AIVector<AIContext*> m_Reinforcements;  // deactivated guards that are activated when the zone turns hostile
  AIMap<AIAsyncJob*, int> m_PendingJobs;  // jobs with the frame of their creation
  AIKnownCorpseList m_KnownCorpses;
  float m_HostileTimer = 0.0f;
  float m_ThreatPropagationCountdown;
  float m_ReportCountdown = 0.0f;  // the threat that SetTarget has reported counts as perceived for this time
  float m_SearchCountdown = 0.0f;
  AISearchCountdownState m_SearchCountdownState = kAISearchCountdown_StartPending;
  const AISensorModification* m_SensorModification = nullptr;
  std::unique_ptr<WaypointLoadTask> m_WaypointLoadTask;
  bool m_HasLoadedWaypoints = false;
  AIZoneContext m_Context;
};
