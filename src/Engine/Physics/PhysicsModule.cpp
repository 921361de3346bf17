/*
 * Drives the physics of a frame and answers rays, either at once or at the end of the step, when
 * everything has moved. Objects and queued rays are held as raw pointers, and callbacks may add or
 * remove them in the middle of a loop. So the loops go by index, and a deleted ray leaves a null
 * in the queue. A ray that was ever queued reports its destruction to the module, and the module's
 * destructor releases the rays that outlive it.
 */
#include "Engine/Physics/PhysicsModule.h"

#include "Engine/Base/Profiling.h"
#include "Engine/Base/Sync.h"
#include "Engine/Physics/Bullet/Queries.h"
#include "Engine/Physics/Bullet/StaticCollision.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Meshes/StaticMesh.h"

#include <algorithm>
#include <utility>

static vPhysXModule* g_PhysicsModule = nullptr;

// Life

vPhysXModule::vPhysXModule()
    : m_World(std::make_unique<PhysicsWorld>()),
      m_StaticCollision(std::make_unique<StaticCollision>(*m_World)),
      m_Scene(std::make_unique<NxScene>(*m_World, *m_StaticCollision))
{
  g_PhysicsModule = this;
  VisStaticMeshInstance_cl::OnCollisionChanged.RegisterCallback(this);
  VisObject3D_cl::OnObject3DDestroyed.RegisterCallback(this);
}

vPhysXModule::~vPhysXModule()
{
  // Relies on RemoveActor to take the object out of m_Objects. The world still exists here, as the
  // members are destroyed after this body.
  while (!m_Objects.empty())
    m_Objects.back()->RemoveActor();
  for (vPhysXRayCast* ray : m_KnownRays)
  {
    // Without this, the destructor of a ray that outlives the module would call ForgetRay through
    // a null module.
    ray->m_IsKnown = false;
    ray->m_IsQueued = false;
    ray->m_IsDone = true;
  }
  g_PhysicsModule = nullptr;
}

vPhysXModule* vPhysXModule::Get()
{
  return g_PhysicsModule;
}

void vPhysXModule::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  if (data->m_pSender == &VisObject3D_cl::OnObject3DDestroyed)
    return ForgetObject(*static_cast<VisObject3DData*>(data)->m_Object);
  VisStaticMeshInstance_cl& instance = static_cast<VStaticMeshInstanceData*>(data)->m_Instance;
  m_StaticCollision->OnInstanceChanged(instance);
  if (instance.IsDisposed())
    ForgetObject(instance);
}

NxActor* vPhysXModule::GetStaticActor(VisStaticMeshInstance_cl& instance)
{
  return m_StaticCollision->GetActor(instance);
}

void vPhysXModule::ClearCookedMeshCache()
{
  m_World->GetCookedMeshes().DropUnused();
}

// The step

void vPhysXModule::Step(float seconds)
{
  V_ASSERT_MAIN_THREAD();
  static const int element = VisProfiling_cl::FindOrAddElement("Physics", "vPhysXModule::Step", kNoProfilingElement);
  const VProfilingScope profiling(element);
  // Comes first, so that the moves and ticks below meet up-to-date static actors.
  m_StaticCollision->Update();
  ApplyMotionDeltas(seconds);
  Simulate(seconds);
  ForEachObject(&vPhysXObject::WriteBack);
  m_World->SendContactMessages();
  // Must follow the messages: a controller on the ground clears its gravity velocity here, and the
  // handlers of a landing still read the speed of the fall.
  ForEachObject(&vPhysXObject::EndStep);
  CastQueuedRays();
}

// Uses an index, because moving an entity calls its listeners, which may add or remove bodies.
void vPhysXModule::ForEachObject(void (vPhysXObject::*step)())
{
  for (size_t i = 0; i < m_Objects.size(); ++i)
    (m_Objects[i]->*step)();
}

void vPhysXModule::ApplyMotionDeltas(float seconds)
{
  for (size_t i = 0; i < m_Objects.size(); ++i)
    m_Objects[i]->TakeMotionDeltas(seconds);
  // The remaining deltas belong to entities without a body.
  for (int i = 0; i < VisElementManager_cl::GetElementCount(); ++i)
  {
    VisBaseEntity_cl* entity = VisElementManager_cl::GetElement(i);
    if (!entity || entity->GetMotionDeltaUser() == hkvVec3())
      continue;
    entity->IncPosition(entity->GetMotionDeltaUser());
    entity->ResetMotionDeltaUser();
  }
}

void vPhysXModule::SetPhysicsTickCount(int ticksPerSecond)
{
  // A count of 0 or less becomes 1, which avoids a division by zero.
  m_TickSeconds = 1.0f / static_cast<float>(std::max(ticksPerSecond, 1));
}

