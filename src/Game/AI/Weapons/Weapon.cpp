/*
 * Carries an enemy's gun through its life: it spawns from a definition, follows a bone of its
 * holder, fires, draws a laser and is removed after a fade. A shot spans several frames.
 * PullTrigger calls FireBullets, which aims each bullet and queues its ray, and ThinkFunction
 * polls m_Shot until the rays are done and passes it to Projectile::ProcessFinishedShot. While a
 * request is pending, FireBullets starts no other shot with it. The laser keeps the wish apart
 * from the actual state, so that a hidden weapon gets its beam back when it reappears.
 */
#include "Game/AI/Weapons/Weapon.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/RigidBody.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Light.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Engine/Scene/Meshes/Skeleton.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Game/AI/Weapons/Projectiles.h"
#include "Game/AI/Weapons/WeaponDefs.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/GameConstants.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/SoundEvents.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/Effects/Components/ThreeDirLighting.h"
#include "Game/World/JobList.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneResource.h"

#include <algorithm>

V_DEFINE_CLASS(Weapon, VaelBaseEntity, GameModule);

// Returns null after a warning if the effect can't be started, so callers that keep the result
// have to test it. The warning text is the start of the message and tells which effect of the
// weapon was meant.
static VSmartPtr<VisParticleEffect_cl> StartWeaponEffect(const VString& fileName, const hkvVec3& position,
                                                         const hkvVec3& direction, const char* warning)
{
  VisParticleEffect_cl* effect = VStartParticleEffect(fileName.AsChar(), position);
  if (effect)
    effect->SetDirection(direction);
  else
    VisError_cl::Warning("%s '%s' could not be loaded\n", warning, fileName.AsChar());
  return effect;
}

// Life

Weapon* Weapon::Create(const char* definitionName, const hkvVec3& position, ZoneResource* zone)
{
  // Both lookups can fail, the definition by its name and the spawn by the engine. Callers get
  // null in either case and no half-made weapon.
  const WeaponDef* definition = g_WeaponDefs.Find(definitionName);
  if (!definition)
    return nullptr;
  const VSmartPtr<VisBaseEntity_cl> entity =
      VaelGame::Get()->SpawnEntity("Weapon", definition->modelFileName.AsChar(), position);
  if (!entity)
    return nullptr;
  auto* weapon = static_cast<Weapon*>(entity.Get());
  // The definition is set after the spawn, so code that runs during SpawnEntity still finds m_Def
  // null.
  weapon->m_Def = definition;
  weapon->m_Clip = definition->DrawClipSize();
  for (const VString& event : {definition->shootSoundEventName, definition->reloadSoundEventName})
    if (!event.IsEmpty())
      VSoundManager::GlobalManager().PreloadEvent(event);  // avoids reading the file when the first shot is fired
  if (zone)
    FindSnapshotTextures(zone, {weapon});
  // Without a mesh or a skeleton, both bone indices stay at -1. EjectShell takes a negative index
  // as a weapon that ejects no shells.
  const VisSkeleton_cl* skeleton = weapon->GetMesh() ? weapon->GetMesh()->GetSkeleton() : nullptr;
  if (skeleton)
  {
    weapon->m_MuzzleBone = skeleton->GetBoneIndexByName(definition->muzzleBoneName);
    weapon->m_ShellEjectBone = skeleton->GetBoneIndexByName(definition->shellEjectBoneName);
  }
  return weapon;
}

void Weapon::InitFunction()
{
  VaelBaseEntity::InitFunction();
  // The engine has to be told to call ThinkFunction. Without it, finished shots would never be
  // processed and the muzzle light would stay on.
  SetThinkFunctionStatus(true);
  // The test keeps a second initialization from adding the lighting component twice.
  if (!FindComponent<ThreeDirLighting>())
    AddComponent(new ThreeDirLighting("weapon", 2));
}

