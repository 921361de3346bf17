#include "Game/Entities/Physics/RigidBodyState.h"

#include "Engine/Physics/Actor.h"
#include "Engine/Physics/RigidBody.h"
#include "Engine/Scene/Entity.h"
#include "Game/World/Saves/SaveStream.h"

namespace
{
struct RigidBodyState
{
  bool isEnabled = true;
  bool isKinematic = false;
  bool isSleeping = true;
  hkvVec3 linearVelocity;
  hkvVec3 angularVelocity;

  void Read(const vPhysXRigidBody& body)
  {
    isEnabled = body.IsEnabled();
    isKinematic = body.GetPhysicsMode() == PhysicsMode::Kinematic;
    const NxActor* actor = body.GetActor();
    if (!actor || isKinematic)
      return;
    isSleeping = actor->IsSleeping();
    linearVelocity = actor->GetLinearVelocity();
    angularVelocity = actor->GetAngularVelocity();
  }

  void Apply(vPhysXRigidBody& body) const
  {
    body.SetEnabled(isEnabled);
    body.SetPosition(body.GetOwnerEntity()->GetPosition());
    NxActor* actor = body.GetActor();
    if (!actor)
      return;
    if (isKinematic)
      return actor->RaiseBodyFlag(NX_BF_KINEMATIC);
    actor->ClearBodyFlag(NX_BF_KINEMATIC);
    if (isSleeping)
      return actor->PutToSleep();
    actor->SetLinearVelocity(linearVelocity);
    actor->SetAngularVelocity(angularVelocity);
    actor->WakeUp();
  }

  void Exchange(VaelSaveGame& stream)
  {
    stream.Exchange(isEnabled);
    stream.Exchange(isKinematic);
    stream.Exchange(isSleeping);
    stream.Exchange(linearVelocity);
    stream.Exchange(angularVelocity);
  }
};
}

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
  RigidBodyState state;
  if (stream.IsWriting())
    state.Read(*body);
  state.Exchange(stream);
  if (body && !stream.IsWriting())
    state.Apply(*body);
}
