/*
 * Checks a cutscene as a whole: what starts it, how it gives back its locks, how parameters and
 * references reach its nodes, how copies live beside their source, and what the console commands
 * do. Most tests load a small scene, run some frames and read the log of the probe nodes. Where
 * locks matter, the sum of the game's blocks is compared before and after the end.
 */
#include "Engine/Scene/Messages.h"
#include "Engine/Scene/Trigger.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/World/ObjectKinds.h"
#include "tests/Game/Cutscenes/CutsceneTest.h"

namespace
{
class CutsceneLifeTest : public CutsceneTest
{
protected:
  // Adds up the holders of every kind of block, so 0 means that nothing is blocked by anyone.
  int GetBlockCount()
  {
    int count = 0;
    for (int kind = 0; kind < kBlockKindCount; ++kind)
      count += GetGame().GetBlockCount(static_cast<BlockKind>(kind));
    return count;
  }
  // Returns the text of a node's property.
  static VString GetProperty(const Cutscene* cutscene, int nodeId, const char* name)
  {
    // The id and the property name must exist, because neither result is checked before its use.
    Node* node = cutscene->GetGraph().FindNode(nodeId);
    return node->GetVariable(name)->GetValue(*node);
  }
};
}

TEST_F(CutsceneLifeTest, StartsWhenItShould)
{
  Cutscene* cutscene = LoadCutscene("<ProbeNode nodeId='1'/>", "<P n='StartWithZoneLoaded' v='TRUE'/>");
  // Starts at about 0, 1 and 2 s give three runs within 2.5 s.
  RunSeconds(2.5f);
  EXPECT_EQ(ProbeNode::s_Log, "+1 -1 ended +1 -1 ended +1 -1 ended ");  // starts at once, then once a second
  // The three earlier runs don't count against the limit: one more run follows, and then no other
  // in the remaining time.
  cutscene->m_PlayOnlyOnce = true;
  RunSeconds(2.5f);
  EXPECT_EQ(ProbeNode::s_Log, "+1 -1 ended +1 -1 ended +1 -1 ended +1 -1 ended ");
  EXPECT_EQ(cutscene->Clone(), nullptr);

  ProbeNode::s_Log = "";
  // Without clearing both, the cutscene would refuse to start or would start by itself, and the
  // log would say nothing about the trigger.
  cutscene->m_PlayOnlyOnce = cutscene->m_StartWithZoneLoaded = false;
  // A trigger that reaches an inactive cutscene is lost, not kept: after the reactivation the log
  // shows a single run.
  SetObjectActive(cutscene, false);
  auto* source = Add<VisTriggerSourceComponent_cl>("box");
  source->LinkTo(cutscene->FindComponent<VisTriggerTargetComponent_cl>());
  source->TriggerAllTargets();
  RunFrames(2);
  EXPECT_EQ(ProbeNode::s_Log, "");
  SetObjectActive(cutscene, true);
  source->TriggerAllTargets();
  source->TriggerAllTargets();  // does nothing, because the cutscene is running
  RunFrames(2);
  EXPECT_EQ(ProbeNode::s_Log, "+1 -1 ended ");
}

