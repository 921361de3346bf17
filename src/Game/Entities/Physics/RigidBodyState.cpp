/*
 * Switches an entity's rigid body on or off and passes its state through a save stream, with one
 * function for saving and loading so that the order of the values is the same.
 */
#include "Game/Entities/Physics/RigidBodyState.h"

#include "Engine/Physics/RigidBody.h"
#include "Engine/Scene/Entity.h"
#include "Game/World/Saves/SaveStream.h"

void SetRigidBodyEnabled(VisBaseEntity_cl& entity, bool enabled)
{
  if (auto* body = entity.FindComponent<vPhysXRigidBody>())
    body->SetEnabled(enabled);
}

void ExchangeRigidBodyState(VaelSaveGame& stream, VisBaseEntity_cl& entity)
{
  auto* body = entity.FindComponent<vPhysXRigidBody>();
  bool hasBody = body != nullptr;
  stream.Exchange(hasBody);
  if (!hasBody)
    return;
  // Without a body, default values still go through the stream, so that reading stays in step with
  // what was saved.
  bool isEnabled = body && body->IsEnabled();
  auto motion = body ? body->GetMotionState() : vPhysXRigidBody::MotionState();
  stream.Exchange(isEnabled);
  stream.Exchange(motion.isKinematic);
  stream.Exchange(motion.isSleeping);
  stream.Exchange(motion.linearVelocity);
  stream.Exchange(motion.angularVelocity);
  if (!body || stream.IsWriting())
    return;
  body->SetEnabled(isEnabled);
  body->SetPosition(entity.GetPosition());
  body->SetMotionState(motion);
}
