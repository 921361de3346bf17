#pragma once

#include "Engine/Base/VString.h"

#include <cstdint>
#include <string_view>
#include <vector>

class Cutscene;
class Node;
enum class NodeState : uint8_t;
struct NodeLink;

// The graph of a cutscene: which nodes wait, run and have finished, and which of them may start next. The nodes are the
// cutscene's components.
class CutsceneGraph
{
public:
  explicit CutsceneGraph(Cutscene& cutscene) : m_Cutscene(cutscene) {}

  // Nodes
  std::vector<Node*> GetNodes() const;  // in the order of the level's file
  Node* FindNode(int32_t nodeId) const;
  bool HasNodeOfClass(std::string_view className) const;
  bool HasPendingNodeOfClass(std::string_view className) const;
  std::vector<Node*> CollectLinkedNodes(const VString& linkText) const;  // the text is like "3,5:yes"
  const std::vector<Node*>& GetPendingNodes() const { return m_Pending; }
  const std::vector<Node*>& GetRunningNodes() const { return m_Running; }
  const std::vector<Node*>& GetFinishedNodes() const { return m_Finished; }

  // What nodes do to each other while the cutscene runs
  void FinishNodeById(int32_t nodeId);
  void AbortNode(int32_t nodeId);                           // the node's successors will not start
  void ResetPath(int32_t firstNodeId, int32_t lastNodeId);  // makes all nodes from the first to the last run again

  // Called by a node
  void RebuildNodeLinks();  // call this after a change of the node's links
  void OnChannelEmitted() { m_WereChannelsEmitted = true; }
  void ForgetNode(Node& node);  // called when the node is removed from the cutscene

  // Called by the cutscene
  void ForgetLinks() { m_AreLinksBuilt = false; }  // call this before the level's nodes are added
  void Start();                                    // makes all nodes pending
  void Resume();                                   // call this after ExchangeState has loaded the lists
  void ResumeNodes();  // starts the nodes of a saved game again; the first step does so at the latest
  void StepFirstFrame();
  void StepNodes();
  void ForgetEmittedChannels();  // call this at the end of a frame's step
  void AbortRunningNodes();
  void Clear();  // empties the three lists
  bool IsFirstStepDone() const { return m_IsFirstStepDone; }
  void ExchangeState();
  bool m_HasNewNodes = false;  // a node has started in this frame, other than by a loop

private:
  void MoveNode(Node& node, NodeState state);
  void ExchangeNodeList(const std::vector<Node*>& list, NodeState state);

  std::vector<NodeLink> ParseLinks(const VString& text) const;
  void CollectGroup(const Node& node, VString Node::*linkText, std::vector<Node*>& group) const;
  static void AddSuccessor(const std::vector<NodeLink>& predecessors, Node* node);

  bool CheckPredecessors(Node& node, bool withGroup);
  bool CheckOrLinks(Node& node);
  void StartNode(Node* node);
  void FinishNode(Node* node, bool isRecorded);  // only a recorded end lets the successors start
  void AbortNode(Node& node);
  void ResetPath(Node* node, int32_t lastNodeId, std::vector<Node*>& visited);
  void StartPendingNodes();
  bool StepNode(Node& node, float seconds);

  Cutscene& m_Cutscene;
  std::vector<Node*> m_Pending;  // a node is in at most one of these three lists
  std::vector<Node*> m_Running;
  std::vector<Node*> m_Finished;
  bool m_AreLinksBuilt = false;
  bool m_IsFirstStepDone = false;
  bool m_AreNodesResumed = true;
  bool m_WereChannelsEmitted = false;  // true if a node has emitted a channel in this frame
};