void vPhysXModule::Simulate(float seconds)
{
  constexpr float kRounding = 0.001f;  // fraction of a tick; gives a frame that is one tick long always its tick
  float& unsimulated = m_World->m_UnsimulatedSeconds;
  // With ticks of 1/60 s, 0.005 s left over and a frame of 0.040 s, 2.7 ticks are due. Two run,
  // and about 0.0117 s carry over.
  const float dueTicks = std::floor((unsimulated + seconds) / m_TickSeconds + kRounding);
  // Rounding up can make the remainder slightly negative, hence the lower bound of 0.
  unsimulated = std::max(0.0f, unsimulated + seconds - dueTicks * m_TickSeconds);
  // Runs even in a frame without a due tick, and gets both the frame's time and the time that the
  // ticks will cover.
  m_World->BeginStep(seconds, dueTicks * m_TickSeconds);
  for (int tick = 0; tick < static_cast<int>(dueTicks); ++tick)
  {
    OnTick.TriggerCallbacks();
    m_World->Tick(m_TickSeconds);
  }
}

// Rays

vPhysXRayCast::~vPhysXRayCast()
{
  // Rays that were only passed to PerformRaycast never become known, so their destruction doesn't
  // touch the module's lists.
  if (m_IsKnown)
    vPhysXModule::Get()->ForgetRay(*this);
}

void vPhysXModule::EnqueueRaycast(vPhysXRayCast* ray, uint32_t mask)
{
  V_ASSERT_MAIN_THREAD();
  ray->m_FilterWord = static_cast<int32_t>(mask);
  ray->m_IsDone = false;
  // The exchange sets the flag and tells whether it was set before. A ray queued twice before a
  // step keeps one entry and is cast once, with the later mask.
  if (!std::exchange(ray->m_IsKnown, true))
    m_KnownRays.push_back(ray);
  if (!std::exchange(ray->m_IsQueued, true))
    m_QueuedRays.push_back(ray);
}

void vPhysXModule::PerformRaycast(vPhysXRayCast* ray, uint32_t mask)
{
  // Other threads cast against the static actors as they stand, because building actors changes
  // lists that have no lock here.
  if (VIsMainThread())
    m_StaticCollision->Update();
  ray->m_FilterWord = static_cast<int32_t>(mask);
  Cast(*ray);
}

void vPhysXModule::Cast(vPhysXRayCast& ray) const
{
  const ActorFilter filter = [&ray](const BulletActor& actor) {
    return actor.IsInMask(static_cast<uint32_t>(ray.m_FilterWord)) && !ray.IsIgnored(actor.GetOwner());
  };
  if (!ray.WantsOnlyClosestHit())
    CastRay(*m_World, ray.m_Start, ray.m_End, filter, [&ray](const VisPhysicsHit_t& hit) { return ray.OnHit(hit); });
  else if (const auto hit = CastClosestRay(*m_World, ray.m_Start, ray.m_End, filter))
    ray.OnHit(*hit);
  // Runs after a miss too, so a ray learns that it is finished even without a hit.
  ray.OnFinished();
}

// A ray's completion hook may queue further rays, which wait for the next step, and may delete any ray.
void vPhysXModule::CastQueuedRays()
{
  const size_t count = m_QueuedRays.size();
  for (size_t i = 0; i < count; ++i)
  {
    // The slot and the queued flag are cleared before the callbacks run, so a ray can queue itself
    // again from its own hook and gets a new slot behind count.
    m_RunningRay = std::exchange(m_QueuedRays[i], nullptr);
    if (!m_RunningRay)
      continue;
    m_RunningRay->m_IsQueued = false;
    Cast(*m_RunningRay);
    // Deletes the ray if its callbacks released it. Its destructor calls ForgetRay, which also
    // clears a slot that it has taken again.
    m_ReleasedRunningRay = nullptr;
  }
  m_RunningRay = nullptr;
  std::erase(m_QueuedRays, nullptr);
}

void vPhysXModule::RegisterDelete(vPhysXRayCast* ray)
{
  // Cast is still working with the running ray further up the stack, so its deletion waits until
  // Cast has returned.
  if (ray == m_RunningRay)
    m_ReleasedRunningRay.reset(ray);
  else
    delete ray;
}

void vPhysXModule::ForgetRay(vPhysXRayCast& ray)
{
  std::erase(m_KnownRays, &ray);
  // Erasing the entry would shift the later ones under the index in CastQueuedRays, which removes
  // the nulls when it is done.
  std::ranges::replace(m_QueuedRays, &ray, nullptr);
}

void vPhysXModule::ForgetObject(const VisTypedEngineObject_cl& object)
{
  // Covers known rays that aren't queued at the moment, since they can be queued again later.
  for (vPhysXRayCast* ray : m_KnownRays)
    ray->ForgetObject(&object);
}
