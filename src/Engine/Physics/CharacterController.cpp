#include "Engine/Physics/CharacterController.h"

#include "Engine/Physics/Bullet/CapsuleMove.h"
#include "Engine/Scene/Entity.h"

#include <algorithm>

V_DEFINE_CLASS(vPhysXCharacterController, vPhysXObject, Vision::EngineModule);

vPhysXCharacterController::vPhysXCharacterController()
{
  SetMadeByCode(true);
}

// Size

static ActorShape MakeControllerShape(float height, float radius)
{
  return ActorShape::FromPrimitive({.kind = PrimitiveShape::Kind::Capsule, .radius = radius, .length = height});
}

void vPhysXCharacterController::InitCapsule(float height, float radius, float groundClearance, float stepHeight,
                                            float pushMass, float stepValue)
{
  Resize(height, radius);
  m_GroundClearance = groundClearance;
  m_StepHeight = stepHeight;
  m_PushMass = pushMass;
  m_StepValue = stepValue;
}

void vPhysXCharacterController::SetCapsuleHeight(float height)
{
  Resize(height, m_Radius);
}

void vPhysXCharacterController::Resize(float height, float radius)
{
  if (!std::isfinite(height + radius) || height < 0.0f || radius <= 0.0f || (height == m_Height && radius == m_Radius))
    return;
  m_Height = height;
  m_Radius = radius;
  if (m_Actor)
    m_Actor->SetShape(MakeControllerShape(height, radius));
}

void vPhysXCharacterController::SetOffset(const hkvVec3& offset)
{
  if (!offset.IsValid())
    return;
  m_Offset = offset;
  PlaceActor();
}

hkvMat4 vPhysXCharacterController::GetActorPose() const
{
  return {hkvMat3(), GetOwnerEntity()->GetPosition() + m_Offset};
}

VSmartPtr<BulletActor> vPhysXCharacterController::CreateActor(PhysicsWorld& world)
{
  const VSmartPtr<BulletActor> actor = new BulletActor(world, MakeControllerShape(m_Height, m_Radius),
                                                       {.role = ActorRole::Controller,
                                                        .mode = PhysicsMode::Kinematic,
                                                        .group = m_Group,
                                                        .pose = GetActorPose(),
                                                        .mass = m_PushMass,
                                                        .owner = GetOwner(),
                                                        .object = this});
  actor->SetControllerMask(GetSolidMask());
  m_IsOnGround = false;
  return actor;
}

// Collision

void vPhysXCharacterController::SetControllerGroup(int group, NxCCTInteractionFlag interaction)
{
  if (group < 0 || group >= kCollisionGroupCount)
    return;
  m_Group = group;
  m_Interaction = interaction;
  ApplyFilter();
}

void vPhysXCharacterController::SetFilterMask(uint32_t mask)
{
  m_FilterMask = mask;
  ApplyFilter();
}

void vPhysXCharacterController::SetCollisionEnabled(bool enabled)
{
  m_IsCollisionEnabled = enabled;
  ApplyFilter();
}

void vPhysXCharacterController::ApplyFilter()
{
  if (!m_Actor)
    return;
  // The next step was planned for a controller that stops at walls. In a long frame it would lead through them.
  if (m_Actor->GetControllerMask() != 0 && GetSolidMask() == 0)
    DropMotionDeltas();
  m_Actor->SetGroup(m_Group);
  m_Actor->SetControllerMask(GetSolidMask());
}

bool vPhysXCharacterController::IsStoppedBy(const BulletActor& actor) const
{
  if (&actor == m_Actor || actor.GetRole() == ActorRole::Limb)
    return false;
  if (actor.GetRole() != ActorRole::Controller)
    return actor.IsInMask(m_FilterMask) && !actor.IgnoresController(*m_Actor);
  return actor.GetControllerMask() != 0 && m_Interaction != NXIF_INTERACTION_EXCLUDE &&
         actor.IsInMask(m_Interaction == NXIF_INTERACTION_INCLUDE ? ~0u : m_FilterMask);
}

bool vPhysXCharacterController::SqueezesPast(const BulletActor& actor) const
{
  return m_Give > 0.0f && actor.GetRole() == ActorRole::Controller &&
         static_cast<const vPhysXCharacterController*>(actor.GetPhysicsObject())->m_Give > 0.0f;
}

