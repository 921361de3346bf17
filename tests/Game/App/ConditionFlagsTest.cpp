/*
 * Checks that a flag set folds names to lower case, so spellings that differ only in case count as
 * one flag, and refuses the empty name.
 */
#include "Game/App/ConditionFlags.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

TEST(FlagSet, TakesNamesInAnyLetterCase)
{
  FlagSet flags;
  EXPECT_FALSE(flags.Add(""));
  EXPECT_TRUE(flags.Add("XPSystem_WasHostile"));
  EXPECT_FALSE(flags.Add("xpsystem_washostile"));
  EXPECT_TRUE(flags.Add("PISTOL"));
  EXPECT_TRUE(flags.Contains("Pistol"));
  EXPECT_THAT(flags.GetNames(), testing::ElementsAre("pistol", "xpsystem_washostile"));
  EXPECT_TRUE(flags.Remove("PiStOl"));
  EXPECT_FALSE(flags.Remove("pistol"));
}
