#include "Game/Entities/VaelSoundTrap.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Game/App/GameModule.h"

V_DEFINE_CLASS(VaelSoundTrap, VaelBaseEntity, GameModule);
V_REGISTER_VARIABLES(VaelSoundTrap, VaelSoundTrap_BuildVarList,
                     "Trap, raises sound and ai noise when player walks on it");

void VaelSoundTrap::VaelSoundTrap_BuildVarList(VARIABLE_LIST& list)
{
  VaelBaseEntity_BuildVarList(list);
  list.Add<&VaelSoundTrap::m_SoundName>(
      "m_SoundName", "trap_garbage",
      "Material name this sound trap uses (property is a misnomer, this is *not* a sound name)");
  list.Add<&VaelSoundTrap::IsStepTrap>("IsStepTrap", "TRUE", "Trap is activated by footsteps");
  list.Add<&VaelSoundTrap::PhysicsGeomMesh>("PhysicsGeomMesh", "FALSE", "Use Rendermesh as collider");
}

void VaelSoundTrap::InitFunction()
{
  VaelBaseEntity::InitFunction();  // TODO(entities): create its body.
}

void VaelSoundTrap::Serialize(VArchive& archive)
{
  VaelBaseEntity::Serialize(archive);
}
