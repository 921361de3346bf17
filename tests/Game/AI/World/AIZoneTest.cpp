/*
 * Steps one zone of a house by hand and checks how it turns the knowledge of its guards into an
 * alarm, a target, a search and reinforcements. The tests write straight into a guard's knowledge,
 * update the zone and then read the zone or the record that it shares with its guards. The hostile
 * timer needs such an update between the write and the read, while the alert level and the
 * distance to the nearest guard are asked for directly. Further tests go through the zone manager,
 * the teleport callback or the console.
 */
#include "Game/AI/World/WorldVariables.h"
#include "Game/GUI/Hud/AwarenessRadar.h"
#include "Game/World/ProgramCallbacks.h"
#include "tests/Support/GuardTest.h"
#include "tests/Support/PhysicsScenery.h"

#include <gmock/gmock.h>

// Two guards in a hall. The test changes their knowledge between the updates of their zone.
class AIZoneTest : public GuardTest
{
protected:
  AIZoneTest()
  {
    // The third guard has no position and starts hidden as a reinforcement. It must not count as
    // present until the zone calls it in.
    LoadHouse("<Assumption name='$ai_isDead' invert='true'/>",
              "<Object class='Enemy' id='10' key='bill' model='char_guard.model' pos='200/500/0'/>"
              "<Object class='Enemy' id='11' key='tom' model='char_guard.model' pos='800/500/0'/>"
              "<Object class='Enemy' id='12' key='spare' model='char_guard.model'>"
              "<P n='Active' v='HIDE'/><P n='IsReinforcementFutzi' v='TRUE'/></Object>");
  }

  AIZone& GetHall() { return GetAIZone("hall").zone; }
  const AIZoneTargetInfo& GetTarget() { return GetAIZone("hall").reportedThreat; }
  AIKnowledge& GetBill() { return GetKnowledge(GetGuard("bill")); }
  void UpdateFor(float seconds)
  {
    // No frame of the game is run here, just the update of the zone. The last step may overshoot
    // the given time by less than one frame.
    for (float time = 0; time < seconds; time += kFrameTime)
      GetHall().Update();
  }
};

TEST_F(AIZoneTest, TheWholeZoneIsAlarmedWhenAGuardHasWatchedTheThreatForTwoSeconds)
{
  GetBill().state.type = kAIStateType_Hostile;
  GetBill().avatarAwareness = 1;
  UpdateFor(1.9f);
  EXPECT_EQ(GetHall().GetHostileTimer(), 0);
  // The flag holds the alarm back although two seconds have passed by now. It must not reset the
  // time watched so far: 1.9 s before it and 0.2 s after it are enough for the alarm.
  GetBill().isAwaitingInstantKill = true;
  UpdateFor(1.0f);
  EXPECT_EQ(GetHall().GetHostileTimer(), 0) << "the player may still end it";
  GetBill().isAwaitingInstantKill = false;
  UpdateFor(0.2f);
  EXPECT_EQ(GetHall().GetHostileTimer(), ai_zoneHostileTimerDuration);

  // Anything below full awareness counts as not watching, so the timer starts to run down from its
  // full duration. The tolerance covers the rounding to whole frames.
  GetBill().avatarAwareness = 0.999f;
  UpdateFor(1.0f);
  EXPECT_NEAR(GetHall().GetHostileTimer(), ai_zoneHostileTimerDuration - 1, 0.05f);
  // Without a hostile guard the timer is dropped in a single update instead of running out, and
  // the idle time of the zone starts at the current clock.
  GetBill().state.type = kAIStateType_Suspicious;
  GetHall().Update();
  EXPECT_EQ(GetHall().GetHostileTimer(), 0);
  EXPECT_EQ(GetAIZone("hall").idleStartTime, GetAIZone("hall").clock);
}

