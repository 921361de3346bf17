#include "Engine/Physics/CollisionGroups.h"
#include "Engine/Physics/RigidBody.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Light.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Engine/Scene/Meshes/Skeleton.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyAIData.h"
#include "Game/AI/IAIInstance.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/AI/Weapons/WeaponDefs.h"
#include "Game/App/GameGlobals.h"
#include "Game/Entities/Components/GrenadeCurveCalculator.h"
#include "Game/Entities/Physics/VaelPhysXEntity.h"
#include "Game/World/JobList.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneResource.h"

static constexpr const char* kEnergyPartBones[] = {"RibCageBone001", "RibCageBone002"};  // also their events

Weapon* Enemy::GetWeapon() const
{
  return m_AIData ? m_AIData->weapon.Get() : nullptr;
}

void Enemy::CreateWeapon(const VString& definitionName)
{
  Weapon* weapon =
      definitionName.IsEmpty() || m_State == kEnemyState_Dead
          ? nullptr
          : Weapon::Create(definitionName.AsChar(), hkvVec3(), static_cast<ZoneResource*>(GetParentZone()));
  m_AIData->weapon = weapon;
  if (!weapon)
    return;
  weapon->SetParentZone(GetParentZone());
  weapon->AttachToHolder(this);
  weapon->SetVisible(IsVisible());
}

void Enemy::RemoveWeapon()
{
  if (Weapon* weapon = GetWeapon())
    VisGame_cl::RemoveEntity(weapon);
}

// Spits from the mouth. Called at the event of the spitting clip.
void Enemy::FireSpitShot()
{
  const WeaponDef* definition = m_AIData ? m_AIData->spitWeaponDef : nullptr;
  if (!definition)
    return;
  if (!m_SpitShot)
    m_SpitShot = std::make_unique<ShotRequest>();
  hkvVec3 mouth;
  hkvMat3 rotation;
  GetBoneWorldPosition(GetGrannyBone(BONE_HEAD), mouth, rotation);
  Weapon::FireBullets(this, mouth, mouth, rotation.GetColumn(1), *definition, GetShotTarget(), nullptr, *m_SpitShot);
}

// Only somebody in the line of fire can be hit: bullets that are aimed at a character meet nothing else on their way.
ShotTarget Enemy::GetShotTarget() const
{
  const AIEnemyOwnerView& view = m_AIInstance->GetOwnerView();
  const bool hasLineOfFire = m_AIInstance->GetContext().knowledge->lineOfFire.found;
  return {view.isLookAtValid ? view.lookAtPosition : hkvVec3::Unset(),
          hasLineOfFire ? view.targetEntity.Get() : nullptr};
}

void Enemy::ShowEquipment(bool visible)
{
  if (Weapon* weapon = GetWeapon())
    weapon->SetVisible(visible);
  for (const EnergyPart& part : m_EnergyParts)
  {
    if (part.entity)
      part.entity->SetVisible(visible);
  }
  if (!visible)
  {
    SwitchFlashlightOff();
    if (VSoundInstance* sound = GetSoundInstance(m_KillSound))
      sound->Stop();
  }
  SetVisible(visible);
}

// Events of its clips

void Enemy::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  GrannyEntity::OnHandleCallback(data);
  if (data->m_pSender != &g_Callbacks.OnAnimationEvent && data->m_pSender != &g_Callbacks.OnJobNotification)
    return;
  const auto& event = static_cast<const NamedEventData&>(*data);
  if (event.m_Value == 0)
    return;
  if (event.m_Value == reinterpret_cast<intptr_t>(GetRootStateMachine()))
    HandleAnimationEvent(event.m_Name);
  else if (event.m_Value == reinterpret_cast<intptr_t>(this) && event.m_Name == "FinishedFadeOut")
    OnBodyFadedOut();
}

void Enemy::HandleAnimationEvent(const VString& name)
{
  Weapon* weapon = GetWeapon();
  if (name == "PullTrigger" && weapon)
    weapon->PullTrigger(GetShotTarget(), m_AIInstance->GetOwnerView().eyePosition);
  else if (name == "ReloadWeapon" && weapon)
    weapon->Reload();
  else if (name == "Spit")
    FireSpitShot();
  else if (name == "throw_grenade")
    ReleaseGrenade();
  else if (name == "MutJumpStomp")
    ForwardStomp(GetGameGlobals()->GetConstants().morvikJumpStomp);
  else if (name == "MutBullrushStomp")
    ForwardStomp(GetGameGlobals()->GetConstants().morvikBullrushStomp);
  for (size_t i = 0; i < std::size(m_EnergyParts); ++i)
  {
    if (name == kEnergyPartBones[i])
      DropEnergyWeaponPart(m_EnergyParts[i]);
  }
}

void Enemy::ForwardStomp(const GameConstants::Stomp& stomp)
{
  if (m_AIInstance)
    m_AIInstance->morvikStomp(stomp);
}

// Grenades

// A spit comes out of the mouth later, with the clip's event.
Grenade* Enemy::ThrowGrenade(const GrenadeDef& definition)
{
  if (IsThrowingGrenade())
    return m_HeldGrenade.Get();
  m_ThrownGrenadeDef = &definition;
  m_GrenadeThrow = GrenadeThrow(FindComponent<GrenadeCurveCalculator>());
  m_HeldGrenade = nullptr;
  if (definition.type != GRENADE_GHOULSPIT)
  {
    m_HeldGrenade = Grenade::Spawn(GetBonePosition(BONE_LEFT_HAND), m_GrenadeThrow, definition);
    if (m_HeldGrenade)
      m_HeldGrenade->AttachToHand(this);
  }
  RequestCoverThrow();
  return m_HeldGrenade.Get();
}

