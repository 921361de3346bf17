#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Timer.h"
#include "Game/App/Program/GameMain.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/World/Saves/SaveGames.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "tests/Support/TempFolder.h"

#include <benchmark/benchmark.h>

namespace
{
constexpr int kSlot = 3;

// Loads a scene with all its zones.
void LoadScene(const char* name)
{
  GetVaelApp()->m_NextScene = name;
  GetVaelApp()->PerformSceneChange();
  ZoneSceneManager& manager = *ZoneSceneManager::Get();
  for (int i = 0; i < manager.GetZoneCount(); ++i)
    manager.GetZoneAt(i)->Reload();
}

// Measures the time from the key press to the file on the disc. At most 50 ms.
void SaveSampleLevel(benchmark::State& state)
{
  LoadScene("Museum/Nocturne");
  for (auto _ : state)
  {
    if (!VaelGame::Get()->GetSaves().SaveToSlot(kSlot))
      state.SkipWithError("not saved");
  }
}
BENCHMARK(SaveSampleLevel)->UseRealTime()->Unit(benchmark::kMillisecond);

// Measures the time from the key press to the restored level, including the end of the old level. At most 300 ms.
void RestoreSampleLevel(benchmark::State& state)
{
  LoadScene("Museum/Nocturne");
  VaelGame::Get()->GetSaves().SaveToSlot(kSlot);
  for (auto _ : state)
  {
    if (!VaelGame::Get()->GetSaves().LoadGame(kSlot))
      state.SkipWithError("not loaded");
    GetVaelApp()->PerformSceneChange();
  }
}
BENCHMARK(RestoreSampleLevel)->UseRealTime()->Unit(benchmark::kMillisecond);

// Growth with the number of objects

// Returns the file of a zone with objects of all kinds that have special lists. A quarter of them have components and a
// link.
std::string MakeZone(int64_t count)
{
  constexpr const char* kClasses[] = {"VaelTrigger", "VisLightSource_cl", "VisBaseEntity_cl",
                                      "VisStaticMeshInstance_cl"};
  std::string text = "<ZoneObjects version='1'>";
  for (int64_t id = 1; id <= count; ++id)
  {
    const std::string number = std::to_string(id);
    text += std::string("<Object class='") + kClasses[id % 4] + "' id='" + number + "' key='key_" + number + "' pos='" +
            number + "/0/0'>";
    text += id % 4 == 0 ? "<Trigger source='OnTriggered' to='" + std::to_string(id - 2) + "' target='Trigger'/>" : "";
    text += "</Object>\n";
  }
  return text + "</ZoneObjects>";
}

// Measures every step in the life of a level with 1,000 to 20,000 objects, in microseconds for each object. All rows
// should show the same values. The frame is measured without drawing.
void LifeOfALevel(benchmark::State& state)
{
  const TempFolder data;
  data.Write("Large/House.xml", "<Scene version='1'><Zone name='hall' min='0/0/0' max='1/1/1'/></Scene>");
  data.Write("Large/hall.zone", MakeZone(state.range(0)));
  Vision::File.AddDataDirectory(data.GetPath());
  const auto measure = [&state](const char* name, auto step) {
    const double start = VGetClock();
    step();
    state.counters[name].value += (VGetClock() - start) * 1e6 / static_cast<double>(state.range(0));
    state.counters[name].flags = benchmark::Counter::kAvgIterations;
  };
  for (auto _ : state)
  {
    measure("1 load", [] { LoadScene("Large/House"); });
    measure("2 frame", [] { GetVaelApp()->OnUpdateScene(); });
    measure("3 save", [] { VaelGame::Get()->GetSaves().SaveToSlot(kSlot); });
    measure("4 unload", [] { GetVaelApp()->UnloadScene(); });
    measure("5 restore", [] {
      VaelGame::Get()->GetSaves().LoadGame(kSlot);
      GetVaelApp()->PerformSceneChange();
    });
    GetVaelApp()->UnloadScene();
  }
  state.SetComplexityN(state.range(0));
  Vision::File.RemoveDataDirectory(data.GetPath());
}
BENCHMARK(LifeOfALevel)
    ->ArgsProduct({{1000, 2000, 5000, 10000, 20000}})
    ->Complexity()
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);
}

int main(int argumentCount, char** arguments)
{
  const TempFolder home;
  setenv("XDG_DATA_HOME", home.GetPath(), 1);
  home.Write("Sabrel Media/Vael/config.cfg", "Video.ShowIntro=false\nGraphics.Preset=medium\n");
  setenv("SDL_VIDEODRIVER", "offscreen", 0);
  if (!StartUp({}))
    return kExitFailure;
  benchmark::Initialize(&argumentCount, arguments);
  benchmark::RunSpecifiedBenchmarks();
  ShutDown();
  return EndProcess(kExitSuccess);
}
