/*
 * Saves a small house in different states, loads it again and compares the two. The fixture writes
 * the scene and its zones as files and starts the scene, and Describe turns the visible state of
 * the world into one text, so that a single comparison covers flags, goals, stages, zones and
 * objects. Two classes with their own saved data, Clock and Chime, show that entities and
 * components can add to a save. The tests walk through the zones with Enter, because a save must
 * also hold what happened in zones that have been unloaded since.
 */
#include "Engine/Scene/Camera.h"
#include "Engine/Scene/Component.h"
#include "Engine/Scene/Fog.h"
#include "Engine/Scene/Light.h"
#include "Engine/Scene/Messages.h"
#include "Engine/Scene/Particles.h"
#include "Game/App/FreeCamera.h"
#include "Game/App/TextHelpers.h"
#include "Game/Entities/VaelTrigger.h"
#include "Game/World/ConditionManager.h"
#include "Game/World/SaveStream.h"
#include "Game/World/StageTable.h"
#include "Game/World/ZoneSceneManager.h"
#include "tests/GameTest.h"

#include <gmock/gmock.h>

using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Property;

namespace
{
// constinit rules out dynamic initialisation, so the module is ready before the class definitions
// below refer to it, whatever the order of static objects.
constinit VModule HouseModule("House");

// Ticks, and saves how often it has.
class Clock : public VisBaseEntity_cl
{
  V_DECLARE_CLASS

public:
  void ThinkFunction() override { ++m_Ticks; }
  // The same call serves both directions: it writes m_Ticks while saving and reads it while
  // loading. What is written and what is read therefore can't get out of step.
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override
  {
    if (id == VAEL_MSG_SAVE_STATE || id == VAEL_MSG_LOAD_STATE)
      SaveGameExchangeInt(m_Ticks);
    VisBaseEntity_cl::MessageFunction(id, paramA, paramB);
  }
  int32_t m_Ticks = 0;
};

class Chime : public IVObjectComponent
{
  V_DECLARE_CLASS

public:
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override
  {
    if (id == VAEL_MSG_SAVE_STATE || id == VAEL_MSG_LOAD_STATE)
      SaveGameExchangeString(m_Melody);
    IVObjectComponent::MessageFunction(id, paramA, paramB);
  }
  // Differs from the "dong" that a test sets, so a melody that wasn't restored shows.
  VString m_Melody = "ding";
};

V_DEFINE_CLASS(Clock, VisBaseEntity_cl, HouseModule);
V_DEFINE_CLASS(Chime, IVObjectComponent, HouseModule);

// A house with three rooms in a row; only neighbours are there at the same time.
class SaveGameTest : public GameTest
{
protected:
  SaveGameTest()
  {
    // The module must be registered before the scene is loaded, because the files name its
    // classes.
    Vision::RegisterModule(&HouseModule);
    // In the set "closed", a member is wanted while the player is in the zone named by "of". From
    // the hall that is the stairs, from the attic also the stairs, so the hall and the attic don't
    // keep each other loaded. The IDs tell where an object comes from: 1 and 2 belong to the
    // scene, 10 to 15 to the hall, 20 and 21 to the stairs, and 30 to 32 to the attic.
    m_Data.Write("House/Night.xml", R"(<Scene version="1">
      <Zone name="hall" min="0/0/0" max="100/100/100"/>
      <Zone name="stairs" min="100/0/0" max="200/100/100"/>
      <Zone name="attic" min="200/0/0" max="300/100/100"/>
      <ZoneSet name="closed">
        <Member zone="stairs" of="hall"/><Member zone="hall" of="stairs"/><Member zone="attic" of="stairs"/>
        <Member zone="stairs" of="attic"/>
      </ZoneSet>
      <ZoneSet name="open"><Member zone="hall"/><Member zone="stairs"/><Member zone="attic"/></ZoneSet>
      <Stage name="hall" zoneSet="closed" text="stage_hall" childLayer="tidy"/>
      <Stage name="stairs" zoneSet="closed" text="stage_stairs"/>
      <Stage name="attic" zoneSet="closed"/>
      <Objects><Object class="VisBaseEntity_cl" id="1" key="avatar" pos="50/50/0"/>
               <Object class="Clock" id="2" pos="10/10/10"/></Objects>
    </Scene>)");
    WriteZone("hall", R"(<Object class="Clock" id="10" key="clock"><Component class="Chime" cid="high"/>
                                                                   <Component class="Chime" cid="low"/></Object>
                         <Object class="Clock" id="11" key="clock" pos="50/0/0">
                           <Object class="VisLightSource_cl" id="12" pos="60/0/0"/></Object>
                         <Object class="VaelTrigger" id="13"/>
                         <Layer name="hall_child_tidy"><Object class="VaelTrigger" id="14"/></Layer>
                         <Layer name="hall_child_burnt"><Object class="VaelTrigger" id="15"/></Layer>)");
    WriteZone("stairs", R"(<Object class="Clock" id="20"/><Object class="VisBaseEntity_cl" id="21"/>)");
    WriteZone("attic", R"(<Object class="Clock" id="30" pos="250/0/0"/><Object class="VFogObject" id="31"/>
                          <Object class="VisParticleEffect_cl" id="32"/>)");
    Load("House/Night");
  }
  ~SaveGameTest() override { Vision::UnregisterModule(&HouseModule); }

