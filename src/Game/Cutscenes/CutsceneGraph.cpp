/*
 * Runs the graph of a cutscene by moving nodes between the pending, running and finished lists.
 * Links are parsed from the texts of the nodes, and must be rebuilt when those change. Starting
 * makes all nodes pending; a frame's step then executes the running nodes, ends those that are
 * done, and starts pending nodes whose conditions are now met. Changes of state go through
 * MoveNode, which keeps a node's state and the lists in agreement. After loading, running nodes
 * are resumed before they are stepped.
 */
#include "Game/Cutscenes/CutsceneGraph.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Game/App/TextHelpers.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Cutscenes/CutsceneProfiling.h"
#include "Game/Cutscenes/Node.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/World/Saves/SaveStream.h"

#include <algorithm>
#include <utility>

// Nodes

std::vector<Node*> CutsceneGraph::GetNodes() const
{
  std::vector<Node*> nodes;
  for (IVObjectComponent* component : m_Cutscene.GetComponents())
  {
    if (Node* node = VCast<Node>(component))
      nodes.push_back(node);
  }
  return nodes;
}

Node* CutsceneGraph::FindNode(int32_t nodeId) const
{
  const std::vector<Node*> nodes = GetNodes();
  const auto found = std::ranges::find(nodes, nodeId, &Node::m_NodeId);
  // -1 stands for "no node", which ParseLinks relies on for texts that aren't numbers. If an ID
  // occurs twice, the first node wins.
  return nodeId == -1 || found == nodes.end() ? nullptr : *found;
}

static bool ContainsClass(const std::vector<Node*>& nodes, std::string_view className)
{
  return std::ranges::any_of(nodes, [&](const Node* node) { return node->GetTypeId()->GetClassName() == className; });
}

bool CutsceneGraph::HasNodeOfClass(std::string_view className) const
{
  return ContainsClass(GetNodes(), className);
}

bool CutsceneGraph::HasPendingNodeOfClass(std::string_view className) const
{
  return ContainsClass(m_Pending, className);
}

// Links

static bool IsLinkedTo(const std::vector<NodeLink>& links, const Node* node)
{
  return std::ranges::find(links, node, &NodeLink::node) != links.end();
}

// "3,5:yes" gives node 3 without a channel and node 5 with the channel "yes". Unknown nodes are
// dropped, and so are repeated ones: "5:yes,5:no" keeps just "yes".
std::vector<NodeLink> CutsceneGraph::ParseLinks(const VString& text) const
{
  std::vector<NodeLink> links;
  for (const VString& entry : SplitString(text, ',', true))
  {
    const int colon = entry.Find(":");
    int nodeId = -1;
    ParseInt(colon < 0 ? entry : entry.Mid(0, colon), nodeId, -1);
    Node* node = FindNode(nodeId);
    if (node && !IsLinkedTo(links, node))
      links.push_back({node, colon < 0 ? VString() : entry.Mid(colon + 1)});
  }
  return links;
}

std::vector<Node*> CutsceneGraph::CollectLinkedNodes(const VString& linkText) const
{
  std::vector<Node*> nodes;
  for (const NodeLink& link : ParseLinks(linkText))
    nodes.push_back(link.node);
  return nodes;
}

// Adds the nodes that the node's text refers to, and recursively those that their texts refer to.
void CutsceneGraph::CollectGroup(const Node& node, VString Node::*linkText, std::vector<Node*>& group) const
{
  for (Node* member : CollectLinkedNodes(node.*linkText))
  {
    // Nodes that are already in the group aren't followed again, which ends the recursion when
    // nodes refer to each other.
    if (std::ranges::find(group, member) != group.end())
      continue;
    group.push_back(member);
    CollectGroup(*member, linkText, group);
  }
}