TEST_F(CutsceneLifeTest, GivesControlBackHoweverItEnds)
{
  const struct
  {
    const char* story;
    // The node lasts 60 s, so only this function can end the cutscene within the test.
    void (*end)(Cutscene& cutscene);
  } cases[] = {
      {"cancelled", [](Cutscene& cutscene) { cutscene.Cancel(); }},
      {"its node removed", [](Cutscene& cutscene) { cutscene.GetGraph().FindNode(1)->DisposeObject(); }},
      {"deactivated", [](Cutscene& cutscene) { SetObjectActive(&cutscene, false); }},
      {"deleted", [](Cutscene& cutscene) { cutscene.DisposeObject(); }},
      {"zone unloaded",
       [](Cutscene&) {
         // The null object stands for the main layer, in which the test's objects live.
         ObjectCallbackData mainLayer(&g_Callbacks.OnBeforeZoneUnloaded, nullptr);
         g_Callbacks.OnBeforeZoneUnloaded.TriggerCallbacks(&mainLayer);
       }},
      {"skipped", [](Cutscene&) { VaelGame::Get()->m_SkipRequest = SkipRequest::Step; }},
  };
  for (const auto& test : cases)
  {
    Cutscene* cutscene = StartCutscene("<CinematicLockNode nodeId='1' Length='60' Borders='Do not change'/>",
                                       "<P n='LockUserInput' v='TRUE'/>");
    RunFrames(2);
    // The lock node and the cutscene's own LockUserInput both block things at this point. All of
    // it has to be gone after the end, whichever way that came.
    EXPECT_EQ(GetBlockCount(), 10) << test.story;
    EXPECT_TRUE(cutscene->GetLocks().IsInputLocked());
    test.end(*cutscene);
    RunFrames(2);
    EXPECT_EQ(GetBlockCount(), 0) << test.story;
    EXPECT_FALSE(cutscene->IsRunning()) << test.story;
    cutscene->DisposeObject();
  }
}

// Parameters

TEST_F(CutsceneLifeTest, PassesParametersToItsNodes)
{
  // NodeParams ties a property to a parameter of the cutscene by name. %3D and %3B stand for = and
  // ;, so Outcome reads the parameter "a=b" and gets "x;y". "who" is given twice and the last
  // value wins, while "rubbish" has no = and is passed over.
  Cutscene* cutscene = StartCutscene(
      "<ProbeNode nodeId='1' NodeName='Talk' NodeParams='engineObjectID=who;Outcome=a%3Db;Emits=nothing' Emits='x'/>"
      "<ProbeNode nodeId='2' Length='3'/>",
      "<P n='Params' v='who=Param2;a%3Db=x%3By;Param3=lamp;rubbish;who=guard'/>");
  EXPECT_EQ(GetProperty(cutscene, 1, "engineObjectID"), "guard");
  EXPECT_EQ(GetProperty(cutscene, 1, "Outcome"), "x;y");
  EXPECT_EQ(GetProperty(cutscene, 1, "Emits"), "");  // "", because the cutscene has no such parameter
  EXPECT_EQ(cutscene->GetParam(3), "lamp");

  const struct
  {
    // The first part may be the node's name, or its class with or without "Node"; with an id in
    // the middle it can be anything.
    const char* name;
    bool isKnown;
    int nodeId;
    // For unknown names this is a property that no case sets, so it must still be empty after the
    // refused call.
    const char* property;
  } cases[] = {
      {"Talk.Length", true, 1, "Length"},     {"Probe.Outcome", true, 1, "Outcome"},
      {"ProbeNode.Emits", true, 1, "Emits"},  {"any.2.Length", true, 2, "Length"},
      {"any.7.Length", false, 2, "Outcome"},  {"Nobody.Length", false, 2, "Outcome"},
      {"Talk.Nonsense", false, 2, "Outcome"},
  };
  for (const auto& test : cases)
  {
    EXPECT_EQ(cutscene->SetVariable(test.name, "5"), test.isKnown) << test.name;
    EXPECT_EQ(GetProperty(cutscene, test.nodeId, test.property), test.isKnown ? "5" : "") << test.name;
  }
}

