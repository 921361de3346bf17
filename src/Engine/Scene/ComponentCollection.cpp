/*
 * Keeps a list of components that can change while loops run over it. Each iterator counts itself
 * in m_LoopCount and holds an index, so the list may grow underneath it. While the count is above
 * zero, Remove only empties slots, and the last iterator to go erases them.
 */
#include "Engine/Scene/ComponentCollection.h"

#include "Engine/Scene/Component.h"

#include <algorithm>

VObjectComponentCollection::Iterator::Iterator(const VObjectComponentCollection& components) : m_Components(components)
{
  ++m_Components.m_LoopCount;
  SkipEmptySlots();
}

VObjectComponentCollection::Iterator::~Iterator()
{
  // An outer loop still relies on its index when an inner one ends.
  if (--m_Components.m_LoopCount == 0)
    std::erase(m_Components.m_Slots, nullptr);
}

IVObjectComponent* VObjectComponentCollection::Iterator::operator*() const
{
  return m_Components.m_Slots[m_Slot];
}

VObjectComponentCollection::Iterator& VObjectComponentCollection::Iterator::operator++()
{
  ++m_Slot;
  SkipEmptySlots();
  return *this;
}

bool VObjectComponentCollection::Iterator::operator==(std::default_sentinel_t) const
{
  return m_Slot == m_Components.m_Slots.size();
}

void VObjectComponentCollection::Iterator::SkipEmptySlots()
{
  while (m_Slot < m_Components.m_Slots.size() && !m_Components.m_Slots[m_Slot])
    ++m_Slot;
}

void VObjectComponentCollection::Add(IVObjectComponent* component)
{
  m_Slots.emplace_back(component);
  ++m_Count;
}

bool VObjectComponentCollection::Contains(const IVObjectComponent* component) const
{
  return std::ranges::find(m_Slots, component, &VSmartPtr<IVObjectComponent>::Get) != m_Slots.end();
}

void VObjectComponentCollection::Remove(const IVObjectComponent* component)
{
  const auto slot = std::ranges::find(m_Slots, component, &VSmartPtr<IVObjectComponent>::Get);
  if (slot == m_Slots.end())  // the component's SetOwner has removed it already
    return;
  --m_Count;
  // With A, B and C, erasing B while a loop stands on it would move C into slot 1, and the step to
  // slot 2 would miss C.
  if (m_LoopCount > 0)
    *slot = nullptr;
  else
    m_Slots.erase(slot);
}
