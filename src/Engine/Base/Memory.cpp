/*
 * Provides the default memory manager, built on malloc, and the switch to a replacement. Each
 * default block follows a header that holds its requested size and flags. GetSize, GetFlags and
 * Free all step back from the block's address by the header size, so they accept only blocks that
 * Alloc laid out this way.
 */
#include "Engine/Base/Memory.h"

#include "Engine/Base/Error.h"

#include <atomic>
#include <cstdlib>

namespace
{
struct BlockHeader
{
  size_t size;
  int flags;
};
constexpr size_t kHeaderSize = 16;  // keeps the block after the header aligned to 16 bytes
static_assert(sizeof(BlockHeader) <= kHeaderSize && alignof(max_align_t) >= 16);

class HeapMemoryManager : public IVMemoryManager
{
public:
  void* Alloc(size_t size, int flags, const char* file, int line) override
  {
    // The size is tested before the addition, which could otherwise wrap around and yield a block
    // that is far too small.
    void* memory = size <= PTRDIFF_MAX - kHeaderSize ? malloc(size + kHeaderSize) : nullptr;
    if (!memory)
      VisError_cl::FatalError("Out of memory: %zu bytes for %s:%i", size, file ? file : "?", line);
    *static_cast<BlockHeader*>(memory) = {size, flags};
    return static_cast<char*>(memory) + kHeaderSize;
  }
  void Free(void* block, int /*flags*/) override
  {
    if (block)
      free(static_cast<char*>(block) - kHeaderSize);
  }
  size_t GetSize(const void* block) const override { return GetHeader(block).size; }
  int GetFlags(const void* block) const override { return GetHeader(block).flags; }

private:
  static const BlockHeader& GetHeader(const void* block)
  {
    return *reinterpret_cast<const BlockHeader*>(static_cast<const char*>(block) - kHeaderSize);
  }
};

std::atomic<IVMemoryManager*> g_MemoryManager{nullptr};
}

IVMemoryManager* GetVMemoryManager()
{
  // Pairs with the release store in SetVMemoryManager, so a thread that sees a new manager also
  // sees its contents.
  IVMemoryManager* manager = g_MemoryManager.load(std::memory_order_acquire);
  return manager ? manager : GetDefaultVMemoryManager();
}

void SetVMemoryManager(IVMemoryManager* manager)
{
  g_MemoryManager.store(manager, std::memory_order_release);
}

IVMemoryManager* GetDefaultVMemoryManager()
{
  // Never deleted, because global objects free their blocks late.
  static IVMemoryManager* const manager = new HeapMemoryManager;
  return manager;
}
