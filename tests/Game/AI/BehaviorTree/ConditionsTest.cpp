#include "Game/AI/BehaviorTree/AIConditionDescriptor.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Weapons/Grenade.h"
#include "Game/AI/Weapons/WeaponDefs.h"
#include "Game/AI/World/Jobs/NavMeshPath.h"
#include "Game/AI/World/Search/AICovers.h"
#include "Game/World/ConditionManager.h"
#include "tests/Game/AI/BehaviorTree/TreeTest.h"
#include "tests/Support/GuardTest.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

// Returns "yes", "no" or the reason why there is no answer.
static std::string AskGuard(AIContext& ai, const char* name, const char* key = "", const char* value = "")
{
  AIBTParamDict params;
  params.SetValue(key, value);
  AIConditionEvalContext context{ai};
  const char* const answers[] = {"yes", "no", ""};
  const AIConditionResult result = AIConditionDescriptor::Find(name)->bind(&ai, params)->evaluate(context);
  return answers[result] + std::string(context.error.AsChar());
}

class ConditionsTest : public TreeTest
{
protected:
  ConditionsTest()
  {
    m_Mind.context.enemy = m_Enemy;
    m_Mind.context.enemyData = m_Enemy->GetAIData();
  }

  std::string Ask(const char* name, const char* key = "", const char* value = "")
  {
    return AskGuard(m_Mind.context, name, key, value);
  }

  Enemy* m_Enemy = Spawn<Enemy>({100, 0, 0});
  TestMind& m_Mind = (WriteTree("<Condition name='$alwaysTrue'/>"), AddMind());
  AIKnowledge& m_Knowledge = m_Mind.knowledge;
  AIZoneContext& m_ZoneContext = m_Zone->GetContext();
};

TEST_F(ConditionsTest, AChanceOfOneAlwaysHoldsAndOneOfZeroNever)
{
  for (int i = 0; i < 100; ++i)
  {
    EXPECT_EQ("yes", Ask("$random", "$value", "1.5"));
    EXPECT_EQ("no", Ask("$random", "$value", "0.009"));
  }
}

TEST_F(ConditionsTest, AskingForALureTellsThePlayerThatItWouldWork)
{
  EXPECT_EQ("no", Ask("$ai_event", "$eventType", "kAIEventType_Corpse"));
  EXPECT_FALSE(m_Knowledge.checkedConditions[1]);
  EXPECT_EQ("no", Ask("$ai_event", "$eventType", "kAIEventType_Lure"));
  EXPECT_TRUE(m_Knowledge.checkedConditions[1]);
  m_Knowledge.events[kAIEventType_Lure] = true;
  EXPECT_EQ("yes", Ask("$ai_hasPerceivedLure"));
  EXPECT_THAT(Ask("$ai_event", "$eventType", "lure"), HasSubstr(": AIEventType_Invalid"));
}

TEST_F(ConditionsTest, DistancesCountFromTheGuard)
{
  m_Knowledge.believedThreat.position = {400, 0, 0};
  EXPECT_EQ("yes", Ask("$ai_isThreatWithinRange", "$range", "300"));
  EXPECT_EQ("no", Ask("$ai_isThreatWithinRange", "$range", "299"));
  m_Knowledge.believedThreat.rememberedPosition = {380, 0, 0};
  EXPECT_EQ("yes", Ask("$ai_isThreatMovementWithinRange", "$range", "20"));
  EXPECT_EQ("yes", Ask("$ai_isWithinShootingRangeToThreat")) << "without a weapon";

  EXPECT_THAT(Ask("$ai_isQueriedNavMeshPositionCloserToThreat"), HasSubstr(": does not need a better position"));
  m_Knowledge.navMeshPositionQueryResult.found = true;
  m_Knowledge.navMeshPositionQueryResult.position = {700, 0, 0};
  EXPECT_EQ("no", Ask("$ai_isQueriedNavMeshPositionCloserToThreat")) << "equally far";
  m_Knowledge.navMeshPositionQueryResult.position = {699, 0, 0};
  EXPECT_EQ("yes", Ask("$ai_isQueriedNavMeshPositionCloserToThreat"));
}

TEST_F(ConditionsTest, ACoverIsGoodWhileItStandsBetweenTheGuardAndTheThreat)
{
  EXPECT_THAT(Ask("$ai_isCoverSmall"), HasSubstr(": currently not at a cover-spot"));
  const auto spot = std::make_shared<AICoverSpot>();
  spot->direction = {-1, 0, 0};
  spot->coverHeight = 120.0f;
  m_Knowledge.location.coverSpot = spot.get();
  EXPECT_EQ("yes", Ask("$ai_isCoverSmall"));
  m_Knowledge.believedThreat.position = {900, 0, 0};
  EXPECT_EQ("yes", Ask("$ai_isCoverAngleToThreatFine"));
  m_Knowledge.believedThreat.position = {-900, 0, 0};
  EXPECT_EQ("no", Ask("$ai_isCoverAngleToThreatFine"));
}

