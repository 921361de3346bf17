/*
 * Ties components to their owners and calls the registered ones in the passes of a frame. Each
 * component stores its registry and slot for both lists, so it can leave without a search. Leaving
 * only empties the slot, because a pass may be walking through the list; the gaps are closed after
 * the outermost pass.
 */
#include "Game/World/VaelComponent.h"

#include "Engine/Base/Error.h"
#include "Game/App/GameModule.h"
#include "Game/App/TextHelpers.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <utility>

V_DEFINE_ABSTRACT_CLASS(VaelComponent, IVObjectComponent, GameModule);

VaelComponent::~VaelComponent()
{
  LeaveTick();
  LeaveSecondList();
}

// Owner

static VString DescribeInvalidOwner(const VaelComponent& component, const VisTypedEngineObject_cl& owner)
{
  return FormatString("Invalid owner for this %s component: %s", component.GetTypeId()->GetClassName(),
                      owner.GetTypeId()->GetClassName());
}

void VaelComponent::SetOwner(VisTypedEngineObject_cl* owner)
{
  if (owner == GetOwner())
    return;
  if (GetOwner())
    OnDetach();
  // The old owner has already been left here, so an unsuitable object leaves the component with no
  // owner at all.
  if (owner && !IsValidOwner(owner))
  {
    VisError_cl::Warning("%s", DescribeInvalidOwner(*this, *owner).AsChar());
    owner = nullptr;
  }
  IVObjectComponent::SetOwner(owner);
  if (owner)
    OnAttach();
}

bool VaelComponent::CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText)
{
  if (!IVObjectComponent::CanAttachToObject(object, errorText))
    return false;
  if (IsValidOwner(object))
    return true;
  errorText += DescribeInvalidOwner(*this, *object);
  return false;
}

// Ticking

void VaelComponent::RegisterForTick()
{
  if (VaelGame* game = VaelGame::Get())
    game->GetComponents().Add(this);
}

void VaelComponent::LeaveTick()
{
  if (m_TickPlace.registry)
    m_TickPlace.registry->Remove(this);
}

void VaelComponent::RegisterForSecondList()
{
  if (VaelGame* game = VaelGame::Get())
    game->GetComponents().AddToSecondList(this);
}

void VaelComponent::LeaveSecondList()
{
  if (m_SecondPlace.registry)
    m_SecondPlace.registry->RemoveFromSecondList(this);
}

// The registry

// Clears the components' pointers to the registry, because they may exist longer than the game object.
ComponentRegistry::~ComponentRegistry()
{
  for (List* list : {&m_Ticking, &m_Second})
  {
    // Drops the empty slots first, because the loop dereferences every entry.
    CloseSlots(*list);
    for (VaelComponent* component : list->slots)
      component->*list->place = {};
  }
}

void ComponentRegistry::AddTo(List& list, VaelComponent* component)
{
  const VLock lock(m_Lock);
  // A component that is already registered keeps its slot and so its turn in the call order.
  if ((component->*list.place).registry)
    return;
  component->*list.place = {this, list.slots.size()};
  list.slots.push_back(component);
}

void ComponentRegistry::RemoveFrom(List& list, VaelComponent* component)
{
  const VLock lock(m_Lock);
  // Clears the place while reading it, so a second removal finds no registry and does nothing.
  const VaelComponent::Place place = std::exchange(component->*list.place, {});
  if (place.registry)
    list.slots[place.slot] = nullptr;
}

void ComponentRegistry::CloseSlots(List& list)
{
  if (std::erase(list.slots, nullptr) == 0)
    return;
  // In {A, null, B}, B moves from slot 2 to 1. With its old number, its removal would later hit
  // the wrong slot.
  for (size_t i = 0; i < list.slots.size(); ++i)
    (list.slots[i]->*list.place).slot = i;
}

void ComponentRegistry::RunParallelRenderThink()
{
  RunPass(m_Ticking, &VaelComponent::ParallelRenderThink);
}

void ComponentRegistry::RunPreThink()
{
  RunPass(m_Ticking, &VaelComponent::PreThink);
}

void ComponentRegistry::RunThink()
{
  RunPass(m_Ticking, &VaelComponent::Think);
}

void ComponentRegistry::RunThinkFromCallback()
{
  RunPass(m_Second, &VaelComponent::ThinkFromCallback);
}

// Calls a function of all components in the list. Components without an owner are skipped.
void ComponentRegistry::RunPass(List& list, void (VaelComponent::*pass)())
{
  // Held during the calls, which may take it again through AddTo and RemoveFrom, as the default
  // Think does; the same thread must be able to enter it repeatedly.
  const VLock lock(m_Lock);
  ++m_PassDepth;
  // Fixed before the loop, so components added meanwhile wait for the next pass. The loop uses an
  // index because adding can move the vector's memory.
  const size_t count = list.slots.size();
  for (size_t i = 0; i < count; ++i)
  {
    if (VaelComponent* component = list.slots[i]; component && component->GetOwner())
      (component->*pass)();
  }
  // A nested pass must not close gaps, or the index and count of the outer one would no longer
  // fit.
  if (--m_PassDepth == 0)
    CloseSlots(list);
}
