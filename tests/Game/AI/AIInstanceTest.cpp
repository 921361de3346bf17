/*
 * Runs guards in a small house and checks how they notice intruders, calm down, resume after a
 * reload and charge into walls. Each test gives LoadHouse a behaviour tree as XML and, where
 * needed, the objects to place. It then supplies stimuli or writes into the guard's knowledge, and
 * runs frames so that the tree can react. Unloading a zone destroys its guards, so the tests look
 * them up again by key after a reload.
 */
#include "Engine/Physics/CharacterController.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Engine/Scene/Path.h"
#include "Game/AI/BehaviorTree/AIGates.h"
#include "Game/AI/Senses/AIStimulus.h"
#include "Game/AI/World/Jobs/NavMeshPath.h"
#include "Game/AI/World/Search/AIWaypoints.h"
#include "Game/App/GameConstants.h"
#include "Game/Avatar/Avatar.h"
#include "Game/World/Zones/ZoneState.h"
#include "tests/Support/GuardTest.h"
#include "tests/Support/PhysicsScenery.h"

#include <gmock/gmock.h>

namespace
{
class AIInstanceTest : public GuardTest
{
protected:
  // The tree contains no action, so the guard stays where he is and only senses until he is dead.
  static constexpr const char* kWatchfulTree = R"(<SensorConfigDecorator sensorConfig="calm">
    <ForeverDecorator><Assumption name="$ai_isDead" invert="true"/></ForeverDecorator></SensorConfigDecorator>)";

  // Lets the guard see an intruder for the given time. The guard looks along x.
  void ShowIntruder(float seconds)
  {
    constexpr int kVisibleParts = 4;
    VisBaseEntity_cl* intruder = Find<VisBaseEntity_cl>("intruder");
    // The stimuli are sent anew before each frame. A time shorter than a frame still shows the
    // intruder for one frame, and zero does not show him at all.
    for (float time = 0.0f; time < seconds; time += kFrameTime)
    {
      for (int i = 0; i < kVisibleParts; ++i)
        EmitAIStimulusWithRadius(kAIStimulus_AvatarVisible, intruder, intruder->GetPosition() + hkvVec3(0, 0, 150),
                                 2000.0f);
      RunFrames();
    }
  }
  float GetSecondsUntilAware(const Enemy& guard)
  {
    // Shows the intruder one frame at a time. A guard who never notices him gives about 10
    // seconds, which fails the caller's upper bound instead of running forever.
    float seconds = 0.0f;
    for (; !guard.GetAI()->IsFullyAware() && seconds < 10.0f; seconds += kFrameTime)
      ShowIntruder(kFrameTime);
    return seconds;
  }
};

constexpr const char* kGuardAndIntruder =
    "<Object class='Enemy' id='10' key='bill' model='char_guard.model' pos='200/500/0'/>"
    "<Object class='VisBaseEntity_cl' id='11' key='intruder' pos='500/500/0'/>";
}

TEST_F(AIInstanceTest, NoticesAnIntruderAndNoticesHimAgainAfterCalmingDown)
{
  LoadHouse(kWatchfulTree, kGuardAndIntruder);
  const Enemy& bill = GetGuard("bill");
  const float first = GetSecondsUntilAware(bill);
  EXPECT_GT(first, 0.3f);
  EXPECT_LT(first, 3.5f);
  ShowIntruder(0.1f);
  EXPECT_TRUE(GetKnowledge(bill).believedThreat.isKnown);
  // The guard believes in the position of the entity on the floor, although the stimuli come from
  // 150 above it.
  EXPECT_TRUE(IsCloseTo(GetKnowledge(bill).believedThreat.position, {500, 500, 0}, 1.0f));
  EXPECT_EQ(bill.GetAI()->GetOwnerView().targetEntity.Get(), Find<VisBaseEntity_cl>("intruder"));

  // Without stimuli the awareness falls to zero, but the guard remembers that he was once fully
  // aware. That memory must not make him quicker: the second time has to match the first within
  // two frames.
  RunSeconds(8.0f);
  EXPECT_EQ(GetKnowledge(bill).avatarAwareness, 0.0f);
  EXPECT_TRUE(bill.GetAI()->HasBeenFullyAware());
  EXPECT_NEAR(GetSecondsUntilAware(bill), first, 2.0f * kFrameTime);
}

