/*
 * Measures the steering of forty guards who walk through one door of the museum together. RunFrame
 * plays a frame phase by phase but times only the component passes at its end. The benchmark
 * repeats it until no steerer is busy, and reports the mean for each frame as manual time.
 */
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Scene/Game.h"
#include "Game/AI/World/Jobs/XaitAsyncManager.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/Animations/Steering/VaelSteerer.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "bench/MuseumBench.h"

#include <benchmark/benchmark.h>

namespace
{
constexpr int kCrowdSize = 40;

hkvVec3 GetPlaceInRows(const hkvVec3& corner, int index)
{
  // The integer division starts a new row after 8 places: index 13 is column 5, row 1, so 600 and
  // 120 cm from the corner.
  return corner + hkvVec3(static_cast<float>(index % 8), static_cast<float>(index / 8), 0) * 120.0f;
}

// Returns the seconds that the steerers have needed.
double RunFrame()
{
  VaelGame& game = *VaelGame::Get();
  VaelBaseEntity::RunParallelRenderThink();
  VisElementManager_cl::RunPreThink();
  vPhysXModule::Get()->Step(kFrameTime);
  VisElementManager_cl::RunThink();
  game.GetAsyncManager().Update();
  // Background tasks must end before the clock starts, or they would compete with the steerers for
  // the processor.
  Vision::GetThreadManager()->WaitForAllTasks();

  const double start = VGetClock();
  game.GetComponents().RunParallelRenderThink();
  game.GetComponents().RunThink();
  return VGetClock() - start;
}

// Sends forty guards through a door at the same time. The steerers may take 1 ms a frame on average, and nobody may get
// stuck: a steerer that gives up teleports its owner.
void CrowdThroughOneDoor(benchmark::State& state, hkvVec3 from, hkvVec3 to)
{
  std::vector<GrannyEntity*> crowd;
  for (int i = 0; i < kCrowdSize; ++i)
  {
    // The cast is unchecked, so the class name in the string must match the type.
    crowd.push_back(static_cast<GrannyEntity*>(
        VisGame_cl::CreateEntity("GrannyEntity", GetPlaceInRows(from, i), "Assets/char/char_museguard01.model")));
    crowd.back()->AddComponent(new VaelSteerer);
    GetSteerer(crowd.back())->MoveTo(GetPlaceInRows(to, i));
  }

  double total = 0, longest = 0, frames = 0, stuck = 0;
  for (auto _ : state)
  {
    // The limit of 180 seconds of game time ends the loop even if a guard never arrives.
    for (; std::ranges::any_of(crowd, &GrannyEntity::IsSteererBusy) && frames < 180 / kFrameTime; ++frames)
    {
      std::vector<hkvVec3> before;
      for (const GrannyEntity* guard : crowd)
        before.push_back(guard->GetPosition());
      const double seconds = RunFrame();
      total += seconds;
      longest = std::max(longest, seconds);
      // More than 40 cm in a single frame counts as a teleport.
      for (size_t i = 0; i < crowd.size(); ++i)
        stuck += crowd[i]->GetPosition().GetDistanceTo(before[i]) > 40.0f;
    }
    // Takes seconds: 0.3 s over 600 frames is reported as 0.5 ms.
    state.SetIterationTime(total / frames);
  }
  // Also counts guards who ended over 150 cm from their place. One guard can add to the counter
  // several times.
  for (int i = 0; i < kCrowdSize; ++i)
    stuck += crowd[static_cast<size_t>(i)]->GetPosition().GetDistanceTo(GetPlaceInRows(to, i)) > 150.0f;
  state.counters = {{"longest ms", longest * 1000}, {"game seconds", frames * kFrameTime}, {"stuck", stuck}};
  std::ranges::for_each(crowd, VisGame_cl::RemoveEntity);
  VisElementManager_cl::EndFrame();
}
// The doors are 110 and 200 cm wide.
BENCHMARK_CAPTURE(CrowdThroughOneDoor, ServiceDoor, {150, 200, 0}, {400, -1450, 0})
    ->UseManualTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
// One iteration only, because the guards have arrived after it and the totals aren't reset.
BENCHMARK_CAPTURE(CrowdThroughOneDoor, HallDoors, {150, 1900, 0}, {150, 200, 0})
    ->UseManualTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
}

static void LoadAllZones()
{
  for (int i = 0; i < ZoneSceneManager::Get()->GetZoneCount(); ++i)
    ZoneSceneManager::Get()->GetZoneAt(i)->Reload();
}

int main(int argumentCount, char** arguments)
{
  return RunMuseumBenchmarks(argumentCount, arguments, LoadAllZones);
}
