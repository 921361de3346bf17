/*
 * Builds a rigid body from the variables of an entity and ties its lifetime to that entity.
 * InitFunction and the end of a load both call EnsureRigidBody, which makes a body only if there
 * is none, and DeInitFunction deletes it. The variables are copied into the body once, when it is
 * made, so later changes to them do not reach it by themselves.
 */
#include "Game/Entities/Physics/vPhysXEntity.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Physics/Actor.h"
#include "Game/App/GameModule.h"

V_DEFINE_CLASS(vPhysXEntity, VaelBaseEntity, GameModule);
V_REGISTER_VARIABLES(vPhysXEntity, vPhysXEntity_BuildVarList, "vPhysXEntity");

void vPhysXEntity::vPhysXEntity_BuildVarList(VARIABLE_LIST& list)
{
  VaelBaseEntity_BuildVarList(list);
  list.Add<&vPhysXEntity::m_ePhysicsType>("m_ePhysicsType", "Dynamic",
                                          "Type of physics\nDynamic - Can move around\nStatic - Collides but doesn't "
                                          "move\nKinematic - Can be moved by code and push other objects around",
                                          "Dynamic/Static/Kinematic");
  list.Add<&vPhysXEntity::m_ePhysicsGeom>("m_ePhysicsGeom", "Box", "Geometry used for physics",
                                          "Box/Sphere/File/Hull/Mesh");
  list.Add<&vPhysXEntity::m_fDensity>(
      "m_fDensity", "10",
      "Density - When mass is 0 density will be used for inertia calculation (must be larger than 0)");
  list.Add<&vPhysXEntity::m_fMass>("m_fMass", "0",
                                   "Mass - When mass is 0 density will be used for inertia calculation");
  list.Add<&vPhysXEntity::m_fRadius>("m_fRadius", "0", "Radius of the sphere");
  list.Add<&vPhysXEntity::m_vBBoxSize>("m_vBBoxSize", "0/0/0", "Box size");
  list.Add<&vPhysXEntity::m_vBBoxLocalOffset>("m_vBBoxLocalOffset", "0/0/0", "Local offset");
  list.Add<&vPhysXEntity::DebugRendering>("DebugRendering", "FALSE", "Force visible debug mesh");
  list.Add<&vPhysXEntity::PhysXFile>("PhysXFile", "", "Filename of the PhysX file (.xml)", "filepicker(.xml)");
  list.Add<&vPhysXEntity::m_ExtraValue>("ExtraValue", "0", "Handed on to the rigid body");
}

// Compares the names under which vPhysXEntity_BuildVarList registers the variables, so renaming
// one there needs the same change here.
vPhysXEntity::VariableAttributes vPhysXEntity::GetVariableAttributes(const VisVariable_cl& variable) const
{
  const std::string_view name = variable.GetName();
  if (name == "m_fRadius")
    return {m_ePhysicsGeom != PhysicsGeometry::Sphere};
  if (name == "m_vBBoxSize" || name == "m_vBBoxLocalOffset")
    return {m_ePhysicsGeom != PhysicsGeometry::Box};
  // Even with File geometry, the file name is hidden if the entity has a mesh.
  if (name == "PhysXFile")
    return {m_ePhysicsGeom != PhysicsGeometry::File || GetMesh()};
  return {};
}

// Life

void vPhysXEntity::InitFunction()
{
  VaelBaseEntity::InitFunction();
  EnsureRigidBody();
}

void vPhysXEntity::DeInitFunction()
{
  // Runs in the reverse order of InitFunction: the body goes first, then the base class shuts
  // down.
  DeletePhysicsObject();
  VaelBaseEntity::DeInitFunction();
}

void vPhysXEntity::Serialize(VArchive& archive)
{
  VaelBaseEntity::Serialize(archive);
  int32_t version = 3;
  // Saving writes version 3. An archive of version 0 ends after the box offset, version 1 adds the
  // mass and the file name, and from version 2 on the extra value follows. What an archive lacks
  // keeps its current value.
  archive.Exchange(version, m_ePhysicsType, m_ePhysicsGeom, m_fDensity, m_fRadius, m_vBBoxSize, m_vBBoxLocalOffset);
  if (version > 0)
    archive.Exchange(m_fMass, PhysXFile);
  if (version > 1)
    archive.Exchange(m_ExtraValue);
  if (archive.IsSaving())
    return;
  DebugRendering = false;
  EnsureRigidBody();
}

// Body

vPhysXRigidBody* vPhysXEntity::GetRigidBody() const
{
  return FindComponent<vPhysXRigidBody>();
}

NxActor* vPhysXEntity::GetActor() const
{
  const vPhysXRigidBody* body = GetRigidBody();
  return body ? body->GetActor() : nullptr;
}

void vPhysXEntity::EnsureRigidBody()
{
  if (GetRigidBody())
    return;
  // The smart pointer holds a reference to the body while it is being set up.
  const VSmartPtr<vPhysXRigidBody> body = new vPhysXRigidBody;
  body->Initialize();
  body->SetMadeByCode(true);
  body->m_MotionType = m_ePhysicsType;
  body->m_Geometry = m_ePhysicsGeom;
  body->m_Density = m_fDensity;
  body->SetMass(m_fMass);
  body->m_Radius = m_fRadius;
  body->m_BoxSize = m_vBBoxSize;
  body->m_BoxOffset = m_vBBoxLocalOffset;
  body->m_DebugRendering = DebugRendering;
  body->m_ExtraValue = m_ExtraValue;
  body->m_FileName = PhysXFile;
  SetPhysicsObject(body);
  // Comes last, so that the body has all its values when it joins the entity.
  AddComponent(body);
}
