/*
 * Tests the nodes that decide how a cutscene goes on: comparisons, waits, random choices, flags
 * and calls of other cutscenes. Where the decision is a channel, the tests read it from node 1
 * while the cutscene still exists. Where it is about which nodes run, ProbeNodes behind the tested
 * nodes show it in the shared log.
 */
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/World/ConditionManager.h"
#include "tests/Game/Cutscenes/CutsceneTest.h"

namespace
{
class FlowNodesTest : public CutsceneTest
{
protected:
  // Runs the first node, and returns the channel with which it finishes.
  VString GetOutcome(const VString& nodes, const VString& properties = "")
  {
    // Node 99 doesn't finish by itself, so the cutscene is still there when the outcome is read.
    // The node under test must have the id 1.
    Cutscene* cutscene = StartCutscene(nodes + "<ProbeNode nodeId='99' Length='-1'/>", properties);
    RunSeconds(0.5f);
    const VString outcome = cutscene->GetGraph().FindNode(1)->GetOutcomeChannel();
    cutscene->DisposeObject();
    return outcome;
  }
};
}

TEST_F(FlowNodesTest, FinishWithWhatTheyFindOut)
{
  // The distance of 300 to the stone matters below: Distance='301' is enough, and the default
  // distance is not.
  Spawn("VisBaseEntity_cl", {300, 0, 0})->SetObjectKey("far");
  Spawn("VisBaseEntity_cl", {0, 0, 0})->SetObjectKey("stone");
  // Written in another case than in the table, because flag names ignore case. Parameter values
  // don't: 'Nell' is not 'nell'.
  ConditionManager::GetSceneConditionManager()->SetFlag("Lit");
  const VString params = "<P n='Params' v='count=10;open=TRUE;name=nell'/>";
  // Without a CompareType, values are compared as text, so "10" is less than "2", while as numbers
  // 10 is greater. As booleans, 10 and 2 are equal because both count as true. The marker at
  // 0,5,80 is 5 away from the stone in the plane and 80 above it, so it is close with a MaxZ of
  // 100 but not with 50.
  const struct
  {
    // Class and attributes; the loop adds the brackets and the id.
    const char* node;
    // Empty if the node has no outcome after half a second, for instance because it still waits.
    const char* outcome;
  } cases[] = {
      {"IfNode Flag='lit'", "unset"},
      {"IfNode Flag='LIT' Scope='SCENE'", "set"},
      {"IfNode Flag='LIT' Scope='STAGE'", "set"},  // without a zone, this uses the flags of the scene
      {"IfNode Flag='lit' Scope='ROOT_CUTSCENE'", "unset"},
      {"IfNode", "unset"},
      {"IfParamNode ParamName='name' Value='nell'", "true"},
      {"IfParamNode ParamName='name' Value='Nell'", "false"},
      {"IfParamNode ParamName='count' Value='2' Operator='&lt;'", "true"},
      {"IfParamNode ParamName='count' Value='2' Operator='&gt;' CompareType='Number'", "true"},
      {"IfParamNode ParamName='count' Value='2' CompareType='Boolean'", "true"},
      {"IfParamNode ParamName='open' Value='0' Operator='!=' CompareType='Boolean'", "true"},
      {"IfParamNode ParamName='nobody' Value='x' CompareType='Number' Operator='&gt;='", "false"},
      {"IfParamNode ParamName='name' Value='x' CompareType='Number' Operator='&gt;'", "true"},
      {"IfPropertyNode Property='ObjectKey' engineObjectID='stone'", "false"},
      {"IfPropertyNode Property='m_IsVisible' Value='true' engineObjectID='trigger'", "true"},
      {"IfPropertyNode Property='ModelFile' engineObjectID='stone'", "true"},
      {"IfPropertyNode Property='ModelFile' engineObjectID='nobody'", "false"},
      {"IfMovementTypeNode engineObjectID='nobody'", ""},
      {"CheckDistanceNode engineObjectID='stone' Target='far'", "false"},
      {"CheckDistanceNode engineObjectID='stone' Target='far' Distance='301'", "true"},
      {"CheckDistanceNode engineObjectID='stone' Target='nobody'", ""},
      {"CountNode", "none"},
      {"WaitUntilTargetIsCloseNode engineObjectID='stone' Target='far'", ""},
      {"WaitUntilTargetIsCloseNode engineObjectID='stone' Target='far' Length='0.1'", "Timeout"},
      {"WaitUntilTargetIsCloseNode engineObjectID='stone' Target='far' WaitUntilNotClose='TRUE'", "NotClose"},
      {"WaitUntilTargetIsCloseNode engineObjectID='stone' Target='Marker:0,5,80' OnlyXYDistance='TRUE' MaxZ='100'",
       "Close"},
      {"WaitUntilTargetIsCloseNode engineObjectID='stone' Target='Marker:0,5,80' OnlyXYDistance='TRUE' MaxZ='50'", ""},
      {"RandomNode Outcomes='only'", "only"},
      {"RandomNode", ""},
      {"QuicktimeNode Button='use' Length='0.1'", "None"},
  };
  // Some cases refer to it, so it must exist before the loop.
  Spawn("VaelTrigger")->SetObjectKey("trigger");
  for (const auto& test : cases)
    EXPECT_EQ(GetOutcome(VString("<") + test.node + " nodeId='1'/>", params), test.outcome) << test.node;
}

