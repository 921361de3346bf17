/*
 * Sends characters and plain entities to goals and checks where they end, how long they take and
 * what they report. A test builds the ground, orders a move and runs frames until the steerer is
 * idle; path searches run as tasks, which are awaited in each of these frames to keep the timing
 * repeatable. Solid scenery and the navigation mesh are set up separately, so a test can make them
 * disagree. Arrivals and stops are counted through the global callbacks and add up over all
 * steerers of a test.
 */
#include "Engine/Scene/Messages.h"
#include "Game/Animations/Steering/VaelSteerer.h"
#include "Game/App/MathHelpers.h"
#include "Game/World/Saves/SaveStream.h"
#include "tests/Support/CharacterTest.h"

namespace
{
class SteererTest : public CharacterTest, public IVisCallbackHandler_cl
{
protected:
  // Records the notifications of the steerer.
  struct Walker : GuardCharacter
  {
    void OnSteeringStarted() override { m_Reports += 'b'; }
    void OnSteeringArrived(const hkvVec3&) override { m_Reports += 'a'; }
    void OnSteeringStopped() override { m_Reports += 's'; }
    std::string m_Reports;
  };

  // The floor is solid scenery alone. Without a mesh from the test itself, no path can be
  // searched.
  SteererTest()
  {
    m_Scenery.AddFloor();
    g_Callbacks.OnMovementFinished.RegisterCallback(this);
    g_Callbacks.OnMovementStopped.RegisterCallback(this);
  }
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override
  {
    // The fixture is registered with two callbacks, so a sender other than the first one means a
    // stop.
    ++(data->m_pSender == &g_Callbacks.OnMovementFinished ? m_Arrivals : m_Stops);
  }

  // Adds a wall along x = 0 to 100, with a gap north of y = 400.
  void AddWallWithGap()
  {
    // The solid wall ends at y = 360, but the mesh has no points at x = 50 up to y = 400. Paths
    // thus pass its corner with a margin of 40.
    m_Scenery.AddSolidBox({40, -1000, 0}, {60, 360, 300});
    PhysicsScenery::AddFlatNavMesh({-1000, -1000, 0}, {1000, 1000, 0},
                                   [](const hkvVec3& p) { return p.x != 50 || p.y > 400; });
  }
  static void AddOpenGround() { PhysicsScenery::AddFlatNavMesh({-1000, -1000, 0}, {1000, 1000, 0}); }

  static VaelSteerer& AddSteerer(VisBaseEntity_cl* owner)
  {
    owner->AddComponent(new VaelSteerer);
    return *GetSteerer(owner);
  }
  // A cart is a plain entity without a walking body, so tests can compare its position exactly.
  VaelSteerer& SpawnCart(const hkvVec3& position = {}) { return AddSteerer(Spawn("VisBaseEntity_cl", position)); }
  static const hkvVec3& PlaceOf(const VaelSteerer& steerer)
  {
    return VCast<VisObject3D_cl>(steerer.GetOwner())->GetPosition();
  }

  VisPath_cl& AddPath(std::initializer_list<hkvVec3> points)
  {
    VisPath_cl* path = Add<VisPath_cl>();
    for (const hkvVec3& point : points)
      path->AddPathNode(std::make_unique<VisPathNode_cl>(point));
    return *path;
  }

  // Returns the seconds until the steerer is idle.
  float RunUntilIdle(const VaelSteerer& steerer, const std::function<void()>& eachFrame = nullptr)
  {
    // Counts kFrameTime for each frame, whatever step the timer is set to. After 60 seconds the
    // loop gives up, so a steerer that hangs fails the check below instead of blocking the run.
    float seconds = 0.0f;
    for (; steerer.IsBusy() && seconds < 60.0f; seconds += kFrameTime)
    {
      RunFrames();
      // Without this wait, the frame in which a path is found would depend on the load of the
      // machine.
      Vision::GetThreadManager()->WaitForAllTasks();
      if (eachFrame)
        eachFrame();
    }
    EXPECT_FALSE(steerer.IsBusy());
    return seconds;
  }

