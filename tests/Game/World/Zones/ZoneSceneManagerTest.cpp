/*
 * Checks how the zones of a scene are loaded, shown, unloaded and restored, with scene and zone
 * files that the fixture writes into a temporary data folder. A test loads the scene with
 * LoadScene, changes the stage with Enter, and lets frames pass so that streaming can happen. It
 * then looks up objects by ID, asks the ZoneSceneManager, or compares the words that the Diary has
 * collected since its last Take. Files must be written before the scene or zone that reads them is
 * loaded, so some tests replace them first. Waits of six seconds are common because an unneeded
 * zone is kept for about five.
 */
#include "Engine/Scene/Camera.h"
#include "Engine/Scene/Fog.h"
#include "Engine/Scene/Light.h"
#include "Engine/Scene/Resource.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/FreeCamera.h"
#include "Game/Console/VaelConsole.h"
#include "Game/World/ConditionManager.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/Zones/StageTable.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "tests/Support/GameTest.h"

#include <utility>

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;

namespace
{
// Records the notifications about scenes and zones.
class Diary : public IVisCallbackHandler_cl
{
public:
  // GetVaelApp() is called while m_Moments is initialised, so the application must exist by then.
  // It does, because the diary is a member of a fixture whose base class creates the application
  // first.
  Diary()
  {
    for (const auto& [moment, text] : m_Moments)
      moment->RegisterCallback(this);
  }
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override
  {
    for (const auto& [moment, text] : m_Moments)
    {
      if (moment == data->m_pSender)
        m_Text += text + GetZoneName(data) + ' ';
    }
  }
  std::string Take() { return std::exchange(m_Text, ""); }

private:
  static std::string GetZoneName(IVisCallbackDataObject_cl* data)
  {
    // The cast tells the notices apart: those about the world don't carry ObjectCallbackData and
    // get no name, those about zones do, with a null object for the main zone.
    const auto* zoneData = dynamic_cast<ObjectCallbackData*>(data);
    const auto* zone = zoneData ? static_cast<ZoneResource*>(zoneData->m_Object) : nullptr;
    return !zoneData ? "" : zone ? zone->GetZoneName().AsChar() : "main";
  }

  std::vector<std::pair<VisCallback_cl*, std::string>> m_Moments = {
      {&Vision::Callbacks.OnWorldInit, "world"}, {&Vision::Callbacks.OnSceneLoaded, "play"},
      {&GetVaelApp()->m_OnSceneUnload, "stop"},  {&Vision::Callbacks.OnBeforeWorldDeInit, "ending"},
      {&Vision::Callbacks.OnWorldDeInit, "end"}, {&g_Callbacks.OnBeforeZoneLoaded, ">"},
      {&g_Callbacks.OnAfterZoneLoaded, "+"},     {&g_Callbacks.OnBeforeZoneUnloaded, "<"},
      {&g_Callbacks.OnAfterZoneUnloaded, "-"},
  };
  std::string m_Text;
};

// A house with three rooms in a row. Neighbours see each other, but not the first and the last room.
class ZoneSceneManagerTest : public GameTest
{
protected:
  ZoneSceneManagerTest()
  {
    // A Member is wanted while the player is in the zone named by "of"; without "of" it is wanted
    // throughout the set. In "closed", hall and attic both have stairs, but not each other.
    m_Data.Write("House/Night.xml", R"(<Scene version="1">
      <Zone name="Hall" min="0/0/0" max="100/100/100" gradingTexture="Textures\cg_hall.dds" exposure="1,3"/>
      <Zone name="stairs" min="100/0/0" max="200/100/100" ambient="255/0/0"/>
      <Zone name="attic" min="200/0/0" max="300/100/100"/>
      <ZoneSet name="closed">
        <Member zone="stairs" of="hall" state="0"/><Member zone="hall" of="stairs"/><Member zone="attic" of="stairs"/>
        <Member zone="stairs" of="attic"/>
      </ZoneSet>
      <ZoneSet name="open"><Member zone="hall"/><Member zone="stairs"/><Member zone="attic"/></ZoneSet>
      <Stage name="hall" zoneSet="closed" text="stage_hall"/>
      <Stage name="stairs" zoneSet="closed"/>
      <Stage name="attic" zoneSet="closed" childLayer="dark"/>
      <Objects><Object class="Avatar" id="1"><P n="StartStage" v="stairs"/></Object></Objects>
    </Scene>)");
    // The IDs tell the zone: 10 and 11 are in hall, 20 and 21 in stairs, 30 and 31 in attic. Tests
    // use them to see whether a zone's objects exist.
    WriteZone("hall", R"(<Object class="VisBaseEntity_cl" id="10" key="clock"/>
                         <Object class="VisLightSource_cl" id="11" key="lamp"/>)");
    WriteZone("stairs", R"(<Object class="VisBaseEntity_cl" id="20" key="guard"/>
                           <Object class="VisBaseEntity_cl" id="21" key="vase"/>)");
    // The part behind "attic_child_" is the layer name that a stage gives in childLayer.
    WriteZone("attic", R"(<Layer name="attic_child_dark"><Object class="VisBaseEntity_cl" id="30"/></Layer>
                          <Layer name="attic_child_lit"><Object class="VisLightSource_cl" id="31"/></Layer>)");
  }

