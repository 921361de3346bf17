/*
 * Times two kinds of engine work on content that the code makes itself: the update of many
 * particle effects, and the collision test of a line against a mesh. Both benchmarks put a
 * generated file into a temporary data directory, load it through the engine and repeat one call
 * in the timed loop. Afterwards they dispose of their objects and remove the directory again.
 */
#include "Engine/Base/Files/Files.h"
#include "Engine/Scene/Meshes/CollisionToolkit.h"
#include "Engine/Scene/Meshes/StaticMesh.h"
#include "Engine/Scene/Particles/Particles.h"
#include "tests/Support/TempFolder.h"

#include <benchmark/benchmark.h>

// Simulates 10,000 living particles in 100 effects, with all data for the renderer. At most 1 ms a frame.
static void RunParticles(benchmark::State& state)
{
  const TempFolder folder;
  folder.Write("smoke.xml", R"(<effect><group emit="0" rate="1000" max="100" life="1 3" speed="10 50" spread="40"
                                            gravity="-20" drag="0.5" spin="-90 90"/></effect>)");
  Vision::File.AddDataDirectory(folder.GetPath());
  const auto file = VisParticleGroupManager_cl::GlobalManager().LoadFromFile("smoke.xml");
  for (int i = 0; i < 100; ++i)
    file->CreateParticleEffectInstance({static_cast<float>(i), 0, 0});
  // A quarter of a second at a rate of 1000 would make 250 particles, so each effect fills up to
  // its maximum of 100 before the timing begins.
  VisParticleGroupManager_cl::Update(0.25f);
  for (auto _ : state)
    VisParticleGroupManager_cl::Update(1.0f / 60.0f);
  // The loop ends only if each disposal takes the effect out of the list.
  while (!VisParticleEffect_cl::GetEffects().empty())
    VisParticleEffect_cl::GetEffects().back()->DisposeObject();
  VisTypedEngineObject_cl::FreeDisposedObjects();
  Vision::File.RemoveDataDirectory(folder.GetPath());
}
BENCHMARK(RunParticles)->Unit(benchmark::kMicrosecond);

// Tests a line across hills of 100,000 triangles. At most 20 us.
static void TraceLine(benchmark::State& state)
{
  constexpr uint32_t kSide = 224;
  VMeshData hills;
  for (uint32_t i = 0; i < kSide * kSide; ++i)
  {
    const float x = static_cast<float>(i % kSide);
    const float y = static_cast<float>(i / kSide);
    hills.vertices.push_back({{x * 10, y * 10, 20 * std::sin(x / 9) * std::cos(y / 7)}, {}, {}, {}});
    hills.boundingBox.ExpandToInclude(hills.vertices.back().position);
    // The first row and column lack the earlier neighbours that a square needs. This leaves 223 *
    // 223 squares, or 99,458 triangles.
    if (x == 0 || y == 0)
      continue;
    hills.indices.insert(hills.indices.end(), {i, i - 1, i - kSide, i - 1, i - kSide - 1, i - kSide});
  }
  hills.submeshes.emplace_back().indexCount = static_cast<uint32_t>(hills.indices.size());
  const std::vector<uint8_t> bytes = MakeMeshFile(hills);
  const TempFolder folder;
  folder.Write("hills.model", {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
  Vision::File.AddDataDirectory(folder.GetPath());
  const VSmartPtr<VisStaticMeshInstance_cl> instance(new VisStaticMeshInstance_cl);
  instance->SetMesh(VStaticMesh::LoadFromFile("hills.model"));

  float x = 0.0f;
  for (auto _ : state)
  {
    // Shifts the line in each pass, so that no single path decides the result. After 2002 it
    // starts again at 0.
    x = x > 2000.0f ? 0.0f : x + 13.0f;
    benchmark::DoNotOptimize(VisCollisionToolkit_cl::TraceLine({x, 0, 25}, {2000 - x, 2000, -10}));
  }
  instance->DisposeObject();
  Vision::File.RemoveDataDirectory(folder.GetPath());
}
BENCHMARK(TraceLine)->Unit(benchmark::kMicrosecond);

BENCHMARK_MAIN();
