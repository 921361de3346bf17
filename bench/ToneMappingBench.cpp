#include "Engine/Base/Files/Files.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Game/App/GameModule.h"
#include "Game/Effects/PostProcess/VaelToneMapping.h"
#include "Game/Rendering/InferredRenderingSystem.h"

#include <filesystem>

#include <benchmark/benchmark.h>

namespace
{
// Draws whole frames that consist only of the last pass, on the processor at 1280 x 720. With no, one and two grading
// tables, a frame may take 2, 3 and 4 ms more than an empty one.
void ToneMapFrame(benchmark::State& state)
{
  const VSmartPtr<InferredRenderingSystem> node = new InferredRenderingSystem(nullptr, false, 16.0f / 9.0f);
  auto* toneMapper = new VaelToneMapping(node);
  toneMapper->SetVariable("Grading3DTexture", state.range(0) > 0 ? "Textures/cg_yard.dds" : "");
  toneMapper->SetVariable("Grading3DTexture2", state.range(0) > 1 ? "Textures/cg_foyer.dds" : "");
  toneMapper->SetVariable("GradingLerp", "0.25");
  node->InitializePostProcessors();
  node->GetViewContext()->Activate();
  VisRenderLoopHelper_cl::Clear(VisRenderLoopHelper_cl::kClear_Color, 1, {0.02f, 0.03f, 0.08f, 1.0f});
  const auto drawFrame = [&] {
    VVideoDevice::BeginFrame();
    toneMapper->Execute();
    VVideoDevice::Present();
  };
  drawFrame();  // in the first frame, the driver compiles its shaders
  for (auto _ : state)
    drawFrame();
}
BENCHMARK(ToneMapFrame)->DenseRange(0, 2)->MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMillisecond);

// Measures the cost of an empty frame.
void EmptyFrame(benchmark::State& state)
{
  for (auto _ : state)
  {
    VVideoDevice::BeginFrame();
    VVideoDevice::Present();
  }
}
BENCHMARK(EmptyFrame)->MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMillisecond);
}

int main(int argc, char** argv)
{
  benchmark::Initialize(&argc, argv);
  Vision::RegisterModule(&GameModule);
  const std::filesystem::path data = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "Data";
  if (!Vision::File.AddDataDirectory(data.c_str()) ||
      !VVideoDevice::Initialize("Benchmark", {1280, 720, false, VVerticalSync::Off}))
    return 1;
  benchmark::RunSpecifiedBenchmarks();
  VVideoDevice::DeInitialize();
}
