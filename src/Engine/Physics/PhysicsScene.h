#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Base/Math/Matrix.h"
#include "Engine/Physics/CollisionGroups.h"
#include "Engine/Physics/Raycast.h"

#include <array>
#include <optional>
#include <vector>

class NxActor;
class PhysicsWorld;
class StaticCollision;

struct NxSphere
{
  hkvVec3 center;
  float radius = 0.0f;
};

// All points that are at most the radius away from the line between start and end.
struct NxCapsule
{
  hkvVec3 start;
  hkvVec3 end;
  float radius = 0.0f;
};

struct NxBox
{
  hkvVec3 center;
  hkvVec3 halfExtents;
  hkvMat3 rotation;
};

// The shapes that a query considers.
struct NxQueryFilter
{
  uint32_t mask = kCollisionMask_AllSolid;
  bool staticOnly = false;                                         // static meshes and static bodies; no kinematic ones
  std::array<const VisTypedEngineObject_cl*, 2> ignoredObjects{};  // also ignores the objects' controllers and ragdolls
};

struct NxSweepHit
{
  float fraction = 1.0f;  // fraction of the motion
  hkvVec3 point;
  hkvVec3 normal;  // normal of the contact, which points to the swept shape
  NxActor* actor = nullptr;
};

// Outlines of all shapes in the world.
struct NxDebugRenderable
{
  template <size_t Count>
  struct Primitive
  {
    std::array<hkvVec3, Count> points;
    VColorRef color;
  };
  std::vector<Primitive<1>> points;
  std::vector<Primitive<2>> lines;
  std::vector<Primitive<3>> triangles;

  std::vector<Primitive<2>> GetWireframe() const;  // all lines, and the edges of the triangles
};

// Immediate queries against the exact shapes of the world. Main thread only, except raycastClosestShape. Shapes that
// merely touch don't overlap, and arguments that aren't finite find nothing.
class NxScene
{
public:
  NxScene(PhysicsWorld& world, StaticCollision& staticCollision);

  // Rays
  std::optional<VisPhysicsHit_t> raycastClosestShape(const hkvVec3& start, const hkvVec3& end,
                                                     const NxQueryFilter& filter) const;

  // Overlaps. The functions return the number of actors, counted up to the limit.
  int overlapSphereShapes(const NxSphere& sphere, const NxQueryFilter& filter, int limit = 1) const;
  int overlapCapsuleShapes(const NxCapsule& capsule, const NxQueryFilter& filter, int limit = 1) const;
  int overlapOBBShapes(const NxBox& box, const NxQueryFilter& filter, int limit = 1) const;

  // Sweeps. A sweep that starts inside a shape hits it at fraction 0, at the start point.
  float linearSphereSweep(const NxSphere& sphere, const hkvVec3& motion,
                          const NxQueryFilter& filter) const;  // returns the nearest fraction; 1 without a hit
  // Returns every hit, nearest first. A triangle mesh is hit once for each of its triangles in the way.
  std::vector<NxSweepHit> linearCapsuleSweep(const NxCapsule& capsule, const hkvVec3& motion,
                                             const NxQueryFilter& filter, int limit = 256) const;
  // Returns the highest point with an upward normal that the capsule meets on its way, among static shapes.
  std::optional<hkvVec3> FindGround(const NxCapsule& capsule, const hkvVec3& motion) const;

  // Debugging
  void SetVisualizationScale(float scale) { m_VisualizationScale = scale; }  // 0 off, 1 on
  float GetVisualizationScale() const { return m_VisualizationScale; }
  NxDebugRenderable getDebugRenderable() const;  // empty while the scale is 0

  PhysicsWorld& GetWorld() const { return m_World; }  // the world for other classes of the engine

private:
  PhysicsWorld& GetUpdatedWorld() const;

  PhysicsWorld& m_World;
  StaticCollision& m_StaticCollision;
  float m_VisualizationScale = 0.0f;
};
