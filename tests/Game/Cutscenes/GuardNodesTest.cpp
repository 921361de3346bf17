/*
 * Tests the nodes that act on guards and their zones: reported threats, noises, worse senses and
 * waiting for a state of alert. Most tests call Start, which loads the house with Bill and the
 * given nodes and runs the cutscene for two frames, and then they look at the zones or at whether
 * the cutscene still runs. Two of them drive ThinkFunction by hand instead, to see the effect of
 * the nodes before a full frame passes.
 */
#include "Game/AI/Senses/AIStimulus.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/World/ConditionManager.h"
#include "tests/Support/GuardTest.h"

namespace
{
// A single long wait, so that the guard's own routine doesn't interfere during the short tests.
constexpr const char* kWaits = "<Action name=\"$wait\"><Param name=\"$duration\" value=\"60\"/></Action>";

class GuardNodesTest : public GuardTest
{
protected:
  // Starts the cutscene in the hall, where Bill stands guard.
  Cutscene& Start(const VString& nodes)
  {
    // Each call loads the house again, so a scene, zone or guard from an earlier call must not be
    // used after it.
    LoadHouse(kWaits, VString(kBill) + "<Object class='Cutscene' id='20' key='scene'>" + nodes + "</Object>");
    Cutscene& cutscene = *Find<Cutscene>("scene");
    // A cutscene does nothing in its first frame, so it gets some frames before the start.
    RunFrames(2);
    cutscene.Start();
    RunFrames(2);
    return cutscene;
  }
};
}

TEST_F(GuardNodesTest, GuardsLearnWhereTheIntruderWasAndForgetIt)
{
  Start("<LastKnownPositionNode nodeId='1' engineObjectID='Marker:300,200,0'/>");
  // Belongs to the house loaded above. The loop asks for the zone again after each Start.
  const AIZoneTargetInfo& info = GetAIZone("hall").reportedThreat;
  EXPECT_EQ(info.lkpSourceType, kAILKPSourceType_Avatar);
  EXPECT_EQ(info.threatPosition, hkvVec3(300, 200, 0));

  // Two ways to forget: the same node without a position, and a reset. Through ands='1' they run
  // after node 1 has reported the threat.
  for (const char* forget : {"<LastKnownPositionNode nodeId='2' ands='1'/>", "<ResetAiNode nodeId='2' ands='1'/>"})
  {
    Start(VString("<LastKnownPositionNode nodeId='1' engineObjectID='Marker:300,200,0'/>") + forget);
    RunFrames(3);
    EXPECT_EQ(GetAIZone("hall").reportedThreat.lkpSourceType, kAILKPSourceType_Invalid) << forget;
  }
}

TEST_F(GuardNodesTest, ANoiseComesFromItsSourceAlsoWithoutAMesh)
{
  LoadHouse(kWaits, VString(kBill) +
                        "<Object class='VisBaseEntity_cl' id='21' key='switch' pos='300/200/100'/>"
                        "<Object class='Cutscene' id='20' key='scene'><AiStimulusNode nodeId='1' "
                        "engineObjectID='switch' Stimulus='SuspiciousNoise'/></Object>");
  Cutscene& cutscene = *Find<Cutscene>("scene");
  cutscene.Start();
  // Called directly instead of running a frame, so that the noise is examined before anything else
  // can deal with it.
  cutscene.ThinkFunction();
  ASSERT_EQ(AIStimulusMgr::GetActive().size(), 1u);
  EXPECT_EQ(AIStimulusMgr::GetActive().front()->position, hkvVec3(300, 200, 100));
}

TEST_F(GuardNodesTest, ZonesSeeBadlyOnlyDuringTheNode)
{
  Start("<AiZoneSensorModificationNode nodeId='1' Length='0.5' ZoneName='hall' SensorModificationName='dark'/>");
  EXPECT_TRUE(AIZoneMgr::Get()->FindActiveZone("hall")->GetSensorModification());
  // Longer than the 0.5 seconds of the node, after which the zone must see normally again.
  RunSeconds(1.0f);
  EXPECT_FALSE(AIZoneMgr::Get()->FindActiveZone("hall")->GetSensorModification());
}

// A lesson waits for calm and for its turn, and doesn't keep others from their turn meanwhile.
TEST_F(GuardNodesTest, AwarenessIsAwaited)
{
  // The hall is calm, so waiting for NORMAL is over within the two frames of Start, while waiting
  // for HOSTILE goes on.
  EXPECT_FALSE(Start("<AiAwarenessStateNode nodeId='1' TargetStageState='NORMAL'/>").IsRunning());
  EXPECT_TRUE(Start("<AiAwarenessStateNode nodeId='1' TargetStageState='HOSTILE'/>").IsRunning());
  EXPECT_FALSE(Start("<AiAwarenessStateNode nodeId='1' TargetStageState='HOSTILE' StageName='porches'/>").IsRunning());

  // An alarmed guard who is too far away to move can't calm down, so nobody waits for him.
  Cutscene& scene = Start("<AiAwarenessStateNode nodeId='1'/>");
  // Makes the porch the current zone, which leaves Bill in the hall too far away to move.
  ZoneSceneManager::Get()->EnterZone(&GetZone("porch"));
  GetKnowledge(GetGuard("bill")).state.type = kAIStateType_Hostile;
  scene.Start();
  // Runs the cutscene alone. In full frames the guard's AI could change the state that was just
  // set.
  for (int i = 0; i < 3; ++i)
    scene.ThinkFunction();
  // Shows that the hall is still alarmed. Otherwise the cutscene might have ended simply because
  // calm had returned.
  ASSERT_EQ(AIZoneMgr::Get()->FindActiveZone("hall")->GetAlertLevel(), kAIAlertLevel_Hostile);
  EXPECT_FALSE(scene.IsRunning());
}
