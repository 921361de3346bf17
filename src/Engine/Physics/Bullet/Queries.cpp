/*
 * Answers rays, overlaps and sweeps against the actors that a filter accepts. Each query first
 * narrows the actors down by their bounds in the broadphase and then tests the exact shapes. Rays
 * may come from any thread: they hold the read lock and use a stack for each thread. Overlaps and
 * sweeps take no lock and must run on the main thread. Lengths and points enter and leave in
 * engine units, while the work in between is done in metres.
 */
#include "Engine/Physics/Bullet/Queries.h"

#include "Engine/Base/Sync.h"

#include <algorithm>

// Rays

namespace
{
// The part of a ray within the bounds of the world. Single precision is not enough to place a hit on a ray of 100 km.
struct ClippedRay
{
  btVector3 from;
  btVector3 to;
  float firstFraction;  // fractions of the whole ray
  float lastFraction;
};

// Intersects the ray with the bounds one axis at a time and keeps the range of fractions that lies
// inside on all of them. With bounds from 0 to 10 m and a ray along x from -100 to 100 m, the
// slack gives 99 / 200 = 0.495 and 111 / 200 = 0.555, so the clipped ray runs from -1 to 11 m.
std::optional<ClippedRay> ClipRay(const btDbvtBroadphase& broadphase, const hkvVec3& start, const hkvVec3& end)
{
  constexpr double kSlack = 1.0;  // metres added around the bounds
  if (!(end - start).IsValid() || start == end)
    return std::nullopt;
  btVector3 minimum, maximum;
  broadphase.getBroadphaseAabb(minimum, maximum);
  const btVector3 from = ToBullet(start), way = ToBullet(end - start);
  double first = 0.0, last = 1.0;
  for (int axis = 0; axis < 3; ++axis)
  {
    // Avoids a division by zero. A parallel ray outside the bounds is not rejected here, but meets
    // no actor later.
    if (way[axis] == 0.0f)
      continue;
    const double low = (minimum[axis] - kSlack - from[axis]) / way[axis];
    const double high = (maximum[axis] + kSlack - from[axis]) / way[axis];
    first = std::max(first, std::min(low, high));
    last = std::min(last, std::max(low, high));
  }
  if (first >= last)
    return std::nullopt;
  ClippedRay ray{from, from, static_cast<float>(first), static_cast<float>(last)};
  ray.from += way * ray.firstFraction;
  ray.to += way * ray.lastFraction;
  const float squaredLength = ray.from.distance2(ray.to);
  // Rounding can make both ends equal, and RayWalk could not normalize a ray without length.
  return squaredLength > 0.0f && std::isfinite(squaredLength) ? std::optional(ray) : std::nullopt;
}

// Walks the broadphase with a stack of its own. btCollisionWorld::rayTest shares one stack between all threads.
class RayWalk : public btCollisionWorld::RayResultCallback, private btDbvt::ICollide
{
public:
  RayWalk(const ClippedRay& ray, const ActorFilter& filter)
      : m_Ray(ray),
        m_Filter(filter),
        m_From(btMatrix3x3::getIdentity(), ray.from),
        m_To(btMatrix3x3::getIdentity(), ray.to)
  {}

  void Run(const btDbvtBroadphase& broadphase)
  {
    // Kept between calls, so that most rays need no allocation. A nested ray on the same thread
    // would overwrite the entries of the outer one.
    thread_local btAlignedObjectArray<const btDbvtNode*> stack;
    thread_local bool isStackInUse = false;
    V_ASSERT(!isStackInUse);  // the function for a hit has cast another ray
    isStackInUse = true;
    const btVector3 way = m_Ray.to - m_Ray.from, direction = way.normalized(), noExtent(0, 0, 0);
    btVector3 inverse(0, 0, 0);
    unsigned int signs[3];
    for (int axis = 0; axis < 3; ++axis)
    {
      // A large number stands in for infinity, which would give NaN when multiplied by zero in the
      // box test.
      inverse[axis] = direction[axis] == 0.0f ? BT_LARGE_FLOAT : 1.0f / direction[axis];
      signs[axis] = inverse[axis] < 0.0f;
    }
    // The broadphase has two trees, one for proxies that moved recently and one for those at rest.
    // The walk does not visit leaves in order of distance.
    for (const btDbvt& tree : broadphase.m_sets)
      tree.rayTestInternal(tree.m_root, m_Ray.from, m_Ray.to, inverse, signs, way.length(), noExtent, noExtent, stack,
                           *this);
    isStackInUse = false;
  }