TEST_F(CutsceneLifeTest, FindsTheObjectsOfItsNodes)
{
  // Each object has its own x, by which the table below recognizes it: 1 and later 3 for the
  // stone, 2 for the child and 5 for this one. The table expects that the reference "doof" finds
  // nothing although this object has that key.
  Spawn("VisBaseEntity_cl", {5, 0, 0})->SetObjectKey("doof");
  VisBaseEntity_cl* stone = Spawn("VisBaseEntity_cl", {1, 0, 0});
  stone->SetObjectKey("stone");
  Cutscene* cutscene = StartCutscene(
      "<ProbeNode nodeId='1' engineObjectID='stone' Length='9'/>"
      "<Object class='VisBaseEntity_cl' id='2' key='inside' pos='2/0/0'/>",
      "<P n='Params' v='Param1=stone'/>");
  RunFrames();
  Node& node = *cutscene->GetGraph().FindNode(1);
  EXPECT_EQ(VaelReference<VisBaseEntity_cl>::Get(node), stone);
  // The key fits, but an object of another type counts as none.
  EXPECT_EQ(VaelReference<Cutscene>::Get(node), nullptr);
  stone->DisposeObject();
  EXPECT_EQ(VaelReference<VisBaseEntity_cl>::Get(node), nullptr);  // the node doesn't refer to another object yet
  VisBaseEntity_cl* newStone = Spawn("VisBaseEntity_cl", {3, 0, 0});
  newStone->SetObjectKey("stone");
  // The node looks the key up again once its object is gone, so a new object with the same key
  // takes the place.
  EXPECT_EQ(VaelReference<VisBaseEntity_cl>::Get(node), newStone);

  const struct
  {
    const char* reference;
    // For this reason no object in the test may stand at x = 0.
    float x;  // 0 stands for no object
  } cases[] = {{"Param1", 3},       {"Param1#who", 3},
               {"Param2", 0},       {"Param7", 0},
               {"Child:inside", 2}, {"Child:#0", 2},
               {"Child:#9", 0},     {"CutsceneChild:scene,inside", 2},
               {"doof", 0},         {"", 0}};
  for (const auto& test : cases)
  {
    // Param1 leads to "stone" and so to the new stone at x = 3; what follows the # in Param1#who
    // changes nothing. After Child: the # gives an index, and 9 is beyond the only child.
    const auto* object = VaelReference<VisObject3D_cl>::Resolve(test.reference, node);
    EXPECT_EQ(object ? object->GetPosition().x : 0.0f, test.x) << test.reference;
  }
}

// Copies

TEST_F(CutsceneLifeTest, PlaysCopiesSideBySide)
{
  Cutscene* source = LoadCutscene(
      "<ProbeNode nodeId='1' Length='0.1' Curve='0,0,0,0,0,0#1,1,0,0,0,0'/>"
      "<Object class='VaelTrigger' id='2' key='inside'/>");
  const std::vector<VString> flags{"dark", "wet"};
  // The parameter with the empty value is dropped, so the map below has two entries.
  const VSmartPtr<Cutscene> first = source->SpawnWithParams({{"Param2", "stone"}, {"Param9", "x"}, {"empty", ""}});
  const VSmartPtr<Cutscene> second = source->SpawnWithParams({}, nullptr, &flags);
  ASSERT_TRUE(first && second);
  EXPECT_NE(first->GetInstanceNumber(), second->GetInstanceNumber());
  EXPECT_EQ(first->GetParam(2), "stone");
  EXPECT_EQ(first->GetParameterMap(), (CutsceneParameterMap{{"Param2", "stone"}, {"Param9", "x"}}));
  // Flags are found regardless of upper and lower case.
  EXPECT_TRUE(second->IsFlagSet("DARK"));
  // The curve runs from (0, 0) to (1, 1), so a copy that has kept it gives 0.5 in the middle.
  EXPECT_EQ(static_cast<ProbeNode*>(first->GetGraph().FindNode(1))->m_Curve->GetLookupValue(0.5f), 0.5f);
  // A copy can't be the source of further copies.
  EXPECT_EQ(first->SpawnWithParams({}), nullptr);

  // A copy and its child share their ids with the source. The qualified reference must lead back
  // to the copy, while the plain ids below still mean the source.
  for (VisTypedEngineObject_cl* object : {static_cast<VisTypedEngineObject_cl*>(second.Get()),
                                          static_cast<VisTypedEngineObject_cl*>(second->GetChild(0))})
    EXPECT_EQ(ResolveQualifiedObjectReference(FormatObjectReference(object).AsChar()), object);
  EXPECT_EQ(ResolveObjectReference("1"), source);
  EXPECT_EQ(ResolveObjectReference("2"), source->GetChild(0));

  // Only a weak pointer remains, so nothing keeps this copy after its run. The other two are held
  // by smart pointers and stay.
  const VWeakPtr<Cutscene> left = source->SpawnWithParams({}).Get();
  RunSeconds(0.2f);
  // Three runs for three copies; the source itself was never started.
  EXPECT_EQ(ProbeNode::s_Log, "+1 +1 +1 -1 ended -1 ended -1 ended ");
  EXPECT_FALSE(left);  // deleted after its run
  EXPECT_FALSE(first->IsDisposed());
}

