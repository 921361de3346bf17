/*
 * Measures what it costs the processor to submit 1,000 small draw calls, depending on how often
 * the material changes. The device must be open and the data directory added before the benchmarks
 * run, because they create OpenGL objects and load a shader library.
 */
#include "Engine/Base/Files/Files.h"
#include "Engine/Render/Device/Graphics.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/Shaders/ShaderGlobals.h"
#include "Engine/Render/Textures/TextureManager.h"

#include <benchmark/benchmark.h>

namespace
{
constexpr int kObjectCount = 1000;

// Makes a triangle of a few pixels, so that only the submission counts.
void MakeTriangle()
{
  constexpr float kSmall[] = {-0.01f, 0.01f, 0, 0.01f, 0.01f, 0, -0.01f, -0.01f, 0};
  unsigned int names[2];
  glGenVertexArrays(1, &names[0]);
  glGenBuffers(1, &names[1]);
  // The vertex array stays bound after the return, and the draw calls rely on that. The buffer
  // must be bound before glVertexAttribPointer, which records it in the vertex array.
  glBindVertexArray(names[0]);
  glBindBuffer(GL_ARRAY_BUFFER, names[1]);
  glBufferData(GL_ARRAY_BUFFER, sizeof kSmall, kSmall, GL_STATIC_DRAW);
  glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, 0, nullptr);
  glEnableVertexAttribArray(0);
}

struct Material
{
  VSmartPtr<VCompiledTechnique> technique;
  VSmartPtr<VTextureObject> texture;
};

std::vector<Material> MakeMaterials(int count)
{
  VShaderEffectLib* library = VisShaders_cl::LoadShaderLibrary("ShaderLibsInferred/Composition.ShaderLib");
  std::vector<Material> materials;
  for (int i = 0; i < count; ++i)
  {
    // Gives each material its own ambient value, such as 0.49 for i = 49, so that no two have
    // equal parameters.
    const VString parameters = FormatString("MaterialAmbient=%f,0.5,0.5", i / 100.0);
    materials.push_back({VisShaders_cl::CreateTechnique("CompositionPass", parameters.AsChar(), nullptr, 0, library),
                         VTextureObject::Create("Picture", 4, 4, VTextureFormat::Color32)});
  }
  return materials;
}

// Measures the processor's work on 1,000 objects that are sorted by material, each with its own position, number and
// opacity. At most 1 ms with one material, and 1.5 ms with 50.
void SubmitThousandObjects(benchmark::State& state)
{
  MakeTriangle();
  const std::vector<Material> materials = MakeMaterials(static_cast<int>(state.range(0)));
  hkvMat4 world;
  for (auto _ : state)
  {
    VVideoDevice::BeginFrame();
    VShaderGlobals::SetView(*VisRenderContext_cl::GetMainContext());
    for (int i = 0; i < kObjectCount; ++i)
    {
      // Spreads the objects evenly in runs: with 50 materials, objects 0 to 19 use material 0 and
      // object 20 uses 20 * 50 / 1000 = 1. With 1,000 materials, every object changes it.
      const Material& material = materials[static_cast<size_t>(i) * materials.size() / kObjectCount];
      VCompiledShaderPass& pass = *material.technique->GetPass(0);
      world.m[12] = static_cast<float>(i) * 0.0001f;
      VShaderGlobals::SetWorldMatrix(world);
      // Alternates so that no object can keep the opacity of the one before.
      VShaderGlobals::SetFadeAlpha(i % 2 ? 1.0f : 0.9f);
      pass.Apply();
      pass.BindTexture(VShaderStage::Pixel, 0, material.texture);
      glDrawArrays(GL_TRIANGLES, 0, 3);
    }
    // Waits for the driver outside the measured time, so that its backlog doesn't slow the next
    // iteration.
    state.PauseTiming();
    glFinish();
    state.ResumeTiming();
  }
}
BENCHMARK(SubmitThousandObjects)->Arg(1)->Arg(50)->Arg(1000)->Unit(benchmark::kMillisecond);
}

int main(int argc, char** argv)
{
  benchmark::Initialize(&argc, argv);
  if (!VVideoDevice::Initialize("Benchmark", {1280, 720, false, VVerticalSync::Off}))
    return 1;
  Vision::File.AddDataDirectory("Data");
  benchmark::RunSpecifiedBenchmarks();
  VVideoDevice::DeInitialize();
}
