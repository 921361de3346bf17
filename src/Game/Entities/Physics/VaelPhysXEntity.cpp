/*
 * Puts a physics object to sleep at the start and plays a sound when it hits something. Blows
 * reach PlayCollisionSound by two paths: contact messages pass the current speed, and
 * ThinkFunction compares the speeds of successive frames to catch hits without a new contact. Both
 * paths share the checks and the waiting time there, so an impact noticed twice within that time
 * sounds only once. MakeKinematic and MakeDynamic switch who moves the body.
 */
#include "Game/Entities/Physics/VaelPhysXEntity.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/Actor.h"
#include "Engine/Scene/Messages.h"
#include "Game/App/GameModule.h"
#include "Game/App/SoundEvents.h"

#include <utility>

V_DEFINE_CLASS(VaelPhysXEntity, vPhysXEntity, GameModule);
V_REGISTER_VARIABLES(VaelPhysXEntity, VaelPhysXEntity_BuildVarList,
                     "Vael Physics Entity.Same as vPhysXEntity but also Raises Noise Events on collision");

void VaelPhysXEntity::VaelPhysXEntity_BuildVarList(VARIABLE_LIST& list)
{
  vPhysXEntity_BuildVarList(list);
  list.Add<&VaelPhysXEntity::CollisionSoundEventName>(
      "CollisionSoundEventName", "vael/sfx/physics/physics_cardboardbox", "Sound event name to play on collision.");
  list.Add<&VaelPhysXEntity::CollisionMinVelocity>(
      "CollisionMinVelocity", "20",
      "min velocity the object needs to make a sound (i.e. throw kAIStimulus_SuspiciousNoise stimulus and play sound "
      "file with 0.25f volume");
  list.Add<&VaelPhysXEntity::CollisionMaxVelocity>(
      "CollisionMaxVelocity", "100", "max velocity the object needs to play the sound with 1.0f volume..");
}

// Life

void VaelPhysXEntity::InitFunction()
{
  vPhysXEntity::InitFunction();
  SetTraceAccuracy(kTrace_BoundingBox);
  if (vPhysXRigidBody* body = GetRigidBody())
    body->SetPhysicsMode(body->GetPhysicsMode());
  if (NxActor* actor = GetActor())
    actor->PutToSleep();
}

void VaelPhysXEntity::ThinkFunction()
{
  constexpr float kBelowTheWorld = -10000.0f;
  ListenForBlows();
  if (GetPosition().z >= kBelowTheWorld)
    return;
  // An object that has fallen this far is put to sleep and stops thinking, which also ends the
  // search for blows.
  if (NxActor* actor = GetActor())
    actor->PutToSleep();
  SetThinkFunctionStatus(false);
}

void VaelPhysXEntity::Serialize(VArchive& archive)
{
  vPhysXEntity::Serialize(archive);
  uint8_t version = 1;
  archive.Exchange(version);
  if (version == 1)
    archive.Exchange(CollisionSoundEventName, CollisionMinVelocity, CollisionMaxVelocity);
}

void VaelPhysXEntity::MessageFunction(int id, intptr_t paramA, intptr_t paramB)
{
  if (const vPhysXRigidBody* body = GetRigidBody(); id == VAEL_MSG_CONTACT && paramA != 0 && body)
    PlayCollisionSound(body->GetVelocity().GetLength());
  vPhysXEntity::MessageFunction(id, paramA, paramB);
}

// Plays a sound when the body loses speed suddenly. A body that topples over always touches the floor, so there is no
// new contact when it lands.
void VaelPhysXEntity::ListenForBlows()
{
  constexpr float kBlow = 60.0f;  // cm/s lost within a frame
  const vPhysXRigidBody* body = GetRigidBody();
  const float speed = body ? body->GetVelocity().GetLength() : 0.0f;
  const float before = std::exchange(m_LastSpeed, speed);
  // A drop from 90 to 20 is a loss of 70 and counts; from 90 to 40 it is only 50 and does not. The
  // speed before the blow is passed on, because the remaining one may be below
  // CollisionMinVelocity.
  if (before - speed > kBlow)
    PlayCollisionSound(before);
}

void VaelPhysXEntity::PlayCollisionSound(float speed)
{
  constexpr float kSoundInterval = 0.5f;  // seconds
  const vPhysXRigidBody* body = GetRigidBody();
  if (!body || body->GetPhysicsMode() != PhysicsMode::Dynamic || CollisionSoundEventName.IsEmpty())
    return;
  const float now = Vision::GetTimer()->GetTime();
  // After a sound at 10.0 s, a blow at 10.3 s is dropped. The time is stored only when a blow
  // passes these checks, so dropped blows do not prolong the wait.
  if (speed < CollisionMinVelocity || now - m_LastSoundTime <= kSoundInterval)
    return;
  m_LastSoundTime = now;
  PlaySoundEvent(GetPosition(), CollisionSoundEventName.AsChar());
}

// Motion

void VaelPhysXEntity::MakeKinematic()
{
  if (NxActor* actor = GetActor())
    actor->RaiseBodyFlag(NX_BF_KINEMATIC);
}

void VaelPhysXEntity::MakeDynamic()
{
  NxActor* actor = GetActor();
  if (!actor)
    return;
  // The flag is cleared first, so that the actor is already dynamic when it wakes. Without the
  // waking, a sleeping actor would stay where it is.
  actor->ClearBodyFlag(NX_BF_KINEMATIC);
  actor->WakeUp();
}
