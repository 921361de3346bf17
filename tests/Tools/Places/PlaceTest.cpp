#include "Tools/Places/Baking/BakedLight.h"
#include "Tools/Places/Place.h"
#include "Tools/Places/PlaceWriter.h"
#include "Tools/Places/PlacementCheck.h"
#include "tests/Support/HeardErrors.h"
#include "tests/Support/TempFolder.h"

#include <gtest/gtest.h>

namespace
{
// Two rooms side by side, with a wall between them. Only the west room has a lamp.
constexpr const char* kTwoRooms = R"(<Place min="0/0/0" max="1200/600/300" firstId="100">
  <Room min="0/0/0" max="600/600/300" walls="clock" floor="marble" ceiling="white_plaster"/>
  <Room min="600/0/0" max="1200/600/300" walls="clock" floor="marble" ceiling="white_plaster"/>
  <Light at="300/300/200" color="255/128/0" radius="1500" strength="2" key="lamp"/>
</Place>)";

struct MeanLight
{
  float west = 0;
  float east = 0;
};

MeanLight Measure(const Place& place)
{
  const BakedLight light({place.shape, place.GetLights(false), place.GetLights(true), place.sky});
  const std::vector<uint8_t> pixels = light.GetPixels();
  MeanLight mean;
  for (const ShapeVertex& vertex : place.shape.vertices)
  {
    const hkvVec2 at = light.GetTexCoord(vertex);
    const int pixel = static_cast<int>(at.y * static_cast<float>(light.GetHeight())) * light.GetWidth() +
                      static_cast<int>(at.x * static_cast<float>(light.GetWidth()));
    (vertex.position.x < 600 ? mean.west : mean.east) +=
        pixels[static_cast<size_t>(pixel) * 4] / static_cast<float>(place.shape.vertices.size());
  }
  return mean;
}
}

TEST(PlaceTest, BakedLightStaysInItsRoom)
{
  const TempFolder folder;
  const std::unique_ptr<Place> place = Place::Load(folder.Write("rooms.xml", kTwoRooms));
  ASSERT_TRUE(place);
  const MeanLight light = Measure(*place);
  EXPECT_GT(light.west, 20);
  EXPECT_LT(light.east, 1);
}

TEST(PlaceTest, NamesWhatItDoesNotKnowAndGoesOn)
{
  const TempFolder folder;
  HeardErrors errors;
  const std::unique_ptr<Place> place = Place::Load(folder.Write("odd.xml", R"(<Place min="0/0/0" max="100/100/100">
  <Put part="spaceship" at="0/0/0"/>
  <Lamp kind="laser" at="0/0/0"/>
  <Pudding/>
  <Put part="bench" at="50/50/0" count="2" step="100/0/0"/>
</Place>)"));
  ASSERT_TRUE(place);
  ASSERT_EQ(errors.GetTexts().size(), 3u);
  EXPECT_TRUE(errors.GetTexts()[0].EndsWith("odd.xml:2: part \"spaceship\" is not known"));
  EXPECT_TRUE(errors.GetTexts()[1].EndsWith("odd.xml:3: lamp \"laser\" is not known"));
  EXPECT_TRUE(errors.GetTexts()[2].EndsWith("odd.xml:4: element \"Pudding\" is not known"));
  EXPECT_FALSE(place->shape.triangles.empty());
}

TEST(PlaceTest, FindsPartsThatStandInEachOtherOrMayFillThePicture)
{
  const struct
  {
    const char* parts;
    const char* warning;
  } kCases[] = {
      {R"(<Put part="crate" at="0/0/0" size="60"/><Put part="crate" at="0/0/60" size="60"/>)", ""},  // on top
      {R"(<Put part="crate" at="0/0/0" size="60"/>
<Put part="crate" at="50/10/0" size="60"/>)",
       "odd.xml:1: crate stands in crate of line 2; move it, or say into=\"crate\""},
      {R"(<Put part="crate" at="0/0/0" size="60"/><Put part="crate" at="50/10/0" size="60" into="crate"/>)", ""},
      {R"(<Put part="pilaster" at="0/0/0" size="0/0/400"/><Put part="star_chart" at="0/0/-60" size="125"/>)",
       "odd.xml:1: pilaster stands in star_chart of line 1; move it, or say into=\"star_chart\""},
      {R"(<Put part="low_wall" at="0/0/0" size="300/35/100"/><Put part="low_wall" at="0/0/0" turn="90" size="300/35/100"/>)",
       ""},  // both parts belong to the building
      {R"(<Put part="low_wall" at="0/0/0" size="300/300/60"/><Put part="ladder" at="0/0/60" into="low_wall"/>)", ""},
      {R"(<Put part="low_wall" at="0/0/0" size="300/300/60"/>
<Put part="star_chart" at="0/0/120" size="60" into="low_wall"/>)",
       "odd.xml:2: star_chart lets the camera through, so it may fill the picture; make it solid, or build it with "
       "GivingWay"},
  };
  for (const auto& test : kCases)
  {
    const TempFolder folder;
    HeardErrors errors;
    const std::string file = folder.Write(
        "odd.xml", (std::string("<Place min=\"-200/-200/0\" max=\"200/200/300\">") + test.parts + "</Place>").c_str());
    EXPECT_EQ(CheckPlacement(*Place::Load(file)), std::string_view(test.warning).empty()) << test.parts;
    EXPECT_EQ(errors.GetTexts().size(), std::string_view(test.warning).empty() ? 0u : 1u) << test.parts;
    EXPECT_TRUE(errors.GetTexts().empty() || errors.GetTexts()[0].EndsWith(test.warning)) << test.parts;
  }
}