  static std::vector<uint8_t> Save(VaelSteerer& steerer)
  {
    VaelSaveGame stream;
    // The message carries no stream, so the scope has to be open while it is sent.
    const SaveStreamScope scope(stream);
    steerer.MessageFunction(VAEL_MSG_SAVE_STATE, 0, 0);
    return stream.TakeData();
  }
  static void Load(VaelSteerer& steerer, std::vector<uint8_t> bytes)
  {
    VaelSaveGame stream(std::move(bytes));
    const SaveStreamScope scope(stream);
    steerer.MessageFunction(VAEL_MSG_LOAD_STATE, 0, 0);
  }

  int m_Arrivals = 0;
  int m_Stops = 0;
};

TEST_F(SteererTest, ACharacterWalksRoundAWallAndTurnsTheGivenWay)
{
  AddWallWithGap();
  auto* walker = static_cast<Walker*>(SpawnCharacter<Walker>({-300, 0, 0}));
  VaelSteerer& steerer = AddSteerer(walker);
  steerer.MoveTo({400, 0, 0}, 1.0f, {0, 1, 0});
  EXPECT_EQ(steerer.GetDestination(), hkvVec3(400, 0, 0));

  // The straight line is 700 long. By way of (50, 400) each half measures about 532, the root of
  // 350² + 400², which makes roughly 1100 with the curve round the wall.
  EXPECT_NEAR(RunUntilIdle(steerer), 1100 / kWalkSpeed, 1.5f);
  EXPECT_TRUE(IsCloseTo(walker->GetPosition(), {400, 0, 0}, 15));
  EXPECT_EQ(walker->m_Reports, "bba");  // the search begins, the walk begins, and the walker arrives
  EXPECT_EQ(std::pair(m_Arrivals, m_Stops), std::pair(1, 0));
  // The steerer is idle on arrival, but the turn towards the given direction takes a while longer.
  RunSeconds(2.0f);
  EXPECT_GT(walker->GetDirection().y, 0.9f);
}

TEST_F(SteererTest, WalksOnWhenThePlayerLosesControl)
{
  AddOpenGround();
  VaelSteerer& steerer = AddSteerer(SpawnCharacter({-300, 0, 0}));
  steerer.MoveTo({900, 0, 0});
  // The walk can't begin before the search has delivered a path. The time after it lets the walker
  // reach full speed before he is measured.
  for (; !steerer.GetPath(); RunFrames())
    Vision::GetThreadManager()->WaitForAllTasks();
  RunSeconds(1.5f);
  GetGame().PushBlock(BlockKind::Input);  // simulates the start of a leap
  for (int i = 0; i < 5; ++i)
  {
    const float x = PlaceOf(steerer).x;
    RunSeconds(0.1f);
    // A tenth of a second must bring a tenth of kWalkSpeed, give or take a fifth of that. A pause
    // or a jump in any of the five steps would show.
    EXPECT_NEAR(PlaceOf(steerer).x - x, 0.1f * kWalkSpeed, 0.02f * kWalkSpeed);
  }
  GetGame().PopBlock(BlockKind::Input);
}

// The points of the navigation mesh are above the floor, but the cart must stand on it.
TEST_F(SteererTest, LeavesACartOnTheFloorWhereItArrives)
{
  AddOpenGround();
  VaelSteerer& cart = SpawnCart();
  cart.MoveTo({400, 0, 0});
  RunUntilIdle(cart);
  EXPECT_TRUE(IsCloseTo(PlaceOf(cart), {400, 0, 0}, 0.1f));
}

TEST_F(SteererTest, AHandedOverEndIsExact)
{
  AddOpenGround();
  VaelSteerer& steerer = AddSteerer(SpawnCharacter());
  // In spite of the 200 in the fourth argument, the last argument demands an end right at the
  // goal.
  steerer.MoveTo({333, 111, 0}, 1.0f, hkvVec3::Unset(), 200.0f, true);
  RunUntilIdle(steerer);
  EXPECT_TRUE(IsCloseTo(PlaceOf(steerer), {333, 111, 0}, 3));
  EXPECT_EQ(m_Arrivals, 1);
}

TEST_F(SteererTest, MovesThatCantBeMadeAreReportedAsStopped)
{
  VaelSteerer& steerer = SpawnCart();
  // Fails within the call, so the stop is counted before any frame runs. The next two moves fail
  // after their search and need frames.
  steerer.MoveTo({500, 0, 0});  // there is no navigation mesh
  EXPECT_EQ(m_Stops, 1);

  AddOpenGround();
  steerer.MoveTo({5000, 0, 0});  // too far from the mesh
  RunUntilIdle(steerer);
  EXPECT_EQ(m_Stops, 2);

  steerer.MoveTo({0, 0, 200});  // the path has no length
  RunUntilIdle(steerer);
  EXPECT_EQ(m_Stops, 3);

  steerer.MoveTo({500, 0, 0});
  // An unset target gives up the current move, which is reported as one stop.
  steerer.UpdateMoveTarget(hkvVec3::Unset());
  EXPECT_EQ(std::pair(m_Arrivals, m_Stops), std::pair(0, 4));

  steerer.MoveTo({500, 0, 0});
  steerer.SetEnabled(false);   // ends without a notification
  // Counts as an arrival at once, without a frame. The stops stay at 4, since switching the
  // steerer off just before was silent.
  steerer.MoveTo({5, 0, 50});  // the walker is already there
  EXPECT_EQ(std::pair(m_Arrivals, m_Stops), std::pair(1, 4));
}

TEST_F(SteererTest, TheDirectionChoosesTheWayRoundAClosedPath)
{
  VisPath_cl& ring = AddPath({{0, 0, 0}, {400, 0, 0}, {400, 400, 0}, {0, 400, 0}, {0, 0, 0}});
  ring.SetClosed(true);
  // Nodes 0 and 4 share one place, and each side is 400 long. Forwards from 3 to 0 crosses this
  // seam and covers one side, while by node order the falling index leads back over 2 and 1, which
  // makes 1200.
  const struct
  {
    int start, end;
    SteerDirection direction;
    int sign;
    float length;
  } kCases[] = {{3, 0, SteerDirection::Forwards, 1, 400},
                {4, 1, SteerDirection::Forwards, 1, 400},
                {0, 3, SteerDirection::Backwards, -1, 400},
                {1, 4, SteerDirection::Backwards, -1, 400},
                {3, 0, SteerDirection::ByNodeOrder, -1, 1200}};
  for (const auto& move : kCases)
  {
    SCOPED_TRACE(testing::Message() << move.start << " to " << move.end);
    VaelSteerer& steerer = SpawnCart(ring.GetPathNode(move.start)->GetPosition());
    ASSERT_TRUE(steerer.RequestMoveTo(ring.GetPathNode(move.start), ring.GetPathNode(move.end), move.direction, 2.0f,
                                      10.0f, false));
    EXPECT_EQ(steerer.GetLastMoveDirection(), move.sign);
    // A cart at speed factor 2 covers 280 per second, so one side takes about 1.4 s and three
    // sides about 4.3 s.
    EXPECT_NEAR(RunUntilIdle(steerer), move.length / 280, 0.4f);
    EXPECT_EQ(PlaceOf(steerer), ring.GetPathNode(move.end)->GetPosition());
    steerer.SetEnabled(false);
  }
}

TEST_F(SteererTest, AFarPathIsApproachedOnFootOrElseByTeleport)
{
  VisPath_cl& path = AddPath({{500, -300, 0}, {500, 300, 0}});
  const SteerRequest request(1.0f, nullptr, path.GetPathNode(1), SteerDirection::ByNodeOrder);
  VaelSteerer& steerer = SpawnCart();
  steerer.SetRequest(request);
  // No mesh exists yet, so the cart is put at the point of the path nearest to it, halfway between
  // the two nodes.
  EXPECT_TRUE(IsCloseTo(PlaceOf(steerer), {500, 0, 0}, 1));

  AddOpenGround();
  VCast<VisObject3D_cl>(steerer.GetOwner())->SetPosition({});
  steerer.SetRequest(request);
  // With a mesh the cart must not jump. It walks 500 to the path and then 300 along it, hence the
  // 800 below.
  EXPECT_EQ(PlaceOf(steerer), hkvVec3());
  EXPECT_EQ(steerer.GetDestination(), hkvVec3(500, 300, 0));
  EXPECT_NEAR(RunUntilIdle(steerer), 800 / 140.0f, 0.6f);
  EXPECT_EQ(m_Arrivals, 1);

  // Both points are the same, so this path has no length and is refused, as is a request without
  // any path.
  EXPECT_FALSE(steerer.StartRequest(SteerRequest(1.0f, &AddPath({{1, 1, 0}, {1, 1, 0}}), hkvVec3::Unset()), true));
  EXPECT_FALSE(steerer.StartRequest({}, true));
}

TEST_F(SteererTest, ABlockedCharacterSearchesAgainAndThenIsPutAtItsGoal)
{
  AddOpenGround();
  // Spans the whole width of the mesh, so every new search leads into the wall again. The goal can
  // be reached just by being put there.
  m_Scenery.AddSolidBox({100, -1000, 0}, {130, 1000, 300});  // the wall is not in the navigation mesh
  VaelSteerer& steerer = AddSteerer(SpawnCharacter());
  steerer.MoveTo({500, 0, 0});
  EXPECT_NEAR(RunUntilIdle(steerer), 5 + 2 + 2, 0.3f);
  EXPECT_TRUE(IsCloseTo(PlaceOf(steerer), {500, 0, 0}, 15));
  EXPECT_EQ(m_Arrivals, 1);
}

TEST_F(SteererTest, TwoWhoMeetHeadOnKeepRight)
{
  AddOpenGround();
  VaelSteerer &east = SpawnCart({-500, 0, 0}), &west = SpawnCart({500, 0, 0});
  east.MoveTo({600, 0, 0});
  west.MoveTo({-600, 0, 0});
  hkvVec3 closest(1000, 0, 0);
  // Keeps the offset from east to west at the moment when they are closest.
  RunUntilIdle(east, [&] {
    if (const hkvVec3 offset = PlaceOf(west) - PlaceOf(east); offset.GetLength() < closest.GetLength())
      closest = offset;
  });
  RunUntilIdle(west);
  // The cart heading for +x has its right at -y, the other one at +y. If both keep right, the
  // offset is positive in y; a pass on the left would make it negative.
  EXPECT_GT(closest.y, 40.0f);
  EXPECT_EQ(m_Arrivals, 2);
}

TEST_F(SteererTest, TwoCharactersSqueezePastEachOtherInANarrowDoor)
{
  // Two walls leave a door 110 wide. The box wants its lower corner first, so min and max sort the
  // ends: for side -1 they are -1000 and -55.
  for (const float side : {-1.0f, 1.0f})
    m_Scenery.AddSolidBox({-15, std::min(55 * side, 1000 * side), 0}, {15, std::max(55 * side, 1000 * side), 300});
  // Within 50 of the door the mesh keeps just the points on y = 0, so both paths run along the
  // same line. Both walkers have 300 to go and meet in the door.
  PhysicsScenery::AddFlatNavMesh(
      {-615, -195, 0}, {615, 195, 0}, [](const hkvVec3& p) { return std::abs(p.x) > 50 || p.y == 0; }, 30);
  VaelSteerer &east = AddSteerer(SpawnCharacter({-300, 0, 0})), &west = AddSteerer(SpawnCharacter({300, 0, 0}));
  east.MoveTo({500, 0, 0});
  west.MoveTo({-500, 0, 0});
  // The second run counts the time west still needs after east is done, so the sum is the time
  // until both are idle.
  EXPECT_LT(RunUntilIdle(east) + RunUntilIdle(west), 8.5f);  // walkers that are stuck are teleported after 9 s
  EXPECT_EQ(m_Arrivals, 2);
}

TEST_F(SteererTest, ACharacterSetsOutRoundSomebodyWhoStandsOnItsPath)
{
  AddOpenGround();
  const struct
  {
    float distance, yaw;  // at yaw 0, the walker has to turn round first
  } kStarts[] = {{70, 180}, {70, 90}, {70, 0}, {130, 180}, {130, 0}, {300, 180}};
  for (const auto [distance, yaw] : kStarts)
  {
    GrannyEntity *walker = SpawnCharacter(), *bystander = SpawnCharacter({-distance, 0, 0});
    walker->SetOrientation({yaw, 0, 0});
    RunFrames(2);
    AddSteerer(bystander);
    AddSteerer(walker).MoveTo({-600, 0, 0});
    float closest = distance;
    const float seconds = RunUntilIdle(*GetSteerer(walker), [&] {
      closest = std::min(closest, walker->GetPosition().GetDistanceTo(bystander->GetPosition()));
    });
    // Stays below the 9 s after which a stuck walker is teleported, so he must have got round on
    // foot.
    EXPECT_LT(seconds, 8.5f) << distance;
    // The path leads straight through the bystander. This distance shows that the walker went
    // round him and not through him.
    EXPECT_GT(closest, 40.0f) << distance;
    walker->DisposeObject();
    bystander->DisposeObject();
  }
}

TEST_F(SteererTest, AnOccupiedGoalCountsAsReachedFromNearby)
{
  AddOpenGround();
  SpawnCart({500, 0, 0});
  VaelSteerer& steerer = AddSteerer(SpawnCharacter());
  steerer.MoveTo({500, 0, 0});
  RunUntilIdle(steerer);
  // The cart never leaves the goal, so a walker who stops about 60 away has arrived and is not
  // reported as stopped.
  EXPECT_NEAR(PlaceOf(steerer).GetDistanceTo({500, 0, 0}), 60, 10);
  EXPECT_EQ(m_Arrivals, 1);
}

// A character who steps aside near the end of his path may walk past that point.
TEST_F(SteererTest, SomebodyWhoStandsBesideTheGoalKeepsNobodyFromIt)
{
  AddOpenGround();
  // Places the bystander at three distances in twelve directions, 36 runs in all, because the side
  // he stands on decides which way the runner steps aside.
  for (const float distance : {45.0f, 63.0f, 75.0f})
    for (float degrees = 0.0f; degrees < 360.0f; degrees += 30.0f)
    {
      GrannyEntity* bystander = SpawnCharacter(hkvVec3(500, 0, 0) + RotateAroundUpAxis({distance, 0, 0}, degrees));
      GrannyEntity* runner = SpawnCharacter({-200, 0, 0});
      RunFrames(2);
      AddSteerer(bystander);
      AddSteerer(runner).MoveTo({500, 0, 0}, 4.0f, hkvVec3::Unset(), 10.0f, true);
      // Again shorter than the time until a teleport, which would hide a runner who circles the
      // goal.
      EXPECT_LT(RunUntilIdle(*GetSteerer(runner)), 6.0f) << distance << " cm, " << degrees << " degrees";
      EXPECT_LT(runner->GetPosition().GetDistanceTo({500, 0, 0}), 80.0f)
          << distance << " cm, " << degrees << " degrees";
      runner->DisposeObject();
      bystander->DisposeObject();
    }
}

// An evasion may lead past the end of the path, or turn the walker back.
TEST_F(SteererTest, ACharacterOfAnySpeedGetsToHisPlaceAmongOthers)
{
  AddOpenGround();
  // Six bystanders are scattered round the goal at the origin, at distances from about 120 to 240,
  // so walkers from the circle of 400 have to pass between them.
  for (const hkvVec3& place : {hkvVec3(-36, -117, 0), hkvVec3(122, -138, 0), hkvVec3(117, 20, 0), hkvVec3(-192, 44, 0),
                               hkvVec3(200, 8, 0), hkvVec3(194, -138, 0)})
    AddSteerer(SpawnCharacter(place));
  for (const float framesPerSecond : {15.0f, 30.0f, 60.0f})
    for (const float speedFactor : {1.0f, 2.0f, 4.0f})
      for (float degrees = 0.0f; degrees < 360.0f; degrees += 30.0f)
      {
        SCOPED_TRACE(testing::Message() << framesPerSecond << " frames/s, speed " << speedFactor << ", from "
                                        << degrees);
        Vision::GetTimer()->SetFixedStep(1.0f / framesPerSecond);
        GrannyEntity* walker = SpawnCharacter(RotateAroundUpAxis({400, 0, 0}, degrees));
        RunFrames(2);
        VaelSteerer& steerer = AddSteerer(walker);
        steerer.MoveTo({}, speedFactor);
        // RunUntilIdle counts kFrameTime per frame. Dividing by it gives the number of frames, and
        // by the frame rate the true time: 90 frames at 15 per second are 6 s.
        const float seconds = RunUntilIdle(steerer) / (kFrameTime * framesPerSecond);
        // The direct walk plus 7 s for evasions.
        EXPECT_LT(seconds, 400 / (speedFactor * kWalkSpeed) + 7);
        // Runs on after the arrival to catch a walker who drifts away from his place afterwards.
        RunFrames(30);
        EXPECT_LT(walker->GetPosition().GetLength(), 80.0f);
        walker->DisposeObject();
      }
}

TEST_F(SteererTest, TheSearchForAChasedTargetEndsWithItsMove)
{
  AddOpenGround();
  VaelSteerer& steerer = SpawnCart();
  steerer.UpdateMoveTarget({300, 0, 0});
  // Moves the target in the 20th frame, while the cart is under way. It must end at the new target
  // exactly.
  RunUntilIdle(steerer, [&, frames = 0]() mutable {
    if (++frames == 20)
      steerer.UpdateMoveTarget({300, 700, 0});
  });
  EXPECT_EQ(PlaceOf(steerer), hkvVec3(300, 700, 0));

  VisPath_cl& path = AddPath({{300, 700, 0}, {0, 700, 0}});
  steerer.SetRequest({1.0f, &path, hkvVec3::Unset()});
  // This target is replaced at once by the path. If its search still had a say, the cart would
  // head for y = -700 and miss the limit; the path itself is 300 long and takes about 2.1 s.
  steerer.UpdateMoveTarget({300, -700, 0});
  steerer.SetRequest({1.0f, &path, hkvVec3::Unset()});
  EXPECT_LT(RunUntilIdle(steerer), 3.0f);
}

TEST_F(SteererTest, ARestoredSteererGoesOnExactlyAsTheSavedOne)
{
  AddWallWithGap();
  VaelSteerer& steerer = SpawnCart({-300, 0, 0});
  steerer.MoveTo({400, 0, 0}, 2.0f);
  // Saved before the second request is queued, so a steerer loaded from this record must end at
  // the first goal.
  const std::vector<uint8_t> searching = Save(steerer);
  steerer.QueueOrStartRequest({1.0f, &AddPath({{400, 0, 0}, {400, -300, 0}}), hkvVec3::Unset()});
  std::vector<uint8_t> walking;
  std::vector<hkvVec3> track;
  RunUntilIdle(steerer, [&] {
    // Saves once, in the first frame beyond x = 0, with the second request still waiting. The
    // track starts in that same frame, so its first point is the place of the save.
    if (walking.empty() && PlaceOf(steerer).x > 0)
      walking = Save(steerer);
    if (!walking.empty())
      track.push_back(PlaceOf(steerer));
  });
  steerer.SetEnabled(false);

  // The new owner has to stand where the saved one stood, or the tracks would differ from the
  // start.
  VaelSteerer& restored = SpawnCart(track.front());
  Load(restored, walking);
  EXPECT_EQ(Save(restored), walking);
  std::vector<hkvVec3> restoredTrack{PlaceOf(restored)};
  RunUntilIdle(restored, [&] { restoredTrack.push_back(PlaceOf(restored)); });
  // Compares without tolerance, so any part of the movement state that a record lost or rounded
  // would show as a different point.
  EXPECT_EQ(restoredTrack, track);
  EXPECT_EQ(track.back(), hkvVec3(400, -300, 0));

  Load(restored, searching);
  RunUntilIdle(restored);
  EXPECT_TRUE(IsCloseTo(PlaceOf(restored), {400, 0, 0}, 15));
}

TEST_F(SteererTest, AQueuedRequestGoesOnToItsNodeAfterALoad)
{
  VisPath_cl& path = AddPath({{0, 0, 0}, {200, 0, 0}, {400, 0, 0}});
  VaelSteerer& steerer = SpawnCart();
  // The first request starts at once and the second one waits. Both go to the same path, and after
  // the load they must end in a single arrival at the last node.
  for (const int node : {0, 1})
    steerer.QueueOrStartRequest({1.0f, path.GetPathNode(node), path.GetPathNode(node + 1), SteerDirection::Forwards});
  Load(steerer, Save(steerer));
  RunUntilIdle(steerer);
  EXPECT_EQ(std::pair(m_Arrivals, m_Stops), std::pair(1, 0));
  EXPECT_TRUE(IsCloseTo(PlaceOf(steerer), {400, 0, 0}, 15));
}

TEST_F(SteererTest, NoDamagedRecordHangsAFrame)
{
  VaelSteerer& steerer = SpawnCart();
  steerer.SetRequest({1.0f, &AddPath({{0, 0, 0}, {900, 0, 0}}), hkvVec3::Unset()});
  RunFrames(10);
  const std::vector<uint8_t> sound = Save(steerer);
  // Overwrites each byte in turn with three values, so that counts, indices and numbers become
  // zero, very large or negative. Any outcome is accepted as long as the frames return and the
  // position stays valid.
  for (size_t i = 0; i < sound.size(); ++i)
    for (const uint8_t value : {0x00, 0x7f, 0xff})
    {
      std::vector<uint8_t> damaged = sound;
      damaged[i] = value;
      // An earlier damaged record may have moved the cart, so each attempt starts from the same
      // place.
      VCast<VisObject3D_cl>(steerer.GetOwner())->SetPosition({20, 0, 0});
      Load(steerer, damaged);
      RunFrames(2);
      ASSERT_TRUE(PlaceOf(steerer).IsValid());
    }
}

TEST_F(SteererTest, AnOwnerMayGoWhileItsPathIsSearched)
{
  AddOpenGround();
  VaelSteerer& survivor = SpawnCart({0, 300, 0});
  survivor.MoveTo({500, 300, 0});
  // Disposes of the owner after 0 to 3 frames, to hit different stages of the search. The
  // survivor's own search, begun before, must still end in the one arrival that is counted.
  for (int frames = 0; frames < 4; ++frames)
  {
    VaelSteerer& steerer = SpawnCart();
    steerer.MoveTo({500, 0, 0});
    RunFrames(frames);
    steerer.GetOwner()->DisposeObject();
  }
  RunUntilIdle(survivor);
  EXPECT_EQ(std::pair(m_Arrivals, m_Stops), std::pair(1, 0));
}
}
