#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Media/Input/Input.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "bench/MuseumBench.h"

#include <algorithm>
#include <ctime>
#include <functional>

#include <benchmark/benchmark.h>

namespace
{

// Runs a frame and returns the time for the avatar, its camera, the cover finder and the selection, in seconds.
double RunPlayerFrame()
{
  VaelGame& game = *VaelGame::Get();
  Avatar& avatar = *game.m_Avatar;
  VInput::InjectMouseMove(25.0f, 0.0f);
  VInput::Update();
  game.GetInputMap()->Update();

  double start = VGetClock();
  avatar.HandleMoveInput(0.3f, 1.0f);
  avatar.HandleControls();
  avatar.ParallelRenderThink();
  game.GetCoverFinder().Update();
  game.GetSelectionManager().UpdateCandidates();
  avatar.PreThinkFunction();
  start -= VGetClock();
  vPhysXModule::Get()->Step(kFrameTime);
  start += VGetClock();
  avatar.ThinkFunction();
  game.GetCameraManager().Update(kFrameTime);
  game.GetSelectionManager().Update();
  return VGetClock() - start;
}
}

// Measures all work of the main thread for the player in the gallery, while the avatar runs, turns the camera and
// prepares a leap. At most 1 ms.
static void PlayInTheGallery(benchmark::State& state)
{
  Avatar& avatar = *VaelGame::Get()->m_Avatar;
  ZoneSceneManager& zones = *ZoneSceneManager::Get();
  zones.EnterZone(zones.FindZoneByName("gallery"));
  zones.ReloadZones();
  avatar.PlaceAt({1600, 1950, 0});
  VInput::InjectControl(CT_MOUSE_RIGHT_BUTTON, 1.0f);
  for (int frame = 0; frame < 60; ++frame)
    RunPlayerFrame();
  for (auto _ : state)
    state.SetIterationTime(RunPlayerFrame());
}
BENCHMARK(PlayInTheGallery)->UseManualTime()->Unit(benchmark::kMillisecond);

// Returns the processor time of the main thread, in seconds. The GPU's work is not included.
static double MeasureFrame(const std::function<void()>& firstWork = [] {})
{
  timespec start{}, end{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &start);
  firstWork();
  GetVaelApp()->Run();
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &end);
  return static_cast<double>(end.tv_sec - start.tv_sec) + static_cast<double>(end.tv_nsec - start.tv_nsec) * 1e-9;
}

// Measures how much longer than a normal frame the longest frame of the first takedown is. At most 8 ms.
static void FirstKill(benchmark::State& state)
{
  constexpr int kCalmFrames = 60, kKillFrames = 240;
  auto& guard = *VCast<Enemy>(FindObjectsByKey("g_yard"));
  ZoneSceneManager& zones = *ZoneSceneManager::Get();
  zones.EnterZone(zones.FindZoneByName("yard"));
  zones.ReloadZones();
  VVideoDevice::SetDrawing(false);
  guard.SetPatrolPath(nullptr);
  guard.TeleportTo({-1200, -1200, 0}, true, true);
  VaelGame::Get()->m_Avatar->PlaceAt(guard.GetPosition() - guard.GetDirection() * 95.0f);
  for (int frame = 0; frame < kCalmFrames; ++frame)  // the zone and the guards come to rest
    MeasureFrame();
  double calm = 0.0;
  for (int frame = 0; frame < kCalmFrames; ++frame)
    calm += MeasureFrame() / kCalmFrames;
  for (auto _ : state)
  {
    double longest = MeasureFrame(
        [&] { GetInstantKillManager().StartInstantKill(&guard, false, KillType_SilentKill, KillCounter::No); });
    for (int frame = 0; frame < kKillFrames; ++frame)
      longest = std::max(longest, MeasureFrame());
    state.SetIterationTime(longest - calm);
    if (guard.IsActive())
      state.SkipWithError("he lives");
  }
  VVideoDevice::SetDrawing(true);
}
BENCHMARK(FirstKill)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);

// Measures how much longer than a normal frame the longest frame of a skill's first use is. At most 8 ms.
static void FirstUse(benchmark::State& state, const char* id)
{
  constexpr int kCalmFrames = 60, kSkillFrames = 90;
  Avatar& avatar = *VaelGame::Get()->m_Avatar;
  ZoneSceneManager& zones = *ZoneSceneManager::Get();
  zones.EnterZone(zones.FindZoneByName("yard"));
  zones.ReloadZones();
  VVideoDevice::SetDrawing(false);
  avatar.PlaceAt({-400, -1150, 0});
  Skill& skill = *avatar.GetSkillManager().GetSkill(id);
  GetGameGlobals()->SetFlag("skill_" + skill.m_Id);
  avatar.GetSkillManager().UpdateValues();
  avatar.m_Blood.BloodPoints = avatar.m_Blood.BloodPointsMax;
  double calm = 0.0;
  for (int frame = 0; frame < 2 * kCalmFrames; ++frame)  // the zone comes to rest during the first half
    calm += frame < kCalmFrames ? 0.0 * MeasureFrame() : MeasureFrame() / kCalmFrames;
  avatar.m_Health.m_fDamageTaken = 20.0f;
  for (auto _ : state)
  {
    bool isUsed = false;
    double longest = MeasureFrame([&] { isUsed = skill.TryActivate(VCast<Enemy>(FindObjectsByKey("g_yard"))); });
    for (int frame = 0; frame < kSkillFrames; ++frame)
      longest = std::max(longest, MeasureFrame());
    state.SetIterationTime(longest - calm);
    if (!isUsed)
      state.SkipWithError("he can't use it");
  }
  skill.Stop();
  VVideoDevice::SetDrawing(true);
}
#define FIRST_USE(id) \
  BENCHMARK_CAPTURE(FirstUse, id, #id)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond)
FIRST_USE(vampiric_vision);
FIRST_USE(shadow_path);
FIRST_USE(confuse);
FIRST_USE(massconfuse);
FIRST_USE(vampiric_regeneration);
FIRST_USE(shadow);
FIRST_USE(speedbuff);
FIRST_USE(shadow_bolt);

int main(int argumentCount, char** arguments)
{
  return RunMuseumBenchmarks(argumentCount, arguments);
}
