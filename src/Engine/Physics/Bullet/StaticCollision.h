#pragma once

#include "Engine/Base/Ref.h"

#include <unordered_map>
#include <vector>

class BulletActor;
class PhysicsWorld;
class VisStaticMeshInstance_cl;

// Keeps an actor for each static mesh instance that collides. Actors are made on demand, because a loader sets an
// instance's mesh before its collision mask.
class StaticCollision
{
public:
  explicit StaticCollision(PhysicsWorld& world);
  ~StaticCollision();

  void OnInstanceChanged(VisStaticMeshInstance_cl& instance);
  void UpdateAll();
  void UpdateLoadedZones();  // the meshes of zones that are still loading are cooked in the background meanwhile
  BulletActor* GetActor(VisStaticMeshInstance_cl& instance);

private:
  void Build(VisStaticMeshInstance_cl& instance);

  PhysicsWorld& m_World;
  std::unordered_map<const VisStaticMeshInstance_cl*, VSmartPtr<BulletActor>> m_Actors;
  std::vector<VisStaticMeshInstance_cl*> m_Changed;  // whose actors are missing or out of date
};
