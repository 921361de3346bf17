#pragma once

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/GameMain.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/World/References/ObjectReference.h"
#include "tests/Support/TempFolder.h"

#include <benchmark/benchmark.h>

inline constexpr float kFrameTime = 1.0f / 60.0f;  // seconds of game time in a frame, however long it takes

// Runs a program's benchmarks in the museum, without a display and away from the user's own settings.
inline int RunMuseumBenchmarks(int argumentCount, char** arguments, void (*prepare)() = nullptr)
{
  const TempFolder home;
  setenv("XDG_DATA_HOME", home.GetPath(), 1);
  home.Write("Sabrel Media/Vael/config.cfg", "Video.ShowIntro=false\n");
  setenv("SDL_VIDEODRIVER", "offscreen", 0);
  if (!StartUp({}) || !GetVaelApp()->LoadScene("Museum/Nocturne"))
    return kExitFailure;
  GetVaelApp()->CloseLoadingScreen();
  if (auto* opening = VCast<Cutscene>(FindObjectsByKey("opening")))
    opening->SetPlayed(true);  // the opening cutscene would keep the guards inactive
  Vision::GetTimer()->SetFixedStep(kFrameTime);
  GetGameGlobals()->GetGameTimer().SetFixedStep(kFrameTime);
  Vision::GetTimer()->Update();
  if (prepare)
    prepare();
  benchmark::Initialize(&argumentCount, arguments);
  benchmark::RunSpecifiedBenchmarks();
  ShutDown();
  return EndProcess(kExitSuccess);
}
