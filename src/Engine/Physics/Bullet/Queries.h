#pragma once

#include "Engine/Physics/Bullet/PhysicsWorld.h"
#include "Engine/Physics/Raycast.h"

#include <functional>

// Rays, overlaps and sweeps against the actors that a filter accepts. Only the rays may run off the main thread.

using ActorFilter = std::function<bool(const BulletActor& actor)>;

std::optional<VisPhysicsHit_t> CastClosestRay(const PhysicsWorld& world, const hkvVec3& start, const hkvVec3& end,
                                              const ActorFilter& filter);
// Reports all hits in any order, or stops when the handler returns false. The handler runs under the world's read lock.
void CastRay(const PhysicsWorld& world, const hkvVec3& start, const hkvVec3& end, const ActorFilter& filter,
             const std::function<bool(const VisPhysicsHit_t& hit)>& onHit);

struct ShapeContact
{
  BulletActor* actor = nullptr;
  hkvVec3 point;          // point on the actor
  hkvVec3 normal;         // points away from the actor
  float fraction = 0.0f;  // fraction of a sweep's motion
  float depth = 0.0f;     // cm; depth of an overlap
};

// Returns the deepest contact with each actor that the shape penetrates, for at most that many actors.
std::vector<ShapeContact> FindOverlaps(PhysicsWorld& world, btCollisionShape& shape, const btTransform& pose,
                                       const ActorFilter& filter, size_t limit = ~size_t{0});

// Returns every convex shape and triangle that the moving shape runs into, nearest first. Those that it overlaps at the
// start count, with fraction 0, only when the motion leads further in.
std::vector<ShapeContact> SweepShape(PhysicsWorld& world, const btConvexShape& shape, const btTransform& pose,
                                     const hkvVec3& motion, const ActorFilter& filter);