TEST_F(AIInstanceTest, ItsVoiceGoesWithIt)
{
  // A sound that claims to be playing all the time and does nothing except write the place it is
  // moved to into a variable of the test.
  class Line : public VSoundInstance
  {
  public:
    explicit Line(hkvVec3& place) : m_Place(place) {}
    const char* GetEventPath() const override { return ""; }
    bool IsPlaying() const override { return true; }
    bool IsStarting() const override { return false; }
    int GetLength() const override { return 0; }
    int GetPosition() const override { return 0; }
    void Stop() override {}
    void SkipTo(int) override {}
    void KeyOff() override {}
    void SetParameter(std::string_view, float) override {}
    void Set3D(const hkvVec3& position, const hkvVec3&) override { m_Place = position; }
    void SetInstanceVolume(float) override {}

  private:
    hkvVec3& m_Place;
  };
  LoadHouse(kWatchfulTree, kGuardAndIntruder);
  Enemy& bill = GetGuard("bill");
  hkvVec3 voice;
  GetKnowledge(bill).dialogueSound = new VSoundObject(std::make_unique<Line>(voice));
  // The second position shows that the sound follows the guard and is not merely placed once.
  for (const float x : {200.0f, 400.0f})
  {
    bill.SetPosition({x, 500, 0});
    RunFrames(2);
    EXPECT_NEAR(voice.x, x, 5.0f);
  }
}

// Scripts and saved games wait until a zone is calm.
TEST_F(AIInstanceTest, DoesNotKeepItsZoneAlarmedWhenItIsDeadOrDeactivated)
{
  LoadHouse(kWatchfulTree, kGuardAndIntruder);
  Enemy& bill = GetGuard("bill");
  AIZone& hall = GetAIZone("hall").zone;
  // Deactivation comes first because it can be undone for the second round. Death has to come
  // last.
  for (const bool dies : {false, true})
  {
    SCOPED_TRACE(dies);
    GetSecondsUntilAware(bill);
    EXPECT_EQ(hall.GetAlertLevel(), kAIAlertLevel_Aware);
    dies ? bill.Kill(false, hkvVec3::Unset(), nullptr) : bill.SetActive(false, true);
    // The intruder can still be seen, so the alarm would stay up if this guard still counted for
    // the zone.
    ShowIntruder(0.1f);
    EXPECT_EQ(hall.GetAlertLevel(), kAIAlertLevel_Normal);
    if (!dies)
      bill.SetActive(true, true);
  }
}

TEST_F(AIInstanceTest, ShowsEachEventToOneTickOfItsTree)
{
  // The tree ends with the first tick that detects the lure.
  LoadHouse("<Sequence><NeverFailDecorator><Condition name='$ai_hasPerceivedLure'/></NeverFailDecorator></Sequence>");
  const Enemy& bill = GetGuard("bill");
  GetKnowledge(bill).events[kAIEventType_Lure] = true;
  RunFrames();
  // The tree has seen the event in this one frame, and the flag is cleared afterwards, so the next
  // tick would not see it again.
  EXPECT_TRUE(bill.GetAI()->WasLureEventChecked());
  EXPECT_FALSE(GetKnowledge(bill).events[kAIEventType_Lure]);
}

