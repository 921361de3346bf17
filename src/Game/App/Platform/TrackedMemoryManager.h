#pragma once

#include "Engine/Base/Memory.h"

#include <atomic>

// A memory manager that counts allocations, on top of the default heap. Blocks allocated before it was installed can be
// freed through it but are not counted.
class TrackedMemoryManager : public IVMemoryManager
{
public:
  void* Alloc(size_t size, int flags, const char* file, int line) override;
  void Free(void* block, int flags) override;
  size_t GetSize(const void* block) const override;
  int GetFlags(const void* block) const override;

  size_t GetAllocatedBytes() const { return m_AllocatedBytes; }  // sum of the requested sizes, without overhead
  size_t GetBlockCount() const { return m_BlockCount; }

private:
  std::atomic<size_t> m_AllocatedBytes{0};
  std::atomic<size_t> m_BlockCount{0};
};
