/*
 * Tests the nodes that change the level: doors, lights, layers and sets of zones, triggers and the
 * scene itself. Tests of single objects load them directly, while those about zones first call
 * LoadHouse, which writes scene and zone files and lets the app load them. GetOutcome runs a node
 * for three frames and returns its channel; for effects that take longer, the tests start the
 * cutscene themselves. Steps within a test build on each other, since what a node did to the level
 * stays after its cutscene is gone.
 */
#include "Engine/Scene/Light.h"
#include "Game/Entities/VaelDoor.h"
#include "Game/World/Zones/StageTable.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "tests/Game/Cutscenes/CutsceneTest.h"

namespace
{
class LevelNodesTest : public CutsceneTest
{
protected:
  // Loads a house of which the player sees only the hall.
  void LoadHouse()
  {
    // The set "closed" has no members, so the hall starts without a connection to the attic, and
    // "open" joins the two. The hall's stage chooses the child layer "dark".
    m_Data.Write("House/Night.xml", R"(<Scene version="1">
      <Zone name="hall" min="0/0/0" max="100/100/100"/><Zone name="attic" min="200/0/0" max="300/100/100"/>
      <ZoneSet name="closed"/>
      <ZoneSet name="open"><Member zone="hall"/><Member zone="attic"/></ZoneSet>
      <Stage name="hall" zoneSet="closed" childLayer="dark"/><Stage name="attic" zoneSet="closed"/>
      <Objects><Object class="Avatar" id="1"><P n="StartStage" v="hall"/></Object></Objects></Scene>)");
    // A child layer is found by its name, made of the zone, "_child_" and the id. Each has a light
    // with its own id, by which IsLit tells which layer is there.
    m_Data.Write("House/hall.zone", R"(<ZoneObjects version="1">
      <Layer name="hall_child_dark"><Object class="VisLightSource_cl" id="30"/></Layer>
      <Layer name="hall_child_lit"><Object class="VisLightSource_cl" id="31"/></Layer></ZoneObjects>)");
    m_Data.Write("House/attic.zone", "<ZoneObjects version='1'/>");
    GetApp().m_NextScene = "House/Night";
    RunFrames(2);
  }
  VString GetOutcome(const VString& node)
  {
    Cutscene* cutscene = StartCutscene(node + "<ProbeNode nodeId='99' Length='-1'/>");
    RunFrames(3);
    const VString outcome = cutscene->GetGraph().FindNode(1)->GetOutcomeChannel();
    cutscene->DisposeObject();
    // Gives the disposed cutscene a frame to go away before the next one is loaded with the same
    // id and key.
    RunFrames();
    return outcome;
  }
  // Also false if there is no such object, as for a light in a layer that isn't loaded.
  static bool IsLit(int64_t id)
  {
    const auto* light = VCast<VisLightSource_cl>(VisTypedEngineObject_cl::GetObjectByUniqueID(id));
    return light && light->IsOn();
  }
};
}

TEST_F(LevelNodesTest, DoorsObeyUnlessTheyAreDisabled)
{
  LoadObjects("<Object class='VaelDoor' id='5' key='door'><P n='OpenTime' v='0.1'/></Object>");
  const VaelDoor* door = Find<VaelDoor>("door");
  EXPECT_EQ(GetOutcome("<DoorNode nodeId='1' engineObjectID='door' DoorEnabled='FALSE' Action='OPEN'/>"), "Closed");
  EXPECT_FALSE(door->Enabled);
  EXPECT_EQ(door->GetState(), DoorState::Closed);
  // Without DoorEnabled='FALSE' the node enables the door again, so this time it obeys. The 0.3
  // seconds outlast its OpenTime of 0.1.
  StartCutscene("<DoorNode nodeId='1' engineObjectID='door' Action='OPEN'/>");
  RunSeconds(0.3f);
  EXPECT_EQ(door->GetState(), DoorState::Open);
  EXPECT_EQ(GetOutcome("<DoorNode nodeId='1' engineObjectID='door'/>"), "Opened");
}

TEST_F(LevelNodesTest, LightsFollowTheirCurves)
{
  LoadObjects("<Object class='VisLightSource_cl' id='5' key='lamp'/>");
  const VisLightSource_cl* lamp = Find<VisLightSource_cl>("lamp");
  // Keys are separated by '#' and begin with time and value. R stays at 1.5, G at 0, and A falls
  // from 1 to 0 within the second.
  StartCutscene(
      "<LightColorNode nodeId='1' ObjectKey='lamp' Length='1' R='0,1.5,0,0,0,0#1,1.5,0,0,0,0' "
      "G='0,0,0,0,0,0#1,0,0,0,0,0' A='0,1,0,0,0,0#1,0,0,0,0,0'/>");
  RunSeconds(0.5f);
  EXPECT_TRUE(lamp->IsOn());
  // A is at about 0.5 by now. The tolerance allows for the exact frame in which the curve was
  // read.
  EXPECT_NEAR(lamp->GetRadius(), 500.0f, 40.0f);
  // Red is 1.5 and is cut off at 255. Blue has no curve and stays full.
  EXPECT_EQ(lamp->GetColor(), VColorRef(255, 0, 255));
  // After 1.1 seconds the node is over and A has reached 0, which leaves the lamp off.
  RunSeconds(0.6f);
  EXPECT_FALSE(lamp->IsOn());
}

