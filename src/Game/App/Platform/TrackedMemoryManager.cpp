/*
 * Passes requests on to the default heap and keeps atomic totals of the blocks that were allocated
 * through it.
 */
#include "Game/App/Platform/TrackedMemoryManager.h"

namespace
{
constexpr int kCountedFlag = 1 << 30;  // marks blocks that were allocated by this manager
}

void* TrackedMemoryManager::Alloc(size_t size, int flags, const char* file, int line)
{
  void* block = GetDefaultVMemoryManager()->Alloc(size, flags | kCountedFlag, file, line);
  m_AllocatedBytes.fetch_add(size, std::memory_order_relaxed);
  m_BlockCount.fetch_add(1, std::memory_order_relaxed);
  return block;
}

void TrackedMemoryManager::Free(void* block, int flags)
{
  IVMemoryManager* heap = GetDefaultVMemoryManager();
  // Flags and size must be read before the heap frees the block, because they can't be asked for
  // afterwards.
  if (block && heap->GetFlags(block) & kCountedFlag)
  {
    m_AllocatedBytes.fetch_sub(heap->GetSize(block), std::memory_order_relaxed);
    m_BlockCount.fetch_sub(1, std::memory_order_relaxed);
  }
  heap->Free(block, flags);
}

size_t TrackedMemoryManager::GetSize(const void* block) const
{
  return GetDefaultVMemoryManager()->GetSize(block);
}

int TrackedMemoryManager::GetFlags(const void* block) const
{
  // The mark is internal, so it is taken out before callers see the flags.
  return GetDefaultVMemoryManager()->GetFlags(block) & ~kCountedFlag;
}