  void WriteZone(const std::string& name, const std::string& objects)
  {
    m_Data.Write("House/" + name + ".zone", "<ZoneObjects version=\"1\">" + objects + "</ZoneObjects>");
  }
  void LoadScene(const char* name = "House/Night")
  {
    GetApp().m_NextScene = name;
    RunFrames();
  }
  // Enters a stage like a portal.
  static void Enter(const char* stage)
  {
    // The notice is handled inside this call, so the current zone has changed when Enter returns.
    // Streaming the zones takes frames.
    StagePortalCrossedData data(&g_Callbacks.OnStagePortalCrossed, stage, "");
    g_Callbacks.OnStagePortalCrossed.TriggerCallbacks(&data);
  }
  void WaitFor(const char* zone)
  {
    // Loading is spread over a number of frames that isn't fixed, so this asks after each one. The
    // current stage must want the zone, or the loop doesn't end.
    while (!GetZone(zone)->IsFullyLoaded())
      RunFrames();
  }
  static ZoneResource* GetZone(const char* name) { return ZoneSceneManager::Get()->FindZoneByName(name); }
  static VisTypedEngineObject_cl* Get(int64_t id) { return VisTypedEngineObject_cl::GetObjectByUniqueID(id); }

  Diary m_Diary;
};
}

TEST_F(ZoneSceneManagerTest, AVisitInTheHouse)
{
  LoadScene();
  EXPECT_EQ(m_Diary.Take(), "world >main +main >stairs +stairs play ");
  EXPECT_EQ(ZoneSceneManager::Get()->GetCurrentZone(), GetZone("stairs")) << "the avatar says so";
  WaitFor("attic");
  EXPECT_EQ(m_Diary.Take(), ">Hall +Hall >attic +attic ");

  Enter("attic");
  // 4.9 seconds are 313 frames of 1/64 second, about 4.89 seconds. The 12 frames of the next step
  // bring the sum to about 5.08, so the unloading must fall between the two.
  RunSeconds(4.9f);
  EXPECT_EQ(m_Diary.Take(), "");
  RunSeconds(0.2f);
  EXPECT_EQ(m_Diary.Take(), "<Hall -Hall ");
  EXPECT_FALSE(Get(10));

  Enter("hall");  // the player enters through a secret door, so nobody sees a missing room
  // The zone that the player has entered is loaded within one frame; neighbours may take several.
  RunFrames();
  EXPECT_EQ(m_Diary.Take(), ">Hall +Hall ");
  EXPECT_TRUE(Get(10));
  Enter("");
  Enter("cellar");
  EXPECT_EQ(ZoneSceneManager::Get()->GetCurrentZone(), GetZone("hall"));

  GetApp().m_NextScene = VaelApp::kNoScene;
  RunFrames();
  EXPECT_EQ(m_Diary.Take(), "stop ending <Hall -Hall <stairs -stairs <attic -attic <main -main end ");
  EXPECT_FALSE(ZoneSceneManager::Get());
  EXPECT_FALSE(Get(1));
  EXPECT_EQ(VisElementManager_cl::GetElementCount(), 0);
  EXPECT_THAT(VisLightSource_cl::GetLights(), IsEmpty());
  EXPECT_THAT(m_Errors.GetTexts(), IsEmpty());
}

