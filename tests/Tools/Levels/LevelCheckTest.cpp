/*
 * Writes a small level as files, reads it back and lets LevelCheck look for references that lead
 * nowhere. Check is the centre: it puts the objects of the test into the zone "yard", adds a fixed
 * scene and a fixed zone "hall", and runs the checker, whose messages gather in m_Errors. Tests
 * that call it several times and expect messages have to forget the old ones between calls.
 * TestNode and TestScene supply variables of the kinds that the checker knows.
 */
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Scene/Component.h"
#include "Engine/Scene/Entity.h"
#include "Game/App/GameModule.h"
#include "Tools/Levels/LevelCheck.h"
#include "Tools/Levels/LevelNames.h"
#include "tests/Support/HeardErrors.h"
#include "tests/Support/TempFolder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace
{
constinit VModule TestModule("Test");

// A component that refers to other objects, like the nodes of cutscenes.
class TestNode : public IVObjectComponent
{
  V_DECLARE_CLASS

public:
  static void BuildVarList(VARIABLE_LIST& list)
  {
    list.Add<&TestNode::m_Target>("Target", "", "", "VaelReference");
    // Serialize leaves this variable out, so a value set in a zone is lost on loading and 45 comes
    // back. The checker has to report that.
    list.Add<&TestNode::m_Forgotten>("Forgotten", "45", "");
    list.Add<&TestNode::m_Line>("Line", "", "", "VaelDialogLocaTextNames?title=Line");
    list.Add<&TestNode::m_Clip>("Clip", "", "", "Animations");
    list.Add<&TestNode::m_Sound>("SoundEventName", "", "");
  }
  void Serialize(VArchive& archive) override { archive.Exchange(m_Target, m_Line, m_Clip, m_Sound); }

  VString m_Target;
  VString m_Line;
  VString m_Clip;
  VString m_Sound;
  float m_Forgotten = 45.0f;
};
V_DEFINE_CLASS(TestNode, IVObjectComponent, TestModule);
V_REGISTER_VARIABLES(TestNode, BuildVarList, "Node");

class TestScene : public VisBaseEntity_cl
{
  V_DECLARE_CLASS

public:
  // Params has no member behind it; its text gives values to names such as "who" that the nodes
  // use as targets.
  static void BuildVarList(VARIABLE_LIST& list) { list.AddWithoutMember("Params", ""); }
};
V_DEFINE_CLASS(TestScene, VisBaseEntity_cl, TestModule);
V_REGISTER_VARIABLES(TestScene, BuildVarList, "Scene");
}

// A level with two zones: "yard" with the objects of the test, and "hall".
class LevelCheckTest : public testing::Test
{
protected:
  LevelCheckTest()
  {
    Vision::RegisterModule(&GameModule);
    Vision::RegisterModule(&TestModule);
    Vision::File.AddDataDirectory(m_Folder.GetPath(), true);
    m_Folder.Write("texts_common.csv", "_audiolocale,en\ndlg_hello_v1,Hello");
    m_Folder.Write("Granny/pla_jump.gr2", "");
    m_Folder.Write("fmod/vael.events.xml", "<soundproject><event name='vael/bell'/></soundproject>");
    // Made last, when the files with the texts, clips and sound events are there to be found.
    m_Assets = std::make_unique<LevelNames>();
  }
  // The body runs before the members are destroyed, so the directory is taken out while the folder
  // still exists.
  ~LevelCheckTest() override { Vision::File.RemoveDataDirectory(m_Folder.GetPath()); }