void Weapon::DeInitFunction()
{
  // The fade job and the job callback both refer to this weapon, so they are cut off before the
  // entity's own teardown in the base class.
  g_Callbacks.OnJobNotification.DeregisterCallback(this);
  DisposeRefObject(m_FadeJob);
  SetLaserEnabled(false);
  m_MuzzleLight = nullptr;
  if (m_MuzzleEffect)
    m_MuzzleEffect->SetFinished();
  m_MuzzleEffect = nullptr;
  VaelBaseEntity::DeInitFunction();
}

void Weapon::OnDispose()
{
  m_Shot.ray.reset();
  VaelBaseEntity::OnDispose();
}

// Ages the muzzle light and effect first, then looks whether the rays of the last shot are done.
// The holder passed on is null if the weapon was dropped while its bullets were in flight.
void Weapon::ThinkFunction()
{
  m_MuzzleLightTime -= Vision::GetTimer()->GetTimeDifference();
  if (m_MuzzleLightTime <= 0.0f)
    m_MuzzleLight = nullptr;
  if (m_MuzzleEffect && m_MuzzleEffect->IsFinished())
    m_MuzzleEffect = nullptr;
  DrawDebug();
  if (m_Shot.IsFinished())
    Projectile::ProcessFinishedShot(*m_Def, m_Shot, m_Holder.Get());
  UpdateLaser();
}

void Weapon::DrawDebug() const
{
  if (!wpn_showWeaponBBoxes && !wpn_showWeaponBoneAxes)
    return;
  DebugPrimitiveManager& shapes = VaelGame::Get()->GetDebugPrimitives();
  if (wpn_showWeaponBBoxes && GetMesh())
  {
    const hkvAlignedBBox& box = GetMesh()->GetBoundingBox();
    // The center of the box is in mesh space, so it is rotated before the weapon's position is
    // added.
    shapes.AddBox(GetPosition() + GetRotationMatrix() * box.GetCenter(), GetRotationMatrix(), box.GetExtent());
  }
  static constexpr VColorRef kAxisColors[] = {{255, 0, 0}, {0, 255, 0}, {0, 0, 255}};
  for (int axis = 0; axis < 3 && wpn_showWeaponBoneAxes; ++axis)
    shapes.AddLine(GetPosition(), GetPosition() + GetRotationMatrix().GetColumn(axis) * 30.0f, kAxisColors[axis]);
}

// Reads or writes a bullet in flight. Loading casts its ray again, so that it hits in the next frame.
void Weapon::ExchangeShot(ShotRequest& shot, const WeaponDef& definition, VisBaseEntity_cl* shooter, Weapon* weapon)
{
  // The flag comes first, so an idle shot takes up one value and reading knows where to stop.
  // Reading and writing share these calls, and changing their order makes existing saves
  // unreadable.
  SaveGameExchangeBool(shot.isPending);
  if (!shot.isPending)
    return;
  SaveGameExchangeEnum(shot.kind);
  for (hkvVec3* vector : {&shot.origin, &shot.muzzle, &shot.direction})
    SaveGameExchangeVec3(*vector);
  shot.pellets.resize(static_cast<size_t>(GetSaveStream()->ExchangeCount(shot.pellets.size(), 1)));
  for (std::unique_ptr<ShotRequest>& pellet : shot.pellets)
  {
    // After a resize for reading, the new entries are null and get a fresh request. When writing,
    // the existing pellets are kept.
    pellet = pellet ? std::move(pellet) : std::make_unique<ShotRequest>();
    ExchangeShot(*pellet, definition, shooter, weapon);
  }
  if (!GetSaveStream()->IsWriting())
    CastBullet(shot, definition, shooter, weapon);
}

