#pragma once

#include "Game/AI/World/Jobs/XaitAsyncManager.h"
#include "Game/Animations/Steering/SteerRequest.h"
#include "Game/World/VaelComponent.h"

#include <deque>
#include <memory>
#include <optional>

class GrannyEntity;
class SearchConfig;
class SearchXaitPathJob;
class VisBaseEntity_cl;

// Walks its owner along a path, around other steerers and obstacles. A character gets each frame's step as movement
// input, so that its animation moves the body; any other object is placed. The end of a move is reported to the owner
// and through OnMovementFinished or OnMovementStopped. Main thread only.
class VaelSteerer : public VaelComponent
{
  V_DECLARE_CLASS

public:
  // Life
  VaelSteerer();
  ~VaelSteerer() override;
  void SetEnabled(bool enabled);  // stops the move; a disabled steerer neither thinks nor is avoided
  void MessageFunction(int id, intptr_t paramA,
                       intptr_t paramB) override;  // one that is marked as made by code isn't saved

  // Passes of a frame
  void ParallelRenderThink() override;
  void Think() override;

  // Moves to a position, over the navigation mesh. They replace the running move and the queue.
  void MoveTo(const hkvVec3& position, float speedFactor = 1.0f, const hkvVec3& facing = hkvVec3::Unset(),
              float arrivalRadius = 10.0f, bool handOver = false);
  void MoveToWithConfig(const hkvVec3& position, std::unique_ptr<SearchConfig> config, float speedFactor,
                        const hkvVec3& facing, float arrivalRadius, bool handOver);
  void UpdateMoveTarget(const hkvVec3& position);  // chases a moving target; starts a move when there is none

  // Moves along a path. The first two replace the running move and the queue. False: the request can't start.
  bool RequestMoveTo(VisPathNode_cl* startNode, VisPathNode_cl* endNode, SteerDirection direction, float speedFactor,
                     float arrivalRadius, bool handOver);
  void SetRequest(const SteerRequest& request);
  void QueueOrStartRequest(const SteerRequest& request);
  // An owner that is far from the path walks there first when it may approach, and is teleported when no way leads
  // there.
  bool StartRequest(const SteerRequest& request, bool mayApproach);

  // The running move
  void Stop(bool notify);  // drops the queue, too
  void ResetPath();        // drops the move silently and starts the next queued request
  void SetSpeedFactor(float speedFactor);
  void UpdateSpeeds();                                         // from the owner's move type
  void SetAvoidOthers(bool avoid) { m_AvoidsOthers = avoid; }  // each move starts with true
  void SetPaused(bool paused) { m_IsPaused = paused; }         // the owner stands, and goes on later

  // State
  bool IsBusy() const { return m_Path || m_SearchJob; }  // it has a path or waits for one
  bool HasQueuedRequests() const { return !m_Queue.empty(); }
  VisPath_cl* GetPath() const { return m_Path; }  // or null
  hkvVec3 GetDestination() const;                 // of the last request; unset when idle
  float GetArcPosition() const { return m_ArcPosition; }
  float GetTargetArcPosition() const { return m_TargetArcPosition; }
  int GetLastMoveDirection() const { return m_LastMoveDirection; }  // +1 or -1; 0 before the first move
  float GetTimeToPathEnd() const;                                   // seconds; 0 without a path

protected:
  void OnAttach() override;
  void OnDetach() override;

private:
  struct QueuedRequest
  {
    SteerRequest request;
    VSmartPtr<VisPath_cl> nodeOwner;  // the request's nodes must outlive the zone of their path
  };
  struct PathRange;

  // Starting and ending
  void EnterPath(const SteerRequest& request, VisPath_cl& path);
  PathRange ChooseRange(const SteerRequest& request);
  bool StartApproach(const SteerRequest& request, VisPath_cl* approachPath);
  void TeleportOwner(const hkvVec3& position, bool resetToIdle);
  void ClearPath();
  bool StartNextRequest();
  void FinishPath();
  void OnDestinationReached(const hkvVec3& position);
  void NotifyStarted() const;
  void NotifyListeners(VisCallback_cl& callback) const;

  // Path searches
  void StartSearch(std::unique_ptr<SearchConfig> config);
  void CheckSearch();
  void StartRepath();
  void CheckRepath();

