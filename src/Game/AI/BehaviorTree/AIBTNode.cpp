#include "Game/AI/BehaviorTree/AIBTNode.h"

#include "Game/AI/BehaviorTree/AIBTNodeType.h"
#include "Game/AI/BehaviorTree/AIBehaviorTree.h"
#include "Game/World/VaelGame.h"

AIBTNode::AIBTNode(const AIBTConstructionContext& context)
    : m_BlueprintNumber(context.blueprintNumber),
      m_Owner(context.owner)
{}

AIBTNode::~AIBTNode() = default;

AIBTNodeStatus AIBTNode::tickChild(AIBTNode& child)
{
  child.m_LastStatus = child.doExecute();
  child.m_LastFrame = VaelGame::Get()->GetFrameCounter();
  return child.m_LastStatus;
}

void AIBTNode::AddChild(std::unique_ptr<AIBTNode> child)
{
  child->m_Parent = this;
  m_Children.push_back(std::move(child));
}

void AIBTNode::serializeTree(bool saving)
{
  serialize(saving);
  for (const std::unique_ptr<AIBTNode>& child : m_Children)
    child->serializeTree(saving);
}

VString AIBTNode::debugText()
{
  return {};
}

AIContext& AIBTNode::GetAI() const
{
  return m_Owner.GetAI();
}

// Kinds

static const AIBTNodeType* g_FirstNodeType = nullptr;  // set before main

AIBTNodeType::AIBTNodeType(const char* name, int minChildren, int maxChildren)
    : m_Name(name),
      m_MinChildren(minChildren),
      m_MaxChildren(maxChildren),
      m_Next(g_FirstNodeType)
{
  g_FirstNodeType = this;
}

const AIBTNodeType* AIBTNodeType::Find(std::string_view name)
{
  const AIBTNodeType* type = g_FirstNodeType;
  while (type && type->m_Name != name)
    type = type->m_Next;
  return type;
}
