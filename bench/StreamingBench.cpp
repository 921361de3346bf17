#include "Engine/Base/Profiling.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Scene/Camera.h"
#include "Engine/Scene/Path.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/GameMain.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Camera/FreeCamera.h"
#include "Game/Rendering/Streaming/StreamingProfiling.h"
#include "Game/Rendering/Streaming/TextureStreamingManager.h"
#include "Game/World/References/ObjectReference.h"
#include "tests/Support/TempFolder.h"

#include <algorithm>

#include <benchmark/benchmark.h>

namespace
{
constexpr float kFrameTime = 1.0f / 25.0f;  // seconds of game time

struct FrameTimes  // milliseconds
{
  std::vector<double> streaming;  // frames with pending textures
  std::vector<double> calm;
  std::vector<double> updates;  // the streaming manager's part of these frames
};

void Fly(float speed, FrameTimes& times)  // speed in centimetres a second
{
  GetVaelApp()->m_NextScene = "Museum/Nocturne";
  GetVaelApp()->PerformSceneChange();
  GetVaelApp()->Run();  // also draws the first picture, which belongs to the loading time
  PlaceFreeCamera({}, {});
  const VisPath_cl& path = *VCast<VisPath_cl>(FindObject3DByKey("BenchmarkPath"));
  const TextureStreamingManager& textures = *TextureStreamingManager::Get();
  for (float way = 0.0f; way < path.CalcLen(); way += speed * kFrameTime)
  {
    hkvVec3 position;
    hkvVec3 direction;
    path.EvalPointSmooth(way / path.CalcLen(), position, &direction);
    GetFreeCamera()->SetPosition(position);
    GetFreeCamera()->SetDirection(direction);
    const bool wasPending = textures.GetPendingCount() > 0;
    const double start = VGetClock();
    GetVaelApp()->Run();
    const bool isStreaming = wasPending || textures.GetPendingCount() > 0;
    (isStreaming ? times.streaming : times.calm).push_back((VGetClock() - start) * 1000.0);
    if (isStreaming)
      times.updates.push_back(VisProfiling_cl::GetReading(GetStreamingProfiling().textures).milliseconds);
  }
}

void Report(benchmark::State& state, const std::string& name, std::vector<double> milliseconds)
{
  if (milliseconds.empty())
    return;
  std::ranges::sort(milliseconds);
  state.counters[name + " median"] = milliseconds[milliseconds.size() / 2];
  state.counters[name + " longest"] = milliseconds.back();
}
}

// Moves through all rooms of the sample level at running speed, at 1280 x 720. No frame may take more than 60 ms while
// textures stream. Frames without streaming show the cost of drawing alone. A fast flight before the measurement
// compiles the shaders.
static void FlyWhileTexturesStream(benchmark::State& state)
{
  constexpr float kRunningSpeed = 500.0f;
  FrameTimes times;
  Fly(8.0f * kRunningSpeed, times);
  times = {};
  for (auto _ : state)
    Fly(kRunningSpeed, times);
  Report(state, "streaming", times.streaming);
  Report(state, "calm", times.calm);
  Report(state, "update", times.updates);
  state.counters["streaming frames"] = static_cast<double>(times.streaming.size());
  state.counters["of them over 60 ms"] =
      static_cast<double>(std::ranges::count_if(times.streaming, [](double time) { return time > 60.0; }));
}
BENCHMARK(FlyWhileTexturesStream)->Iterations(1)->UseRealTime()->Unit(benchmark::kSecond);

int main(int argumentCount, char** arguments)
{
  const TempFolder home;
  home.Write(
      "Sabrel Media/Vael/config.cfg",
      "Video.ShowIntro=false\nScreen.Fullscreen=false\nScreen.Width=1280\nScreen.Height=720\nScreen.VSync=off\n");
  setenv("XDG_DATA_HOME", home.GetPath(), 1);
  setenv("SDL_VIDEODRIVER", "offscreen", 0);
  if (!StartUp({}))
    return kExitFailure;
  Vision::GetTimer()->SetFixedStep(kFrameTime);
  GetGameGlobals()->GetGameTimer().SetFixedStep(kFrameTime);
  benchmark::Initialize(&argumentCount, arguments);
  benchmark::RunSpecifiedBenchmarks();
  ShutDown();
  return EndProcess(kExitSuccess);
}
