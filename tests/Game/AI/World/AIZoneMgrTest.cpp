/*
 * Loads a house of three zones and checks that the AI's own zones come, run and go with them, and
 * that they keep what they know while they are away. After the constructor's frame the hall is
 * active and the attic isn't yet, so tests that need the attic call WaitForAttic first. Get also
 * finds a zone that is still being loaded, GetActive does not. Pointers into a zone end with its
 * unloading and must be fetched again.
 */
#include "Game/AI/World/AICampers.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/AIZoneMgr.h"
#include "Game/AI/World/Search/AIWaypoints.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "tests/Support/GameTest.h"

#include <gmock/gmock.h>

// Two rooms, the second of which is loaded in the background, and a cellar that is only loaded on request.
class AIZoneMgrTest : public GameTest
{
protected:
  AIZoneMgrTest()
  {
    m_Data.Write("House/Night.xml", R"(<Scene version="1">
      <Zone name="hall" min="0/0/0" max="1000/1000/300"/>
      <Zone name="attic" min="1000/0/0" max="2000/1000/300"/>
      <Zone name="cellar" min="0/0/-300" max="2000/1000/0"/>
      <ZoneSet name="open"><Member zone="hall"/><Member zone="attic"/></ZoneSet>
      <Stage name="hall" zoneSet="open"/><Stage name="attic" zoneSet="open"/>
      <Objects><Object class="VisObject3D_cl" id="1" key="avatar" pos="500/500/0"/></Objects>
    </Scene>)");
    m_Data.Write("House/hall.zone", "<ZoneObjects version='1'><Object class='AIWaypoint' id='10'/></ZoneObjects>");
    m_Data.Write("House/cellar.zone", "<ZoneObjects version='1'><Object class='AIWaypoint' id='30'/></ZoneObjects>");
    // The boxes overlap: they cover x from 1000 to 1600 and from 1300 to 1900, both with y up to
    // 500. Spot 22 is in the first, 23 in both, and 24 in neither, because its y is 700.
    m_Data.Write("House/attic.zone", R"(<ZoneObjects version="1">
      <Object class="VaelAnnotationBox" id="20" pos="1000/0/0"><P n="BoxType" v="CamperBox"/><P n="Size" v="600/500/300"/></Object>
      <Object class="VaelAnnotationBox" id="21" pos="1300/0/0"><P n="BoxType" v="CamperBox"/><P n="Size" v="600/500/300"/></Object>
      <Object class="AICamperSpot" id="22" pos="1100/100/0"/><Object class="AICamperSpot" id="23" pos="1400/100/0"/>
      <Object class="AICamperSpot" id="24" pos="1400/700/0"/>
    </ZoneObjects>)");
    // The hall's one waypoint sees and reaches itself, which is enough to tell a loaded table from
    // a missing one.
    m_Data.Write("House/waypoints.hall.xml", R"(<AIWaypoints>
      <Visibility fromWaypointUniqueID="10" toWaypointUniqueID="10">1</Visibility>
      <Reachability fromWaypointUniqueID="10" toWaypointUniqueID="10">1</Reachability></AIWaypoints>)");
    GetApp().m_NextScene = "House/Night";
    RunFrames();
  }

  static AIZone* Get(const char* zone) { return AIZoneMgr::Get()->FindZone(zone); }
  static AIZone* GetActive(const char* zone) { return AIZoneMgr::Get()->FindActiveZone(zone); }
  void WaitForAttic()
  {
    // Ends when the background load is done, so it must be called while the attic is due to be
    // loaded, or it would run forever.
    while (!GetActive("attic"))
      RunFrames();
  }
};

TEST_F(AIZoneMgrTest, AZoneOfTheAILivesAsLongAsItsZone)
{
  EXPECT_EQ(AIZoneMgr::Get()->GetCurrentActiveZone(), GetActive("hall"));
  EXPECT_TRUE(GetActive("")) << "the main layer";
  EXPECT_TRUE(GetActive("hall")->GetContext().waypoints->CanSee(0, 0)) << "the tables are there with the zone";
  EXPECT_FALSE(GetActive("attic"));
  WaitForAttic();
  // The clock moves with the frames, so a later value shows that the active zone is being updated.
  const float clock = GetActive("attic")->GetContext().clock;
  RunFrames();
  EXPECT_GT(GetActive("attic")->GetContext().clock, clock);

  ZoneSceneManager::Get()->UnloadInactiveZones();
  EXPECT_FALSE(Get("attic"));
  EXPECT_TRUE(GetActive("hall"));
}

