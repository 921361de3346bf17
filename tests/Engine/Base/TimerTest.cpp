/*
 * Tests the frame timer: limits on the time difference, its restart, and slow motion on top of a
 * fixed step.
 */
#include "Engine/Base/Sync.h"
#include "Engine/Base/Timer.h"

#include <gtest/gtest.h>

TEST(TimerTest, DifferencesAreLimitedAndTheFirstOneIsAFrame)
{
  VFrameTimer timer;
  timer.Update();
  EXPECT_FLOAT_EQ(timer.GetTimeDifference(), 1.0f / 60.0f);

  // 300 ms is above the limit of 0.25 seconds for one frame.
  VSleep(300);
  timer.Update();
  EXPECT_FLOAT_EQ(timer.GetTimeDifference(), 0.25f);
  VSleep(300);
  // After a restart the pause does not count, and the next difference is again 1/60.
  timer.Restart();
  timer.Update();
  EXPECT_FLOAT_EQ(timer.GetTimeDifference(), 1.0f / 60.0f);
  EXPECT_FLOAT_EQ(timer.GetTime(), 0.25f + 2.0f / 60.0f);
}

TEST(TimerTest, SlowMotionScalesFromTheNextFrameOn)
{
  VFrameTimer timer;
  timer.SetFixedStep(0.1f);
  timer.SetSlowMotionScale(0.5f);
  timer.Update();
  EXPECT_FLOAT_EQ(timer.GetTimeDifference(), 0.1f) << "slow motion is off";

  timer.SetSlowMotion(true);
  timer.Update();
  EXPECT_FLOAT_EQ(timer.GetTimeDifference(), 0.05f);
  timer.SetSlowMotionScale(-1.0f);
  timer.Update();
  // 0.1 + 0.05 + 0.05: the negative scale leaves the earlier 0.5 at work.
  EXPECT_FLOAT_EQ(timer.GetTime(), 0.2f) << "time never goes back";
}
