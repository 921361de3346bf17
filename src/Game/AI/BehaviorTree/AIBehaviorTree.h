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
  // False when a loaded tree begins afresh, because that of the saved game had other nodes or was none.
  bool Serialize(bool saving);
  void DrawDebugView();  // above the guard, unless the console's filter leaves that guard out

  AIContext& GetAI() const { return m_AI; }
  AIBTTreeDef* GetTreeDef() const { return m_TreeDef; }  // null while there is no tree
  AIBTNode* GetRoot() const { return m_Root.get(); }     // likewise
  AIBTDebugRecord& GetDebugRecord() { return m_DebugRecord; }
  void NoteCondition(std::string_view name) { m_KnowsConfusion |= name == "$ai_isConfused"; }  // from each condition
  bool KnowsConfusion() const { return !m_Root || m_KnowsConfusion; }  // false: it has no branch for a confused guard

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
