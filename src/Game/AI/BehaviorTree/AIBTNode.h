#pragma once

#include "Engine/Base/VString.h"
#include "Game/AI/local/AIMemory/AIMemAlloc.h"

#include <memory>

class AIBTExecutionLogger;
class AIBehaviorTree;
struct AIContext;

// The result of a tick.
enum class AIBTNodeStatus : int32_t
{
  RUNNING,  // to be ticked again in the next frame
  SUCCEEDED,
  FAILED
};

// Passed to the constructors of nodes: the place in the files that a node comes from, and the tree that it belongs to.
struct AIBTConstructionContext
{
  AIBehaviorTree& owner;
  const char* file;  // the subtree's file; only valid during construction
  int line;
  int blueprintNumber;
};

// A node in the behaviour tree of one guard. A parent ticks its children with tickChild. When it leaves a child that
// may still be running, it aborts that child. Main thread only.
class AIBTNode : public AIObject
{
public:
  explicit AIBTNode(const AIBTConstructionContext& context);
  virtual ~AIBTNode();  // deletes the children
  AIBTNode(const AIBTNode&) = delete;
  AIBTNode& operator=(const AIBTNode&) = delete;

  // Running
  virtual AIBTNodeStatus doExecute() = 0;  // runs one tick
  virtual void abort() = 0;                // stops whatever is running and returns to the initial state
  static AIBTNodeStatus tickChild(AIBTNode& child);

  // Saved games. A tree can only read what a tree with the same layout has saved.
  virtual void serialize(bool saving) = 0;  // the node's own state
  void serializeTree(bool saving);          // reads or writes the node and all nodes below it
  void describeLayout(AIString& layout);    // appends the kinds of the node and all nodes below it
  virtual const AIString& GetKind() const { return m_TypeName; }  // classes that save the same values may share a kind

  // Debugging
  virtual VString debugText() { return {}; }  // returns one line about the node's state
  void logExecution(AIBTExecutionLogger& logger);
  void drawDebugView(float& verticalOffset);  // offset in centimetres from a point 150 above the guard's feet

  AIContext& GetAI() const;
  AIBehaviorTree& GetOwner() const { return m_Owner; }
  int GetChildCount() const { return static_cast<int>(m_Children.size()); }
  AIBTNode& GetChild(int index) const { return *m_Children[static_cast<size_t>(index)]; }
  AIBTNodeStatus GetLastStatus() const { return m_LastStatus; }
  int GetLastFrame() const { return m_LastFrame; }  // number of the game frame in which the node was last ticked
  const AIString& GetTypeName() const { return m_TypeName; }

protected:
  void AddChild(std::unique_ptr<AIBTNode> child);
  void DeleteChildren() { m_Children.clear(); }

private:
  friend struct AIBTNodeBlueprint;

  VString Describe(const VString& name);

  AIString m_TypeName;
  AIBTNode* m_Parent = nullptr;
  int m_LastFrame = -1;
  AIBTNodeStatus m_LastStatus = AIBTNodeStatus::RUNNING;
  AIString m_DebugComment;
  int m_BlueprintNumber;  // is the same in the trees of all guards
  AIBehaviorTree& m_Owner;
  AIVector<std::unique_ptr<AIBTNode>> m_Children;  // in the order of the file
};