  void Check(const std::string& yard, const std::string& scene = "")
  {
    m_Folder.Write("Test.xml", R"(<Scene version="1"><Zone name="yard" min="0/0/0" max="9/9/9"/>
      <Zone name="hall" min="9/0/0" max="18/9/9"/>
      <VisZone id="1" min="0/0/0" max="900/900/900"/><VisZone id="2" min="900/0/0" max="1800/900/900"/>
      <Objects><Object class="VisObject3D_cl" id="1" key="always"/></Objects>)" +
                                   scene + "</Scene>");
    m_Folder.Write("yard.zone", "<ZoneObjects version=\"1\">\n" + yard + "</ZoneObjects>");
    m_Folder.Write("hall.zone", R"(<ZoneObjects version="1"><Layer name="hall_child_alarm">
      <Object class="VisLightSource_cl" id="20" key="lamp" name="Red lamp"/></Layer></ZoneObjects>)");
    // A fresh scene and an emptied map keep anything of the previous level out of this check.
    m_Scene = VSceneFile();
    m_Scene.Read("Test.xml");
    m_Zones.clear();
    for (const char* zone : {"yard", "hall"})
      m_Zones[zone].ReadZoneFile((std::string(zone) + ".zone").c_str());
    LevelCheck(m_Scene, m_Zones, *m_Assets).Run();
  }

  TempFolder m_Folder;
  HeardErrors m_Errors;
  VSceneFile m_Scene;
  ZoneFiles m_Zones;
  std::unique_ptr<LevelNames> m_Assets;
};

TEST_F(LevelCheckTest, AcceptsWhatTheGameFinds)
{
  // The lamp can be named by key or name in any case or by its ID, although it is in the other
  // zone. "who" and "where" are found through the Params of the scene, and "Child:hand" through
  // the object inside it.
  for (const char* reference : {"", "Avatar", "LAMP", "red lamp", "20", "20#the red one", "lamp,Pivot", "Marker:1,2,3",
                                "Param2", "who", "where", "Child:hand", "Stage:yard", "lamp@=glow"})
  {
    SCOPED_TRACE(reference);
    Check(std::string(R"(<Object class="TestScene" id="10"><P n="Params" v="who=guard;where=gate"/>
            <Component class="TestNode"><P n="Target" v=")") +
              reference + R"("/></Component><Object class="VisObject3D_cl" id="11" key="hand"/></Object>)",
          R"(<Stage name="yard"/><Stage name="hall" childLayer="alarm"/>
             <Portal from="1" to="2" points="885/0/0 885/100/0 885/100/200"/>)");
    EXPECT_THAT(m_Errors.GetTexts(), testing::IsEmpty());
  }
}

TEST_F(LevelCheckTest, FindsWhatIsNotThere)
{
  // Each entry has a single fault. A target may name an object of another zone, but a trigger's
  // link to one is reported.
  const struct
  {
    const char* yard;
    // A part of the message. "the ID 1 " ends with a space so that no longer number matches, and
    // "'45" leaves its quote open so that decimals may follow.
    const char* warning;
  } objects[] = {
      {R"(<Object class="VisObject3D_cl" id="20"/>)", "the ID 20"},
      {R"(<Object class="TestScene" id="10"><Component class="TestNode"><P n="Forgotten" v="80"/></Component></Object>)",
       "yard.zone:2: Forgotten is '80' here but loads as '45"},
      {R"(<Object class="VisObject3D_cl" id="1"/>)", "the ID 1 "},
      {R"(<Object class="VisObject3D_cl" id="10" key="17"/>)", "'17'"},
      {R"(<Object class="VisBaseEntity_cl" id="10" model="gone.model"/>)", "gone.model"},
      {R"(<Object class="VisBaseEntity_cl" id="10" light="1"/>)", "no light"},
      {R"(<Object class="VisBaseEntity_cl" id="10"><Link id="a" to="99"/></Object>)", "99, which isn't there"},
      {R"(<Object class="VisBaseEntity_cl" id="10"><Trigger source="a" to="20" target="b"/></Object>)", "another zone"},
      {R"(<Object class="TestScene" id="10"><Component class="TestNode"><P n="Target" v="lmp"/></Component></Object>)",
       "'lmp'"},
      {R"(<Object class="TestScene" id="10"><Component class="TestNode"><P n="Target" v="21"/></Component></Object>)",
       "'21'"},
      {R"(<Object class="VaelStagePortal" id="10"><P n="FirstStage" v="hall"/><P n="SecondStage" v="yrd"/></Object>)",
       "no stage 'yrd'"},
      {R"(<Object class="VaelAnnotationBox" id="10"><P n="BoxType" v="Exclude"/></Object>)", "forbids every leap"},
  };
  for (const auto& test : objects)
  {
    SCOPED_TRACE(test.yard);
    m_Errors.Forget();
    Check(test.yard);
    ASSERT_EQ(m_Errors.GetTexts().size(), 1u);
    EXPECT_TRUE(m_Errors.GetTexts()[0].Contains(test.warning)) << m_Errors.GetTexts()[0].AsChar();
  }
  // The case of a child layer counts: "Alarm" isn't "alarm". The portal lies at 500, deep inside
  // zone 1, which ends at 900; the one at 885 in the test above is near enough to the border.
  for (const char* scene : {R"(<Environment sky="night"/>)", R"(<Stage name="hall" childLayer="Alarm"/>)",
                            R"(<Portal from="1" to="2" points="500/0/0 500/100/0 500/100/200"/>)"})
  {
    SCOPED_TRACE(scene);
    m_Errors.Forget();
    Check("", scene);
    EXPECT_EQ(m_Errors.GetTexts().size(), 1u);
  }
}