void Enemy::ReleaseGrenade()
{
  if (!m_ThrownGrenadeDef)
    return;
  Grenade* grenade = m_ThrownGrenadeDef->type == GRENADE_GHOULSPIT
                         ? Grenade::Spawn(GetBonePosition(BONE_HEAD), m_GrenadeThrow, *m_ThrownGrenadeDef, this)
                         : m_HeldGrenade.Get();
  m_ThrownGrenadeDef = nullptr;
  m_HeldGrenade = nullptr;
  if (grenade)
    grenade->Release(m_GrenadeThrow);
}

void Enemy::DropHeldGrenade()
{
  if (m_HeldGrenade)
    m_HeldGrenade->Drop();
  m_HeldGrenade = nullptr;
  m_ThrownGrenadeDef = nullptr;
}

void Enemy::StartGrenadeCurve(const hkvVec3& target)
{
  if (auto* calculator = FindComponent<GrenadeCurveCalculator>())
    calculator->StartThrow(GetBonePosition(BONE_LEFT_HAND), target);
}

// The flashlight on the weapon. It is lit while the enemy aims.

void Enemy::CreateFlashlight()
{
  constexpr float kReach = 800.0f;
  constexpr VColorRef kColor{255, 241, 165};
  if (!m_HasFlashlight || m_Flashlight)
    return;
  m_Flashlight = VaelGame::Get()->SpawnLight(GetPosition(), VisLightType::Spot, kReach);
  m_Flashlight->SetColor(kColor);
  m_Flashlight->SetMultiplier(0.5f);
  m_Flashlight->SetProjectionAngle(60.0f);
  m_Flashlight->m_IsMovable = true;
  VaelGame::Get()->SwitchLightOff(m_Flashlight);
}

void Enemy::UpdateFlashlight()
{
  if (!m_Flashlight || !GetWeapon() || GetAnimationSet() != AnimationSet::Enemy)
    return;
  if (!IsActive() || !IsWeaponAnimationBusy() || m_Aim.mode == AimMode::None)
    return SwitchFlashlightOff();

  const Weapon& weapon = *GetWeapon();
  const hkvVec3 position = weapon.GetMuzzlePosition();
  const hkvMat3& rotation = weapon.GetRotationMatrix();
  if (!m_FlashlightCone)
  {
    const auto file = VisParticleGroupManager_cl::GlobalManager().LoadFromFile("particles/part_flashlightcone.xml");
    m_FlashlightCone = file ? file->CreateParticleEffectInstance(position) : nullptr;
  }
  for (VisObject3D_cl* part :
       {static_cast<VisObject3D_cl*>(m_Flashlight), static_cast<VisObject3D_cl*>(m_FlashlightCone)})
  {
    if (!part)
      continue;
    part->SetPosition(position);
    part->SetRotationMatrix(rotation);
  }
  if (!m_Flashlight->IsOn())
    VaelGame::Get()->SwitchLightOn(m_Flashlight);
}

void Enemy::SwitchFlashlightOff()
{
  if (m_FlashlightCone)
    m_FlashlightCone->DisposeObject();
  m_FlashlightCone = nullptr;
  if (m_Flashlight && m_Flashlight->IsOn())
    VaelGame::Get()->SwitchLightOff(m_Flashlight);
}

// The energy packs of the heavy armour, which the player can pull off

void Enemy::CreateEnergyWeaponParts()
{
  if (GetAnimationSet() != AnimationSet::M17Heavy)
    return;
  for (EnergyPart& part : m_EnergyParts)
  {
    if (part.entity || part.wasDropped)
      continue;
    part.entity =
        VCast<VaelPhysXEntity>(VaelGame::Get()->SpawnEntity("VaelPhysXEntity", kEnergyPartModel, GetPosition()).Get());
    if (!part.entity)
      continue;
    part.entity->MakeKinematic();
    if (vPhysXRigidBody* body = part.entity->GetRigidBody())
      body->SetGroup(kCollisionGroup_None);  // on its back it would push its carrier away
    part.entity->SetVisible(IsVisible());
  }
}

void Enemy::UpdateEnergyWeaponParts()
{
  for (size_t i = 0; i < std::size(m_EnergyParts); ++i)
  {
    VaelPhysXEntity* entity = m_EnergyParts[i].entity.Get();
    const VisSkeleton_cl* skeleton = GetMesh() ? GetMesh()->GetSkeleton() : nullptr;
    if (!entity || m_EnergyParts[i].wasDropped || !skeleton)
      continue;
    hkvVec3 position;
    hkvQuat rotation;
    GetBoneCurrentWorldSpaceTransformation(skeleton->GetBoneIndexByName(kEnergyPartBones[i]), position, rotation);
    entity->SetPosition(position);
    entity->SetRotationMatrix(hkvMat3(rotation));
  }
}

void Enemy::DropEnergyWeaponPart(EnergyPart& part)
{
  if (!part.entity || part.wasDropped)
    return;
  part.wasDropped = true;
  if (vPhysXRigidBody* body = part.entity->GetRigidBody())
    body->SetGroup(kCollisionGroup_DynamicBody);
  part.entity->MakeDynamic();
}

void Enemy::RemoveDroppedEnergyParts()
{
  for (EnergyPart& part : m_EnergyParts)
  {
    if (part.entity && part.wasDropped)
      part.entity->DisposeObject();
  }
}
