#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Game/App/TextHelpers.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Cutscenes/CutsceneProfiling.h"
#include "Game/Cutscenes/Node.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <utility>

// Nodes

std::vector<Node*> Cutscene::GetNodes() const
{
  std::vector<Node*> nodes;
  for (IVObjectComponent* component : GetComponents())
  {
    if (Node* node = VCast<Node>(component))
      nodes.push_back(node);
  }
  return nodes;
}

Node* Cutscene::FindNode(int32_t nodeId) const
{
  const std::vector<Node*> nodes = GetNodes();
  const auto found = std::ranges::find(nodes, nodeId, &Node::m_NodeId);
  return nodeId == -1 || found == nodes.end() ? nullptr : *found;
}

bool Cutscene::HasNodeOfClass(std::string_view className) const
{
  return std::ranges::any_of(GetNodes(),
                             [&](const Node* node) { return node->GetTypeId()->GetClassName() == className; });
}

bool Cutscene::HasStartLoadingScreenFadeNode() const
{
  return !m_HasPlayed && HasNodeOfClass("StartLoadingScreenFadeNode");
}

// Links

static bool IsLinkedTo(const std::vector<NodeLink>& links, const Node* node)
{
  return std::ranges::find(links, node, &NodeLink::node) != links.end();
}

std::vector<NodeLink> Cutscene::ParseLinks(const VString& text) const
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

std::vector<Node*> Cutscene::CollectLinkedNodes(const VString& linkText) const
{
  std::vector<Node*> nodes;
  for (const NodeLink& link : ParseLinks(linkText))
    nodes.push_back(link.node);
  return nodes;
}

// Adds the nodes that the text names, those that their texts name, and so on.
void Cutscene::CollectGroup(const Node& node, VString Node::*linkText, std::vector<Node*>& group) const
{
  for (Node* member : CollectLinkedNodes(node.*linkText))
  {
    if (std::ranges::find(group, member) != group.end())
      continue;
    group.push_back(member);
    CollectGroup(*member, linkText, group);
  }
}

void Cutscene::AddSuccessor(const std::vector<NodeLink>& predecessors, Node* node)
{
  for (const NodeLink& link : predecessors)
  {
    std::vector<Node*>& successors = link.node->m_Successors;
    if (std::ranges::find(successors, node) == successors.end())
      successors.push_back(node);
  }
}

void Cutscene::RebuildNodeLinks()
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
    std::erase(node->m_StartGroup, node);
    std::erase(node->m_EndGroup, node);
  }
  // Levels written by hand name a link only at the node where it ends.
  for (Node* node : GetNodes())
  {
    AddSuccessor(node->m_AndLinks, node);
    AddSuccessor(node->m_OrLinks, node);
  }
  m_AreLinksBuilt = true;
}

// Lists

void Cutscene::MoveNode(Node& node, NodeState state)
{
  const auto getList = [this](NodeState of) {
    return of == NodeState::Pending    ? &m_Pending
           : of == NodeState::Running  ? &m_Running
           : of == NodeState::Finished ? &m_Finished
                                       : nullptr;
  };
  const NodeState previous = std::exchange(node.m_State, state);
  if (previous == state)
    return;
  if (std::vector<Node*>* list = getList(previous))
    std::erase(*list, &node);
  if (std::vector<Node*>* list = getList(state))
    list->push_back(&node);
}

void Cutscene::ClearNodeLists()
{
  for (Node* node : GetNodes())
  {
    MoveNode(*node, NodeState::Idle);
    node->m_EmittedChannels.clear();
  }
}

void Cutscene::ResetNodeLists()
{
  ClearNodeLists();
  for (Node* node : GetNodes())
    MoveNode(*node, NodeState::Pending);
}

void Cutscene::ForgetNode(Node& node)
{
  const bool wasRunning = node.IsRunning();
  MoveNode(node, NodeState::Idle);
  if (wasRunning)
    node.OnEnd();
  for (Node* other : GetNodes())
  {
    const auto isGone = [&](const NodeLink& link) { return link.node == &node; };
    std::erase_if(other->m_AndLinks, isGone);
    std::erase_if(other->m_OrLinks, isGone);
    for (std::vector<Node*>* list : {&other->m_Successors, &other->m_StartGroup, &other->m_EndGroup})
      std::erase(*list, &node);
  }
}

// Whether a node may start. One that can never start any more is aborted

static bool HasEmitted(const std::vector<VString>& channels, const VString& channel)
{
  return !channel.IsEmpty() && std::ranges::find(channels, channel) != channels.end();
}

static bool HasFinishedWith(const NodeLink& link, NodeState state)
{
  return state == NodeState::Finished && (link.channel.IsEmpty() || link.channel == link.node->GetOutcomeChannel());
}

bool Cutscene::CheckPredecessors(Node& node, bool withGroup)
{
  // An emitted channel opens the way at once, whatever else the node waits for.
  for (const NodeLink& link : node.m_AndLinks)
  {
    if (HasEmitted(link.node->m_EmittedChannels, link.channel))
      return true;
    if (link.node->m_State != NodeState::Finished)
      return false;
    if (HasFinishedWith(link, link.node->m_State))
      continue;
    AbortNode(node);
    return false;
  }
  const auto isReady = [this](Node* member) { return CheckPredecessors(*member, false); };
  if (withGroup && !std::ranges::all_of(std::vector(node.m_StartGroup), isReady))
    return false;
  return node.m_OrLinks.empty() || CheckOrLinks(node);
}

