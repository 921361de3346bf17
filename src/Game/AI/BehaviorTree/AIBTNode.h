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

// Where a node comes from and whom it belongs to.
struct AIBTConstructionContext
{
  AIBehaviorTree& owner;
  const char* file;  // of the subtree; only valid during construction
  int line;
  int blueprintNumber;
};

// A node in the behaviour tree of one guard. A parent ticks its children with tickChild, and aborts a child that it
// leaves while that may still be running. Main thread only.
class AIBTNode : public AIObject
{
public:
  explicit AIBTNode(const AIBTConstructionContext& context);
  virtual ~AIBTNode();  // deletes the children
  AIBTNode(const AIBTNode&) = delete;
  AIBTNode& operator=(const AIBTNode&) = delete;

  // Running
  virtual AIBTNodeStatus doExecute() = 0;  // one tick
  virtual void abort() = 0;                // stops whatever runs and returns to the initial state
  static AIBTNodeStatus tickChild(AIBTNode& child);

  // Saved games. Only a tree with the same layout can read what another has saved.
  virtual void serialize(bool saving) = 0;                        // the node's own state
  void serializeTree(bool saving);                                // of the node and all below it
  void describeLayout(AIString& layout);                          // adds the kinds of the node and all below it
  virtual const AIString& GetKind() const { return m_TypeName; }  // whoever shares it saves the same values

  // Debugging
  virtual VString debugText() { return {}; }  // one line about the node's state
  void logExecution(AIBTExecutionLogger& logger);
  void drawDebugView(float& verticalOffset);  // centimetres relative to 150 above the guard's feet

  AIContext& GetAI() const;
  AIBehaviorTree& GetOwner() const { return m_Owner; }
  int GetChildCount() const { return static_cast<int>(m_Children.size()); }
  AIBTNode& GetChild(int index) const { return *m_Children[static_cast<size_t>(index)]; }
  AIBTNodeStatus GetLastStatus() const { return m_LastStatus; }
  int GetLastFrame() const { return m_LastFrame; }  // of the game, in which the node was ticked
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
  int m_BlueprintNumber;  // the same in the trees of all guards
  AIBehaviorTree& m_Owner;
  AIVector<std::unique_ptr<AIBTNode>> m_Children;  // in the order of the file
};