TEST_F(ConditionsTest, AJumpPathIsFinishedAtItsLastPoint)
{
  EXPECT_EQ("yes", Ask("$ai_hasFinishedJumpPath"));
  m_Knowledge.jumpPath.resize(3);
  m_Knowledge.jumpPathIndex = 1;
  EXPECT_EQ("no", Ask("$ai_hasFinishedJumpPath"));
  m_Knowledge.jumpPathIndex = 2;
  EXPECT_EQ("yes", Ask("$ai_hasFinishedJumpPath"));
}

TEST_F(ConditionsTest, TheZoneAnswersForAllItsGuards)
{
  EXPECT_EQ("no", Ask("$zone_isHostileTimerRunning"));
  m_Zone->SetHostileTimer(1.0f);
  EXPECT_EQ("yes", Ask("$zone_isHostileTimerRunning"));
  EXPECT_EQ("yes", Ask("$zone_isSearchCountdownStartPending"));
  m_Zone->ExpireSearchCountdown();
  EXPECT_EQ("yes", Ask("$zone_hasSearchCountdownExpired"));
  m_ZoneContext.reportedThreat.threatTime = 5.0f;
  m_Knowledge.seen.threatFullySeenTime = 4.0f;
  EXPECT_EQ("no", Ask("$ai_hasNewerThreatInfoThanZone"));
  EXPECT_THAT(Ask("$zone_gateIsOpen", "$gateName", "nowhere"), HasSubstr(": gate is NULL"));

  EXPECT_EQ("no", Ask("$scene_hasConditionManagerFlagSet", "$flag", "power_off"));
  ConditionManager::GetSceneConditionManager()->SetFlag("Power_Off");
  EXPECT_EQ("yes", Ask("$scene_hasConditionManagerFlagSet", "$flag", "power_off"));
}

// Conditions about the guard's memory and the zone's counters. Each is tested before and after the change that makes it
// true.
TEST_F(ConditionsTest, HoldOnceTheirCaseHasCome)
{
  GrenadeDef definition;
  m_Enemy->m_HitPoints = 0;
  m_ZoneContext.reportedThreat.threatTime = 5.0f;
  m_Knowledge.state.lastStateTimes[kAIStateType_Hostile] = 5.0f;
  m_Knowledge.moveDestination = {400, 0, 0};
  const struct
  {
    const char* name;
    std::string before;  // the answer before the change, or a part of the reason why there is none
    std::function<void()> change;
    const char* key = "";
    std::string value = "";
  } kCases[] = {
      {"$ai_hasJunctionEncountered", "no", [&] { m_Knowledge.events[kAIEventType_JunctionEncountered] = true; }},
      {"$ai_isSuspiciousNoiseFromSoundTrap", "no", [&] { m_Knowledge.stimuli.suspiciousNoiseIsSoundTrap = true; }},
      {"$ai_isTransitioningToCoverLeanedIn", "no", [&] { m_Knowledge.location.transitioningToLeanedIn = true; }},
      {"$ai_isGuardPointDefensePointAsWell", "no", [&] { m_Enemy->GetAIData()->isDefensePoint = true; }},
      {"$ai_zoneThreatNewerThanLastHostileStateTime", "no", [&] { m_ZoneContext.reportedThreat.threatTime = 5.1f; }},
      {"$ai_isMovementDestinationWithinRange", "no",
       [&] {
         m_Enemy->SetPosition({101, 0, 0});
       },
       "$range", "299"},
      {"$ai_isPathDistanceToLKPAreaWithinRange", ": path to LKP area = NULL",
       [&] {
         m_Knowledge.pathToLKPAreaRequestResult = {CreateVisPath({}), 300.0f};
       },
       "$range", "300"},
      {"$ai_isPathDistanceToLKPAreaWithinRange", "no",
       [&] { m_Knowledge.pathToLKPAreaRequestResult.pathLength = 299.0f; }, "$range", "299"},
      {"$ai_someHealthRemaining", "no", [&] { m_Enemy->m_HitPoints = 1; }},
      {"$ai_remainingHitPointsEqual", "no", [&] { m_Enemy->m_HitPoints = 2; }, "$hitPoints", "2"},
      {"$ai_remainingHitPointsGE", "no", [&] { m_Enemy->m_HitPoints = 3; }, "$hitPoints", "3"},
      {"$ai_isThrownGrenadeAboutToExplode", ": thrown grande == NULL",
       [&] { m_Knowledge.grenade = Grenade::Spawn({}, {}, definition); }, "$timeUntilExplosion", "3"},
      {"$ai_isThrownGrenadeAboutToExplode", "no", [&] { m_Knowledge.grenade->Drop(), RunSeconds(1.1f); },
       "$timeUntilExplosion", "2"},
      {"$zone_isSearchCountdownRunning", "no", [&] { m_Zone->StartSearchCountdown(10.0f); }},
      {"$test_ai_uniqueDebugID", "no", [&] { m_Mind.context.number = 4711; }, "$uniqueDebugID", "4711"},
  };
  for (const auto& [name, before, change, key, value] : kCases)
  {
    EXPECT_THAT(Ask(name, key, value.c_str()), HasSubstr(before)) << name;
    change();
    EXPECT_EQ("yes", Ask(name, key, value.c_str())) << name;
  }
  EXPECT_EQ("no", Ask("$alwaysFalse"));

  EXPECT_EQ("yes", Ask("$ai_isThrownGrenadeStillAround"));
  RunSeconds(2.0f);
  EXPECT_EQ("no", Ask("$ai_isThrownGrenadeStillAround")) << "it has gone off";
}

