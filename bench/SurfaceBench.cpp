/*
 * Measures single render passes from fixed viewpoints in the museum. After start-up, main
 * registers one benchmark for each pair of view and pass. Each moves the camera, lets the zones
 * and textures settle, and then renders only the context of its pass.
 */
#include "Engine/Render/Device/Graphics.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Scene/Camera.h"
#include "Game/App/Program/GameMain.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Camera/FreeCamera.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/RenderSetup.h"
#include "Game/Rendering/Streaming/TextureStreamingManager.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "tests/Support/TempFolder.h"

#include <benchmark/benchmark.h>

namespace
{
struct View
{
  const char* name;
  hkvVec3 position;
  hkvVec3 orientation;
};
constexpr View kViews[] = {{"yard", {80, -1050, 180}, {44, -6, 0}},
                           {"foyer", {1560, 130, 170}, {116, 2, 0}},
                           {"garden", {3540, 1010, 165}, {200, -4, 0}},
                           {"gallery", {500, 2000, 172}, {13, -6, 0}}};

using GetContext = VisRenderContext_cl* (InferredRenderingSystem::*)() const;
// Holds getters instead of contexts, because the renderer that owns these exists only after
// start-up.
constexpr std::pair<const char*, GetContext> kPasses[] = {
    {"Initial", &InferredRenderingSystem::GetInitialPassContext},
    {"Composition", &InferredRenderingSystem::GetCompositionContext},
    {"Translucent", &InferredRenderingSystem::GetViewContext}};

void GoTo(const View& view)
{
  ZoneSceneManager& zones = *ZoneSceneManager::Get();
  PlaceFreeCamera(view.position, view.orientation);
  // Uses the zone at the new camera position, so the views must lie inside zones.
  zones.EnterZone(zones.FindZoneAtPosition(view.position));
  zones.ReloadZones();
  // Plays whole frames, each followed by SettleTextures, to keep texture loading out of the
  // measurement.
  for (int frame = 0; frame < 3; ++frame)
  {
    GetVaelApp()->Run();
    SettleTextures();
  }
  glFinish();
}

// Draws one pass over the museum's surfaces at 1280 x 720. On 8 cores without a graphics card, the three passes
// together may take half of a frame: 15 ms in the yard, 20 in foyer and garden, 25 in the gallery.
void DrawPass(benchmark::State& state, const View& view, GetContext getContext)
{
  GoTo(view);
  VisRenderContext_cl* context = (GetVaelApp()->GetRenderSetup().GetMainRendererNode()->*getContext)();
  for (auto _ : state)
  {
    context->Render();
    // Without this, the loop would time only the submission, as OpenGL may draw later.
    glFinish();
  }
}
}

int main(int argc, char** argv)
{
  benchmark::Initialize(&argc, argv);
  // Lives until the end of main, so the folder still exists during ShutDown.
  TempFolder user;
  user.Write("Sabrel Media/Vael/config.cfg",
             "Video.ShowIntro=false\nScreen.Width=1280\nScreen.Height=720\nScreen.Fullscreen=false\n");
  setenv("XDG_DATA_HOME", user.GetPath(), 1);
  // The 0 keeps a driver that the user has already set. Both variables must be set before StartUp.
  setenv("SDL_VIDEODRIVER", "offscreen", 0);
  if (!StartUp({}) || !GetVaelApp()->LoadScene("Museum/Nocturne"))
    return 1;
  // Yields 4 * 3 = 12 benchmarks with names such as "Initial/yard". The processor time covers all
  // threads of the process, including those that draw.
  for (const View& view : kViews)
    for (const auto& [name, getContext] : kPasses)
      benchmark::RegisterBenchmark(FormatString("%s/%s", name, view.name).AsChar(), DrawPass, view, getContext)
          ->Iterations(20)
          ->MeasureProcessCPUTime()
          ->Unit(benchmark::kMillisecond);
  benchmark::RunSpecifiedBenchmarks();
  ShutDown();
}
