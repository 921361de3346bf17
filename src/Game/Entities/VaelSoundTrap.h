#pragma once

#include "Game/Entities/VaelBaseEntity.h"

// An invisible body over noisy ground. Feet on it sound, and are heard, like its material.
class VaelSoundTrap : public VaelBaseEntity
{
  V_DECLARE_CLASS

public:
  static void VaelSoundTrap_BuildVarList(VARIABLE_LIST& list);
  void InitFunction() override;
  void Serialize(VArchive& archive) override;

  VString m_SoundName = "trap_garbage";  // a material name, not a sound event
  bool IsStepTrap = true;                // footsteps set it off
  bool PhysicsGeomMesh = false;          // collides with its mesh instead of a box
};
