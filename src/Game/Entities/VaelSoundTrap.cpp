/*
 * Gives the entity a kinematic rigid body when it is initialised, and registers the class as an
 * object kind so that a layer can switch it on and off. InitFunction must run before the first
 * SetLayerActive, because it records the visibility that the layer switch later combines with its
 * own flag.
 */
#include "Game/Entities/VaelSoundTrap.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Physics/RigidBody.h"
#include "Game/App/GameModule.h"
#include "Game/Entities/Physics/RigidBodyState.h"
#include "Game/World/ObjectKinds.h"

V_DEFINE_CLASS(VaelSoundTrap, VaelBaseEntity, GameModule);
V_REGISTER_VARIABLES(VaelSoundTrap, VaelSoundTrap_BuildVarList,
                     "Trap, raises sound and ai noise when player walks on it");
static const bool s_IsSoundTrapKindRegistered =
    RegisterObjectKind<VaelSoundTrap>({.setActive = &VaelSoundTrap::SetLayerActive});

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
  VaelBaseEntity::InitFunction();
  m_IsVisibleInLevel = IsVisible();
  auto* body = new vPhysXRigidBody;
  body->m_MotionType = PhysicsMode::Kinematic;
  // PhysicsGeomMesh is read once here, so changing it later doesn't alter a body that already
  // exists.
  body->m_Geometry = PhysicsGeomMesh ? PhysicsGeometry::Mesh : PhysicsGeometry::Box;
  body->SetMadeByCode(true);
  SetPhysicsObject(body);
  AddComponent(body);
}

// An invisible trap stays invisible when its layer is shown.
void VaelSoundTrap::SetLayerActive(bool active)
{
  SetVisible(active && m_IsVisibleInLevel);
  SetRigidBodyEnabled(*this, active);
}

void VaelSoundTrap::Serialize(VArchive& archive)
{
  VaelBaseEntity::Serialize(archive);
  // When loading, the exchange replaces this 2 with the stored number. With any other number the
  // two flags aren't read and keep the values they had before.
  uint8_t version = 2;
  archive.Exchange(version, m_SoundName);
  if (version != 2)
    return;
  archive.ExchangeBoolAsInt(IsStepTrap);
  archive.ExchangeBoolAsInt(PhysicsGeomMesh);
}
