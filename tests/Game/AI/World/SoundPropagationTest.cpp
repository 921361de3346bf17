/*
 * Loads a small house of zones and portals and measures how far a sound travels between pairs of
 * points. The scene change needs a frame to run before the graph is rebuilt from it.
 */
#include "Game/AI/World/SoundPropagationGraph.h"
#include "tests/Support/GameTest.h"

// Four rooms of 1000 x 1000. Rooms 1, 2 and 3 are in a row with doors between them. The door of room 4 leads nowhere.
TEST_F(GameTest, SoundTravelsThroughDoorsAndNotThroughWalls)
{
  m_Data.Write("Test/House.xml", R"(<Scene version="1">
    <VisZone id="1" min="0/0/0" max="1000/1000/300"/>
    <VisZone id="2" min="1001/0/0" max="2000/1000/300"/>
    <VisZone id="3" min="2001/0/0" max="3000/1000/300"/>
    <VisZone id="4" min="0/1001/0" max="1000/2000/300"/>
    <Portal from="1" to="2" points="1000/0/0 1000/100/0 1000/100/200 1000/0/200"/>
    <Portal from="2" to="3" points="2000/900/0 2000/1000/0 2000/1000/200 2000/900/200"/>
  </Scene>)");
  GetApp().m_NextScene = "Test/House";
  RunFrames();

  AISoundPropagationGraph graph;
  graph.Rebuild();
  // The first door spans y from 0 to 100 and the second from 900 to 1000, so the shortest way
  // between them is 1000 in x and 800 in y, about 1280.6. Source and receiver add 100 each.
  const float kBetweenDoors = hkvVec3(1000, 800, 0).GetLength();
  const struct
  {
    const char* text;
    hkvVec3 source, receiver;
    float distance;  // 0 if the sound can't be heard
  } kCases[] = {{"in one room", {100, 100, 0}, {900, 100, 0}, 800},
                {"to the next room", {900, 50, 0}, {1100, 50, 0}, 200},
                {"through two doors", {900, 50, 0}, {2100, 950, 0}, 200 + kBetweenDoors},
                {"back", {2100, 950, 0}, {900, 50, 0}, 200 + kBetweenDoors},
                {"into a closed room", {500, 900, 0}, {500, 1100, 0}, 0},
                {"out of the house", {500, 900, 0}, {500, -100, 0}, 0},
                {"outside", {-500, 0, 0}, {-500, 300, 0}, 300}};
  for (const auto& one : kCases)
  {
    SCOPED_TRACE(one.text);
    // It starts at 0 and must still be 0 when there is no path, so one comparison serves both
    // outcomes.
    float distance = 0;
    EXPECT_EQ(graph.ComputeSoundPath(one.source, one.receiver, &distance, -1), one.distance > 0);
    EXPECT_NEAR(distance, one.distance, 0.1f);
  }
}
