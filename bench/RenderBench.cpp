#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/Overlay/DebugDraw.h"
#include "Engine/Render/Overlay/Draw2D.h"

#include <string>

#include <benchmark/benchmark.h>

namespace
{
// Measures the main thread without the driver's work. At most 1 ms.
void HandOverTenThousandLetters(benchmark::State& state)
{
  const std::string line(200, 'a');
  VDraw2D::Begin();
  for (auto _ : state)
  {
    for (int i = 0; i < 50; ++i)
      VDraw2D::Text(0.0f, static_cast<float>(i * 14), line);
    state.PauseTiming();
    VDraw2D::End();
    state.ResumeTiming();
  }
}
BENCHMARK(HandOverTenThousandLetters);

void DrawTenThousandLines()
{
  for (int i = 0; i < 10000; ++i)
  {
    const hkvVec3 start(300.0f, static_cast<float>(i % 100 * 5 - 250), static_cast<float>(i / 100 * 3 - 150));
    VDebugDraw::Line(start, start + hkvVec3(0.0f, 4.0f, 2.0f), {255, 255, 255}, true);
  }
  VVideoDevice::BeginFrame();
  VDebugDraw::Draw();
  VVideoDevice::Present();
}

// Draws whole frames on the processor. At most 30 ms.
void FrameWithTenThousandDebugLines(benchmark::State& state)
{
  DrawTenThousandLines();  // in the first frame, the driver compiles its shaders
  for (auto _ : state)
    DrawTenThousandLines();
}
BENCHMARK(FrameWithTenThousandDebugLines)->UseRealTime()->Unit(benchmark::kMillisecond);
}

int main(int argc, char** argv)
{
  benchmark::Initialize(&argc, argv);
  if (!VVideoDevice::Initialize("Benchmark", {1280, 720, false, VVerticalSync::Off}))
    return 1;
  benchmark::RunSpecifiedBenchmarks();
  VVideoDevice::DeInitialize();
}
