/*
 * Attaches physics entities to two bones of a carrier until a clip event with the name of the bone
 * sets one free. Create spawns them kinematic and without collisions, Follow moves them along with
 * the bones, and Drop hands them over to the simulation. ExchangeState saves nothing but
 * wasDropped, which also keeps Create from spawning a dropped pack again.
 */
#include "Game/AI/Enemy/EnergyPacks.h"

#include "Engine/Physics/CollisionGroups.h"
#include "Engine/Physics/RigidBody.h"
#include "Engine/Scene/Meshes/Skeleton.h"
#include "Game/Entities/Physics/VaelPhysXEntity.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

void EnergyPacks::Create(const VaelBaseEntity& carrier)
{
  for (Pack& pack : m_Packs)
  {
    // An existing pack is skipped too, so a second call spawns no duplicates.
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

void EnergyPacks::Drop(const VString& event)
{
  for (Pack& pack : m_Packs)
  {
    // A repeated event does nothing. A pack without an entity isn't marked as dropped, so Create
    // can still spawn it later.
    if (event != pack.bone || !pack.entity || pack.wasDropped)
      continue;
    pack.wasDropped = true;
    if (vPhysXRigidBody* body = pack.entity->GetRigidBody())
      body->SetGroup(kCollisionGroup_DynamicBody);
    pack.entity->MakeDynamic();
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
  // wasDropped stays set, so the pack doesn't come back with the next Create.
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
