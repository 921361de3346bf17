/*
 * Draws actors and contact points by letting Bullet's debug drawing run into a collector, which
 * converts the output to engine units and appends it to the renderable. A collector is the world's
 * debug drawer only while one function runs. Each actor gets its own, because the colour is fixed
 * at construction and replaces the one that Bullet passes.
 */
#include "Engine/Physics/Bullet/DebugOutlines.h"

#include "Engine/Physics/Bullet/PhysicsWorld.h"

namespace
{
class OutlineCollector : public btIDebugDraw
{
public:
  OutlineCollector(NxDebugRenderable& renderable, VColorRef color) : m_Renderable(renderable), m_Color(color) {}

  void drawLine(const btVector3& from, const btVector3& to, const btVector3&) override
  {
    m_Renderable.lines.push_back({{FromBullet(from), FromBullet(to)}, m_Color});
  }
  using btIDebugDraw::drawLine;
  void drawTriangle(const btVector3& a, const btVector3& b, const btVector3& c, const btVector3&, btScalar) override
  {
    m_Renderable.triangles.push_back({{FromBullet(a), FromBullet(b), FromBullet(c)}, m_Color});
  }
  using btIDebugDraw::drawTriangle;
  void drawContactPoint(const btVector3& point, const btVector3&, btScalar, int, const btVector3&) override
  {
    m_Renderable.points.push_back({{FromBullet(point)}, m_Color});
  }
  void reportErrorWarning(const char*) override {}
  void draw3dText(const btVector3&, const char*) override {}
  void setDebugMode(int) override {}
  // With this mode alone, debugDrawWorld adds contact points but no wireframes, which
  // AddActorOutline draws one actor at a time.
  int getDebugMode() const override { return DBG_DrawContactPoints; }

private:
  NxDebugRenderable& m_Renderable;
  VColorRef m_Color;
};

// The order of the tests matters: a controller that is not static is yellow whether it is dynamic
// or not, and magenta remains for the other kinematic actors.
VColorRef GetOutlineColor(const BulletActor& actor)
{
  if (actor.IsStatic())
    return {200, 200, 200};
  if (actor.GetRole() == ActorRole::Controller)
    return {255, 220, 0};
  if (!actor.IsDynamic())
    return {255, 0, 255};
  return actor.IsSleeping() ? VColorRef(60, 120, 255) : VColorRef(0, 255, 0);
}
}

void AddActorOutline(BulletActor& actor, NxDebugRenderable& renderable)
{
  if (!actor.GetWorld() || !actor.IsInMask(~0u))
    return;
  btDiscreteDynamicsWorld& world = actor.GetWorld()->GetBulletWorld();
  OutlineCollector collector(renderable, GetOutlineColor(actor));
  world.setDebugDrawer(&collector);
  world.debugDrawObject(actor.GetBody().getWorldTransform(), actor.GetShape().Get(), {1, 1, 1});
  // The collector is about to go out of scope, so the world must not keep its address.
  world.setDebugDrawer(nullptr);
}

void AddWorldOutlines(PhysicsWorld& world, NxDebugRenderable& renderable)
{
  btDiscreteDynamicsWorld& bulletWorld = world.GetBulletWorld();
  for (int i = 0; i < bulletWorld.getNumCollisionObjects(); ++i)
    AddActorOutline(BulletActor::Of(*bulletWorld.getCollisionObjectArray()[i]), renderable);
  // Set up after the loop, because AddActorOutline resets the world's debug drawer to null.
  OutlineCollector contacts(renderable, {255, 0, 0});
  bulletWorld.setDebugDrawer(&contacts);
  bulletWorld.debugDrawWorld();
  bulletWorld.setDebugDrawer(nullptr);
}
