#include "Engine/Base/Files/Files.h"
#include "Engine/Scene/Loading/SceneFile.h"
#include "tests/Support/HeardErrors.h"
#include "tests/Support/TempFolder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace
{
class TestSceneManager : public IVisSceneManager_cl
{
public:
  VisObject3D_cl* GetStreamingReferenceSafe() const override { return nullptr; }
};
}

class SceneFileTest : public testing::Test
{
protected:
  SceneFileTest() { Vision::File.AddDataDirectory(m_Folder.GetPath(), true); }
  ~SceneFileTest() override { Vision::File.RemoveDataDirectory(m_Folder.GetPath()); }

  bool Read(const std::string& content)
  {
    // Starting afresh keeps items of an earlier call out of this one, which matters when a test
    // reads in a loop.
    m_Scene = VSceneFile();
    m_Folder.Write("Museum/Nocturne.xml", "<Scene version=\"1\">\n" + content + "</Scene>");
    return m_Scene.Read("Museum/Nocturne.xml");
  }

  TempFolder m_Folder;
  HeardErrors m_Errors;
  VSceneFile m_Scene;
};

TEST_F(SceneFileTest, DescribesZonesStagesAndTheirNeighbours)
{
  // Names match whatever their case ("First" finds "first", "Lobby" finds "lobby"), and the stages
  // name zones and a set that only follow further down. Neither may cause a warning.
  ASSERT_TRUE(Read(R"(
    <Environment cubeMap="cm.dds" cubeMapStrength="0.5" sky="night" ambient="51/0/255" fog="1" fogColor="10/12/20"
                 fogStart="2000" fogEnd="12000"/>
    <Stage name="lobby" zoneSet="First" text="ui_stage_lobby"/>
    <Stage name="lobby at night" zone="Lobby" childLayer="alarm"/>
    <Zone name="lobby" min="-1000/-1000/-50" max="1000/1500/400" ambient="18/20/28" gradingTexture="Textures\cg.dds"/>
    <Zone name="stairs" min="1000/0/-50" max="1600/600/900" exposure="0.02,1.1" active="0" sky="day"/>
    <ZoneSet name="first"><Member zone="lobby" state="0"/><Member zone="stairs" of="lobby"/></ZoneSet>
    <Objects><Object class="VisObject3D_cl" id="100"/></Objects>)"));
  EXPECT_THAT(m_Errors.GetTexts(), testing::IsEmpty());

  EXPECT_EQ(m_Scene.m_Environment.cubeMapStrength, 0.5f);
  // The ambient colour becomes a grid: 51 / 255 = 0.2, 0 and 255 / 255 = 1.
  EXPECT_EQ(m_Scene.m_Environment.lightGrid->EvaluateColorAtPosition({}, {}), hkvVec3(0.2f, 0, 1));
  EXPECT_TRUE(m_Scene.m_Environment.fog.isActive);
  EXPECT_EQ(m_Scene.m_Environment.fog.end, 12000.0f);

  ASSERT_EQ(m_Scene.m_Zones.size(), 2u);
  EXPECT_EQ(m_Scene.m_Zones[0].ambient, VColorRef(18, 20, 28));
  // Without the attributes a zone is active and its exposure automatic; the second zone, which
  // gives both, turns both off.
  EXPECT_TRUE(m_Scene.m_Zones[0].exposure.isAutomatic && m_Scene.m_Zones[0].isActive);
  EXPECT_EQ(m_Scene.m_Zones[1].boundingBox.m_vMax, hkvVec3(1600, 600, 900));
  EXPECT_FALSE(m_Scene.m_Zones[1].exposure.isAutomatic || m_Scene.m_Zones[1].isActive);
  EXPECT_EQ(m_Scene.m_Zones[1].exposure.maximum, 1.1f);

  EXPECT_EQ(m_Scene.m_Stages[0].zone, "lobby") << "a stage stands for the zone of its name";
  // A reference keeps the spelling of the file, though it names the zone "lobby".
  EXPECT_EQ(m_Scene.m_Stages[1].zone, "Lobby");
  // A member without a state gets 1.
  EXPECT_EQ(m_Scene.m_ZoneSets[0].members[1].state, 1);
  EXPECT_EQ(m_Scene.m_ZoneSets[0].members[1].of, "lobby");
  EXPECT_EQ(m_Scene.m_Objects.m_Objects.size(), 1u);
}

TEST_F(SceneFileTest, JoinsVisibilityZonesOnBothSidesOfAPortal)
{
  // The second portal has no "to", so it leads out of the zones and its far side stays null.
  ASSERT_TRUE(Read(R"(
    <VisZone id="1" min="0/0/0" max="100/100/100"/><VisZone id="2" min="100/0/0" max="200/100/100"/>
    <Portal from="1" to="2" points="100/0/0 100/100/0 100/100/100"/><Portal from="2" points="200/0/0 200/9/0 200/9/9"/>)"));
  TestSceneManager manager;
  m_Scene.SetUp(manager);
  std::vector<VisVisibilityZone_cl*> zones;
  manager.FindVisibilityZones({50, 50, 50}, zones);
  // The second search adds to the list instead of replacing it, so zones[0] is the zone with ID 1
  // and zones[1] the one with ID 2.
  manager.FindVisibilityZones({150, 50, 50}, zones);
  ASSERT_EQ(zones.size(), 2u);
  ASSERT_EQ(zones[0]->m_Portals.size(), 1u);
  EXPECT_EQ(zones[1]->m_Portals.size(), 2u);
  // Both zones list the same portal object, not a copy for each side.
  EXPECT_EQ(zones[1]->m_Portals[0], zones[0]->m_Portals[0]);
  EXPECT_EQ(zones[0]->m_Portals[0]->m_Zones[1], zones[1]);
  EXPECT_EQ(zones[1]->m_Portals[1]->m_Zones[1], nullptr);
}

TEST_F(SceneFileTest, OneBadItemCostsOneWarningWithItsLine)
{
  // Each item breaks one rule beside the good zone "a" and the visibility zone 1. Among them are a
  // minimum above its maximum (5 against 1), a name that differs from another only in case, a
  // colour part above 255, an ID used twice, a portal from a zone to itself and a portal with only
  // two points.
  const char* const cases[] = {
      R"(<Zone min="0/0/0" max="1/1/1"/>)",
      R"(<Zone name="b"/>)",
      R"(<Zone name="b" min="0/0" max="1/1/1"/>)",
      R"(<Zone name="b" min="0/0/5" max="1/1/1"/>)",
      R"(<Zone name="A" min="0/0/0" max="1/1/1"/>)",
      R"(<Zone name="b" min="0/0/0" max="1/1/1" exposure="bright"/>)",
      R"(<Zone name="b" min="0/0/0" max="1/1/1" ambient="300/0/0"/>)",
      R"(<ZoneSet name="s"><Member zone="nowhere"/></ZoneSet>)",
      R"(<ZoneSet name="s"><Member zone="a" of="nowhere"/></ZoneSet>)",
      R"(<ZoneSet name="s"><Member zone="a" state="3"/></ZoneSet>)",
      R"(<Stage name="nowhere"/>)",
      R"(<Stage name="a" zoneSet="nothing"/>)",
      R"(<VisZone id="1" min="0/0/0" max="1/1/1"/>)",
      R"(<VisZone min="0/0/0" max="1/1/1"/>)",
      R"(<Portal from="1" to="9" points="0/0/0 1/0/0 1/1/0"/>)",
      R"(<Portal from="1" to="1" points="0/0/0 1/0/0 1/1/0"/>)",
      R"(<Portal from="1" points="0/0/0 1/0/0"/>)",
      R"(<Portal from="1" points="0/0/0 1/0/0 left"/>)",
      R"(<Weather/>)",
      R"(<Environment fogStart="near"/>)",
      R"(<Objects><Object class="Nothing" id="1"/></Objects>)",
  };
  for (const char* item : cases)
  {
    SCOPED_TRACE(item);
    m_Errors.Forget();
    EXPECT_TRUE(Read(R"(<Zone name="a" min="0/0/0" max="1/1/1"/><VisZone id="1" min="0/0/0" max="1/1/1"/>)"
                     "\n" +
                     std::string(item) + "\n<ZoneSet name=\"last\"/>"));
    // ElementsAre with one matcher also fails if a second warning follows from the first.
    EXPECT_THAT(
        m_Errors.GetTexts(),
        testing::ElementsAre(testing::Truly([](const VString& text) { return text.Contains("Nocturne.xml:3: "); })));
    // The set after the bad item shows that reading went on.
    EXPECT_EQ(m_Scene.m_ZoneSets.back().name, "last");
  }
}

TEST_F(SceneFileTest, FindsTheSkyBesideTheScene)
{
  // A missing list of skies is no error; the answer is just empty, as it is for a name that isn't
  // listed.
  EXPECT_EQ(FindSkyModel("Museum/Nocturne.xml", "night"), "");
  m_Folder.Write("Museum/SkyBoxes.xml", R"(<SkyBoxes><SkyBox name="Night" model="skyb_night.model"/></SkyBoxes>)");
  EXPECT_EQ(FindSkyModel("Museum/Nocturne.xml", "night"), "skyb_night.model");
  EXPECT_EQ(FindSkyModel("Museum/Nocturne.xml", "day"), "");
  EXPECT_THAT(m_Errors.GetTexts(), testing::IsEmpty());
}
