/*
 * Checks what the composite and decorator nodes do with their children, tick by tick. A scripted
 * leaf node returns results chosen by the test and writes its ticks and aborts to g_TreeLog. The
 * table tests run one guard through a tree and join the log of each tick into one string, which
 * shows order, aborts and results at once. The other tests set an event, or let several guards of
 * one zone compete for a regulator or watch a gate, where it matters who is ticked first.
 */
#include "Game/AI/BehaviorTree/AIBTNodeType.h"
#include "Game/App/TextHelpers.h"
#include "tests/Game/AI/BehaviorTree/TreeTest.h"

namespace
{
// Stands in for a real action or condition below the node that is tested. The log then shows when
// the parent ticked it, when it was left out and when it was aborted.
class ScriptedNode : public AIBTNode
{
public:
  ScriptedNode(const AIBTConstructionContext& context, const AIString& name, const AIString& results)
      : AIBTNode(context),
        m_Name(name),
        m_Results(results)
  {}
  // The place of the letter in "RSF" becomes the status, and TestMind::Tick turns a status back
  // into a letter with the same string, so both depend on the order of AIBTNodeStatus. The results
  // must not be empty, or the modulo would divide by zero. With r='RS', the third call has m_Next
  // = 2, and 2 % 2 = 0 gives R again.
  AIBTNodeStatus doExecute() override
  {
    g_TreeLog += m_Name;
    return static_cast<AIBTNodeStatus>(std::string("RSF").find(m_Results[m_Next++ % m_Results.size()]));
  }
  void abort() override { g_TreeLog += m_Name + "!"; }
  void serialize(bool) override {}

private:
  AIString m_Name;
  AIString m_Results;
  // An abort doesn't set this back, so a node that is started again goes on with its next letter.
  size_t m_Next = 0;
};
// Registered during static initialisation, before a test loads a tree. The parameters are in the
// order of the constructor: n is the name, r the results.
const auto s_ScriptedNode =
    RegisterAIBTNode<ScriptedNode>("T", 0, 0, AIBTStringParamSpec("n"), AIBTStringParamSpec("r"));

// The tree is the content of main.xml. Its expected results are separated by single spaces, and
// their number decides how many ticks are run.
struct NodeCase
{
  const char* tree;
  const char* ticks;  // results of the ticks
};
class NodesTest : public TreeTest, public testing::WithParamInterface<NodeCase>
{};

std::string Join(const std::vector<std::string>& words)
{
  std::string text;
  for (const std::string& word : words)
    text += (text.empty() ? "" : " ") + word;
  return text;
}
}

TEST_P(NodesTest, TicksAbortsAndResults)
{
  WriteTree(GetParam().tree);
  TestMind& mind = AddMind();
  std::vector<std::string> ticks;
  for (size_t i = 0; i < SplitString(GetParam().ticks, ' ').size(); ++i)
  {
    ticks.push_back(mind.Tick());
    // The clock moves after the tick, so the first tick happens at the initial time and timeouts
    // and cooldowns see one frame more in each later one.
    m_Zone->GetContext().clock += kFrameTime;
  }
  EXPECT_EQ(GetParam().ticks, Join(ticks)) << GetParam().tree;
}

