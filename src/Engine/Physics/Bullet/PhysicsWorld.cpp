/*
 * Owns the Bullet world and runs its ticks, while rays from other threads are held off by a lock.
 * A step starts with BeginStep, goes through its ticks and ends with SendContactMessages. Each
 * tick compares the touching pairs with those of the tick before and stores new ones in
 * m_Contacts. The messages go out later without the lock, so their receivers are free to add and
 * remove actors.
 */
#include "Engine/Physics/Bullet/PhysicsWorld.h"

#include "Engine/Base/Sync.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Messages.h"

#include <algorithm>
#include <utility>

PhysicsWorld::PhysicsWorld()
{
  m_Broadphase.getOverlappingPairCache()->setOverlapFilterCallback(&m_PairFilter);
  // Bullet now refreshes only the bounds of active bodies in a step. Whoever moves a sleeping or
  // static body must update its bounds.
  m_World.setForceUpdateAllAabbs(false);
  m_World.getDispatchInfo().m_enableSatConvex = true;  // necessary for boxes to use their polyhedral features
  m_World.getSolverInfo().m_numIterations = kSolverIterations;
  // Keeps bodies from gaining speed when they are pushed apart.
  m_World.getSolverInfo().m_splitImpulsePenetrationThreshold = 0.0f;
  m_World.getSolverInfo().m_solverMode |= SOLVER_USE_2_FRICTION_DIRECTIONS;
}

PhysicsWorld::~PhysicsWorld()
{
  // The loop ends because Leave takes the actor out of the world, which lowers the count.
  while (const int count = m_World.getNumCollisionObjects())
    BulletActor::Of(*m_World.getCollisionObjectArray()[count - 1]).Leave();
}

// Threads

// Makes new rays wait while the main thread waits for the lock. std::shared_mutex prefers readers: without this,
// threads that cast ray after ray would lock the main thread out until they finish.
std::unique_lock<std::shared_mutex> PhysicsWorld::LockForWriting()
{
  ++m_WaitingWriters;
  std::unique_lock lock(m_Lock);
  // Rays that wake up here still block on m_Lock until the caller releases it.
  --m_WaitingWriters;
  m_WaitingWriters.notify_all();
  return lock;
}

// The main thread needs no lock, because it is the only one that writes. It may also hold the
// write lock already, and locking the same mutex again would hang.
std::shared_lock<std::shared_mutex> PhysicsWorld::LockForReading() const
{
  if (VIsMainThread())
    return {};
  // Blocks only while the counter is exactly 1, which is enough as long as a single thread writes.
  m_WaitingWriters.wait(1);
  return std::shared_lock(m_Lock);
}

// Content

bool PhysicsWorld::PairFilter::needBroadphaseCollision(btBroadphaseProxy* first, btBroadphaseProxy* second) const
{
  return BulletActor::Of(*first).CollidesInSimulation(BulletActor::Of(*second));
}

void PhysicsWorld::Add(BulletActor& actor)
{
  const auto lock = LockForWriting();
  m_World.addRigidBody(&actor.GetBody());
  if (!actor.IsStatic())
    m_MovableActors.push_back(&actor);
}

// Joints go first, since they refer to the body. Each removeConstraint also takes the joint off
// the body's list, so index 0 is the next one until none is left.
void PhysicsWorld::Remove(BulletActor& actor)
{
  const auto lock = LockForWriting();
  btRigidBody& body = actor.GetBody();
  while (body.getNumConstraintRefs() > 0)
  {
    btTypedConstraint* joint = body.getConstraintRef(0);
    m_World.removeConstraint(joint);
    std::erase_if(m_Joints, [joint](const auto& owned) { return owned.get() == joint; });
  }
  // Skips static actors, so that bodies asleep on the floor of a zone that unloads stay where they are.
  if (!actor.IsStatic())
  {
    // Must precede removeRigidBody, which discards the contact manifolds that this search reads.
    WakeActorsTouching(actor);
    std::erase(m_MovableActors, &actor);
  }
  m_World.removeRigidBody(&body);
}

void PhysicsWorld::WakeActorsTouching(const BulletActor& actor)
{
  for (int i = 0; i < m_Dispatcher.getNumManifolds(); ++i)
  {
    const btPersistentManifold& manifold = *m_Dispatcher.getManifoldByIndexInternal(i);
    BulletActor &first = BulletActor::Of(*manifold.getBody0()), &second = BulletActor::Of(*manifold.getBody1());
    // A manifold can exist for bodies that are merely near each other, so one without contact
    // points wakes nobody.
    if (manifold.getNumContacts() > 0 && (&first == &actor || &second == &actor))
      (&first == &actor ? second : first).WakeUp();
  }
}