  // Valid only after a hit. The fraction is mapped back to the whole ray: halfway between 0.495
  // and 0.555 is 0.525. The point comes from the clipped ends instead, which keeps its precision
  // on long rays.
  VisPhysicsHit_t DescribeLastHit() const
  {
    const BulletActor& actor = BulletActor::Of(*m_collisionObject);
    VisPhysicsHit_t hit;
    hit.fraction = std::lerp(m_Ray.firstFraction, m_Ray.lastFraction, m_Fraction);
    hit.point = FromBullet(m_Ray.from.lerp(m_Ray.to, m_Fraction));
    // Turns the normal against the ray, so that a triangle hit from behind also faces the start.
    hit.normal = FromBulletDirection(m_Normal.dot(m_Ray.to - m_Ray.from) > 0.0f ? -m_Normal : m_Normal).GetNormalized();
    hit.type = actor.GetRole() == ActorRole::StaticMesh ? VisHitType::StaticMesh
               : actor.GetRole() == ActorRole::Body     ? VisHitType::EntityBody
                                                        : VisHitType::Character;
    hit.group = actor.GetGroup();
    hit.object = actor.GetOwner();
    if (const CookedMesh* mesh = actor.GetShape().GetMesh())
      hit.surfaceName = mesh->GetSurfaceName(m_Triangle);
    return hit;
  }

  const std::function<bool(const VisPhysicsHit_t&)>* m_OnHit = nullptr;  // null if only the closest hit is wanted

private:
  using btDbvt::ICollide::Process;
  // Called for each leaf whose bounds the ray crosses. A closest fraction of zero means that
  // nothing nearer can follow or that the hit function asked to stop.
  void Process(const btDbvtNode* leaf) override
  {
    BulletActor& actor = BulletActor::Of(*static_cast<const btDbvtProxy*>(leaf->data));
    if (m_closestHitFraction == 0.0f || !m_Filter(actor))
      return;
    btRigidBody& body = actor.GetBody();
    btCollisionWorld::rayTestSingle(m_From, m_To, &body, body.getCollisionShape(), body.getWorldTransform(), *this);
  }

  // Bullet reports only hits nearer than m_closestHitFraction. Without a hit function the limit
  // shrinks to each hit, so the last one stored is the closest. With one it stays at 1, so that
  // farther hits are reported too, until the function returns false and the limit drops to 0.
  btScalar addSingleResult(btCollisionWorld::LocalRayResult& result, bool isNormalInWorld) override
  {
    m_collisionObject = result.m_collisionObject;
    m_Fraction = result.m_hitFraction;
    m_Normal = isNormalInWorld ? result.m_hitNormalLocal
                               : m_collisionObject->getWorldTransform().getBasis() * result.m_hitNormalLocal;
    // Bullet passes no shape info for simple convex shapes.
    m_Triangle = result.m_localShapeInfo ? result.m_localShapeInfo->m_triangleIndex : 0;
    if (!m_OnHit)
      m_closestHitFraction = m_Fraction;
    else if (!(*m_OnHit)(DescribeLastHit()))
      m_closestHitFraction = 0.0f;
    return m_closestHitFraction;
  }

  const ClippedRay m_Ray;
  const ActorFilter& m_Filter;
  const btTransform m_From;
  const btTransform m_To;
  float m_Fraction = 1.0f;  // fraction of the clipped ray
  btVector3 m_Normal{0, 0, 0};
  int m_Triangle = 0;
};
}

std::optional<VisPhysicsHit_t> CastClosestRay(const PhysicsWorld& world, const hkvVec3& start, const hkvVec3& end,
                                              const ActorFilter& filter)
{
  // Held until the hit is described, because that still reads the actor.
  const auto lock = world.LockForReading();
  const std::optional<ClippedRay> ray = ClipRay(world.GetBroadphase(), start, end);
  if (!ray)
    return std::nullopt;
  RayWalk walk(*ray, filter);
  walk.Run(world.GetBroadphase());
  return walk.hasHit() ? std::optional(walk.DescribeLastHit()) : std::nullopt;
}

// Calls onHit during the walk, with hits in no particular order of distance. On other threads the
// read lock is held meanwhile. The function must not cast another ray, because the walk's stack is
// in use.
void CastRay(const PhysicsWorld& world, const hkvVec3& start, const hkvVec3& end, const ActorFilter& filter,
             const std::function<bool(const VisPhysicsHit_t& hit)>& onHit)
{
  const auto lock = world.LockForReading();
  const std::optional<ClippedRay> ray = ClipRay(world.GetBroadphase(), start, end);
  if (!ray)
    return;
  RayWalk walk(*ray, filter);
  walk.m_OnHit = &onHit;
  walk.Run(world.GetBroadphase());
}

// Overlaps and sweeps

