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

// The behaviour tree of one guard, whose character definition names it. The tree rebuilds itself when its files are
// reloaded.
class AIBehaviorTree : public AIBTSubtreeReloadListener, public AIBTTreeReloadListener
{
public:
  // Life
  explicit AIBehaviorTree(AIContext& ai);
  ~AIBehaviorTree() override;
  void Instantiate();  // leaves the tree without a root if the guard has none
  void Release();
  void Reset()
  {
    Release();
    Instantiate();
  }

  // Running
  void Update();  // runs one tick
  void Abort();   // makes the next tick start from the beginning
  // Returns false when a loaded tree starts from the beginning, because the saved game has no tree here or one of
  // another layout.
  bool Serialize(bool saving);
  void DrawDebugView();  // draws above the guard, unless the console's filter excludes that guard

  AIContext& GetAI() const { return m_AI; }
  AIBTTreeDef* GetTreeDef() const { return m_TreeDef; }  // null while there is no tree
  AIBTNode* GetRoot() const { return m_Root.get(); }     // null while there is no tree
  AIBTDebugRecord& GetDebugRecord() { return m_DebugRecord; }
  // Called for each condition of the tree.
  void NoteCondition(std::string_view name) { m_KnowsConfusion |= name == "$ai_isConfused"; }
  // False if the tree has no branch for a confused guard.
  bool KnowsConfusion() const { return !m_Root || m_KnowsConfusion; }

  // Reloaded files
  void OnTreeReloaded(std::string_view treeAlias) override;
  void OnSubtreeReloaded(std::string_view subtreeAlias) override;

private:
  void Save();
  bool Load();
  void ShowExecutingSubtrees();
  void ShowTestedConditions(const AIMap<AIBTNode*, AIBTNodeStatus>& previousConditions);

  AIContext& m_AI;
  AIBTTreeDef* m_TreeDef = nullptr;
  AIBTDebugRecord m_DebugRecord;
  std::unique_ptr<AIBTNode> m_Root;
  bool m_KnowsConfusion = false;
  AIBTExecutionLogger m_Logger;
};

void RegisterAIBehaviorTreeConsole();
