/*
 * Turns finished bullet raycasts into their consequences. ProcessFinishedShot handles a shot and
 * its pellets: ApplyHit sends a hit message or plays impact effects and returns the share of the
 * travel distance that was covered, and this share sets the length of the debug lines and of the
 * particle trail. The trails of instant bullets live in one shared system, which moves them on
 * each frame update and drops them when the world is torn down. A console command runs ApplyHit on
 * a ray from the camera.
 */
#include "Game/AI/Weapons/Projectiles.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Messages.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Engine/Scene/Particles/Wallmark.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/AI/Weapons/WeaponDefs.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/MathHelpers.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/Entities/Cover/VaelCover.h"
#include "Game/Entities/Physics/VaelPhysicBlocker.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

bool wpn_showWeaponBBoxes = false;
bool wpn_showWeaponBoneAxes = false;
static bool wpn_debugInstantBulletParticleTrailSystem = false;
// In seconds; a negative value switches the lines off.
static float wpn_showProjectileLinesDuration = -1.0f;

static constexpr VColorRef kBulletBlue(0, 0, 255);
static constexpr VColorRef kBulletRed(255, 0, 0);
static constexpr VColorRef kBulletGreen(0, 255, 0);

// Hits

static void SendBulletHit(const ProjectileDef& projectile, VisBaseEntity_cl* shooter, const VisPhysicsHit_t& hit,
                          bool isOnEntity)
{
  if (!hit.object)
    return;
  // The position stays unset unless a character or the body of an entity was hit. The direction is
  // the normal of the surface, not the path of the bullet. The record ends with this function, so
  // a receiver must copy what it wants to keep.
  const HitRecord record{.sender = shooter,
                         .damagePoints = projectile.damageAmount,
                         .damageHits = projectile.damageHits,
                         .position = isOnEntity ? hit.point : hkvVec3::Unset(),
                         .direction = hit.normal};
  VisGame_cl::SendMsg(hit.object, VAEL_MSG_HIT, reinterpret_cast<intptr_t>(&record));
}

// Returns the part of the way up to the hit. The result is 1 if the ray is absent, unfinished or
// has hit nothing, so the caller can scale the full way by it without a check of its own.
float Projectile::ApplyHit(const ProjectileDef& projectile, VisBaseEntity_cl* shooter, const ShotRequest& shot)
{
  if (!shot.ray || !shot.ray->m_IsDone || !shot.ray->m_HasHit)
    return 1.0f;
  const VisPhysicsHit_t& hit = shot.ray->m_Hit;
  // Blockers and cover end the bullet's way, but they get no hit message and show no impact.
  if (VCast<VaelPhysicBlocker>(hit.object) || VCast<VaelCover>(hit.object))
    return hit.fraction;
  const bool isOnEntity = hit.type == VisHitType::EntityBody || hit.type == VisHitType::Character;
  // A shot aimed at a character reports its hit whatever it struck, and a direct shot only when it
  // struck an entity. Otherwise, a hit on the world shows impact effects, and a hit on an entity
  // by another kind of shot does nothing here.
  if (shot.kind == ShotKind::AimedAtCharacter || (shot.kind == ShotKind::Direct && isOnEntity))
    SendBulletHit(projectile, shooter, hit, isOnEntity);
  else if (!isOnEntity)
    ImpactEffects(hit.point, hit.normal, projectile);
  return hit.fraction;
}

void Projectile::ProcessFinishedShot(const WeaponDef& weapon, ShotRequest& shot, VisBaseEntity_cl* shooter)
{
  shot.isPending = false;
  // A pellet is a complete request with its own ray and direction, so it goes through the same
  // steps, trail included, before the shot that owns it.
  for (const std::unique_ptr<ShotRequest>& pellet : shot.pellets)
    ProcessFinishedShot(weapon, *pellet, shooter);
  const ProjectileDef& projectile = *weapon.projectile;
  const float fraction = ApplyHit(projectile, shooter, shot);
  const hkvVec3 way = shot.direction * projectile.maxTravelDistance;
  if (wpn_showProjectileLinesDuration >= 0.0f)
  {
    DebugPrimitiveManager& shapes = VaelGame::Get()->GetDebugPrimitives();
    const hkvVec3 end = shot.origin + way * fraction;
    shapes.AddLine(shot.origin, end, kBulletBlue, wpn_showProjectileLinesDuration);
    if (fraction < 1.0f)
    {
      shapes.AddPoint(end, kBulletRed, wpn_showProjectileLinesDuration);
      shapes.AddLine(end, shot.origin + way, kBulletRed, wpn_showProjectileLinesDuration);
    }
  }
  // A negative speed marks an instant bullet, and its amount is the speed of the trail: -6000
  // gives 6000. The trail starts at the muzzle, not at the origin of the ray, and runs parallel to
  // the ray. With a unit direction, a travel distance of 5000 and a fraction of 0.4, it is 2000
  // long.
  if (projectile.speed < 0.0f && !projectile.travelParticleEffectFileName.IsEmpty())
    InstantBulletParticleTrailSystem::Get().AddBullet(projectile.travelParticleEffectFileName.AsChar(), shot.muzzle,
                                                      shot.muzzle + way * fraction, -projectile.speed);
}

