/*
 * Times how long the processor takes to render 1000 boxes, once as static mesh instances and once
 * as entities. main opens the video device and builds a World, which writes a shader library and
 * the box models to a temporary folder and prepares the main render context. Each benchmark fills
 * that World through g_World, then MeasureFrames times the frames and empties it again.
 */
#include "Engine/Base/Files/Files.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/RenderContainer.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/RenderLoop.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Meshes/StaticMesh.h"
#include "tests/Support/TempFolder.h"

#include <cstdlib>

#include <benchmark/benchmark.h>

namespace
{
// With 1000 objects, each of the 20 models is used 50 times.
constexpr int kModels = 20;
constexpr int kObjects = 1000;

// Writes the model of a small box. Its colour selects the technique.
void WriteModel(const TempFolder& folder, int number)
{
  VMeshData mesh;
  // Bits 0, 1 and 2 of i choose the signs of x, y and z: vertex 5 is (1, -1, 1).
  for (int i = 0; i < 8; ++i)
    mesh.vertices.push_back({{i & 1 ? 1.0f : -1.0f, i & 2 ? 1.0f : -1.0f, i & 4 ? 1.0f : -1.0f}, {}, {}, {}});
  // Two triangles a side. Opposite sides wind the same way, so one of them faces inwards; the pass
  // therefore needs cull=none.
  mesh.indices = {0, 1, 3, 0, 3, 2, 4, 5, 7, 4, 7, 6, 0, 1, 5, 0, 5, 4,
                  2, 3, 7, 2, 7, 6, 0, 2, 6, 0, 6, 4, 1, 3, 7, 1, 7, 5};
  mesh.boundingBox = {{-1, -1, -1}, {1, 1, 1}};
  VSubmeshData submesh;
  // Gives every model a different text: box0 gets Tint=1,1,1 and box3 gets Tint=0.25,1,1.
  submesh.userData = FormatString("Tint=%g,1,1", 1.0 / (number + 1));
  submesh.indexCount = static_cast<uint32_t>(mesh.indices.size());
  mesh.submeshes.push_back(submesh);
  const std::vector<uint8_t> file = MakeMeshFile(mesh);
  folder.Write(FormatString("box%i.model", number), {reinterpret_cast<const char*>(file.data()), file.size()});
}

class PlainShaders : public IVisShaderProvider_cl
{
public:
  void SetEffect(VisSurface_cl& surface, VCompiledEffect*, const VTechniqueConfig*) override
  {
    // All surfaces share one shader library and differ only in the parameters from their user
    // data.
    surface.SetTechnique(VisShaders_cl::CreateTechnique("Plain", surface.m_UserData.AsChar(), nullptr, 0,
                                                        VisShaders_cl::LoadShaderLibrary("Plain.ShaderLib")));
  }
  void ResetAllModels(int) override {}
  void ResetModel(VDynamicMesh&) override {}
  void ResetStaticMeshes(int) override {}
  VString GetDefaultParamStringForSurface(const VisSurface_cl&) override { return ""; }
};

hkvVec3 GetPlace(int number)
{
  // A wall of 40 columns and 25 rows at x = 300. Object 0 stands at y = -100, z = -60 and object
  // 999 at y = 95, z = 60. The step of 5 keeps boxes 2 wide apart.
  return {300.0f, static_cast<float>(number % 40 * 5 - 100), static_cast<float>(number / 40 * 5 - 60)};
}

class World
{
public:
  World()
  {
    Vision::File.AddDataDirectory(m_Folder.GetPath(), true);
    m_Folder.Write("Plain.ShaderLib", R"(
@code vertex
void main() { gl_Position = ViewProjection * World * vec4(VertexPosition, 1); }
@code pixel
out vec4 result;
void main() { result = Tint; }
@technique "Plain" passtype=1
@pass vertex=vertex pixel=pixel cull=none
@const Tint
)");
    IVisShaderProvider_cl::SetCurrent(new PlainShaders);
    for (int i = 0; i < kModels; ++i)
      WriteModel(m_Folder, i);
    VisRenderContext_cl* context = VisRenderContext_cl::GetMainContext();
    context->SetFOV(90);
    context->SetVisibilityCollector(new VaelVisibilityCollector);
    context->SetRenderLoop(new VisionRenderLoop_cl);
    VisRenderer_cl::GetContextContainer().AddContext(context);
    // Consecutive objects use different models, so sorting has real work to do before equal ones
    // stand together.
    VisRenderer_cl::s_StaticGeometrySorting = VisRenderer_cl::Sorting::ByTechniqueAndMesh;
    VisRenderer_cl::s_EntitySorting = VisRenderer_cl::Sorting::ByTechniqueAndMesh;
  }

  void AddStatic(int number)
  {
    auto* instance = new VisStaticMeshInstance_cl;
    instance->SetMesh(VStaticMesh::LoadFromFile(FormatString("box%i.model", number % kModels).AsChar()));
    instance->SetTransform(hkvMat4(hkvMat3(), GetPlace(number)));
    m_Objects.emplace_back(instance);
  }
  void AddEntity(int number)
  {
    const VString model = FormatString("box%i.model", number % kModels);
    m_Objects.emplace_back(VisGame_cl::CreateEntity("VisBaseEntity_cl", GetPlace(number), model.AsChar()));
  }
  void Clear()
  {
    for (const VSmartPtr<VisTypedEngineObject_cl>& object : m_Objects)
      object->DisposeObject();
    m_Objects.clear();
    VisElementManager_cl::EndFrame();
  }

private:
  TempFolder m_Folder;
  std::vector<VSmartPtr<VisTypedEngineObject_cl>> m_Objects;
};
// Benchmarks are plain functions registered before main runs, so they reach the World through this
// pointer.
World* g_World = nullptr;

void MeasureFrames(benchmark::State& state)
{
  for (auto _ : state)
  {
    // Only this call is timed. A frame must already be open here: main opens the first, and each
    // round ends by opening the next, also for the benchmark that follows.
    VisRenderer_cl::RenderContextsOfNoNode();
    state.PauseTiming();
    VVideoDevice::Present();
    VVideoDevice::BeginFrame();
    state.ResumeTiming();
  }
  // The library may call a benchmark several times to settle the iteration count. Without this,
  // the second call would draw 2000 objects.
  g_World->Clear();
}

// Neither benchmark includes the driver's own work. At most 2 ms of CPU time.
void CollectAndSubmitStaticMeshes(benchmark::State& state)
{
  for (int i = 0; i < kObjects; ++i)
    g_World->AddStatic(i);
  MeasureFrames(state);
}
BENCHMARK(CollectAndSubmitStaticMeshes)->Unit(benchmark::kMillisecond);

void CollectAndSubmitEntities(benchmark::State& state)
{
  for (int i = 0; i < kObjects; ++i)
    g_World->AddEntity(i);
  MeasureFrames(state);
}
BENCHMARK(CollectAndSubmitEntities)->Unit(benchmark::kMillisecond);
}

int main(int argc, char** argv)
{
  // Has to precede the creation of the device. The 0 keeps a value that the environment already
  // sets.
  setenv("mesa_glthread", "true", 0);  // lets software drivers draw in a separate thread
  benchmark::Initialize(&argc, argv);
  if (!VVideoDevice::Initialize("Benchmark", {640, 360, false, VVerticalSync::Off}))
    return 1;
  VVideoDevice::BeginFrame();
  World world;
  g_World = &world;
  benchmark::RunSpecifiedBenchmarks();
  VVideoDevice::DeInitialize();
}
