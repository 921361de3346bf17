/*
 * Wraps a Bullet rigid body as a game actor and carries its pose, velocity and sleep state between
 * the two. Setters called by the game change the body at once under the world's write lock, or
 * leave a target or an acceleration for BeginStep to consume. In each step the world runs
 * BeginStep, then BeginTick and EndTick around a tick, and finally EndStep. The mode decides the
 * path: a kinematic actor jumps to its target in BeginStep, while a dynamic one gets velocities
 * and is corrected in EndTick. Sleeping, suspended and lost states all end up in Bullet's single
 * activation state.
 */
#include "Engine/Physics/Bullet/BulletActor.h"

#include "Engine/Physics/Bullet/PhysicsWorld.h"
#include "Engine/Physics/Bullet/Queries.h"

#include <algorithm>
#include <utility>

namespace
{
constexpr float kRestitution = 0.1f;
constexpr float kLinearDamping = 0.05f;
constexpr float kAngularDamping = 0.3f;
constexpr float kMaxAngularSpeed = 15.0f;  // radians per second
// Compared with the z of the actor's pose, so it is in game units, not in metres.
constexpr float kLostHeight = -10000.0f;
constexpr float kJumpDistance = 100.0f;  // cm; longer kinematic moves are teleports without velocity

// A zero vector is returned unchanged, because the squared comparison fails before anything is
// divided by its length.
btVector3 ClampLength(const btVector3& vector, float limit)
{
  return vector.length2() > limit * limit ? vector * (limit / vector.length()) : vector;
}
}

// Life

BulletActor::BulletActor(PhysicsWorld& world, ActorShape shape, const ActorDescription& description)
    : m_World(&world),
      m_Shape(std::move(shape)),
      m_Body(0.0f, nullptr, m_Shape.Get()),
      m_Role(description.role),
      m_Mode(description.mode),
      m_Name(description.name),
      m_SerialNumber(world.TakeSerialNumber()),
      m_Owner(description.owner),
      m_Object(description.object),
      m_Mass(description.mass),
      m_SmallestRadius(m_Shape.GetSmallestRadius())
{
  m_Body.setUserPointer(this);
  m_Body.setUserIndex(description.group);
  // Without this flag, Bullet would replace the gravity set by ApplyMode with the world's gravity
  // when the body is added.
  m_Body.setFlags(BT_DISABLE_WORLD_GRAVITY);
  // Bullet multiplies the friction of both partners.
  m_Body.setFriction(description.friction / std::sqrt(kDefaultFriction));
  // Bullet multiplies restitution as well, so the root makes two actors bounce with 0.1 together.
  m_Body.setRestitution(std::sqrt(kRestitution));
  m_Body.setDamping(kLinearDamping, kAngularDamping);
  m_Body.setSleepingThresholds(BT_LARGE_FLOAT, BT_LARGE_FLOAT);  // StayAwakeWhileMoving decides
  ApplyMode();
  m_Body.setCenterOfMassTransform(ToBullet(description.pose) * m_Shape.GetFrame());
  // For a kinematic body, setCenterOfMassTransform fills the interpolation transform with the
  // previous pose, so it is set here again.
  m_Body.setInterpolationWorldTransform(m_Body.getWorldTransform());
  // Needs the final mode and pose, and comes before the world can build pairs for this actor.
  IgnoreOverlappedControllers();
  world.Add(*this);
}

BulletActor::~BulletActor()
{
  // The world must let go of the body before the members are destroyed.
  Leave();
}

void BulletActor::Leave()
{
  // m_World is null before Remove runs, and a second call skips this, so leaving twice does no
  // harm.
  if (m_World)
    std::exchange(m_World, nullptr)->Remove(*this);
  m_Owner = nullptr;
  m_Object = nullptr;
}

BulletActor& BulletActor::Of(const btBroadphaseProxy& proxy)
{
  return Of(*static_cast<const btCollisionObject*>(proxy.m_clientObject));
}

void BulletActor::SetShape(ActorShape shape)
{
  if (!m_World)
    return;
  const auto lock = m_World->LockForWriting();
  // The body switches to the new shape while m_Shape still owns the old one. Moving the shape in
  // first would destroy the old one while the body still points to it.
  m_Body.setCollisionShape(shape.Get());
  m_World->RefreshPairs(*this);
  m_Shape = std::move(shape);
}

// Filtering

void BulletActor::SetGroup(int group)
{
  if (!m_World || group == GetGroup() || group < 0 || group >= kCollisionGroupCount)
    return;
  const auto lock = m_World->LockForWriting();
  m_Body.setUserIndex(group);
  m_World->RefreshPairs(*this);
}

