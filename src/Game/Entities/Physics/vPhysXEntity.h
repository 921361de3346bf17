#pragma once

#include "Engine/Physics/RigidBody.h"
#include "Game/Entities/VaelBaseEntity.h"

// An entity with a rigid body that is defined by the entity's variables, such as a crate, a vase or a piece of armour.
class vPhysXEntity : public VaelBaseEntity
{
  V_DECLARE_CLASS

public:
  static void vPhysXEntity_BuildVarList(VARIABLE_LIST& list);

  // Life
  void InitFunction() override;
  void DeInitFunction() override;
  void Serialize(VArchive& archive) override;

  // Body
  virtual vPhysXRigidBody* GetRigidBody() const;  // null if there is none
  NxActor* GetActor() const;                      // null if there is no body in the physics scene
  void EnsureRigidBody();

  struct VariableAttributes
  {
    bool isHidden = false;  // the variable has no effect with the selected geometry
  };
  VariableAttributes GetVariableAttributes(const VisVariable_cl& variable) const;  // used by editors

  PhysicsMode m_ePhysicsType = PhysicsMode::Dynamic;
  PhysicsGeometry m_ePhysicsGeom = PhysicsGeometry::Box;
  float m_fDensity = 10.0f;  // kg per cubic metre
  float m_fMass = 0.0f;      // kg; if 0, the mass is calculated from the density
  float m_fRadius = 0.0f;
  hkvVec3 m_vBBoxSize;
  hkvVec3 m_vBBoxLocalOffset;
  bool DebugRendering = false;  // not archived
  VString PhysXFile;
  int32_t m_ExtraValue = 0;
};