// In the first case b is running after tick 1, so tick 2 goes on with b and doesn't ask a again. A
// DynamicSelector does ask again: with a='FRS', a returns R in tick 2 and b is aborted. Both
// children of the RandomSelector are called a, so the log is the same whichever is chosen. When a
// Parallel fails, it aborts all its children, even c, which wasn't ticked. A succeedLimit above
// the number of children is met once all of them have succeeded.
INSTANTIATE_TEST_SUITE_P(
    Composites, NodesTest,
    testing::Values(
        NodeCase{"<Sequence><T n='a' r='S'/><T n='b' r='RS'/><T n='c' r='S'/></Sequence>", "ab=R bc=S ab=R"},
        NodeCase{"<Sequence><T n='a' r='S'/><T n='b' r='F'/><T n='c' r='S'/></Sequence>", "ab=F ab=F"},
        NodeCase{"<StaticSelector><T n='a' r='F'/><T n='b' r='RS'/></StaticSelector>", "ab=R b=S ab=R"},
        NodeCase{"<DynamicSelector><T n='a' r='FRS'/><T n='b' r='R'/></DynamicSelector>", "ab=R ab!=R a=S ab=R"},
        NodeCase{"<DynamicSelector><T n='a' r='FS'/><T n='b' r='R'/></DynamicSelector>", "ab=R ab!=S ab=R"},
        NodeCase{"<RandomSelector><T n='a' r='RF'/><T n='a' r='RF'/></RandomSelector>", "a=R a=F a=R"},
        NodeCase{"<Parallel><T n='a' r='S'/><T n='b' r='RRS'/></Parallel>", "ab=R b=R b=S ab=R"},
        NodeCase{"<Parallel><T n='a' r='R'/><T n='b' r='F'/><T n='c' r='R'/></Parallel>", "aba!b!c!=F"},
        NodeCase{"<ParallelWithSucceedLimit succeedLimit='2'><T n='a' r='S'/><T n='b' r='S'/><T n='c' r='R'/>"
                 "</ParallelWithSucceedLimit>",
                 "abc!=S abc!=S"},
        NodeCase{"<ParallelWithSucceedLimit succeedLimit='5'><T n='a' r='S'/><T n='b' r='RS'/>"
                 "</ParallelWithSucceedLimit>",
                 "ab=R b=S"},
        NodeCase{"<ParallelWithSucceedLimit succeedLimit='0'><T n='a' r='S'/></ParallelWithSucceedLimit>", "=S =S"}));

// A loop makes one pass per tick and is running in between. With numIterations='2' and 'SFSS', the
// failure in tick 2 ends the loop, and ticks 3 and 4 count from the start again. If the minimum is
// above the maximum, the minimum counts. A timeout is checked before the child is ticked, hence a!
// without an a.
INSTANTIATE_TEST_SUITE_P(
    Decorators, NodesTest,
    testing::Values(
        NodeCase{"<ForeverDecorator><T n='a' r='RSF'/></ForeverDecorator>", "a=R a=R a=R a=R"},
        NodeCase{"<InverterDecorator><T n='a' r='RSF'/></InverterDecorator>", "a=R a=F a=S"},
        NodeCase{"<NeverFailDecorator><T n='a' r='RSF'/></NeverFailDecorator>", "a=R a=S a=S"},
        NodeCase{"<NeverSucceedDecorator><T n='a' r='RSF'/></NeverSucceedDecorator>", "a=R a=F a=F"},
        NodeCase{"<UntilFailDecorator succeedAfterwards='true'><T n='a' r='SF'/></UntilFailDecorator>", "a=R a=S"},
        NodeCase{"<UntilSucceedDecorator succeedAfterwards='false'><T n='a' r='FS'/></UntilSucceedDecorator>",
                 "a=R a=F"},
        NodeCase{"<LoopDecorator numIterations='3'><T n='a' r='S'/></LoopDecorator>", "a=R a=R a=S a=R"},
        NodeCase{"<LoopDecorator numIterations='2'><T n='a' r='SFSS'/></LoopDecorator>", "a=R a=F a=R a=S"},
        NodeCase{"<LoopDecorator numIterations='0'><T n='a' r='S'/></LoopDecorator>", "=S =S"},
        NodeCase{"<RandomLoopDecorator minIterations='3' maxIterations='1'><T n='a' r='S'/></RandomLoopDecorator>",
                 "a=R a=R a=S a=R"},
        NodeCase{"<RetryDecorator maxTries='2'><T n='a' r='F'/></RetryDecorator>", "a=R a=F a=R"},
        NodeCase{"<TimeoutDecorator seconds='0.03'><T n='a' r='R'/></TimeoutDecorator>", "a=R a=R a!=S a=R"},
        NodeCase{"<TimeoutDecorator seconds='0'><T n='a' r='R'/></TimeoutDecorator>", "a!=S a!=S"},
        NodeCase{"<RandomTimeoutDecorator minSeconds='0.03' maxSeconds='0'><T n='a' r='R'/></RandomTimeoutDecorator>",
                 "a=R a=R a!=S a=R"},
        NodeCase{"<CooldownDecorator cooldown='0.02'><T n='a' r='RS'/></CooldownDecorator>", "a=R a=S =F a=R"}));

