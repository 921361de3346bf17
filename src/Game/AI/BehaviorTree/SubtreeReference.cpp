/*
 * Stands in for a named subtree by building its nodes as the only child and passing ticks and
 * aborts on to it. The node listens for reloads of subtree definitions, and when its own alias is
 * reloaded, it throws the child away and builds it again. A missing subtree leaves it without a
 * child, which the other methods have to allow for.
 */
#include "Engine/Base/Error.h"
#include "Game/AI/BehaviorTree/AIBTNodeType.h"
#include "Game/AI/BehaviorTree/AIBehaviorTree.h"

using enum AIBTNodeStatus;

// Runs another subtree of the same tree. Fails if there is no subtree of that name.
class AIBTSubtreeReference : public AIBTNode, public AIBTSubtreeReloadListener
{
public:
  AIBTSubtreeReference(const AIBTConstructionContext& context, const AIString& alias)
      : AIBTNode(context),
        m_Alias(alias)
  {
    // The list keeps a pointer to this node, so the destructor has to unregister it.
    GetOwner().GetTreeDef()->GetSubtreeListeners().Register(this);
    instantiateSubtree();
  }
  ~AIBTSubtreeReference() override { GetOwner().GetTreeDef()->GetSubtreeListeners().Unregister(this); }

  AIBTNodeStatus doExecute() override
  {
    if (GetChildCount() == 0)
      return FAILED;
    const AIBTNodeStatus status = tickChild(GetChild(0));
    AIBTDebugRecord& record = GetOwner().GetDebugRecord();
    // Only a subtree that is still running is recorded, not one that has ended in this tick.
    if (status == RUNNING && record.showExecutingSubtrees)
      record.executingSubtrees.push_back(this);
    return status;
  }
  void abort() override
  {
    if (GetChildCount() > 0)
      GetChild(0).abort();
  }
  void serialize(bool) override {}
  VString debugText() override { return FormatString("\"%s\"", m_Alias.c_str()); }

  void OnSubtreeReloaded(std::string_view subtreeAlias) override
  {
    if (subtreeAlias != m_Alias)
      return;
    GetOwner().GetDebugRecord() = {};  // the record points to nodes, which are deleted next
    // Must come before the new subtree is added, because doExecute and abort use child 0 only.
    DeleteChildren();
    instantiateSubtree();
  }

private:
  void instantiateSubtree()
  {
    const AIBTTreeDef& tree = *GetOwner().GetTreeDef();
    if (const AIBTSubtreeDef* subtree = tree.FindSubtree(m_Alias))
      AddChild(subtree->Instantiate(GetOwner()));
    else
      VisError_cl::Warning(
          "AIBTSubtreeReference::instantiateSubtree: subtree with alias '%s' does not exist in the BT "
          "'%s'",
          m_Alias.c_str(), tree.GetAlias().c_str());
  }

  AIString m_Alias;
};
static const auto s_SubtreeReference =
    RegisterAIBTNode<AIBTSubtreeReference>("SubtreeReference", 0, 0, AIBTStringParamSpec("alias"));