void CutsceneGraph::AddSuccessor(const std::vector<NodeLink>& predecessors, Node* node)
{
  for (const NodeLink& link : predecessors)
  {
    std::vector<Node*>& successors = link.node->m_Successors;
    // The link may also be written at the predecessor, and must not be entered twice.
    if (std::ranges::find(successors, node) == successors.end())
      successors.push_back(node);
  }
}

void CutsceneGraph::RebuildNodeLinks()
{
  for (Node* node : GetNodes())
  {
    node->m_AndLinks = ParseLinks(node->m_Ands);
    node->m_OrLinks = ParseLinks(node->m_Ors);
    node->m_Successors = CollectLinkedNodes(node->m_Outs);
    node->m_StartGroup.clear();
    node->m_EndGroup.clear();
    CollectGroup(*node, &Node::m_Start, node->m_StartGroup);
    CollectGroup(*node, &Node::m_End, node->m_EndGroup);
    // If 1 refers to 2 and 2 to 1, the recursion collects both for node 1. A group is meant to
    // hold the other nodes only.
    std::erase(node->m_StartGroup, node);
    std::erase(node->m_EndGroup, node);
  }
  // Hand-written levels specify a link only at the node that waits.
  for (Node* node : GetNodes())
  {
    // This needs a second loop, because the first one assigns m_Successors anew and would discard
    // what was added to a node further down the list.
    AddSuccessor(node->m_AndLinks, node);
    AddSuccessor(node->m_OrLinks, node);
  }
  m_AreLinksBuilt = true;
}

// Lists

void CutsceneGraph::MoveNode(Node& node, NodeState state)
{
  // Other states have no list, so moving a node to Idle merely removes it from its former list.
  const auto getList = [this](NodeState of) {
    return of == NodeState::Pending    ? &m_Pending
           : of == NodeState::Running  ? &m_Running
           : of == NodeState::Finished ? &m_Finished
                                       : nullptr;
  };
  // Without a change of state the node keeps its place, and isn't entered a second time.
  const NodeState previous = std::exchange(node.m_State, state);
  if (previous == state)
    return;
  if (std::vector<Node*>* list = getList(previous))
    std::erase(*list, &node);
  if (std::vector<Node*>* list = getList(state))
    list->push_back(&node);
}

void CutsceneGraph::Clear()
{
  for (Node* node : GetNodes())
  {
    // The nodes aren't told: neither OnAbort nor OnEnd is called. Use AbortRunningNodes to end
    // them properly.
    MoveNode(*node, NodeState::Idle);
    node->m_EmittedChannels.clear();
  }
}

void CutsceneGraph::Start()
{
  if (!m_AreLinksBuilt)
    RebuildNodeLinks();
  m_IsFirstStepDone = false;
  // Empties the lists first. Otherwise a node that is still pending would keep its old place
  // instead of following the order of GetNodes.
  Clear();
  for (Node* node : GetNodes())
  {
    MoveNode(*node, NodeState::Pending);
    node->m_IsRepeated = false;
  }
}

void CutsceneGraph::ForgetNode(Node& node)
{
  // Must be read before MoveNode changes the state.
  const bool wasRunning = node.IsRunning();
  MoveNode(node, NodeState::Idle);
  if (wasRunning)
    node.OnEnd();
  // Other nodes hold plain pointers to this node, which would dangle once it is deleted.
  for (Node* other : GetNodes())
  {
    const auto isGone = [&](const NodeLink& link) { return link.node == &node; };
    std::erase_if(other->m_AndLinks, isGone);
    std::erase_if(other->m_OrLinks, isGone);
    for (std::vector<Node*>* list : {&other->m_Successors, &other->m_StartGroup, &other->m_EndGroup})
      std::erase(*list, &node);
  }
}

// Conditions for starting a node. A node that can't start any more is aborted.

static bool HasEmitted(const std::vector<VString>& channels, const VString& channel)
{
  // A link without a channel is never satisfied by an emission; it waits for the end of the node.
  return !channel.IsEmpty() && std::ranges::find(channels, channel) != channels.end();
}