void Weapon::ExchangeState()
{
  ExchangeShot(m_Shot, *m_Def, m_Holder.Get(), this);
  bool isFading = m_FadeJob != nullptr;
  SaveGameExchangeInt(m_Clip);
  SaveGameExchangeBool(m_IsLaserWanted);
  SaveGameExchangeBool(isFading);
  bool isVisible = IsVisible();  // a boss who beams himself away hides his weapon
  SaveGameExchangeBool(isVisible);
  // SetLaserEnabled comes after SetVisible, so the saved laser state wins over anything
  // OnVisibilityChanged may have set.
  SetVisible(isVisible);
  bool isLaserOn = m_Laser.isOn;
  SaveGameExchangeBool(isLaserOn);
  SetLaserEnabled(isLaserOn);
  SaveGameExchangeVec3(m_Laser.swayTarget);
  SaveGameExchangeVec3(m_Laser.swayOffset);
  SaveGameExchangeVec3(m_Laser.swayVelocity);
  SaveGameExchangeFloat(m_Laser.swayTimer);
  SaveGameExchangeFloat(m_Laser.range);
  // A fade isn't resumed after loading. A weapon that was saved while fading is hidden and removed
  // at once.
  if (!isFading || GetSaveStream()->IsWriting())
    return;
  SetVisible(false);
  VisGame_cl::RemoveEntity(this);
}

// Queues a fade followed by a notification that carries this weapon's address, and
// OnHandleCallback does the removal when it arrives. A second call while the job exists changes
// nothing but the laser wish.
void Weapon::FadeOut()
{
  SetLaserWanted(false);
  if (m_FadeJob)
    return;
  m_FadeJob = new JobChain(
      CompositeJob::Attach(new EntityFadeJob(this, GetGameGlobals()->GetConstants().objectfadetime.weaponFadeOut, true),
                           new NotifyJob("FinishedFadeOut", reinterpret_cast<intptr_t>(this))));
  VaelGame::Get()->GetJobs().AddJob(m_FadeJob);
  g_Callbacks.OnJobNotification.RegisterCallback(this);
}

void Weapon::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  const auto& notification = static_cast<const NamedEventData&>(*data);
  // Notifications of other jobs arrive here too. When two weapons fade at the same time, the name
  // is the same for both and the address tells them apart.
  if (notification.m_Name != "FinishedFadeOut" || notification.m_Value != reinterpret_cast<intptr_t>(this))
    return;
  SetVisible(false);
  m_FadeJob = nullptr;
  VisGame_cl::RemoveEntity(this);
}

// In the hand

void Weapon::AttachToHolder(GrannyEntity* holder)
{
  // The old holder is released first. With null as the new holder, the work ends there, because
  // UpdatePosAndOri returns without a holder.
  if (m_Holder)
    Detach();
  m_Holder = holder;
  UpdatePosAndOri();
}

GrannyEntity* Weapon::GetHolder() const
{
  return m_Holder.Get();
}

// Takes the weapon from its holder and lets it fall.
void Weapon::Detach()
{
  SetLaserWanted(false);
  // UpdatePosAndOri copies the holder's opacity, so a gun dropped by a half-vanished holder would
  // stay half transparent. A running fade keeps its own value.
  if (!m_FadeJob)
    SetOpacity(1.0f);
  m_Holder = nullptr;
  // A weapon that already has a body keeps it, so that a repeated drop doesn't add a second one.
  if (FindComponent<vPhysXRigidBody>())
    return;
  auto* body = new vPhysXRigidBody;
  body->m_MotionType = PhysicsMode::Dynamic;
  body->SetGroup(kCollisionGroup_Debris);
  body->SetMass(0.1f);
  AddComponent(body);
}

int Weapon::FindCarryingBone(const GrannyEntity& holder) const
{
  BoneIndices bone = BONE_WEAPON;
  const VString& name = m_Def->overriddenWeaponBoneInHolder;
  // An empty name means the normal weapon bone and gives no warning.
  if (!name.IsEmpty() && !FindBoneIndexByName(name, bone))
    VisError_cl::Warning(
        "Weapon::UpdatePosAndOri: overridden bone to hold the weapon '%s' in WeaponDef '%s' does not "
        "map to a BoneIndices enum (falling back to BONE_WEAPON now)",
        name.AsChar(), m_Def->name.AsChar());
  return holder.GetGrannyBone(bone);
}