TEST_F(LevelCheckTest, FindsMissingTextsClipsAndSounds)
{
  // A component can also be written as an element named after its class, with its variables as
  // attributes. The text 'dlg_hello' is accepted although the table has only 'dlg_hello_v1'.
  Check(
      "<Object class='TestScene' id='10'><TestNode Line='dlg_hello' Clip='pla_jump' SoundEventName='vael/bell'/>"
      "</Object>");
  EXPECT_THAT(m_Errors.GetTexts(), testing::IsEmpty());
  Check(
      "<Object class='TestScene' id='10'><TestNode Line='dlg_helo' Clip='jump' SoundEventName='vael/ball'/></Object>");
  ASSERT_EQ(m_Errors.GetTexts().size(), 3u);
  EXPECT_TRUE(m_Errors.GetTexts()[0].Contains("yard.zone:2: Line names the text 'dlg_helo', which isn't there"));
  EXPECT_TRUE(m_Errors.GetTexts()[1].Contains("animation 'jump'"));
  EXPECT_TRUE(m_Errors.GetTexts()[2].Contains("sound event 'vael/ball'"));
}

TEST_F(LevelCheckTest, ChecksWhatOneCutsceneGivesToAnother)
{
  // The cutscene 'say' takes its text from the parameter "text", which the other cutscene fills in
  // when it starts 'say'.
  const auto check = [this](const char* text) {
    m_Errors.Forget();
    Check(std::string("<Object class='Cutscene' id='10' key='say'>\n"
                      "<DialogTake nodeId='1' NodeParams='engineObjectID=who;locaTextName=text'/></Object>\n"
                      "<Object class='Cutscene' id='11'>\n"
                      "<StartCutsceneNode nodeId='1' engineObjectID='say' Params='who=lamp;text=") +
          text + "'/></Object>");
    return m_Errors.GetTexts();
  };
  EXPECT_THAT(check("dlg_hello"), testing::IsEmpty());
  const std::vector<VString> faults = check("dlg_helo");
  ASSERT_EQ(faults.size(), 1u);
  EXPECT_TRUE(faults[0].Contains("yard.zone:5: locaTextName names the text 'dlg_helo', which isn't there"));
}

