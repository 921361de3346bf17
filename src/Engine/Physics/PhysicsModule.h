#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Physics/CollisionGroups.h"

#include <memory>
#include <vector>

class NxActor;
class NxScene;
class PhysicsWorld;
class StaticCollision;
class VisStaticMeshInstance_cl;
class VisTypedEngineObject_cl;
class vPhysXObject;
class vPhysXRayCast;

// The physics of the running program: one scene, its step in the frame, and the queue of rays. Main thread only,
// except PerformRaycast.
class vPhysXModule : private IVisCallbackHandler_cl
{
public:
  vPhysXModule();  // at most one exists at a time
  ~vPhysXModule() override;
  static vPhysXModule* Get();  // null before start-up and after shutdown

  // The physics step of a frame: motion deltas, simulation, transforms written back, contact messages, queued rays.
  void Step(float seconds);
  void SetPhysicsTickCount(int ticksPerSecond);  // 60 at first; a long frame simulates all its ticks
  float GetTickSeconds() const { return m_TickSeconds; }
  VisCallback_cl OnTick;  // raised before each tick; forces that depend on the distance moved belong here

  // Rays
  void EnqueueRaycast(vPhysXRayCast* ray, uint32_t mask = kCollisionMask_Sight);  // the next step answers the ray
  void PerformRaycast(vPhysXRayCast* ray, uint32_t mask);  // answers the ray at once; any thread may call it
  void RegisterDelete(vPhysXRayCast* ray);                 // takes ownership; the ray gets no further callbacks

  // Scene
  NxScene* GetNxScene() const { return m_Scene.get(); }
  NxActor* GetStaticActor(VisStaticMeshInstance_cl& instance);  // null while the instance has no collision
  // Returns the objects that have an actor, in the order in which they got it.
  const std::vector<vPhysXObject*>& GetObjects() const { return m_Objects; }
  void ClearCookedMeshCache();  // keeps the meshes that are in use

private:
  friend class vPhysXObject;
  friend class vPhysXRayCast;
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  void ForEachObject(void (vPhysXObject::*step)());
  void ApplyMotionDeltas(float seconds);
  void Simulate(float seconds);
  void Cast(vPhysXRayCast& ray) const;
  void CastQueuedRays();
  void ForgetRay(vPhysXRayCast& ray);
  void ForgetObject(const VisTypedEngineObject_cl& object);

  std::unique_ptr<PhysicsWorld> m_World;
  std::unique_ptr<StaticCollision> m_StaticCollision;
  std::unique_ptr<NxScene> m_Scene;
  std::vector<vPhysXObject*> m_Objects;
  std::vector<vPhysXRayCast*> m_KnownRays;   // all existing rays that were ever queued
  std::vector<vPhysXRayCast*> m_QueuedRays;  // null for deleted rays
  vPhysXRayCast* m_RunningRay = nullptr;     // the queued ray whose callbacks are running
  std::unique_ptr<vPhysXRayCast> m_ReleasedRunningRay;
  float m_TickSeconds = 1.0f / 60.0f;
};