TEST_F(AIZoneTest, AThreatThatIsOutOfSightLeavesItsLastKnownPosition)
{
  PhysicsScenery::AddFlatNavMesh({-2000, -2000, 0}, {2000, 2000, 0});
  GetHall().StartSearchCountdown(5);
  AIKnowledge& bill = GetBill();
  // A time ahead of the zone's clock makes Bill's sighting newer than what the zone knows. Tom
  // gets no such time, which is why his report at the end changes nothing.
  bill.seen.threatFullySeenTime = GetAIZone("hall").clock + 1;
  bill.seen.threatPos = {300, 300, 0};
  bill.avatarAwareness = 1;
  GetHall().TakeThreatFromAI(GetGuard("bill").GetAI()->GetContext());
  GetHall().Update();
  EXPECT_TRUE(GetTarget().valid);
  EXPECT_EQ(GetTarget().lkpSourceType, kAILKPSourceType_Invalid);

  // Below full awareness the target is given up, and the position where it was last seen takes its
  // place. The running search countdown goes back to pending, and Tom is told through an event.
  bill.avatarAwareness = 0.5f;
  GetHall().Update();
  EXPECT_FALSE(GetTarget().valid);
  EXPECT_EQ(GetTarget().lkpSourceType, kAILKPSourceType_Avatar);
  EXPECT_EQ(GetTarget().threatPosition, hkvVec3(300, 300, 0));
  EXPECT_EQ(GetHall().GetSearchCountdownState(), kAISearchCountdown_StartPending);
  EXPECT_TRUE(GetKnowledge(GetGuard("tom")).events[kAIEventType_LKPGotUpdated]);

  // The guards search a ring around the position.
  EXPECT_GT(GetTarget().lkpArea.size(), 100u);
  for (const hkvVec3& point : GetTarget().lkpArea)
  {
    EXPECT_GE(point.GetDistanceTo({300, 300, 0}), 500);
    EXPECT_LE(point.GetDistanceTo({300, 300, 0}), 1200);
  }
  GetHall().TakeThreatFromAI(GetGuard("tom").GetAI()->GetContext());
  EXPECT_EQ(GetTarget().threatPosition, hkvVec3(300, 300, 0)) << "he knows nothing newer";
}

TEST_F(AIZoneTest, ASecurityCameraThatKeepsSeeingTheThreatDoesNotRestartTheSearchInEachFrame)
{
  GetBill().state.type = kAIStateType_Hostile;
  GetHall().SetLKP(kAILKPSourceType_DeadlyNoise);
  // Cleared so that the event can be seen to come from the updates below and not from the position
  // that was just set.
  GetBill().events[kAIEventType_LKPGotUpdated] = false;
  for (int frame = 0; frame < 300; ++frame)
  {
    // He is seen in frames 0 to 6 of ten and missed in 7 to 9. The loop ends with frame 299, thus
    // after three frames without sight, and the target must still be valid then.
    if (frame % 10 < 7)  // a pillar hides him now and then
      GetHall().SetTarget(&GetGuard("tom"));
    GetHall().Update();
  }
  EXPECT_TRUE(GetTarget().valid);
  EXPECT_FALSE(GetBill().events[kAIEventType_LKPGotUpdated]);
  EXPECT_EQ(GetHall().GetHostileTimer(), ai_zoneHostileTimerDuration);

  UpdateFor(1.5f);
  EXPECT_FALSE(GetTarget().valid);
  EXPECT_TRUE(GetBill().events[kAIEventType_LKPGotUpdated]) << "the search begins where he was last seen";
}

TEST_F(AIZoneTest, AGuardThatWatchesTheAvatarNoticesItsTeleport)
{
  const auto teleportFrom = [](const hkvVec3& position) {
    PositionEventData data(&g_Callbacks.OnAvatarTeleportStarted, position);
    g_Callbacks.OnAvatarTeleportStarted.TriggerCallbacks(&data);
  };
  // A reference, so that each check reads the current value of the event.
  const bool& isWitness = GetBill().events[kAIEventType_AvatarTeleportWitnessed];
  GetBill().seen.threatPos = {300, 300, 0};
  GetBill().avatarAwareness = 0.9f;
  teleportFrom({300, 300, 0});
  EXPECT_FALSE(isWitness);
  GetBill().avatarAwareness = 1;
  // The guard last saw the threat at y = 300. A start at 401 is 101 away and too far, while one at
  // 400 is exactly 100 away and still counts.
  teleportFrom({300, 401, 0});
  EXPECT_FALSE(isWitness) << "he takes somebody else for the avatar";
  teleportFrom({300, 400, 0});
  EXPECT_TRUE(isWitness);
}

