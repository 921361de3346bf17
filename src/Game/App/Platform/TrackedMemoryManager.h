#pragma once

#include "Engine/Base/Memory.h"

#include <atomic>

// Counts the memory that the program asks for, on the heap of the default manager. Blocks from before it was installed
// are freed like its own but were never counted.
class TrackedMemoryManager : public IVMemoryManager
{
public:
  void* Alloc(size_t size, int flags, const char* file, int line) override;
  void Free(void* block, int flags) override;
  size_t GetSize(const void* block) const override;
  int GetFlags(const void* block) const override;

  size_t GetAllocatedBytes() const { return m_AllocatedBytes; }  // as asked for, without overhead
  size_t GetBlockCount() const { return m_BlockCount; }

private:
  std::atomic<size_t> m_AllocatedBytes{0};
  std::atomic<size_t> m_BlockCount{0};
};
