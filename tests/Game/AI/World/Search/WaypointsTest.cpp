/*
 * Checks how a search spreads its probability over waypoints, how the tables follow waypoints that
 * come and go, how near and far ones are picked, and how a damaged table file is reported. The
 * fixture loads the waypoints as level objects first and then hands over tables built on the ids
 * the manager returns, so table row and waypoint index agree: 300 is index 0 and 304 is index 4.
 * The tests on the manager start from that state, while the test of damaged files uses a table of
 * its own.
 */
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/Search/AIWaypoints.h"
#include "tests/Support/GameTest.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

// Five waypoints in a row, 600 apart. Neighbours see each other. The last one can't be reached.
class WaypointsTest : public GameTest
{
protected:
  static constexpr int kCount = 5;

  WaypointsTest()
  {
    VString objects;
    for (int i = 0; i < kCount; ++i)
      objects += FormatString("<Object class='AIWaypoint' id='%d' pos='%d/0/0'/>", 300 + i, 600 * i);
    LoadObjects(objects);
    AIWaypointTables tables;
    tables.ids = GetWaypoints().GetWaypointIDs();
    // Both tables are filled row by row, so the entry for a pair stands at from * kCount + to, and
    // each table ends with 25 entries.
    for (int from = 0; from < kCount; ++from)
    {
      for (int to = 0; to < kCount; ++to)
      {
        const int steps = std::abs(to - from);
        // A waypoint always reaches itself, even the last one. From 3 to 4 there is sight but no
        // path, so the pair gets visibility true and distance -1, while 0 to 2 gets 1200.
        const bool isReachable = steps == 0 || (from != kCount - 1 && to != kCount - 1);
        tables.visibility.push_back(steps <= 1);
        tables.reachability.push_back(!isReachable ? -1.0f : steps == 0 ? 1.0f : 600.0f * static_cast<float>(steps));
      }
    }
    GetWaypoints().SetTables(tables);
  }

  AIWaypointMgr& GetWaypoints() { return *m_Zone.GetContext().waypoints; }
  std::vector<float> GetProbabilities()
  {
    std::vector<float> probabilities;
    for (int i = 0; i < GetWaypoints().GetWaypointCount(); ++i)
      probabilities.push_back(GetWaypoints().GetProbability(i));
    return probabilities;
  }
  void ExpectProbabilities(const std::vector<float>& expected)
  {
    EXPECT_THAT(GetProbabilities(), testing::Pointwise(testing::FloatNear(0.001f), expected));
  }

  AIZone m_Zone{nullptr};
};

TEST_F(WaypointsTest, TheThreatIsWhereNobodyHasLooked)
{
  AIWaypointMgr& waypoints = GetWaypoints();
  m_Zone.GetContext().clock = 10;
  waypoints.StartSearchAt({30, 0, 0});
  // Waypoint 0 is nearest and sees 0 and 1, and 4 has no path, so these three get nothing. The
  // rest is shared in inverse ratio to the path from waypoint 0: 1200 and 1800 give 3 to 2, or 0.6
  // and 0.4.
  ExpectProbabilities({0, 0, 0.6f, 0.4f, 0});
  waypoints.Update();
  EXPECT_FALSE(waypoints.IsEveryWaypointVisited());

  m_Zone.GetContext().clock = 12;
  waypoints.DistributeProbability(*waypoints.GetWaypoint(2));
  // Waypoint 2 sees 1, 2 and 3, so the whole probability moves to 0, the one reachable place out
  // of sight.
  ExpectProbabilities({1, 0, 0, 0, 0});

  // From here all reachable waypoints except for the first are visible.
  waypoints.DistributeProbability(*waypoints.GetWaypoint(4));
  ExpectProbabilities({1, 0, 0, 0, 0});
  waypoints.Update();
  EXPECT_TRUE(waypoints.IsEveryWaypointVisited());
}