  void WriteZone(const std::string& name, const std::string& objects) const
  {
    m_Data.Write("House/" + name + ".zone", "<ZoneObjects version=\"1\">" + objects + "</ZoneObjects>");
  }
  // Setting the name doesn't load anything yet; the change of scene happens in the frames that
  // follow.
  void Load(const char* scene)
  {
    GetApp().m_NextScene = scene;
    RunFrames();
  }
  bool LoadSlot(int slot)
  {
    // The result is taken before the frames run. True means that the request was accepted, so the
    // tests still have to look at the world itself.
    const bool isAccepted = GetGame().LoadGame(slot);
    RunFrames();
    return isAccepted;
  }

  static ZoneResource* GetZone(const char* name) { return ZoneSceneManager::Get()->FindZoneByName(name); }
  void Enter(const char* zone)
  {
    ZoneSceneManager::Get()->EnterZone(GetZone(zone));
    RunSeconds(6.0f);  // until what isn't wanted any more has gone
  }
  // Returns null if the object isn't loaded, or if it isn't a T. The tests use this to check that
  // something has gone.
  template <typename T = VisObject3D_cl>
  static T* Get(int64_t id)
  {
    return VCast<T>(VisTypedEngineObject_cl::GetObjectByUniqueID(id));
  }

  // What can be seen of the world, as text.
  static VString Describe()
  {
    const VaelGame& game = *VaelGame::Get();
    const ZoneSceneManager& manager = *ZoneSceneManager::Get();
    GameGlobals& globals = *GetGameGlobals();
    VString text = VFormat("%s, zone %i, %f s, level %f %i %i", game.m_SceneName.AsChar(),
                           manager.GetZoneIndex(manager.GetCurrentZone()), static_cast<double>(game.GetPlayTime()),
                           static_cast<double>(globals.m_LevelTime), globals.m_LevelResult, globals.m_SavesThisLevel);
    text += DescribeFlags(globals.GetFlags());
    text += DescribeFlags(ConditionManager::GetSceneConditionManager()->GetFlags());
    for (const auto& [name, goal] : game.GetMissionGoals())
      text += VFormat("\ngoal %s %s %s", name.AsChar(), goal.zoneName.AsChar(), FormatVec3(goal.position).AsChar());
    for (const auto& stage : GetStageTable().GetStages())
      text += VFormat("\nstage %s %s %s %s %i", stage->GetName().AsChar(), stage->m_ZoneName.AsChar(),
                      stage->m_ChildLayer.AsChar(), stage->m_ZoneSet.AsChar(), stage->m_IsApplyPending);
    for (int i = 0; i < manager.GetZoneCount(); ++i)
    {
      ZoneResource& zone = *manager.GetZoneAt(i);
      text += VFormat("\n%s %i %i %s", zone.GetZoneName().AsChar(), zone.IsFullyLoaded(), zone.m_IsActive,
                      zone.m_GradingOverride.AsChar());
      text += DescribeFlags(zone.GetConditionManager()->GetFlags());
    }
    // Covers the IDs 1 to 39. An object with a higher ID would be missing from the comparison.
    for (int64_t id = 1; id < 40; ++id)
    {
      if (VisObject3D_cl* object = Get(id))
        text += VFormat("\n%i ", static_cast<int>(id)) + DescribeObject(*object);
    }
    return GetFreeCamera() ? text + "\ncamera " + DescribeObject(*GetFreeCamera()) : text;
  }

private:
  static VString DescribeFlags(const FlagSet& flags)
  {
    VString text = ", flags";
    for (const VString& name : flags.GetNames())
      text += " " + name;
    return text;
  }
  static VString DescribeObject(VisObject3D_cl& object)
  {
    VString text = VFormat("at %s, %s in zone %i", FormatVec3(object.GetPosition()).AsChar(),
                           FormatVec3(object.GetOrientation()).AsChar(),
                           ZoneSceneManager::Get()->GetZoneIndex(static_cast<ZoneResource*>(object.GetParentZone())));
    // These checks don't exclude each other: a Clock is also an entity, so it gets both a mask and
    // its ticks.
    if (const auto* light = VCast<VisLightSource_cl>(&object))
      text += VFormat(" status %i", light->GetStatus());
    if (const auto* fog = VCast<VFogObject>(&object))
      text += VFormat(" active %i", fog->IsActive());
    if (const auto* effect = VCast<VisParticleEffect_cl>(&object))
      text += VFormat(" visible %i, paused %i", effect->IsVisible(), effect->IsPaused());
    if (const auto* entity = VCast<VisBaseEntity_cl>(&object))
      text += VFormat(" mask %x", entity->GetVisibleBitmask());
    if (const auto* trigger = VCast<VaelTrigger>(&object))
      text += VFormat(" enabled %i", trigger->IsEnabled());
    if (const auto* clock = VCast<Clock>(&object))
      text += VFormat(" ticks %i", clock->m_Ticks);
    for (const IVObjectComponent* component : object.GetComponents())
    {
      if (const auto* chime = VCast<Chime>(component))
        text += " " + chime->GetComponentIDText() + "=" + chime->m_Melody;
    }
    return text;
  }
};
}

