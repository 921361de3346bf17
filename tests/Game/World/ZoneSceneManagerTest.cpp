/*
 * Loads a scene of three rooms, moves through it with stage events and compares the order of the
 * notices with exact texts. The fixture's constructor writes the scene and zone files, LoadScene
 * and Enter drive the game, and a Diary turns notices into short words. Take returns the words
 * since the last call, so a check sees just what its own step caused. The test follows one visit:
 * loading, the delayed unloading of a room, its return, and the end of the scene.
 */
#include "Engine/Scene/Light.h"
#include "Game/App/FreeCamera.h"
#include "Game/World/ConditionManager.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/StageTable.h"
#include "Game/World/ZoneSceneManager.h"
#include "tests/GameTest.h"

#include <utility>

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace
{
// Writes down what the game is told of scenes and zones.
class Diary : public IVisCallbackHandler_cl
{
public:
  // m_Moments is filled before this body runs, so its callbacks can be registered here.
  Diary()
  {
    for (const auto& [moment, text] : m_Moments)
      moment->RegisterCallback(this);
  }
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override
  {
    for (const auto& [moment, text] : m_Moments)
    {
      // The sender picks the word. OnBeforeZoneLoaded for the zone Hall adds ">Hall ", and
      // OnWorldInit, which comes without a zone, adds "world ".
      if (moment == data->m_pSender)
        m_Text += text + GetZoneName(data) + ' ';
    }
  }
  std::string Take() { return std::exchange(m_Text, ""); }

private:
  static std::string GetZoneName(IVisCallbackDataObject_cl* data)
  {
    const auto* zoneData = dynamic_cast<ObjectCallbackData*>(data);
    // A null object is written as "main"; data of another type adds no name.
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

// A house with three rooms in a row. Each sees the next one; the far ends don't see each other.
class ZoneSceneManagerTest : public GameTest
{
protected:
  ZoneSceneManagerTest()
  {
    // The avatar's x of 150 lies in the box of stairs, from 100 to 200, so the scene starts there.
    // Hall and hall mean the same zone.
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
      <Objects><Object class="VisBaseEntity_cl" id="1" key="avatar" pos="150/50/0"/></Objects>
    </Scene>)");
    WriteZone("hall", R"(<Object class="VisBaseEntity_cl" id="10" key="clock"/>
                         <Object class="VisLightSource_cl" id="11" key="lamp"/>)");
    WriteZone("stairs", R"(<Object class="VisBaseEntity_cl" id="20" key="guard"/>
                           <Object class="VisBaseEntity_cl" id="21" key="vase"/>)");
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
    // One frame is enough for the change of scene, including the zone where the avatar starts.
    RunFrames();
  }
  // As its portals do it.
  static void Enter(const char* stage)
  {
    StagePortalCrossedData data(&g_Callbacks.OnStagePortalCrossed, stage, "");
    g_Callbacks.OnStagePortalCrossed.TriggerCallbacks(&data);
  }
  void WaitFor(const char* zone)
  {
    // There is no limit, so this needs a zone that the current stage causes to load.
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
  // The start zone is complete before "play"; its neighbours follow in later frames.
  EXPECT_EQ(m_Diary.Take(), "world >main +main >stairs +stairs play ");
  EXPECT_EQ(ZoneSceneManager::Get()->GetCurrentZone(), GetZone("stairs")) << "where the avatar is to stand";
  WaitFor("attic");
  EXPECT_EQ(m_Diary.Take(), ">Hall +Hall >attic +attic ");

  // Hall is no neighbour of attic. It is kept for about five seconds, and the next two checks lie
  // on either side of that moment.
  Enter("attic");
  RunSeconds(4.9f);
  EXPECT_EQ(m_Diary.Take(), "");
  RunSeconds(0.2f);
  EXPECT_EQ(m_Diary.Take(), "<Hall -Hall ");
  EXPECT_FALSE(Get(10));

  Enter("hall");  // by a secret door: nobody sees a hole
  RunFrames();
  EXPECT_EQ(m_Diary.Take(), ">Hall +Hall ");
  EXPECT_TRUE(Get(10));
  // Neither an empty nor an unknown stage name moves the player.
  Enter("");
  Enter("cellar");
  EXPECT_EQ(ZoneSceneManager::Get()->GetCurrentZone(), GetZone("hall"));

  GetApp().m_NextScene = VaelApp::kNoScene;
  RunFrames();
  // The zones go between "ending" and "end", the main zone last.
  EXPECT_EQ(m_Diary.Take(), "stop ending <Hall -Hall <stairs -stairs <attic -attic <main -main end ");
  EXPECT_FALSE(ZoneSceneManager::Get());
  EXPECT_EQ(VisElementManager_cl::GetElementCount(), 0);
  EXPECT_THAT(VisLightSource_cl::GetLights(), IsEmpty());
  EXPECT_THAT(m_Errors.GetTexts(), IsEmpty());
}
