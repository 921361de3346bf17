/*
 * Gives static mesh instances their collision actors in two stages. A change only queues the
 * instance in m_Changed. Update then builds the actor, or parks the instance under its zone while
 * that zone loads, and GetActor builds a single waiting actor early. Forget takes an instance out
 * of both places before it is queued again, so it waits in one of them at most.
 */
#include "Engine/Physics/Bullet/StaticCollision.h"

#include "Engine/Physics/Bullet/PhysicsWorld.h"
#include "Engine/Scene/Meshes/StaticMesh.h"
#include "Engine/Scene/ZoneResource.h"

#include <utility>

StaticCollision::StaticCollision(PhysicsWorld& world) : m_World(world)
{
  for (VisStaticMeshInstance_cl* instance : VisStaticMeshInstance_cl::GetInstances())
    OnInstanceChanged(*instance);
}

StaticCollision::~StaticCollision() = default;

void StaticCollision::OnInstanceChanged(VisStaticMeshInstance_cl& instance)
{
  Forget(instance);
  // A changed instance keeps its old actor until Build replaces it. One that no longer collides
  // loses its actor at once.
  if (!instance.IsDisposed() && instance.GetMesh() && instance.GetCollisionBitmask() != 0)
    m_Changed.push_back(&instance);
  else if (const auto entry = m_Actors.extract(&instance))
    entry.mapped()->Leave();
}

// Returns whether the instance was still waiting for its actor.
bool StaticCollision::Forget(const VisStaticMeshInstance_cl& instance)
{
  size_t count = std::erase(m_Changed, &instance);
  for (LoadingZone& loading : m_LoadingZones)
    count += std::erase(loading.instances, &instance);
  return count > 0;
}

void StaticCollision::Update()
{
  for (VisStaticMeshInstance_cl* instance : std::exchange(m_Changed, {}))
  {
    if (instance->IsInLoadedZone())
    {
      Build(*instance);
      continue;
    }
    // The result is dropped. Asking now starts the cooking whose result Build needs later.
    m_World.GetCookedMeshes().Get(*instance->GetMesh());
    const VisZoneResource_cl* zone = instance->GetParentZone();
    // Looks at the last entry only, so zones A, A, B, A make three entries. Each of them is
    // finished separately.
    if (m_LoadingZones.empty() || m_LoadingZones.back().zone != zone)
      m_LoadingZones.push_back({zone, {}});
    m_LoadingZones.back().instances.push_back(instance);
  }
  std::erase_if(m_LoadingZones, [this](const LoadingZone& loading) {
    // The check for an empty list comes first, so an entry that Forget has emptied goes without a
    // look at its zone.
    const bool isWaiting = !loading.instances.empty() && loading.zone->m_Progress != VZoneProgress::Loaded;
    for (size_t i = 0; !isWaiting && i < loading.instances.size(); ++i)
      Build(*loading.instances[i]);
    return !isWaiting;
  });
}

BulletActor* StaticCollision::GetActor(VisStaticMeshInstance_cl& instance)
{
  if (Forget(instance))
    Build(instance);
  const auto entry = m_Actors.find(&instance);
  return entry != m_Actors.end() ? entry->second.Get() : nullptr;
}

// Removes the scaling from the axes, which leaves a rotation, and returns it. A mirrored instance gets a negative scale
// along x.
static hkvVec3 ExtractScaling(hkvMat3& axes)
{
  hkvVec3 scaling;
  for (int i = 0; i < 3; ++i)
    scaling[i] = axes.columns[i].GetLength();
  // A negative triple product means mirrored axes. Columns (-2,0,0), (0,1,0), (0,0,1) give the
  // scaling (-2,1,1), and the division below turns them into the identity.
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
    // The new actor takes over the group of the old one, which leaves the world before its
    // successor is made.
    description.group = entry.mapped()->GetGroup();
    entry.mapped()->Leave();
  }
  hkvMat3 axes = instance.GetTransform().GetRotation();
  const hkvVec3 scaling = ExtractScaling(axes);
  description.pose = {axes, instance.GetPosition()};
  ActorShape shape = ActorShape::FromTriangles(m_World.GetCookedMeshes().Get(*instance.GetMesh()), scaling);
  // Otherwise the instance stays without an actor, and GetActor returns null.
  if (shape.Get() && IsFinitePose(description.pose))
    m_Actors[&instance] = new BulletActor(m_World, std::move(shape), description);
}
