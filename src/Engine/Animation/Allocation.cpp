/*
 * Hands out blocks with a header in front and keeps the total size of the live ones in a single
 * atomic counter. The header remembers the size and the matching deallocate function, so a block
 * can be freed correctly after the allocator has changed.
 */
#include "Engine/Animation/Allocation.h"

#include <atomic>
#include <new>

struct GrannyAllocation
{
  std::atomic<size_t> totalSize{0};
};

namespace
{
// The alignment makes the header's size a multiple of 16, so the block behind it stays aligned
// too.
struct alignas(16) AllocationHeader
{
  size_t size;
  GrannyDeallocateFunction deallocate;  // null for the C++ heap
};

struct AllocatorFunctions
{
  GrannyAllocateFunction allocate = nullptr;
  GrannyDeallocateFunction deallocate = nullptr;
};

// Initialized at compile time, so constructors of other globals can already allocate.
constinit GrannyAllocation g_LiveAllocations;
constinit AllocatorFunctions g_Allocator;
}

void GrannySetAllocator(GrannyAllocateFunction allocate, GrannyDeallocateFunction deallocate)
{
  // If either function is null, both are dropped; the two heaps never mix.
  g_Allocator = allocate && deallocate ? AllocatorFunctions{allocate, deallocate} : AllocatorFunctions{};
}

void* GrannyAllocate(size_t size)
{
  const size_t actualSize = size + sizeof(AllocationHeader);
  void* memory = g_Allocator.allocate ? g_Allocator.allocate(actualSize) : ::operator new(actualSize);
  // Relaxed order is enough, as no other data depends on the counter.
  g_LiveAllocations.totalSize.fetch_add(actualSize, std::memory_order_relaxed);
  return new (memory) AllocationHeader{actualSize, g_Allocator.deallocate} + 1;
}

void GrannyDeallocate(void* block)
{
  if (!block)
    return;
  AllocationHeader* header = static_cast<AllocationHeader*>(block) - 1;
  g_LiveAllocations.totalSize.fetch_sub(header->size, std::memory_order_relaxed);
  if (header->deallocate)
    header->deallocate(header);
  else
    ::operator delete(header);
}

const GrannyAllocation* GrannyAllocationsBegin()
{
  return &g_LiveAllocations;
}

const GrannyAllocation* GrannyNextAllocation(const GrannyAllocation*)
{
  return GrannyAllocationsEnd();
}

const GrannyAllocation* GrannyAllocationsEnd()
{
  return nullptr;
}

GrannyAllocationInformation GrannyGetAllocationInformation(const GrannyAllocation* allocation)
{
  return {allocation ? allocation->totalSize.load(std::memory_order_relaxed) : 0};
}
