#include "Engine/Base/Files.h"
#include "Game/App/GameMain.h"
#include "Game/App/VaelApp.h"
#include "Game/World/VaelGame.h"
#include "Game/World/ZoneSceneManager.h"
#include "tests/TempFolder.h"

#include <benchmark/benchmark.h>

namespace
{
constexpr int kSlot = 3;

// The sample level with all its zones, or one of 2,000 objects, a third of them with components.
void LoadScene(const char* name)
{
  GetVaelApp()->m_NextScene = name;
  GetVaelApp()->PerformSceneChange();
  ZoneSceneManager& manager = *ZoneSceneManager::Get();
  for (int i = 0; i < manager.GetZoneCount(); ++i)
    manager.GetZoneAt(i)->Reload();
}

void WriteLargeLevel(const TempFolder& folder)
{
  std::string objects;
  for (int id = 1; id <= 2000; ++id)
  {
    constexpr const char* kClasses[] = {"TriggerBoxEntity_cl", "VisLightSource_cl", "VisBaseEntity_cl"};
    objects += std::string("<Object class=\"") + kClasses[id % 3] + "\" id=\"" + std::to_string(id) + "\"/>";
  }
  folder.Write("Large/House.xml", "<Scene version=\"1\"><Zone name=\"hall\" min=\"0/0/0\" max=\"1/1/1\"/></Scene>");
  folder.Write("Large/hall.zone", "<ZoneObjects version=\"1\">" + objects + "</ZoneObjects>");
}

// From the key press to the file on the disc: under 50 ms.
void Save(benchmark::State& state, const char* scene)
{
  LoadScene(scene);
  for (auto _ : state)
  {
    if (!VaelGame::Get()->SaveToSlot(kSlot))
      state.SkipWithError("not saved");
  }
}
BENCHMARK_CAPTURE(Save, SampleLevel, "Museum/Nocturne")->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Save, LargeLevel, "Large/House")->UseRealTime()->Unit(benchmark::kMillisecond);

// From the key press to the restored level, the end of the old one included: under 300 ms.
void Load(benchmark::State& state, const char* scene)
{
  LoadScene(scene);
  VaelGame::Get()->SaveToSlot(kSlot);
  for (auto _ : state)
  {
    if (!VaelGame::Get()->LoadGame(kSlot))
      state.SkipWithError("not loaded");
    GetVaelApp()->PerformSceneChange();
  }
}
BENCHMARK_CAPTURE(Load, SampleLevel, "Museum/Nocturne")->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Load, LargeLevel, "Large/House")->UseRealTime()->Unit(benchmark::kMillisecond);
}

int main(int argumentCount, char** arguments)
{
  const TempFolder home;
  const TempFolder data;
  WriteLargeLevel(data);
  setenv("XDG_DATA_HOME", home.GetPath(), 1);
  setenv("SDL_VIDEODRIVER", "offscreen", 0);
  if (!StartUp({}))
    return kExitFailure;
  Vision::File.AddDataDirectory(data.GetPath());
  benchmark::Initialize(&argumentCount, arguments);
  benchmark::RunSpecifiedBenchmarks();
  ShutDown();
  return EndProcess(kExitSuccess);
}