static bool HasFinishedWith(const NodeLink& link, NodeState state)
{
  // The link "5:yes" needs node 5 to finish with the outcome "yes"; the link "5" accepts any
  // outcome.
  return state == NodeState::Finished && (link.channel.IsEmpty() || link.channel == link.node->GetOutcomeChannel());
}

// Returns true if the node may start now. This is more than a query: it aborts a node that can't
// start any more.
bool CutsceneGraph::CheckPredecessors(Node& node, bool withGroup)
{
  // If a predecessor has emitted the channel that the node waits for, the node starts at once: neither the remaining
  // links nor the start group are checked.
  for (const NodeLink& link : node.m_AndLinks)
  {
    if (HasEmitted(link.node->m_EmittedChannels, link.channel))
      return true;
    // This also holds for an aborted predecessor: it is Idle, so the node goes on waiting.
    if (link.node->m_State != NodeState::Finished)
      return false;
    if (HasFinishedWith(link, link.node->m_State))
      continue;
    // The predecessor has finished with another outcome than the one required.
    AbortNode(node);
    return false;
  }
  // Members are checked without their own groups, or two nodes that start together would check
  // each other endlessly.
  const auto isReady = [this](Node* member) { return CheckPredecessors(*member, false); };
  // Iterates over a copy, because a check can abort a member, and that may run the member's own
  // code.
  if (withGroup && !std::ranges::all_of(std::vector(node.m_StartGroup), isReady))
    return false;
  return node.m_OrLinks.empty() || CheckOrLinks(node);
}

bool CutsceneGraph::CheckOrLinks(Node& node)
{
  size_t otherOutcomes = 0;
  for (const NodeLink& link : node.m_OrLinks)
  {
    if (HasFinishedWith(link, link.node->m_State) || HasEmitted(link.node->m_EmittedChannels, link.channel))
      return true;
    // With the links "3:yes" and "4:yes", node 3 finishing with "no" counts 1 of 2, so the node
    // still waits for 4. If 4 finishes with "no" too, the count is 2 of 2 and the node is aborted.
    otherOutcomes += link.node->m_State == NodeState::Finished ? 1 : 0;
  }
  if (otherOutcomes == node.m_OrLinks.size())
    AbortNode(node);
  return false;
}

// Changes of one node

void CutsceneGraph::StartNode(Node* node)
{
  // A node started earlier in the same pass may have ended the cutscene. The node then stays
  // pending.
  if (!m_Cutscene.IsRunning())
    return;
  MoveNode(*node, NodeState::Running);
  m_HasNewNodes = m_HasNewNodes || !node->m_IsRepeated;
  node->m_RemainingTime = node->m_Length;
  node->m_OutcomeChannel = "";
  node->m_LastError = "";
  // A skipped node counts as running without having been started; StartPendingNodes finishes it at
  // once.
  if (node->m_DebugSkip)
    return;
  node->m_CachedObject = nullptr;
  node->OnStart();
}

void CutsceneGraph::FinishNode(Node* node, bool isRecorded)
{
  // Remembers the state before the change, because OnEnd is due only for a node that ran. Changing
  // the state before OnEnd also prevents a second OnEnd if the node finishes itself there.
  const bool wasRunning = node->IsRunning();
  if (isRecorded)
    MoveNode(*node, NodeState::Finished);
  else if (wasRunning)
    MoveNode(*node, NodeState::Idle);
  if (wasRunning && !node->m_DebugSkip)
    node->OnEnd();
}

void CutsceneGraph::AbortNode(Node& node)
{
  // A pending node becomes Idle without any callback. A running one gets OnAbort and then OnEnd,
  // and a finished one stays as it is.
  if (node.m_State == NodeState::Pending)
    MoveNode(node, NodeState::Idle);
  if (node.IsRunning() && !node.m_DebugSkip)
    node.OnAbort();
  FinishNode(&node, false);
}

