#include "Engine/Base/Tasks.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/Program/VaelApp.h"
#include "bench/MuseumBench.h"

#include <benchmark/benchmark.h>

namespace
{
constexpr const char* kModel = "Assets/char/char_museguard01.model";
constexpr hkvVec3 kYardCorner(-1400, -1600, 0);

void RemoveAll(const std::vector<GrannyEntity*>& characters)
{
  std::ranges::for_each(characters, VisGame_cl::RemoveEntity);
  VisElementManager_cl::EndFrame();
}

// Characters in rows across the yard. Every second one stands and aims, the others walk in circles.
class Crowd
{
public:
  explicit Crowd(int count)
  {
    for (int i = 0; i < count; ++i)
    {
      const hkvVec3 place = kYardCorner + hkvVec3(static_cast<float>(i % 25), static_cast<float>(i / 25), 0) * 125.0f;
      auto* character = static_cast<GrannyEntity*>(VisGame_cl::CreateEntity("GrannyEntity", place, kModel));
      character->m_IsAlwaysVisible = true;
      if (i % 2)
      {
        character->DrawWeapon();
        character->AimAt(place + hkvVec3(1000, 300, 150), 0.0f);
      }
      m_Characters.push_back(character);
    }
  }
  ~Crowd() { RemoveAll(m_Characters); }

  // Returns the seconds that the characters have taken; the physics step is not counted.
  double RunFrame(bool isCloseUp)
  {
    VisObject3D_cl& camera = *VisRenderContext_cl::GetMainContext()->GetCamera();
    const hkvVec3 input = EulerToDirection(m_Yaw += 2.5f, 0, 0) * 0.31f;
    double start = VGetClock();
    for (GrannyEntity* character : m_Characters)
    {
      camera.SetPosition(isCloseUp ? character->GetPosition() : kYardCorner);
      character->ParallelRenderThink();
    }
    VisElementManager_cl::RunPreThink();
    start -= VGetClock();
    vPhysXModule::Get()->Step(kFrameTime);
    start += VGetClock();
    VisElementManager_cl::RunThink();
    for (size_t i = 0; i < m_Characters.size(); ++i)
    {
      if (i % 2 == 0)
        m_Characters[i]->Move(input.x, input.y);
      m_Characters[i]->GetSkinningMatrices(m_Matrices);
    }
    return VGetClock() - start;
  }

private:
  std::vector<GrannyEntity*> m_Characters;
  std::vector<hkvMat4> m_Matrices;
  float m_Yaw = 0.0f;
};

// Measures sampling, blending, face, aiming, foot placement and skinning matrices, on one core.
void AnimateCrowd(benchmark::State& state, int count, bool isCloseUp)
{
  Crowd crowd(count);
  for (int frame = 0; frame < 120; ++frame)
    crowd.RunFrame(isCloseUp);
  for (auto _ : state)
    state.SetIterationTime(crowd.RunFrame(isCloseUp));
}
// At most 4 ms.
BENCHMARK_CAPTURE(AnimateCrowd, SixtyInFullDetail, 60, true)->UseManualTime()->Unit(benchmark::kMillisecond);
// At most 10 ms.
BENCHMARK_CAPTURE(AnimateCrowd, ThreeHundredByDistance, 300, false)->UseManualTime()->Unit(benchmark::kMillisecond);

// Measures all work of the main thread for one character whose mesh is loaded, summed over all frames. At most 4 ms.
void LoadCharacter(benchmark::State& state)
{
  const VSmartPtr<VDynamicMesh> mesh = VDynamicMesh::LoadFromFile(kModel);
  for (auto _ : state)
  {
    double start = VGetClock();
    auto* character = new GrannyEntity;
    character->SetMesh(mesh);
    character->PrepareSome();
    start -= VGetClock();
    Vision::GetThreadManager()->WaitForAllTasks();
    start += VGetClock();
    character->InitFunction();
    state.SetIterationTime(VGetClock() - start);
    RemoveAll({character});
  }
}
BENCHMARK(LoadCharacter)->UseManualTime()->Iterations(200)->Unit(benchmark::kMillisecond);

// Loads a character without a loader. So the main thread also waits for the state machines. At most 4 ms.
void SpawnCharacterAtOnce(benchmark::State& state)
{
  const VSmartPtr<VDynamicMesh> mesh = VDynamicMesh::LoadFromFile(kModel);
  for (auto _ : state)
    RemoveAll({static_cast<GrannyEntity*>(VisGame_cl::CreateEntity("GrannyEntity", {}, kModel))});
}
BENCHMARK(SpawnCharacterAtOnce)->UseRealTime()->Iterations(200)->Unit(benchmark::kMillisecond);
}

int main(int argumentCount, char** arguments)
{
  return RunMuseumBenchmarks(argumentCount, arguments);
}
