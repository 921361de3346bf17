/*
 * Checks that nodes find the owner of their list, keep their order, and come loose when either
 * side is destroyed.
 */
#include "Game/App/IntrusiveList.h"

#include <memory>
#include <vector>

#include <gtest/gtest.h>

namespace
{
struct Guard
{
  // The list is given its owner's address, which GetOwner returns through a linked node.
  IntrusiveList links{this};
};

std::vector<const IntrusiveListNode*> GetNodes(const IntrusiveList& list)
{
  std::vector<const IntrusiveListNode*> nodes;
  for (const IntrusiveListNode* node = list.GetFirst(); node; node = node->GetNext())
    nodes.push_back(node);
  return nodes;
}

using Nodes = std::vector<const IntrusiveListNode*>;
}

TEST(IntrusiveList, LinksEndWithTheirObject)
{
  auto guard = std::make_unique<Guard>();
  IntrusiveListNode target;
  EXPECT_EQ(target.GetOwner<Guard>(), nullptr);
  target.LinkTo(&guard->links);
  // Copying a linked node links the copy to the same list.
  const IntrusiveListNode copy = target;
  EXPECT_EQ(copy.GetOwner<Guard>(), guard.get());
  guard.reset();
  EXPECT_FALSE(target.IsLinked());
  EXPECT_EQ(copy.GetOwner<Guard>(), nullptr);
}

TEST(IntrusiveList, KeepsTheOrderOfLinking)
{
  Guard guard, other;
  IntrusiveListNode a, c;
  {
    // This node ends with its scope and must take itself out, leaving its neighbours joined.
    IntrusiveListNode b;
    a.LinkTo(&guard.links);
    b.LinkTo(&guard.links);
    c.LinkTo(&guard.links);
    EXPECT_EQ(GetNodes(guard.links), (Nodes{&a, &b, &c}));
  }
  EXPECT_EQ(GetNodes(guard.links), (Nodes{&a, &c}));
  // Linking again to the same list moves the node to the end.
  a.LinkTo(&guard.links);
  EXPECT_EQ(GetNodes(guard.links), (Nodes{&c, &a}));
  c.LinkTo(&other.links);
  a.LinkTo(nullptr);
  a.Unlink();
  EXPECT_TRUE(guard.links.IsEmpty());
  EXPECT_EQ(c.GetOwner<Guard>(), &other);

  // A copied owner starts with an empty list, because the nodes still belong to the original.
  const Guard copy = other;
  EXPECT_TRUE(copy.links.IsEmpty());
}