TEST_F(TreeTest, AnEventBeginsTheBranchAgainInTheSameTick)
{
  WriteTree(
      "<ResetOnEventDecorator eventType='kAIEventType_Corpse'><Sequence><T n='a' r='S'/><T n='b' r='R'/>"
      "</Sequence></ResetOnEventDecorator>");
  TestMind& mind = AddMind();
  mind.Tick();
  EXPECT_EQ("b=R", mind.Tick());
  mind.knowledge.events[kAIEventType_Corpse] = true;
  // The running b is aborted first, then the sequence starts over at a within the same update.
  EXPECT_EQ("b!ab=R", mind.Tick());
}

TEST_F(TreeTest, ARegulatorAdmitsAsManyGuardsAsItIsMadeFor)
{
  WriteTree({{"main", "<RegulatorDecorator regulatorName='r'><T n='a' r='RRS'/></RegulatorDecorator>"}},
            "<Regulator name='r' maxEntities='2'/>");
  TestMind &first = AddMind(), &second = AddMind(), &third = AddMind();
  // The elements of a braced list are evaluated from left to right, so first is always ticked
  // before second and third. The results below depend on that order.
  const auto tickAll = [&] { return Join({first.Tick(), second.Tick(), third.Tick()}); };
  EXPECT_EQ("a=R a=R =F", tickAll());
  EXPECT_EQ("a=R a=R =F", tickAll());
  // first and second succeed and give back their places before third is ticked, so third gets in.
  // In the next round first takes the last place, and second is refused.
  EXPECT_EQ("a=S a=S a=R", tickAll());
  EXPECT_EQ("a=R =F a=R", tickAll());
  first.tree.Release();  // happens when the guard leaves the zone
  EXPECT_EQ("a=R", second.Tick());
}

TEST_F(TreeTest, GatesTellOthersThatAGuardIsInABranch)
{
  // A guard does b if somebody is in the gate already, and otherwise goes through the gate himself
  // to do a. The GateSync may stand before the gates it refers to.
  WriteTree({{"main",
              "<StaticSelector><Sequence><Condition name='$zone_gateIsOpen'><Param name='$gateName' value='g'/>"
              "</Condition><T n='b' r='R'/></Sequence>"
              "<GateDecorator gateName='g'><T n='a' r='RS'/></GateDecorator></StaticSelector>"}},
            "<GateSync name='s' gate1='g' gate2='h'/><Gate name='g'/><Gate name='h'/>");
  TestMind &first = AddMind(), &second = AddMind();
  // first finds the gate closed and enters it, so second finds it open in the same frame.
  EXPECT_EQ("a=R b=R", Join({first.Tick(), second.Tick()}));

  AIGateSyncMap& gateSyncs = m_Zone->GetContext().gateSyncs;
  const AIGateSync& gateSync = *gateSyncs["s"];
  EXPECT_TRUE(gateSync.IsInSync()) << "as of the zone's last update";
  // The state is worked out here and kept until the next refresh. Now g has one guard and h none.
  // After the abort both are empty, which counts as in sync again.
  AIGateSync::RefreshAll(gateSyncs);
  EXPECT_FALSE(gateSync.IsInSync());
  first.tree.Abort();
  AIGateSync::RefreshAll(gateSyncs);
  EXPECT_TRUE(gateSync.IsInSync());
}
