/*
 * Ties a body to its entity and to the physics module: it creates and removes the actor and
 * carries motion from game code into the simulation. SetOwner and SetEnabled go through
 * RebuildActor, which asks the derived class for an actor and enters the object in the module's
 * m_Objects; RemoveActor undoes both. Motion deltas gather in m_MotionDelta between steps until
 * TakeMotionDeltas hands them to BeginStep.
 */
#include "Engine/Physics/PhysicsObject.h"

#include "Engine/Physics/Bullet/BulletActor.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Engine/Scene/Entity.h"

#include <utility>

V_DEFINE_ABSTRACT_CLASS(vPhysXObject, IVObjectComponent, Vision::EngineModule);

// Life

vPhysXObject::vPhysXObject() = default;

vPhysXObject::~vPhysXObject()
{
  // Without this, m_Objects would keep a pointer to a deleted object.
  RemoveActor();
}

bool vPhysXObject::CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText)
{
  if (!IVObjectComponent::CanAttachToObject(object, errorText))
    return false;
  if (VCast<VisBaseEntity_cl>(object))
    return true;
  errorText += "only entities have bodies";
  return false;
}

void vPhysXObject::SetOwner(VisTypedEngineObject_cl* owner)
{
  IVObjectComponent::SetOwner(owner);
  // Motion gathered under the previous owner must not push the new one.
  m_MotionDelta = {};
  RebuildActor();
}

VisBaseEntity_cl* vPhysXObject::GetOwnerEntity() const
{
  return static_cast<VisBaseEntity_cl*>(GetOwner());
}

NxActor* vPhysXObject::GetActor() const
{
  return m_Actor;
}

void vPhysXObject::SetEnabled(bool enabled)
{
  if (std::exchange(m_IsEnabled, enabled) != enabled)
    RebuildActor();
}

VSmartPtr<BulletActor> vPhysXObject::CreateActor(PhysicsWorld&)
{
  return nullptr;
}

void vPhysXObject::RebuildActor()
{
  // Removing first keeps the object from standing in m_Objects twice.
  RemoveActor();
  vPhysXModule* physics = vPhysXModule::Get();
  if (!physics || !GetOwner() || !m_IsEnabled)
    return;
  m_Actor = CreateActor(physics->GetNxScene()->GetWorld());
  if (m_Actor)
    physics->m_Objects.push_back(this);
}

void vPhysXObject::RemoveActor()
{
  if (!m_Actor)
    return;
  // The temporary holds the reference until Leave returns, while m_Actor is already null.
  std::exchange(m_Actor, nullptr)->Leave();
  std::erase(vPhysXModule::Get()->m_Objects, this);
}

// Motion

hkvMat4 vPhysXObject::GetActorPose() const
{
  return {GetOwnerEntity()->GetRotationMatrix(), GetOwnerEntity()->GetPosition()};
}

void vPhysXObject::PlaceActor()
{
  if (m_Actor)
    m_Actor->Place(GetActorPose());
}

void vPhysXObject::SetPosition(const hkvVec3& position)
{
  if (VisBaseEntity_cl* entity = GetOwnerEntity())
    entity->SetPosition(position);
  PlaceActor();
}

void vPhysXObject::SetRotationMatrix(const hkvMat3& rotation)
{
  if (VisBaseEntity_cl* entity = GetOwnerEntity())
    entity->SetRotationMatrix(rotation);
  PlaceActor();
}

void vPhysXObject::IncMotionDelta(const hkvVec3& delta)
{
  // An invalid delta is refused here, because it would spoil the whole sum.
  if (m_Actor && delta.IsValid())
    m_MotionDelta += delta;
}

void vPhysXObject::DropMotionDeltas()
{
  m_MotionDelta = {};
  if (VisBaseEntity_cl* entity = GetOwnerEntity())
    entity->ResetMotionDeltaUser();
}

hkvVec3 vPhysXObject::GetVelocity() const
{
  return m_Actor ? m_Actor->GetLinearVelocity() : hkvVec3();
}

// A body moves only when its zone is complete. Otherwise it would fall before the floor exists.
void vPhysXObject::TakeMotionDeltas(float seconds)
{
  VisBaseEntity_cl& entity = *GetOwnerEntity();
  // Both deltas are used up even while the zone is missing, so they don't pile up into a jump once
  // it has loaded.
  const hkvVec3 delta = std::exchange(m_MotionDelta, {}) + entity.GetMotionDeltaUser();
  entity.ResetMotionDeltaUser();
  m_Actor->SetSuspended(!entity.IsInLoadedZone());
  if (entity.IsInLoadedZone())
    BeginStep(delta.IsValid() ? delta : hkvVec3(), seconds);
}

int Vael_GetPhysXCollisionPartnerIndexes(const vPhysXContactReport* report, const VisBaseEntity_cl* entity)
{
  // If partners[1] belongs to the entity, own is 1 and the result is 0. If both partners belong to
  // it, partner 0 matches first and the result is 1.
  for (int own = 0; report && entity && own < 2; ++own)
  {
    const vPhysXObject* object = report->partners[own].object;
    if (object && object->GetOwnerEntity() == entity)
      return 1 - own;
  }
  return -1;
}
