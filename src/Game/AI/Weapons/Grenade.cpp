/*
 * Carries a grenade from an enemy's hand along a parabola towards its target and sets it off.
 * Spawn supplies the definition that the later steps rely on, and ThinkFunction then drives the
 * state: Held follows the hand bone, Flying moves along the curve, Lying leaves the motion to
 * physics and Exploded waits for removal. The fuse burns only after the grenade has left the hand.
 * Explode picks the effect by type: a blast, a flash or an ultraviolet cloud. A ghoul's spit does
 * its harm on contact in flight instead.
 */
#include "Game/AI/Weapons/Grenade.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/Actor.h"
#include "Engine/Physics/CollisionGroups.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Fog.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Light.h"
#include "Engine/Scene/Messages.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Game/AI/Weapons/WeaponDefs.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/App/GameModule.h"
#include "Game/App/SoundEvents.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Entities/Components/GrenadeCurveCalculator.h"
#include "Game/Entities/Physics/RaycastRequest.h"
#include "Game/Entities/Surveillance/UvLight.h"
#include "Game/GUI/Modes/PlayGameMode.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

V_DEFINE_CLASS(Grenade, VaelPhysXEntity, GameModule);

static constexpr float kFlightSpeed = 700.0f;  // cm/s, horizontal
static constexpr float kCloudLife = 0.5f;      // seconds; the cloud fades during this time

GrenadeThrow::GrenadeThrow(GrenadeCurveCalculator* calculator)
{
  // Without a finished result the slope stays 0, which Release takes as no throw and turns into a
  // drop.
  if (calculator && calculator->IsResultReady())
    calculator->GetThrowResult(slope, curvature, target, start);
}

static VSmartPtr<VisParticleEffect_cl> StartGrenadeEffect(const char* fileName, const hkvVec3& position)
{
  const auto file = VisParticleGroupManager_cl::GlobalManager().LoadFromFile(fileName);
  return file ? file->CreateParticleEffectInstance(position) : nullptr;
}

// Life

Grenade* Grenade::Spawn(const hkvVec3& position, const GrenadeThrow& flight, const GrenadeDef& definition,
                        GrannyEntity* thrower)
{
  const VSmartPtr<VisBaseEntity_cl> entity =
      VaelGame::Get()->SpawnEntity("Grenade", definition.meshFileName.AsChar(), position);
  auto* grenade = static_cast<Grenade*>(entity.Get());
  if (!grenade)
    return nullptr;
  // The grenade starts as Held, so without a thrower it has to be released or attached to a hand
  // before its next think, or FollowHand sets it off.
  grenade->m_Def = &definition;
  grenade->m_Throw = flight;
  grenade->m_Thrower = thrower;
  grenade->CollisionSoundEventName = definition.landSoundEventName;
  PlaySoundEvent(position, definition.throwSoundEventName);
  if (const VString& trail = definition.particleTrailFileName; !trail.IsEmpty())
  {
    grenade->m_SpawnTrail = StartGrenadeEffect(trail.AsChar(), position);
    if (!grenade->m_SpawnTrail)
      VisError_cl::Warning("Grenade::Spawn: trail particle effect '%s' could not be loaded\n", trail.AsChar());
  }
  return grenade;
}

void Grenade::InitFunction()
{
  VaelPhysXEntity::InitFunction();
  SetThinkFunctionStatus(true);
  SetCollisionGroup(kCollisionGroup_Grenade);
}

void Grenade::DeInitFunction()
{
  for (const VSmartPtr<VisParticleEffect_cl>* trail : {&m_SpawnTrail, &m_FlightTrail})
  {
    if (*trail)
      (*trail)->DisposeObject();
  }
  for (const VSmartPtr<VFogObject>* cloud : {&m_InnerCloud, &m_OuterCloud})
  {
    if (*cloud)
      (*cloud)->DisposeObject();
  }
  m_CloudLight = nullptr;
  VaelPhysXEntity::DeInitFunction();
}

GRENADE_TYPE Grenade::GetType() const
{
  return m_Def->type;
}