// A pistol hangs at the hip. It changes between hand and holster when the drawing or holstering hand reaches the
// holster.
void Weapon::UpdateHolster(const GrannyEntity& holder)
{
  constexpr float kReach = 20.0f;
  if (holder.GetAnimationSet() != AnimationSet::PistolEnemy || holder.IsWeaponAnimationBusy())
  {
    m_IsInHolster = false;
    return;
  }
  const bool isHolstering = holder.IsAnyActive(BodyState::HolsterWeapon);
  const bool isMoving = isHolstering || holder.IsAnyActive(BodyState::DrawWeapon);
  const float distance = holder.GetBonePosition(BONE_WEAPON).GetDistanceTo(holder.GetBonePosition(BONE_HOLSTER));
  // Between the two places, the last state is kept. If drawing starts with the hand 45 units away,
  // the pistol stays in the holster until the distance falls below 20, then moves to the hand.
  // Holstering works the other way round. With neither motion active, it rests in the holster.
  if (!isMoving || distance < kReach)
    m_IsInHolster = isHolstering || !isMoving;
}

void Weapon::UpdatePosAndOri()
{
  const GrannyEntity* holder = m_Holder.Get();
  if (!holder)
    return;
  if (!m_FadeJob)
    SetOpacity(holder->GetOpacity());  // otherwise, it would hang in the air while the holder appears or vanishes
  // Must run before the bone is chosen, since it decides between holster and hand.
  UpdateHolster(*holder);
  const int bone = m_IsInHolster ? holder->GetGrannyBone(BONE_HOLSTER) : FindCarryingBone(*holder);
  hkvVec3 position;
  hkvMat3 rotation;
  // If the bone has no position, the weapon keeps its last place.
  if (holder->GetBoneWorldPosition(bone, position, rotation))
  {
    // The columns still form a rotation: x cross -z gives y, which is the new third column.
    if (m_IsInHolster)  // turns the barrel down and the grip backwards
      rotation = {rotation.GetColumn(0), -rotation.GetColumn(2), rotation.GetColumn(1)};
    SetPosition(position);
    SetRotationMatrix(rotation);
  }
  // Comes last, because the muzzle position depends on the transformation that was just set.
  UpdateMuzzle();
}

hkvVec3 Weapon::GetMuzzlePosition() const
{
  hkvVec3 position;
  hkvQuat rotation;
  GetBoneCurrentWorldSpaceTransformation(m_MuzzleBone, position, rotation);
  return position;
}

// The transposed matrix of a rotation is its inverse, so the result doesn't change when the weapon
// turns. With the weapon at (100, 0, 0), its x axis pointing along world y and the muzzle at (100,
// 30, 0), the offset is (30, 0, 0).
hkvVec3 Weapon::GetMuzzleOffset() const
{
  return GetRotationMatrix().GetTransposed() * (GetMuzzlePosition() - GetPosition());
}

void Weapon::UpdateMuzzle()
{
  if (!m_MuzzleLight && !m_MuzzleEffect)
    return;
  const hkvVec3 muzzle = GetMuzzlePosition();
  if (m_MuzzleLight)
    m_MuzzleLight->SetPosition(muzzle);
  if (!m_MuzzleEffect)
    return;
  m_MuzzleEffect->SetPosition(muzzle);
  m_MuzzleEffect->SetRotationMatrix(GetRotationMatrix());
}

// Uses the wish and not the current state, so the beam returns when the weapon becomes visible
// again.
void Weapon::OnVisibilityChanged(bool visible)
{
  SetLaserEnabled(visible && m_IsLaserWanted);
}

// Shooting

void Weapon::PullTrigger(const ShotTarget& target, const hkvVec3& origin)
{
  // Light, flash and sound sit at the muzzle, while the rays start at the given origin.
  const hkvVec3 muzzle = GetMuzzlePosition();
  ShowMuzzleLight(muzzle);
  EjectShell();
  FireBullets(m_Holder.Get(), muzzle, origin, GetDirection(), *m_Def, target, this, m_Shot);
  // The count stops at zero. An empty clip doesn't prevent the shot here, so the caller has to
  // check GetClip and call Reload.
  m_Clip = std::max(0, m_Clip - 1);
}