void BulletActor::SetControllerMask(uint32_t mask)
{
  if (!m_World || mask == m_ControllerMask)
    return;
  const auto lock = m_World->LockForWriting();
  m_ControllerMask = mask;
  m_World->RefreshPairs(*this);
}

bool BulletActor::CollidesInSimulation(const BulletActor& other) const
{
  // Makes the test symmetric: the dynamic partner answers for both, so the recursion goes one
  // level deep at most. Two actors that are not dynamic never collide here.
  if (!IsDynamic())
    return other.IsDynamic() && other.CollidesInSimulation(*this);
  if (!IsInMask(~0u) || !other.IsInMask(~0u))
    return false;
  if (other.IsDynamic())
    return true;
  // From here on the other actor is not dynamic. A controller touches only bodies, never limbs,
  // and only those in its mask that did not overlap it when they became dynamic.
  if (other.m_Role == ActorRole::Controller)
    return m_Role == ActorRole::Body && IsInMask(other.m_ControllerMask) && !IgnoresController(other);
  return other.m_Role != ActorRole::Limb && other.IsInMask(kCollisionMask_StopsDynamicBody);
}

bool BulletActor::IgnoresController(const BulletActor& controller) const
{
  // Serial numbers are compared instead of pointers, since a new controller could get the address
  // of a deleted one.
  return std::ranges::count(m_IgnoredControllers, controller.m_SerialNumber) > 0;
}

// Ignores the controllers that overlap the actor. Otherwise a piece that falls off its wearer would be shot out of the
// wearer's capsule.
void BulletActor::IgnoreOverlappedControllers()
{
  m_IgnoredControllers.clear();
  if (!IsDynamic() || m_Role != ActorRole::Body)
    return;
  const auto isController = [](const BulletActor& actor) { return actor.m_Role == ActorRole::Controller; };
  for (const ShapeContact& contact : FindOverlaps(*m_World, *m_Shape.Get(), m_Body.getWorldTransform(), isController))
    m_IgnoredControllers.push_back(contact.actor->m_SerialNumber);
}

// Pose

hkvMat4 BulletActor::GetGlobalPose() const
{
  // The body stores pose * frame, so the inverse of the frame leads back to the actor's pose.
  return FromBullet(m_Body.getWorldTransform() * m_Shape.GetFrame().inverse());
}

hkvMat4 BulletActor::GetTargetPose() const
{
  return m_Target ? FromBullet(*m_Target * m_Shape.GetFrame().inverse()) : GetGlobalPose();
}

hkvMat4 BulletActor::GetDrawnPose() const
{
  if (!m_World || !IsDynamic() || !m_Body.isActive())
    return GetGlobalPose();
  // At 2 m/s with 0.01 s not yet simulated, the actor is drawn 2 cm ahead of its body, which hides
  // the fixed ticks.
  btTransform ahead;
  btTransformUtil::integrateTransform(m_Body.getWorldTransform(), m_Body.getLinearVelocity(),
                                      m_Body.getAngularVelocity(), m_World->m_UnsimulatedSeconds, ahead);
  return FromBullet(ahead * m_Shape.GetFrame().inverse());
}

void BulletActor::SetGlobalPose(const hkvMat4& pose)
{
  Place(pose);
  m_HasMoved = true;
}

void BulletActor::MoveGlobalPose(const hkvMat4& pose)
{
  Follow(pose);
  m_HasMoved |= m_Target.has_value();
}

void BulletActor::Place(const hkvMat4& pose)
{
  if (!m_World || !IsFinitePose(pose))
    return;
  const auto lock = m_World->LockForWriting();
  m_Target.reset();
  SetBodyTransform(ToBullet(pose) * m_Shape.GetFrame());
  // Comes after the new transform, so that an actor that was lost gets its pairs back at its new
  // place.
  SetLost(false);
  if (m_Role == ActorRole::Controller)
    WakeUp(0.0f);  // lets the controller wake the bodies that it touches
}

void BulletActor::Follow(const hkvMat4& pose)
{
  // Only records the move; BeginStep carries it out. A later call before that replaces the target.
  if (m_Mode == PhysicsMode::Kinematic && IsFinitePose(pose))
    m_Target = ToBullet(pose) * m_Shape.GetFrame();
}

void BulletActor::DriveTo(const hkvMat4& pose)
{
  if (!IsDynamic() || !IsFinitePose(pose))
    return;
  m_Target = ToBullet(pose) * m_Shape.GetFrame();
  // Lets a limb report contacts until EndStep clears the flag.
  m_IsDriven = true;
}

