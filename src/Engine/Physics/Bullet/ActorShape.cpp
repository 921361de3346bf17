/*
 * Builds the Bullet shapes of actors from primitives, from the hull of a mesh or from cooked
 * triangles. Each builder fills in an ActorShape: the shape, and where needed a frame that holds
 * the shape's offset and a volume in cubic metres. Triangle shapes get neither frame nor volume.
 * Input lengths are scaled to metres on the way. If a hull or triangle shape can't be built, the
 * result comes back before m_Shape is set.
 */
#include "Engine/Physics/Bullet/ActorShape.h"

#include "Engine/Scene/Meshes/MeshFile.h"

#include <BulletCollision/CollisionShapes/btShapeHull.h>
#include <btBulletCollisionCommon.h>

static constexpr float kCubicMetresPerUnit = kMetresPerUnit * kMetresPerUnit * kMetresPerUnit;
static constexpr float kConvexMargin = 0.004f;  // metres; Bullet's default would round a crate's edges by 4 cm

static std::unique_ptr<btCollisionShape> MakeBulletPrimitive(const PrimitiveShape& primitive)
{
  const float radius = primitive.radius * kMetresPerUnit;
  if (primitive.kind == PrimitiveShape::Kind::Sphere)
    return std::make_unique<btSphereShape>(radius);
  // Bullet's capsule height is the distance between the centres of its two end spheres, so the
  // whole capsule is length plus two radii long.
  if (primitive.kind == PrimitiveShape::Kind::Capsule)
    return std::make_unique<btCapsuleShapeZ>(radius, primitive.length * kMetresPerUnit);
  // Bullet takes half extents: a size of 100 becomes 50 before the conversion.
  auto box = std::make_unique<btBoxShape>(ToBullet(primitive.size * 0.5f));
  // Bullet itself picks a smaller margin for very thin boxes, and the minimum keeps it.
  box->setMargin(std::min(box->getMargin(), kConvexMargin));
  box->initializePolyhedralFeatures();  // makes whole faces touch triangles instead of one point in each tick
  return box;
}

btCollisionShape* ActorShape::Keep(std::unique_ptr<btCollisionShape> shape)
{
  // Compound and scaled shapes don't delete the shapes they refer to, so this list owns them all.
  // The raw pointer stays valid when the list grows.
  return m_OwnedShapes.emplace_back(std::move(shape)).get();
}

ActorShape ActorShape::FromPrimitive(const PrimitiveShape& primitive)
{
  ActorShape shape;
  shape.m_Shape = shape.Keep(MakeBulletPrimitive(primitive));
  shape.m_Frame = ToBullet(primitive.pose);
  shape.m_Volume = primitive.GetVolume() * kCubicMetresPerUnit;
  return shape;
}

ActorShape ActorShape::FromPrimitives(std::span<const PrimitiveShape> primitives)
{
  // A single primitive needs no compound; its frame then carries its rotation too.
  if (primitives.size() == 1)
    return FromPrimitive(primitives.front());
  float volume = 0.0f;
  hkvVec3 weightedCenters;
  for (const PrimitiveShape& primitive : primitives)
  {
    volume += primitive.GetVolume();
    // Bullet takes a body's origin as its centre of mass, so the frame goes to the centre weighted
    // by volume. Volumes 1 and 3 at x = 0 and 40 give 120 / 4 = 30.
    weightedCenters += primitive.pose.GetTranslation() * primitive.GetVolume();
  }
  ActorShape shape;
  shape.m_Volume = volume * kCubicMetresPerUnit;
  shape.m_Frame.setOrigin(ToBullet(weightedCenters / volume));
  auto compound = std::make_unique<btCompoundShape>();
  // Children are placed relative to that frame: in the example at x = -30 and 10.
  for (const PrimitiveShape& primitive : primitives)
    compound->addChildShape(shape.m_Frame.inverseTimes(ToBullet(primitive.pose)),
                            shape.Keep(MakeBulletPrimitive(primitive)));
  shape.m_Shape = shape.Keep(std::move(compound));
  return shape;
}

static float GetHullVolume(const btShapeHull& hull)
{
  float volume = 0.0f;
  const auto getCorner = [&](int index) { return hull.getVertexPointer()[hull.getIndexPointer()[index]]; };
  // Each triangle forms a tetrahedron with the origin, whose signed volume is a sixth of the
  // triple product. The sum's sign depends only on the winding, so it is dropped at the end.
  for (int i = 0; i + 2 < hull.numIndices(); i += 3)
    volume += getCorner(i).triple(getCorner(i + 1), getCorner(i + 2)) / 6.0f;
  return std::abs(volume);
}

ActorShape ActorShape::FromHull(const VMeshData& mesh, const hkvVec3& scaling)
{
  ActorShape shape;
  if (mesh.vertices.empty())
    return shape;
  const btVector3 scale = ToBulletDirection(scaling);
  shape.m_Frame.setOrigin(ToBullet(mesh.boundingBox.GetCenter()) * scale);
  btConvexHullShape allPoints;
  // The reduction samples support points, which include the margin. Any margin here would inflate
  // the hull.
  allPoints.setMargin(0.0f);
  for (const VMeshVertex& vertex : mesh.vertices)
    allPoints.addPoint(ToBullet(vertex.position) * scale - shape.m_Frame.getOrigin(), false);
  btShapeHull reduced(&allPoints);  // at most 42 points
  if (!reduced.buildHull(0.0f) || reduced.numVertices() == 0)
    return shape;
  auto hull = std::make_unique<btConvexHullShape>(*reduced.getVertexPointer(), reduced.numVertices());
  hull->setMargin(kConvexMargin);
  // The constructor cached the bounding box with the default margin, so it must be computed again.
  hull->recalcLocalAabb();
  // The points are already in metres, so no conversion follows.
  shape.m_Volume = GetHullVolume(reduced);
  shape.m_Shape = shape.Keep(std::move(hull));
  return shape;
}

ActorShape ActorShape::FromTriangles(CookedMesh& mesh, const hkvVec3& scaling)
{
  constexpr float kScaleTolerance = 1e-5f;
  ActorShape shape;
  btBvhTriangleMeshShape* triangles = mesh.GetShape();
  if (!triangles || scaling.x * scaling.y * scaling.z == 0.0f)
    return shape;
  shape.m_Mesh = &mesh;
  // This shape belongs to the cooked mesh and must not go through Keep, which would delete it a
  // second time.
  shape.m_Shape = triangles;
  // Only a scale that differs from 1 needs the wrapper, which refers to the same triangles.
  if (!(scaling - hkvVec3(1, 1, 1)).IsZero(kScaleTolerance))
    shape.m_Shape = shape.Keep(std::make_unique<btScaledBvhTriangleMeshShape>(triangles, ToBulletDirection(scaling)));
  return shape;
}

float ActorShape::GetSmallestRadius() const
{
  btVector3 minimum, maximum;
  m_Shape->getAabb(btTransform::getIdentity(), minimum, maximum);
  const btVector3 extent = maximum - minimum;
  // Half the shortest side of the bounding box: sides of 2, 1 and 0.5 give 0.25.
  return 0.5f * extent[extent.minAxis()];
}
