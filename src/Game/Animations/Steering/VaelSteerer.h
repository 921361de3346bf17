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

// Moves its owner along a path, around other steerers and obstacles. A character gets each frame's step as movement
// input, so that its animation moves the body; any other object is moved directly. The end of a move is reported to the
// owner and through OnMovementFinished or OnMovementStopped. Main thread only.
class VaelSteerer : public VaelComponent
{
  V_DECLARE_CLASS

public:
  // Life
  VaelSteerer();
  ~VaelSteerer() override;
  void SetEnabled(bool enabled);  // disabling stops the move; other steerers ignore a disabled one
  void MessageFunction(int id, intptr_t paramA,
                       intptr_t paramB) override;  // one that is marked as made by code isn't saved

  // Passes of a frame
  void ParallelRenderThink() override;
  void Think() override;

  // Move to a position, over the navigation mesh. These functions replace the running move and the queue.
  void MoveTo(const hkvVec3& position, float speedFactor = 1.0f, const hkvVec3& facing = hkvVec3::Unset(),
              float arrivalRadius = 10.0f, bool handOver = false);
  void MoveToWithConfig(const hkvVec3& position, std::unique_ptr<SearchConfig> config, float speedFactor,
                        const hkvVec3& facing, float arrivalRadius, bool handOver);
  // Changes the target of the running move, or starts a move if there is none.
  void UpdateMoveTarget(const hkvVec3& position);

  // Move along a path. The first two functions replace the running move and the queue. They return false if the request
  // can't start.
  bool RequestMoveTo(VisPathNode_cl* startNode, VisPathNode_cl* endNode, SteerDirection direction, float speedFactor,
                     float arrivalRadius, bool handOver);
  void SetRequest(const SteerRequest& request);
  void QueueOrStartRequest(const SteerRequest& request);
  // If mayApproach is set, an owner that is far from the path first walks there, or is teleported if there is no way.
  bool StartRequest(const SteerRequest& request, bool mayApproach);

  // The running move
  void Stop(bool notify);  // also clears the queue
  void ResetPath();        // drops the move without notifying anybody, and starts the next queued request
  void SetSpeedFactor(float speedFactor);
  void UpdateSpeeds();                                         // takes the speeds from the owner's move type
  void SetAvoidOthers(bool avoid) { m_AvoidsOthers = avoid; }  // is set to true by each new move

  // State
  bool IsBusy() const { return m_Path || m_SearchJob; }  // true if the steerer has a path or waits for one
  bool HasQueuedRequests() const { return !m_Queue.empty(); }
  VisPath_cl* GetPath() const { return m_Path; }  // null if there is none
  hkvVec3 GetDestination() const;                 // destination of the last request; unset when idle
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
    VSmartPtr<VisPath_cl> nodeOwner;  // keeps the nodes alive when the zone of their path is unloaded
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
  hkvVec3 GetPointAt(float arcPosition) const;
  float GetArcPositionAhead(float distance) const;  // doesn't go beyond the target
  float GetRemainingLength() const;
  hkvVec3 Extrapolate(float seconds) const;
  void DrawPaths() const;

  // Saved games
  void ForgetMove();
  void ExchangeMove();
  void ExchangeQueue();
  void ExchangeSearches();
  bool IsMoveSound() const;

  // The owner; the pointers are null if it isn't of the class
  VisObject3D_cl* m_Object = nullptr;
  VisBaseEntity_cl* m_Entity = nullptr;
  GrannyEntity* m_Character = nullptr;

  // Requests
  std::deque<QueuedRequest> m_Queue;
  SteerRequest m_PendingRequest;  // the request that waits for the path search
  hkvVec3 m_PendingDestination;
  XaitJobPtr<SearchXaitPathJob> m_SearchJob;
  XaitJobPtr<SearchXaitPathJob> m_RepathJob;

  // The move
  VSmartPtr<VisPath_cl> m_Path;
  hkvVec3 m_Destination;
  hkvVec3 m_LastDestination;   // destination at the last path search
  float m_ArcPosition = 0.0f;  // cm along the path
  float m_TargetArcPosition = 0.0f;
  int32_t m_Direction = 1;  // +1 or -1 along the path
  int m_LastMoveDirection = 0;
  hkvVec3 m_EndFacing = hkvVec3::Unset();
  bool m_IsEndFacingApplied = false;
  bool m_HandsOver = false;
  bool m_HasHandedOver = false;
  bool m_AvoidsOthers = true;

  // Speeds
  float m_SpeedFactor = 1.0f;
  float m_DesiredSpeed = 100.0f;  // cm/s
  float m_MaxSpeed = 450.0f;
  float m_BrakeFactor = 0.0f;  // seconds
  float m_SlowDownRadiusSquared = 0.0f;
  float m_ArrivalRadiusSquared = 100.0f;

  // The steered point. In each frame it starts at the owner's real position.
  hkvVec3 m_Position;
  hkvVec3 m_PreviousPosition;
  hkvVec3 m_Velocity;
  hkvVec3 m_AppliedVelocity;    // velocity that was last passed to the owner
  hkvVec3 m_PathPoint;          // point of the path at m_ArcPosition
  hkvVec3 m_PredictedPosition;  // position in 2/3 s, used by other steerers
  float m_SquaredDistanceToDestination = 0.0f;
  bool m_IsOnPath = true;      // false while the steerer evades
  float m_OffPathTime = 0.0f;  // seconds until the steerer returns to the path
  float m_StuckTime = 0.0f;    // seconds until the next check of the progress
  bool m_WasStuck = false;     // result of the last check
  hkvVec3 m_Displacement;      // movement since the last check

  // The frame
  float m_IntegrationStep = 1.0f / 60.0f;  // seconds
  float m_TimeAccumulator = 0.0f;
  bool m_IsFirstStep = false;
  bool m_HasMovedThisFrame = false;
  bool m_WasLocked = false;  // the player's control was blocked in the last frame
  bool m_HasLockStarted = false;
};

VaelSteerer* GetSteerer(const VisTypedEngineObject_cl* object);  // null for null, and for objects without a steerer

void RegisterSteeringConsole();
