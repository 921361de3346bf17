/*
 * Implements the base of components: the link to an owner, the check before attaching, and the
 * table that interns ID texts. Disposal goes through the owner first, the zone falls back to the
 * owner's, and the attach check follows owners upward. The ID table is shared by all components
 * and grows as texts are registered.
 */
#include "Engine/Scene/Component.h"

#include "Engine/Base/Types/Variables.h"

#include <map>

V_DEFINE_ABSTRACT_CLASS(IVObjectComponent, VisTypedEngineObject_cl, Vision::EngineModule);
V_REGISTER_VARIABLES(IVObjectComponent, IVObjectComponent_BuildVarList, "Component");

void IVObjectComponent::IVObjectComponent_BuildVarList(VARIABLE_LIST& list)
{
  list.Add<&IVObjectComponent::m_ComponentID>("ComponentID", "", "Tells components of one class apart");
}

void IVObjectComponent::DisposeObject()
{
  if (m_Owner)
    m_Owner->RemoveComponent(this);
  VisTypedEngineObject_cl::DisposeObject();
}

VisZoneResource_cl* IVObjectComponent::GetParentZone() const
{
  VisZoneResource_cl* zone = VisTypedEngineObject_cl::GetParentZone();
  return zone || !m_Owner ? zone : m_Owner->GetParentZone();
}

// Returns whether the object is the component itself or a component that belongs to it.
static bool IsPartOf(const VisTypedEngineObject_cl* object, const IVObjectComponent* component)
{
  // If B belongs to A, attaching A to B climbs from B to A and is refused, since the two would own
  // each other. An object that is not a component ends the climb.
  while (object && object != component)
  {
    const IVObjectComponent* part = VCast<IVObjectComponent>(object);
    object = part ? part->GetOwner() : nullptr;
  }
  return object != nullptr;
}

bool IVObjectComponent::CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText)
{
  if (IsPartOf(object, this))
    errorText += "A component can't hold itself.\r\n";
  else if (m_Owner && m_Owner != object)
    errorText += "The component belongs to another object.\r\n";
  else
    return true;
  return false;
}

// Numbers the component IDs in the order of their registration. That order may change, so files store the texts.
struct ComponentTexts
{
  std::map<std::string, int, std::less<>> numbers{{"", 0}};
  std::vector<const char*> texts{""};
};

static ComponentTexts& GetComponentTexts()
{
  static ComponentTexts& texts = *new ComponentTexts;
  return texts;
}

int IVObjectComponent::RegisterStringID(const char* text)
{
  ComponentTexts& known = GetComponentTexts();
  // The next number is the current size: "" holds 0, so the first new text gets 1. The pointer
  // stored below stays valid because map nodes never move.
  const auto [entry, isNew] = known.numbers.try_emplace(text, static_cast<int>(known.texts.size()));
  if (isNew)
    known.texts.push_back(entry->first.c_str());
  return entry->second;
}

const char* IVObjectComponent::GetIDString(int id)
{
  const ComponentTexts& known = GetComponentTexts();
  const bool isKnown = id >= 0 && static_cast<size_t>(id) < known.texts.size();
  return isKnown ? known.texts[static_cast<size_t>(id)] : "";
}
