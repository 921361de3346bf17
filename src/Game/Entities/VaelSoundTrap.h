#pragma once

#include "Game/Entities/VaelBaseEntity.h"

// An invisible body over noisy ground. It determines the sound of footsteps, which guards can hear.
class VaelSoundTrap : public VaelBaseEntity
{
  V_DECLARE_CLASS

public:
  static void VaelSoundTrap_BuildVarList(VARIABLE_LIST& list);
  void InitFunction() override;
  void Serialize(VArchive& archive) override;
  void SetLayerActive(bool active);

  VString m_SoundName = "trap_garbage";  // a material name, not a sound event
  bool IsStepTrap = true;                // footsteps trigger the trap
  bool PhysicsGeomMesh = false;          // if set, the mesh is used for collisions instead of a box

private:
  bool m_IsVisibleInLevel = true;  // most traps are invisible
};