void CutsceneGraph::AbortNode(int32_t nodeId)
{
  if (Node* node = FindNode(nodeId))
    AbortNode(*node);
}

void CutsceneGraph::FinishNodeById(int32_t nodeId)
{
  Node* node = FindNode(nodeId);
  // A pending node can be finished too: its successors may then start although it never ran.
  if (node && node->m_State != NodeState::Finished)
    FinishNode(node, true);
}

void CutsceneGraph::ResetPath(int32_t firstNodeId, int32_t lastNodeId)
{
  std::vector<Node*> visited;
  ResetPath(FindNode(firstNodeId), lastNodeId, visited);
}

void CutsceneGraph::ResetPath(Node* node, int32_t lastNodeId, std::vector<Node*>& visited)
{
  if (!node || std::ranges::find(visited, node) != visited.end())
    return;
  // Remembering the visited nodes ends the recursion in graphs with loops.
  visited.push_back(node);
  // Lets a running node end properly before it is made pending again.
  if (node->IsRunning())
    FinishNode(node, true);
  MoveNode(*node, NodeState::Pending);
  node->m_IsRepeated = true;
  // The last node is reset itself, but not what follows it: with 1, 2, 3, 4 in a row, a reset from
  // 2 to 3 leaves 4 alone. A branch that doesn't lead to the last node is reset to its end.
  if (node->m_NodeId == lastNodeId)
    return;
  for (const std::vector<Node*>* next : {&node->m_Successors, &node->m_StartGroup})
  {
    for (Node* successor : std::vector(*next))
      ResetPath(successor, lastNodeId, visited);
  }
}

// Steps of a frame. They iterate over copies of the lists, because nodes may change the lists.

void CutsceneGraph::StartPendingNodes()
{
  const VProfilingScope profiling(g_CutsceneProfiling.checkPredecessors);
  bool isRepeated = true;
  // A skipped node finishes immediately and may release nodes that this pass has already checked,
  // so the list is checked again until no skipped node was finished.
  while (std::exchange(isRepeated, false))
  {
    for (Node* node : std::vector(m_Pending))
    {
      // The list is a copy, and a node started before this one may have aborted or finished it.
      if (node->m_State != NodeState::Pending || !CheckPredecessors(*node, true))
        continue;
      StartNode(node);
      if (!node->m_DebugSkip || !node->IsRunning())
        continue;
      FinishNode(node, true);
      isRepeated = true;
    }
  }
}

void CutsceneGraph::StepFirstFrame()
{
  m_IsFirstStepDone = true;
  StartPendingNodes();
}

void CutsceneGraph::ResumeNodes()
{
  // The flag is false only after Resume, so this happens once per loaded game.
  if (std::exchange(m_AreNodesResumed, true))
    return;
  for (Node* node : std::vector(m_Running))
  {
    if (node->IsRunning() && !node->m_DebugSkip && ActsAfterStart(*node))
      node->OnResume();
  }
}

void CutsceneGraph::StepNodes()
{
  ResumeNodes();
  std::vector<Node*> finished;
  {
    const VProfilingScope profiling(g_CutsceneProfiling.execEachFrame);
    const float seconds = Vision::GetTimer()->GetTimeDifference();
    for (Node* node : std::vector(m_Running))
    {
      // Finished nodes are just collected here, so that ending them can't affect the others before
      // these have had their turn.
      if (StepNode(*node, seconds))
        finished.push_back(node);
    }
  }
  // Captures a copy of the list on purpose: erase_if below moves the elements of the original
  // while it calls this function.
  const auto isStillBusy = [finished](Node* member) {
    return member->m_State == NodeState::Pending ||
           (member->IsRunning() && std::ranges::find(finished, member) == finished.end());
  };
  // A node waits for its end group: if 1 is done and 2 still runs, 1 is taken off the list, stays
  // running, and is examined again in the next frame.
  std::erase_if(finished, [&](const Node* node) { return std::ranges::any_of(node->m_EndGroup, isStillBusy); });
  // Without a finished node or an emitted channel, no condition can have changed through this
  // step, so the check of the pending nodes is saved.
  if (finished.empty() && !m_WereChannelsEmitted)
    return;
  for (Node* node : finished)
  {
    // The OnEnd of a node before it may already have ended this one.
    if (node->IsRunning())
      FinishNode(node, true);
  }
  StartPendingNodes();
}

