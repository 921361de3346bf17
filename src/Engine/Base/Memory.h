#pragma once

#include <cstddef>

// The program's memory manager. Thread-safe; blocks are aligned to 16 bytes. Running out of memory is fatal.
class IVMemoryManager
{
public:
  virtual ~IVMemoryManager() = default;
  virtual void* Alloc(size_t size, int flags = 0, const char* file = nullptr, int line = 0) = 0;  // never null
  virtual void Free(void* block, int flags = 0) = 0;                                              // null is allowed
  virtual size_t GetSize(const void* block) const = 0;  // the size that was requested
  virtual int GetFlags(const void* block) const = 0;    // the flags passed to Alloc
};

IVMemoryManager* GetVMemoryManager();

// A replacement must use the default manager's heap, because blocks allocated before the switch are freed after it.
void SetVMemoryManager(IVMemoryManager* manager);  // null goes back to the default
IVMemoryManager* GetDefaultVMemoryManager();
