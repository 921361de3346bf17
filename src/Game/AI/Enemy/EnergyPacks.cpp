#include "Game/AI/Enemy/EnergyPacks.h"

#include "Engine/Physics/Actor.h"
#include "Engine/Physics/CollisionGroups.h"
#include "Engine/Physics/RigidBody.h"
#include "Engine/Scene/Meshes/Skeleton.h"
#include "Game/Effects/Components/LightGeometry.h"
#include "Game/Entities/Physics/VaelPhysXEntity.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

void EnergyPacks::Create(const VaelBaseEntity& carrier)
{
  for (Pack& pack : m_Packs)
  {
    if (pack.entity || pack.wasDropped)
      continue;
    pack.entity =
        VCast<VaelPhysXEntity>(VaelGame::Get()->SpawnEntity("VaelPhysXEntity", kModel, carrier.GetPosition()).Get());
    if (!pack.entity)
      continue;
    pack.entity->MakeKinematic();
    if (vPhysXRigidBody* body = pack.entity->GetRigidBody())
      body->SetGroup(kCollisionGroup_None);  // otherwise the pack would push its carrier away
    pack.entity->SetVisible(carrier.IsVisible());
  }
}

void EnergyPacks::Follow(const VaelBaseEntity& carrier, const VisSkeleton_cl& skeleton)
{
  for (const Pack& pack : m_Packs)
  {
    if (!pack.entity || pack.wasDropped)
      continue;
    hkvVec3 position;
    hkvQuat rotation;
    carrier.GetBoneCurrentWorldSpaceTransformation(skeleton.GetBoneIndexByName(pack.bone), position, rotation);
    pack.entity->SetPosition(position);
    pack.entity->SetRotationMatrix(hkvMat3(rotation));
  }
}

// The player throws the pack past his own hip: it would land on his feet. Its axes are those of the bone: up, forward
// and to the carrier's left.
static void ThrowAside(const VaelPhysXEntity& pack, float side)
{
  constexpr float kUp = 90.0f;       // cm/s
  constexpr float kBack = 120.0f;    // cm/s
  constexpr float kAside = 240.0f;   // cm/s
  constexpr float kTumbling = 5.0f;  // radians per second
  NxActor* actor = pack.GetActor();
  if (!actor)
    return;
  const hkvMat3 rotation = pack.GetRotationMatrix();
  actor->SetLinearVelocity(rotation * hkvVec3(kUp, -kBack, side * kAside));
  actor->SetAngularVelocity(rotation.GetColumn(1) * (side * kTumbling));
}

static void PutOutLamps(VaelPhysXEntity& pack)
{
  auto* lamps = new LightGeometry;
  pack.AddComponent(lamps);
  lamps->SetStatus(false);
}

void EnergyPacks::Drop(const VString& event)
{
  for (Pack& pack : m_Packs)
  {
    if (event != pack.bone || !pack.entity || pack.wasDropped)
      continue;
    pack.wasDropped = true;
    if (vPhysXRigidBody* body = pack.entity->GetRigidBody())
      body->SetGroup(kCollisionGroup_DynamicBody);
    pack.entity->MakeDynamic();
    ThrowAside(*pack.entity.Get(), pack.side);
    PutOutLamps(*pack.entity.Get());
  }
}

void EnergyPacks::SetVisible(bool isVisible)
{
  for (const Pack& pack : m_Packs)
    if (pack.entity)
      pack.entity->SetVisible(isVisible);
}

void EnergyPacks::RemoveDropped()
{
  for (const Pack& pack : m_Packs)
    if (pack.entity && pack.wasDropped)
      pack.entity->DisposeObject();
}

void EnergyPacks::Remove()
{
  for (const Pack& pack : m_Packs)
    if (pack.entity)
      pack.entity->DisposeObject();
}

void EnergyPacks::ExchangeState()
{
  for (Pack& pack : m_Packs)
    SaveGameExchangeBool(pack.wasDropped);
}
