/*
 * Builds, ticks, saves and rebuilds the behaviour tree of one guard. Instantiate finds the
 * definition by the alias in the character definition and creates the nodes; Release undoes this,
 * and Reset does both when a file is reloaded or a saved state does not fit. Update ticks the root
 * while the nodes fill the debug record, which is then shown. Saved state travels in a block of
 * its own, so that a failed load cannot disturb what follows it in the stream.
 */
#include "Game/AI/BehaviorTree/AIBehaviorTree.h"

#include "Engine/Base/Error.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIDebug.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/Enemy/AICharacterDef.h"
#include "Game/App/DebugOutput.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <cstdlib>

static bool aibt_showExecutingSubtrees = false;
static bool aibt_showCheckedConditions = false;
static AIVector<int> g_DebugViewFilter;  // numbers of the guards that are shown; empty for all

// Life

AIBehaviorTree::AIBehaviorTree(AIContext& ai) : m_AI(ai)
{
  // This only listens for reloads. The nodes are not created until Instantiate is called.
  if (AIBTLib* library = AIBTLib::Get())
    library->GetTreeListeners().Register(this);
}

AIBehaviorTree::~AIBehaviorTree()
{
  if (AIBTLib* library = AIBTLib::Get())
    library->GetTreeListeners().Unregister(this);
  Release();
}

// Expects that no tree is present, because it overwrites m_TreeDef without unregistering from the
// old one. Reset therefore calls Release first.
void AIBehaviorTree::Instantiate()
{
  if (!m_AI.characterDef || !m_AI.zone || !AIBTLib::Get())
    return;  // a guard outside every zone does not think
  const VString& alias = m_AI.characterDef->BTAlias;
  m_Logger.SetNames(m_AI.number, alias);
  m_TreeDef = AIBTLib::Get()->FindTree(alias);
  if (!m_TreeDef)
    return;
  m_TreeDef->GetSubtreeListeners().Register(this);
  m_Root = m_TreeDef->GetRootSubtree()->Instantiate(*this);
}

// May be called repeatedly or without a tree. The definition is cleared last, since it is still
// needed for unregistering.
void AIBehaviorTree::Release()
{
  m_DebugRecord = {};  // the record points to nodes, which are deleted next
  m_Root = nullptr;
  // The next tree reports its own conditions, so the answer of the old one must not linger.
  m_KnowsConfusion = false;
  if (m_TreeDef)
    m_TreeDef->GetSubtreeListeners().Unregister(this);
  m_TreeDef = nullptr;
}

void AIBehaviorTree::OnTreeReloaded(std::string_view treeAlias)
{
  // Compares with the character definition rather than m_TreeDef, so a guard whose tree was not
  // found earlier gets it once it is loaded.
  if (m_AI.characterDef && m_AI.characterDef->BTAlias == treeAlias)
    Reset();
}

void AIBehaviorTree::OnSubtreeReloaded(std::string_view subtreeAlias)
{
  if (m_TreeDef && m_TreeDef->GetRootAlias() == subtreeAlias)
    Reset();
}

// Running

void AIBehaviorTree::Update()
{
  if (!m_Root)
    return;
  // Has to be taken out before the record is replaced on the next line. Release empties the
  // record, so these pointers never come from a tree that was released earlier.
  const AIMap<AIBTNode*, AIBTNodeStatus> previousConditions = std::move(m_DebugRecord.testedConditions);
  // The switches are copied into the record, so one that is changed during the tick takes effect
  // in the next one.
  m_DebugRecord = {aibt_showExecutingSubtrees, {}, aibt_showCheckedConditions, {}};
  const AIBTNodeStatus status = AIBTNode::tickChild(*m_Root);
  if (m_DebugRecord.showExecutingSubtrees)
    ShowExecutingSubtrees();
  if (m_DebugRecord.showTestedConditions)
    ShowTestedConditions(previousConditions);
  if (AIBTExecutionLogger::IsEnabled())
    m_Logger.LogTick(*m_Root, m_AI.knowledge->avatarAwareness);
  // A finished root is not stopped or reset here; the next Update simply ticks it again.
  if (status != AIBTNodeStatus::RUNNING && g_AIDebug.ai_debugBTEnsureNeverFinish)
    VisError_cl::Warning("[%6i] AI #%i: its BT root returned %s (it should never return anything but keep running)",
                         VaelGame::Get()->GetFrameCounter(), m_AI.number,
                         status == AIBTNodeStatus::SUCCEEDED ? "SUCCEEDED" : "FAILED");
}

void AIBehaviorTree::Abort()
{
  if (m_Root)
    m_Root->abort();
}

// Saved games. The state is stored as a separate block behind a hash of the tree's layout, because the tree files may
// have changed since the game was saved. The block is empty for a guard without a tree.

static uint32_t GetLayoutHash(AIBTNode& root)
{
  AIString layout;
  root.describeLayout(layout);
  return VHashString::GetHash(layout);
}

bool AIBehaviorTree::Serialize(bool saving)
{
  if (!saving)
    return Load();
  Save();
  return true;
}

void AIBehaviorTree::Save()
{
  // The block is written even when it is empty, because Load reads one block for each guard in any
  // case.
  VaelSaveGame block;
  if (m_Root)
  {
    // serializeTree takes no stream, so the scope directs the nodes to the block. It ends before
    // the block itself is written to the outer stream.
    const SaveStreamScope scope(block);
    uint32_t layout = GetLayoutHash(*m_Root);
    block.Exchange(layout);
    m_Root->serializeTree(true);
  }
  GetSaveStream()->WriteBlock(block);
}