TEST_F(CutsceneLifeTest, EndsChainsThatFeedThemselves)
{
  // Every run starts the same cutscene again, so the chain would go on for ever without a limit.
  // Within the 3 s it must stop, with one cutscene left and no lock still held.
  Cutscene* cutscene = StartCutscene(
      "<StartCutsceneNode nodeId='1' engineObjectID='scene'/>"
      "<CinematicLockNode nodeId='2' Length='0.5'/>");
  m_Errors.Forget();
  RunSeconds(3.0f);
  EXPECT_FALSE(cutscene->IsRunning());
  EXPECT_EQ(GetAllCutscenes().size(), 1u);
  EXPECT_EQ(GetBlockCount(), 0);
  EXPECT_EQ(m_Errors.GetTexts().size(), 1u);  // the warning about the chain's length
}

// Console

TEST_F(CutsceneLifeTest, RunsSingleNodesFromTheConsole)
{
  // Builds a cutscene around the single node, which exists at once and is removed after its run.
  ExecuteCommandLine("cutscene_node Condition Flag=lit Scope=SCENE");
  EXPECT_EQ(GetAllCutscenes().size(), 1u);
  RunFrames(4);
  EXPECT_TRUE(GetAllCutscenes().empty());
  ExecuteCommandLine("cutscene_node If Flag=lit ID=nobody");  // refused, because there is no such object
  ExecuteCommandLine("cutscene_node If ?");
  ExecuteCommandLine("cutscene_node Nonsense");
  EXPECT_TRUE(GetAllCutscenes().empty());

  Cutscene* cutscene = LoadCutscene("<ProbeNode nodeId='1' Length='-1'/>", "<P n='PlayOnlyOnce' v='TRUE'/>");
  RunFrames();
  ExecuteCommandLine("cutscene_start scene");
  ExecuteCommandLine("cutscene_list nodes scene all");
  ExecuteCommandLine("cutscene_cancel scene");
  // The cancelled run has used up the only one that PlayOnlyOnce allows, so this start is refused.
  ExecuteCommandLine("cutscene_start scene");
  EXPECT_FALSE(cutscene->IsRunning());
  // The command takes an instance number as well as a key, and "force" overrides the limit.
  ExecuteCommandLine(FormatString("cutscene_start %i force", cutscene->GetInstanceNumber()).AsChar());
  EXPECT_TRUE(cutscene->IsRunning());
}

TEST_F(CutsceneLifeTest, PlaysToItsEndAfterItHasSwitchedItselfOff)
{
  // Node 1 hides its own cutscene while it runs. Node 2 must still follow, but a new start is
  // refused as long as the cutscene is hidden.
  Cutscene* cutscene =
      StartCutscene("<ShowHideNode nodeId='1' engineObjectID='scene' Mode='HIDE'/><ProbeNode nodeId='2' ands='1'/>");
  RunFrames(5);
  EXPECT_EQ(ProbeNode::s_Log, "+2 -2 ended ");
  cutscene->Start();
  EXPECT_FALSE(cutscene->IsRunning());
}
