#pragma once

#include "Game/AI/AINamedKind.h"
#include "Game/AI/BehaviorTree/AIBTNode.h"
#include "Game/AI/BehaviorTree/AIBTParamDict.h"

#include <limits>

inline constexpr int kAIBTNoChildLimit = std::numeric_limits<int>::max();

// A kind of node. Tree files ask for it by its name.
class AIBTNodeType : public AINamedKind<AIBTNodeType>
{
public:
  AIBTNodeType(const char* name, int minChildren, int maxChildren, bool isLeaf);
  virtual ~AIBTNodeType() = default;

  virtual std::unique_ptr<AIBTNode> create(const AIBTConstructionContext& context, AIBTParamDict& params) const = 0;
  virtual void ReadParams(AIBTParamDict& params) const = 0;  // only finds the mistakes in the parameters

  const char* GetName() const { return m_Name; }
  int GetMinChildren() const { return m_MinChildren; }
  int GetMaxChildren() const { return m_MaxChildren; }
  bool IsLeaf() const { return m_IsLeaf; }  // its child elements are parameters instead of nodes

private:
  const char* m_Name;
  int m_MinChildren;
  int m_MaxChildren;
  bool m_IsLeaf;
};

// A leaf passes its parameters on to an action or condition, so it reads them itself. ReadLeafParams reads them without
// a guard, in order to check them.
template <typename Node>
concept AIBTLeaf = requires(AIBTParamDict& params)
{
  Node::ReadLeafParams(params);
};

template <typename Node, typename... Specs>
class AIBTNodeTypeOf final : public AIBTNodeType
{
public:
  AIBTNodeTypeOf(const char* name, int minChildren, int maxChildren, Specs... specs)
      : AIBTNodeType(name, minChildren, maxChildren, AIBTLeaf<Node>),
        m_Specs(specs...)
  {}

  std::unique_ptr<AIBTNode> create(const AIBTConstructionContext& context, AIBTParamDict& params) const override
  {
    if constexpr (AIBTLeaf<Node>)
      return std::make_unique<Node>(context, params);
    else
      return std::apply([&](const auto&... value) { return std::make_unique<Node>(context, value...); },
                        ReadAIBTParams(params, m_Specs));
  }
  void ReadParams(AIBTParamDict& params) const override
  {
    if constexpr (AIBTLeaf<Node>)
      Node::ReadLeafParams(params);
    else
      ReadAIBTParams(params, m_Specs);
  }

private:
  std::tuple<Specs...> m_Specs;
};

// Registers a class of nodes. Its constructor takes the context, followed by the values of the parameters:
//
//   static const auto s_Retry = RegisterAIBTNode<AIBTRetry>("Retry", 1, 1, AIBTIntParamSpec("maxTries"));
template <typename Node, typename... Specs>
AIBTNodeTypeOf<Node, Specs...> RegisterAIBTNode(const char* name, int minChildren, int maxChildren, Specs... specs)
{
  return {name, minChildren, maxChildren, specs...};
}
