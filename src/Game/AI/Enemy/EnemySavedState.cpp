#include "Engine/Base/Types/Archive.h"
#include "Engine/Physics/PhysicsObject.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Engine/Scene/Messages.h"
#include "Engine/Scene/Path.h"
#include "Engine/Scene/Resource.h"
#include "Game/AI/Enemy/AICharacterDef.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyAIData.h"
#include "Game/AI/IAIInstance.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/AI/Weapons/WeaponDefs.h"
#include "Game/App/SoundEvents.h"
#include "Game/Entities/VaelDoor.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <cmath>

// Scene files

void Enemy::Serialize(VArchive& archive)
{
  GrannyEntity::Serialize(archive);
  int32_t version = 18;
  archive.Exchange(version);
  if (version < 16 || version > 18)
    return;
  archive.ExchangeReference(m_PatrolPath);
  archive.Exchange(m_State, m_BloodPoints, m_CharacterDefSubID, m_HitPoints);
  archive.ExchangeBoolAsInt(m_IsLastKillAllowed);
  if (version >= 17)
    archive.ExchangeBoolAsInt(m_IsSelectable);
  archive.ExchangeBoolAsInt(m_IsReinforcementFutzi);
  if (version < 18)
  {
    m_HasFlashlight = true;
    return;
  }
  archive.ExchangeBoolAsInt(m_HasFlashlight);
  archive.ExchangeBoolAsInt(m_PreserveWeaponStateInIdle);
}

// Called while zones load, before the enemy has an AI instance. The files are therefore taken from the character
// definition.
void Enemy::GetDependencies(VResourceSnapshot& snapshot)
{
  GrannyEntity::GetDependencies(snapshot);
  if (!GetMesh())
    return;
  const AICharacterDef* definition =
      AICharacterDef::Find(GetMesh()->GetFilename().AsChar(), m_CharacterDefSubID.AsChar());
  const WeaponDef* weapon = definition ? g_WeaponDefs.Find(definition->WeaponDef) : nullptr;
  if (weapon && m_State != kEnemyState_Dead)
    snapshot.AddFile(GetMesh()->GetFilename(), weapon->modelFileName);
  if (GetAnimationSet() == AnimationSet::M17Heavy)
    snapshot.AddFile(GetMesh()->GetFilename(), EnergyPacks::kModel);
}

// Messages

void Enemy::MessageFunction(int id, intptr_t paramA, intptr_t paramB)
{
  switch (id)
  {
    case VAEL_MSG_SAVE_STATE:
    case VAEL_MSG_LOAD_STATE:
      ExchangeSavedState();
      break;
    case VAEL_MSG_CONTACT:
      PushDoor(*reinterpret_cast<const vPhysXContactReport*>(paramA));
      break;
    case VAEL_MSG_LIST_LINKS:
      reinterpret_cast<std::vector<ObjectLink>*>(paramA)->push_back({.name = "Patrol path", .id = "usepath"});
      break;
    case VAEL_MSG_MAY_LINK:
    {
      auto& link = *reinterpret_cast<ObjectLink*>(paramA);
      link.isAllowed = VCast<VisPath_cl>(link.target) != nullptr;
      break;
    }
    case VAEL_MSG_LINKED:
    case VAEL_MSG_UNLINKED:
    {
      const auto& link = *reinterpret_cast<const ObjectLink*>(paramA);
      if (link.index == 0)
        m_PatrolPath = id == VAEL_MSG_LINKED ? VCast<VisPath_cl>(link.target) : nullptr;
      UpdateBrainGuardPoints();
      break;
    }
  }
  if (m_AIInstance)
    m_AIInstance->EngineMessageFunction(id, paramA);
  GrannyEntity::MessageFunction(id, paramA, paramB);
}

