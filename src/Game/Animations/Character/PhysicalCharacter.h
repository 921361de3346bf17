#pragma once

#include "Game/Animations/Character/PosedCharacter.h"

class vPhysXCharacterController;
struct vPhysXContactReport;

// Gives a character its body in the physics world: a capsule that walks, or a rigid body for simple objects, and a
// ragdoll that takes the pose over when the character falls.
class PhysicalCharacter : public PosedCharacter
{
public:
  // What derived classes decide
  virtual void RestoreControllerGravity();
  virtual void AttachCharacterController();
  virtual int GetRagdollCollisionGroup() const;
  virtual int GetControllerCollisionGroup() const;
  virtual uint32_t GetControllerCollisionMask() const;

  // The capsule (Controller.cpp)
  vPhysXCharacterController* GetController() const { return m_Controller; }  // also while detached; may be null
  bool HasControllerAttached() const;
  void DetachCharacterController();
  CapsuleRecord GetCapsule() const;
  int CheckCapsuleOverlap() const;  // 1 when the standing capsule would overlap a shape here, else 0
  bool IsCapsuleFreeAt(const hkvVec3& position, const PhysicalCharacter* other = nullptr) const;
  // Sweeps a thin capsule and writes the highest point that it touches. Returns true when it touches NOTHING.
  bool FindGroundBelow(const hkvVec3& start, hkvVec3& ground, const hkvVec3& motion) const;
  void SetRotation(const hkvMat3& rotation);
  void SetRigidBodyCollision(bool on);
  void SetControllerCollisionFlag(bool on);
  void SetVisible(bool visible);  // unlike the base's, also switches collision and foot placement

  // The ragdoll (Ragdoll.cpp). Its actors are named after their bones.
  void SetRagdollEnabled(bool enable);
  void ActivateRagdollOnCollision();  // the clip goes on until a limb hits something
  void HitRagdollActor(const hkvVec3& impulse, const char* actorName);
  void EnableRagdollGravity();
  void DisableRagdollGravity();
  void SetRagdollActorsGroup(int group);
  void SetRagdollCollision(bool on);
  void SetRagdollActorCollision(const char* actorName, bool on);
  void GetRagdollActorPosition(const char* actorName, hkvVec3& position) const;  // writes nothing without the actor
  hkvVec3 GetRagdollSpineVelocity() const;
  void MoveRagdollActor(const char* actorName, const hkvVec3& position);  // holds it there until it is released
  void ReleaseRagdollActor(const char* actorName);
  void AddForceToRagdollActor(const char* actorName, const hkvVec3& impulse);
  void AccelerateRagdollActor(const char* actorName, const hkvVec3& velocityChange);  // whatever its mass
  void SetRagdollActorVelocity(const char* actorName, const hkvVec3& velocity);
  void PushRagdollHips(const hkvVec3& offset);
  void RotateRagdollHips(const hkvVec3& radians);  // about the world's axes

protected:
  // The capsule
  void CreateCharacterController();
  void CreateRigidBody();
  void ReinitCapsuleController(const CapsuleRecord& capsule);
  void PlaceBody(const hkvVec3& position);  // the entity and its controller
  void StopPhysicsMotion();

  // The ragdoll
  virtual void OnRagdollEnabled() {}  // the state machines stand still from now on
  void CreateRagdollMapping();
  void PlaceRagdollAtPose();
  void MakeRagdollKinematic();
  void MoveRagdoll(const hkvVec3& offset);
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
