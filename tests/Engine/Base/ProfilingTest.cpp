/*
 * Tests time measurement per element, summed over threads and read after the frame has ended, and
 * the lookup of elements by name and parent. Readings belong to the last frame closed by EndFrame.
 */
#include "Engine/Base/Profiling.h"
#include "Engine/Base/Sync.h"

#include <thread>

#include <gtest/gtest.h>

TEST(ProfilingTest, NestedStartsCountOnceAndThreadsAddUp)
{
  // The second element is never started and has to read zero.
  const int id = VisProfiling_cl::AllocateElements(2);
  EXPECT_GE(id, 1024);
  // Closes the running frame, so that the next one holds just the scopes below.
  VisProfiling_cl::EndFrame();
  {
    VProfilingScope outer(id);
    VProfilingScope inner(id);
    VProfilingScope nothing(kNoProfilingElement);
    // Both threads sleep 20 ms at the same time, which adds up to 40 ms in a shorter frame and so
    // to more than 100 percent.
    std::thread worker([id] {
      VProfilingScope scope(id);
      VSleep(20);
    });
    VSleep(20);
    worker.join();
  }
  VisProfiling_cl::EndFrame();

  const VisProfiling_cl::Reading reading = VisProfiling_cl::GetReading(id);
  EXPECT_GE(reading.milliseconds, 40.0f);
  EXPECT_GT(reading.percent, 100.0f) << "two threads were at it";
  EXPECT_EQ(VisProfiling_cl::GetReading(id + 1).milliseconds, 0.0f);

  VisProfiling_cl::EndFrame();
  EXPECT_EQ(VisProfiling_cl::GetReading(id).milliseconds, 0.0f);
  EXPECT_EQ(VisProfiling_cl::GetReading(id).maxMilliseconds, reading.milliseconds);
}

TEST(ProfilingTest, AnElementIsKnownByItsNameAndItsParent)
{
  const int think = VisProfiling_cl::FindOrAddElement("Entities", "Think", kNoProfilingElement);
  // The temporary string is gone after this statement, yet its name has to be found again below.
  const int door = VisProfiling_cl::FindOrAddElement("Entities", VString("Door").AsChar(), think);
  EXPECT_EQ(VisProfiling_cl::FindOrAddElement("Entities", "Door", think), door);
  EXPECT_NE(VisProfiling_cl::FindOrAddElement("Entities", "Door", kNoProfilingElement), door);
  EXPECT_STREQ(VisProfiling_cl::GetGroup("Entities")[1].name, "Door");
}
