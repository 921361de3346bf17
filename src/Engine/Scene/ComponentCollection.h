#pragma once

#include "Engine/Base/Ref.h"

#include <iterator>
#include <vector>

class IVObjectComponent;
class VType;
class VisTypedEngineObject_cl;

// The components of one object, in the order in which they were added. They may be added or removed during iteration:
// removed ones are skipped and new ones are visited last.
//
//   for (IVObjectComponent* component : object->GetComponents())
class VObjectComponentCollection
{
public:
  class Iterator
  {
  public:
    explicit Iterator(const VObjectComponentCollection& components);
    ~Iterator();
    Iterator(const Iterator&) = delete;
    Iterator& operator=(const Iterator&) = delete;

    IVObjectComponent* operator*() const;
    Iterator& operator++();
    bool operator==(std::default_sentinel_t) const;

  private:
    void SkipEmptySlots();

    const VObjectComponentCollection& m_Components;
    size_t m_Slot = 0;
  };

  Iterator begin() const { return Iterator(*this); }
  std::default_sentinel_t end() const { return {}; }
  int GetCount() const { return m_Count; }
  bool Contains(const IVObjectComponent* component) const;

private:
  friend class VisTypedEngineObject_cl;
  void Add(IVObjectComponent* component);
  void Remove(const IVObjectComponent* component);

  // Slots of removed components are kept during iteration.
  mutable std::vector<VSmartPtr<IVObjectComponent>> m_Slots;
  mutable int m_LoopCount = 0;
  int m_Count = 0;
};
