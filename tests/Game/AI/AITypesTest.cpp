#include "Game/AI/AITypes.h"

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