TEST_F(WaypointsTest, WaypointsKeepTheirDistancesWhenAnotherGoes)
{
  AIWaypointMgr& waypoints = GetWaypoints();
  Find<AIWaypoint>("301")->DisposeObject();
  // The later waypoints move down one index, so 303 goes from 3 to 2, and its table entries must
  // move with it: 300 to 303 is still 1800. Index 1 is now 302, two steps from 300 and so out of
  // sight.
  EXPECT_EQ(Find<AIWaypoint>("303")->GetIndex(), 2);
  EXPECT_EQ(waypoints.GetPathDistance(0, 2), 1800);
  EXPECT_FALSE(waypoints.CanSee(0, 1));

  LoadObjects("<Object class='AIWaypoint' id='310'/>");
  // Four waypoints were left, so the new one is appended as index 4. No table entry covers it,
  // which reads as no path.
  EXPECT_EQ(waypoints.GetPathDistance(0, 4), -1) << "came after the tables";
  EXPECT_EQ(waypoints.FindWaypointByUniqueID(310)->GetIndex(), 4);
  EXPECT_FALSE(waypoints.FindWaypointByUniqueID(301));
}

TEST_F(WaypointsTest, FarWaypointsAreAtLeastTenMetresAway)
{
  // The choice is random, so it is repeated. From x = 600 the waypoints 0 and 2 are only 600 away,
  // and 3 is 1200 away, so 3 and 4 are the valid answers.
  for (int i = 0; i < 20; ++i)
    EXPECT_GE(GetWaypoints().GetRandomFarWaypoint({600, 0, 0})->GetIndex(), 3);
  EXPECT_EQ(GetWaypoints().FindNearestWaypoint({800, 0, 0})->GetIndex(), 1);
  Find<AIWaypoint>("303")->DisposeObject();
  Find<AIWaypoint>("304")->DisposeObject();
  // What is left lies within 600 of the spot, and the answer is null instead of the farthest of
  // the near ones.
  EXPECT_FALSE(GetWaypoints().GetRandomFarWaypoint({600, 0, 0}));
}

TEST_F(WaypointsTest, ADamagedTableIsReportedWithItsLine)
{
  // This pair is complete, so the last file fails only because the pair of 1 and 2 is absent.
  const std::string self =
      "<Visibility fromWaypointUniqueID='1' toWaypointUniqueID='1'>1</Visibility>"
      "<Reachability fromWaypointUniqueID='1' toWaypointUniqueID='1'>1</Reachability>";
  const std::pair<std::string, const char*> kFiles[] = {
      {"<AIWaypoints>", "Could not load file Test/tables.xml: "},
      {"<Waypoints/>", "root element 'AIWaypoints' missing."},
      {"<AIWaypoints>\n<Visibility toWaypointUniqueID='1'/></AIWaypoints>",
       "line #2 is missing the 'fromWaypointUniqueID' attribute."},
      {"<AIWaypoints><Visibility fromWaypointUniqueID='1' toWaypointUniqueID='x'/></AIWaypoints>",
       "attribute 'toWaypointUniqueID' could not be parsed into a long long: 'x'."},
      {"<AIWaypoints><Visibility fromWaypointUniqueID='1' toWaypointUniqueID='7'/></AIWaypoints>",
       "AIWaypoint with UniqueID '7' not found among the 2 loaded waypoints."},
      {"<AIWaypoints><Visibility fromWaypointUniqueID='1' toWaypointUniqueID='1'/></AIWaypoints>",
       "could not parse '' into a bool."},
      {"<AIWaypoints><visibility fromWaypointUniqueID='1' toWaypointUniqueID='1'/></AIWaypoints>",
       "unknown element in line #1: 'visibility'"},
      {"<AIWaypoints>" + self + "</AIWaypoints>",
       "it lacks the visibility entry for waypoint pair with UniqueIDs 1 and 2."},
  };
  for (const auto& [file, error] : kFiles)
  {
    m_Data.Write("Test/tables.xml", file);
    // The ids are set before loading, because the file is checked against them. Two ids need 2 * 2
    // = 4 entries, and these must exist even after a failure.
    AIWaypointTables tables{{1, 2}, {}, {}};
    VString text;
    EXPECT_FALSE(tables.LoadTables("Test/tables.xml", text));
    EXPECT_THAT(text.AsChar(), HasSubstr(error));
    EXPECT_EQ(tables.visibility.size(), 4u) << "an unreadable table has no walls, and all is near";
  }
}