TEST_F(TreeTest, GatesAreInSyncWhileTheyHoldEquallyManyGuards)
{
  WriteTree({{"main", "<Condition name='$alwaysTrue'/>"}},
            "<Gate name='a'/><Gate name='b'/><GateSync name='pair' gate1='a' gate2='b'/>");
  AIContext& ai = AddMind().context;
  EXPECT_EQ("yes", AskGuard(ai, "$zone_areGatesInSync", "$gateSyncName", "pair"));
  ai.zone->gates["a"]->Enter(ai);
  AIGateSync::RefreshAll(ai.zone->gateSyncs);
  EXPECT_EQ("no", AskGuard(ai, "$zone_areGatesInSync", "$gateSyncName", "pair"));
  EXPECT_THAT(AskGuard(ai, "$zone_areGatesInSync", "$gateSyncName", "nobody"), HasSubstr(": gateSync is NULL"));
}

namespace
{
class BodyConditionsTest : public GuardTest
{
protected:
  AIContext& GetMind(const char* key) { return static_cast<AIInstance*>(GetGuard(key).GetAI())->GetContext(); }
};
}

TEST_F(BodyConditionsTest, TellHowTheGuardStands)
{
  constexpr struct
  {
    const char* pose;
    bool isSneaking, isStanding, isStunned;
    void (*take)(Enemy& guard);
  } kCases[] = {{"stands", false, true, false, [](Enemy&) {}},
                {"crouches", true, false, false, [](Enemy& guard) { guard.SetMoveType(MOVE_SNEAK); }},
                {"is stunned", false, true, true, [](Enemy& guard) { guard.GoToStateByPath("Stun"); }}};
  m_Scenery.AddFloor();
  for (const auto& [pose, isSneaking, isStanding, isStunned, take] : kCases)
  {
    LoadHouse("<Assumption name='$ai_isDead' invert='true'/>");
    Enemy& bill = GetGuard("bill");
    RunFrames(4);
    take(bill);
    RunSeconds(0.6f);
    AIContext& ai = GetMind("bill");
    EXPECT_EQ(isSneaking ? "yes" : "no", AskGuard(ai, "$ai_isSneaking")) << pose;
    EXPECT_EQ(isStanding ? "yes" : "no", AskGuard(ai, "$ai_isStanding")) << pose;
    EXPECT_EQ(isStunned ? "yes" : "no", AskGuard(ai, "$ai_isStunned")) << pose;
  }
}

TEST_F(BodyConditionsTest, TellWhoElseIsInTheZone)
{
  LoadHouse("<Assumption name='$ai_isDead' invert='true'/>", VString(kBill) + R"(
      <Object class="Enemy" id="11" key="joe" model="char_guard.model" pos="900/500/0"/>
      <Object class="Enemy" id="12" key="reserve" model="char_guard.model" pos="500/900/0">
        <P n="Active" v="HIDE"/><P n="IsReinforcementFutzi" v="TRUE"/></Object>)");
  AIContext& ai = GetMind("bill");
  EXPECT_EQ("no", AskGuard(ai, "$ai_isTooCloseToOthers"));
  GetGuard("joe").SetPosition({230, 500, 0});
  EXPECT_EQ("yes", AskGuard(ai, "$ai_isTooCloseToOthers"));

  RunFrames(2);
  EXPECT_EQ("yes", AskGuard(ai, "$zone_hasPendingReinforcements"));
  GetGuard("reserve").SetActive(true, true);
  RunFrames(2);
  EXPECT_EQ("no", AskGuard(ai, "$zone_hasPendingReinforcements"));
}

TEST_F(BodyConditionsTest, TellInWhichZoneTheThreatIs)
{
  NavMeshData mesh = PhysicsScenery::MakeFlatNavMesh({0, 0, 0}, {1000, 1000, 0});
  mesh.sectors.push_back(PhysicsScenery::MakeFlatNavMesh({1000, 0, 0}, {2000, 1000, 0}).sectors.front());
  mesh.sectors[0].name = "hall";
  mesh.sectors[1].name = "porch";
  VXaitMapNavmeshResourceManager::GlobalManager().Add("test.nav", mesh);
  LoadHouse("<Assumption name='$ai_isDead' invert='true'/>");
  AIContext& ai = GetMind("bill");
  const std::pair<hkvVec3, const char*> kCases[] = {
      {{900, 500, 0}, "yes"}, {{1100, 500, 0}, "no"}, {{5000, 500, 0}, "yes"}};  // the last position is not on the mesh
  for (const auto& [position, answer] : kCases)
  {
    ai.knowledge->believedThreat.position = position;
    EXPECT_EQ(answer, AskGuard(ai, "$ai_isThreatInsideOwnZone")) << position.x;
  }
}
