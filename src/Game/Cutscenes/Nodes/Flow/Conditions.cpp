/*
 * Connects paths of a cutscene through named flags instead of direct links. The nodes keep no flag
 * state themselves: each passes its scope to GetConditionManager and sets, clears or tests the
 * name there, so two nodes only meet if both name and scope agree. Flags are mostly changed in
 * OnStart or OnEnd, while waiting is done by IsFinished, which tests the flag again on each call.
 */
#include "Engine/Base/Math/Random.h"
#include "Game/App/TextHelpers.h"
#include "Game/Cutscenes/NodeClass.h"

// Nodes that set, clear, wait for and test condition flags

class ConditionNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&ConditionNode::m_Flag>("Flag", "", "Name of a flag that has to be / will be set.");
    list.Add<&ConditionNode::m_Mode>(
        "Mode", "set flag",
        "The operation mode of this node.. 'abort this path' only continues, if the condition is set",
        "set flag/block until available/abort this path/clear flag");
    list.Add<&ConditionNode::m_Scope>("Scope", "CUTSCENE", kFlagScopeHelp, kFlagScopes);
    list.Add<&ConditionNode::m_ConsumeFlag>("ConsumeFlag", "FALSE",
                                            "If set, the flag will be automatically unset after the node ends..");
    list.SetArchiveVersion(3);
    // ConsumeFlag stands before Scope here, unlike in the Add calls above, so moving those calls
    // is no reason to change this list.
    list.SetArchiveOrder({"Flag", "Mode", "ConsumeFlag", "Scope"});
  }

  void OnStart() override
  {
    ConditionFlags& flags = GetConditionManager(m_Scope);
    // Await has no branch, because its work is done in IsFinished. AbortPath aborts this very node
    // if the flag is missing, and does nothing if it is set.
    if (m_Mode == Mode::Set)
      flags.SetFlag(m_Flag);
    else if (m_Mode == Mode::Clear)
      flags.ClearFlag(m_Flag);
    else if (m_Mode == Mode::AbortPath && !flags.IsFlagSet(m_Flag))
      GetCutscene()->GetGraph().AbortNode(m_NodeId);
  }
  // Left empty so that resuming doesn't set, clear or test the flag a second time.
  void OnResume() override {}
  bool IsFinished() override
  {
    // The other modes are done after OnStart. An empty flag name ends the waiting at once, since
    // nobody could be expected to set it.
    if (m_Mode != Mode::Await || m_Flag.IsEmpty() || GetConditionManager(m_Scope).IsFlagSet(m_Flag))
      return true;
    // With a Length of 0 the node waits for the flag without limit, so the base class must not be
    // asked then.
    return m_Length != 0.0f && Node::IsFinished();  // a Length limits the waiting time
  }
  void OnEnd() override
  {
    // Applies to each mode and doesn't ask whether the flag was set. With Mode::Set the flag
    // therefore exists only while the node runs, and a wait that ran out of time clears it as
    // well.
    if (m_ConsumeFlag)
      GetConditionManager(m_Scope).ClearFlag(m_Flag);
  }

private:
  enum class Mode : int32_t
  {
    Set,
    Await,
    AbortPath,
    Clear
  };

  VString m_Flag;
  Mode m_Mode = Mode::Set;
  FlagScope m_Scope = FlagScope::Cutscene;
  bool m_ConsumeFlag = false;
};
V_DEFINE_NODE(ConditionNode, Node, "Evaluate or set a flag for conditions", "Condition");

// Sets a flag when the node ends, even if it is aborted.
class ConditionSetOnEndOrAbortNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&ConditionSetOnEndOrAbortNode::m_Flag>("Flag", "", "Name of a flag that has to be / will be set.");
    list.Add<&ConditionSetOnEndOrAbortNode::m_Scope>("Scope", "CUTSCENE", kFlagScopeHelp, kFlagScopes);
  }
  void OnEnd() override { GetConditionManager(m_Scope).SetFlag(m_Flag); }  // also called after OnAbort

private:
  VString m_Flag;
  FlagScope m_Scope = FlagScope::Cutscene;
};
V_DEFINE_NODE(ConditionSetOnEndOrAbortNode, Node);

class RandomSetConditionNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&RandomSetConditionNode::m_Flags>("Flags", "",
                                               "Comma separated names of any possible flags that could be set.");
    list.Add<&RandomSetConditionNode::m_Scope>(
        "Scope", "CUTSCENE",
        "The scope in which the flags should be set. Scene is for the whole scene, Stage is for current stage and "
        "Cutscene is this cutscene instance only (will be reset at start of cutscene).",
        "SCENE/STAGE/CUTSCENE/GLOBAL");
    list.SetArchiveVersion(2);
  }
  void OnStart() override
  {
    const std::vector<VString> names = SplitString(m_Flags, ',', true);
    // The check also prevents a modulo by zero. With three names, a random value of 7 gives 7 % 3
    // = 1 and sets the second one. The other flags aren't cleared, so one from an earlier run can
    // still be set.
    if (!names.empty())
      GetConditionManager(m_Scope).SetFlag(names[static_cast<size_t>(EngineRand()) % names.size()]);
  }

private:
  VString m_Flags;
  FlagScope m_Scope = FlagScope::Cutscene;
};
V_DEFINE_NODE(RandomSetConditionNode, Node, "Randomly set one of X conditions");

class IfNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&IfNode::m_Flag>("Flag", "", "Name of a flag that is checked.");
    list.Add<&IfNode::m_Scope>("Scope", "CUTSCENE", kFlagScopeHelp, kFlagScopes);
  }
  // Decided once at the start: a flag that changes while the node runs no longer affects the
  // outcome. Both names must match those in GetOutcomeChannels.
  void OnStart() override { SetOutcomeChannel(GetConditionManager(m_Scope).IsFlagSet(m_Flag) ? "set" : "unset"); }
  void GetOutcomeChannels(std::vector<VString>& channels) override
  {
    channels.insert(channels.end(), {"set", "unset"});
  }

private:
  VString m_Flag;
  FlagScope m_Scope = FlagScope::Cutscene;
};
V_DEFINE_NODE(IfNode, Node);
