/*
 * Tests when components are called, who may own them, and how VaelTechLevel reads its values. Bell
 * writes down each call it gets, and a test compares that record after running frames. A frame
 * goes through all components pass by pass, render, pre, think and last, so a change made in one
 * pass already affects the later ones. A component needs both a registration and an owner to be
 * called in the first three passes.
 */
#include "Engine/Scene/Light.h"
#include "Game/World/VaelComponent.h"
#include "Game/World/VaelTechLevel.h"
#include "tests/Support/GameTest.h"

#include <functional>

#include <gmock/gmock.h>

namespace
{
// Records its calls. It can't be attached to lights.
class Bell : public VaelComponent
{
  V_DECLARE_CLASS

public:
  void ParallelRenderThink() override { Ring("render"); }
  void PreThink() override { Ring("pre"); }
  void Think() override
  {
    Ring("think");
    // Lets a test change owners and registrations in the middle of the think pass.
    if (m_OnThink)
      m_OnThink();
  }
  void ThinkFromCallback() override { Ring("last"); }
  void OnAttach() override { Ring("attached"); }
  void OnDetach() override { Ring("detached"); }
  bool IsValidOwner(VisTypedEngineObject_cl* object) override { return !object->IsOfType(VisLightSource_cl::s_Type); }

  // Empties the record as well, so each check sees only the calls since the previous one.
  std::string TakeSounds() { return std::exchange(m_Sounds, ""); }
  std::function<void()> m_OnThink;

private:
  void Ring(const char* sound) { m_Sounds += std::string(sound) + " "; }
  std::string m_Sounds;
};
V_DEFINE_CLASS(Bell, VaelComponent, GameModule);

class VaelComponentTest : public GameTest
{
protected:
  Bell* AddBell()
  {
    Bell* bell = new Bell;
    m_Entity->AddComponent(bell);
    bell->RegisterForTick();
    // Drops the "attached" of the setup, so that tests begin with an empty record.
    bell->TakeSounds();
    return bell;
  }

  VisBaseEntity_cl* m_Entity = Spawn("VisBaseEntity_cl");
};
}

TEST_F(VaelComponentTest, TicksInEveryPassWhileItIsRegistered)
{
  Bell* bell = AddBell();
  // AddBell has already registered it. The second time must not lead to double calls.
  bell->RegisterForTick();
  bell->RegisterForSecondList();
  RunFrames();
  EXPECT_EQ(bell->TakeSounds(), "render pre think last ");
  // Leaves the first three passes only. The second list is separate and goes on calling.
  bell->LeaveTick();
  RunFrames();
  EXPECT_EQ(bell->TakeSounds(), "last ");
}

TEST_F(VaelComponentTest, ComesAndGoesInsideAPass)
{
  Bell* first = AddBell();
  Bell* second = AddBell();
  Bell* late = nullptr;
  // Runs when render and pre are over for both bells. The second one therefore misses only its
  // think call, and the late one must wait for the next frame.
  first->m_OnThink = [&] {
    m_Entity->RemoveComponent(second);
    first->LeaveTick();
    late = AddBell();
  };
  // Keeps the removed bell alive, because its record is still needed.
  const VSmartPtr<Bell> holder(second);
  RunFrames();
  EXPECT_EQ(first->TakeSounds(), "render pre think ");
  EXPECT_EQ(second->TakeSounds(), "render pre detached ");
  EXPECT_EQ(late->TakeSounds(), "");
  RunFrames();
  EXPECT_EQ(first->TakeSounds(), "");
  EXPECT_EQ(second->TakeSounds(), "") << "registered, but without an owner";
  EXPECT_EQ(late->TakeSounds(), "render pre think ");

  // The registration has survived without an owner, so the calls resume without another
  // RegisterForTick.
  m_Entity->AddComponent(second);
  RunFrames();
  EXPECT_EQ(second->TakeSounds(), "attached render pre think ");
}

TEST_F(VaelComponentTest, KnowsItsOwners)
{
  const VSmartPtr<Bell> bell(new Bell);
  bell->SetOwner(m_Entity);
  // Setting the same owner again must neither attach twice nor report an error.
  bell->SetOwner(m_Entity);
  EXPECT_EQ(bell->TakeSounds(), "attached ");
  EXPECT_TRUE(m_Errors.GetTexts().empty());

  VisLightSource_cl* light = Add<VisLightSource_cl>();
  EXPECT_FALSE(light->AddComponent(Add<Bell>()));
  // A refused owner still ends the old ownership: the bell leaves the entity and has no owner
  // afterwards.
  bell->SetOwner(light);
  EXPECT_EQ(bell->TakeSounds(), "detached ");
  EXPECT_FALSE(bell->GetOwner());
  ASSERT_EQ(m_Errors.GetTexts().size(), 2u);
  const VString reason = "Invalid owner for this Bell component: VisLightSource_cl";
  EXPECT_TRUE(m_Errors.GetTexts()[0].EndsWith(reason)) << m_Errors.GetTexts()[0].AsChar();
  EXPECT_EQ(m_Errors.GetTexts()[1], reason);
}

TEST_F(VaelComponentTest, OutlivesTheGame)
{
  const VSmartPtr<Bell> bell(AddBell());
  m_Entity->DisposeObject();
  // The bell outlives its entity and the application, so the shutdown must end its registration.
  GetApp().DeInitialize();
  EXPECT_FALSE(bell->IsRegisteredForTick());
}

TEST_F(VaelComponentTest, ReadsWhatDesignersBalance)
{
  m_Data.Write("Balance/lamp.xml", R"(<root>
    <value name="Radius" default="700"/>
    <value name="Radius"/>
    <value name="Unheard" default="1"/>
    <value name="Multiplier" default="bright"/>
    <subtype value="Street"><value name="Radius" default="900"/></subtype>
  </root>)");
  const struct
  {
    const char* subType;
    float radius;
  } cases[] = {{"", 700}, {"street", 900}, {"desk", 700}};
  for (int i = 0; i < 3; ++i)
  {
    const VString id(std::to_string(i + 1));
    LoadObjects(FormatString(R"(<Object class="VisLightSource_cl" id="%s"><Component class="VaelTechLevel">
                             <P n="File" v="Balance\lamp.xml"/><P n="SubType" v="%s"/></Component></Object>)",
                             id.AsChar(), cases[i].subType));
    EXPECT_EQ(Find<VisLightSource_cl>(id.AsChar())->GetRadius(), cases[i].radius) << cases[i].subType;
  }
  EXPECT_THAT(
      m_Errors.GetTexts(),
      testing::ElementsAre(VString("VaelTechLevel::ReadValues: Balance\\lamp.xml(4): a VisLightSource_cl has no "
                                   "variable 'Unheard'"),
                           VString("VaelTechLevel::ReadValues: Balance\\lamp.xml(5): 'bright' is no value for "
                                   "'Multiplier', which stays as it is")))
      << "once, though two lamps read them";

  // Two components ask for the same missing file. Only one error may join the two above, so a
  // failed attempt is remembered as well.
  for (int i = 0; i < 2; ++i)
  {
    VaelTechLevel* level = new VaelTechLevel;
    level->m_File = "Balance/missing.xml";
    m_Entity->AddComponent(level);
  }
  EXPECT_EQ(m_Errors.GetTexts().size(), 3u) << "a file is read once";
}
