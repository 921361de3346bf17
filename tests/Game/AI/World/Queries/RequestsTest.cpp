/*
 * Checks how guards get places, paths and roles from the zone, and how they avoid each other while
 * doing so. A request is added to the queue of the zone, is served over several frames and leaves
 * its answer in the knowledge of the guard that asked. Ask wraps these steps for a single request.
 * Other tests skip the queue and use the jobs, snapshots, tactics or remembered lines of fire
 * directly. They share one yard, whose distances are chosen so that the right answer follows from
 * the positions of Bill, Tom and the threat.
 */
#include "Game/AI/World/AICampers.h"
#include "Game/AI/World/AITactics.h"
#include "Game/AI/World/Jobs/NavMeshPath.h"
#include "Game/AI/World/LinesOfFire.h"
#include "Game/AI/World/PositionSnapshot.h"
#include "Game/AI/World/Queries/AIAsyncJobs.h"
#include "Game/AI/World/Queries/AIJobRequests.h"
#include "Game/AI/World/Queries/NavMeshBlacklist.h"
#include "Game/AI/World/Search/AIWaypoints.h"
#include "tests/Support/GuardTest.h"
#include "tests/Support/PhysicsScenery.h"

// Two guards, Bill and Tom, in a yard of 40 m. The threat's last known position is in the north.
class RequestsTest : public GuardTest
{
protected:
  RequestsTest()
  {
    // The position of the camper box is its corner, so it spans x from -600 to 600 and y from -300
    // to 300. Bill and both camper spots are inside, Tom is not. The second waypoint is just 50
    // away from Tom and so counts as occupied.
    LoadHouse(
        "<Assumption name='$ai_isDead' invert='true'/>",
        "<Object class='Enemy' id='10' key='bill' model='char_guard.model' pos='0/0/0'/>"
        "<Object class='Enemy' id='11' key='tom' model='char_guard.model' pos='1500/0/0'/>"
        "<Object class='VaelAnnotationBox' id='20' pos='-600/-300/0'><P n='BoxType' v='CamperBox'/>"
        "<P n='Size' v='1200/600/300'/></Object>"
        "<Object class='AICamperSpot' id='21' pos='-500/0/0'/><Object class='AICamperSpot' id='22' pos='300/0/0'/>"
        "<Object class='AIWaypoint' id='30' pos='0/-800/0'/><Object class='AIWaypoint' id='31' pos='1500/50/0'/>");
    m_Scenery.AddFloor();
    // The navigation mesh knows nothing of the boxes that a test adds to the scenery. They block
    // the view but not the way.
    PhysicsScenery::AddFlatNavMesh({-2000, -2000, 0}, {2000, 2000, 0});
    SetThreat({0, 1500, 0});
  }

  void SetThreat(const hkvVec3& position)
  {
    // SetLKP is given just the kind of source, so the position has to be written before it. The
    // frames afterwards let the zone and the guards take up the change.
    GetAIZone("hall").reportedThreat.threatPosition = position;
    GetAIZone("hall").reportedThreat.threatHeight = 180;
    GetAIZone("hall").zone.SetLKP(kAILKPSourceType_Avatar);
    RunFrames(2);
  }
  AIContext& GetContext(const char* guard) { return static_cast<AIInstance*>(GetGuard(guard).GetAI())->GetContext(); }
  AIZoneRequestQueue& GetQueue() { return *GetAIZone("hall").requests; }
  AIRequestStatus Ask(AIJobRequest& request)
  {
    GetQueue().Add(request);
    // This relies on the order of the status values: those up to Running are unfinished, and both
    // success and failure come after them.
    while (request.GetStatus() <= kAIRequestStatus_Running)
      RunFrames();
    return request.GetStatus();
  }
  hkvVec3 GetDestination(const char* guard = "bill")
  {
    // Fails the test when there is no destination, since the position would then be left over or
    // unset.
    EXPECT_TRUE(GetKnowledge(GetGuard(guard)).hasRequestDestination);
    return GetKnowledge(GetGuard(guard)).requestDestination;
  }

  PhysicsScenery m_Scenery;
};

using enum AINavMeshPositionEvaluatorType;