void Grenade::ThinkFunction()
{
  if (!m_Def)
    return;  // only grenades that an enemy has made have a definition
  const float seconds = Vision::GetTimer()->GetTimeDifference();
  // The spawn trail is moved here in every state, while the flight trail is attached to the
  // grenade as its parent.
  if (m_SpawnTrail)
    m_SpawnTrail->SetPosition(GetPosition());
  switch (m_State)
  {
    case State::Held:
      // The throw begins once the thrower no longer reports a throwing animation. If the thrower
      // has vanished, FollowHand sets the grenade off.
      if (m_Thrower && !m_Thrower->IsThrowingGrenade())
        return Release(m_Throw);
      return FollowHand();
    case State::Flying:
      // The fuse burns in the same think as the movement. At 700 cm/s and 3 seconds, a flight
      // covers about 2100 cm before the grenade goes off in the air.
      Fly(seconds);
      return BurnFuse(seconds);
    case State::Lying:
      return BurnFuse(seconds);
    case State::Exploded:
      if (m_CloudLight)
        UpdateCloud();
      // Only the cloud sets a life above 0, so other grenades are removed in the first think after
      // they went off.
      m_RemainingLife -= seconds;
      if (m_RemainingLife <= 0.0f)
        VisGame_cl::RemoveEntity(this);
  }
}

// From the hand to the target

void Grenade::AttachToHand(GrannyEntity* thrower)
{
  m_Thrower = thrower;
  m_State = State::Held;
  SetCollisionGroup(kCollisionGroup_None);  // inside the hand, its collision would push the thrower away
  FollowHand();
}

void Grenade::FollowHand()
{
  const GrannyEntity* thrower = m_Thrower.Get();
  hkvVec3 hand;
  hkvMat3 rotation;
  if (!thrower || !thrower->GetBoneWorldPosition(thrower->GetGrannyBone(BONE_LEFT_HAND), hand, rotation))
    return Explode();
  // Kinematic, so that physics does not pull the grenade out of the hand. The offset is given in
  // the axes of the bone and turns with it.
  MakeKinematic();
  SetPosition(hand + rotation * m_Def->boneOffset);
  SetRotationMatrix(rotation);
}

void Grenade::Release(const GrenadeThrow& flight)
{
  // Indexed by GRENADE_TYPE, so the order must match that enumeration; null means no trail.
  static constexpr const char* kTrails[] = {"particles/part_hetrail.xml", "particles/part_flashtrail.xml",
                                            "particles/part_uvtrail.xml", nullptr};
  if (m_State != State::Held)
    return;
  m_Throw = flight;
  // The flight starts where the grenade is now, not at the start that came with the throw, so the
  // curvature has to be computed again for this position.
  m_Start = GetPosition();
  const hkvVec3 way = flight.target - m_Start;
  const float distance = std::hypot(way.x, way.y);
  // Both values are divisors in the next step.
  if (flight.slope == 0.0f || distance == 0.0f)
    return Drop();
  // Solves the height formula in Fly so that the curve meets the target. With distance 1000, slope
  // 0.5 and a target 100 lower, this is (1000 + 200) / 1000000 = 0.0012; at progress 1000, Fly
  // then gets (1000 - 1200) * 0.5 = -100.
  m_Throw.curvature = (distance - way.z / flight.slope) / (distance * distance);
  m_Progress = 0.0f;
  m_State = State::Flying;
  MakeKinematic();
  if (const char* trail = kTrails[GetType()])
    m_FlightTrail = StartGrenadeEffect(trail, GetPosition());
  if (m_FlightTrail)
    m_FlightTrail->AttachToParent(this);
}

void Grenade::Drop()
{
  if (m_State != State::Held)
    return;
  // The fuse burns from here on, so a dropped grenade still goes off after its 3 seconds.
  m_State = State::Lying;
  SetFree();
}

void Grenade::SetCollisionGroup(int group)
{
  if (vPhysXRigidBody* body = GetRigidBody())
    body->SetGroup(group);
}

void Grenade::SetFree()
{
  // Restores the group that AttachToHand took away. The actor is woken afterwards because a
  // sleeping one would stay hanging in the air.
  SetCollisionGroup(kCollisionGroup_Grenade);
  MakeDynamic();
  if (NxActor* actor = GetActor())
    actor->WakeUp();
}