bool Cutscene::CheckOrLinks(Node& node)
{
  size_t otherOutcomes = 0;
  for (const NodeLink& link : node.m_OrLinks)
  {
    if (HasFinishedWith(link, link.node->m_State) || HasEmitted(link.node->m_EmittedChannels, link.channel))
      return true;
    otherOutcomes += link.node->m_State == NodeState::Finished ? 1 : 0;
  }
  if (otherOutcomes == node.m_OrLinks.size())
    AbortNode(node);
  return false;
}

// Changes of one node

void Cutscene::StartNode(Node* node)
{
  if (!m_IsRunning)
    return;
  MoveNode(*node, NodeState::Running);
  m_HasNewNodes = true;
  node->m_RemainingTime = node->m_Length;
  node->m_OutcomeChannel = "";
  node->m_LastError = "";
  if (node->m_DebugSkip)
    return;
  node->m_CachedObject = nullptr;
  node->OnStart();
}

void Cutscene::FinishNode(Node* node, bool isRecorded)
{
  const bool wasRunning = node->IsRunning();
  if (isRecorded)
    MoveNode(*node, NodeState::Finished);
  else if (wasRunning)
    MoveNode(*node, NodeState::Idle);
  if (wasRunning && !node->m_DebugSkip)
    node->OnEnd();
}

void Cutscene::AbortNode(Node& node)
{
  if (node.m_State == NodeState::Pending)
    MoveNode(node, NodeState::Idle);
  if (node.IsRunning() && !node.m_DebugSkip)
    node.OnAbort();
  FinishNode(&node, false);
}

void Cutscene::AbortNode(int32_t nodeId)
{
  if (Node* node = FindNode(nodeId))
    AbortNode(*node);
}

void Cutscene::FinishNodeById(int32_t nodeId)
{
  Node* node = FindNode(nodeId);
  if (node && node->m_State != NodeState::Finished)
    FinishNode(node, true);
}

void Cutscene::ResetPath(int32_t firstNodeId, int32_t lastNodeId)
{
  std::vector<Node*> visited;
  ResetPath(FindNode(firstNodeId), lastNodeId, visited);
}

void Cutscene::ResetPath(Node* node, int32_t lastNodeId, std::vector<Node*>& visited)
{
  if (!node || std::ranges::find(visited, node) != visited.end())
    return;
  visited.push_back(node);
  if (node->IsRunning())
    FinishNode(node, true);
  MoveNode(*node, NodeState::Pending);
  if (node->m_NodeId == lastNodeId)
    return;
  for (const std::vector<Node*>* next : {&node->m_Successors, &node->m_StartGroup})
  {
    for (Node* successor : std::vector(*next))
      ResetPath(successor, lastNodeId, visited);
  }
}

// Steps of a frame. The callbacks of nodes may change the lists, so the steps walk over copies

void Cutscene::StartPendingNodes()
{
  const VProfilingScope profiling(g_CutsceneProfiling.checkPredecessors);
  bool isRepeated = true;
  while (std::exchange(isRepeated, false))
  {
    for (Node* node : std::vector(m_Pending))
    {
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

bool Cutscene::StepFirstFrame()
{
  if (!m_Awaited.IsEmpty())
  {
    AskActors();  // again: those whose zone was still loading have not heard it
    return false;
  }
  ResumeNodes();
  StartPendingNodes();
  return true;
}

// The running nodes before the first step are those that a saved game has restored.
void Cutscene::ResumeNodes()
{
  if (std::exchange(m_IsFirstStepDone, true))
    return;
  for (Node* node : std::vector(m_Running))
  {
    if (node->IsRunning() && !node->m_DebugSkip && ActsAfterStart(*node))
      node->OnResume();
  }
}

void Cutscene::StepNodes()
{
  m_IsAvatarPreparationPending = false;
  m_IsSkipping = VaelGame::Get()->m_SkipRequest != SkipRequest::None && IsInputLocked();

  std::vector<Node*> finished;
  {
    const VProfilingScope profiling(g_CutsceneProfiling.execEachFrame);
    const float seconds = Vision::GetTimer()->GetTimeDifference();
    for (Node* node : std::vector(m_Running))
    {
      if (StepNode(*node, seconds))
        finished.push_back(node);
    }
  }
  const auto isStillBusy = [finished](Node* member) {
    return member->m_State == NodeState::Pending ||
           (member->IsRunning() && std::ranges::find(finished, member) == finished.end());
  };
  std::erase_if(finished, [&](const Node* node) { return std::ranges::any_of(node->m_EndGroup, isStillBusy); });
  if (finished.empty() && !m_WereChannelsEmitted)
    return;
  for (Node* node : finished)
  {
    if (node->IsRunning())
      FinishNode(node, true);
  }
  StartPendingNodes();
}

// Returns true if the node has finished.
bool Cutscene::StepNode(Node& node, float seconds)
{
  if (!node.IsRunning())
    return false;
  if (!node.m_DebugSkip)
    node.ExecEachFrame();
  if (node.m_RemainingTime > 0.0f)
    node.m_RemainingTime = m_IsSkipping ? 0.0f : std::max(0.0f, node.m_RemainingTime - seconds);
  return node.IsRunning() && node.IsFinished();
}

void Cutscene::AbortRunningNodes()
{
  ResumeNodes();  // so that they have what their end takes back
  while (!m_Running.empty())
  {
    Node& node = *m_Running.back();
    MoveNode(node, NodeState::Finished);  // first: the node may itself cancel the cutscene
    if (node.m_DebugSkip)
      continue;
    node.OnAbort();
    node.OnEnd();
  }
}

void Cutscene::ForgetEmittedChannels()
{
  if (!std::exchange(m_WereChannelsEmitted, false))
    return;
  for (Node* node : GetNodes())
    node->m_EmittedChannels.clear();
}