namespace
{
template <typename Visitor>
void ForEachActorInBox(PhysicsWorld& world, const btVector3& minimum, const btVector3& maximum,
                       const ActorFilter& filter, Visitor visit)
{
  struct Walk : btBroadphaseAabbCallback
  {
    Walk(const ActorFilter& filter, Visitor& visit) : m_Filter(filter), m_Visit(visit) {}
    bool process(const btBroadphaseProxy* proxy) override
    {
      if (BulletActor& actor = BulletActor::Of(*proxy); m_Filter(actor))
        m_Visit(actor);
      return true;
    }
    const ActorFilter& m_Filter;
    Visitor& m_Visit;
  } walk(filter, visit);
  // Bounds with NaN or infinity find nothing, and neither do those so large that their squares
  // overflow.
  if (std::isfinite(minimum.length2() + maximum.length2()))
    world.GetBulletWorld().getBroadphase()->aabbTest(minimum, maximum, walk);
}

// Keeps only penetrations, because Bullet also reports shapes that are a few centimetres apart.
struct DeepestContact : btCollisionWorld::ContactResultCallback
{
  explicit DeepestContact(BulletActor& actor) { m_Contact.actor = &actor; }

  btScalar addSingleResult(btManifoldPoint& point, const btCollisionObjectWrapper* first, int, int,
                           const btCollisionObjectWrapper*, int, int) override
  {
    const float depth = -point.getDistance() * kUnitsPerMetre;
    if (depth <= m_Contact.depth)
      return 0.0f;
    // Bullet may pass the two objects in either order, and its normal points from the second to
    // the first. The result is the same for both: a point on the actor's surface and a normal that
    // points from the actor to the probe.
    const bool isActorFirst = first->getCollisionObject() == &m_Contact.actor->GetBody();
    m_Contact.depth = depth;
    m_Contact.point = FromBullet(isActorFirst ? point.getPositionWorldOnA() : point.getPositionWorldOnB());
    m_Contact.normal = FromBulletDirection(isActorFirst ? -point.m_normalWorldOnB : point.m_normalWorldOnB);
    return 0.0f;
  }

  ShapeContact m_Contact;
};

// Never lowers m_closestHitFraction, so a near hit does not hide those behind it, and a mesh can
// add several hits.
struct AllSweepHits : btCollisionWorld::ConvexResultCallback
{
  btScalar addSingleResult(btCollisionWorld::LocalConvexResult& result, bool) override
  {
    // Despite their names and the flag, Bullet gives point and normal in world space for every kind of shape.
    m_Hits.push_back({&BulletActor::Of(*result.m_hitCollisionObject), FromBullet(result.m_hitPointLocal),
                      FromBulletDirection(result.m_hitNormalLocal), result.m_hitFraction});
    return m_closestHitFraction;
  }

  std::vector<ShapeContact> m_Hits;
};
}

// Gives at most one contact for each actor, its deepest. The order is that of the broadphase, so a
// limit does not select the deepest actors.
std::vector<ShapeContact> FindOverlaps(PhysicsWorld& world, btCollisionShape& shape, const btTransform& pose,
                                       const ActorFilter& filter, size_t limit)
{
  V_ASSERT_MAIN_THREAD();
  constexpr float kTouchDepth = 0.01f;  // cm of rounding error
  std::vector<ShapeContact> contacts;
  btVector3 minimum, maximum;
  shape.getAabb(pose, minimum, maximum);
  ForEachActorInBox(world, minimum, maximum, filter, [&](BulletActor& actor) {
    // The walk itself goes on, but the costly shape test is skipped once the limit is reached.
    if (contacts.size() >= limit)
      return;
    // A temporary object that is never added to the world, so other queries can't find it.
    btCollisionObject probe;
    probe.setCollisionShape(&shape);
    probe.setWorldTransform(pose);
    DeepestContact deepest(actor);
    world.GetBulletWorld().contactPairTest(&probe, &actor.GetBody(), deepest);
    if (deepest.m_Contact.depth > kTouchDepth)
      contacts.push_back(deepest.m_Contact);
  });
  return contacts;
}

std::vector<ShapeContact> SweepShape(PhysicsWorld& world, const btConvexShape& shape, const btTransform& pose,
                                     const hkvVec3& motion, const ActorFilter& filter)
{
  V_ASSERT_MAIN_THREAD();
  if (!motion.IsValid() || motion.IsZero())
    return {};
  // Both poses share one basis: the shape moves without turning.
  const btTransform target(pose.getBasis(), pose.getOrigin() + ToBullet(motion));
  btVector3 minimum, maximum;
  // Over a time of 1 the motion serves as the velocity, so the box covers the whole way from start
  // to target.
  shape.calculateTemporalAabb(pose, ToBullet(motion), {0, 0, 0}, 1.0f, minimum, maximum);
  AllSweepHits result;
  ForEachActorInBox(world, minimum, maximum, filter, [&](BulletActor& actor) {
    btRigidBody& body = actor.GetBody();
    btCollisionWorld::objectQuerySingle(&shape, pose, target, &body, body.getCollisionShape(), body.getWorldTransform(),
                                        result, 0.0f);
  });
  // Nearest hits come first. Equal fractions keep the order in which they were found.
  std::ranges::stable_sort(result.m_Hits, {}, &ShapeContact::fraction);
  // A member of a local object is not moved implicitly, so without std::move the vector would be
  // copied.
  return std::move(result.m_Hits);
}