  // Steps of a frame
  void UpdateLock();
  bool UpdatePosition(float seconds);
  bool IsHopelesslyStuck(const hkvVec3& ownerPosition, float seconds);
  bool HasArrived(const hkvVec3& lastPosition, const hkvVec3& position) const;
  void RunFixedSteps(float seconds);
  void Integrate(float seconds);
  void ApplyMovement();

  // Accelerations
  hkvVec3 CalculateAccelerations();
  hkvVec3 Seek(const hkvVec3& target) const;
  hkvVec3 Arrive(const hkvVec3& target, float radius) const;
  hkvVec3 FollowPath();
  void ApplyEndFacing();
  bool TryHandOver();
  float AdvanceArcPosition();
  hkvVec3 ReturnToPath(float squaredDistance) const;
  hkvVec3 AvoidSteerers();
  hkvVec3 AvoidCrowdAtGoal();
  std::optional<hkvVec3> AvoidSteerer(const VaelSteerer& other);
  hkvVec3 AvoidObstacles();
  bool MustAvoid(const VaelSteerer& other) const;
  void LeavePath(float seconds);

  // Places on the path
  hkvVec3 GetPointAt(float arcPosition, hkvVec3* tangent = nullptr) const;
  float GetArcPositionAhead(float distance) const;  // not beyond the target
  float GetRemainingLength() const;
  hkvVec3 Extrapolate(float seconds) const;
  void DrawPaths() const;

  // Saved games
  void ForgetMove();
  void ExchangeMove();
  void ExchangeQueue();
  void ExchangeSearches();
  bool IsMoveSound() const;

  // The owner, as far as it is of these classes
  VisObject3D_cl* m_Object = nullptr;
  VisBaseEntity_cl* m_Entity = nullptr;
  GrannyEntity* m_Character = nullptr;

  // Requests
  std::deque<QueuedRequest> m_Queue;
  SteerRequest m_PendingRequest;  // waits for the path search
  hkvVec3 m_PendingDestination;
  XaitJobPtr<SearchXaitPathJob> m_SearchJob;
  XaitJobPtr<SearchXaitPathJob> m_RepathJob;

  // The move
  VSmartPtr<VisPath_cl> m_Path;
  hkvVec3 m_Destination;
  hkvVec3 m_LastDestination;   // at the last path search
  float m_ArcPosition = 0.0f;  // cm along the path
  float m_TargetArcPosition = 0.0f;
  int32_t m_Direction = 1;  // along the path: +1 or -1
  int m_LastMoveDirection = 0;
  hkvVec3 m_EndFacing = hkvVec3::Unset();
  bool m_IsEndFacingApplied = false;
  bool m_HandsOver = false;
  bool m_HasHandedOver = false;
  bool m_AvoidsOthers = true;
  bool m_IsPaused = false;

  // Speeds
  float m_SpeedFactor = 1.0f;
  float m_DesiredSpeed = 100.0f;  // cm/s
  float m_MaxSpeed = 450.0f;
  float m_BrakeFactor = 0.0f;  // seconds
  float m_SlowDownRadiusSquared = 0.0f;
  float m_ArrivalRadiusSquared = 100.0f;

  // The steered point, which starts each frame at the owner's real position
  hkvVec3 m_Position;
  hkvVec3 m_PreviousPosition;
  hkvVec3 m_Velocity;
  hkvVec3 m_AppliedVelocity;    // what the owner got last
  hkvVec3 m_PathPoint;          // at the arc position
  hkvVec3 m_PredictedPosition;  // 2/3 s from now; read by the other steerers
  float m_SquaredDistanceToDestination = 0.0f;
  bool m_IsOnPath = true;      // false while it evades
  float m_OffPathTime = 0.0f;  // seconds until it follows the path again
  float m_StuckTime = 0.0f;    // seconds until its progress is checked
  bool m_WasStuck = false;     // at the last check
  hkvVec3 m_Displacement;      // since the last check

  // The frame
  float m_IntegrationStep = 1.0f / 60.0f;  // seconds
  float m_TimeAccumulator = 0.0f;
  bool m_IsFirstStep = false;
  bool m_HasMovedThisFrame = false;
  bool m_WasLocked = false;  // the player's control was blocked in the last frame
  bool m_HasLockStarted = false;
};

VaelSteerer* GetSteerer(const VisTypedEngineObject_cl* object);  // null when there is none, or no object

void RegisterSteeringConsole();
