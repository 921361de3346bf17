#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Scene/Camera.h"
#include "Engine/Scene/Light.h"
#include "Game/App/FreeCamera.h"
#include "Game/App/GameMain.h"
#include "Game/App/VaelApp.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/RenderSetup.h"
#include "Game/Rendering/VaelLights.h"
#include "Game/Rendering/VaelLightsNonTiled.h"
#include "Game/World/ZoneSceneManager.h"
#include "tests/TempFolder.h"

#include <cmath>
#include <cstdlib>

#include <benchmark/benchmark.h>

// The sample level at 1280 x 720. "CPU" is the time of all threads together.
namespace
{
struct View
{
  hkvVec3 position;
  float yaw;
  float pitch;
};
constexpr View kYard = {{-1300, -1600, 170}, 40, -5};
constexpr View kFoyer = {{655, 250, 170}, 60, 0};
constexpr View kGarden = {{2200, 680, 170}, 0, 0};
constexpr View kGallery = {{150, 2100, 300}, 0, 8};
constexpr View kClockRoom = {{3700, 2300, 170}, 0, -10};

void DrawFrames(int count)
{
  for (int i = 0; i < count; ++i)
    GetVaelApp()->Run();
}

void GoTo(const View& view)
{
  TeleportFreeCamera(view.position);
  GetFreeCamera()->SetOrientation({view.yaw, view.pitch, 0.0f});
  ZoneSceneManager& zones = *ZoneSceneManager::Get();
  zones.EnterZone(zones.FindZoneAtPosition(view.position));
  zones.ReloadZones();
  DrawFrames(10);
}

// In place of the gallery's own: evenly spread, points and spots in turn, each as large as a lamp on its walls.
class Lamps
{
public:
  explicit Lamps(int64_t count)
  {
    GoTo(kGallery);
    for (VisLightSource_cl* light : VisLightSource_cl::GetLights())
      if (light->IsOn())
        m_SwitchedOff.emplace_back(light)->Trigger();
    for (int i = 0; i < count; ++i)
    {
      const auto spread = [i](float step) { return std::fmod(0.5f + static_cast<float>(i) * step, 1.0f); };
      const hkvVec3 position(600 + 2900 * spread(0.7549f), 1500 + 1400 * spread(0.5698f), 220);
      auto* light = new VisLightSource_cl(i % 2 ? VisLightType::Spot : VisLightType::Point, position, 430);
      light->SetOrientation({0, 90, 0});
      light->SetProjectionAngle(100);
      m_Lamps.emplace_back(light);
    }
    DrawFrames(3);
  }

  ~Lamps()
  {
    for (const VSmartPtr<VisLightSource_cl>& light : m_Lamps)
      light->DisposeObject();
    for (const VSmartPtr<VisLightSource_cl>& light : m_SwitchedOff)
      light->Trigger();
  }

private:
  std::vector<VSmartPtr<VisLightSource_cl>> m_Lamps;
  std::vector<VSmartPtr<VisLightSource_cl>> m_SwitchedOff;
};

// With the culling, over the surfaces of the last frame.
template <typename Pass>
void MeasurePass(benchmark::State& state)
{
  InferredRenderingSystem& node = *GetVaelApp()->GetRenderSetup().GetMainRendererNode();
  VisRenderContext_cl& context = *node.FindExactComponent<Pass>()->GetTargetContext();
  VOcclusionQuery query;
  int pixels = 0;
  for (auto _ : state)
  {
    node.GetContextContainer().PerformVisibility();
    query.Begin();
    context.Render();
    query.End();
    query.TakeResult(pixels, true);  // waits for the drawing
  }
  state.counters["screens"] = pixels / (1280.0 * 720.0);
}

void Configure(benchmark::internal::Benchmark* benchmark)
{
  benchmark->UseRealTime()->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
}

// With 200 lights under three times as long as with 20.
void FrameWithUnshadowedLights(benchmark::State& state)
{
  const Lamps lamps(state.range(0));
  for (auto _ : state)
    DrawFrames(1);
}
BENCHMARK(FrameWithUnshadowedLights)->Arg(20)->Arg(200)->Apply(Configure);

// Their share of those frames.
void UnshadowedLightsAlone(benchmark::State& state)
{
  const Lamps lamps(state.range(0));
  MeasurePass<VaelLights>(state);
}
BENCHMARK(UnshadowedLightsAlone)->Arg(20)->Arg(200)->Apply(Configure);

// The level's own lights. Both kinds together: a quarter of the place's frame.
void TiledLights(benchmark::State& state, const View& view)
{
  GoTo(view);
  MeasurePass<VaelLights>(state);
}

void ShadowedLights(benchmark::State& state, const View& view)
{
  GoTo(view);
  MeasurePass<VaelLightsNonTiled>(state);
}
}

int main(int argc, char** argv)
{
  benchmark::Initialize(&argc, argv);
  const std::pair<std::string, View> places[] = {
      {"yard", kYard}, {"foyer", kFoyer}, {"garden", kGarden}, {"gallery", kGallery}, {"clock", kClockRoom}};
  for (const auto& [name, view] : places)
  {
    benchmark::RegisterBenchmark(("TiledLights/" + name).c_str(), TiledLights, view)->Apply(Configure);
    benchmark::RegisterBenchmark(("ShadowedLights/" + name).c_str(), ShadowedLights, view)->Apply(Configure);
  }

  const TempFolder user;
  setenv("SDL_VIDEODRIVER", "offscreen", 0);
  setenv("SDL_AUDIODRIVER", "dummy", 0);
  setenv("XDG_DATA_HOME", user.GetPath(), 1);
  user.Write(
      "Sabrel Media/Vael/config.cfg",
      "Screen.Width=1280\nScreen.Height=720\nScreen.Fullscreen=false\nScreen.VSync=off\nVideo.ShowIntro=false\n");
  if (!StartUp({"-scene", "Museum/Nocturne"}))
    return EXIT_FAILURE;
  DrawFrames(1);
  benchmark::RunSpecifiedBenchmarks();
  ShutDown();
  return EndProcess(EXIT_SUCCESS);
}
