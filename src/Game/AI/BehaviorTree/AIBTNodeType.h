#pragma once

#include "Game/AI/BehaviorTree/AIBTNode.h"
#include "Game/AI/BehaviorTree/AIBTParamDict.h"

#include <limits>

inline constexpr int kAIBTNoChildLimit = std::numeric_limits<int>::max();

// A kind of node, by whose name tree files ask for it. Kinds register themselves before main.
class AIBTNodeType
{
public:
  AIBTNodeType(const char* name, int minChildren, int maxChildren);
  virtual ~AIBTNodeType() = default;
  AIBTNodeType(const AIBTNodeType&) = delete;
  AIBTNodeType& operator=(const AIBTNodeType&) = delete;
  static const AIBTNodeType* Find(std::string_view name);  // null if there is no such kind

  virtual std::unique_ptr<AIBTNode> create(const AIBTConstructionContext& context, AIBTParamDict& params) const = 0;
  virtual void ReadParams(AIBTParamDict& params) const = 0;  // only notes in params what is wrong with them

  const char* GetName() const { return m_Name; }
  int GetMinChildren() const { return m_MinChildren; }
  int GetMaxChildren() const { return m_MaxChildren; }

private:
  const char* m_Name;
  int m_MinChildren;
  int m_MaxChildren;
  const AIBTNodeType* m_Next;  // in the list of all kinds
};

template <typename Node, typename... Specs>
class AIBTNodeTypeOf final : public AIBTNodeType
{
public:
  AIBTNodeTypeOf(const char* name, int minChildren, int maxChildren, Specs... specs)
      : AIBTNodeType(name, minChildren, maxChildren),
        m_Specs(specs...)
  {}

  std::unique_ptr<AIBTNode> create(const AIBTConstructionContext& context, AIBTParamDict& params) const override
  {
    return std::apply(
        [&](auto&&... values) -> std::unique_ptr<AIBTNode> {
          if constexpr (std::is_constructible_v<Node, const AIBTConstructionContext&, AIBTParamDict,
                                                decltype(values)...>)
            return std::make_unique<Node>(context, params, values...);  // a leaf reads more of them
          else
            return std::make_unique<Node>(context, values...);
        },
        ReadAIBTParams(params, m_Specs));
  }
  void ReadParams(AIBTParamDict& params) const override { ReadAIBTParams(params, m_Specs); }

private:
  std::tuple<Specs...> m_Specs;
};

// Makes a class of nodes known. Its constructor takes the context, followed by the values of the parameters:
//   static const auto s_Retry = RegisterAIBTNode<AIBTRetryDecorator>("RetryDecorator", 1, 1,
//   AIBTIntParamSpec("maxTries"));
template <typename Node, typename... Specs>
AIBTNodeTypeOf<Node, Specs...> RegisterAIBTNode(const char* name, int minChildren, int maxChildren, Specs... specs)
{
  return {name, minChildren, maxChildren, specs...};
}
