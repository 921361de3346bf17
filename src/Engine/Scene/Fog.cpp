/*
 * Keeps one list of fog objects, which the constructor joins and which LeaveScene or the
 * destructor leaves, and describes the object's settings for the variable list and the archive.
 */
#include "Engine/Scene/Fog.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Scene/Placement.h"

V_DEFINE_CLASS(VFogObject, VisObject3D_cl, Vision::EngineModule);
V_REGISTER_VARIABLES(VFogObject, VFogObject_BuildVarList, "Fog");

static std::vector<VFogObject*>& GetFogList()
{
  static auto& objects = *new std::vector<VFogObject*>;  // never deleted, because fog objects may outlast main
  return objects;
}

const std::vector<VFogObject*>& VFogObject::GetFogObjects()
{
  return GetFogList();
}

VFogObject::VFogObject()
{
  GetFogList().push_back(this);
}

VFogObject::~VFogObject()
{
  // Finds nothing if LeaveScene has already taken the object out; erasing an absent pointer has no
  // effect.
  std::erase(GetFogList(), this);
}

void VFogObject::LeaveScene()
{
  VisObject3D_cl::LeaveScene();
  std::erase(GetFogList(), this);
}

void VFogObject::VFogObject_BuildVarList(VARIABLE_LIST& list)
{
  list.Add<&VFogObject::m_ShaderLibrary>("ShaderLib", "shaders/ShapedFog.Shaderlib", "Shader library");
  list.Add<&VFogObject::m_Effect>("Effect", "Fog", "Effect of the library");
  list.Add<&VFogObject::m_Parameters>("Params", "", "Parameters of the effect");
  list.Add<&VFogObject::m_Density>("Density", "0.005", "Share of light that a centimetre takes away");
  list.Add<&VFogObject::m_IsActive>("Active", "TRUE", "Seen from the start");
}

// The order of the calls is the archive layout, so a changed field list needs a new version
// number.
void VFogObject::Serialize(VArchive& archive)
{
  VisObject3D_cl::Serialize(archive);
  archive.ExchangeVersion(1);
  archive.Exchange(m_ShaderLibrary, m_Effect, m_Parameters, m_Density, m_IsActive, m_Scaling);
}

// The scaling has no entry in the variable list; it comes in here and is archived by Serialize.
void VFogObject::SetPlacement(const VPlacement& placement)
{
  VisObject3D_cl::SetPlacement(placement);
  m_Scaling = placement.scaling;
}