bool BulletActor::TakeMoved()
{
  // The exchange stands first so that the flag is cleared even if the body is active. An active
  // body counts as moved because its drawn pose advances between ticks too.
  return std::exchange(m_HasMoved, false) || (IsDynamic() && m_Body.isActive());
}

void BulletActor::SetBodyTransform(const btTransform& transform)
{
  // setWorldTransform changes nothing else, so the interpolation transform, the world inertia and
  // the bounding box must follow by hand. Needs a world, which callers ensure.
  m_Body.setWorldTransform(transform);
  m_Body.setInterpolationWorldTransform(transform);
  m_Body.updateInertiaTensor();
  m_World->GetBulletWorld().updateSingleAabb(&m_Body);
}

// Mode and mass

bool BulletActor::ReadBodyFlag(NxBodyFlag flag) const
{
  return flag == NX_BF_KINEMATIC ? m_Mode == PhysicsMode::Kinematic : !m_HasGravity;
}

void BulletActor::SetBodyFlag(NxBodyFlag flag, bool isRaised)
{
  const bool canBeDynamic = m_Role != ActorRole::Controller && !m_Shape.GetMesh();
  if (!m_World || IsStatic() || !canBeDynamic || ReadBodyFlag(flag) == isRaised)
    return;
  const auto lock = m_World->LockForWriting();
  if (flag == NX_BF_DISABLE_GRAVITY)
  {
    m_HasGravity = !isRaised;
    return ApplyMode();
  }
  m_Mode = isRaised ? PhysicsMode::Kinematic : PhysicsMode::Dynamic;
  m_Target.reset();
  ApplyMode();
  // Must follow the change of mode, which it tests, and precede RefreshPairs, because
  // CollidesInSimulation reads the list.
  IgnoreOverlappedControllers();
  m_World->RefreshPairs(*this);
  UpdateJoints();
}

void BulletActor::ApplyMode()
{
  // Bullet's triangle meshes are meant for bodies that don't move and cannot compute an inertia.
  if (!IsStatic() && !m_Shape.GetMesh())
    m_Shape.Get()->calculateLocalInertia(m_Mass, m_Inertia);
  if (m_Role == ActorRole::Limb)
  {
    // Without this factor, thin limbs would spin about their long axis so easily that their joints never come to rest.
    constexpr float kLimbInertiaFactor = 2.0f;
    // The largest axis counts for all three: (0.01, 0.1, 0.1) becomes (0.2, 0.2, 0.2).
    m_Inertia = btVector3(1, 1, 1) * (kLimbInertiaFactor * m_Inertia[m_Inertia.maxAxis()]);
  }
  // Bullet marks a body without mass as static here, so the collision flags have to be set
  // afterwards.
  m_Body.setMassProps(IsDynamic() ? m_Mass : 0.0f, IsDynamic() ? m_Inertia : btVector3(0, 0, 0));
  m_Body.setCollisionFlags(IsDynamic()  ? 0
                           : IsStatic() ? btCollisionObject::CF_STATIC_OBJECT
                                        : btCollisionObject::CF_KINEMATIC_OBJECT);
  m_Body.setGravity(ToBullet(hkvVec3(0, 0, m_HasGravity ? -kPhysicsGravity : 0.0f)));
  m_Body.updateInertiaTensor();
}

void BulletActor::SetMass(float mass)
{
  if (!m_World || !std::isfinite(mass) || mass <= 0.0f)
    return;
  const auto lock = m_World->LockForWriting();
  m_Mass = mass;
  ApplyMode();
}

// Joints

// Bullet cannot solve a joint unless one of its bodies has a mass.
void BulletActor::UpdateJoints()
{
  for (int i = 0; i < m_Body.getNumConstraintRefs(); ++i)
  {
    btTypedConstraint& joint = *m_Body.getConstraintRef(i);
    const BulletActor &first = Of(joint.getRigidBodyA()), &second = Of(joint.getRigidBodyB());
    // Of needs an actor behind both bodies of the joint.
    joint.setEnabled((first.IsDynamic() || second.IsDynamic()) && !first.m_IsLost && !second.m_IsLost);
  }
}

void BulletActor::SetExtraSolverIterations(int count)
{
  // The count is added to the world's default, not to an earlier extra, and reaches only joints
  // that exist now.
  for (int i = 0; i < m_Body.getNumConstraintRefs(); ++i)
    m_Body.getConstraintRef(i)->setOverrideNumSolverIterations(PhysicsWorld::kSolverIterations + count);
}