void Grenade::Fly(float seconds)
{
  constexpr float kLandingDistance = 100.0f;
  constexpr float kSpin = 100.0f;  // degrees a frame, at 60 frames a second
  m_Progress += seconds * kFlightSpeed;
  hkvVec3 way = m_Throw.target - m_Start;
  way.z = 0.0f;
  const bool isSpit = GetType() == GRENADE_GHOULSPIT;
  // Physics takes over 100 cm before the target, measured horizontally. A spit has no such
  // landing: it flies on past the target until it hits something or the fuse runs out.
  if (!isSpit && way.GetLength() - kLandingDistance <= m_Progress)
  {
    m_State = State::Lying;
    return SetFree();
  }
  hkvVec3 position = m_Start + way.GetNormalized() * m_Progress;
  position.z = m_Start.z + (m_Progress - m_Throw.curvature * m_Progress * m_Progress) * m_Throw.slope;
  // Comes before SetPosition because the ray runs from the current position to the next one; that
  // way the rays of successive steps join without gaps.
  if (isSpit)
    SplashOnTheWayTo(position);
  SetPosition(position);
  const float angle = kSpin * seconds * 60.0f;
  SetOrientation(GetOrientation() + hkvVec3(angle, angle, angle));
}

void Grenade::BurnFuse(float seconds)
{
  m_Fuse -= seconds;
  // Fly may have ended a spit in this same think, and the state check keeps Explode from running
  // on it as well.
  if (m_Fuse <= 0.0f && m_State != State::Exploded)
    Explode();
}

// Going off

void Grenade::Explode()
{
  if (m_FlightTrail)
    m_FlightTrail->DisposeObject();
  // Cleared so that DeInitFunction does not dispose of the trail a second time.
  m_FlightTrail = nullptr;
  m_State = State::Exploded;
  m_RemainingLife = 0.0f;
  PlaySoundEvent(GetPosition(), m_Def->explosionSoundEventName);
  switch (GetType())
  {
    case GRENADE_HP:
      return Blast();
    case GRENADE_BLEND:
      return Blind();
    case GRENADE_UV:
      return ReleaseCloud();
    case GRENADE_GHOULSPIT:
      return;
  }
}

static void StartExplosionEffect(const char* fileName, const hkvVec3& position)
{
  if (const VSmartPtr<VisParticleEffect_cl> effect = StartGrenadeEffect(fileName, position))
    effect->SetRemoveWhenFinished(true);
}

void Grenade::PushAway(NxActor& actor, float radius) const
{
  constexpr float kPushTime = 1.0f / 60.0f;  // seconds
  const hkvVec3 way = actor.GetGlobalPosition() - GetPosition();
  if (way.GetLength() >= radius)
    return;
  actor.WakeUp();
  // The push falls evenly to 0 at the radius. With radius 500, distance 200 and force 10, the
  // actor gains 300 * 10 / 60 = 50 units per second. NX_VELOCITY_CHANGE ignores mass, so light and
  // heavy bodies gain the same speed.
  const float acceleration = (radius - way.GetLength()) * m_Def->explosionForce;
  actor.AddForce(way.GetNormalized() * (acceleration * kPushTime), NX_VELOCITY_CHANGE);
}

void Grenade::Blast()
{
  const float radius = m_Def->explosionRadius;
  StartExplosionEffect("particles/part_hegrenade.xml", GetPosition());
  for (vPhysXObject* object : vPhysXModule::Get()->GetObjects())
  {
    NxActor* actor = object->GetActor();
    if (actor && actor != GetActor() && !actor->IsStatic())
      PushAway(*actor, radius);
  }
  Avatar* avatar = VaelGame::Get()->m_Avatar;
  // Without an avatar the distance equals the radius, which ends the function at the next test.
  const float distance = avatar ? avatar->GetPosition().GetDistanceTo(GetPosition()) : radius;
  if (distance >= radius)
    return;
  // Damage falls evenly to 0 at the radius and is cut to a whole number: radius 400, distance 100
  // and damage 50 give 37. The record lives on the stack, so a receiver must not keep the pointer.
  const HitRecord hit{.sender = this,
                      .damagePoints = static_cast<int32_t>((radius - distance) * m_Def->damage / radius),
                      .damageHits = m_Def->hits};
  VisGame_cl::SendMsg(avatar, VAEL_MSG_HIT, reinterpret_cast<intptr_t>(&hit));
}

