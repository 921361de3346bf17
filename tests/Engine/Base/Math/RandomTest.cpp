/*
 * Draws 100000 numbers and checks that they stay within kEngineRandMax and that each of their low
 * 15 bits is set about half the time.
 */
#include "Engine/Base/Math/Random.h"

#include <gtest/gtest.h>

TEST(EngineRand, EveryBitOfFifteenIsFair)
{
  constexpr int kDraws = 100000;
  int ones[15] = {};
  for (int i = 0; i < kDraws; ++i)
  {
    const int number = EngineRand();
    ASSERT_GE(number, 0);
    ASSERT_LE(number, kEngineRandMax);
    for (int bit = 0; bit < 15; ++bit)
      ones[bit] += number >> bit & 1;
  }
  for (const int count : ones)
    EXPECT_NEAR(count, kDraws / 2, 1000);  // six standard deviations
}