// The player's changes must remain, until a script requests the original state of the zone.
TEST_F(ZoneSceneManagerTest, ZonesComeBackAsTheyWereLeft)
{
  LoadScene();
  WaitFor("attic");
  Enter("attic");
  // Object 10 is removed during play, object 11 just by the unloading. After the return the first
  // must stay away and the second must be there again.
  Get(10)->DisposeObject();
  GetZone("hall")->GetConditionManager()->SetFlag("robbed");
  VisBaseEntity_cl* thief = Spawn("VisBaseEntity_cl");
  thief->SetParentZone(GetZone("hall"));
  const VWeakPtr<VisBaseEntity_cl> run(thief);
  // The thief doesn't hold the hall back. He was spawned, whereas the guard in the next test comes
  // from another zone's file and does keep it loaded.
  RunSeconds(6.0f);
  EXPECT_FALSE(Get(11));
  EXPECT_FALSE(run) << "goes with the zone that it is in";

  Enter("stairs");
  WaitFor("hall");
  EXPECT_FALSE(Get(10));
  EXPECT_TRUE(Get(11));
  EXPECT_TRUE(GetZone("hall")->GetConditionManager()->IsFlagSet("robbed"));
  EXPECT_THAT(GetZone("hall")->GetContent().GetRemovedIDs(), ElementsAre(10));

  Enter("hall");
  // Inactive and in the state Reset, the zone is unloaded and, as the player is still in it,
  // loaded again in the same frame. The removed IDs and the flags are forgotten on the way.
  GetZone("hall")->m_IsActive = false;
  GetZone("hall")->m_StreamingState = ZoneResource::StreamingState::Reset;
  m_Diary.Take();
  RunFrames();
  EXPECT_EQ(m_Diary.Take(), "<Hall -Hall >Hall +Hall ");
  EXPECT_TRUE(Get(10));
  EXPECT_FALSE(GetZone("hall")->GetConditionManager()->IsFlagSet("robbed"));
}

TEST_F(ZoneSceneManagerTest, NobodyIsLostWhoWalksToAnotherZone)
{
  LoadScene();
  WaitFor("attic");
  VisTypedEngineObject_cl* guard = Get(20);
  guard->SetParentZone(GetZone("hall"));
  Enter("attic");
  // Attic has stairs as a neighbour, so the test switches it off by hand to have it unloaded while
  // the guard is away.
  GetZone("stairs")->m_IsActive = false;
  RunSeconds(6.0f);
  EXPECT_FALSE(GetZone("stairs")->IsFullyLoaded());
  EXPECT_TRUE(GetZone("hall")->IsFullyLoaded()) << "with a guest in it";
  EXPECT_EQ(Get(20), guard);

  Enter("stairs");
  RunFrames();
  // The file of stairs names object 20 too. As the guard still lives in hall, loading must bring
  // back 21 and leave him out.
  EXPECT_TRUE(Get(21));
  EXPECT_EQ(Get(20), guard) << "no double";

  Enter("attic");
  // He dies outside the zone whose file describes him. The hall has no guest any more and can be
  // unloaded, but stairs must still know of his death.
  guard->DisposeObject();
  RunSeconds(6.0f);
  EXPECT_FALSE(GetZone("hall")->IsFullyLoaded());
  Enter("stairs");
  RunFrames();
  EXPECT_FALSE(Get(20)) << "he is dead, wherever that was";
  EXPECT_THAT(m_Errors.GetTexts(), IsEmpty());
}