// An enemy that walks into a closed door opens it. The door turns away from the enemy, or it would press him against
// the wall.
void Enemy::PushDoor(const vPhysXContactReport& report) const
{
  const int partner = Vael_GetPhysXCollisionPartnerIndexes(&report, this);
  const vPhysXObject* object = partner >= 0 ? report.partners[partner].object : nullptr;
  auto* door = object ? VCast<VaelDoor>(object->GetOwner()) : nullptr;
  if (door && door->EnemyCanOpen && !door->IsOpen)
    door->Open(false, &GetPosition());
}

// Saved games. The records of the AI and the character follow this one.

void Enemy::ExchangeSavedState()
{
  bool isFadingOut = m_FadeOutChain;
  SaveGameExchangeEnum(m_State);
  ExchangePatrolPath();
  SaveGameExchangeBool(m_IsCorpseNoticeable);
  SaveGameExchangeBool(m_IsAbortedDrainConfusion);
  SaveGameExchangeFloat(m_ConfusionTime);
  SaveGameExchangeFloat(m_RecoveryTime);
  SaveGameExchangeInt(m_HitPoints);
  SaveGameExchangeInt(m_BloodPoints);
  SaveGameExchangeBool(isFadingOut);
  m_EnergyPacks.ExchangeState();
  if (m_AIData)
    ExchangeAIData();
  ExchangeWeapon();
  if (ShotRequest* shot = GetSpitShot())
    Weapon::ExchangeShot(*shot, *m_AIData->spitWeaponDef, this, nullptr);
  ExchangeGrenadeThrow();
  if (GetSaveStream()->IsWriting())
    return;
  m_EnergyPacks.SetVisible(IsVisible());  // they were created before the body's visibility was restored
  if (isFadingOut)
    ShowEquipment(false);
  else if (m_State == kEnemyState_Dead && StaysOnFeet())
    StartShortCircuitSound();
  m_EnergyPacks.RemoveDropped();
}

// Reads or writes the weapon. A dead enemy's weapon fades out and is deleted, but a heavy armour, which remains
// standing, keeps its weapon.
void Enemy::ExchangeWeapon()
{
  bool hasWeapon = GetWeapon() != nullptr;
  SaveGameExchangeBool(hasWeapon);
  if (!hasWeapon && !GetSaveStream()->IsWriting())
    RemoveWeapon();
  else if (hasWeapon && GetWeapon())
    GetWeapon()->ExchangeState();
}

// Reads or writes a throw. After loading, its clip continues and releases the grenade.
void Enemy::ExchangeGrenadeThrow()
{
  int32_t type = m_ThrownGrenadeDef ? m_ThrownGrenadeDef->type : -1;
  GrenadeThrow flight = m_GrenadeThrow;
  SaveGameExchangeInt(type);
  SaveGameExchangeFloat(flight.slope);
  SaveGameExchangeVec3(flight.target);
  if (GetSaveStream()->IsWriting())
    return;
  m_GrenadeThrow = std::isfinite(flight.slope) && flight.target.IsValid() ? flight : GrenadeThrow();
  TakeGrenade(type >= 0 && type < kAICount<GRENADE_TYPE> ? g_GrenadeDefs.GetDef(static_cast<GRENADE_TYPE>(type))
                                                         : nullptr);
}

void Enemy::ExchangePatrolPath()
{
  if (GetSaveStream()->IsWriting())
    WriteObjectReferenceString(m_PatrolPath);
  else
    m_PatrolPath = VCast<VisPath_cl>(ReadObjectReferenceString());
}

void Enemy::ExchangeAIData()
{
  bool isPatrolling = m_AIData->patrolPath;  // false while a guard point suspends the patrol
  SaveGameExchangeFloat(m_AIData->remainingPathLength);
  SaveGameExchangeVec3(m_AIData->guardDirection);
  SaveGameExchangeBool(m_AIData->isDefensePoint);
  SaveGameExchangeVec3(m_AIData->guardPosition);
  SaveGameExchangeEnum(m_AIData->moveState);
  SaveGameExchangeBool(isPatrolling);
  m_AIData->patrolPath = isPatrolling ? m_PatrolPath : nullptr;
}
