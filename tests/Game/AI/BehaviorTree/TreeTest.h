#pragma once

#include "Game/AI/AIActionMgr.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIDebug.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/BehaviorTree/AIBehaviorTree.h"
#include "Game/AI/Enemy/AICharacterDef.h"
#include "Game/AI/World/AIZone.h"
#include "tests/Support/GameTest.h"

// The ticks of test nodes and test actions since the last call: the name of each one, followed by "!" if it was
// aborted.
inline std::string g_TreeLog;

// The AI of a guard without a body. Its tree is "test".
struct TestMind
{
  explicit TestMind(AIZone& zone)
  {
    static int s_Count = 0;
    definition.BTAlias = "test";
    context.number = s_Count++;
    context.characterDef = &definition;
    context.actionMgr = &actions;
    context.knowledge = &knowledge;
    context.zone = &zone.GetContext();
    context.debugMessages = &messages;
    tree.Instantiate();
  }

  // Runs a frame. Returns the log and the first letter of the tree's result.
  std::string Tick()
  {
    g_TreeLog.clear();
    tree.Update();
    actions.Update();
    return g_TreeLog + "=" + "RSF"[static_cast<int>(tree.GetRoot()->GetLastStatus())];
  }

  AICharacterDef definition;
  AIContext context;
  AIKnowledge knowledge;
  AIActionMgr actions{context};
  AIDebugMessageList messages{context};
  AIBehaviorTree tree{context};
};

//   WriteTree("<Sequence><T n='a' r='RS'/></Sequence>");
//   EXPECT_EQ("a=R", AddMind().Tick());
//
// The node T logs its name n, and returns the results of the letters in r, one after the other and then again from the
// start. The action "$test" does the same.
class TreeTest : public GameTest
{
protected:
  // Writes subtrees, indexed by their names. The tree starts at "main".
  void WriteTree(const std::map<std::string, std::string>& subtrees, const std::string& declarations = "")
  {
    std::string tree = "<BT root='main'>";
    for (const auto& [alias, content] : subtrees)
    {
      m_Data.Write("AIBT/" + alias + ".xml", content);
      tree += "<Subtree alias='" + alias + "' fileName='" + alias + ".xml'/>";
    }
    m_Data.Write("AIBT/test.xml", tree + "</BT>");
    m_Data.Write(kAIBTLibFile, "<BTLib><BT alias='test' fileName='test.xml'/>" + declarations + "</BTLib>");
    VString error;
    EXPECT_TRUE(AIBTLib::Get()->LoadFromFile(error)) << error.AsChar();
    m_Zone = std::make_unique<AIZone>(nullptr);
  }
  void WriteTree(const std::string& main) { WriteTree({{"main", main}}); }

  TestMind& AddMind() { return *m_Minds.emplace_back(std::make_unique<TestMind>(*m_Zone)); }

  std::unique_ptr<AIZone> m_Zone;
  std::vector<std::unique_ptr<TestMind>> m_Minds;
};
