/*
 * Manages what an enemy carries and what his clips do with it: weapon, spit, grenades, flashlight
 * and energy packs. Animation events arrive in OnHandleCallback, which passes those of this
 * enemy's own state machine to HandleAnimationEvent, and that fires, reloads, stomps or releases a
 * grenade. A throw spans several calls: ThrowGrenade prepares it, the clip's event releases it,
 * and DropHeldGrenade cancels it. The weapon is kept in the AI data, so GetWeapon returns null
 * until that exists.
 */
#include "Engine/Physics/RigidBody.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyAIData.h"
#include "Game/AI/IAIInstance.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/AI/Weapons/WeaponDefs.h"
#include "Game/App/GameGlobals.h"
#include "Game/Entities/Components/GrenadeCurveCalculator.h"
#include "Game/World/JobList.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/Zones/ZoneResource.h"

Weapon* Enemy::GetWeapon() const
{
  return m_AIData ? m_AIData->weapon.Get() : nullptr;
}

// Needs the AI data. An empty name or a dead enemy clears the weapon reference instead of creating
// a weapon.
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

void Enemy::PickWeaponUp()
{
  Weapon* weapon = GetWeapon();
  if (!weapon || weapon->GetHolder())
    return;
  // The rigid body must go before the weapon is attached, or physics would go on moving a weapon
  // that should follow its holder.
  if (auto* body = weapon->FindComponent<vPhysXRigidBody>())
    weapon->RemoveComponent(body);
  weapon->AttachToHolder(this);
}

// Creates the shot on first use and keeps it for later ones. A non-null result also tells the
// caller that the AI data and its spit definition exist, so FireSpitShot dereferences both without
// a check.
ShotRequest* Enemy::GetSpitShot()
{
  if (!m_AIData || !m_AIData->spitWeaponDef)
    return nullptr;
  if (!m_SpitShot)
    m_SpitShot = std::make_unique<ShotRequest>();
  return m_SpitShot.get();
}

// Fires a bullet from the mouth when the spitting clip raises its event.
void Enemy::FireSpitShot()
{
  ShotRequest* shot = GetSpitShot();
  if (!shot)
    return;
  hkvVec3 mouth;
  hkvMat3 rotation;
  GetBoneWorldPosition(GetGrannyBone(BONE_HEAD), mouth, rotation);
  Weapon::FireBullets(this, mouth, mouth, rotation.GetColumn(1), *m_AIData->spitWeaponDef, GetShotTarget(), nullptr,
                      *shot);
}

// Returns what the AI aims at. The character is only a target if the line of fire is free, because bullets aimed at a
// character ignore all obstacles.
ShotTarget Enemy::GetShotTarget() const
{
  const AIEnemyOwnerView& view = m_AIInstance->GetOwnerView();
  const bool hasLineOfFire = m_AIInstance->GetContext().knowledge->lineOfFire.found;
  // The two parts are independent: without a line of fire the position can still be valid while
  // the entity is null.
  return {view.isLookAtValid ? view.lookAtPosition : hkvVec3::Unset(),
          hasLineOfFire ? view.targetEntity.Get() : nullptr};
}

hkvVec3 Enemy::GetMuzzleOffset() const
{
  const Weapon* weapon = GetWeapon();
  return weapon ? weapon->GetMuzzleOffset() : hkvVec3();
}

void Enemy::ShowEquipment(bool visible)
{
  if (Weapon* weapon = GetWeapon())
    weapon->SetVisible(visible);
  m_EnergyPacks.SetVisible(visible);
  // Showing does not restart the light or the sound; UpdateFlashlight lights the lamp again when
  // the enemy aims.
  if (!visible)
  {
    m_Flashlight.SwitchOff();
    if (VSoundInstance* sound = GetSoundInstance(m_KillSound))
      sound->Stop();
  }
  SetVisible(visible);
}

// Events of the enemy's clips

void Enemy::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  GrannyEntity::OnHandleCallback(data);
  if (data->m_pSender != &g_Callbacks.OnAnimationEvent && data->m_pSender != &g_Callbacks.OnJobNotification)
    return;
  const auto& event = static_cast<const NamedEventData&>(*data);
  // A value of 0 must not reach the comparison below, where it would match a state machine that is
  // null.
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
  // The energy packs receive each event name, including those handled above.
  m_EnergyPacks.Drop(name);
}

void Enemy::ForwardStomp(const GameConstants::Stomp& stomp)
{
  if (m_AIInstance)
    m_AIInstance->morvikStomp(stomp);
}

// Grenades

// Starts a throw. A spit has no grenade in the hand; it is created when the clip raises its event.
Grenade* Enemy::ThrowGrenade(const GrenadeDef& definition)
{
  if (IsThrowingGrenade())
    return m_HeldGrenade.Get();
  // The throw must be set up before TakeGrenade, which passes it to the new grenade.
  m_GrenadeThrow = GrenadeThrow(FindComponent<GrenadeCurveCalculator>());
  TakeGrenade(&definition);
  RequestCoverThrow();
  return m_HeldGrenade.Get();
}

// Null clears the throw. For a spit only the definition is kept, which marks the throw as pending
// for ReleaseGrenade.
void Enemy::TakeGrenade(const GrenadeDef* definition)
{
  m_ThrownGrenadeDef = definition;
  m_HeldGrenade = nullptr;
  if (!definition || definition->type == GRENADE_GHOULSPIT)
    return;
  m_HeldGrenade = Grenade::Spawn(GetBonePosition(BONE_LEFT_HAND), m_GrenadeThrow, *definition);
  if (m_HeldGrenade)
    m_HeldGrenade->AttachToHand(this);
}

void Enemy::ReleaseGrenade()
{
  if (!m_ThrownGrenadeDef)
    return;
  Grenade* grenade = m_ThrownGrenadeDef->type == GRENADE_GHOULSPIT
                         ? Grenade::Spawn(GetBonePosition(BONE_HEAD), m_GrenadeThrow, *m_ThrownGrenadeDef, this)
                         : m_HeldGrenade.Get();
  // Both are cleared before the release, so a second event from the clip finds no definition and
  // does nothing.
  m_ThrownGrenadeDef = nullptr;
  m_HeldGrenade = nullptr;
  if (grenade)
    grenade->Release(m_GrenadeThrow);
}

// Cancels a throw, for example at death. With the definition gone, a release event that still
// arrives has no effect.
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

// The flashlight is lit while the enemy aims.
void Enemy::UpdateFlashlight()
{
  const Weapon* weapon = GetWeapon();
  if (!m_Flashlight.Exists() || !weapon || GetAnimationSet() != AnimationSet::Enemy)
    return;
  // Shine runs in each such frame because the light must follow the muzzle.
  if (IsActive() && IsWeaponAnimationBusy() && m_Aim.mode != AimMode::None)
    m_Flashlight.Shine(weapon->GetMuzzlePosition(), weapon->GetRotationMatrix());
  else
    m_Flashlight.SwitchOff();
}

void Enemy::CreateEnergyWeaponParts()
{
  if (GetAnimationSet() == AnimationSet::M17Heavy)
    m_EnergyPacks.Create(*this);
}

void Enemy::UpdateEnergyWeaponParts()
{
  if (const VisSkeleton_cl* skeleton = GetMesh() ? GetMesh()->GetSkeleton() : nullptr)
    m_EnergyPacks.Follow(*this, *skeleton);
}