bool AIBehaviorTree::Load()
{
  // Read before any check, so that the stream moves past this guard's block even if there is no
  // tree to fill.
  VaelSaveGame block = GetSaveStream()->ReadBlock();
  // Without a root there is nothing to restore, which counts as success. With a root, an empty
  // block gives false, without a warning or a Reset.
  if (!m_Root || block.GetRemaining() == 0)
    return !m_Root;
  const SaveStreamScope scope(block);
  uint32_t layout = 0;
  block.Exchange(layout);
  if (layout == GetLayoutHash(*m_Root))
    m_Root->serializeTree(false);
  // Catches two cases. After a layout mismatch the nodes' state is still unread, so something
  // remains. With a matching layout, nodes that saved 12 bytes but now read 8 leave 4 behind, and
  // nodes that read too much overrun the block.
  if (block.GetRemaining() == 0 && !block.HasOverrun())
    return true;
  VisError_cl::Warning("[AI #%i (%s)] AIBehaviorTree::Load: '%s' has changed since the game was saved; begins afresh",
                       m_AI.number, m_AI.name.AsChar(), m_AI.characterDef->BTAlias.AsChar());
  // Nodes may have taken in part of a state that does not fit, so the whole tree is built anew.
  Reset();
  return false;
}

// Debugging

void AIBehaviorTree::ShowExecutingSubtrees()
{
  VString text = "current subtrees: ";
  for (AIBTNode* subtree : m_DebugRecord.executingSubtrees)
  {
    // The separator goes in front of every entry but the first, as in "inner / outer".
    if (subtree != m_DebugRecord.executingSubtrees.front())
      text += " / ";
    text += subtree->debugText();
  }
  m_AI.debugMessages->Add(text.AsChar(), {0, 255, 0}, 0.0f);
}

// These colours differ from those of the tree view: here green means SUCCEEDED and blue means
// RUNNING.
static VColorRef GetConditionColor(AIBTNodeStatus status)
{
  switch (status)
  {
    case AIBTNodeStatus::RUNNING:
      return {0, 0, 255};
    case AIBTNodeStatus::SUCCEEDED:
      return {0, 255, 0};
    case AIBTNodeStatus::FAILED:
      return {255, 0, 0};
  }
  return {0, 0, 0, 0};
}

// Shows the tested conditions, and for some seconds also those that are not tested any more.
void AIBehaviorTree::ShowTestedConditions(const AIMap<AIBTNode*, AIBTNodeStatus>& previousConditions)
{
  constexpr float kDisplayTime = 4.0f;
  const auto show = [this](AIBTNode* node, AIBTNodeStatus status, float seconds) {
    m_AI.debugMessages->Add(FormatString("Cnd: %s", node->debugText().AsChar()).AsChar(), GetConditionColor(status),
                            seconds);
  };
  m_AI.debugMessages->Add("----------------------------------------", {255, 255, 255}, 0.0f);
  for (const auto& [node, status] : m_DebugRecord.testedConditions)
    show(node, status, 0.0f);
  for (const auto& [node, status] : previousConditions)
    if (!m_DebugRecord.testedConditions.contains(node))
      show(node, status, kDisplayTime);
}

void AIBehaviorTree::DrawDebugView()
{
  // True when the guard's number is not in the list. That holds for every guard while the list is
  // empty, so the next line checks for an empty list as well.
  const bool isFiltered = std::ranges::find(g_DebugViewFilter, m_AI.number) == g_DebugViewFilter.end();
  if (!m_Root || (!g_DebugViewFilter.empty() && isFiltered))
    return;
  float verticalOffset = g_AIDebug.ai_showBT_zOffset;
  m_Root->drawDebugView(verticalOffset);
}

static void SetDebugViewFilter(const ConsoleArgs& args)
{
  // Argument 0 is the name of the command, so a count below 2 means that no number was given.
  if (args.GetCount() < 2)
  {
    const char* name = args.GetString(0);
    DebugPrint("usage: %s <unique AI ID> <unique AI ID> <unique AI ID> ...\n", name);
    DebugPrint("example: %s 4 9 13\n", name);
    DebugPrint("to disable all filtered IDs use: %s -1\n", name);
    DebugPrint("currently set filter IDs:\n");
    if (g_DebugViewFilter.empty())
      DebugPrint("  (none)\n");
    for (int number : g_DebugViewFilter)
      DebugPrint("  %i\n", number);
    return;
  }
  g_DebugViewFilter.clear();
  // A single -1 leaves the list empty, which shows all guards again. For "4 9 13" the count is 4
  // and the loop takes the arguments 1 to 3.
  const bool isCleared = args.GetCount() == 2 && std::atoi(args.GetString(1)) == -1;
  VString text = "the following unique AI IDs are now set:\n";
  for (int i = 1; i < args.GetCount() && !isCleared; ++i)
  {
    g_DebugViewFilter.push_back(std::atoi(args.GetString(i)));
    text += FormatString(" %i", g_DebugViewFilter.back());
  }
  DebugPrint("%s", text.AsChar());
}

void RegisterAIBehaviorTreeConsole()
{
  // The pointers are not kept, so nothing here can remove these console entries again.
  new ConsoleBoolVariable(aibt_showExecutingSubtrees, "aibt_showExecutingSubtrees", "");
  new ConsoleBoolVariable(aibt_showCheckedConditions, "aibt_showCheckedConditions", "");
  new ConsoleCommand("AIBT_SetDebugViewFilterUniqueIDs", "", SetDebugViewFilter);
}
