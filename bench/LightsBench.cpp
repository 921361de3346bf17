#include "Engine/Base/Vision.h"
#include "Engine/Scene/Camera.h"
#include "Engine/Scene/Light.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Camera/FreeCamera.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/Lights/VaelLights.h"
#include "Game/Rendering/RenderSetup.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "bench/MuseumBench.h"

#include <cmath>

// The sample level's gallery at 1280 x 720. "CPU" is the time of all threads together.
namespace
{
void DrawFrames(int count)
{
  for (int i = 0; i < count; ++i)
    GetVaelApp()->Run();
}

void GoToGallery()
{
  constexpr hkvVec3 kPlace(150, 2100, 300);
  PlaceFreeCamera(kPlace, {0, 8, 0});
  ZoneSceneManager& zones = *ZoneSceneManager::Get();
  zones.EnterZone(zones.FindZoneAtPosition(kPlace));
  zones.ReloadZones();
  DrawFrames(10);
}

// Replaces the gallery's lamps: evenly distributed points and spots, each with the size of a wall lamp.
class Lamps
{
public:
  explicit Lamps(int64_t count)
  {
    GoToGallery();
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

void Configure(benchmark::internal::Benchmark* benchmark)
{
  benchmark->UseRealTime()->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
}

// With 200 lights, a frame may take three times as long as with 20.
void FrameWithUnshadowedLights(benchmark::State& state)
{
  const Lamps lamps(state.range(0));
  for (auto _ : state)
    DrawFrames(1);
}
BENCHMARK(FrameWithUnshadowedLights)->Arg(20)->Arg(200)->Apply(Configure);

// Measures the part of those frames that belongs to the lights: culling and tiles, with the surfaces of the last frame.
void UnshadowedLightsAlone(benchmark::State& state)
{
  const Lamps lamps(state.range(0));
  InferredRenderingSystem& node = *GetVaelApp()->GetRenderSetup().GetMainRendererNode();
  VisRenderContext_cl& context = *node.FindExactComponent<VaelLights>()->GetTargetContext();
  VOcclusionQuery query;
  int pixels = 0;
  for (auto _ : state)
  {
    node.GetContextContainer().PerformVisibility();
    query.Begin();
    context.Render();
    query.End();
    query.TakeResult(pixels, true);  // waits until everything is drawn
  }
  state.counters["screens"] = pixels / (1280.0 * 720.0);
}
BENCHMARK(UnshadowedLightsAlone)->Arg(20)->Arg(200)->Apply(Configure);
}

int main(int argc, char** argv)
{
  return RunMuseumBenchmarks(argc, argv);
}