// Returns the push of the characters that this one squeezes past. The push grows with this controller's stride. So a
// standing character stays in place, and the depth of the overlap is the same at every speed.
hkvVec3 vPhysXCharacterController::GetCrowdPressure(const std::vector<ShapeContact>& overlaps, float stride) const
{
  constexpr float kMostStrides = 1.5f;
  hkvVec3 strides;
  for (const ShapeContact& contact : overlaps)
  {
    if (stride == 0.0f || !SqueezesPast(*contact.actor))
      continue;
    strides += hkvVec3(contact.normal.x, contact.normal.y, 0.0f) * (contact.depth / m_Give);
    m_Actor->GetWorld()->AddContact(*m_Actor, *contact.actor);
  }
  return strides.GetNormalized() * (std::min(strides.GetLength(), kMostStrides) * stride);
}

// Returns the step that leads a character out of others into which a leap, a charge or a script has brought it. Both
// step aside, so they also part when one of them has a wall behind it. No step is longer than the overlap is deep, or
// the two would leap apart at a low frame rate.
static hkvVec3 GetStepAside(const BulletActor& character, const std::vector<ShapeContact>& overlaps, float seconds)
{
  constexpr float kSpeed = 120.0f;        // cm/s
  constexpr float kTouchingDepth = 1.0f;  // cm
  const auto getGive = [](const BulletActor& actor) {
    return static_cast<const vPhysXCharacterController*>(actor.GetPhysicsObject())->m_Give;
  };
  hkvVec3 way;
  float depth = 0.0f;
  for (const ShapeContact& contact : overlaps)
  {
    const BulletActor& other = *contact.actor;
    if (other.GetRole() != ActorRole::Controller || contact.depth < kTouchingDepth ||
        !character.IsInMask(other.GetControllerMask()) || (getGive(character) > 0.0f && getGive(other) > 0.0f))
      continue;
    const hkvVec3 apart = character.GetGlobalPosition() - other.GetGlobalPosition();
    const hkvVec3 direction = hkvVec3(apart.x, apart.y, 0.0f).GetNormalized();
    way += direction.IsZero() ? hkvVec3(getGive(character) > 0.0f ? 1.0f : -1.0f, 0.0f, 0.0f) : direction;
    depth = std::max(depth, contact.depth);
  }
  return way.GetNormalized() * std::min(kSpeed * seconds, depth);
}

void vPhysXCharacterController::SetGravityVelocity(const hkvVec3& velocity)
{
  if (velocity.IsValid())
    m_GravityVelocity = velocity;
}

void vPhysXCharacterController::SetMotion(const Motion& motion)
{
  if (motion.velocity.IsValid())
    m_Velocity = motion.velocity;
  SetGravityVelocity(motion.gravityVelocity);
  m_IsOnGround = motion.isOnGround;
}

// The physics step

void vPhysXCharacterController::BeginStep(const hkvVec3& motionDelta, float seconds)
{
  VisBaseEntity_cl& entity = *GetOwnerEntity();
  const hkvVec3 start = entity.GetPosition();
  const hkvVec3 motion = motionDelta + (m_IsGravityEnabled ? m_GravityVelocity * seconds : hkvVec3());
  const bool collides = GetSolidMask() != 0;
  m_IsOnGround = m_IsOnGround && collides;
  const hkvVec3 moved = collides ? Sweep(motion, seconds) : motion;
  m_Velocity = seconds > 0.0f ? moved / seconds : hkvVec3();
  if (m_IsGravityEnabled && collides && !m_IsOnGround)
    m_GravityVelocity.z -= kPhysicsGravity * seconds;
  if (moved != hkvVec3())
    entity.SetPosition(start + moved);
  if (!(m_Actor->GetGlobalPosition() - entity.GetPosition() - m_Offset).IsZero(kRestTolerance))
    PlaceActor();
}

void vPhysXCharacterController::EndStep()
{
  if (m_IsOnGround && m_IsGravityEnabled)
    m_GravityVelocity = {};
}

// Returns whether a walking character keeps to the ground on its way down stairs and slopes. Jumps and falls don't.
bool vPhysXCharacterController::FollowsGround(const hkvVec3& motion) const
{
  constexpr float kCreep = 0.5f;  // cm; characters on a slope give themselves a slight upward velocity
  const float stride = std::hypot(motion.x, motion.y);
  if (m_IsGravityEnabled)
    return m_IsOnGround && motion.z <= (m_SettlesOnGround ? stride + kCreep : 0.0f);
  return m_SettlesOnGround && stride > 0.0f;
}

