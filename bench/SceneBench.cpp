#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Trigger.h"
#include "Engine/Scene/ZoneResource.h"

#include <vector>

#include <benchmark/benchmark.h>

namespace
{
// The largest number of entities that a level may have, with positions, names and a zone.
class Crowd
{
public:
  explicit Crowd(int64_t count)
  {
    for (int64_t i = 0; i < count; ++i)
    {
      VisBaseEntity_cl* entity = VisGame_cl::CreateEntity("VisBaseEntity_cl", {static_cast<float>(i), 0, 0});
      entity->SetUniqueID(i + 1);
      entity->SetObjectKey("guard_" + std::to_string(i));
      entity->SetParentZone(m_Zone);
      m_Entities.push_back(entity);
    }
  }
  ~Crowd()
  {
    for (VisBaseEntity_cl* entity : m_Entities)
      entity->DisposeObject();
    VisElementManager_cl::EndFrame();
  }

  std::vector<VisBaseEntity_cl*> m_Entities;

private:
  VSmartPtr<VisZoneResource_cl> m_Zone = new VisZoneResource_cl;
};

void RunFrame()
{
  VisElementManager_cl::RunPreThink();
  VisElementManager_cl::RunThink();
  VisElementManager_cl::EndFrame();
}
}

// Measures the cost of 5,000 thinking entities in a frame, without their own work. At most 1 ms.
static void RunPasses(benchmark::State& state)
{
  const Crowd crowd(5000);
  for (auto _ : state)
    RunFrame();
}
BENCHMARK(RunPasses)->Unit(benchmark::kMicrosecond);

// The cost for each object must be about the same from 1,000 to 20,000 objects. At most 3 us.
static void CreateAndDispose(benchmark::State& state)
{
  for (auto _ : state)
    Crowd crowd(state.range(0));
  state.SetComplexityN(state.range(0));
  state.counters["each"] = benchmark::Counter(
      static_cast<double>(state.range(0)), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK(CreateAndDispose)
    ->Arg(1000)
    ->Arg(2000)
    ->Arg(5000)
    ->Arg(10000)
    ->Arg(20000)
    ->Complexity()
    ->Unit(benchmark::kMicrosecond);

// Simulates 50 boxes that watch 50 guards. At most 0.2 ms a frame.
static void WatchTriggerBoxes(benchmark::State& state)
{
  const Crowd guards(50);
  for (VisBaseEntity_cl* guard : guards.m_Entities)
    TriggerBoxEntity_cl::AddObservedEntity(guard);
  std::vector<VisBaseEntity_cl*> boxes;
  for (int i = 0; i < 50; ++i)
    boxes.push_back(VisGame_cl::CreateEntity("TriggerBoxEntity_cl", {static_cast<float>(i), 0, 0}));
  for (auto _ : state)
    RunFrame();
  for (VisBaseEntity_cl* box : boxes)
    box->DisposeObject();
}
BENCHMARK(WatchTriggerBoxes)->Unit(benchmark::kMicrosecond);

BENCHMARK_MAIN();
