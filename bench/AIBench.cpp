#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/BehaviorTree/AIBehaviorTree.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyQueries.h"
#include "Game/AI/IAIInstance.h"
#include "Game/AI/World/Jobs/NavMeshPath.h"
#include "Game/AI/World/Queries/NavMeshPositionQuery.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "bench/MuseumBench.h"

#include <algorithm>
#include <cmath>
#include <ctime>

#include <benchmark/benchmark.h>

namespace
{
AIBehaviorTree* g_Tree = nullptr;

// Ticks a guard that is standing at its post and checks everything that could alarm it. At most 3 microseconds.
void TickAtRest(benchmark::State& state)
{
  for (auto _ : state)
    g_Tree->Update();
}
BENCHMARK(TickAtRest)->Unit(benchmark::kMicrosecond);

// Builds a guard's tree, which happens for example when a guard enters another zone. At most 200 microseconds.
void BuildTree(benchmark::State& state)
{
  for (auto _ : state)
    g_Tree->Reset();
}
BENCHMARK(BuildTree)->Unit(benchmark::kMicrosecond);

// Runs the job that finds a guard's next position in a fight. The threat is in the next room, so there are hardly any
// suitable positions in the whole hall. At most 10 milliseconds, so that the answer arrives within 5 frames.
void FindCombatPosition(benchmark::State& state)
{
  AIContext& ai = g_Tree->GetAI();
  ai.knowledge->believedThreat.position = {1000, 2400, 0};
  ai.knowledge->believedThreat.height = 180;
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

// A crowd of guards in the gallery

constexpr hkvVec3 kIntruderPlace(1800, 2150, 5);

std::vector<hkvVec3> FindPlacesAround(const hkvVec3& center, size_t count)
{
  constexpr float kSpacing = 110.0f;
  std::vector<hkvVec3> places;
  for (int ring = 3; places.size() < count; ++ring)
    for (int x = -ring; x <= ring; ++x)
      for (int y = -ring; y <= ring && places.size() < count; ++y)
      {
        const hkvVec3 place = center + hkvVec3(static_cast<float>(x), static_cast<float>(y), 0) * kSpacing;
        const bool isOnRing = std::max(std::abs(x), std::abs(y)) == ring;
        float length = 0.0f;
        if (isOnRing && SearchNavMeshPath(place, center, 20.0f, 0, nullptr, &length, {}) && length < 2500.0f)
          places.push_back(place);
      }
  return places;
}

std::vector<VWeakPtr<Enemy>> SpawnGuards(size_t count)
{
  std::vector<VWeakPtr<Enemy>> guards;
  for (const hkvVec3& place : FindPlacesAround(kIntruderPlace, count))
  {
    const char* model =
        guards.size() % 2 == 0 ? "Assets/char/char_museguard02.model" : "Assets/char/char_museguard01.model";
    auto* guard = static_cast<Enemy*>(VaelGame::Get()->SpawnEntity("Enemy", model, place).Get());
    guard->ChangeZone(ZoneSceneManager::Get()->FindZoneByName("gallery"));
    guards.emplace_back(guard);
  }
  return guards;
}

double GetThreadSeconds()
{
  timespec time{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

// Measures the main thread's work for a frame without drawing, while that many guards fight the player: AI, animation,
// physics and everything else. With 30 guards, at most 4 milliseconds on average and 10 in any frame.
void FrameOfFight(benchmark::State& state)
{
  constexpr int kFramesUntilAllFight = 300;
  const auto guards = SpawnGuards(static_cast<size_t>(state.range(0)));
  for (int frame = 0; frame < kFramesUntilAllFight; ++frame)
    GetVaelApp()->Run();
  double longest = 0.0;
  int hostile = 0;
  for (auto _ : state)
  {
    const double start = GetThreadSeconds();
    GetVaelApp()->Run();
    const double seconds = GetThreadSeconds() - start;
    state.SetIterationTime(seconds);
    longest = std::max(longest, seconds);
  }
  for (const VWeakPtr<Enemy>& guard : guards)
  {
    hostile += guard->GetAI()->IsHostile();
    guard->DisposeObject();
  }
  state.counters["longest_ms"] = longest * 1000.0;
  state.counters["hostile"] = hostile;
}
BENCHMARK(FrameOfFight)
    ->Arg(5)
    ->Arg(10)
    ->Arg(20)
    ->Arg(30)
    ->Arg(50)
    ->Arg(100)
    ->Iterations(1200)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
}

static void LetGuardsSetOut()
{
  VVideoDevice::SetDrawing(false);
  for (int frame = 0; frame < 300; ++frame)
    GetVaelApp()->Run();
  g_Tree = FindEnemyByReference("g_desk")->GetAI()->GetContext().behaviorTree;
  ExecuteCommandLine("avatar_godMode 1");
  ZoneSceneManager::Get()->EnterZone(ZoneSceneManager::Get()->FindZoneByName("gallery"));
  VaelGame::Get()->m_Avatar->PlaceAt(kIntruderPlace);
  constexpr int kIntroductionStart = 120;
  for (int frame = 0; frame < kIntroductionStart || VaelGame::Get()->IsBlocked(BlockKind::Input); ++frame)
    GetVaelApp()->Run();  // plays the cutscene that introduces the gallery
}

int main(int argumentCount, char** arguments)
{
  return RunMuseumBenchmarks(argumentCount, arguments, LetGuardsSetOut);
}