TEST_F(AIZoneMgrTest, ALoadThatIsGivenUpLeavesNothingBehind)
{
  ZoneContent& cellar = ZoneSceneManager::Get()->FindZoneByName("cellar")->GetContent();
  // The second attempt shows that the first has left nothing that would stand in the way of
  // another load.
  for (int attempt = 0; attempt < 2; ++attempt)
  {
    cellar.BeginLoading("House/cellar.zone");
    EXPECT_TRUE(Get("cellar"));
    EXPECT_FALSE(GetActive("cellar"));
    cellar.Unload();
    EXPECT_FALSE(Get("cellar"));
  }
}

TEST_F(AIZoneMgrTest, CamperSpotsBelongToEveryBoxAroundThem)
{
  WaitForAttic();
  const AICamperBoxMgr& campers = *GetActive("attic")->GetContext().camperBoxes;
  // The point lies in both boxes, and the one that is returned holds spots 22 and 23, so it is the
  // first. At x = 1800 only the second is left, and it knows spot 23 as well.
  const AICamperBox* box = campers.GetCamperBoxAt({1350, 200, 100});
  ASSERT_TRUE(box);
  EXPECT_EQ(box->spots.size(), 2u);
  EXPECT_TRUE(AICamperBoxMgr::FindSpotInBox(*campers.GetCamperBoxAt({1800, 200, 100}), 23));
  EXPECT_EQ(campers.FindBoxOfSpot(22), box);
  EXPECT_FALSE(campers.FindBoxOfSpot(24));
  EXPECT_FALSE(campers.GetCamperBoxAt({1350, 700, 100}));

  // Boxes and spots keep up with objects that disappear: the box loses spot 23, and without box 20
  // spot 22 belongs to none. The pointer box isn't used after that.
  Find<AICamperSpot>("23")->DisposeObject();
  EXPECT_EQ(box->spots.size(), 1u);
  Find<VisObject3D_cl>("20")->DisposeObject();
  EXPECT_FALSE(campers.FindBoxOfSpot(22));
}

TEST_F(AIZoneMgrTest, AZoneRemembersTheThreatWhileItIsAway)
{
  WaitForAttic();
  AIZone* zone = GetActive("attic");
  // Spot 22 serves as corpse and as terminal, because it is an object of the zone file and can be
  // found by its ID after the reload.
  VisBaseEntity_cl* corpse = Find<VisBaseEntity_cl>("22");
  zone->AddKnownCorpse(corpse);
  zone->AddHackedTerminal(corpse);
  // The same terminal again and a null one must not count, so one entry is expected at the end.
  zone->AddHackedTerminal(corpse);
  zone->AddHackedTerminal(nullptr);
  zone->GetContext().reportedThreat.threatPosition = {1, 2, 3};
  zone->SetLKP(kAILKPSourceType_Corpse);
  zone->StartSearchCountdown(50);
  // A second start while the countdown is running must not keep it from running on after the
  // reload.
  zone->StartSearchCountdown(1);
  zone->SetHostileTimer(33);
  const float clock = zone->GetContext().clock;

  ZoneSceneManager::Get()->UnloadInactiveZones();
  WaitForAttic();
  // The old zone was destroyed by the unload, so zone and entity are looked up again. The corpse
  // is known although its entity is a new object.
  zone = GetActive("attic");
  const AIZoneTargetInfo& info = zone->GetContext().reportedThreat;
  EXPECT_EQ(info.threatPosition, hkvVec3(1, 2, 3));
  EXPECT_EQ(info.lkpSourceType, kAILKPSourceType_Corpse);
  // The clock goes on from where it stood. The tolerance allows for the frames since the zone came
  // back, not for the time that it was away.
  EXPECT_NEAR(zone->GetContext().clock, clock, 0.1f);
  EXPECT_EQ(zone->GetSearchCountdownState(), kAISearchCountdown_Running);
  EXPECT_TRUE(zone->IsKnownCorpse(Find<VisBaseEntity_cl>("22")));
  EXPECT_EQ(zone->GetContext().pillarArena.hackedTerminals.size(), 1u);
  EXPECT_THAT(m_Errors.GetTexts(), testing::IsEmpty());
}
