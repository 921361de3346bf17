/*
 * Answers ray, overlap and sweep queries in engine units by turning them into Bullet shapes and
 * poses. Each query makes a temporary shape, wraps its NxQueryFilter in an actor filter and passes
 * both to the search functions of the Bullet layer. The world comes from GetUpdatedWorld, which
 * brings the static collision up to date first; a second search within the same query can then use
 * m_World directly.
 */
#include "Engine/Physics/PhysicsScene.h"

#include "Engine/Base/Sync.h"
#include "Engine/Physics/Bullet/DebugOutlines.h"
#include "Engine/Physics/Bullet/Queries.h"
#include "Engine/Physics/Bullet/StaticCollision.h"

#include <algorithm>

namespace
{
// The lambda refers to the filter instead of copying it, so it must not outlive the query that
// received the filter.
ActorFilter MakeActorFilter(const NxQueryFilter& filter)
{
  return [&filter](const BulletActor& actor) {
    return actor.IsInMask(filter.mask) && (actor.IsStatic() || !filter.staticOnly) &&
           std::ranges::count(filter.ignoredObjects, actor.GetOwner()) == 0;
  };
}

btTransform GetSpherePose(const NxSphere& sphere)
{
  return btTransform(btMatrix3x3::getIdentity(), ToBullet(sphere.center));
}

btCapsuleShapeZ MakeCapsuleShape(const NxCapsule& capsule)
{
  // Bullet's capsule height is the distance between the centres of the two caps. A capsule from z
  // 0 to z 100 with radius 30 gets the height of 100 units, although it is 160 units tall.
  return {capsule.radius * kMetresPerUnit, capsule.start.GetDistanceTo(capsule.end) * kMetresPerUnit};
}

btTransform GetCapsulePose(const NxCapsule& capsule)
{
  const hkvVec3 axis = capsule.end - capsule.start;
  // The Bullet capsule lies along z around its middle, so it is turned from z to the axis and
  // moved halfway along. With start equal to end there is no direction to normalise, and z serves
  // instead.
  const btVector3 up(0, 0, 1);
  return btTransform(shortestArcQuat(up, axis.IsZero() ? up : ToBulletDirection(axis.GetNormalized())),
                     ToBullet(capsule.start + axis * 0.5f));
}

int CountOverlaps(PhysicsWorld& world, btCollisionShape& shape, const btTransform& pose, const NxQueryFilter& filter,
                  int limit)
{
  return static_cast<int>(FindOverlaps(world, shape, pose, MakeActorFilter(filter), static_cast<size_t>(limit)).size());
}
}

NxScene::NxScene(PhysicsWorld& world, StaticCollision& staticCollision)
    : m_World(world),
      m_StaticCollision(staticCollision)
{}

// Pending changes of static meshes enter the world here, before a query looks at it. Only the main
// thread may apply them; a ray from another thread sees the world as the last update left it.
PhysicsWorld& NxScene::GetUpdatedWorld() const
{
  if (VIsMainThread())
    m_StaticCollision.Update();
  return m_World;
}

std::optional<VisPhysicsHit_t> NxScene::raycastClosestShape(const hkvVec3& start, const hkvVec3& end,
                                                            const NxQueryFilter& filter) const
{
  return CastClosestRay(GetUpdatedWorld(), start, end, MakeActorFilter(filter));
}

// Overlaps

int NxScene::overlapSphereShapes(const NxSphere& sphere, const NxQueryFilter& filter, int limit) const
{
  btSphereShape shape(sphere.radius * kMetresPerUnit);
  return CountOverlaps(GetUpdatedWorld(), shape, GetSpherePose(sphere), filter, limit);
}

int NxScene::overlapCapsuleShapes(const NxCapsule& capsule, const NxQueryFilter& filter, int limit) const
{
  btCapsuleShapeZ shape = MakeCapsuleShape(capsule);
  return CountOverlaps(GetUpdatedWorld(), shape, GetCapsulePose(capsule), filter, limit);
}

int NxScene::overlapOBBShapes(const NxBox& box, const NxQueryFilter& filter, int limit) const
{
  // The primitive takes full edge lengths. Its pose is the box's place in the world, so the
  // shape's own frame serves as the query pose below.
  const ActorShape shape =
      ActorShape::FromPrimitive({.size = box.halfExtents * 2.0f, .pose = hkvMat4(box.rotation, box.center)});
  return CountOverlaps(GetUpdatedWorld(), *shape.Get(), shape.GetFrame(), filter, limit);
}