TEST_F(ZoneSceneManagerTest, StagesShowOneLayerOfTheirZone)
{
  // Entities are judged by their bitmask, lights by being on. Both layers at once would give
  // "darklit", neither an empty text. Attic must be loaded, as both pointers are used directly.
  const auto getShown = [] {
    const auto* dark = static_cast<VisBaseEntity_cl*>(Get(30));
    const auto* lit = static_cast<VisLightSource_cl*>(Get(31));
    return std::string(dark->GetVisibleBitmask() != 0 ? "dark" : "") + (lit->IsOn() ? "lit" : "");
  };
  LoadScene();
  WaitFor("attic");
  EXPECT_EQ(getShown(), "dark");
  EXPECT_EQ(ZoneSceneManager::Get()->GetObjectLayerName(Get(31)), "lit");
  EXPECT_EQ(ZoneSceneManager::Get()->GetObjectLayerName(Get(20)), "");

  // The first two calls switch the objects that exist now. SetChildLayer makes the stage remember
  // the choice, so it still holds after the zone was unloaded and loaded again.
  ZoneSceneManager::Get()->DeactivateOtherLayers(GetZone("attic"), "lit");
  ZoneSceneManager::Get()->ActivateLayer(GetZone("attic"), "lit");
  GetStageTable().GetStage("attic")->SetChildLayer("lit");
  EXPECT_EQ(getShown(), "lit");

  Enter("hall");
  RunSeconds(6.0f);
  Enter("attic");
  RunFrames();
  EXPECT_EQ(getShown(), "lit");

  Enter("hall");
  RunSeconds(6.0f);
  // Attic is unloaded at this point and has no objects to switch. The change is marked as pending
  // and carried out when the zone is back.
  SetStageChildLayer("attic", "dark");
  EXPECT_TRUE(GetStageTable().GetStage("attic")->m_IsApplyPending);
  Enter("attic");
  RunFrames();
  EXPECT_EQ(getShown(), "dark");
  EXPECT_FALSE(GetStageTable().GetStage("attic")->m_IsApplyPending);
}

TEST_F(ZoneSceneManagerTest, ScriptsDecideWhatIsLoaded)
{
  LoadScene();
  Enter("hall");
  WaitFor("stairs");
  ZoneSceneManager* manager = ZoneSceneManager::Get();
  // The relation depends on the direction: stairs is a Member of hall with state="0" and is shown,
  // hall is a Member of stairs without a state and is just loaded.
  EXPECT_EQ(manager->GetNeighbourState(GetZone("hall"), GetZone("stairs")), NeighbourState::SameOrShown);
  EXPECT_EQ(manager->GetNeighbourState(GetZone("stairs"), GetZone("hall")), NeighbourState::LoadedOnly);
  EXPECT_FALSE(manager->AreZonesConnected(GetZone("hall"), GetZone("attic")));
  RunSeconds(6.0f);
  EXPECT_FALSE(GetZone("attic")->IsFullyLoaded());

  // An unknown new set is reported once, and "closed" stays in force.
  manager->ChangeZoneSet("closed", "opne");
  EXPECT_THAT(m_Errors.GetTexts(), ElementsAre(testing::Property(&VString::View, HasSubstr("opne"))));
  EXPECT_TRUE(manager->AreZonesConnected(GetZone("hall"), GetZone("stairs")));
  // Set names are compared without regard to case. The members of "open" have no "of", so hall and
  // attic are connected now.
  manager->ChangeZoneSet("CLOSED", "open");
  EXPECT_TRUE(manager->AreZonesConnected(GetZone("hall"), GetZone("attic")));
  WaitFor("attic");

  m_Diary.Take();
  // Works at once, without the five seconds, and takes even neighbours that the set asks for. Hall
  // stays because the player is in it.
  manager->UnloadInactiveZones();
  EXPECT_EQ(m_Diary.Take(), "<stairs -stairs <attic -attic ");
  GetZone("stairs")->m_IsActive = false;
  manager->ReloadZones();
  EXPECT_EQ(m_Diary.Take(), ">attic +attic ");

  // A script is waiting for a zone that the player doesn't need.
  GetZone("stairs")->m_StreamingState = ZoneResource::StreamingState::LoadNow;
  // The zone is inactive, so its time of last use is set by hand. Reload then loads it without a
  // frame, and six seconds later it is gone again because the player doesn't need it.
  GetZone("stairs")->m_LastUseTime = VManagedResource::g_fGlobalTime;
  GetZone("stairs")->Reload();
  EXPECT_EQ(m_Diary.Take(), ">stairs +stairs ");
  RunSeconds(6.0f);
  EXPECT_EQ(m_Diary.Take(), "<stairs -stairs ");
}