// Returns true if the node has finished.
bool CutsceneGraph::StepNode(Node& node, float seconds)
{
  if (!node.IsRunning())
    return false;
  if (!node.m_DebugSkip)
    node.ExecEachFrame();
  // Skipping uses up the time at once. Otherwise it stops at zero: 0.05 seconds left in a frame of
  // 0.1 seconds give 0, not -0.05.
  if (node.m_RemainingTime > 0.0f)
    node.m_RemainingTime = m_Cutscene.IsSkipping() ? 0.0f : std::max(0.0f, node.m_RemainingTime - seconds);
  // ExecEachFrame may have ended the node itself, so its state is checked again.
  return node.IsRunning() && node.IsFinished();
}

void CutsceneGraph::AbortRunningNodes()
{
  ResumeNodes();  // nodes need the state that OnResume creates in order to end properly
  // Takes the last node anew in each round instead of iterating, because the callbacks may change
  // the list.
  while (!m_Running.empty())
  {
    Node& node = *m_Running.back();
    MoveNode(node, NodeState::Finished);  // changes the state first, because the node may cancel the cutscene itself
    if (node.m_DebugSkip)
      continue;
    node.OnAbort();
    node.OnEnd();
  }
}

void CutsceneGraph::ForgetEmittedChannels()
{
  // Emitted channels last until this call, so links can react to them only in the step of the same
  // frame.
  if (!std::exchange(m_WereChannelsEmitted, false))
    return;
  for (Node* node : GetNodes())
    node->m_EmittedChannels.clear();
}

// Saved games

void CutsceneGraph::ExchangeNodeList(const std::vector<Node*>& list, NodeState state)
{
  std::vector<int32_t> ids;
  for (const Node* node : list)
    ids.push_back(node->m_NodeId);
  // Saving and loading share this code. When loading, the list is empty after Clear, and the
  // stored count makes room for the IDs.
  ids.resize(static_cast<size_t>(GetSaveStream()->ExchangeCount(ids.size(), sizeof(int32_t))));
  for (int32_t& id : ids)
  {
    SaveGameExchangeInt(id);
    // An ID that has no node any more is read and ignored. The IDs were copied beforehand, so
    // MoveNode may change the list that was passed in.
    Node* node = GetSaveStream()->IsWriting() ? nullptr : FindNode(id);
    if (node)
      MoveNode(*node, state);
  }
}

void CutsceneGraph::ExchangeState()
{
  for (Node* node : GetNodes())
    node->SetComponentIDText(FormatString("%i", node->m_NodeId));  // the IDs must be the same before and after loading
  // Nodes that are in none of the loaded lists, such as aborted ones, thus stay Idle.
  if (!GetSaveStream()->IsWriting())
    Clear();
  // The order of the three lists is part of the saved format.
  ExchangeNodeList(m_Pending, NodeState::Pending);
  ExchangeNodeList(m_Running, NodeState::Running);
  ExchangeNodeList(m_Finished, NodeState::Finished);
}

void CutsceneGraph::Resume()
{
  // If nodes were running, the first step lies behind the cutscene; otherwise it is still to be
  // done.
  m_IsFirstStepDone = !m_Running.empty();
  m_AreNodesResumed = false;
  m_WereChannelsEmitted = true;  // so that the next step checks the pending nodes in any case
  if (!m_AreLinksBuilt)
    RebuildNodeLinks();
}