TEST_F(AIInstanceTest, GoesOnAsItWasWhenItsZoneComesBack)
{
  LoadHouse(kWatchfulTree, kGuardAndIntruder);
  GetSecondsUntilAware(GetGuard("bill"));
  {
    // The references are confined to this block, because the guard and his knowledge do not
    // survive the unloading below.
    Enemy& bill = GetGuard("bill");
    AIKnowledge& knowledge = GetKnowledge(bill);
    knowledge.stimuli.corpse = {{1, 2, 3}, 42};
    knowledge.bullrushPath = {{4, 5, 6}, {7, 8, 9}};
    knowledge.patrolNode = 3;
    bill.m_BloodPoints = 0;
    bill.m_HitPoints = 1;
    bill.SetConfused(5.0f, true);
  }
  GetZone("hall").GetContent().Unload();
  // No guard is left, so all that is found after the reload was stored and read back.
  EXPECT_TRUE(AIInstance::GetAll().empty());
  GetZone("hall").Reload();

  Enemy& bill = GetGuard("bill");
  const AIKnowledge& knowledge = GetKnowledge(bill);
  EXPECT_EQ(bill.GetState(), kEnemyState_Confused);
  // Exactly the old value, since no frame has run since it was set.
  EXPECT_EQ(bill.GetConfusionTime(), 5.0f);
  EXPECT_EQ(bill.m_BloodPoints, 0);
  EXPECT_EQ(bill.m_HitPoints, 1);
  EXPECT_TRUE(bill.GetAI()->HasBeenFullyAware());
  EXPECT_TRUE(bill.GetAI()->IsFullyAware());
  EXPECT_EQ(knowledge.stimuli.corpse.pos, hkvVec3(1, 2, 3));
  EXPECT_EQ(knowledge.stimuli.corpse.StimulusDebugID, 42);
  EXPECT_EQ(knowledge.bullrushPath.size(), 2u);
  EXPECT_EQ(knowledge.patrolNode, 3);
  // The restored tree also has to run on without reporting errors.
  RunSeconds(1.0f);
  EXPECT_THAT(m_Errors.GetTexts(), testing::IsEmpty());
}

// The guard inside the regulator was the last to tick, and waits for a random time.
TEST_F(AIInstanceTest, ItsPlaceAmongTheOthersSurvivesALoad)
{
  // The regulator lets one guard in at a time. Waiting inside it for 1 to 9 seconds and outside
  // for up to one second makes the guards take turns.
  LoadHouse(R"(<Sequence>
      <NeverFailDecorator><RegulatorDecorator regulatorName="one">
        <Action name="$waitRandom"><Param name="$minSeconds" value="1"/><Param name="$maxSeconds" value="9"/></Action>
      </RegulatorDecorator></NeverFailDecorator>
      <Action name="$waitRandom"><Param name="$minSeconds" value="0.1"/><Param name="$maxSeconds" value="1"/></Action>
      </Sequence>)",
            "<Object class='Enemy' id='10' key='bill' model='char_guard.model' pos='200/500/0'/>"
            "<Object class='Enemy' id='11' key='tom' model='char_guard.model' pos='400/500/0'/>");
  AIRegulator* regulator = GetAIZone("hall").regulators["one"].get();
  const auto isInside = [&](const char* key) { return regulator->Contains(GetGuard(key).GetAI()->GetContext()); };
  const auto getSecondsInside = [&](const char* key) {
    float seconds = 0.0f;
    // The limit of 10 seconds is longer than the longest wait inside, so it is reached only if a
    // guard fails to come out.
    for (; isInside(key) && seconds < 10.0f; seconds += kFrameTime)
      RunFrames();
    return seconds;
  };
  // Bill is the first in the file. With Tom inside, a load that let the guards enter afresh could
  // put Bill in his place.
  while (!isInside("tom"))
    RunFrames();
  const std::vector<uint8_t> saved = SaveZoneState(&GetZone("hall"));
  // This plays on past the saved moment to learn how long Tom still has to wait. Restoring then
  // goes back to that moment, and the same time must remain, which a newly drawn random wait would
  // hardly give.
  const float remaining = getSecondsInside("tom");

  RestoreZoneState(&GetZone("hall"), saved);
  RunFrames();
  EXPECT_TRUE(isInside("tom") && !isInside("bill"));
  EXPECT_NEAR(getSecondsInside("tom"), remaining, 2.0f * kFrameTime);
}

