#include "Engine/Physics/Bullet/StaticCollision.h"

#include "Engine/Physics/Bullet/PhysicsWorld.h"
#include "Engine/Scene/Meshes/StaticMesh.h"

#include <utility>

StaticCollision::StaticCollision(PhysicsWorld& world) : m_World(world)
{
  for (VisStaticMeshInstance_cl* instance : VisStaticMeshInstance_cl::GetInstances())
    OnInstanceChanged(*instance);
}

StaticCollision::~StaticCollision() = default;

void StaticCollision::OnInstanceChanged(VisStaticMeshInstance_cl& instance)
{
  std::erase(m_Changed, &instance);
  if (!instance.IsDisposed() && instance.GetMesh() && instance.GetCollisionBitmask() != 0)
    m_Changed.push_back(&instance);
  else if (const auto entry = m_Actors.extract(&instance))
    entry.mapped()->Leave();
}

void StaticCollision::UpdateAll()
{
  for (VisStaticMeshInstance_cl* instance : std::exchange(m_Changed, {}))
    Build(*instance);
}

void StaticCollision::UpdateLoadedZones()
{
  for (VisStaticMeshInstance_cl* instance : std::exchange(m_Changed, {}))
  {
    if (instance->IsInLoadedZone())
      Build(*instance);
    else
    {
      m_World.GetCookedMeshes().Get(*instance->GetMesh());
      m_Changed.push_back(instance);
    }
  }
}

BulletActor* StaticCollision::GetActor(VisStaticMeshInstance_cl& instance)
{
  if (std::erase(m_Changed, &instance) > 0)
    Build(instance);
  const auto entry = m_Actors.find(&instance);
  return entry != m_Actors.end() ? entry->second.Get() : nullptr;
}

// Takes the scaling out of the axes, which leaves a rotation. A mirrored instance gets a negative scale along x.
static hkvVec3 ExtractScaling(hkvMat3& axes)
{
  hkvVec3 scaling;
  for (int i = 0; i < 3; ++i)
    scaling[i] = axes.columns[i].GetLength();
  if (axes.columns[0].Dot(axes.columns[1].Cross(axes.columns[2])) < 0.0f)
    scaling.x = -scaling.x;
  for (int i = 0; i < 3; ++i)
    axes.columns[i] = axes.columns[i] / scaling[i];
  return scaling;
}

void StaticCollision::Build(VisStaticMeshInstance_cl& instance)
{
  ActorDescription description{.role = ActorRole::StaticMesh, .owner = &instance};
  if (const auto entry = m_Actors.extract(&instance))
  {
    description.group = entry.mapped()->GetGroup();
    entry.mapped()->Leave();
  }
  hkvMat3 axes = instance.GetTransform().GetRotation();
  const hkvVec3 scaling = ExtractScaling(axes);
  description.pose = {axes, instance.GetPosition()};
  ActorShape shape = ActorShape::FromTriangles(m_World.GetCookedMeshes().Get(*instance.GetMesh()), scaling);
  if (shape.Get() && IsFinitePose(description.pose))
    m_Actors[&instance] = new BulletActor(m_World, std::move(shape), description);
}
