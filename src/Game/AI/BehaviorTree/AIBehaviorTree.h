#pragma once

#include "Game/AI/BehaviorTree/AIBTExecutionLogger.h"
#include "Game/AI/BehaviorTree/AIBTLib.h"

// What the nodes report about the current tick, for debugging.
struct AIBTDebugRecord
{
  bool showExecutingSubtrees = false;
  AIVector<AIBTNode*> executingSubtrees;  // inner ones before outer ones
  bool showTestedConditions = false;
  AIMap<AIBTNode*, AIBTNodeStatus> testedConditions;
};

// The behaviour tree of one guard. Its character definition names the tree. Rebuilds itself when the files are
// reloaded.
class AIBehaviorTree : public AIBTSubtreeReloadListener, public AIBTTreeReloadListener
{
public:
  // Life
  explicit AIBehaviorTree(AIContext& ai);
  ~AIBehaviorTree() override;
  void Instantiate();  // leaves the tree without root if there is none for the guard
  void Release();
  void Reset()
  {
    Release();
    Instantiate();
  }

  // Running
  void Update();  // one tick
  void Abort();   // the next tick starts from the beginning
  void Serialize(bool saving);
  void DrawDebugView();  // above the guard, unless the console's filter leaves that guard out

  AIContext& GetAI() const { return m_AI; }
  AIBTTreeDef* GetTreeDef() const { return m_TreeDef; }  // null while there is no tree
  AIBTNode* GetRoot() const { return m_Root.get(); }     // likewise
  AIBTDebugRecord& GetDebugRecord() { return m_DebugRecord; }

  // Reloaded files
  void OnTreeReloaded(std::string_view treeAlias) override;
  void OnSubtreeReloaded(std::string_view subtreeAlias) override;

private:
  void ShowExecutingSubtrees();
  void ShowTestedConditions(const AIMap<AIBTNode*, AIBTNodeStatus>& previousConditions);

  AIContext& m_AI;
  AIBTTreeDef* m_TreeDef = nullptr;
  AIBTDebugRecord m_DebugRecord;
  std::unique_ptr<AIBTNode> m_Root;
  AIBTExecutionLogger m_Logger;
};

void RegisterAIBehaviorTreeConsole();
