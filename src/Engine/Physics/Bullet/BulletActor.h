#pragma once

#include "Engine/Physics/Actor.h"
#include "Engine/Physics/Bullet/ActorShape.h"
#include "Engine/Physics/PhysicsObject.h"

#include <BulletDynamics/Dynamics/btRigidBody.h>

class PhysicsWorld;

enum class ActorRole
{
  StaticMesh,
  Body,
  Controller,
  Limb
};

constexpr float kDefaultFriction = 0.6f;

struct ActorDescription
{
  ActorRole role = ActorRole::Body;
  PhysicsMode mode = PhysicsMode::Static;
  int group = kCollisionGroup_Level;
  hkvMat4 pose{};
  float mass = 1.0f;                  // kg
  float friction = kDefaultFriction;  // against level geometry
  VisTypedEngineObject_cl* owner = nullptr;
  vPhysXObject* object = nullptr;
  VString name{};
};

// An actor as a Bullet rigid body. It is in the world from its construction until Leave. After that it only keeps its
// values.
class BulletActor final : public NxActor
{
public:
  BulletActor(PhysicsWorld& world, ActorShape shape, const ActorDescription& description);
  ~BulletActor() override;
  void Leave();
  static BulletActor& Of(const btCollisionObject& body) { return *static_cast<BulletActor*>(body.getUserPointer()); }
  static BulletActor& Of(const btBroadphaseProxy& proxy);

  // NxActor
  const VString& GetName() const override { return m_Name; }
  vPhysXObject* GetPhysicsObject() const override { return m_Object; }
  VisTypedEngineObject_cl* GetOwner() const override { return m_Owner; }
  int GetGroup() const override { return m_Body.getUserIndex(); }
  void SetGroup(int group) override;
  hkvMat4 GetGlobalPose() const override;
  void SetGlobalPose(const hkvMat4& pose) override;
  void MoveGlobalPose(const hkvMat4& pose) override;
  bool IsStatic() const override { return m_Mode == PhysicsMode::Static; }
  bool ReadBodyFlag(NxBodyFlag flag) const override;
  void RaiseBodyFlag(NxBodyFlag flag) override { SetBodyFlag(flag, true); }
  void ClearBodyFlag(NxBodyFlag flag) override { SetBodyFlag(flag, false); }
  void WakeUp(float counter = kWakeCounter) override;
  void PutToSleep() override;
  bool IsSleeping() const override;
  float GetMass() const override { return m_Mass; }
  void SetMass(float mass) override;
  void SetExtraSolverIterations(int count) override;
  hkvVec3 GetLinearVelocity() const override { return FromBullet(m_Body.getLinearVelocity()); }
  void SetLinearVelocity(const hkvVec3& velocity) override;
  hkvVec3 GetAngularVelocity() const override { return FromBulletDirection(m_Body.getAngularVelocity()); }
  void SetAngularVelocity(const hkvVec3& velocity) override;
  void AddForce(const hkvVec3& force, NxForceMode mode) override;

  // Description
  PhysicsWorld* GetWorld() const { return m_World; }  // null after Leave
  btRigidBody& GetBody() { return m_Body; }
  const btRigidBody& GetBody() const { return m_Body; }
  const ActorShape& GetShape() const { return m_Shape; }
  void SetShape(ActorShape shape);
  ActorRole GetRole() const { return m_Role; }
  PhysicsMode GetMode() const { return m_Mode; }
  bool IsDynamic() const { return m_Mode == PhysicsMode::Dynamic; }
  uint64_t GetSerialNumber() const { return m_SerialNumber; }  // never used twice in a world

  // Filtering
  bool IsInMask(uint32_t mask) const { return !m_IsLost && IsGroupInMask(GetGroup(), mask); }
  bool CollidesInSimulation(const BulletActor& other) const;
  // True if the actor overlapped the controller when it became dynamic.
  bool IgnoresController(const BulletActor& controller) const;
  void SetControllerMask(uint32_t mask);  // sets the groups that collide with a controller's capsule
  uint32_t GetControllerMask() const { return m_ControllerMask; }

  // Moves that come from the owner. TakeMoved does not report them.
  void Place(const hkvMat4& pose);
  void Follow(const hkvMat4& pose);
  bool TakeMoved();              // true if the actor has moved since the last call
  hkvMat4 GetDrawnPose() const;  // the pose, advanced by the time that has not been simulated yet

  void DriveTo(const hkvMat4& pose);  // sets velocities that reach the pose in the next step
  bool ReportsContacts() const { return m_Role != ActorRole::Limb || m_IsDriven; }
  void Push(const hkvVec3& impulse, const hkvVec3& point);
  void SetSuspended(bool suspended);  // a suspended actor keeps its place, velocity and sleep state
  void UpdateJoints();

  // Steps of the world
  void BeginStep(float seconds, float simulatedSeconds);
  void BeginTick();
  void EndTick();
  void EndStep();

private:
  hkvMat4 GetTargetPose() const override;
  void SetBodyFlag(NxBodyFlag flag, bool isRaised);
  void ApplyMode();
  void SetBodyTransform(const btTransform& transform);
  void MoveToTarget(float seconds);
  void DriveToTarget(float seconds);
  void WakeJoinedActors();
  void IgnoreOverlappedControllers();
  void UndoTunnelling();
  void StayAwakeWhileMoving();
  void SetLost(bool isLost);
  void ApplySimulationState(bool isSleeping);

  PhysicsWorld* m_World;
  ActorShape m_Shape;
  btRigidBody m_Body;
  const ActorRole m_Role;
  PhysicsMode m_Mode;
  const VString m_Name;
  const uint64_t m_SerialNumber;
  VisTypedEngineObject_cl* m_Owner;
  vPhysXObject* m_Object;
  float m_Mass;
  btVector3 m_Inertia{0, 0, 0};  // about the shape's axes
  float m_SmallestRadius = 0.0f;
  uint32_t m_ControllerMask = 0;
  std::vector<uint64_t> m_IgnoredControllers;  // serial numbers of the controllers

  std::optional<btTransform> m_Target;  // target of the pending move
  hkvVec3 m_PendingAcceleration;
  btVector3 m_TickStart{0, 0, 0};
  btTransform m_RestPose = btTransform::getIdentity();  // pose at the last noticeable movement
  bool m_HasGravity = true;
  bool m_HasMoved = false;
  bool m_IsDriven = false;
  bool m_IsSuspended = false;
  bool m_SleepsWhenResumed = false;
  bool m_IsLost = false;  // the actor fell out of the world or lost its pose; a new pose brings it back
};
