#pragma once

#include "Engine/Base/Sync.h"

#include <array>
#include <optional>

// A queue of limited size between threads. At each end, only one thread may wait at the same time.
template <typename Item, size_t kCapacity>
class StreamingQueue
{
public:
  bool TryPush(Item item)  // returns false if the queue is full
  {
    const VLock lock(m_Lock);
    if (GetFreeSlotCount() == 0)
      return false;
    m_Slots[m_PushedCount++ % kCapacity] = std::move(item);
    m_ItemAvailable.Signal();
    return true;
  }

  std::optional<Item> TryPop()
  {
    const VLock lock(m_Lock);
    if (m_PoppedCount == m_PushedCount)
      return {};
    m_SpaceAvailable.Signal();
    return std::move(m_Slots[m_PoppedCount++ % kCapacity]);
  }

  Item Pop()  // waits until there is an item
  {
    while (true)
    {
      if (std::optional<Item> item = TryPop())
        return std::move(*item);
      m_ItemAvailable.Wait();
    }
  }

  size_t GetFreeSlotCount() const
  {
    const VLock lock(m_Lock);
    return kCapacity - (m_PushedCount - m_PoppedCount);
  }

  void WaitForFreeSlots(size_t count)
  {
    while (GetFreeSlotCount() < count)
      m_SpaceAvailable.Wait();
  }

  // Hold this lock to make several operations atomic that don't wait.
  VCriticalSection& GetLock() { return m_Lock; }

private:
  mutable VCriticalSection m_Lock;
  VAutoResetEvent m_ItemAvailable;
  VAutoResetEvent m_SpaceAvailable;
  std::array<Item, kCapacity> m_Slots{};
  size_t m_PushedCount = 0;
  size_t m_PoppedCount = 0;
};