void PhysicsWorld::AddJoint(std::unique_ptr<btTypedConstraint> joint)
{
  // The flag also makes Bullet register the joint with both bodies. Remove finds joints through
  // that list.
  m_World.addConstraint(joint.get(), true);
  BulletActor::Of(joint->getRigidBodyA()).UpdateJoints();
  m_Joints.push_back(std::move(joint));
}

void PhysicsWorld::RefreshPairs(BulletActor& actor)
{
  m_World.refreshBroadphaseProxy(&actor.GetBody());
}

void PhysicsWorld::DropPairs(BulletActor& actor)
{
  m_Broadphase.getOverlappingPairCache()->removeOverlappingPairsContainingProxy(actor.GetBody().getBroadphaseHandle(),
                                                                                &m_Dispatcher);
}

// The step

void PhysicsWorld::BeginStep(float frameSeconds, float simulatedSeconds)
{
  const auto lock = LockForWriting();
  for (BulletActor* actor : m_MovableActors)
    actor->BeginStep(frameSeconds, simulatedSeconds);
}

void PhysicsWorld::Tick(float seconds)
{
  // The mutex is not recursive: nothing that is called during the tick may use Add, Remove or
  // BeginStep.
  const auto lock = LockForWriting();
  for (BulletActor* actor : m_MovableActors)
    actor->BeginTick();
  // With zero substeps Bullet advances once by exactly this time and accumulates no remainder of
  // its own.
  m_World.stepSimulation(seconds, 0);
  CollectNewTouches();
  for (BulletActor* actor : m_MovableActors)
    actor->EndTick();
}

// Contacts

PhysicsWorld::PairKey PhysicsWorld::GetPairKey(const BulletActor& first, const BulletActor& second)
{
  // Sorts the numbers, so that actors 7 and 3 give the key (3, 7) in either order.
  return std::minmax({first.GetSerialNumber(), second.GetSerialNumber()});
}

// Bullet keeps contact points of shapes that are still slightly apart. A gap of 5 mm counts only
// if the solver applied an impulse there.
static bool IsTouching(const btPersistentManifold& manifold)
{
  constexpr float kTouchDistance = 0.002f;  // metres
  for (int i = 0; i < manifold.getNumContacts(); ++i)
  {
    const btManifoldPoint& point = manifold.getContactPoint(i);
    if (point.getDistance() <= kTouchDistance || point.getAppliedImpulse() > 0.0f)
      return true;
  }
  return false;
}

void PhysicsWorld::CollectNewTouches()
{
  // Empties m_Touching for the new tick. A pair that stays together is reported once; after a tick
  // apart it counts as new again.
  const std::set<PairKey> touchedBefore = std::exchange(m_Touching, {});
  for (int i = 0; i < m_Dispatcher.getNumManifolds(); ++i)
  {
    const btPersistentManifold& manifold = *m_Dispatcher.getManifoldByIndexInternal(i);
    if (!IsTouching(manifold))
      continue;
    BulletActor &first = BulletActor::Of(*manifold.getBody0()), &second = BulletActor::Of(*manifold.getBody1());
    const PairKey key = GetPairKey(first, second);
    m_Touching.insert(key);
    if (!touchedBefore.contains(key))
      AddContact(first, second);
  }
}

void PhysicsWorld::AddContact(BulletActor& first, BulletActor& second)
{
  // Keeps the first entry if the pair touches again before the messages are sent.
  m_Contacts.try_emplace(GetPairKey(first, second), std::array<VSmartPtr<BulletActor>, 2>{&first, &second});
}

static void SendContactMessage(BulletActor& receiver, BulletActor& partner)
{
  auto* entity = VCast<VisBaseEntity_cl>(receiver.GetOwner());
  // Checked just before each message, because an earlier receiver may have removed either actor.
  // Actors of the same entity don't report each other.
  if (!entity || !partner.GetWorld() || partner.GetOwner() == entity || !receiver.ReportsContacts())
    return;
  const auto describe = [](BulletActor& actor) {
    return vPhysXContactReport::Partner{actor.GetPhysicsObject(), &actor, actor.GetName().AsChar()};
  };
  // Lives on the stack, so the receiver must not keep the pointer.
  const vPhysXContactReport report{{describe(receiver), describe(partner)}};
  VisGame_cl::SendMsg(entity, VAEL_MSG_CONTACT, reinterpret_cast<intptr_t>(&report), kContactReportSize);
}

// A receiver may remove any actor. The list keeps all actors alive, but removed ones have no owner.
void PhysicsWorld::SendContactMessages()
{
  // Takes the whole map out first, so contacts that receivers add wait for the next call instead
  // of changing the map under this loop.
  for (const auto& [key, actors] : std::exchange(m_Contacts, {}))
  {
    SendContactMessage(*actors[0], *actors[1]);
    SendContactMessage(*actors[1], *actors[0]);
  }
  for (BulletActor* actor : m_MovableActors)
    actor->EndStep();
}