// Finds what the capsule has sunk into. Walking guards may pass the player, but none stands or turns round inside him.
std::vector<ShapeContact> vPhysXCharacterController::FindEmbedded(bool walks) const
{
  return FindOverlaps(*m_Actor->GetWorld(), *m_Actor->GetShape().Get(), ToBullet(GetActorPose()),
                      [this, walks](const BulletActor& actor) {
                        if (actor.GetRole() != ActorRole::Controller)
                          return actor.IsDynamic() && IsStoppedBy(actor);
                        return IsStoppedBy(actor) || (!walks && &actor != m_Actor && actor.GetControllerMask() != 0);
                      });
}

// Returns whether the body is among the contacts and so deep inside the capsule that it no longer stops it.
static bool IsDeepInside(const std::vector<ShapeContact>& embedded, const BulletActor& body)
{
  constexpr float kRestingDepth = 4.0f;  // cm; a body that leans on the capsule still stops it
  return body.IsDynamic() && std::ranges::any_of(embedded, [&body](const ShapeContact& contact) {
           return contact.actor == &body && contact.depth > kRestingDepth;
         });
}

hkvVec3 vPhysXCharacterController::Sweep(const hkvVec3& motion, float seconds)
{
  constexpr float kWalkingSpeed = 40.0f;  // cm/s
  const float stride = std::hypot(motion.x, motion.y);
  const std::vector<ShapeContact> embedded = FindEmbedded(stride > kWalkingSpeed * seconds);
  bool passesCharacters = false;
  const ActorFilter filter = [this, &embedded, &passesCharacters](const BulletActor& actor) {
    return IsStoppedBy(actor) && !SqueezesPast(actor) &&
           !(passesCharacters && actor.GetRole() == ActorRole::Controller) && !IsDeepInside(embedded, actor);
  };

  const hkvVec3 center = GetActorPose().GetTranslation();
  CapsuleMove move(*m_Actor->GetWorld(), {m_Radius, m_Height, m_GroundClearance, m_StepHeight}, center, filter);
  const hkvVec3 sideways = hkvVec3(motion.x, motion.y, 0.0f) + move.FindWayOutOfKinematicBodies() +
                           GetCrowdPressure(embedded, stride) + GetStepAside(*m_Actor, embedded, seconds);
  if (!m_IsGravityEnabled && sideways.IsZero() && motion.z == 0.0f)
    return {};
  const bool followsGround = FollowsGround(motion);
  // The way up a slope lifts the capsule before it looks for a step. In a long frame, it would climb higher steps.
  constexpr float kLongestRise = 2.0f;  // cm
  const int parts = followsGround ? 1 + static_cast<int>(std::max(motion.z, 0.0f) / kLongestRise) : 1;
  for (int i = 0; i < parts; ++i)
  {
    passesCharacters = false;
    move.MoveSideways(sideways / static_cast<float>(parts));
    // Without gravity, a character that leaps onto somebody's head would stay at that height for good.
    passesCharacters = !m_IsGravityEnabled;
    move.MoveVertically(motion.z / static_cast<float>(parts), followsGround ? m_StepHeight : 0.0f);
  }
  TouchObstacles(move, sideways, seconds);
  const hkvVec3 moved = move.GetCenter() - center;
  return motion.IsZero() && moved.IsZero(kRestTolerance) ? hkvVec3() : moved;
}

// Reports the contacts of the motion, and pushes the bodies that were in its way.
void vPhysXCharacterController::TouchObstacles(const CapsuleMove& move, const hkvVec3& motion, float seconds)
{
  PhysicsWorld& world = *m_Actor->GetWorld();
  m_IsOnGround = move.GetGround().has_value();
  if (m_IsOnGround)
    world.AddContact(*m_Actor, *move.GetGround()->actor);
  for (const ShapeContact& obstacle : move.GetObstacles())
  {
    world.AddContact(*m_Actor, *obstacle.actor);
    if (obstacle.actor->IsDynamic() && seconds > 0.0f)
      PushBody(obstacle, motion / seconds);
  }
}

// Computes an inelastic collision between the body and the controller's push mass.
void vPhysXCharacterController::PushBody(const ShapeContact& contact, const hkvVec3& velocity) const
{
  constexpr float kMaxPushSpeed = 600.0f;  // cm/s; keeps a dash from firing crates across the room
  BulletActor& body = *contact.actor;
  const hkvVec3 direction = hkvVec3(-contact.normal.x, -contact.normal.y, 0.0f).GetNormalized();
  const float closingSpeed = std::min(velocity.Dot(direction), kMaxPushSpeed) - body.GetLinearVelocity().Dot(direction);
  if (closingSpeed > 0.0f)
    body.Push(direction * (closingSpeed * m_PushMass * body.GetMass() / (m_PushMass + body.GetMass())), contact.point);
}