static void MakeBulletHole(const hkvVec3& point, const hkvVec3& normal, const ProjectileDef& projectile)
{
  const VSmartPtr<VTextureObject> texture =
      Vision::GetTextureManager().Load2DTexture(projectile.wallmarkTextureFileName.AsChar());
  if (!texture)
    return VisError_cl::Warning("Projectile::ImpactEffects: wallmark texture '%s' could not be loaded\n",
                                projectile.wallmarkTextureFileName.AsChar());
  hkvMat3 rotation;
  rotation.setLookInDirectionMatrix(normal);
  const float angle = projectile.wallmarkAllowRotation ? RandomBetween(0.0f, 359.9f) / kDegreesPerRadian : 0.0f;
  // Columns 1 and 2 span the surface and are turned about the normal. At 90 degrees, side becomes
  // the old column 2 and up the negated old column 1. Both are computed before either is written
  // back, since each needs both old columns. Only these two are scaled, which sizes the mark
  // within the surface.
  const hkvVec3 side = rotation.GetColumn(1) * std::cos(angle) + rotation.GetColumn(2) * std::sin(angle);
  const hkvVec3 up = rotation.GetColumn(2) * std::cos(angle) - rotation.GetColumn(1) * std::sin(angle);
  rotation.SetColumn(1, side * projectile.wallmarkScale);
  rotation.SetColumn(2, up * projectile.wallmarkScale);
  constexpr int kTransparency = 2;
  // The offset shifts the mark along the normal, because faces in the same plane would flicker.
  VWallmarkManager::GlobalManager().CreateWallmark(texture, kTransparency, point + normal * projectile.wallmarkOffset,
                                                   rotation, VColorRef(255, 255, 255), projectile.wallmarkLifeTime,
                                                   projectile.wallmarkFadeTime);
}

void Projectile::ImpactEffects(const hkvVec3& point, const hkvVec3& normal, const ProjectileDef& projectile)
{
  const int soundChance = std::clamp(static_cast<int>(projectile.impactSoundChance * 100.0f), 0, 100);
  // The draw lies between 1 and 100, so a chance of 0 never plays the sound and 100 always does.
  // An impactSoundChance of 0.25 becomes 25, which 25 of the 100 values satisfy.
  if (!projectile.impactSoundEventName.IsEmpty() && soundChance >= EngineRand() % 100 + 1)
    VSoundManager::GlobalManager().PlayEvent(projectile.impactSoundEventName, {.position = point});
  if (const VString& name = projectile.impactParticleEffectFileName; !name.IsEmpty())
  {
    if (VisParticleEffect_cl* effect = VStartParticleEffect(name.AsChar(), point))
      effect->SetDirection(normal);
    else
      VisError_cl::Warning("Projectile::ImpactEffects: impact particle effect '%s' could not be loaded\n",
                           name.AsChar());
  }
  if (!projectile.wallmarkTextureFileName.IsEmpty())
    MakeBulletHole(point, normal, projectile);
}

// Trails

InstantBulletParticleTrailSystem::InstantBulletParticleTrailSystem()
{
  // One handler serves all three callbacks and tells them apart by their sender.
  Vision::Callbacks.OnPerFrameUpdate.RegisterCallback(this);
  Vision::Callbacks.OnBeforeWorldDeInit.RegisterCallback(this);
  Vision::Callbacks.OnWorldDeInit.RegisterCallback(this);
}

// Never destroyed, because the callbacks that it listens to are not destroyed either.
InstantBulletParticleTrailSystem& InstantBulletParticleTrailSystem::Get()
{
  static auto& system = *new InstantBulletParticleTrailSystem;
  return system;
}

void InstantBulletParticleTrailSystem::AddBullet(const char* effectFileName, const hkvVec3& start, const hkvVec3& end,
                                                 float speed)
{
  constexpr float kLeastSpeed = 0.1f;
  VisParticleEffect_cl* effect = VStartParticleEffect(effectFileName, start);
  if (!effect)
    return VisError_cl::Warning(
        "InstantBulletParticleTrailSystem::AddBullet: particle trail '%s' could not be loaded\n", effectFileName);
  // StepTrail divides by the speed, so a speed of zero or below is replaced by a small positive
  // one.
  m_Trails.emplace_back(Trail{start, end, speed > 0.0f ? speed : kLeastSpeed}).effect = effect;
}