TEST_F(RequestsTest, AGuardFindsAPlaceFromWhichItSeesTheThreat)
{
  // The wall stands between Bill and the threat at (0, 1500). The view past its end at (300, 730)
  // meets y = 0 at about x = 584, so Bill can't see the threat from where he is.
  m_Scenery.AddSolidBox({-1000, 700, 0}, {300, 730, 300});
  AINavMeshPositionRequest request(
      GetContext("bill"),
      {kAINavMeshPositionEvaluatorType_LineOfFireToThreat, kAINavMeshPositionEvaluatorType_SpaceNotOccupiedByOthers,
       kAINavMeshPositionEvaluatorType_TravelDistance},
      true);
  EXPECT_EQ(Ask(request), kAIRequestStatus_Succeeded);
  const hkvVec3 place = GetDestination();
  EXPECT_GT(place.x, 100) << "past the end of the wall";
  EXPECT_GT(place.GetDistanceTo({1500, 0, 0}), 400) << "and not where Tom stands";
  EXPECT_TRUE(GetKnowledge(GetGuard("bill")).navMeshPositionQueryResult.hasLineOfFire);
  EXPECT_EQ(GetContext("bill").navMeshBlacklist->GetPositions().size(), 1u) << "where the wall was in the way";

  // The remembered places were bad for the old position of the threat. Once it has moved by 300
  // they say nothing any more and have to be forgotten.
  SetThreat({0, 1800, 0});
  EXPECT_TRUE(GetContext("bill").navMeshBlacklist->GetPositions().empty()) << "the threat has moved";
}

TEST_F(RequestsTest, AGuardThatStandsWellStays)
{
  // There is no wall here, so Bill sees the threat from his own place. The request then fails,
  // which means that there is no reason to move, and it leaves neither a destination nor a
  // blacklisted place.
  AINavMeshPositionRequest request(GetContext("bill"), {kAINavMeshPositionEvaluatorType_LineOfFireToThreat}, true);
  EXPECT_EQ(Ask(request), kAIRequestStatus_Failed);
  EXPECT_FALSE(GetKnowledge(GetGuard("bill")).hasRequestDestination);
  EXPECT_TRUE(GetContext("bill").navMeshBlacklist->GetPositions().empty());
}

TEST_F(RequestsTest, RequestsOfAZoneAreServedOneAfterTheOther)
{
  const std::vector<AINavMeshPositionEvaluatorType> flee = {kAINavMeshPositionEvaluatorType_FleeFromThreat,
                                                            kAINavMeshPositionEvaluatorType_SpaceNotOccupiedByOthers};
  AINavMeshPositionRequest first(GetContext("bill"), flee, false), second(GetContext("tom"), flee, false);
  AICamperSpotRequest third(GetContext("tom"));
  for (AIJobRequest* request : std::initializer_list<AIJobRequest*>{&first, &second, &third})
    GetQueue().Add(*request);
  // The second request is checked before the frame is run, because it may start in the same frame
  // in which the first one ends.
  while (first.GetStatus() <= kAIRequestStatus_Running)
  {
    EXPECT_EQ(second.GetStatus(), kAIRequestStatus_NotStarted);
    RunFrames();
  }
  // The third is served last, so the second has ended too when this loop does.
  while (third.GetStatus() <= kAIRequestStatus_Running)
    RunFrames();
  EXPECT_EQ(second.GetStatus(), kAIRequestStatus_Succeeded);
  EXPECT_EQ(third.GetStatus(), kAIRequestStatus_Failed) << "no box around Tom";
  // Bill starts 1500 away from the threat and Tom about 2121, so 2200 can't be met by a guard that
  // stays where he is.
  EXPECT_GT(GetDestination("bill").GetDistanceTo({0, 1500, 0}), 2200);
  EXPECT_GT(GetDestination("tom").GetDistanceTo({0, 1500, 0}), 2200);
}

TEST_F(RequestsTest, AWithdrawnRequestIsNeverAnswered)
{
  AISearchWaypointRequest running(GetContext("bill")), waiting(GetContext("tom"));
  GetQueue().Add(running);
  GetQueue().Add(waiting);
  GetQueue().Remove(waiting);
  // Starts the first request, so that it is withdrawn in the middle of its work, while the other
  // one was withdrawn before its turn.
  GetQueue().Update();
  GetQueue().Remove(running);
  RunFrames(3);
  EXPECT_EQ(waiting.GetStatus(), kAIRequestStatus_NotStarted);
  EXPECT_FALSE(GetKnowledge(GetGuard("tom")).hasRequestDestination);
}

TEST_F(RequestsTest, ACamperTakesTheNearestFreeSpotUnlessTheThreatIsAmongThem)
{
  AICamperSpotRequest request(GetContext("bill"));
  EXPECT_EQ(Ask(request), kAIRequestStatus_Succeeded);
  // This spot is 300 away from Bill, the other one 500.
  EXPECT_EQ(GetDestination(), hkvVec3(300, 0, 0));
  GetKnowledge(GetGuard("tom")).moving = true;
  // Tom still stands far away, but his destination is 100 from the spot. Where a guard is going
  // counts as occupied, too.
  GetKnowledge(GetGuard("tom")).moveDestination = {400, 0, 0};
  EXPECT_EQ(Ask(request), kAIRequestStatus_Succeeded);
  EXPECT_EQ(GetDestination(), hkvVec3(-500, 0, 0)) << "Tom is on his way to the other";
  // This position is inside the camper box, so neither spot is offered although one is free.
  SetThreat({500, 100, 0});
  EXPECT_EQ(Ask(request), kAIRequestStatus_Failed);
}