// The player is in the attic: the hall has been left for good, and the stairs are still there.
TEST_F(SaveGameTest, EverythingIsAsItWasSaved)
{
  Get<Clock>(10)->SetPosition({11.1f, 22.2f, 33.3f});
  // 50 steps make 500 degrees in the first angle, which is more than a full turn, and 25 in the
  // second.
  for (int turn = 0; turn < 50; ++turn)
    Get(10)->IncOrientation({10, 0.5f, 0});
  Get(11)->IncPosition({0, 5, 0});  // with its light
  // The light has already moved along with its clock. This changes its place relative to the
  // clock, which must be saved as well.
  Get(12)->IncPosition({0, 0, 7});
  Get<VisLightSource_cl>(12)->Trigger();
  Get<VaelTrigger>(13)->VaelTriggerEnabled = false;
  Get<VaelTrigger>(13)->SetVisible(false);
  // Changes the first chime and leaves the second one at "ding", so mixing up the two components
  // would be noticed.
  static_cast<Chime*>(*Get(10)->GetComponents().begin())->m_Melody = "dong";
  GetZone("hall")->GetConditionManager()->SetFlag("robbed");
  GetStageTable().GetStage("hall")->SetChildLayer("burnt");
  // The hall is still a neighbour here, so it stays loaded. It is unloaded on the way to the
  // attic, and from then on its changes exist just in what the game has kept of it.
  Enter("stairs");
  Get(21)->DisposeObject();
  Enter("attic");
  ASSERT_FALSE(GetZone("hall")->IsFullyLoaded());
  ASSERT_FALSE(Get(10));

  Get<VFogObject>(31)->SetActive(false);
  Get<VisParticleEffect_cl>(32)->SetPause(true);
  Get<VisBaseEntity_cl>(1)->SetVisibleBitmask(5);
  ZoneSceneManager::Get()->ChangeZoneSet("closed", "open");
  GetZone("hall")->m_IsActive = false;
  GetZone("attic")->m_GradingOverride = "Textures/cg_dust.dds";
  ConditionManager::GetSceneConditionManager()->SetFlag("alarm");
  GetGameGlobals()->SetFlag("skill_dash");
  GetGame().UpdateMissionGoalPosition("exit", "hall", {1, 2, 3});
  GetGameGlobals()->m_LevelResult = 0;
  GetFreeCamera()->SetPosition({7, 8, 9});
  GetFreeCamera()->SetOrientation({500, 20, 0});
  RunSeconds(1.0f);
  // No frame may run between this line and the save, or the text would describe another moment
  // than the file.
  const VString saved = Describe();
  ASSERT_TRUE(GetGame().SaveToSlot(3, "before the robbery"));

  // Time goes on, and everything changes.
  RunSeconds(1.0f);
  // Loading must undo additions as well as losses: a removed object, a new flag, a cleared one, a
  // new goal and another current zone.
  Get(30)->DisposeObject();
  GetGameGlobals()->SetFlag("skill_leap");
  ConditionManager::GetSceneConditionManager()->ClearFlag("alarm");
  GetGame().UpdateMissionGoalPosition("safe", "attic", {3, 2, 1});
  Enter("hall");
  Get<Clock>(10)->SetPosition({0, 0, 0});
  // Makes sure that Describe notices the changes. Otherwise the comparison after loading would
  // prove nothing.
  ASSERT_NE(Describe(), saved);

  EXPECT_TRUE(LoadSlot(3));
  // The text contains the ticks and the play time, so the frames that LoadSlot runs must not let
  // the restored world move on.
  EXPECT_EQ(Describe(), saved);
  EXPECT_THAT(m_Errors.GetTexts(), IsEmpty());

  // Rooms that were away are as they were left, too.
  ZoneSceneManager::Get()->EnterZone(GetZone("hall"));
  RunFrames();
  EXPECT_EQ(Get(10)->GetPosition(), hkvVec3(11.1f, 22.2f, 33.3f));
  EXPECT_TRUE(Describe().Contains("high=dong low=ding"));
}