void BulletActor::WakeJoinedActors()
{
  for (int i = 0; i < m_Body.getNumConstraintRefs(); ++i)
  {
    btTypedConstraint& joint = *m_Body.getConstraintRef(i);
    if (joint.isEnabled())
      Of(&joint.getRigidBodyA() == &m_Body ? joint.getRigidBodyB() : joint.getRigidBodyA()).WakeUp();
  }
}

// Sleep

bool BulletActor::IsSleeping() const
{
  // A suspended body is never active for Bullet, so its real state comes from the remembered flag.
  return m_IsSuspended ? m_SleepsWhenResumed : !m_Body.isActive();
}

void BulletActor::ApplySimulationState(bool isSleeping)
{
  if (IsStatic())
    return;
  m_SleepsWhenResumed = isSleeping;
  // Forced, because setActivationState would not leave DISABLE_SIMULATION again.
  m_Body.forceActivationState(m_IsSuspended || m_IsLost ? DISABLE_SIMULATION
                              : isSleeping              ? ISLAND_SLEEPING
                                                        : ACTIVE_TAG);
}

void BulletActor::WakeUp(float counter)
{
  ApplySimulationState(false);
  // Bullet lets a body sleep once this timer exceeds gDeactivationTime. If that is 2 s, a counter
  // of 5 starts the timer at -3, while a counter of 1 starts it at 0.
  m_Body.setDeactivationTime(std::min(0.0f, gDeactivationTime - counter));
}

void BulletActor::PutToSleep()
{
  ApplySimulationState(true);
  m_Body.setLinearVelocity({0, 0, 0});
  m_Body.setAngularVelocity({0, 0, 0});
  m_PendingAcceleration = {};
}

void BulletActor::SetSuspended(bool suspended)
{
  if (suspended == m_IsSuspended)
    return;
  // Read before the flag changes, since the flag decides where IsSleeping looks.
  const bool isSleeping = IsSleeping();
  m_IsSuspended = suspended;
  ApplySimulationState(isSleeping);
}

void BulletActor::SetLost(bool isLost)
{
  if (std::exchange(m_IsLost, isLost) == isLost)
    return;
  // Runs after m_IsLost has changed, so a lost body is taken out of the simulation and a returning
  // one is merely asleep. Callers that want it awake must wake it afterwards.
  PutToSleep();
  if (isLost)
    m_World->DropPairs(*this);
  else
    m_World->RefreshPairs(*this);
  UpdateJoints();
}

// Velocities

void BulletActor::SetLinearVelocity(const hkvVec3& velocity)
{
  if (IsStatic() || !velocity.IsValid())
    return;
  m_Body.setLinearVelocity(ToBullet(velocity));
  if (!velocity.IsZero())
    WakeUp();
}

void BulletActor::SetAngularVelocity(const hkvVec3& velocity)
{
  if (IsStatic() || !velocity.IsValid())
    return;
  // An angular velocity is in radians per second, so it is converted as a direction, without
  // scaling lengths to metres.
  m_Body.setAngularVelocity(ToBulletDirection(velocity));
  if (!velocity.IsZero())
    WakeUp();
}

void BulletActor::AddForce(const hkvVec3& force, NxForceMode mode)
{
  if (!IsDynamic() || !force.IsValid())
    return;
  WakeUp();
  // An impulse of 100 on 50 kg changes the velocity by 2. Forces and accelerations instead add up
  // until BeginStep multiplies them by the length of the step.
  const hkvVec3 change = mode == NX_FORCE || mode == NX_IMPULSE ? force / m_Mass : force;
  if (mode == NX_FORCE || mode == NX_ACCELERATION)
    m_PendingAcceleration += change;
  else
    SetLinearVelocity(GetLinearVelocity() + change);
}

void BulletActor::Push(const hkvVec3& impulse, const hkvVec3& point)
{
  WakeUp();
  m_Body.applyImpulse(ToBullet(impulse), ToBullet(point) - m_Body.getCenterOfMassPosition());
}

// Steps of the world, which holds the lock

void BulletActor::BeginStep(float seconds, float simulatedSeconds)
{
  if (!IsDynamic())
    return MoveToTarget(seconds);
  m_Body.setLinearVelocity(m_Body.getLinearVelocity() + ToBullet(std::exchange(m_PendingAcceleration, {}) * seconds));
  // Without simulated time there is no velocity that could reach the target. The target is dropped
  // either way and must be set anew for each step.
  if (m_Target && simulatedSeconds > 0.0f)
    DriveToTarget(simulatedSeconds);
  m_Target.reset();
}