TEST_F(LevelCheckTest, FindsFaultsInTheGraphsOfCutscenes)
{
  const struct
  {
    const char* nodes;
    const char* fault;  // "" if there is none
  } cases[] = {
      {"<IfNode nodeId='1'/>\n<CommentNode nodeId='2' ands='1:set'/>\n<CommentNode nodeId='3' ors='1:unset,2'/>", ""},
      {"<LoopBack nodeId='1' ands='2' LoopTarget='2'/>\n<CommentNode nodeId='2' ors='3,1'/>\n<CommentNode nodeId='3'/>",
       ""},
      {"<RandomNode nodeId='1' Outcomes='a,b'/>\n<CommentNode nodeId='2' ands='1:b'/>", ""},
      {"<CommentNode nodeId='1'/>\n<CommentNode nodeId='1'/>", ":4: the nodeId 1 is that of another node, in line 3"},
      {"<CommentNode nodeId='1'/>\n<CommentNode nodeId='2' ands='1,7'/>", ":4: ands names node '7', which isn't there"},
      {"<CommentNode nodeId='1'/>\n<StopNode nodeId='2' TargetNodeId='x'/>",
       ":4: TargetNodeId names node 'x', which isn't there"},
      {"<IfNode nodeId='1'/>\n<CommentNode nodeId='2' ands='1:maybe'/>",
       ":4: ands waits for 'maybe', but node 1 never ends with that"},
      {"<CommentNode nodeId='1' outs='2'/>\n<CommentNode nodeId='2'/>",
       ":3: outs names node 2, which doesn't wait for this one"},
      {"<CommentNode nodeId='1' ands='2'/>\n<CommentNode nodeId='2' ors='1'/>\n<CommentNode nodeId='3' ands='3'/>",
       ":3: nothing ever leads to node 1: it waits for nodes that wait for it"},
      {"<CommentNode nodeId='1' NodeParams='Lenth=time'/>",
       ":3: NodeParams names the property 'Lenth', which a CommentNode doesn't have"},
      {"<SoundSimpleNode nodeId='1' SoundEventName='vael/bell' Block='FALSE' Length='2'/>", ""},
      {"<SoundSimpleNode nodeId='1' SoundEventName='vael/bell' Block='FALSE'/>",
       ":3: Block=\"FALSE\" without a Length would stop the sound in the frame in which it starts"},
      {"<SoundNode nodeId='1' Mode='Together with Node' Block='FALSE'/>",
       ":3: Block=\"FALSE\" without a Length would stop the sound in the frame in which it starts"},
      {"<WaitUntilTargetIsCloseNode nodeId='1' Target='always' Distance='600'/>", ""},
      {"<WaitUntilTargetIsCloseNode nodeId='1' Target='always' Distance='95'/>",
       ":3: the Distance is measured to the head of Target 'always'; 'always,Pivot' stands for the feet"},
  };
  for (const auto& test : cases)
  {
    m_Errors.Forget();
    Check(std::string("<Object class='Cutscene' id='10'>\n") + test.nodes + "</Object>");
    // Only the first message is compared; the number of messages isn't checked here.
    const VString fault = m_Errors.GetTexts().empty() ? VString() : m_Errors.GetTexts()[0];
    // Skips the 9 letters of "yard.zone", so the rest, from the colon before the line number, must
    // match completely.
    EXPECT_EQ(fault.Mid(std::max(0, fault.Find("yard.zone") + 9)), fault.IsEmpty() ? "" : test.fault) << test.nodes;
    // Without a message the comparison above is between two empty texts and passes, so a fault
    // that wasn't found shows up here.
    EXPECT_EQ(fault.IsEmpty(), std::string_view(test.fault).empty()) << test.nodes;
  }
}

TEST_F(LevelCheckTest, TellsTheGameOfObjectsThatAreNotLoaded)
{
  // The name contains a tab, written as &#9;. Tabs separate the columns of the result, so it has
  // to come out as a space.
  Check("<Object class=\"VisBaseEntity_cl\" id=\"10\" name=\"Lamp&#9;post\" vaelId=\"post\" light=\"20\"/>");
  // The columns are ID, name, vaelId, child layer and light, with 0 for no light. The rows follow
  // the IDs across the scene and both zones, and "hall_child_alarm" is shortened to "alarm".
  EXPECT_EQ(WriteShapeInfo(m_Scene, m_Zones), "1\t\t\t\t0\n10\tLamp post\tpost\t\t20\n20\tRed lamp\t\talarm\t0\n");
}