TEST_F(AIInstanceTest, ASearchSurvivesALoad)
{
  LoadHouse(kWatchfulTree, VString(kGuardAndIntruder) +
                               "<Object class='AIWaypoint' id='20' key='near' pos='300/300/0'/>"
                               "<Object class='AIWaypoint' id='21' key='far' pos='900/900/0'/>");
  AIZone& hall = GetAIZone("hall").zone;
  hall.GetContext().reportedThreat.threatPosition = {300, 300, 0};
  hall.GetContext().reportedThreat.threatHeight = 180.0f;
  hall.SetLKP(kAILKPSourceType_Avatar);
  // The waypoint is looked up on each call, because the reload replaces the objects.
  const auto getWaypoint = [&](const char* key) { return Find<AIWaypoint>(key)->GetIndex(); };
  // A value set by hand, which a search that starts anew after the reload would not have.
  hall.GetContext().waypoints->SetProbability(*Find<AIWaypoint>("far"), 0.25f);
  GetZone("hall").GetContent().Unload();
  GetZone("hall").Reload();
  const AIZoneContext& zone = GetAIZone("hall");
  EXPECT_EQ(zone.waypoints->GetProbability(getWaypoint("far")), 0.25f);
  EXPECT_EQ(zone.reportedThreat.threatHeight, 180.0f);
}

TEST_F(AIInstanceTest, ALandingReachesFartherAfterEachTerminal)
{
  GameConstants::Stomp landing;
  landing.damageRadius = 400.0f;
  LoadHouse(kWatchfulTree);
  Enemy& bill = GetGuard("bill");
  // The avatar stands 230 away, well within the damage radius of 400, yet the first landing does
  // not reach him. So without any hacked terminal only a part of the radius counts.
  Avatar* avatar = GetGame().m_Avatar = Spawn<Avatar>(bill.GetPosition() + hkvVec3(230, 0, 0));
  bill.ForwardStomp(landing);
  EXPECT_EQ(avatar->m_Health.m_fDamageTaken, 0.0f);
  // Only the number of entries matters for the reach, so any entity will do as a terminal.
  GetAIZone("hall").pillarArena.hackedTerminals.emplace_back(Find<VisBaseEntity_cl>("bill"));
  bill.ForwardStomp(landing);
  EXPECT_GT(avatar->m_Health.m_fDamageTaken, 0.0f);
}

class ChargeTest : public AIInstanceTest
{
protected:
  // Bill starts after a moment, so that the test can put something in his way.
  const Enemy& LetBillCharge(const hkvVec3& end)
  {
    LoadHouse(R"(<Sequence><Action name="$wait"><Param name="$seconds" value="0.1"/></Action>
      <Action name="$moveTo"><Param name="$destinationType" value="kAIDestinationType_ThreatBullrush"/>
        <Param name="$moveSpeedModifier" value="4"/></Action>
      <Assumption name="$ai_isDead" invert="true"/></Sequence>)",
              "<Object class='Enemy' id='10' key='bill' model='char_guard.model' pos='50/500/0'/>");
    const Enemy& bill = GetGuard("bill");
    // The charge follows this path of two points, from where he stands to the given end.
    GetKnowledge(bill).bullrushPath = {bill.GetPosition(), end};
    return bill;
  }

  // Runs frames until a wall has hurt Bill. Returns false if none does in that time.
  bool RunsIntoWall(int frames = 300)
  {
    // Looks after each single frame and stops at the first hit, so the guard is still close to
    // where the wall stopped him.
    while (frames-- > 0)
    {
      RunFrames();
      if (GetKnowledge(GetGuard("bill")).events[kAIEventType_BullrushedIntoWall])
        return true;
    }
    return false;
  }
};

