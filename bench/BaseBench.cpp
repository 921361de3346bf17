#include "Engine/Base/Callback.h"
#include "Engine/Base/Profiling.h"
#include "Engine/Base/Tasks.h"

#include <array>

#include <benchmark/benchmark.h>

namespace
{
class CountingHandler : public IVisCallbackHandler_cl
{
public:
  void OnHandleCallback(IVisCallbackDataObject_cl*) override { ++m_Count; }

  int m_Count = 0;
};

// At most 0.2 µs.
void TriggerOfTenHandlers(benchmark::State& state)
{
  VisCallback_cl callback;
  std::array<CountingHandler, 10> handlers;
  for (CountingHandler& handler : handlers)
    callback.RegisterCallback(&handler);
  for (auto _ : state)
    callback.TriggerCallbacks();
  benchmark::DoNotOptimize(handlers[9].m_Count);
}
BENCHMARK(TriggerOfTenHandlers);

class EmptyTask : public VThreadedTask
{
public:
  void Run() override {}
};

// Measures the time from scheduling a task, which a worker runs, until the scheduling thread sees its end. At most 20
// µs.
void RoundTripOfTask(benchmark::State& state)
{
  VThreadManager manager;
  EmptyTask task;
  for (auto _ : state)
  {
    manager.ScheduleTask(&task, 1);
    while (task.GetState() == VTaskState::Scheduled)
      ;
    manager.WaitForTask(&task);
  }
}
BENCHMARK(RoundTripOfTask)->UseRealTime();

// Starts and stops a measurement. At most 0.1 µs.
void MeasuredBlock(benchmark::State& state)
{
  const int id = VisProfiling_cl::AllocateElements(1);
  for (auto _ : state)
    VProfilingScope scope(id);
}
BENCHMARK(MeasuredBlock);
}

BENCHMARK_MAIN();