void InstantBulletParticleTrailSystem::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  // The other two callbacks come when the world is torn down. Dropping the trails there keeps them
  // from being moved on in the next world.
  if (data->m_pSender != &Vision::Callbacks.OnPerFrameUpdate)
    return Clear();
  const float seconds = Vision::GetTimer()->GetTimeDifference();
  // StepTrail both moves a trail and tells whether it goes on, so it must run just once for each
  // trail in a frame, as it does here.
  std::erase_if(m_Trails, [seconds](Trail& trail) { return !StepTrail(trail, seconds); });
}

void InstantBulletParticleTrailSystem::Clear()
{
  // After the list is emptied nothing here could end the effects, so they are finished first.
  for (const Trail& trail : m_Trails)
    trail.effect->SetFinished();
  m_Trails.clear();
}

bool InstantBulletParticleTrailSystem::StepTrail(Trail& trail, float seconds)
{
  constexpr float kLastingTime = 1.0f;  // seconds for which the trail goes on after the bullet has arrived
  const float duration = trail.start.GetDistanceTo(trail.end) / trail.speed;
  // Taken before the time is added, so it is true only from the step after the arrival. With 3000
  // units at 6000 a second, the bullet arrives after 0.5 seconds and the trail leaves the list
  // after 1.5.
  const bool hadArrived = trail.elapsed >= duration;
  trail.elapsed += seconds;
  const bool isOver = trail.elapsed >= duration + kLastingTime;
  // A bullet that ends where it starts has a duration of 0; it counts as arrived, which avoids a
  // division by zero.
  const float share = duration > 0.0f ? std::min(1.0f, trail.elapsed / duration) : 1.0f;
  const hkvVec3 position = trail.start + (trail.end - trail.start) * share;
  if (wpn_debugInstantBulletParticleTrailSystem)
  {
    DebugPrimitiveManager& shapes = VaelGame::Get()->GetDebugPrimitives();
    shapes.AddLine(trail.start, trail.end, isOver ? kBulletRed : kBulletGreen, isOver ? 1.0f : 0.0f);
    if (!isOver)
      shapes.AddPoint(position, kBulletGreen, 0.5f);
  }
  if (hadArrived || isOver)  // one step late, so that the effect is drawn up to the end
    trail.effect->SetFinished();
  else
    trail.effect->SetPosition(position);
  return !isOver;
}

// Console

static void TestDirectShotViaCamera(const ConsoleArgs& args)
{
  // The name of the command counts as argument 0, so one parameter makes a count of 2.
  if (args.GetCount() < 2)
    return DebugPrint("usage: %s <projectileDef>\n", args.GetString(0));
  const ProjectileDef* projectile = g_ProjectileDefs.Find(args.GetString(1));
  if (!projectile)
    return DebugWarning("%s: projectileDef '%s' not found\n", args.GetString(0), args.GetString(1));
  DebugPrint("%s: dealing direct damage to the world\n", args.GetString(0));
  const VisContextCamera_cl& camera = *VisRenderContext_cl::GetMainContext()->GetCamera();
  ShotRequest shot;
  shot.ray = CreateRayCast();
  shot.ray->Aim(camera.GetPosition(), camera.GetPosition() + camera.GetDirection() * projectile->maxTravelDistance);
  // Has to come before ApplyHit, which ignores a ray that is not done. Because ApplyHit is called
  // directly, neither debug lines nor a trail appear.
  vPhysXModule::Get()->PerformRaycast(shot.ray.get(), kCollisionMask_Sight);
  Projectile::ApplyHit(*projectile, nullptr, shot);
}

// Each call creates the variables and the command anew, so a second call would create them twice.
void RegisterWeaponConsoleVariables()
{
  new ConsoleBoolVariable(wpn_debugInstantBulletParticleTrailSystem, "wpn_debugInstantBulletParticleTrailSystem",
                          "show debug lines and stuff for trails of instant bullets");
  new ConsoleFloatVariable(wpn_showProjectileLinesDuration, "wpn_showProjectileLinesDuration",
                           "how long (in seconds) to show the debug lines");
  new ConsoleBoolVariable(wpn_showWeaponBBoxes, "wpn_showWeaponBBoxes", "draw OBBs");
  new ConsoleBoolVariable(wpn_showWeaponBoneAxes, "wpn_showWeaponBoneAxes", "show the 3 axes of the held weapon");
  new ConsoleCommand("Wpn_TestDirectShotViaCamera", "deal direct damage to wherever the camera is pointing at",
                     TestDirectShotViaCamera);
}
