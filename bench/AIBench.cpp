#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/BehaviorTree/AIBehaviorTree.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyQueries.h"
#include "Game/AI/IAIInstance.h"
#include "Game/AI/World/Queries/NavMeshPositionQuery.h"
#include "Game/App/Program/VaelApp.h"
#include "bench/MuseumBench.h"

#include <benchmark/benchmark.h>

namespace
{
AIBehaviorTree* g_Tree = nullptr;

// A guard that is standing at its post asks everything that could alarm it. At most 3 microseconds.
void TickAtRest(benchmark::State& state)
{
  for (auto _ : state)
    g_Tree->Update();
}
BENCHMARK(TickAtRest)->Unit(benchmark::kMicrosecond);

// Such as when a guard enters another zone. At most 200 microseconds.
void BuildTree(benchmark::State& state)
{
  for (auto _ : state)
    g_Tree->Reset();
}
BENCHMARK(BuildTree)->Unit(benchmark::kMicrosecond);

// The job that finds a guard's next place in a fight. The threat is in the next room, so hardly any place of the whole
// hall will do. At most 10 milliseconds, so that the answer arrives within 5 frames.
void FindCombatPosition(benchmark::State& state)
{
  AIContext& ai = g_Tree->GetAI();
  ai.knowledge->threat.position = {1000, 2400, 0};
  ai.knowledge->threat.height = 180;
  for (auto _ : state)
  {
    AIAsyncJob_NavMeshPositionQuery query(
        ai,
        {kAINavMeshPositionEvaluatorType_CombatDistanceToThreat, kAINavMeshPositionEvaluatorType_LineOfFireToThreat,
         kAINavMeshPositionEvaluatorType_NoOneInMyLineOfFire, kAINavMeshPositionEvaluatorType_MeNotInOthersLineOfFire,
         kAINavMeshPositionEvaluatorType_SpaceNotOccupiedByOthers, kAINavMeshPositionEvaluatorType_TravelDistance,
         kAINavMeshPositionEvaluatorType_Cover, kAINavMeshPositionEvaluatorType_OwnZone},
        false);
    query.Execute();
    state.counters["found"] = query.m_IsFound;
  }
}
BENCHMARK(FindCombatPosition)->Unit(benchmark::kMillisecond);
}

static void LetGuardsSetOut()
{
  for (int frame = 0; frame < 300; ++frame)
    GetVaelApp()->Run();
  g_Tree = FindEnemyByReference("g_desk")->GetAI()->GetContext().behaviorTree;
}

int main(int argumentCount, char** arguments)
{
  return RunMuseumBenchmarks(argumentCount, arguments, LetGuardsSetOut);
}
