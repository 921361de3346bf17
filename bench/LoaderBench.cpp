/*
 * Generates the text of a large zone, stores it in a temporary data directory and loads it
 * repeatedly through VObjectLoader. The benchmark drives the loader in steps with a time budget
 * until it reports that nothing is left. The elapsed time covers the whole load, while the main
 * thread's processor time is gathered around each step and reported in counters.
 */
#include "Engine/Base/Files/Files.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Loading/SceneLoader.h"
#include "tests/Support/TempFolder.h"

#include <algorithm>
#include <thread>

#include <benchmark/benchmark.h>
#include <time.h>

namespace
{
constexpr int kObjectCount = 2000;

// The kind of an object follows from id % 4: a quarter are lights, a quarter paths, half trigger
// boxes. The keys repeat after 100 ids, so 20 objects share each key.
std::string MakeZone()
{
  std::string text = "<ZoneObjects version=\"1\" zone=\"large\"><Layer name=\"large\">\n";
  for (int id = 1; id <= kObjectCount; ++id)
  {
    const std::string start = "\" id=\"" + std::to_string(id) + "\" key=\"key" + std::to_string(id % 100) +
                              "\" pos=\"" + std::to_string(id * 10) + "/0/0\" ori=\"90/0/0\">\n";
    // A trigger box aims at id - 4, which has the same remainder and is thus a box as well: 10
    // aims at 6. The lower bound sends box 3 to 2, and box 2 to itself.
    if (id % 4 == 0)
      text += "<Object class=\"VisLightSource_cl" + start +
              "<P n=\"Type\" v=\"Spot\"/><P n=\"Radius\" v=\"600\"/><P n=\"Color\" v=\"255/230/190\"/></Object>\n";
    else if (id % 4 == 1)
      text += "<Object class=\"VisPath_cl" + start + "<Node pos=\"0/0/0\"/><Node pos=\"400/0/0\"/></Object>\n";
    else
      text += "<Object class=\"TriggerBoxEntity_cl" + start +
              "<P n=\"Size\" v=\"100/200/300\"/><P n=\"Shape\" v=\"Sphere\"/>"
              "<Component class=\"VisTriggerTargetComponent_cl\" cid=\"Trigger\"/>"
              "<Trigger source=\"OnAvatarEnter\" to=\"" +
              std::to_string(std::max(2, id - 4)) + "\" target=\"Trigger\"/></Object>\n";
  }
  return text + "</Layer></ZoneObjects>";
}

double GetThreadMilliseconds()
{
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) * 1e-6;
}

// Loads a zone of 2,000 objects. At most 100 ms from the start to the last object, and 40 ms in the main thread. With 2
// ms for each frame, no step may take more than 3 ms.
void ZoneInSteps(benchmark::State& state)
{
  constexpr double kStep = 0.002;
  const TempFolder folder;
  folder.Write("large.zone", MakeZone());
  Vision::File.AddDataDirectory(folder.GetPath());
  double longest = 0.0;
  double sum = 0.0;
  for (auto _ : state)
  {
    const VSmartPtr<VisZoneResource_cl> zone = new VisZoneResource_cl;
    {
      VObjectLoader loader("large.zone", zone);
      for (bool isLoading = true; isLoading;)
      {
        // Rests between two looks at the progress instead of spinning. The rest counts as elapsed
        // time, but not as time of a step.
        if (loader.GetProgress() == VZoneProgress::ReadingFile)
          std::this_thread::sleep_for(std::chrono::microseconds(200));
        const double start = GetThreadMilliseconds();
        isLoading = loader.CreateSomeObjects(kStep);
        const double time = GetThreadMilliseconds() - start;
        longest = std::max(longest, time);
        sum += time;
      }
    }
    state.PauseTiming();
    for (VisTypedEngineObject_cl* object : zone->GetObjects())
      object->DisposeObject();
    VisElementManager_cl::EndFrame();
    state.ResumeTiming();
  }
  Vision::File.RemoveDataDirectory(folder.GetPath());
  // The mean of one load, whereas the longest step is the worst of all iterations.
  state.counters["main thread, ms"] = sum / static_cast<double>(state.iterations());
  state.counters["longest step, ms"] = longest;
}
BENCHMARK(ZoneInSteps)->Unit(benchmark::kMillisecond)->UseRealTime();
}

BENCHMARK_MAIN();