TEST_F(RequestsTest, AGuardWalksUpToTheAreaOfTheLastKnownPosition)
{
  // The threat is at y = 1500, so a distance of 600 is reached at about y = 900. Bill starts at 0
  // and walks straight, which makes the length of the path equal to his final y.
  AIPathToLKPAreaRequest request(GetContext("bill"), 600);
  EXPECT_EQ(Ask(request), kAIRequestStatus_Succeeded);
  EXPECT_NEAR(GetDestination().y, 900, 110);
  const auto& result = GetKnowledge(GetGuard("bill")).pathToLKPAreaRequestResult;
  EXPECT_NEAR(result.pathLength, GetDestination().y, 20);
  EXPECT_EQ(result.path->GetPathNode(result.path->GetPathNodeCount() - 1)->GetPosition(), GetDestination());

  // Bill is 300 away now, which is less than the 600 he should keep, so there is no path to walk.
  SetThreat({0, 300, 0});
  EXPECT_EQ(Ask(request), kAIRequestStatus_Failed) << "it is there already";
}

TEST_F(RequestsTest, TheFirstSearchWaypointIsTheNearestFreeOne)
{
  AISearchWaypointRequest request(GetContext("bill"));
  EXPECT_EQ(Ask(request), kAIRequestStatus_Succeeded);
  const AIWaypoint* waypoint = GetKnowledge(GetGuard("bill")).searchWaypointRequestResult.foundWaypoint.Get();
  EXPECT_EQ(waypoint, Find<AIWaypoint>("30"));
  // The other waypoint is occupied.
  EXPECT_FALSE(waypoint->GetManager()->ChooseNextSearchWaypoint(GetContext("bill"), *waypoint));
}

TEST_F(RequestsTest, AChargeRunsOnInTheDirectionOfTheThreatWhileThereIsGround)
{
  // The charge leads to where the threat will be in 1.5 seconds: 1500 + 20 * 1.5 = 1530. At a
  // speed of 900 this would be 2850, but the ground ends at 2000. The upward part of the motion,
  // 50, has no influence.
  const std::pair<float, float> kSpeedsAndEnds[] = {{0, 1500}, {20, 1530}, {900, 2000}};
  for (const auto& [speed, end] : kSpeedsAndEnds)
  {
    GetAIZone("hall").reportedThreat.threatMotion = {0, speed, 50};
    RunFrames(2);
    AIBullrushPathRequest request(GetContext("bill"), kAIBullrushTargetType_Threat);
    EXPECT_EQ(Ask(request), kAIRequestStatus_Succeeded);
    EXPECT_NEAR(GetDestination().y, end, 0.1f);
  }
}

TEST_F(RequestsTest, AThreatIsExpectedAtTheLastPointOfItsWayThatTheGuardSees)
{
  m_Scenery.AddSolidBox({-2000, 700, 0}, {300, 730, 300});
  const auto anticipate = [&] {
    AIAsyncJob_AnticipateThreatAppearancePos job(GetContext("bill"), false);
    // The job is run on the test's own thread, so its result can be read right away.
    job.Execute();
    return job.m_AppearancePosition;
  };
  // The wall is not in the navigation mesh, so the way leads straight through it.
  EXPECT_NEAR(anticipate().y, 700, 110);
  // Nothing stands between Bill and this position, so the threat is expected where it already is.
  SetThreat({1000, 0, 0});
  EXPECT_NEAR(anticipate().x, 1000, 1);
}

