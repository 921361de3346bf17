/*
 * Checks that the manager counts the bytes and blocks requested through it, and that blocks may be
 * freed under a different manager than the one they came from.
 */
#include "Game/App/Platform/TrackedMemoryManager.h"

#include <cstring>

#include <gtest/gtest.h>

TEST(TrackedMemoryManager, CountsWhatIsMadeWhileItIsInstalled)
{
  void* early = GetVMemoryManager()->Alloc(1000);
  TrackedMemoryManager tracked;
  SetVMemoryManager(&tracked);
  void* small = GetVMemoryManager()->Alloc(7);
  void* large = GetVMemoryManager()->Alloc(100000);
  memset(large, 1, 100000);
  EXPECT_EQ(reinterpret_cast<uintptr_t>(small) % 16, 0u);
  EXPECT_EQ(GetVMemoryManager()->GetSize(small), 7u);
  EXPECT_EQ(tracked.GetAllocatedBytes(), 100007u);
  EXPECT_EQ(tracked.GetBlockCount(), 2u);

  // This block was made before the installation, so freeing it must not lower the counts.
  GetVMemoryManager()->Free(early);
  GetVMemoryManager()->Free(nullptr);
  GetVMemoryManager()->Free(large);
  EXPECT_EQ(tracked.GetAllocatedBytes(), 7u);
  EXPECT_EQ(tracked.GetBlockCount(), 1u);

  // The default manager has to be back before the tracked one goes out of scope.
  SetVMemoryManager(nullptr);
  GetVMemoryManager()->Free(small);
}