TEST_F(ZoneSceneManagerTest, APlayerMayLeaveWhileAZoneLoads)
{
  LoadScene();
  ZoneContent& attic = GetZone("attic")->GetContent();
  attic.BeginLoading("House/attic.zone");
  // Stops in the middle of the load: object 30 exists, but the zone hasn't been reported as loaded
  // yet.
  while (!Get(30))
    attic.LoadSome(0.0);
  EXPECT_TRUE(IsZoneActive(GetZone("attic")));
  m_Diary.Take();
  GetApp().m_NextScene = VaelApp::kNoScene;
  // Called directly, because a whole frame could continue the load. The change of scene completes
  // it instead: "+attic" comes before "<attic", so listeners don't hear of the end of a zone that
  // never arrived.
  GetApp().PerformSceneChange();
  EXPECT_EQ(m_Diary.Take(), "stop ending <stairs -stairs +attic <attic -attic <main -main end ");
  EXPECT_FALSE(Get(30));
}

TEST_F(ZoneSceneManagerTest, ALevelWithAHoleInTheFloorEnds)
{
  const struct
  {
    const char* what;
    const char* zone;
    const char* objects;  // null for a missing file
  } cases[] = {
      {"a missing file", "hall", nullptr},
      {"a damaged file", "hall", "<Layer"},
      {"a damaged floor", "hall", R"(<Object class="VisStaticMeshInstance_cl" id="50" model="floor.model"/>)"},
      {"no floor below the avatar", "stairs",
       R"(<Object class="VisStaticMeshInstance_cl" id="50" model="none.model"/>)"},
  };
  m_Data.Write("floor.model", "VGR1");
  for (const auto& row : cases)
  {
    SCOPED_TRACE(row.what);
    // Undoes the damage of the previous row. Just hall is restored, so the row that changes stairs
    // has to be the last.
    WriteZone("hall", "");
    if (row.objects)
      WriteZone(row.zone, row.objects);
    else
      std::filesystem::remove(m_Data.GetPath("House/hall.zone"));
    LoadScene();
    // Hall is streamed after the scene has started, so its failure takes some frames to show. The
    // loop runs until the game has left the scene.
    while (GetApp().IsSceneLoaded())
      RunFrames();
    const std::string story = m_Diary.Take();
    EXPECT_THAT(story, HasSubstr(std::string("+") + (row.zone == std::string("hall") ? "Hall" : "stairs")))
        << "the zone counts as loaded";
    EXPECT_THAT(story, EndsWith("<main -main end "));
  }
}

TEST_F(ZoneSceneManagerTest, ALevelWithoutAnOrnamentGoesOn)
{
  // Neither object is a floor: the first has a CollisionMask of 0, the second is a plain entity.
  // The same mesh without that mask ends the level in the test above.
  WriteZone("hall",
            R"(<Object class="VisStaticMeshInstance_cl" id="50" model="none.model"><P n="CollisionMask" v="0"/></Object>
                       <Object class="VisBaseEntity_cl" id="51" model="none.model"/>)");
  LoadScene();
  WaitFor("hall");
  RunFrames();
  EXPECT_TRUE(GetApp().IsSceneLoaded());
}

TEST_F(ZoneSceneManagerTest, NothingIsLeftOfASceneThatCannotBeLoaded)
{
  const struct
  {
    const char* content;
    size_t warningCount;  // the last warning describes the consequence
  } cases[] = {{"", 2}, {"<Scene version=\"1\"><Zone name=\"Hall\"", 2}, {"<Scene version=\"99\"/>", 2}};
  for (const auto& test : cases)
  {
    m_Errors.Forget();
    m_Data.Write("House/Ruin.xml", test.content);
    LoadScene("House/Ruin");
    // There is no "play" and therefore no "stop": the world is made and taken down again without
    // any zone being loaded.
    EXPECT_EQ(m_Diary.Take(), "world ending end ");
    EXPECT_EQ(m_Errors.GetTexts().size(), test.warningCount);
    EXPECT_FALSE(ZoneSceneManager::Get());
    EXPECT_FALSE(GetApp().IsSceneLoaded());
  }
  LoadScene();
  EXPECT_TRUE(GetApp().IsSceneLoaded());
}

