#include "Engine/Base/Files/Files.h"
#include "tests/Support/TempFolder.h"

#include <algorithm>
#include <random>
#include <vector>

#include <benchmark/benchmark.h>

namespace
{
// Has the same data directories as the game: first the user folder, which changes while the program runs, then the
// folders of the data.
struct GameFolders
{
  GameFolders()
  {
    machine.Write("User/config.cfg", "");
    machine.Write("User/savegames/slot_1.vaelsave", "");
    for (int i = 0; i < 20000; ++i)
    {
      const std::string name =
          "Textures/Museum" + std::to_string(i % 40) + "/Painting_" + std::to_string(i) + "_diff.zct";
      machine.Write((i % 2 == 0 ? "Data/" : "LocaText_en/") + name, "texture");
      names.push_back("\\textures\\museum" + std::to_string(i % 40) + "\\painting_" + std::to_string(i) + "_diff.zct");
    }
    std::shuffle(names.begin(), names.end(), std::minstd_rand());
    // Copies the names into contiguous memory, because callers already know the name.
    names = std::vector<std::string>(names);

    files.AddDataDirectory(machine.GetPath("User").c_str(), true);
    files.AddDataDirectory(machine.GetPath("Data").c_str());
    files.AddDataDirectory(machine.GetPath("LocaText_en").c_str());
    for (const std::string& name : names)
      files.Exists(name.c_str());  // the first call reads the folders
  }

  const char* GetNextName()
  {
    m_Next = (m_Next + 1) % names.size();
    return names[m_Next].c_str();
  }

  TempFolder machine;
  VisFile_cl files;
  std::vector<std::string> names;

private:
  size_t m_Next = 0;
};

GameFolders& GetFolders()
{
  static GameFolders folders;
  return folders;
}
}

// At most 2 us.
static void LookUpFile(benchmark::State& state)
{
  GameFolders& folders = GetFolders();
  for (auto _ : state)
    benchmark::DoNotOptimize(folders.files.Exists(folders.GetNextName()));
}
BENCHMARK(LookUpFile);

static void LookUpMissingFile(benchmark::State& state)
{
  GameFolders& folders = GetFolders();
  for (auto _ : state)
    benchmark::DoNotOptimize(folders.files.Exists("textures/museum7/missing.zct"));
}
BENCHMARK(LookUpMissingFile);

// Most of this time is spent in the operating system.
static void OpenFile(benchmark::State& state)
{
  GameFolders& folders = GetFolders();
  for (auto _ : state)
    benchmark::DoNotOptimize(folders.files.Open(folders.GetNextName()));
}
BENCHMARK(OpenFile);

BENCHMARK_MAIN();
