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
  if (m_TickRegistry)
    m_TickRegistry->Remove(this);
}

void VaelComponent::RegisterForSecondList()
{
  if (VaelGame* game = VaelGame::Get())
    game->GetComponents().AddToSecondList(this);
}

void VaelComponent::LeaveSecondList()
{
  if (m_SecondRegistry)
    m_SecondRegistry->RemoveFromSecondList(this);
}

// The registry

// Components may outlive the game object.
ComponentRegistry::~ComponentRegistry()
{
  for (VaelComponent* component : m_Ticking)
    component->m_TickRegistry = nullptr;
  for (VaelComponent* component : m_Second)
    component->m_SecondRegistry = nullptr;
}

void ComponentRegistry::Add(VaelComponent* component)
{
  const VLock lock(m_Lock);
  if (!std::exchange(component->m_TickRegistry, this))
    m_Ticking.push_back(component);
}

void ComponentRegistry::Remove(VaelComponent* component)
{
  const VLock lock(m_Lock);
  if (std::exchange(component->m_TickRegistry, nullptr))
    RemoveFrom(m_Ticking, component);
}

void ComponentRegistry::AddToSecondList(VaelComponent* component)
{
  const VLock lock(m_Lock);
  if (!std::exchange(component->m_SecondRegistry, this))
    m_Second.push_back(component);
}

void ComponentRegistry::RemoveFromSecondList(VaelComponent* component)
{
  const VLock lock(m_Lock);
  if (std::exchange(component->m_SecondRegistry, nullptr))
    RemoveFrom(m_Second, component);
}

void ComponentRegistry::RemoveFrom(List& list, VaelComponent* component)
{
  const auto slot = std::ranges::find(list, component);
  if (m_PassDepth > 0)
    *slot = nullptr;
  else
    list.erase(slot);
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

// A component that its object has given away waits for a new owner.
void ComponentRegistry::RunPass(List& list, void (VaelComponent::*pass)())
{
  const VLock lock(m_Lock);
  ++m_PassDepth;
  const size_t count = list.size();
  for (size_t i = 0; i < count; ++i)
  {
    if (VaelComponent* component = list[i]; component && component->GetOwner())
      (component->*pass)();
  }
  if (--m_PassDepth > 0)
    return;
  std::erase(m_Ticking, nullptr);
  std::erase(m_Second, nullptr);
}
