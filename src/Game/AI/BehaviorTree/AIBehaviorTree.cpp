#include "Game/AI/BehaviorTree/AIBehaviorTree.h"

#include "Game/AI/BehaviorTree/AIBTNodeType.h"

AIBehaviorTree::AIBehaviorTree(AIContext& ai) : m_AI(ai) {}

AIBehaviorTree::~AIBehaviorTree()
{
  Release();
}

// TODO(ai): build the tree of the guard's character definition, and tick it.
void AIBehaviorTree::Instantiate() {}
void AIBehaviorTree::Release()
{
  m_Root = nullptr;
  m_TreeDef = nullptr;
}
void AIBehaviorTree::Update() {}

void AIBehaviorTree::Abort()
{
  if (m_Root)
    m_Root->abort();
}

void AIBehaviorTree::Serialize(bool saving)
{
  if (m_Root)
    m_Root->serializeTree(saving);
}

// TODO(ai): draw the tree.
void AIBehaviorTree::DrawDebugView() {}

// TODO(ai): build the tree again.
void AIBehaviorTree::OnTreeReloaded(std::string_view) {}
void AIBehaviorTree::OnSubtreeReloaded(std::string_view) {}

// TODO(ai): register the switches and commands.
void RegisterAIBehaviorTreeConsole() {}
