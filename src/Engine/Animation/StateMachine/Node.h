#pragma once

#include "Engine/Animation/Animation.h"
#include "Engine/Animation/Pose.h"

#include <limits>

// The nodes of an animation state machine. Requests carry no time: they take effect at once, and the clocks of nodes
// run only by the steps of GStateAdvanceTime. An instance and its nodes belong to one thread at a time.

class GStateInstance;
class GStatePlaybackRecord;

namespace gstate
{
class container;
struct Sampling;
struct Step;
struct StepMotion;

enum class NodeKind
{
  StateMachine,
  Container,  // a blend or a layer
  AnimSource,
  MaskSource,
  Parameters,
  Transition,
};

inline constexpr float kNever = std::numeric_limits<float>::infinity();

class Node : public GrannyAllocated
{
public:
  virtual ~Node() = default;
  Node(const Node&) = delete;
  Node& operator=(const Node&) = delete;

  // Tree
  NodeKind GetKind() const { return m_Kind; }
  const VString& GetName() const { return m_Name; }
  void SetName(std::string_view name) { m_Name = name; }
  container* GetParent() const { return m_Parent; }                // null for the top state machine
  bool HasPose() const { return m_Kind <= NodeKind::AnimSource; }  // only such a node can be a state
  bool IsPlaying() const { return m_IsPlaying; }  // true if every machine above the node plays or blends it

  // Returns the root motion over the range of instance time that starts at "time". A range that reaches beyond the
  // instance's clock is moved back to end there, so a caller gets the motion of the last step with a time from before
  // the advance as well as from after it. A source answers any range exactly; a container scales its last step to the
  // length. Without includeLeaving, the states that running transitions leave contribute nothing.
  GrannyRootMotion GetRootMotion(float time, float length, bool includeLeaving = true) const;

  // Playback, called by the parent
  virtual void Enter() { m_IsPlaying = true; }  // plays from clock 0; restarts a node that is playing
  virtual void Leave() { m_IsPlaying = false; }
  virtual StepMotion Advance(const Step& step);
  virtual void Sample(const Sampling& sampling, std::span<GrannyTransform> pose);
  virtual float GetRemainingSeconds() const { return kNever; }  // time until the node has ended; a loop never ends
  virtual float GetCyclesPerSecond() const { return 0.0f; }     // lets a blend keep its children in phase
  // Writes or reads the record, without entering or leaving nodes.
  virtual void ExchangePlayback(GStatePlaybackRecord& record);

protected:
  explicit Node(NodeKind kind) : m_Kind(kind) {}
  const GStateInstance* GetInstance() const;  // null outside an instance's tree
  virtual GrannyRootMotion GetPastMotion(float secondsAgo, float length, bool includeLeaving) const;

private:
  friend class container;
  friend class state_machine;
  friend class ::GStateInstance;

  NodeKind m_Kind;
  bool m_IsPlaying = false;
  container* m_Parent = nullptr;
  const GStateInstance* m_Instance = nullptr;  // set in the top state machine only
  VString m_Name;
};

// Returns the node as a state_machine, container, anim_source, mask_source, parameters or Transition, or null if the
// node is null or of another kind.
template <typename T>
T* NodeCast(Node* node)
{
  return node && T::IsKind(node->GetKind()) ? static_cast<T*>(node) : nullptr;
}
template <typename T>
const T* NodeCast(const Node* node)
{
  return NodeCast<T>(const_cast<Node*>(node));
}

// Creates an "anim_source", a "tr_onrequest" or a "tr_onloop" (a transition that starts when its state ends). Returns
// null for other names.
std::unique_ptr<Node> CreateNode(std::string_view className);

// A node with children: a state machine, a blend or a layer.
class container : public Node
{
public:
  static bool IsKind(NodeKind kind) { return kind == NodeKind::StateMachine || kind == NodeKind::Container; }

  // The transitions of a state machine do not count as children.
  int GetChildCount() const { return static_cast<int>(m_Children.size()); }
  Node* GetChild(int index) const;                          // null outside the range
  Node* FindChildByName(std::string_view name) const;       // the first one; ignores case
  Node* FindChildRecursively(std::string_view path) const;  // names joined by "|"; null for an empty or invalid path

  void Enter() override;
  void Leave() override;
  void ExchangePlayback(GStatePlaybackRecord& record) override;

protected:
  using Node::Node;
  Node* Adopt(std::unique_ptr<Node> child);
  StepMotion RecordMotion(const Step& step, const StepMotion& motion);  // returns the motion
  GrannyRootMotion GetPastMotion(float secondsAgo, float length, bool includeLeaving) const override;

  GrannyArray<std::unique_ptr<Node>> m_Children;

private:
  // Number of the last step in which the instance advanced this node
  unsigned m_StepNumber = 0;
  GrannyRootMotion m_StepMotion;
  GrannyRootMotion m_StepMotionWithoutLeaving;
};
}