void Weapon::Reload()
{
  m_Clip = m_Def->DrawClipSize();
}

// A new shot replaces the light and restarts its time. At 60 frames per second, 0.1 seconds are
// about six frames.
void Weapon::ShowMuzzleLight(const hkvVec3& muzzle)
{
  constexpr float kRadius = 100.0f;
  constexpr float kSeconds = 0.1f;
  m_MuzzleLight = VaelGame::Get()->SpawnLight(muzzle, VisLightType::Point, kRadius);
  m_MuzzleLightTime = kSeconds;
}

void Weapon::EjectShell() const
{
  // Weapons without an eject bone show no shell and play no brass sound.
  if (m_ShellEjectBone < 0)
    return;
  hkvVec3 position;
  hkvQuat rotation;
  GetBoneCurrentWorldSpaceTransformation(m_ShellEjectBone, position, rotation);
  StartWeaponEffect(m_Def->shellEjectParticleEffectFileName, position, hkvMat3(rotation).GetColumn(0),
                    "Weapon::PullTrigger: shell-eject particle effect");
  PlaySoundEvent(position, "vael/sfx/guns/shell_brass");
}

// Returns the direction of a bullet that is aimed at a character: into the character's capsule, or just past it.
static hkvVec3 AimAtCharacter(const hkvVec3& origin, GrannyEntity& target, const WeaponDef& definition)
{
  const CapsuleRecord capsule = target.GetCapsule();
  const hkvVec3 center = target.GetPosition() + capsule.offset;
  const float distance = origin.GetDistanceTo(target.GetPosition());
  float chance =
      target.GetMoveType() == MOVE_SNEAK ? definition.hitChanceTargetSneaking : definition.hitChanceTargetStanding;
  // At close range the chance is replaced by certainty, whether the target sneaks or stands.
  if (distance <= definition.maxDistanceInCentimetersForDefinitiveHit)
    chance = 1.0f;
  const int percentage = std::clamp(static_cast<int>(chance * 100.0f), 0, 100);
  // The draw lies between 1 and 100. A chance of 0.25 becomes 25 and hits on the draws 1 to 25, so
  // 0 never hits and 100 does each time.
  const bool hits = percentage >= EngineRand() % 100 + 1;
  // The capsule is made smaller, so that a hit lands well inside and doesn't graze the edge. A
  // height of 180 and a radius of 40 become 160 and 30. The limit at zero covers tiny capsules.
  const float length = std::max(0.0f, capsule.height - 20.0f);
  const float radius = std::max(0.0f, capsule.radius - 10.0f);
  const hkvVec3 point = hits ? RandomPointInCapsuleArea(length, radius) : RandomPointAroundCapsuleArea(length, radius);
  hkvMat3 view;
  // The random point is made relative to the line of fire, so this matrix turns it towards the
  // shooter's view before it is added to the center.
  view.setLookInDirectionMatrix((center - origin).GetNormalized());
  return (center + view * point - origin).GetNormalized();
}

// Tilts the view direction sideways and up or down by two independent angles. Each is drawn in
// degrees and gets a random sign. The tangent turns it into an offset per unit of distance, so 45
// degrees give a slope of 1.
static hkvVec3 Deviate(const hkvMat3& view, const WeaponDef& definition)
{
  const auto drawSlope = [&] {
    const float angle =
        RandomBetween(definition.minRandomDeviationAngleNoTarget, definition.maxRandomDeviationAngleNoTarget);
    return std::tan((EngineRand() % 2 == 0 ? -angle : angle) / kDegreesPerRadian);
  };
  const float yawSlope = drawSlope();
  const float pitchSlope = drawSlope();
  return (view.GetColumn(0) + view.GetColumn(1) * yawSlope + view.GetColumn(2) * pitchSlope).GetNormalized();
}

