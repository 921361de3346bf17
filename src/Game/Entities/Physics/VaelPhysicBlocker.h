#pragma once

#include "Engine/Scene/Meshes/StaticMesh.h"

#include <list>

// An invisible static mesh that stops bodies, sight, or both, depending on its flags. Zone layers and cutscenes switch
// it on and off.
class VaelPhysicBlocker : public VisStaticMeshInstance_cl
{
  V_DECLARE_CLASS

public:
  VaelPhysicBlocker();
  ~VaelPhysicBlocker() override;
  static void VaelPhysicBlocker_BuildVarList(VARIABLE_LIST& list);

  // Life
  void Serialize(VArchive& archive) override;
  bool WantsDeserializationCallback() const override { return true; }
  void OnDeserializationCallback() override { OnLoaded(); }
  virtual void OnLoaded();
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;

  // Collision
  void ApplyCollisionFilter();  // enables the collision with the group that the flags select
  void DisableCollision();

  static void DebugDrawAll();  // call this once a frame; only draws while vaelPhysicBlocker_debug is on

  bool PhysicBlocker = false;  // stops character controllers and bodies
  bool LineOfSightBlocker = false;
  bool Coverable = false;

private:
  int ChooseCollisionGroup() const;
  void ExchangeState();
  void DebugDraw() const;

  bool m_IsCollisionEnabled = true;
  std::list<VaelPhysicBlocker*>::iterator m_PlaceInList;
};

void RegisterVaelPhysicBlockerConsole();