TEST_F(AIZoneTest, TheAlertLevelFollowsTheMostAlarmedGuard)
{
  const struct
  {
    AIStateType state;
    float awareness;
    int level;
  } kCases[] = {{kAIStateType_Invalid, 0, 1},
                {kAIStateType_Suspicious, 0.9f, 1},
                {kAIStateType_Suspicious, 1, 2},
                {kAIStateType_Hostile, 0, 3}};
  // The zone isn't updated between the cases, so the level has to come from the knowledge at the
  // time of the call. Suspicion raises it at full awareness only, hostility even at none.
  for (const auto& [state, awareness, level] : kCases)
  {
    GetBill().state.type = state;
    GetBill().avatarAwareness = awareness;
    EXPECT_EQ(GetHall().GetAlertLevel(), level);
  }
}

TEST_F(AIZoneTest, ThePlayerIsAlarmedAsLongAsAGuardNextDoorHuntsHim)
{
  const auto isAlarmed = [] {
    AIZoneMgr::Get()->Update();
    return GetAwarenessRadar()->AreGuardsHostile();
  };
  GetBill().state.type = kAIStateType_Hostile;
  EXPECT_TRUE(isAlarmed());
  GetGuard("bill").ChangeZone(&GetZone("porch"));
  EXPECT_TRUE(isAlarmed()) << "he shoots through the doorway";
  GetGuard("bill").ChangeZone(&GetZone("hall"));
  ZoneSceneManager::Get()->EnterZone(&GetZone("porch"));
  EXPECT_FALSE(isAlarmed()) << "from the porch, the guards of the hall aren't shown, and stand still";
}

TEST_F(AIZoneTest, ReinforcementsComeWhenTheZoneOfThePlayerTurnsHostile)
{
  Enemy& spare = GetGuard("spare");
  // A calm zone keeps its reinforcements waiting. The hostile state below brings the guard in with
  // the next update, and after one more nothing may be pending.
  GetHall().Update();
  EXPECT_TRUE(GetHall().HasPendingReinforcements());
  EXPECT_EQ(spare.GetState(), kEnemyState_Deactivated);
  GetBill().state.type = kAIStateType_Hostile;
  GetHall().Update();
  EXPECT_EQ(spare.GetState(), kEnemyState_Normal);
  EXPECT_TRUE(spare.IsVisible());
  GetHall().Update();
  EXPECT_FALSE(GetHall().HasPendingReinforcements());
}

TEST_F(AIZoneTest, OnlyGuardsThatCanActCountAsNear)
{
  float distance = 0;
  // Bill stands 200 away and Tom 800. The hidden spare guard is not counted, so the search finds
  // nobody once both are dead, and then the output may be null.
  EXPECT_TRUE(GetHall().GetDistanceToNearestAI({0, 500, 0}, &distance));
  EXPECT_NEAR(distance, 200, 5);
  GetGuard("bill").Kill(false, hkvVec3::Unset(), nullptr);
  EXPECT_TRUE(GetHall().GetDistanceToNearestAI({0, 500, 0}, &distance));
  EXPECT_NEAR(distance, 800, 5);
  GetGuard("tom").Kill(false, hkvVec3::Unset(), nullptr);
  EXPECT_FALSE(GetHall().GetDistanceToNearestAI({0, 500, 0}, nullptr));
}

TEST_F(AIZoneTest, ConsoleCommandsWorkOnTheZoneOfThePlayer)
{
  GetHall().SetLKP(kAILKPSourceType_DeadlyNoise);
  ExecuteCommandLine("AIZone_SetHostileTimer 12; AIZone_ClearTargetInfo");
  EXPECT_EQ(GetHall().GetHostileTimer(), 12);
  EXPECT_EQ(GetTarget().lkpSourceType, kAILKPSourceType_Invalid);
  // A word that isn't a number sets the timer to 0. A negative duration is not taken over, and the
  // variable reads 90 afterwards.
  ExecuteCommandLine("AIZone_SetHostileTimer soon; ai_zoneHostileTimerDuration -1");
  EXPECT_EQ(GetHall().GetHostileTimer(), 0);
  EXPECT_EQ(ai_zoneHostileTimerDuration, 90);
}