// Picks one of three cases: no entity gives a random deviation, a character gets the hit chance,
// and another entity is shot at straight. The bullet's origin must be set before, because
// AimAtCharacter starts from it.
static void AimBullet(ShotRequest& bullet, const hkvVec3& direction, const WeaponDef& definition,
                      const ShotTarget& target)
{
  bullet.kind = ShotKind::Direct;
  bullet.direction = direction;
  if (!target.entity)
  {
    hkvMat3 view;
    view.setLookInDirectionMatrix(direction);
    bullet.kind = ShotKind::RandomDeviation;
    bullet.direction = Deviate(view, definition);
  }
  else if (auto* character = VCast<GrannyEntity>(target.entity))
  {
    bullet.kind = ShotKind::AimedAtCharacter;
    bullet.direction = AimAtCharacter(bullet.origin, *character, definition);
  }
}

// The shot is done when its own ray and those of its pellets are done. A request that isn't
// pending counts as not finished, so an idle weapon has nothing to process.
bool ShotRequest::IsFinished() const
{
  return isPending && ray && ray->m_IsDone &&
         std::ranges::all_of(pellets, [](const auto& pellet) { return pellet->IsFinished(); });
}

// Queues the ray and returns without a result; IsFinished tells later when it is there. The
// request owns the ray, so it has to stay alive until then.
void Weapon::CastBullet(ShotRequest& bullet, const WeaponDef& definition, const VisBaseEntity_cl* shooter,
                        const Weapon* weapon)
{
  bullet.ray = CreateRayCast();
  bullet.ray->Aim(bullet.origin, bullet.origin + bullet.direction * definition.projectile->maxTravelDistance, shooter,
                  weapon);
  bullet.isPending = true;
  vPhysXModule::Get()->EnqueueRaycast(bullet.ray.get(), bullet.kind == ShotKind::RandomDeviation
                                                            ? kCollisionMask_StrayBullet
                                                            : kCollisionMask_AimedBullet);
}

void Weapon::FireBullets(VisBaseEntity_cl* shooter, const hkvVec3& muzzle, const hkvVec3& origin, hkvVec3 direction,
                         const WeaponDef& definition, const ShotTarget& target, Weapon* weapon, ShotRequest& request)
{
  // Overwriting a pending request would lose the rays that are still under way.
  if (request.isPending)
    return DebugPrint("Supressing bullet. You got lucky.");
  // Without a valid position, the direction given by the caller stays in use.
  if (target.position.IsValid())
    direction = (target.position - origin).GetNormalized();

  const auto* character = VCast<GrannyEntity>(shooter);
  // Shooters that aren't a GrannyEntity count as seen. For an unseen character the flash is left
  // out, but the sound still plays.
  const bool isSeen = !character || character->WasVisible();
  if (isSeen && !definition.muzzleParticleEffectFileName.IsEmpty() && (!weapon || !weapon->m_MuzzleEffect))
  {
    const VSmartPtr<VisParticleEffect_cl> flash =
        StartWeaponEffect(definition.muzzleParticleEffectFileName, muzzle, direction, "Weapon: muzzle particle effect");
    if (weapon)
      weapon->m_MuzzleEffect = flash;
  }
  if (!definition.shootSoundEventName.IsEmpty())
    VSoundManager::GlobalManager().PlayEvent(definition.shootSoundEventName, {.position = muzzle});

  const ProjectileDef& projectile = *definition.projectile;
  // Only projectiles without a positive speed are cast as rays.
  if (projectile.speed > 0.0f)
    return;
  request.pellets.clear();
  for (int i = 0; i < definition.numBulletsPerShot; ++i)
  {
    // The first bullet is the request itself and the others are its pellets, so 8 bullets make 7
    // pellets. Pellets live on the heap, so references to them survive the growth of the vector.
    ShotRequest& bullet = i == 0 ? request : *request.pellets.emplace_back(std::make_unique<ShotRequest>());
    bullet.origin = origin;
    bullet.muzzle = muzzle;
    AimBullet(bullet, direction, definition, target);
    CastBullet(bullet, definition, shooter, weapon);
  }
}

// Laser

