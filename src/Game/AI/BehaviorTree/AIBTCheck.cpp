/*
 * Looks through a behavior tree definition and warns of mistakes in it, without changing it. One
 * pass visits the nodes of each subtree and checks parameters, referenced names and the place of
 * cooldowns. A second follows the references from the root to find out whether death is handled.
 * Both work on copies of the parameters, since reading them records which keys were used, missing
 * or bad.
 */
#include "Game/AI/BehaviorTree/AIBTCheck.h"

#include "Engine/Base/Error.h"
#include "Game/AI/BehaviorTree/AIBTLib.h"
#include "Game/AI/BehaviorTree/AIBTNodeType.h"

#include <algorithm>
#include <iterator>
#include <string_view>

namespace
{
class TreeCheck
{
public:
  TreeCheck(const AIBTLib& library, const AIBTTreeDef& tree) : m_Library(library), m_Tree(tree) {}

  void Run()
  {
    // Subtrees are checked one by one, even those nothing refers to, so CheckNode() need not
    // follow references.
    for (const auto& [alias, subtree] : m_Tree.GetSubtrees())
      CheckNode(*subtree, *subtree->root);
    if (!HandlesDeath(m_Tree.GetRootSubtree()))
      VisError_cl::Warning(
          "AIBTLib: %s:1: the tree has no branch for the condition $ai_isDead, so the dead would go on",
          m_Tree.GetFile().c_str());
  }

private:
  void CheckNode(const AIBTSubtreeDef& subtree, const AIBTNodeBlueprint& node)
  {
    AIBTParamDict params = node.params;
    // Read only so that a debug comment does not count as an unknown parameter.
    params.ReadString(kAIBTDebugComment);
    node.type->ReadParams(params);
    // Has to come before GetBadValues(), which also returns the names marked as bad here.
    CheckNames(params);
    const auto warn = [&](const char* problem, const AIString& name) {
      VisError_cl::Warning("AIBTLib: %s:%i: <%s> %s '%s'", subtree.file.c_str(), node.line, node.type->GetName(),
                           problem, name.c_str());
    };
    const AIMap<AIString, AIString> badValues = params.GetBadValues();
    // With an unknown name the node's other keys cannot be judged, so only this one warning is
    // given.
    if (const auto name = badValues.find("name"); name != badValues.end())
      return warn("names something that does not exist:", name->second);
    for (const AIString& key : params.GetMissingKeys())
      warn("lacks the parameter", key);
    for (const AIString& key : params.GetUnusedKeys())
      warn("has an unknown parameter:", key);
    for (const auto& [key, value] : badValues)
      warn("has a parameter with a bad value:", key + "=" + value);
    // A cooldown above a Sequence that begins with Condition X is reported with X. If that
    // condition is $random, or the child is of a type not listed as transparent, the result is
    // empty and there is no warning.
    if (const AIString condition = FindFirstCondition(node);
        node.type->GetName() == std::string_view("CooldownDecorator") && !condition.empty())
      warn("would also begin when its first condition fails; put that before the cooldown:", condition);
    for (const std::unique_ptr<AIBTNodeBlueprint>& child : node.children)
      CheckNode(subtree, *child);
  }

  // Returns the condition that is asked first below the node if its failure is that of the node, otherwise "".
  AIString FindFirstCondition(const AIBTNodeBlueprint& node) const
  {
    constexpr std::string_view kTransparent[] = {"CooldownDecorator", "RegulatorDecorator", "SensorConfigDecorator",
                                                 "Sequence", "Parallel"};
    // For these conditions a cooldown in front is accepted, so they count as if no condition had
    // been found.
    constexpr std::string_view kAskedInIntervals[] = {"$alwaysTrue", "$random", "$ai_chanceToUseGrenade"};
    const std::string_view type = node.type->GetName();
    AIBTParamDict params = node.params;
    if (type == "SubtreeReference")
    {
      // Continues at the root of the subtree referred to; an unknown alias gives an empty result.
      const AIBTSubtreeDef* subtree = m_Tree.FindSubtree(params.ReadString(AIBTStringParamSpec("alias", "")));
      return subtree ? FindFirstCondition(*subtree->root) : "";
    }
    if (type == "Condition" || type == "Assumption")
    {
      const AIString name = params.ReadString(AIBTStringParamSpec("name", ""));
      return std::ranges::find(kAskedInIntervals, std::string_view(name)) == std::end(kAskedInIntervals) ? name : "";
    }
    const bool isTransparent = std::ranges::find(kTransparent, type) != std::end(kTransparent);
    return isTransparent && !node.children.empty() ? FindFirstCondition(*node.children.front()) : "";
  }

  // Checks the parameters that refer to something by its name. Their keys are the same in all kinds of nodes.
  void CheckNames(AIBTParamDict& params) const
  {
    const auto check = [&](const char* key, auto isKnown) {
      const AIString name = params.ReadString(AIBTStringParamSpec(key, ""));
      // An empty name means that the node does not use this key, which is no error here.
      if (!name.empty() && !isKnown(name))
        params.AddBadKey(key);
    };
    check("alias", [&](const AIString& name) { return m_Tree.FindSubtree(name); });
    check("regulatorName", [&](const AIString& name) { return m_Library.HasRegulator(name); });
    check("gateName", [&](const AIString& name) { return m_Library.HasGate(name); });
    check("$gateName", [&](const AIString& name) { return m_Library.HasGate(name); });
    check("$gateSyncName", [&](const AIString& name) { return m_Library.HasGateSync(name); });
  }

  // Enters a subtree only the first time, so references that form a circle come to an end.
  // Returning false for a repeated one is right, because a hit in it would already have ended the
  // search.
  bool HandlesDeath(const AIBTSubtreeDef* subtree)
  {
    return subtree && m_SubtreesInUse.insert(subtree).second && HandlesDeath(*subtree->root);
  }
  bool HandlesDeath(const AIBTNodeBlueprint& node)
  {
    AIBTParamDict params = node.params;
    // Tests the node itself, then the subtree it refers to, then its children, and stops at the
    // first hit. A node without a known alias yields null, which the other overload turns into
    // false.
    return params.ReadString(AIBTStringParamSpec("name", "")) == "$ai_isDead" ||
           HandlesDeath(m_Tree.FindSubtree(params.ReadString(AIBTStringParamSpec("alias", "")))) ||
           std::ranges::any_of(node.children, [this](const auto& child) { return HandlesDeath(*child); });
  }

  const AIBTLib& m_Library;
  const AIBTTreeDef& m_Tree;
  // Entries are never removed, so a TreeCheck object can answer the question about death only
  // once.
  AISet<const AIBTSubtreeDef*> m_SubtreesInUse;
};
}

void CheckBehaviorTree(const AIBTLib& library, const AIBTTreeDef& tree)
{
  TreeCheck(library, tree).Run();
}
