#include "Game/AI/BehaviorTree/AIConditionDescriptor.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/World/Search/AICovers.h"
#include "Game/World/ConditionManager.h"
#include "tests/Game/AI/BehaviorTree/TreeTest.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

class ConditionsTest : public TreeTest
{
protected:
  ConditionsTest() { m_Mind.context.enemy = m_Enemy; }

  // "yes", "no" or the reason why there is no answer.
  std::string Ask(const char* name, const char* key = "", const char* value = "")
  {
    AIBTParamDict params;
    params.SetValue(key, value);
    AIConditionEvalContext context{m_Mind.context};
    const char* const answers[] = {"yes", "no", ""};
    const AIConditionResult result =
        AIConditionDescriptor::Find(name)->bind(&m_Mind.context, params)->evaluate(context);
    return answers[result] + std::string(context.error.AsChar());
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
  m_Knowledge.threat.position = {400, 0, 0};
  EXPECT_EQ("yes", Ask("$ai_isThreatWithinRange", "$range", "300"));
  EXPECT_EQ("no", Ask("$ai_isThreatWithinRange", "$range", "299"));
  m_Knowledge.threatPosSnapshot = {380, 0, 0};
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
  m_Knowledge.threat.position = {900, 0, 0};
  EXPECT_EQ("yes", Ask("$ai_isCoverAngleToThreatFine"));
  m_Knowledge.threat.position = {-900, 0, 0};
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
  m_ZoneContext.targetInfo.threatTime = 5.0f;
  m_Knowledge.threatFullySeenTime = 4.0f;
  EXPECT_EQ("no", Ask("$ai_hasNewerThreatInfoThanZone"));
  EXPECT_THAT(Ask("$zone_gateIsOpen", "$gateName", "nowhere"), HasSubstr(": gate is NULL"));

  EXPECT_EQ("no", Ask("$scene_hasConditionManagerFlagSet", "$flag", "power_off"));
  ConditionManager::GetSceneConditionManager()->SetFlag("Power_Off");
  EXPECT_EQ("yes", Ask("$scene_hasConditionManagerFlagSet", "$flag", "power_off"));
}
