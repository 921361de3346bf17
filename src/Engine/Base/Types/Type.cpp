/*
 * Finds classes by name, creates instances and sets their variables from text. A VType record
 * points to its base and to the next record of its module, so inheritance tests climb the base
 * chain while name lookups walk the module's list. A record must be linked before a lookup can
 * find it, and a module other than the engine's must also be registered.
 */
#include "Engine/Base/Types/Type.h"

#include "Engine/Base/Types/Variables.h"

#include <algorithm>
#include <vector>

VType::~VType()
{
  delete m_Variables;
  m_Variables = nullptr;
}

bool VType::IsDerivedFrom(const VType& other) const
{
  for (const VType* type = this; type; type = type->m_Base)
  {
    if (type == &other)
      return true;
  }
  return false;
}

VTypedObject* VType::CreateInstance() const
{
  return m_Create ? m_Create() : nullptr;
}

VARIABLE_LIST* VType::GetVariables() const
{
  const VType* type = this;
  while (type && !type->m_Variables)
    type = type->m_Base;
  return type ? type->m_Variables : nullptr;
}

// Link a record only once: linking the last one again would make it its own successor, and a walk
// over the list would not end.
void VModule::Link(VType& type)
{
  (m_Last ? m_Last->m_Next : m_First) = &type;
  m_Last = &type;
}

VType* VModule::FindType(std::string_view className) const
{
  for (VType* type = m_First; type; type = type->m_Next)
  {
    if (className == type->m_ClassName)
      return type;
  }
  return nullptr;
}

VModuleCleanup::~VModuleCleanup()
{
  m_Module.m_First = nullptr;
  m_Module.m_Last = nullptr;
}

namespace Vision
{
constinit VModule EngineModule("Engine");

static std::vector<VModule*> g_Modules;

VModule* GetEngineModule()
{
  return &EngineModule;
}

void RegisterModule(VModule* module)
{
  if (std::ranges::find(g_Modules, module) == g_Modules.end())
    g_Modules.push_back(module);
}

void UnregisterModule(VModule* module)
{
  std::erase(g_Modules, module);
}

// The first match wins, the engine's module first and then the others in order of registration, so
// an engine class hides a namesake elsewhere.
VType* FindType(std::string_view className)
{
  VType* type = EngineModule.FindType(className);
  for (size_t i = 0; !type && i < g_Modules.size(); ++i)
    type = g_Modules[i]->FindType(className);
  return type;
}

VTypedObject* CreateInstance(std::string_view className)
{
  const VType* type = FindType(className);
  return type ? type->CreateInstance() : nullptr;
}
}

constinit VType VTypedObject::s_Type("VTypedObject", nullptr, nullptr, &Vision::EngineModule);
V_REGISTER_CLASS(VTypedObject);

bool VTypedObject::SetVariable(const char* name, const char* text)
{
  VisVariable_cl* variable = GetVariable(name);
  if (!variable)
    return false;
  // True means only that the variable exists: the hook runs even if SetFromText kept the old
  // value, as it does for an unknown enum name.
  variable->SetFromText(*this, text);
  OnVariableValueChanged(variable, text);
  return true;
}

void VTypedObject::OnVariableValueChanged(VisVariable_cl*, const char*) {}

VisVariable_cl* VTypedObject::GetVariable(const char* name) const
{
  const VARIABLE_LIST* list = GetTypeId()->GetVariables();
  return list ? list->Find(name) : nullptr;
}

void VTypedObject::Serialize(VArchive&) {}

void VTypedObject::SerializeWithParts(VArchive& archive)
{
  Serialize(archive);
}

void ApplyVariableDefaults(VTypedObject& object)
{
  const VARIABLE_LIST* list = object.GetTypeId()->GetVariables();
  for (int i = 0; list && i < list->GetCount(); ++i)
  {
    VisVariable_cl* variable = list->Get(i);
    variable->SetFromText(object, variable->GetDefaultText());
    // The hook runs after each variable, when those later in the list do not have their defaults
    // yet.
    object.OnVariableValueChanged(variable, variable->GetDefaultText());
  }
}
