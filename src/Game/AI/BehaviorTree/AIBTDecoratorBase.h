#pragma once

#include "Game/AI/BehaviorTree/AIBTNodeType.h"

// A node that changes how its only child runs, or what its result means.
class AIBTDecoratorBase : public AIBTNode
{
public:
  using AIBTNode::AIBTNode;

  AIBTNodeStatus doExecute() final { return decorate(GetChild(0)); }
  virtual AIBTNodeStatus decorate(AIBTNode& child) = 0;  // runs one tick and returns the decorator's result
  void abort() override { GetChild(0).abort(); }
  void serialize(bool /*saving*/) override {}
};

template <typename Decorator, typename... Specs>
auto RegisterAIBTDecorator(const char* name, Specs... specs)
{
  return RegisterAIBTNode<Decorator>(name, 1, 1, specs...);
}
