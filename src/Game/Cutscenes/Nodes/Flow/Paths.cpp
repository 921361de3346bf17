/*
 * Steers which nodes of a cutscene's graph run next. A path is chosen by setting an outcome
 * channel, while repeating and stopping go through the graph, which is told the ids of the nodes
 * to reset, finish or abort. Lists of outcomes and ids are kept as comma separated text and split
 * when they are needed.
 */
#include "Engine/Base/Math/Random.h"
#include "Game/App/TextHelpers.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/Cutscenes/NodeRoutines.h"
#include "Game/World/Saves/SaveStream.h"

// Nodes that choose, repeat and end paths in the graph of nodes

class RandomNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&RandomNode::m_Outcomes>("Outcomes", "", "Comma separated names of any possible outcomes (channels).");
    list.Add<&RandomNode::m_AllowSameOutcomeTwice>(
        "AllowSameOutcomeTwice", "TRUE",
        "If false, two runs of this node in a row won't produce the same result. Ignored if there are less than three "
        "outcomes.");
    list.SetArchiveVersion(1);
  }
  void OnStart() override
  {
    const std::vector<VString> outcomes = SplitString(m_Outcomes, ',', true);
    const int count = static_cast<int>(outcomes.size());
    if (count == 0)
      return;
    // -1 matches no index, so the loop below then draws just once. With three outcomes and a last
    // one of 1, it draws again until 0 or 2 comes up. Two outcomes would merely alternate under
    // this rule, and a single one would keep the loop from ending.
    const int previous = !m_AllowSameOutcomeTwice && count >= 3 ? m_LastOutcome : -1;
    do
      m_LastOutcome = RandomInt(count);
    while (m_LastOutcome == previous);
    SetOutcomeChannel(outcomes[static_cast<size_t>(m_LastOutcome)]);
  }
  void GetOutcomeChannels(std::vector<VString>& channels) override
  {
    const std::vector<VString> outcomes = SplitString(m_Outcomes, ',', true);
    channels.insert(channels.end(), outcomes.begin(), outcomes.end());
  }
  void ExchangeState() override
  {
    Node::ExchangeState();
    // Saved so that the rule against repeated outcomes still holds after loading. It is an index
    // into the list, not a name.
    SaveGameExchangeInt(m_LastOutcome);
  }

private:
  VString m_Outcomes;
  bool m_AllowSameOutcomeTwice = true;
  int32_t m_LastOutcome = -1;  // kept when the node runs again
};
V_DEFINE_NODE(RandomNode, Node, "Randomly finish in one of X possible outcome channels");

// Resets the nodes on the paths from the loop target to this node, so that they can run again.
class LoopBack : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&LoopBack::m_LoopTarget>("LoopTarget", "", "Id of Loop Back target");
  }
  // The loop can run this node again, so an abort of an earlier run must not stick.
  void OnStart() override { m_IsAborted = false; }
  void OnAbort() override { m_IsAborted = true; }
  void OnEnd() override
  {
    // OnEnd also follows an abort, and an aborted loop must not start its path over.
    if (m_IsAborted)
      return;
    // The target text can lead to several nodes. For each of them the path up to and including
    // this node's id is handed to the graph.
    for (const Node* target : GetCutscene()->GetGraph().CollectLinkedNodes(m_LoopTarget))
      GetCutscene()->GetGraph().ResetPath(target->m_NodeId, m_NodeId);
  }

private:
  VString m_LoopTarget;
  bool m_IsAborted = false;
};
V_DEFINE_NODE(LoopBack, Node);

class StopNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&StopNode::m_TargetNodeId>("TargetNodeId", "",
                                        "Comma separated list of ids of the target nodes to be finished / aborted");
    list.Add<&StopNode::m_Mode>(
        "Mode", "ABORT",
        "If FINSIH, the target nodes will be finished immediately and following nodes will continue to execute. If "
        "ABORT, the nodes will be aborted and following nodes will not be executed.",
        "FINISH/ABORT");
    list.SetArchiveVersion(1);
  }
  void OnStart() override
  {
    for (const VString& text : SplitString(m_TargetNodeId, ',', true))
    {
      // Declared inside the loop, so an entry that is no number can't reuse the id of the entry
      // before it.
      int nodeId = -1;
      ParseInt(text, nodeId, -1);
      if (m_Mode == Mode::Finish)
        GetCutscene()->GetGraph().FinishNodeById(nodeId);
      else
        GetCutscene()->GetGraph().AbortNode(nodeId);
    }
  }

private:
  enum class Mode : int32_t
  {
    Finish,
    Abort
  };

  VString m_TargetNodeId;
  Mode m_Mode = Mode::Abort;
};
V_DEFINE_NODE(StopNode, Node, "Stops another node");

// A comment in the graph. If it has a Length, it also works as a pause.
class CommentNode : public Node
{
  V_DECLARE_CLASS
};
V_DEFINE_NODE(CommentNode, Node);