TEST_F(FlowNodesTest, SetAndAwaitFlags)
{
  // Node 1 waits for its flag, node 3 gives up after 0.2 seconds and lets node 4 run, and node 5
  // stops its path, so node 6 never starts. Node 8 chooses between two equal names, which makes
  // its random result certain.
  Cutscene* cutscene = StartCutscene(
      "<ConditionNode nodeId='1' Flag='Open' Mode='block until available' ConsumeFlag='TRUE'/><ProbeNode nodeId='2' "
      "ands='1'/>"
      "<ConditionNode nodeId='3' Flag='never' Mode='block until available' Length='0.2'/><ProbeNode nodeId='4' "
      "ands='3'/>"
      "<ConditionNode nodeId='5' Flag='never' Mode='abort this path'/><ProbeNode nodeId='6' ands='5'/>"
      "<ConditionSetOnEndOrAbortNode nodeId='7' Flag='over' Length='-1'/>"
      "<RandomSetConditionNode nodeId='8' Flags='a,a' Scope='GLOBAL'/>");
  RunSeconds(0.3f);
  EXPECT_EQ(ProbeNode::s_Log, "+4 -4 ");
  EXPECT_TRUE(m_Globals->IsFlagSet("a"));
  // Sets the flag that node 1 waits for, again in another case. With ConsumeFlag the node clears
  // it as it goes on, which is checked below.
  cutscene->SetFlag("open");
  RunFrames(2);
  EXPECT_EQ(ProbeNode::s_Log, "+4 -4 +2 -2 ");
  EXPECT_FALSE(cutscene->IsFlagSet("open"));
  EXPECT_FALSE(cutscene->IsFlagSet("over"));
  // Node 7 has no end of its own, so cancelling is what makes it set its flag.
  cutscene->Cancel();
  EXPECT_TRUE(cutscene->IsFlagSet("over"));
}

TEST_F(FlowNodesTest, NeverRepeatAnOutcomeIfToldSo)
{
  // Node 9 gives the first start, since node 2 can't run before node 1 has finished. From then on
  // node 2 starts node 1 again.
  Cutscene* cutscene = StartCutscene(
      "<RandomNode nodeId='1' ors='2,9' Outcomes='a,b,c' AllowSameOutcomeTwice='FALSE'/>"
      "<LoopBack nodeId='2' ands='1' LoopTarget='1'/><CommentNode nodeId='9'/>");
  VString previous;
  for (int i = 0; i < 50; ++i)
  {
    // Each round must contain exactly one new choice. With none the outcome would be the previous
    // one, and with two it could come back to it, as in a, b, a.
    RunFrames(2);
    const VString outcome = cutscene->GetGraph().FindNode(1)->GetOutcomeChannel();
    EXPECT_NE(outcome, previous);
    previous = outcome;
  }
}

TEST_F(FlowNodesTest, PassParametersOnToSubCutscenes)
{
  // The sub-cutscene doesn't end by itself, so the copy is still running when its parent is
  // cancelled.
  LoadObjects("<Object class='Cutscene' id='5' key='sub'><ProbeNode nodeId='7' Length='-1'/></Object>");
  Cutscene* cutscene = StartCutscene(
      "<StartCutsceneNode nodeId='1' engineObjectID='sub' Param2='Param1' Params='Param2=x;who=Param1;DrainLength=9'/>"
      "<ProbeNode nodeId='2' ands='1'/>",
      "<P n='Params' v='Param1=stone;DrainLength=4'/>");
  RunFrames(4);
  Cutscene* copy = GetAllCutscenes().back();
  // The attribute Param2 names Param1 of the caller, whose value is "stone", and it wins over
  // Param2=x in Params.
  EXPECT_EQ(copy->GetParam(2), "stone");
  // A value that names a parameter of the caller is replaced by that parameter's value.
  EXPECT_EQ(copy->GetParameterMap()["who"], "stone");
  // The caller's own DrainLength of 4 wins over the 9 that the node gives.
  EXPECT_EQ(copy->GetParameterMap()["DrainLength"], "4");
  EXPECT_EQ(copy->GetRootCutscene(), cutscene);
  cutscene->Cancel();
  // Cancelling the caller also cancels the copy. Node 2 never starts, as node 1 was still waiting
  // for the copy.
  EXPECT_EQ(ProbeNode::s_Log, "+7 x7 -7 cancelled cancelled ");
}
