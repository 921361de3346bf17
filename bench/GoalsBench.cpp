// Measures what a player without a graphics card notices: loading, saving, memory, and the flight of the setting
// "Benchmark" with active guards. Each result is printed with its limit. The driver starts with an empty shader cache.

#include "Engine/Base/Timer.h"
#include "Engine/Render/Device/Graphics.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/GameMain.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/World/Saves/SaveGames.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "tests/Support/TempFolder.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <string>
#include <vector>

#include <sys/resource.h>

namespace
{
// Works for both clocks used here: the process clock adds up the work of all threads, the thread
// clock counts only the calling thread. One second and 500,000,000 ns give 1000 + 500 = 1500 ms.
double GetProcessorMilliseconds(clockid_t clock)
{
  timespec time{};
  clock_gettime(clock, &time);
  return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) * 1e-6;
}

double GetMemoryPeak()  // MiB
{
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  // Linux counts ru_maxrss in KiB and keeps the highest value, so one call at the end covers the
  // loads and the flight.
  return static_cast<double>(usage.ru_maxrss) / 1024;
}

// Prints the processor's time and the elapsed time, because only the processor's time is reliable on a busy machine.
template <typename Step>
double Measure(const char* name, double toReach, Step step)
{
  const double start = VGetClock() * 1e3, processorStart = GetProcessorMilliseconds(CLOCK_PROCESS_CPUTIME_ID);
  step();
  const double time = VGetClock() * 1e3 - start;
  std::printf("%-28s %7.0f ms   to reach %5.0f   processor %7.0f ms\n", name, time, toReach,
              GetProcessorMilliseconds(CLOCK_PROCESS_CPUTIME_ID) - processorStart);
  return time;
}

void LoadScenes()
{
  // The limits are only printed next to the results. A slow step neither stops the run nor changes
  // the exit code.
  constexpr double kLongestLoad = 2000, kLongestSave = 1000;
  constexpr int kSlot = 3;
  for (const char* scene :
       {"Museum/Nocturne", "Museum/Undercroft", "Museum/Rooftop", "Sanctuary/Attic", "Museum/NocturneRun"})
  {
    // Stays outside Measure, so that the time of a load does not contain the removal of the
    // previous scene.
    GetVaelApp()->UnloadScene();
    Measure(scene, kLongestLoad, [scene] { GetVaelApp()->LoadScene(scene); });
    Measure("  first picture", kLongestLoad, [] { GetVaelApp()->Run(); });  // compiles all shaders
    Measure("  save", kLongestSave, [] { VaelGame::Get()->GetSaves().SaveToSlot(kSlot); });
  }
}

struct Frame
{
  double time, mainThread;  // ms
  // Place in the flight, kept because ReportFlight sorts the frames by duration.
  int number;
  std::string zone;
};

std::vector<Frame> Fly()
{
  GetVaelApp()->UnloadScene();
  GetVaelApp()->LoadScene("Museum/Nocturne", kGameMode_Benchmark);
  std::vector<Frame> frames;
  // The body runs at least once, and the frame in which Run returns false counts too. ReportFlight
  // relies on this when it reads frames[0].
  for (bool isRunning = true; isRunning;)
  {
    const double start = VGetClock() * 1e3, threadStart = GetProcessorMilliseconds(CLOCK_THREAD_CPUTIME_ID);
    isRunning = GetVaelApp()->Run();
    // Waits until the frame is drawn. Otherwise its drawing could be charged to a later frame.
    glFinish();
    const ZoneResource* zone = ZoneSceneManager::Get() ? ZoneSceneManager::Get()->GetCurrentZone() : nullptr;
    frames.push_back({VGetClock() * 1e3 - start, GetProcessorMilliseconds(CLOCK_THREAD_CPUTIME_ID) - threadStart,
                      static_cast<int>(frames.size()), zone ? zone->GetZoneName().AsChar() : ""});
  }
  return frames;
}

void ReportFlight(std::vector<Frame> frames)
{
  constexpr size_t kFramesToShow = 20;
  constexpr double kLongestFrame = 100, kMedianFrame = 1000.0 / 30.0;
  // Longest first: 10, 50, 12, 20 and 11 ms become 50, 20, 12, 11, 10, with the median 12 at index
  // 5 / 2 = 2. With an even count, the shorter of the two middle frames is taken.
  std::ranges::sort(frames, std::greater<>(), &Frame::time);
  std::printf("%-28s %7.1f ms   to reach %5.1f\n", "flight, median frame", frames[frames.size() / 2].time,
              kMedianFrame);
  std::printf("%-28s %7.1f ms   to reach %5.1f\n", "flight, longest frame", frames[0].time, kLongestFrame);
  // Comes after the median, which needs the whole flight. The minimum keeps a short flight from
  // being filled up with empty frames.
  frames.resize(std::min(frames.size(), kFramesToShow));
  for (const Frame& frame : frames)
    std::printf("  frame %4i in %-10s %7.1f ms, main thread %6.1f ms\n", frame.number, frame.zone.c_str(), frame.time,
                frame.mainThread);
}
}

int main()
{
  const TempFolder home;
  setenv("XDG_DATA_HOME", home.GetPath(), 1);
  setenv("SDL_VIDEODRIVER", "offscreen", 0);
  setenv("MESA_SHADER_CACHE_DISABLE", "true", 0);
  home.Write(
      "Sabrel Media/Vael/config.cfg",
      "Video.ShowIntro=false\nGraphics.Preset=low\nScreen.Width=960\nScreen.Height=540\nScreen.Fullscreen=false\n"
      "Screen.VSync=off\n");
  if (!StartUp({}))
    return kExitFailure;
  LoadScenes();
  ReportFlight(Fly());
  std::printf("%-28s %7.0f MiB  to reach  1024\n", "memory at its peak", GetMemoryPeak());
  ShutDown();
  return EndProcess(kExitSuccess);
}