// Moves a kinematic actor at once, so that rays find it at its target even in a frame without a tick. Its velocity is
// only used by contacts.
void BulletActor::MoveToTarget(float seconds)
{
  btVector3 linear(0, 0, 0), angular(0, 0, 0);
  const btTransform& from = m_Body.getWorldTransform();
  if (m_Target && !(*m_Target == from))
  {
    // Must precede SetBodyTransform, because "from" refers to the body's live transform and would
    // then equal the target.
    if (seconds > 0.0f && from.getOrigin().distance(m_Target->getOrigin()) <= kJumpDistance * kMetresPerUnit)
      btTransformUtil::calculateVelocity(from, *m_Target, seconds, linear, angular);
    SetBodyTransform(*m_Target);
    SetLost(false);
    // SetLost may just have put the actor to sleep and cleared its velocities, so waking and
    // setting velocities come after it.
    WakeUp(0.0f);
    WakeJoinedActors();
  }
  m_Target.reset();
  m_Body.setLinearVelocity(linear);
  m_Body.setAngularVelocity(ClampLength(angular, kMaxAngularSpeed));
}

void BulletActor::DriveToTarget(float seconds)
{
  constexpr float kMaxDriveSpeed = 20.0f;  // metres per second
  btVector3 linear, angular;
  btTransformUtil::calculateVelocity(m_Body.getWorldTransform(), *m_Target, seconds, linear, angular);
  // To cover 0.3 m in 0.01 s would take 30 m/s; the limit allows 20, so the body gets 0.2 m far.
  m_Body.setLinearVelocity(ClampLength(linear, kMaxDriveSpeed));
  m_Body.setAngularVelocity(ClampLength(angular, kMaxAngularSpeed));
  WakeUp();
}

void BulletActor::BeginTick()
{
  m_TickStart = m_Body.getCenterOfMassPosition();
}

void BulletActor::EndTick()
{
  // A position that is not a number never equals the start, so it reaches the check for a finite
  // pose below.
  if (m_IsLost || m_TickStart == m_Body.getCenterOfMassPosition())
    return;
  m_HasMoved = true;
  const hkvMat4 pose = GetGlobalPose();
  if (!IsFinitePose(pose) || pose.GetTranslation().z < kLostHeight)
    return SetLost(true);
  m_Body.setAngularVelocity(ClampLength(m_Body.getAngularVelocity(), kMaxAngularSpeed));
  UndoTunnelling();
  StayAwakeWhileMoving();
  m_World->GetBulletWorld().updateSingleAabb(&m_Body);
}

// Lets an actor sleep after it has stayed in one place for Bullet's deactivation time. Bullet's own rule looks at the
// speed, so one trembling foot would keep a whole corpse awake.
void BulletActor::StayAwakeWhileMoving()
{
  constexpr float kRestDistance = 0.02f;  // metres
  constexpr float kRestAngle = 0.15f;     // radians
  const btTransform& pose = m_Body.getWorldTransform();
  // Measured from the last noticeable pose, not from the last tick, so slow creeping adds up: at 1
  // mm per tick, the limit is reached after about 20 ticks.
  if (pose.getOrigin().distance(m_RestPose.getOrigin()) < kRestDistance &&
      pose.getRotation().angleShortestPath(m_RestPose.getRotation()) < kRestAngle)
    return;
  m_RestPose = pose;
  // Restarts a timer that has begun to count, but keeps a negative value, which WakeUp set to hold
  // the actor awake longer.
  m_Body.setDeactivationTime(std::min(0.0f, m_Body.getDeactivationTime()));
}

// Moves a body back that has passed a wall or floor in this tick. These consist of thin triangles, which would push the
// body out on the wrong side. Bullet's continuous collision doesn't help, because it also stops a limb at its
// neighbours.
void BulletActor::UndoTunnelling()
{
  const float depth = 0.5f * m_SmallestRadius;
  const btVector3 motion = m_Body.getCenterOfMassPosition() - m_TickStart;
  if (motion.fuzzyZero())
    return;
  const auto isObstacle = [this](const BulletActor& other) {
    return !other.IsDynamic() && CollidesInSimulation(other);
  };
  // The ray reaches beyond the centre by the depth, so it also finds a surface that the centre has
  // nearly reached. With a smallest radius of 0.1 m, the centre is put back 5 cm in front of the
  // surface.
  const hkvVec3 end = FromBullet(m_Body.getCenterOfMassPosition() + motion.normalized() * depth);
  if (const auto hit = CastClosestRay(*m_World, FromBullet(m_TickStart), end, isObstacle))
    SetBodyTransform(btTransform(m_Body.getWorldTransform().getBasis(),
                                 ToBullet(hit->point) + ToBulletDirection(hit->normal) * depth));
}

void BulletActor::EndStep()
{
  m_IsDriven = false;
}