void Weapon::SetLaserWanted(bool isWanted)
{
  m_IsLaserWanted = isWanted;
  SetLaserEnabled(isWanted && IsVisible());
}

// Acts on a change of state only, so repeated calls don't start a second beam. If the effect fails
// to load, the laser counts as on without a beam, which UpdateLaser allows for.
void Weapon::SetLaserEnabled(bool isOn)
{
  if (isOn == m_Laser.isOn)
    return;
  m_Laser.isOn = isOn;
  if (isOn)
  {
    m_Laser.effect = StartWeaponEffect("particles/part_sniperlaser.xml", GetMuzzlePosition(), GetDirection(),
                                       "Weapon::SetLaserEnabled: laser effect");
    return;
  }
  if (m_Laser.effect)
  {
    m_Laser.effect->SetVisible(false);
    m_Laser.effect->SetFinished();
  }
  m_Laser.effect = nullptr;
}

void Weapon::SwayLaser(float seconds)
{
  constexpr float kMaxSway = 15.0f;
  constexpr float kTargetTime = 0.5f;
  m_Laser.swayTimer -= seconds;
  if (m_Laser.swayTimer <= 0.0f)
  {
    // The x part is zero because x runs along the beam. Draws from the corners of the square are
    // brought back to the circle: (0, 12, 12) has a length of about 17 and becomes roughly (0,
    // 10.6, 10.6).
    m_Laser.swayTarget = {0.0f, RandomBetween(-kMaxSway, kMaxSway), RandomBetween(-kMaxSway, kMaxSway)};
    if (m_Laser.swayTarget.GetLength() > kMaxSway)
      m_Laser.swayTarget = m_Laser.swayTarget.GetNormalized() * kMaxSway;
    m_Laser.swayTimer = kTargetTime;
  }
  m_Laser.swayVelocity += (m_Laser.swayTarget - m_Laser.swayOffset) * seconds;
  // Beyond the limit, a quarter of the offset pulls back, so an offset of 20 is drawn in at 5
  // units per second. The pull isn't added to the velocity and ends once the offset is inside
  // again.
  const hkvVec3 pull = m_Laser.swayOffset.GetLength() > kMaxSway ? m_Laser.swayOffset * -0.25f : hkvVec3();
  m_Laser.swayOffset += (m_Laser.swayVelocity + pull) * seconds;
}

void Weapon::UpdateLaser()
{
  if (!m_Laser.isOn)
    return;
  SwayLaser(Vision::GetTimer()->GetTimeDifference());
  const GrannyEntity* holder = m_Holder.Get();
  if (!m_Laser.effect || !holder)
    return;

  constexpr float kDepth = 20.0f;  // how far the beam reaches into an obstacle
  const hkvVec3 start = GetMuzzlePosition();
  const hkvVec3 toTarget = holder->m_Aim.target - start;
  // Until the holder's aim has settled, the beam follows the barrel, so it doesn't jump to the
  // target early.
  const hkvVec3 direction = holder->m_Aim.HasSettled() ? toTarget.GetNormalized() : GetDirection();
  hkvMat3 view;
  view.setLookInDirectionMatrix(direction);
  // The sway is added at the target's distance, so it is a shift at the target and not a fixed
  // angle. At 1000 units, an offset of 15 turns the beam by less than one degree.
  const hkvVec3 beam = (direction * toTarget.GetLength() + view * m_Laser.swayOffset).GetNormalized();
  view.setLookInDirectionMatrix(beam);
  m_Laser.effect->SetPosition(start);
  m_Laser.effect->SetRotationMatrix(view);

  WeaponLaserRaycast ray;
  ray.Aim(start, start + beam * m_Laser.range, holder, this);
  // Unlike the bullets, this ray is cast at once, since the beam's length is needed in the same
  // frame. A hit 300 units away gives a length of 320.
  vPhysXModule::Get()->PerformRaycast(&ray, kCollisionMask_Sight);
  m_Laser.effect->SetRayLength(ray.m_HasHit ? start.GetDistanceTo(ray.m_Hit.point) + kDepth : m_Laser.range);
}