TEST(PlaceTest, GroupsCarryWhatIsInThem)
{
  const TempFolder folder;
  const std::unique_ptr<Place> place = Place::Load(folder.Write("group.xml", R"(<Place min="0/0/0" max="100/100/100">
  <Group at="1000/0/0" turn="90">
    <Lamp kind="sconce" at="100/0/200" turn="10" key="a"/>
    <Thing model="Assets/x.model" at="0/50/0" key="b"/>
  </Group>
</Place>)"));
  ASSERT_EQ(place->things.size(), 2u);
  EXPECT_NEAR(place->things[0].position.GetDistanceTo({1000, 100, 200}), 0, 0.01f);
  EXPECT_EQ(place->things[0].yaw, 100);
  EXPECT_NEAR(place->things[1].position.GetDistanceTo({950, 0, 0}), 0, 0.01f);
  // The lamp looks along x, and its light must be in front of it.
  ASSERT_EQ(place->lights.size(), 1u);
  EXPECT_GT(place->lights[0].light.position.x, 1030);
}

TEST(PlaceTest, MergesTheLevelsObjectsWithThoseOfThePlace)
{
  const TempFolder folder;
  ASSERT_TRUE(MakePlace(folder.Write("rooms.xml", kTwoRooms), folder.GetPath("data"), folder.GetPath("objects")));
  folder.Write(
      "level/rooms.zone",
      R"(<ZoneObjects version="1" zone="rooms"><Layer name="rooms"><Object class="VaelDoor" id="1"/></Layer></ZoneObjects>)");
  folder.Write(
      "level/House.xml",
      R"(<Scene version="1"><Zone name="rooms"/><Zone name="rooms" ambient="1/2/3"/><Zone name="cellar"/></Scene>)");
  ASSERT_TRUE(MergeZones(folder.GetPath("level"), folder.GetPath("objects"), folder.GetPath("out")));

  const std::string zone = folder.Read("out/rooms.zone"), scene = folder.Read("out/House.xml");
  EXPECT_NE(zone.find("class=\"VaelDoor\""), std::string::npos);
  EXPECT_NE(zone.find("class=\"VisStaticMeshInstance_cl\" id=\"100\""), std::string::npos);
  EXPECT_NE(zone.find("key=\"lamp\""), std::string::npos);
  EXPECT_NE(scene.find("ambient=\"1/2/3\""), std::string::npos);
  EXPECT_EQ(scene.find("ambient"),
            scene.rfind("ambient", scene.find("ambient=\"1/2/3\"") - 1));  // the first zone must also have a colour
  EXPECT_EQ(scene.find("ambient", scene.find("cellar")), std::string::npos);
}
