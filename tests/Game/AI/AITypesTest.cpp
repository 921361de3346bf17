#include "Game/AI/AINamedKind.h"
#include "Game/AI/AITypes.h"
#include "tests/Support/HeardErrors.h"

#include <gtest/gtest.h>

TEST(AITypesTest, ValuesAreParsedAndPrintedByTheirExactNames)
{
  EXPECT_EQ(kAIStimulus_Corpse, ParseAIStimulusType("kAIStimulus_Corpse"));
  EXPECT_EQ(kAIStimulus_Invalid, ParseAIStimulusType("kAIStimulus_corpse"));
  EXPECT_EQ(kAIStimulus_Invalid, ParseAIStimulusType(nullptr));
  EXPECT_STREQ("kAIStimulus_SoundTrap", GetAIName(kAIStimulus_SoundTrap));
  EXPECT_STREQ("(unknown)", GetAIName(static_cast<AIStimulusType>(kAICount<AIStimulusType>)));
  EXPECT_EQ(14, kAICount<AIEventType>);
}

TEST(AITypesTest, BehaviorTextsHaveTheirOwnValuesForUnknownTexts)
{
  EXPECT_EQ(0, ParseBehaviorEventType("$idle"));
  EXPECT_EQ(-1, ParseBehaviorEventType("$alerted"));
  EXPECT_EQ(1, ParseBehaviorOverrideType("$idle"));
  EXPECT_EQ(0, ParseBehaviorOverrideType("$fight"));
}

struct TestKind : AINamedKind<TestKind>
{
  explicit TestKind(const char* name) : AINamedKind(name) {}
};

TEST(AINamedKindTest, TheLastGetsANameThatTwoWant)
{
  const TestKind first("$wait"), second("$wait"), other("$walk");
  EXPECT_EQ(TestKind::Find("$wait"), &second);
  EXPECT_EQ(TestKind::Find("$walk"), &other);
  EXPECT_EQ(TestKind::Find("$run"), nullptr);
  HeardErrors errors;
  TestKind::WarnOfTakenNames("action");
  ASSERT_EQ(errors.GetTexts().size(), 1u);
  EXPECT_TRUE(errors.GetTexts()[0].Contains("two actions named $wait"));
}
