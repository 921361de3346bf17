#include "Engine/Scene/Component.h"
#include "Game/App/Program/GameMain.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Cutscenes/Node.h"
#include "tests/Support/TempFolder.h"

#include <vector>

#include <benchmark/benchmark.h>

namespace
{
void RunFrame()
{
  VisElementManager_cl::RunPreThink();
  VisElementManager_cl::RunThink();
  VisElementManager_cl::EndFrame();
}

// Cutscenes in a game without a scene. Their nodes run for the given time, in parallel or one after the other.
class Stage
{
public:
  Stage(int cutsceneCount, int nodeCount, float length, bool inParallel)
  {
    for (int i = 0; i < cutsceneCount; ++i)
    {
      auto* cutscene = new Cutscene;
      cutscene->InitFunction();
      for (int id = 1; id <= nodeCount; ++id)
      {
        const VSmartPtr<Node> node = static_cast<Node*>(Vision::CreateInstance("ConditionNode"));
        node->m_NodeId = id;
        node->m_Length = length;
        node->SetVariable("Flag", "never");
        node->SetVariable("Mode", "block until available");
        if (id > 1 && !inParallel)
          node->m_Ands = std::to_string(id - 1);
        cutscene->AddComponent(node);
      }
      m_Cutscenes.push_back(cutscene);
    }
    RunFrame();  // cutscenes do nothing in their first frame
  }
  ~Stage()
  {
    for (Cutscene* cutscene : m_Cutscenes)
      cutscene->DisposeObject();
    VisElementManager_cl::EndFrame();
  }

  std::vector<Cutscene*> m_Cutscenes;
};
}

// Measures a frame with 200 cutscenes that wait for their trigger. At most 0.05 ms.
static void Idle(benchmark::State& state)
{
  const Stage stage(200, 20, 0.0f, true);
  for (auto _ : state)
    RunFrame();
}
BENCHMARK(Idle)->Unit(benchmark::kMicrosecond);

// Measures a frame with 100 running cutscenes of 20 nodes each. At most 1 ms.
static void Running(benchmark::State& state)
{
  const Stage stage(100, 20, -1.0f, true);
  for (Cutscene* cutscene : stage.m_Cutscenes)
    cutscene->Start();
  RunFrame();
  for (auto _ : state)
    RunFrame();
}
BENCHMARK(Running)->Unit(benchmark::kMicrosecond);

// Creates, starts and cancels a copy with 30 nodes. At most 0.5 ms.
static void Spawn(benchmark::State& state)
{
  const Stage stage(1, 30, -1.0f, false);
  for (auto _ : state)
  {
    stage.m_Cutscenes[0]->SpawnWithParams({{"Param1", "Avatar"}})->Cancel();
    VisElementManager_cl::EndFrame();
  }
}
BENCHMARK(Spawn)->Unit(benchmark::kMicrosecond);

int main(int argumentCount, char** arguments)
{
  const TempFolder user;
  setenv("XDG_DATA_HOME", user.GetPath(), 1);
  setenv("SDL_VIDEODRIVER", "offscreen", 1);
  benchmark::Initialize(&argumentCount, arguments);
  if (!StartUp({}))
    return 1;
  benchmark::RunSpecifiedBenchmarks();
  ShutDown();
  return EndProcess(kExitSuccess);
}