TEST_F(ChargeTest, OneLongFrameDoesNotEndACharge)
{
  const Enemy& bill = LetBillCharge({950, 500, 0});
  const auto charge = [&](float end) {
    // The limit makes a guard who is stuck fail the check below instead of keeping the loop
    // running.
    for (int frame = 0; frame < 300 && bill.GetPosition().x < end; ++frame)
    {
      RunFrames();
      EXPECT_FALSE(GetKnowledge(bill).events[kAIEventType_BullrushedIntoWall]) << bill.GetPosition().x;
    }
    EXPECT_GE(bill.GetPosition().x, end);
  };
  charge(400.0f);
  // One frame of a quarter of a second falls into the middle of the charge. The normal step is
  // restored at once, and he must then get from there to 800 without having counted as stopped by
  // a wall.
  Vision::GetTimer()->SetFixedStep(0.25f);
  RunFrames();
  Vision::GetTimer()->SetFixedStep(kFrameTime);
  charge(800.0f);
}

// His legs reach farther ahead than his capsule, and would go through a crate.
TEST_F(ChargeTest, AChargeEndsBeforeALowObstacle)
{
  constexpr float kCrate = 600.0f;
  constexpr float kStride = 60.0f;
  const Enemy& bill = LetBillCharge({950, 500, 0});
  PhysicsScenery scenery;
  // The crate is only 95 high. The guard has to stop with his position before x = 540, a stride
  // ahead of its front at 600.
  scenery.AddSolidBox({kCrate, 400, 0}, {kCrate + 80.0f, 600, 95});
  EXPECT_TRUE(RunsIntoWall());
  EXPECT_LT(bill.GetPosition().x, kCrate - kStride);
}

// Before his last charge, the boss may stand so close to a pillar that he has no run-up.
TEST_F(ChargeTest, ANearWallStopsAChargeToo)
{
  const Enemy& bill = LetBillCharge({950, 500, 0});
  PhysicsScenery scenery;
  // The wall begins 170 ahead of him, at x = 220, so there is little room to gain speed.
  scenery.AddSolidBox({bill.GetPosition().x + 170.0f, 400, 0}, {600, 600, 300});
  // This covers the wait at the start of the tree, so that the 60 frames below count for the
  // charge.
  RunSeconds(0.1f);
  EXPECT_TRUE(RunsIntoWall(60)) << "he runs on the spot, and nothing hurts him";
}

// A charging guard passes through people, and the avatar doesn't stop a walking guard.
TEST_F(AIInstanceTest, AMoveKeepsItsCollisionSettingsThroughALoad)
{
  for (const char* destination : {"kAIDestinationType_ThreatBullrush", "kAIDestinationType_PathToLKPArea"})
  {
    LoadHouse(VString(R"(<Sequence><Action name="$wait"><Param name="$seconds" value="0.1"/></Action>
      <Action name="$moveTo"><Param name="$destinationType" value=")") +
              destination + "\"/></Action></Sequence>");
    const std::vector<hkvVec3> way{{200, 500, 0}, {900, 500, 0}};
    // Both ways are filled in on each round, and the destination type selects the one that the
    // move uses.
    GetKnowledge(GetGuard("bill")).bullrushPath = way;
    GetKnowledge(GetGuard("bill")).pathToLKPAreaRequestResult.path = CreateVisPath(way);
    RunSeconds(1.0f);
    // Fetches the guard on each call, because the reload puts another object in his place.
    const auto getSettings = [this] {
      const vPhysXCharacterController& controller = *GetGuard("bill").GetController();
      return std::pair(controller.GetControllerGroup(), controller.GetFilterMask());
    };
    const auto settings = getSettings();
    // The move must have changed the mask from the guard's usual one, or finding the same settings
    // after the reload would prove nothing.
    EXPECT_NE(settings.second, GetGuard("bill").GetControllerCollisionMask());
    GetZone("hall").GetContent().Unload();
    GetZone("hall").Reload();
    RunFrames(5);
    EXPECT_EQ(getSettings(), settings) << destination;
    // The right settings are not enough: he also has to keep walking, by more than 20 units in
    // half a second.
    const float x = GetGuard("bill").GetPosition().x;
    RunSeconds(0.5f);
    EXPECT_GT(GetGuard("bill").GetPosition().x, x + 20.0f);
  }
}
