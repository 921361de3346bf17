/*
 * Tests reference counting through objects that count themselves in a variable of the test, so
 * that it shows when each one is deleted.
 */
#include "Engine/Base/Ref.h"

#include <gtest/gtest.h>

namespace
{
struct Counted : VRefTarget
{
  explicit Counted(int& alive) : alive(alive) { ++alive; }
  ~Counted() override { --alive; }

  int& alive;
  VSmartPtr<Counted> next;
};
}

TEST(VSmartPtr, TheLastReferenceDeletes)
{
  int alive = 0;
  VSmartPtr<Counted> first = new Counted(alive);
  VSmartPtr<Counted> second = first;
  EXPECT_EQ(first->GetRefCount(), 2);
  // Moving hands the reference over, so the count stays at 2 and the source is empty.
  VSmartPtr<Counted> third = std::move(first);
  EXPECT_FALSE(first);
  EXPECT_EQ(third->GetRefCount(), 2);
  second = nullptr;
  EXPECT_EQ(alive, 1);
  // Assigning an object to its own last reference must not delete it.
  third = third.Get();
  EXPECT_EQ(alive, 1);
  third = nullptr;
  EXPECT_EQ(alive, 0);
}

TEST(VSmartPtr, TakesTheNewObjectBeforeItReleasesTheOld)
{
  int alive = 0;
  VSmartPtr<Counted> head = new Counted(alive);
  head->next = new Counted(alive);
  head = head->next;  // the old head holds the only reference to the new one
  EXPECT_EQ(alive, 1);
  EXPECT_EQ(head->GetRefCount(), 1);
}
