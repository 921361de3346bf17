#include "Game/Entities/Cover/VaelDockingObject.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Game/App/GameModule.h"

V_DEFINE_CLASS(VaelDockingObject, VisStaticMeshInstance_cl, GameModule);
V_REGISTER_VARIABLES(VaelDockingObject, VaelDockingObject_BuildVarList, "A place that characters can use");

template <DockingSide Side>
void VaelDockingObject::AddSideVariable(VARIABLE_LIST& list, const char* name, const char* helpText)
{
  const VMemberAccess access = [](VTypedObject& object) -> void* {
    return &static_cast<VaelDockingObject&>(object).m_HasSide[static_cast<size_t>(Side)];
  };
  list.Add(VisVariable_cl::NewVariable(name, helpText, VULPTYPE_BOOL, access, "FALSE", sizeof(bool)));
}

// Levels set the sides through these variables.
void VaelDockingObject::VaelDockingObject_BuildVarList(VARIABLE_LIST& list)
{
  VisStaticMeshInstance_BuildVarList(list);
  AddSideVariable<DockingSide::PlusX>(list, "SidePlusX", "The face at the box's maximum x can be used");
  AddSideVariable<DockingSide::PlusY>(list, "SidePlusY", "The face at its maximum y");
  AddSideVariable<DockingSide::MinusY>(list, "SideMinusY", "The face at its minimum y");
  AddSideVariable<DockingSide::MinusX>(list, "SideMinusX", "The face at its minimum x");
}

// Life

VaelDockingObject::VaelDockingObject()
{
  SetShown(false);
}

VaelDockingObject::~VaelDockingObject() = default;

void VaelDockingObject::Serialize(VArchive& archive)
{
  VisStaticMeshInstance_cl::Serialize(archive);
  const int version = archive.ExchangeVersion(2);
  archive.Exchange(m_Values[0], m_Values[1]);
  for (bool& hasSide : m_HasSide)
    archive.ExchangeBoolAsInt(hasSide);
  VString oldName;  // of version 1
  if (version == 1)
    archive.Exchange(oldName);
}

// The thing that it stands at does the colliding.
void VaelDockingObject::OnLoaded()
{
  SetSolid(false);
  SetShown(m_IsShown);
}

void VaelDockingObject::OnDispose()
{
  if (m_Occupancy)
    m_Occupancy->m_Object = nullptr;
  VisStaticMeshInstance_cl::OnDispose();
}

LedgeOccupancy* VaelDockingObject::GetOccupancy()
{
  if (!m_Occupancy && !IsDisposed())
    m_Occupancy = new LedgeOccupancy(*this);
  return m_Occupancy;
}

// Debugging

void VaelDockingObject::SetShown(bool isShown)
{
  m_IsShown = isShown;
  SetVisibleBitmask(isShown ? kDefaultVisibleBitmask : 0);
}

// TODO(entities): draw the sides, green where they can be used.
void VaelDockingObject::OnHandleCallback(IVisCallbackDataObject_cl* /*data*/) {}
