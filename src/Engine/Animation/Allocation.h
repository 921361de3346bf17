#pragma once

#include <cstddef>
#include <vector>

// The counted allocator behind the files, poses and state machines of the animation runtime. Thread-safe.

using GrannyAllocateFunction = void* (*)(size_t size);  // never returns null; aligned to 16 bytes
using GrannyDeallocateFunction = void (*)(void* block);

// Call it at start-up, before other threads use the runtime. Live blocks go back to the allocator that made them. Null
// selects the C++ heap.
void GrannySetAllocator(GrannyAllocateFunction allocate, GrannyDeallocateFunction deallocate);
void* GrannyAllocate(size_t size);
void GrannyDeallocate(void* block);

// Walks the live allocations. Only their total is kept, so the walk yields a single record.
struct GrannyAllocation;
struct GrannyAllocationInformation
{
  size_t actualSize = 0;  // bytes, including the allocator's headers
};
const GrannyAllocation* GrannyAllocationsBegin();
const GrannyAllocation* GrannyNextAllocation(const GrannyAllocation* allocation);
const GrannyAllocation* GrannyAllocationsEnd();
GrannyAllocationInformation GrannyGetAllocationInformation(const GrannyAllocation* allocation);

// Base of the runtime's heap objects. Each Free function of the runtime is a plain delete, so std::unique_ptr works
// too.
struct GrannyAllocated
{
  static void* operator new(size_t size) { return GrannyAllocate(size); }
  static void operator delete(void* block) { GrannyDeallocate(block); }
};

template <typename T>
struct GrannyAllocator
{
  using value_type = T;

  GrannyAllocator() = default;
  template <typename Other>
  GrannyAllocator(const GrannyAllocator<Other>&)
  {}
  T* allocate(size_t count) { return static_cast<T*>(GrannyAllocate(count * sizeof(T))); }
  void deallocate(T* block, size_t) { GrannyDeallocate(block); }
  bool operator==(const GrannyAllocator&) const = default;
};

template <typename T>
using GrannyArray = std::vector<T, GrannyAllocator<T>>;
