#pragma once

#include "Game/Animations/Character/PosedCharacter.h"

#include <optional>

class vPhysXCharacterController;
struct vPhysXContactReport;

// Gives a character its body in the physics world: a capsule that walks, or a rigid body for simple objects, and a
// ragdoll that takes the pose over when the character falls.
class PhysicalCharacter : public PosedCharacter
{
public:
  // Overrides of derived classes
  virtual void RestoreControllerGravity();
  virtual void AttachCharacterController();
  virtual int GetRagdollCollisionGroup() const;
  virtual int GetControllerCollisionGroup() const;
  virtual uint32_t GetControllerCollisionMask() const;

  // The capsule (Controller.cpp)
  // Also returns a detached controller; may be null.
  vPhysXCharacterController* GetController() const { return m_Controller; }
  bool HasControllerAttached() const;
  void DetachCharacterController();
  CapsuleRecord GetCapsule() const;
  int CheckCapsuleOverlap() const;  // returns 1 if the standing capsule would overlap a shape here, else 0
  bool IsCapsuleFreeAt(const hkvVec3& position, const PhysicalCharacter* other = nullptr) const;
  // Sweeps a thin capsule and returns the highest point that it touches.
  std::optional<hkvVec3> FindGroundBelow(const hkvVec3& start, const hkvVec3& motion) const;
  void SetRotation(const hkvMat3& rotation);
  void SetRigidBodyCollision(bool on);
  void SetControllerCollisionFlag(bool on);
  void SetVisible(bool visible) override;  // also switches collision and foot placement

  // The ragdoll (Ragdoll.cpp). Its actors are named after their bones.
  void SetRagdollEnabled(bool enable);
  void ActivateRagdollOnCollision();  // the clip continues until a limb hits something
  void HitRagdollActor(const hkvVec3& impulse, const char* actorName);
  void EnableRagdollGravity();
  void DisableRagdollGravity();
  void SetRagdollActorsGroup(int group);
  void SetRagdollCollision(bool on);
  void SetRagdollActorCollision(const char* actorName, bool on);
  // Stores nothing if there is no such actor.
  void GetRagdollActorPosition(const char* actorName, hkvVec3& position) const;
  hkvVec3 GetRagdollSpineVelocity() const;
  // Holds the actor there until ReleaseRagdollActor is called.
  void MoveRagdollActor(const char* actorName, const hkvVec3& position);
  void ReleaseRagdollActor(const char* actorName);
  void AddForceToRagdollActor(const char* actorName, const hkvVec3& impulse);
  // The effect doesn't depend on the actor's mass.
  void AccelerateRagdollActor(const char* actorName, const hkvVec3& velocityChange);
  void SetRagdollActorVelocity(const char* actorName, const hkvVec3& velocity);
  void PushRagdollHips(const hkvVec3& offset);
  void FlyTowards(const hkvVec3& target, float speed);  // moves the entity and its hips for one frame, through anything
  void RotateRagdollHips(const hkvVec3& radians);       // rotation about the world axes

protected:
  // The capsule
  void CreateCharacterController();
  void CreateRigidBody();
  void ReinitCapsuleController(const CapsuleRecord& capsule);
  void PlaceBody(const hkvVec3& position);  // moves the entity and its controller
  void StopPhysicsMotion();

  // The ragdoll
  virtual void OnRagdollEnabled() {}  // called when the ragdoll takes over; the state machines stop
  void CreateRagdollMapping();
  void PlaceRagdollAtPose();
  void MakeRagdollKinematic();
  void MoveRagdollTo(const hkvVec3& hips);
  void OnRagdollContact(const vPhysXContactReport& report);
  void UpdateRagdoll();
  void RestoreSavedRagdoll();

  VSmartPtr<vPhysXCharacterController> m_Controller;
  ControllerState m_Capsules;

private:
  void EnableRagdoll();
  void DisableRagdoll();
  void ResetRagdoll();
  void MoveRagdollIntoFreeSpace();
  void FollowRagdoll();
  void MakeRagdollDynamic();
};
