#pragma once

#include <unordered_map>
#include <vector>

// All objects of a kind in the order of their creation. One leaves in constant time, also when thousands go with their
// zone: its slot is only closed when somebody asks for the list.
template <typename T>
class VCreationOrder
{
public:
  // The one list of the kind. It lives until the process ends: objects may outlast main.
  static VCreationOrder& Get()
  {
    static VCreationOrder& list = *new VCreationOrder;
    return list;
  }

  void Add(T* object)
  {
    if (m_Objects.size() > 2 * m_Slots.size())  // nobody may ever ask
      CloseSlots();
    m_Slots[object] = m_Objects.size();
    m_Objects.push_back(object);
  }
  void Remove(const T* object)  // no effect when it isn't there
  {
    if (const auto slot = m_Slots.extract(object))
      m_Objects[slot.mapped()] = nullptr;
  }
  const std::vector<T*>& GetObjects()  // good until one comes or goes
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
