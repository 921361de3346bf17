#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Timer.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Resource.h"
#include "Game/App/Program/GameMain.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "tests/Support/TempFolder.h"

#include <algorithm>

#include <benchmark/benchmark.h>
#include <time.h>

namespace
{
void ChangeScene(const char* name)
{
  GetVaelApp()->m_NextScene = name;
  GetVaelApp()->PerformSceneChange();
}

double GetThreadMilliseconds()
{
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) * 1e-6;
}

std::string MakeRoom()
{
  std::string text = "<ZoneObjects version=\"1\"><Layer name=\"room\">\n";
  for (int id = 1; id <= 2000; ++id)
  {
    const std::string attributes = " id=\"" + std::to_string(id) + "\" pos=\"" + std::to_string(id * 10) + "/0/0\"";
    text += id % 2 == 0
                ? "<Object class=\"VisLightSource_cl\"" + attributes + "><P n=\"Radius\" v=\"600\"/></Object>\n"
                : "<Object class=\"TriggerBoxEntity_cl\"" + attributes + "><P n=\"Size\" v=\"9/9/9\"/></Object>\n";
  }
  return text + "</Layer></ZoneObjects>";
}
}

// Loads the sample level up to its first picture. At most 1 s.
static void LoadSampleLevel(benchmark::State& state)
{
  for (auto _ : state)
  {
    ChangeScene("Museum/Nocturne");
    GetVaelApp()->Run();
    state.PauseTiming();
    ChangeScene(VaelApp::kNoScene);
    PurgeAllResourceManager();  // otherwise the next round would find the meshes in memory
    state.ResumeTiming();
  }
}
BENCHMARK(LoadSampleLevel)->UseRealTime()->Unit(benchmark::kMillisecond);

// Loads and unloads zones in consecutive frames. Returns the longest frame, without drawing.
static double StreamZone(const char* name)
{
  double longest = 0.0;
  const auto measure = [&](auto stream) {
    const double start = GetThreadMilliseconds();
    stream();
    VisElementManager_cl::EndFrame();
    longest = std::max(longest, GetThreadMilliseconds() - start);
  };
  ZoneSceneManager& manager = *ZoneSceneManager::Get();
  while (!manager.FindZoneByName(name)->IsFullyLoaded())
    measure([&] { manager.UpdateStreaming(); });
  measure([&] { manager.UnloadInactiveZones(); });
  return longest;
}

// Measures what streaming adds to a frame. At most 10 ms, so that no frame takes 33 ms. This benchmark uses the largest
// zone of the sample level.
static void StreamSampleZone(benchmark::State& state)
{
  ChangeScene("Museum/Nocturne");
  ZoneSceneManager::Get()->SetCurrentZone(ZoneSceneManager::Get()->FindZoneByName("garden"));
  ZoneSceneManager::Get()->UpdateStreaming();
  double longest = 0.0;
  for (auto _ : state)
    longest = std::max(longest, StreamZone("gallery"));
  state.counters["longest, ms"] = longest;
  ChangeScene(VaelApp::kNoScene);
}
BENCHMARK(StreamSampleZone)->Unit(benchmark::kMillisecond);

// Draws whole frames while garden and gallery are loaded, seen from the service door, and for a while after that. No
// frame may take more than 33 ms.
static void StreamWhileDrawing(benchmark::State& state)
{
  double usual = 0.0;
  double longest = 0.0;
  const auto runFrame = [] {
    const double start = VGetClock();
    GetVaelApp()->Run();
    return (VGetClock() - start) * 1e3;
  };
  for (auto _ : state)
  {
    ChangeScene(VaelApp::kNoScene);
    PurgeAllResourceManager();
    ChangeScene("Museum/Nocturne");
    ZoneSceneManager& manager = *ZoneSceneManager::Get();
    manager.ReloadZones();
    ExecuteCommandLine("beam 655 -100 170");
    for (int frame = 0; frame < 30; ++frame)
      usual = runFrame();
    manager.EnterZone(manager.FindZoneByName("foyer"));  // enters like a portal; a jump would be more expensive
    while (!manager.FindZoneByName("gallery")->IsFullyLoaded())
      longest = std::max(longest, runFrame());
    for (int frame = 0; frame < 30; ++frame)
      longest = std::max(longest, runFrame());
  }
  state.counters["usual, ms"] = usual;
  state.counters["longest, ms"] = longest;
  ChangeScene(VaelApp::kNoScene);
}
BENCHMARK(StreamWhileDrawing)->Iterations(3)->UseRealTime()->Unit(benchmark::kMillisecond);

// Measures the same with a zone of 2,000 objects.
static void StreamLargeZone(benchmark::State& state)
{
  const TempFolder folder;
  folder.Write("Large/House.xml", R"(<Scene version="1">
    <Zone name="door" min="0/0/0" max="1/1/1"/><Zone name="room" min="1/0/0" max="2/1/1"/>
    <ZoneSet name="all"><Member zone="room"/></ZoneSet></Scene>)");
  folder.Write("Large/door.zone", "<ZoneObjects version=\"1\"/>");
  folder.Write("Large/room.zone", MakeRoom());
  Vision::File.AddDataDirectory(folder.GetPath());
  ChangeScene("Large/House");
  double longest = 0.0;
  for (auto _ : state)
    longest = std::max(longest, StreamZone("room"));
  state.counters["longest, ms"] = longest;
  ChangeScene(VaelApp::kNoScene);
  Vision::File.RemoveDataDirectory(folder.GetPath());
}
BENCHMARK(StreamLargeZone)->Unit(benchmark::kMillisecond);

int main(int argumentCount, char** arguments)
{
  const TempFolder home;
  home.Write("Sabrel Media/Vael/config.cfg",
             "Video.ShowIntro=false\nScreen.Width=640\nScreen.Height=360\nScreen.VSync=off\n");
  setenv("XDG_DATA_HOME", home.GetPath(), 1);
  setenv("SDL_VIDEODRIVER", "offscreen", 0);
  if (!StartUp({}))
    return kExitFailure;
  benchmark::Initialize(&argumentCount, arguments);
  benchmark::RunSpecifiedBenchmarks();
  ShutDown();
  return EndProcess(kExitSuccess);
}
