#pragma once

#include "Engine/Base/Ref.h"

#include <unordered_map>
#include <vector>

class BulletActor;
class PhysicsWorld;
class VisStaticMeshInstance_cl;
class VisZoneResource_cl;

// Keeps an actor for each static mesh instance that collides. Actors are made on demand, because a loader sets an
// instance's mesh before its collision mask.
class StaticCollision
{
public:
  explicit StaticCollision(PhysicsWorld& world);
  ~StaticCollision();

  void OnInstanceChanged(VisStaticMeshInstance_cl& instance);
  // Makes the missing actors. Instances of zones that are still loading get theirs later. Their meshes are cooked in
  // the background in the meantime, so that nothing has to wait for them.
  void Update();
  BulletActor* GetActor(VisStaticMeshInstance_cl& instance);

private:
  bool Forget(const VisStaticMeshInstance_cl& instance);
  void Build(VisStaticMeshInstance_cl& instance);

  PhysicsWorld& m_World;
  std::unordered_map<const VisStaticMeshInstance_cl*, VSmartPtr<BulletActor>> m_Actors;
  std::vector<VisStaticMeshInstance_cl*> m_Changed;  // instances whose actors are missing or out of date
  struct LoadingZone
  {
    const VisZoneResource_cl* zone;
    std::vector<VisStaticMeshInstance_cl*> instances;
  };
  std::vector<LoadingZone> m_LoadingZones;
};
