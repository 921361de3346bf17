/*
 * Tests the byte order of a color in memory and its conversion from floats.
 */
#include "Engine/Base/Math/Color.h"

#include <cstring>
#include <limits>

#include <gtest/gtest.h>

TEST(VColorRef, LiesInMemoryAsBlueGreenRedAlpha)
{
  const VColorRef color(0x11, 0x22, 0x133, 0x44);  // only the low byte of 0x133 counts
  EXPECT_EQ(memcmp(&color, "\x33\x22\x11\x44", 4), 0);
}

TEST(VColorRef, TakesFloatsOfAnySize)
{
  // 0.5 * 255 = 127.5 is cut to 127, not rounded up.
  EXPECT_EQ(VColorFromFloats(0, 0.5f, 1), VColorRef(0, 127, 255));
  EXPECT_EQ(VColorFromFloats(-3, 2, std::numeric_limits<float>::quiet_NaN(), 1e30f), VColorRef(0, 255, 0, 255));
}
