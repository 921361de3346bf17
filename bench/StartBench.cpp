#include "tests/Support/TempFolder.h"

#include <benchmark/benchmark.h>
#include <spawn.h>
#include <sys/wait.h>

// Runs the whole program from its start, over its first picture without a scene, to its end. The user folder is fresh
// and the driver's shader cache empty, as after an installation. At most 1 s.
static void StartToFirstPicture(benchmark::State& state)
{
  const std::string program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "VaelApp";
  setenv("SDL_VIDEODRIVER", "offscreen", 0);
  setenv("MESA_SHADER_CACHE_DISABLE", "true", 1);
  for (auto _ : state)
  {
    state.PauseTiming();
    const TempFolder home;
    setenv("XDG_DATA_HOME", home.GetPath(), 1);
    home.Write("Sabrel Media/Vael/config.cfg", "Video.ShowIntro=false\nDebug.QuitAfterFrames=1\n");
    state.ResumeTiming();

    char* const arguments[] = {const_cast<char*>(program.c_str()), nullptr};
    pid_t process = 0;
    int status = 0;
    if (posix_spawn(&process, program.c_str(), nullptr, nullptr, arguments, environ) != 0 ||
        waitpid(process, &status, 0) != process || status != 0)
      state.SkipWithError("the program doesn't run");
  }
}
BENCHMARK(StartToFirstPicture)->UseRealTime()->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
