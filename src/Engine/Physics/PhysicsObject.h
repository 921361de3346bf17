#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Physics/CollisionGroups.h"
#include "Engine/Scene/Component.h"

class BulletActor;
class NxActor;
class PhysicsWorld;
class VisBaseEntity_cl;

enum class PhysicsMode : int32_t
{
  Dynamic = 0,
  Static = 1,
  Kinematic = 2
};

enum NxCCTInteractionFlag : int32_t
{
  NXIF_INTERACTION_INCLUDE = 0,     // other controllers always stop this one
  NXIF_INTERACTION_EXCLUDE = 1,     // other controllers never stop this one
  NXIF_INTERACTION_USE_FILTER = 2,  // another controller stops this one if the filter mask admits its group
};

// Base of an entity's bodies: rigid body, character controller and ragdoll. A body is in the world while it is a
// component of an entity and the module exists. Otherwise it only keeps its settings. All positions are those of the
// entity: the body follows when code moves the entity, and moves the entity in turn.
class vPhysXObject : public IVObjectComponent
{
  V_DECLARE_CLASS

public:
  vPhysXObject();
  ~vPhysXObject() override;

  // Life
  bool CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText) override;  // accepts only entities
  void SetOwner(VisTypedEngineObject_cl* owner) override;
  VisBaseEntity_cl* GetOwnerEntity() const;
  NxActor* GetActor() const;              // null while the body is not in the world
  virtual void SetEnabled(bool enabled);  // a disabled body leaves the world, for example in a hidden layer
  bool IsEnabled() const { return m_IsEnabled; }

  // Motion
  void SetPosition(const hkvVec3& position);  // places body and entity at once, without a sweep; keeps the velocities
  void SetRotationMatrix(const hkvMat3& rotation);
  void IncMotionDelta(const hkvVec3& delta);  // world space; added to the motion of the next step
  void DropMotionDeltas();                    // cancels the motion of the next step, also that of the entity
  virtual hkvVec3 GetVelocity() const;        // cm/s

  // Operations of one kind of body. The other kinds ignore them.
  virtual void SetPhysicsMode(PhysicsMode) {}  // rebuilds the actor, even if the mode stays the same
  virtual void SetControllerGroup(int /*group*/, NxCCTInteractionFlag = NXIF_INTERACTION_USE_FILTER) {}
  virtual void SetControllerGravityEnabled(bool) {}

protected:
  friend class vPhysXModule;

  virtual VSmartPtr<BulletActor> CreateActor(PhysicsWorld& world);  // called with an owner; may return null
  virtual hkvMat4 GetActorPose() const;                             // pose for the entity's present place
  void RebuildActor();
  void PlaceActor();

  // The physics step
  virtual void BeginStep(const hkvVec3& /*motionDelta*/, float /*seconds*/) {}
  virtual void WriteBack() {}  // called after the simulation
  virtual void EndStep() {}    // called after the contact messages

  VSmartPtr<BulletActor> m_Actor;

private:
  void RemoveActor();
  void TakeMotionDeltas(float seconds);

  hkvVec3 m_MotionDelta;
  bool m_IsEnabled = true;
};

// Parameter A of VAEL_MSG_CONTACT. Parameter B is kContactReportSize. The receiver itself is the first partner.
struct vPhysXContactReport
{
  struct Partner
  {
    vPhysXObject* object = nullptr;  // null for a static mesh
    NxActor* actor = nullptr;
    const char* actorName = "";
  };
  Partner partners[2];
};
inline constexpr intptr_t kContactReportSize = sizeof(vPhysXContactReport);

// Returns the index of the partner that does not belong to the entity, or -1 when the entity is no partner.
int Vael_GetPhysXCollisionPartnerIndexes(const vPhysXContactReport* report, const VisBaseEntity_cl* entity);
