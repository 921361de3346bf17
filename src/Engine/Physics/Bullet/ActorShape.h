#pragma once

#include "Engine/Physics/Bullet/Conversion.h"
#include "Engine/Physics/Bullet/CookedMesh.h"
#include "Engine/Physics/ShapeFile.h"

#include <span>

#include <BulletCollision/CollisionShapes/btCollisionShape.h>

// The collision shape of an actor, with everything that it consists of. The factories return an empty shape when there
// is nothing to collide with.
class ActorShape
{
public:
  static ActorShape FromPrimitive(const PrimitiveShape& primitive);
  static ActorShape FromPrimitives(std::span<const PrimitiveShape> primitives);
  static ActorShape FromHull(const VMeshData& mesh, const hkvVec3& scaling);
  static ActorShape FromTriangles(CookedMesh& mesh, const hkvVec3& scaling);

  btCollisionShape* Get() const { return m_Shape; }
  // Frame of the shape and its centre of mass, relative to the actor.
  const btTransform& GetFrame() const { return m_Frame; }
  float GetVolume() const { return m_Volume; }          // cubic metres
  float GetSmallestRadius() const;                      // metres; half of the smallest extent
  const CookedMesh* GetMesh() const { return m_Mesh; }  // null unless the shape consists of triangles

private:
  btCollisionShape* Keep(std::unique_ptr<btCollisionShape> shape);

  VSmartPtr<CookedMesh> m_Mesh;
  std::vector<std::unique_ptr<btCollisionShape>> m_OwnedShapes;
  btCollisionShape* m_Shape = nullptr;
  btTransform m_Frame = btTransform::getIdentity();
  float m_Volume = 0.0f;
};