// Sweeps

float NxScene::linearSphereSweep(const NxSphere& sphere, const hkvVec3& motion, const NxQueryFilter& filter) const
{
  // A sphere that starts inside a shape is settled here, so the sweep below only has to find the
  // first touch on the way.
  if (overlapSphereShapes(sphere, filter) > 0)
    return 0.0f;
  const btSphereShape shape(sphere.radius * kMetresPerUnit);
  const std::vector<ShapeContact> hits =
      SweepShape(m_World, shape, GetSpherePose(sphere), motion, MakeActorFilter(filter));
  return hits.empty() ? 1.0f : hits.front().fraction;
}

std::vector<NxSweepHit> NxScene::linearCapsuleSweep(const NxCapsule& capsule, const hkvVec3& motion,
                                                    const NxQueryFilter& filter, int limit) const
{
  btCapsuleShapeZ shape = MakeCapsuleShape(capsule);
  const btTransform pose = GetCapsulePose(capsule);
  std::vector<NxSweepHit> hits;
  for (const ShapeContact& overlap : FindOverlaps(GetUpdatedWorld(), shape, pose, MakeActorFilter(filter)))
    hits.push_back({0.0f, capsule.start, overlap.normal, overlap.actor});
  // The overlaps stay at the front of the list, and only they are searched for duplicates. If the
  // capsule starts in actor A and the sweep reports A at 0, B at 0 and A at 0.4, the first A is
  // dropped and the others are added.
  const auto overlapCount = std::ssize(hits);
  for (const ShapeContact& hit : SweepShape(m_World, shape, pose, motion, MakeActorFilter(filter)))
  {
    if (hit.fraction > 0.0f ||
        std::ranges::count(hits.begin(), hits.begin() + overlapCount, hit.actor, &NxSweepHit::actor) == 0)
      hits.push_back({hit.fraction, hit.point, hit.normal, hit.actor});
  }
  // The nearest hits come first, so the limit cuts off the farthest ones.
  hits.resize(std::min(hits.size(), static_cast<size_t>(limit)));
  return hits;
}

// Shapes that the capsule overlaps at the start, such as a low ceiling, don't count as ground.
std::optional<hkvVec3> NxScene::FindGround(const NxCapsule& capsule, const hkvVec3& motion) const
{
  constexpr float kOvershoot = 0.5f;  // cm; finds a floor that lies exactly at the end of the motion
  constexpr float kLeastUpwardNormal = 0.1f;
  const NxQueryFilter filter{.staticOnly = true};
  std::optional<hkvVec3> highest;
  for (const ShapeContact& hit : SweepShape(GetUpdatedWorld(), MakeCapsuleShape(capsule), GetCapsulePose(capsule),
                                            motion + motion.GetNormalized() * kOvershoot, MakeActorFilter(filter)))
  {
    // Walls and ceilings fail the test of the normal: 0.1 admits slopes up to about 84 degrees.
    // The highest point wins, even if the capsule meets a lower one earlier.
    if (hit.fraction > 0.0f && hit.normal.z > kLeastUpwardNormal && (!highest || hit.point.z > highest->z))
      highest = hit.point;
  }
  return highest;
}

// Debugging

std::vector<NxDebugRenderable::Primitive<2>> NxDebugRenderable::GetWireframe() const
{
  std::vector<Primitive<2>> wireframe = lines;
  for (const auto& [corners, color] : triangles)
  {
    // The modulo closes the triangle: the edges are 0-1, 1-2 and 2-0.
    for (size_t i = 0; i < 3; ++i)
      wireframe.push_back({{corners[i], corners[(i + 1) % 3]}, color});
  }
  return wireframe;
}

NxDebugRenderable NxScene::getDebugRenderable() const
{
  NxDebugRenderable renderable;
  // The scale acts as a mere switch here: 0.5 and 1 give the same outlines.
  if (m_VisualizationScale > 0.0f)
    AddWorldOutlines(GetUpdatedWorld(), renderable);
  return renderable;
}
