/*
 * Checks in which order a cutscene starts, ends and cancels its nodes. Probe nodes write each step
 * into one static log, and the tests compare that log as text with the expected sequence. Most
 * cases are rows of a table; the remaining tests cover skipped nodes, cancelling and a wrong
 * owner.
 */
#include "tests/Game/Cutscenes/CutsceneTest.h"

// The tests in CutsceneLifeTest.cpp use this class too and rely on this definition.
V_DEFINE_NODE(ProbeNode, Node);

namespace
{
class CutsceneGraphTest : public CutsceneTest
{};
}

TEST_F(CutsceneGraphTest, StartsNodesAsTheirLinksSay)
{
  const struct
  {
    const char* story;
    // A node waits for all links in ands, but for just one in ors. A link like 1:yes means that
    // output of node 1. In the branch case node 1 gives "yes", so 2 starts; 3 and 4 wait for "no"
    // in vain, and 5 starts through its other link, node 2.
    const char* nodes;
    // In the log +1 means that node 1 starts, x1 that it is cancelled and -1 that it is over. A
    // cancelled node writes both x and -, in this order.
    const char* log;
  } cases[] = {
      {"A chain in the wrong order of the file", "<ProbeNode nodeId='2' ands='1'/><ProbeNode nodeId='1'/>",
       "+1 -1 +2 -2 ended "},
      {"Nothing to do", "", "ended "},
      {"A ring, and a node that waits for itself",
       "<ProbeNode nodeId='1' ands='2'/><ProbeNode nodeId='2' ands='1'/><ProbeNode nodeId='3' ands='3'/>", "ended "},
      {"Links to nowhere are none", "<ProbeNode nodeId='1' ands='7,x,,-1' ors='9:yes'/>", "+1 -1 ended "},
      {"Both, and one of two",
       "<ProbeNode nodeId='1'/><ProbeNode nodeId='2' Length='0.1'/>"
       "<ProbeNode nodeId='3' ands='1,2'/><ProbeNode nodeId='4' ors='1,2'/>",
       "+1 +2 -1 +4 -4 -2 +3 -3 ended "},
      {"A branch: the other way never starts",
       "<ProbeNode nodeId='1' Outcome='yes'/><ProbeNode nodeId='2' ands='1:yes'/><ProbeNode nodeId='3' ands='1:no'/>"
       "<ProbeNode nodeId='4' ors='1:no'/><ProbeNode nodeId='5' ors='1:no,2'/>",
       "+1 -1 +2 -2 +5 -5 ended "},
      {"A running node opens the way, whatever else is missing",
       "<ProbeNode nodeId='1' Length='0.1' Emits='go'/><ProbeNode nodeId='2' Length='0.2'/>"
       "<ProbeNode nodeId='3' ands='1:go,2'/><ProbeNode nodeId='4' ors='1:go'/>",
       "+1 +2 +3 +4 -3 -4 -1 -2 ended "},
      {"Nodes that start together wait for each other",
       "<ProbeNode nodeId='1' Length='0.1'/><ProbeNode nodeId='2' start='3'/><ProbeNode nodeId='3' ands='1'/>",
       "+1 -1 +2 +3 -2 -3 ended "},
      {"Nodes that end together: the first is not finished before the last",
       "<ProbeNode nodeId='1' end='2'/><ProbeNode nodeId='2' Length='0.1' end='1'/><ProbeNode nodeId='3' ands='1'/>",
       "+1 +2 -1 -2 +3 -3 ended "},
      {"A loop until its end is stopped",
       "<ProbeNode nodeId='1' ors='9,2'/><CommentNode nodeId='9'/><LoopBack nodeId='2' ands='1' LoopTarget='1:again'/>"
       "<WaitRandomNode nodeId='4' WaitMin='0.1' WaitMax='0.1'/><StopNode nodeId='5' ands='4' "
       "TargetNodeId='1,x,-1,2'/>",
       "+1 -1 +1 -1 +1 -1 ended "},
      {"A stopped node lets the path go on, or not",
       "<ProbeNode nodeId='1' Length='-1'/><ProbeNode nodeId='2' Length='-1'/>"
       "<StopNode nodeId='3' TargetNodeId='1' Mode='FINISH'/><StopNode nodeId='4' TargetNodeId='2'/>"
       "<ProbeNode nodeId='5' ands='1'/><ProbeNode nodeId='6' ands='2'/>",
       "+1 +2 -1 x2 -2 +5 -5 ended "},
  };
  for (const auto& test : cases)
  {
    // The log is static and would otherwise still hold the steps of the previous case.
    ProbeNode::s_Log = "";
    Cutscene* cutscene = StartCutscene(test.nodes);
    RunSeconds(0.5f);
    EXPECT_FALSE(cutscene->IsRunning()) << test.story;
    EXPECT_EQ(ProbeNode::s_Log, test.log) << test.story;
    cutscene->DisposeObject();
  }
}

TEST_F(CutsceneGraphTest, PassesOverNodesForDebugging)
{
  Cutscene* cutscene = LoadCutscene("<ProbeNode nodeId='1' Length='-1'/><ProbeNode nodeId='2' ands='1'/>");
  // The middle part is the node's id; the first part doesn't matter then. Node 1 would run without
  // end, but when skipped it counts as finished without a log entry, which opens the way for node
  // 2.
  cutscene->SetVariable("x.1.DebugSkip", "TRUE");
  RunFrames();
  cutscene->Start();
  RunFrames(3);
  EXPECT_EQ(ProbeNode::s_Log, "+2 -2 ended ");
}

TEST_F(CutsceneGraphTest, CancelsFromTheLastStartedToTheFirst)
{
  // There is no node 9, so the link is ignored and node 2 starts at once.
  Cutscene* cutscene = StartCutscene("<ProbeNode nodeId='1' Length='-1'/><ProbeNode nodeId='2' ands='9' Length='-1'/>");
  RunFrames(2);
  cutscene->Start();  // cancels the first run
  RunFrames(2);
  // A deleted node logs -2 without x2, and the cancel that follows passes over it.
  cutscene->GetGraph().FindNode(2)->DisposeObject();  // nodes may be deleted at any time
  cutscene->Cancel();
  // A second cancel must add nothing to the log.
  cutscene->Cancel();
  EXPECT_EQ(ProbeNode::s_Log, "+1 +2 x2 -2 x1 -1 cancelled +1 +2 -2 x1 -1 cancelled ");
}

TEST_F(CutsceneGraphTest, CancelsItself)
{
  StartCutscene("<ProbeNode nodeId='1' Length='-1'/><CancelCutsceneNode nodeId='2'/>");
  RunFrames(2);
  EXPECT_EQ(ProbeNode::s_Log, "+1 x1 -1 cancelled ");
}

TEST_F(CutsceneGraphTest, RefusesOtherOwners)
{
  VisBaseEntity_cl* stone = Spawn("VisBaseEntity_cl");
  // Drops earlier messages, so that the one counted below comes from AddComponent.
  m_Errors.Forget();
  EXPECT_FALSE(stone->AddComponent(new ProbeNode));
  ASSERT_EQ(m_Errors.GetTexts().size(), 1u);
  EXPECT_TRUE(m_Errors.GetTexts()[0].Contains("Parent entity must be of type Cutscene.\r\n"));
}
