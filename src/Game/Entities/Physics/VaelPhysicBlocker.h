#pragma once

#include "Engine/Scene/Meshes/StaticMesh.h"

#include <list>

// An invisible static mesh whose flags choose what it stops: bodies, sight, or both. Zone layers and cutscenes switch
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
  void ApplyCollisionFilter();  // switches it on, in the group of its flags
  void DisableCollision();
  bool IsCollisionEnabled() const { return m_IsCollisionEnabled; }

  static void DebugDrawAll();  // once a frame; draws while vaelPhysicBlocker_debug is on

  VSmartPtr<VisTypedEngineObject_cl> m_AttachedObject;  // belongs to whoever sets it
  bool PhysicBlocker = false;                           // stops controllers and bodies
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