// The nearer guard inspects the spot. A guard who comes later has no part in the tactic.
TEST_F(RequestsTest, ATacticAppointsTheGuardWithTheShortestWay)
{
  AITacticList& tactics = GetAIZone("hall").tactics;
  // The first guard who asks creates the tactic and the second one joins it. An invalid type
  // creates nothing.
  AITacticInstance* tactic = FindOrCreateTacticInstance(tactics, GetContext("tom"), kAITacticType_LKPInspector);
  EXPECT_EQ(FindOrCreateTacticInstance(tactics, GetContext("bill"), kAITacticType_LKPInspector), tactic);
  EXPECT_EQ(FindOrCreateTacticInstance(tactics, GetContext("bill"), kAITacticType_Invalid), nullptr);
  RunSeconds(2.9f);
  EXPECT_EQ(GetKnowledge(GetGuard("tom")).lkpInspectorRole, kAITacticRole_Candidate);
  while (GetKnowledge(GetGuard("tom")).lkpInspectorRole == kAITacticRole_Candidate)
    RunFrames();  // their ways are measured in the background
  // Bill has 1500 to go to the position and Tom about 2121.
  EXPECT_EQ(GetKnowledge(GetGuard("bill")).lkpInspectorRole, kAITacticRole_Appointed);
  EXPECT_EQ(GetKnowledge(GetGuard("tom")).lkpInspectorRole, kAITacticRole_None);

  // One guard leaves by changing his zone, the other by being removed. A tactic without guards is
  // cleared away in the next frame.
  GetGuard("bill").ChangeZone(&GetZone("porch"));
  tactic->RemoveAI(GetContext("tom"));
  RunFrames();
  EXPECT_TRUE(tactics.empty());
}

TEST_F(RequestsTest, GuardsKeepOutOfEachOthersWay)
{
  const AIPositionSnapshot snapshot(GetContext("bill"));
  // Tom stands at x = 1500. A distance of 500 is enough room, 350 is not, and a height difference
  // of 300 puts him out of consideration.
  EXPECT_TRUE(snapshot.IsSpaceFreeOfOthers({1000, 0, 0}));
  EXPECT_FALSE(snapshot.IsSpaceFreeOfOthers({1150, 0, 0}));
  EXPECT_TRUE(snapshot.IsSpaceFreeOfOthers({1500, 0, 300})) << "on the next floor";
  EXPECT_FALSE(snapshot.IsLineOfFireBlockedByOthers({0, 0, 0}, false));
  // The line from here to the threat at (0, 1500) passes exactly through Tom at (1500, 0).
  EXPECT_TRUE(snapshot.IsLineOfFireBlockedByOthers({3000, -1500, 0}, false));
  // This segment passes Tom at a distance of 100, the next one at 600.
  EXPECT_TRUE(snapshot.IsSegmentNearOthers({1400, -900, 0}, {1400, 900, 0}));
  EXPECT_FALSE(snapshot.IsSegmentNearOthers({900, -900, 0}, {900, 900, 0}));

  const auto getPathCost = [](const SearchConfig& config) {
    float cost = 0;
    EXPECT_TRUE(SearchNavMeshPath({1500, -500, 0}, {1500, 500, 0}, 100, 0, nullptr, &cost, config));
    return cost;
  };
  // The straight way is 1000 long and leads through Tom, so avoiding him has to cost more. A
  // threat that is 1500 away from the way adds nothing.
  EXPECT_GT(getPathCost(AvoidOthersSearchConfig(snapshot)), 1100);
  EXPECT_GT(getPathCost(ThreatAvoidanceSearchConfig({1500, 0, 0}, 300)), 1050);
  EXPECT_NEAR(getPathCost(ThreatAvoidanceSearchConfig({0, 0, 0}, 300)), 1000, 1);
}

TEST_F(RequestsTest, OfTwoGuardsBesideACorneredThreatTheNearerOneShoots)
{
  const hkvVec3 tom = GetGuard("tom").GetPosition();
  SetThreat(tom + hkvVec3(-60, 60, 0));
  const AIPositionSnapshot snapshot(GetContext("bill"));
  // The threat is about 85 away from Tom. A shooter at this place is 80 away from it and goes
  // first, while the one below is 120 away and has to leave the shot to Tom.
  EXPECT_FALSE(snapshot.IsLineOfFireBlockedByOthers(tom + hkvVec3(-60, 140, 0), true));
  EXPECT_TRUE(snapshot.IsLineOfFireBlockedByOthers(tom + hkvVec3(60, 60, 0), true));
}

TEST_F(RequestsTest, LinesOfFireAreRememberedForThreeSeconds)
{
  AILineOfFireRegistry& registry = *GetAIZone("hall").linesOfFire;
  registry.AddLine(GetContext("tom"));
  const auto isInLine = [&](const char* guard) {
    std::vector<AILineOfFire> lines;
    registry.CollectLinesOfOthers(lines, GetContext(guard));
    // The point is the middle of the line from Tom at (1500, 0) to the threat at (0, 1500). A
    // guard's own line is left out when he asks, so it is no obstacle for Tom himself.
    return AILineOfFireRegistry::IsPointInLinesOfFire(lines, {750, 750, 100});
  };
  EXPECT_TRUE(isInLine("bill"));
  EXPECT_FALSE(isInLine("tom"));
  RunSeconds(2.9f);
  EXPECT_TRUE(isInLine("bill"));
  RunSeconds(0.2f);
  EXPECT_FALSE(isInLine("bill"));
}