// Blinds the avatar if he looks at the grenade.
void Grenade::Blind() const
{
  StartExplosionEffect("particles/part_flashgrenade.xml", GetPosition());
  const Avatar* avatar = VaelGame::Get()->m_Avatar;
  PlayGameMode* play = VaelGame::Get()->GetPlayGameMode();
  const float radius = m_Def->explosionRadius;
  const float distance = avatar ? avatar->GetPosition().GetDistanceTo(GetPosition()) : radius;
  if (!play || distance >= radius)
    return;
  const VisContextCamera_cl& camera = *VisRenderContext_cl::GetMainContext()->GetCamera();
  const hkvVec3 direction = (GetPosition() - camera.GetPosition()).GetNormalized();
  // Rounding can push the product slightly beyond 1, for which acos would return NaN.
  const float cosine = std::clamp(direction.Dot(camera.GetDirection()), -1.0f, 1.0f);
  // The angle is the full width of the cone, so 90 means less than 45 degrees to either side of
  // the view direction.
  if (std::acos(cosine) * kDegreesPerRadian >= m_Def->blendAngle * 0.5f)
    return;
  const float falloff = m_Def->blendFalloff;
  // The falloff is the share of the radius, counted from its edge, over which the flash fades.
  // With 0.5, radius 800 and distance 600, the strength is 200 / 0.5 / 800 = 0.5; at 400 or closer
  // it is 1.
  const float strength = falloff == 0.0f ? 1.0f : std::clamp((radius - distance) / falloff / radius, 0.0f, 1.0f);
  play->StartFlashEffect(std::floor(strength * 255.0f), m_Def->blendDuration);
}

void Grenade::ReleaseCloud()
{
  constexpr VColorRef kUltraviolet(167, 0, 255);
  // Explode has just set the life to 0. UpdateCloud derives age and strength from it, and also
  // needs the light and both fogs, so it is called last.
  m_RemainingLife = kCloudLife;
  m_CloudLight = VaelGame::Get()->SpawnLight(GetPosition(), VisLightType::Point, m_Def->explosionRadius);
  m_CloudLight->SetColor(kUltraviolet);
  m_CloudLight->AddComponent(new UvLight);
  m_CloudLight->AttachToParent(this);
  const auto makeFog = [this](const char* parameters) {
    VSmartPtr<VFogObject> fog = new VFogObject;
    fog->m_Parameters = parameters;
    fog->SetPosition(GetPosition());
    fog->m_Scaling = {10, 10, 10};
    fog->AttachToParent(this);
    return fog;
  };
  m_InnerCloud = makeFog("BaseColor=0,0.007843138,0.4980392,1");
  m_OuterCloud = makeFog("BaseColor=1,0,0.4941176,1");
  UpdateCloud();
}

// Lets the cloud grow and fade.
void Grenade::UpdateCloud()
{
  const float age = 1.0f - m_RemainingLife / kCloudLife;  // 0 to 1
  const float radius = m_Def->explosionRadius;
  // The cloud grows quickly at first and then more slowly. With radius 500 the size goes from
  // about 7 at age 0 to about 433 at age 1. With radius 300 the clamp holds it at 0 until age is
  // about 0.25.
  const float size = std::clamp(radius - std::exp(-2.0f * (age - 3.1f)), 0.0f, radius);
  const float strength = std::clamp(m_RemainingLife / kCloudLife, 0.0f, 1.0f);
  m_InnerCloud->m_Density = m_OuterCloud->m_Density = 0.005f * strength;
  m_InnerCloud->m_Scaling = hkvVec3(size, size, size);
  m_OuterCloud->m_Scaling = hkvVec3(size, size, size) * 1.1f;
  m_CloudLight->SetRadius(size);
  m_CloudLight->SetMultiplier(strength * 2.0f);
}

// Moves a grenade without a body, such as a ghoul's spit: it flies until it touches something, and hurts that.
void Grenade::SplashOnTheWayTo(const hkvVec3& position)
{
  WeaponLaserRaycast ray;
  ray.Aim(GetPosition(), position, m_Thrower.Get(), this);
  vPhysXModule::Get()->PerformRaycast(&ray, kCollisionMask_Sight);
  if (!ray.m_HasHit)
    return;
  const HitRecord hit{
      .hittingObject = this, .sender = m_Thrower.Get(), .damagePoints = m_Def->damage, .damageHits = m_Def->hits};
  // Something that is not an entity stops the spit but gets no hit message.
  if (auto* victim = VCast<VisBaseEntity_cl>(ray.m_Hit.object))
    VisGame_cl::SendMsg(victim, VAEL_MSG_HIT, reinterpret_cast<intptr_t>(&hit));
  m_State = State::Exploded;  // deleted by the next think
}
