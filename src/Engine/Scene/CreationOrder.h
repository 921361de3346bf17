#pragma once

#include <cstddef>
#include <unordered_map>
#include <vector>

// A list of all objects of a class in creation order. Removal takes constant time, because empty slots are compacted
// only when the list is read.
template <typename T>
class VCreationOrder
{
public:
  // Returns the list for T. It is never destroyed, because objects may outlive main.
  static VCreationOrder& Get()
  {
    static VCreationOrder& list = *new VCreationOrder;
    return list;
  }

  void Add(T* object)
  {
    if (m_Objects.size() > 2 * m_Slots.size())  // compacts the list even if nobody reads it
      CloseSlots();
    m_Slots[object] = m_Objects.size();
    m_Objects.push_back(object);
  }
  void Remove(const T* object)  // ignored if the object is not in the list
  {
    if (const auto slot = m_Slots.extract(object))
      m_Objects[slot.mapped()] = nullptr;
  }
  const std::vector<T*>& GetObjects()  // valid until an object is added or removed
  {
    if (m_Objects.size() > m_Slots.size())
      CloseSlots();
    return m_Objects;
  }

private:
  void CloseSlots()
  {
    std::erase(m_Objects, nullptr);
    for (size_t i = 0; i < m_Objects.size(); ++i)
      m_Slots[m_Objects[i]] = i;
  }

  std::vector<T*> m_Objects;
  std::unordered_map<const T*, size_t> m_Slots;
};
