/*
 * Plays through a house of three zones, saves it with GetSaves() and checks what comes back after
 * loading. The fixture writes the scene files and starts the scene; Enter moves the player between
 * zones, and LoadSlot loads a save and runs the frames it needs. Describe adds the state of the
 * house's own classes to the general DescribeWorld, so that whole worlds can be compared as text.
 * The tests cover unloaded zones, objects that have changed zones, level files that were edited
 * after the save, and objects that are removed while a save is requested.
 */
#include "Engine/Scene/Component.h"
#include "Engine/Scene/Messages.h"
#include "Game/World/Saves/SaveStream.h"
#include "tests/Support/GameTest.h"
#include "tests/Support/WorldDescription.h"

#include <gmock/gmock.h>

using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Property;

namespace
{
// Initialised at compile time, so it can be used by the class definitions below before any dynamic
// initialisation has run.
constinit VModule HouseModule("House");

// An entity that counts its ticks, and how often it was saved.
class Clock : public VisBaseEntity_cl
{
  V_DECLARE_CLASS

public:
  void ThinkFunction() override { ++m_Ticks; }
  // Saving and loading share one exchange call, which writes or reads m_Ticks depending on the
  // message. Further values would be exchanged here in one fixed order for both.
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
  VString m_Melody = "ding";
};

V_DEFINE_CLASS(Clock, VisBaseEntity_cl, HouseModule);
V_DEFINE_CLASS(Chime, IVObjectComponent, HouseModule);

// A house with three rooms in a row. Only neighbours are loaded at the same time.
class SaveGameTest : public GameTest
{
protected:
  SaveGameTest()
  {
    Vision::RegisterModule(&HouseModule);
    // "closed" loads the neighbours of the current zone: the stairs for the hall and for the
    // attic, and both of these for the stairs. The IDs must stay below 40, because Describe looks
    // no further.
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
    // Two of the chimes have no ID text, so a save can tell them apart just by their order.
    WriteZone("hall", R"(<Object class="Clock" id="10" key="clock"><Component class="Chime" cid="high"/>
                                                                   <Component class="Chime" cid="low"/>
                           <Component class="Chime"/><Component class="Chime"/></Object>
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
  void Load(const char* scene)
  {
    GetApp().m_NextScene = scene;
    RunFrames();
  }
  bool LoadSlot(int slot)
  {
    // Tells whether the request was accepted, which is known before the frames below have restored
    // anything.
    const bool isAccepted = GetSaves().LoadGame(slot);
    RunFrames();
    return isAccepted;
  }

  static ZoneResource* GetZone(const char* name) { return ZoneSceneManager::Get()->FindZoneByName(name); }
  void Enter(const char* zone)
  {
    ZoneSceneManager::Get()->EnterZone(GetZone(zone));
    // The camera follows to the middle of the zone, for example to (150, 50, 50) in the stairs.
    PlaceFreeCamera(GetZone(zone)->m_BoundingBox.GetCenter(), {});
    RunSeconds(6.0f);  // enough time for unneeded zones to be unloaded
  }
  template <typename T = VisObject3D_cl>
  static T* Get(int64_t id)
  {
    return VCast<T>(VisTypedEngineObject_cl::GetObjectByUniqueID(id));
  }

  // Describes the world with its times, and the parts that only exist in this house.
  static VString Describe()
  {
    VString text = DescribeWorld() + FormatString("%f s, %f s in the level", VaelGame::Get()->GetPlayTime(),
                                                  GetGameGlobals()->m_LevelTime);
    for (int64_t id = 1; id < 40; ++id)
    {
      // Null for IDs that aren't loaded and for objects of other classes, which are left to
      // DescribeWorld.
      const Clock* clock = Get<Clock>(id);
      if (!clock)
        continue;
      text += FormatString("\n%i ticks", clock->m_Ticks);
      // The cast is unchecked. It relies on the clocks of this house having no components but
      // chimes.
      for (const IVObjectComponent* chime : clock->GetComponents())
        text += " " + chime->GetComponentIDText() + "=" + static_cast<const Chime*>(chime)->m_Melody;
    }
    return text;
  }
};
}

// The player is in the attic. The hall has been unloaded, and the stairs are still loaded.
TEST_F(SaveGameTest, EverythingIsAsItWasSaved)
{
  Get<Clock>(10)->SetPosition({11.1f, 22.2f, 33.3f});
  for (int turn = 0; turn < 50; ++turn)
    Get(10)->IncOrientation({10, 0.5f, 0});
  Get(11)->IncPosition({0, 5, 0});  // also moves the attached light
  // Shifts the light against its clock, so that its own offset has to be saved too.
  Get(12)->IncPosition({0, 0, 7});
  Get<VisLightSource_cl>(12)->Trigger();
  Get<VisLightSource_cl>(12)->SetColor({250, 120, 10});
  Get<VisLightSource_cl>(12)->SetRadius(210.0f);
  Get<VaelTrigger>(13)->VaelTriggerEnabled = false;
  Get<VaelTrigger>(13)->SetVisible(false);
  VString melody;
  // The text grows with each chime: "la", "lala", "lalala", "lalalala". All four differ, so the
  // chimes without an ID text can't be swapped unnoticed.
  for (IVObjectComponent* chime : Get(10)->GetComponents())
    static_cast<Chime*>(chime)->m_Melody = melody += "la";
  GetZone("hall")->GetConditionManager()->SetFlag("robbed");
  GetStageTable().GetStage("hall")->SetChildLayer("burnt");
  // The way leads through the stairs because the hall stays loaded there, and so object 21 can be
  // removed before the attic is entered.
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
  RunSeconds(1.0f);
  // Taken directly before the save, with no frame between them, since one more tick would make the
  // texts differ.
  const VString saved = Describe();
  ASSERT_TRUE(GetSaves().SaveToSlot(3, "before the robbery"));

  // Changes everything after the save.
  RunSeconds(1.0f);
  Get(30)->DisposeObject();
  GetGameGlobals()->SetFlag("skill_leap");
  ConditionManager::GetSceneConditionManager()->ClearFlag("alarm");
  GetGame().UpdateMissionGoalPosition("safe", "attic", {3, 2, 1});
  Enter("hall");
  Get<Clock>(10)->SetPosition({0, 0, 0});
  // Without this, a Describe that misses the changes would let the comparison below pass.
  ASSERT_NE(Describe(), saved);

  EXPECT_TRUE(LoadSlot(3));
  // Ticks and times are part of the text, so they must not advance during the frames in LoadSlot.
  EXPECT_EQ(Describe(), saved);
  EXPECT_THAT(m_Errors.GetTexts(), IsEmpty());

  // Rooms that were not loaded must also be as the player has left them.
  ZoneSceneManager::Get()->EnterZone(GetZone("hall"));
  RunFrames();
  EXPECT_EQ(Get(10)->GetPosition(), hkvVec3(11.1f, 22.2f, 33.3f));
  EXPECT_TRUE(Describe().Contains("high=la low=lala =lalala =lalalala"));
}

// A clock from the hall is now in the attic, and the hall is not loaded. Only the hall's file can restore the clock.
TEST_F(SaveGameTest, WhatWasCarriedToAnotherRoomStaysThere)
{
  // Clock and light each have a parent zone, so it is set for both.
  const auto carry = [](const char* zone) {
    for (const int64_t id : {11, 12})
      Get(id)->SetParentZone(GetZone(zone));
  };
  Enter("stairs");
  carry("stairs");
  Enter("attic");
  carry("attic");
  // The light was 10 in front of the clock in the hall's file, at 60 against 50. It moves along,
  // which gives the 270 expected below.
  Get(11)->SetPosition({260, 0, 0});
  RunSeconds(6.0f);
  ASSERT_FALSE(GetZone("hall")->IsFullyLoaded());
  // The hall isn't loaded, so the new layer can't be shown yet. The save has to remember the
  // switch until the hall is loaded again.
  SetStageChildLayer("hall", "burnt");
  ASSERT_TRUE(GetSaves().SaveToSlot(3));

  // Empties the world first, so the clock must come from the files and the save alone.
  Load(VaelApp::kNoScene);
  ASSERT_FALSE(Get(11));
  ASSERT_TRUE(LoadSlot(3)) << "from the title";
  ASSERT_EQ(Get(11)->GetParentZone(), GetZone("attic"));
  EXPECT_EQ(Get(11)->GetPosition(), hkvVec3(260, 0, 0));
  EXPECT_EQ(Get(12)->GetPosition(), hkvVec3(270, 0, 0));
  RunSeconds(6.0f);
  EXPECT_FALSE(GetZone("hall")->IsFullyLoaded());
  EXPECT_TRUE(Get(11));
  // The hall's file would create object 11 a second time. The clock must stay in the attic
  // nevertheless.
  Enter("hall");
  EXPECT_EQ(Get(11)->GetParentZone(), GetZone("attic"));
  EXPECT_TRUE(Get<VaelTrigger>(15)->IsVisible()) << "the switch of layers was still to come";
  EXPECT_THAT(m_Errors.GetTexts(), IsEmpty());
}

// If the level has changed since the save, each missing object causes a warning, and the rest is restored.
TEST_F(SaveGameTest, LevelsMayHaveChanged)
{
  Enter("stairs");
  Get(21)->SetPosition({1, 1, 1});
  Get<Clock>(10)->SetPosition({2, 2, 2});
  ASSERT_TRUE(GetSaves().SaveToSlot(3));

  // Object 10 is now a plain entity that doesn't read the ticks, which gives the "has read less"
  // warning. Object 20 is gone from the stairs, and 22 didn't exist when the game was saved.
  WriteZone("hall", R"(<Object class="VisBaseEntity_cl" id="10"/>)");  // the ticks and the chimes are missing
  WriteZone("stairs", R"(<Object class="VisBaseEntity_cl" id="21"/><Object class="Clock" id="22"/>)");
  ASSERT_TRUE(LoadSlot(3));
  EXPECT_EQ(Get(21)->GetPosition(), hkvVec3(1, 1, 1));
  // Uses the default type of Get, because object 10 isn't a Clock any more. Its position is
  // restored all the same.
  EXPECT_EQ(Get(10)->GetPosition(), hkvVec3(2, 2, 2));
  EXPECT_TRUE(Get(22));
  EXPECT_THAT(m_Errors.GetTexts(), Contains(Property(&VString::View, HasSubstr("couldn't find object [20]"))));
  EXPECT_THAT(m_Errors.GetTexts(), Contains(Property(&VString::View, HasSubstr("[10] has read less"))));
}

// A box removes itself, and its trigger requests a save in the same frame.
TEST_F(SaveGameTest, WhatIsAboutToGoIsNotSaved)
{
  // Both calls come before the next frame, so the save is requested while the removal is still
  // fresh. If the trigger were written as existing, it would return with the load.
  Get<VaelTrigger>(13)->Remove();
  GetSaves().RequestAutoSave(1);
  RunFrames();
  // Also proves that the automatic save was written to slot 1 during the frames above.
  ASSERT_TRUE(LoadSlot(1));
  EXPECT_FALSE(Get(13));
}