// A clock from the hall stands in the attic now, and the hall isn't there: only its file can bring the clock back.
TEST_F(SaveGameTest, WhatWasCarriedToAnotherRoomStaysThere)
{
  // The light is attached to the clock, but it has a parent zone of its own, so both are moved.
  const auto carry = [](const char* zone) {
    for (const int64_t id : {11, 12})
      Get(id)->SetParentZone(GetZone(zone));
  };
  // The clock goes one room at a time. It must belong to the stairs before the hall is unloaded,
  // or it would go with the hall.
  Enter("stairs");
  carry("stairs");
  Enter("attic");
  carry("attic");
  // The files place the clock at x = 50 and its light at x = 60. The light keeps this distance of
  // 10, so it is expected at 270 after loading.
  Get(11)->SetPosition({260, 0, 0});
  RunSeconds(6.0f);
  ASSERT_FALSE(GetZone("hall")->IsFullyLoaded());
  ASSERT_TRUE(GetGame().SaveToSlot(3));

  // Leaves the scene, so that nothing in memory can help to restore the clock.
  Load(VaelApp::kNoScene);
  ASSERT_FALSE(Get(11));
  ASSERT_TRUE(LoadSlot(3)) << "from the title";
  ASSERT_EQ(Get(11)->GetParentZone(), GetZone("attic"));
  EXPECT_EQ(Get(11)->GetPosition(), hkvVec3(260, 0, 0));
  EXPECT_EQ(Get(12)->GetPosition(), hkvVec3(270, 0, 0));
  // Restoring the clock must not keep the hall loaded, and the clock must survive when the hall
  // isn't there.
  RunSeconds(6.0f);
  EXPECT_FALSE(GetZone("hall")->IsFullyLoaded());
  EXPECT_TRUE(Get(11));
  // The hall's file still contains object 11. Loading the hall again must not take the clock back
  // from the attic.
  Enter("hall");
  EXPECT_EQ(Get(11)->GetParentZone(), GetZone("attic"));
  EXPECT_THAT(m_Errors.GetTexts(), IsEmpty());
}

// The level has been changed since: what is missing costs a warning, and the rest is restored.
TEST_F(SaveGameTest, LevelsMayHaveChanged)
{
  // Both the stairs and the hall are loaded here, so the save contains the objects of both.
  Enter("stairs");
  Get(21)->SetPosition({1, 1, 1});
  Get<Clock>(10)->SetPosition({2, 2, 2});
  ASSERT_TRUE(GetGame().SaveToSlot(3));

  // Object 10 keeps its ID but is no longer a Clock, so nobody reads its saved ticks, and the save
  // complains that it "has read less". Object 20 disappears from the stairs, and 22 is new and
  // unknown to the save.
  WriteZone("hall", R"(<Object class="VisBaseEntity_cl" id="10"/>)");  // now without ticks and chimes
  WriteZone("stairs", R"(<Object class="VisBaseEntity_cl" id="21"/><Object class="Clock" id="22"/>)");
  ASSERT_TRUE(LoadSlot(3));
  EXPECT_EQ(Get(21)->GetPosition(), hkvVec3(1, 1, 1));
  // The position doesn't depend on the class, so it is restored although the ticks are not.
  // Get<Clock>(10) would be null now.
  EXPECT_EQ(Get(10)->GetPosition(), hkvVec3(2, 2, 2));
  EXPECT_TRUE(Get(22));
  EXPECT_THAT(m_Errors.GetTexts(), Contains(Property(&VString::View, HasSubstr("couldn't find object [20]"))));
  EXPECT_THAT(m_Errors.GetTexts(), Contains(Property(&VString::View, HasSubstr("[10] has read less"))));
}
