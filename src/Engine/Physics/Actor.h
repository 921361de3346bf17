#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"

class VisTypedEngineObject_cl;
class vPhysXObject;

enum NxBodyFlag : int
{
  NX_BF_DISABLE_GRAVITY = 1,
  NX_BF_KINEMATIC = 128  // moved by code; pushes dynamic actors and is not pushed back
};

enum NxForceMode : int
{
  NX_FORCE = 0,            // kg cm/s^2; acts during the next step
  NX_IMPULSE = 1,          // kg cm/s
  NX_VELOCITY_CHANGE = 2,  // cm/s, for any mass
  NX_ACCELERATION = 5      // cm/s^2; acts during the next step
};

// One shape in the physics world: a static mesh, a rigid body, a controller's capsule or a limb of a ragdoll. Main
// thread only. Values that aren't finite are ignored, and static actors ignore everything that concerns motion.
class NxActor : public VRefTarget
{
public:
  static constexpr float kWakeCounter = 0.4f;  // seconds

  // Identity. Object and owner are null once the actor has left the world.
  virtual const VString& GetName() const = 0;          // the bone's name in a ragdoll, otherwise empty
  virtual vPhysXObject* GetPhysicsObject() const = 0;  // null for static meshes
  virtual VisTypedEngineObject_cl* GetOwner() const = 0;
  virtual int GetGroup() const = 0;
  virtual void SetGroup(int group) = 0;  // sets the group of the actor and its shapes

  // Pose. Set places the actor at once; Move makes a kinematic actor travel there in the next step.
  virtual hkvMat4 GetGlobalPose() const = 0;
  virtual void SetGlobalPose(const hkvMat4& pose) = 0;
  virtual void MoveGlobalPose(const hkvMat4& pose) = 0;
  hkvVec3 GetGlobalPosition() const { return GetGlobalPose().GetTranslation(); }
  hkvMat3 GetGlobalOrientation() const { return GetGlobalPose().GetRotation(); }
  void SetGlobalPosition(const hkvVec3& position) { SetGlobalPose({GetGlobalOrientation(), position}); }
  void MoveGlobalPosition(const hkvVec3& position) { MoveGlobalPose({GetTargetPose().GetRotation(), position}); }
  void MoveGlobalOrientation(const hkvMat3& rotation) { MoveGlobalPose({rotation, GetTargetPose().GetTranslation()}); }

  // Flags. An actor that stops being kinematic keeps the velocity of its last move, unless the move was a jump.
  virtual bool IsStatic() const = 0;
  virtual bool ReadBodyFlag(NxBodyFlag flag) const = 0;
  virtual void RaiseBodyFlag(NxBodyFlag flag) = 0;
  virtual void ClearBodyFlag(NxBodyFlag flag) = 0;

  // Sleep
  virtual void WakeUp(float counter = kWakeCounter) = 0;  // keeps the actor awake for at least that many seconds
  virtual void PutToSleep() = 0;
  virtual bool IsSleeping() const = 0;

  // Dynamics
  virtual float GetMass() const = 0;  // kg
  virtual void SetMass(float mass) = 0;
  virtual void SetExtraSolverIterations(int count) = 0;  // extra iterations for the actor's joints
  virtual hkvVec3 GetLinearVelocity() const = 0;         // cm/s
  virtual void SetLinearVelocity(const hkvVec3& velocity) = 0;
  virtual hkvVec3 GetAngularVelocity() const = 0;  // radians per second about the world's axes
  virtual void SetAngularVelocity(const hkvVec3& velocity) = 0;
  virtual void AddForce(const hkvVec3& force, NxForceMode mode) = 0;  // acts at the centre of mass; wakes the actor

protected:
  virtual hkvMat4 GetTargetPose() const = 0;  // target of the pending move, otherwise the present pose
};