TEST_F(LevelNodesTest, ZonesChangeTheirLayersAndSets)
{
  LoadHouse();
  ZoneSceneManager& zones = *ZoneSceneManager::Get();
  EXPECT_TRUE(IsLit(30) && !IsLit(31));
  // The hall is loaded and changes at once. The attic isn't, so its stage just remembers that the
  // change is pending.
  GetOutcome("<ChangeChildLayerNode nodeId='1' Zones='hall,attic' ChildId='lit'/>");
  EXPECT_TRUE(!IsLit(30) && IsLit(31));
  EXPECT_TRUE(GetStageTable().GetStage("attic")->m_IsApplyPending);

  const ZoneResource* attic = zones.FindZoneByName("attic");
  // The order of these three calls matters. The first only reports that the attic is missing, the
  // second waits until it is loaded but still reports the state it found, and the third finds
  // everything there. The unknown zone 'cellar' doesn't count as missing.
  EXPECT_EQ(GetOutcome("<EnsureLoadedLayerNode nodeId='1' Zones='hall,attic' Blocking='FALSE'/>"), "Streaming");
  EXPECT_FALSE(attic->IsFullyLoaded());
  EXPECT_EQ(GetOutcome("<EnsureLoadedLayerNode nodeId='1' Zones='hall,attic'/>"), "Streaming") << "as it was before";
  EXPECT_TRUE(attic->IsFullyLoaded());
  EXPECT_EQ(GetOutcome("<EnsureLoadedLayerNode nodeId='1' Zones='hall,attic,cellar'/>"), "Loaded");

  EXPECT_FALSE(zones.AreZonesConnected(zones.GetCurrentZone(), attic));
  GetOutcome("<ChangeZoneSetNode nodeId='1' SourceZoneSet='closed' TargetZoneSet='open'/>");
  EXPECT_TRUE(zones.AreZonesConnected(zones.GetCurrentZone(), attic));
  // Entering the stage on finish moves the player's current zone from the hall to the attic.
  GetOutcome("<ActivateDeactivateStageNode nodeId='1' StageName='attic' EnterStageOnFinish='TRUE'/>");
  EXPECT_EQ(zones.GetCurrentZone(), attic);
}

TEST_F(LevelNodesTest, ASwitchIsTriggeredEvenWhileItIsDisabled)
{
  LoadObjects(
      "<Object class='VaelTrigger' id='5' key='switch'><Trigger source='OnTriggered' to='6' target='Trigger "
      "Door'/></Object><Object class='VaelDoor' id='6' key='door'/>");
  EXPECT_EQ(GetOutcome("<TriggerObjectNode nodeId='1' engineObjectID='switch' Enable='False'/>"), "disabled");
  // Not closed is enough, because the door may still be on its way after these few frames.
  EXPECT_NE(Find<VaelDoor>("door")->GetState(), DoorState::Closed);
  // Without Enable the node leaves the switch as it is and reports its state, still disabled from
  // the step before.
  EXPECT_EQ(GetOutcome("<TriggerObjectNode nodeId='1' engineObjectID='switch' Trigger='FALSE'/>"), "disabled");
  EXPECT_EQ(GetOutcome("<TriggerObjectNode nodeId='1' engineObjectID='switch' Enable='True'/>"), "enabled");
}

TEST_F(LevelNodesTest, ANewSceneEndsTheCutscene)
{
  LoadHouse();
  // Set to 0 so that a value above it can only come from the change of scene.
  m_Globals->m_LevelResult = 0;
  m_Data.Write("House/Day.xml", "<Scene version='1'><Zone name='garden' min='0/0/0' max='9/9/9'/></Scene>");
  m_Data.Write("House/garden.zone", "<ZoneObjects version='1'/>");
  StartCutscene("<SwitchSceneNode nodeId='1' Scene='House/Day'/><ProbeNode nodeId='2' Length='-1'/>");
  RunFrames(3);
  EXPECT_EQ(GetGame().m_SceneName, "House/Day");
  // Node 2 has no end of its own, so its end and the cancelling come from leaving the scene. Only
  // the end of the log is compared.
  EXPECT_TRUE(ProbeNode::s_Log.EndsWith("-2 cancelled ")) << ProbeNode::s_Log.AsChar();
  EXPECT_GT(m_Globals->m_LevelResult, 0) << "the new level counts afresh";
}