TEST_F(ZoneSceneManagerTest, EachZoneHasItsMood)
{
  EXPECT_FALSE(ZoneSceneManager::Get());
  LoadScene();
  // The ambient value 255/0/0 of stairs is divided by 255, which gives 1, 0, 0.
  EXPECT_EQ(Get(20)->GetRelevantLightGrid()->EvaluateColorAtPosition({}, {}), hkvVec3(1, 0, 0));
  Enter("hall");
  ZoneSceneManager& manager = *ZoneSceneManager::Get();
  EXPECT_EQ(manager.GetGradingTexture(), "Textures\\cg_hall.dds");
  // Three sources in rising priority: the zone's own texture, the zone's override, and the texture
  // set at the manager. Null removes the last one, and the override shows again.
  GetZone("hall")->m_GradingOverride = "Textures/cg_fire.dds";
  manager.SetGradingTexture("Textures/cg_dream.dds", 0.25f);
  EXPECT_EQ(manager.GetGradingTexture(), "Textures/cg_dream.dds");
  manager.SetGradingTexture(nullptr, 0.0f);
  EXPECT_EQ(manager.GetGradingTexture(), "Textures/cg_fire.dds");
}

TEST_F(ZoneSceneManagerTest, ADeveloperFindsCommandsAndAFreeCamera)
{
  const VaelConsole console;
  // Both files are run when the scene loads, one from the data and one from the user's folder.
  // They set different flags to show that neither replaces the other.
  m_Data.Write("House/default-scene.cfg", "cm_set designed\n");
  m_User.Write("Sabrel Media/Vael/autoexec-scene.cfg", "cm_set tried\n");
  LoadScene();
  EXPECT_TRUE(ConditionManager::GetSceneConditionManager()->IsFlagSet("designed"));
  EXPECT_TRUE(ConditionManager::GetSceneConditionManager()->IsFlagSet("tried"));
  const int key = GetControlCode("CT_KB_F11");
  // False comes first, while there is no free camera yet. The key is released for a frame, so that
  // the second round counts as a new press.
  for (const bool isDeveloper : {false, true})
  {
    GetGameGlobals()->GetSettings().Set("Debug", isDeveloper ? "true" : "false");
    VInput::InjectControl(key, 1.0f);
    RunFrames();
    VInput::InjectControl(key, 0.0f);
    RunFrames();
    EXPECT_EQ(GetFreeCamera() != nullptr, isDeveloper);
  }
}

TEST_F(ZoneSceneManagerTest, ZonesFollowTheFreeCameraAndBeams)
{
  // This scene has no stages or zone sets, so the position alone decides the zone. An x of 1200
  // lies in attic, which reaches from 900 to 1800.
  m_Data.Write("House/Night.xml", R"(<Scene version="1"><Zone name="hall" min="0/0/0" max="900/900/900"/>
      <Zone name="attic" min="900/0/0" max="1800/900/900"/></Scene>)");
  m_Data.Write("campaign.xml", "<campaign><level id='night' map='House/Night'/></campaign>");
  WriteZone("attic", R"(<Layer name="attic_child_lit"><Object class="VisLightSource_cl" id="31"/></Layer>
                        <Object class="VFogObject" id="32" key="mist" pos="1000/2/3" scale="4/5/6"/>)");
  LoadScene();
  LevelProgress progress;
  EXPECT_TRUE(VaelApp::AccessLevelProgress("night", progress, false)) << "the level has been reached";

  PlaceFreeCamera({1200, 450, 450}, {});  // moves through the wall
  RunFrames();
  ASSERT_EQ(ZoneSceneManager::Get()->GetCurrentZone(), GetZone("attic"));
  EXPECT_EQ(Find<VFogObject>("mist")->m_Scaling, hkvVec3(4, 5, 6));
  // No stage has chosen a layer, so the light stays off until the beam command below names "lit".
  EXPECT_FALSE(Find<VisLightSource_cl>("31")->IsOn());

  Avatar* avatar = GetGame().m_Avatar = Spawn<Avatar>();
  ExecuteCommandLine("beam 1100 1 1 attic lit");
  EXPECT_TRUE(Find<VisLightSource_cl>("31")->IsOn());
  // Just the first command has a target, the object at 1000/2/3. The other two must leave the
  // avatar there.
  ExecuteCommandLine("beam mist; beam 1 2; beam nowhere");
  EXPECT_EQ(avatar->GetPosition(), hkvVec3(1000, 2, 3));
  GetGame().m_Avatar = nullptr;
}
