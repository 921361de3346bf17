#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Tasks.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Platform/UserFolder.h"
#include "Game/App/Program/GameMain.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/Settings/Settings.h"
#include "tests/Drive/DriveConsole.h"
#include "tests/Drive/Driver.h"
#include "tests/Drive/FigureCommands.h"
#include "tests/Drive/GuardWatch.h"
#include "tests/Drive/ViewWatch.h"
#include "tests/Support/TempFolder.h"

#include <cstdio>
#include <cstdlib>
#include <iterator>
#include <optional>
#include <sstream>

namespace
{
constexpr const char* kUsage =
    "usage: drive [--scene NAME] [--set KEY=VALUE]... [--user FOLDER] [--seed N] [--fps N] [--lockstep off] "
    "[--stumble on] FILE\n";

struct Options
{
  std::string script;
  std::string userFolder;  // "" creates a new one
  int seed = 1;
  int framesPerSecond = 60;
  bool isLockstep = true;
  bool stumbles = false;
  std::vector<VString> gameArguments;
  std::vector<std::string> settings = {"Debug=true",        "Screen.Fullscreen=false", "Screen.Width=1280",
                                       "Screen.Height=720", "Screen.VSync=off",        "Video.ShowIntro=false"};
};

// Reads the options from pairs of a name and a value.
bool ApplyOptions(const std::vector<std::string>& words, Options& options)
{
  for (size_t i = 0; i + 1 < words.size(); i += 2)
  {
    const std::string& value = words[i + 1];
    if (words[i] == "--scene")
      options.gameArguments = {"-scene", value.c_str()};
    else if (words[i] == "--set")
      options.settings.push_back(value);
    else if (words[i] == "--lockstep" && (value == "on" || value == "off"))
      options.isLockstep = value == "on";
    else if (words[i] == "--stumble" && (value == "on" || value == "off"))
      options.stumbles = value == "on";
    else if (words[i] == "--user")
      options.userFolder = std::filesystem::absolute(value);
    else if (words[i] != "--seed" && words[i] != "--fps")
      return false;
    else if (!ParseInt(value, words[i] == "--seed" ? options.seed : options.framesPerSecond))
      return false;
  }
  return words.size() % 2 == 0 && options.framesPerSecond > 0;
}

// Returns the words after "options" in all lines of the script. A pipe has none: its lines can be read only once.
std::vector<std::string> ReadScriptOptions(const std::string& script)
{
  std::vector<std::string> words;
  if (!std::filesystem::is_regular_file(script))
    return words;
  std::ifstream file(script);
  for (std::string line, word; std::getline(file, line);)
  {
    std::istringstream lineWords(line);
    if (lineWords >> word && word == "options")
      words.insert(words.end(), std::istream_iterator<std::string>(lineWords), {});
  }
  return words;
}

// Reads the options of the script and of the command line. Those of the command line have priority.
std::optional<Options> ReadOptions(const std::vector<std::string>& arguments)
{
  if (arguments.empty())
    return {};
  Options options;
  options.script = arguments.back();
  const bool areValid = ApplyOptions(ReadScriptOptions(options.script), options) &&
                        ApplyOptions({arguments.begin(), arguments.end() - 1}, options);
  return areValid ? std::optional(options) : std::nullopt;
}

// Appends the settings to the configuration in the user folder. They replace earlier values, because the last line of a
// key counts.
void WriteSettings(const std::vector<std::string>& settings)
{
  std::ofstream file(std::filesystem::path(GetUserFolder().AsChar()) / "config.cfg", std::ios::app);
  for (const std::string& setting : settings)
    file << setting << '\n';
}

bool AreKnown(const std::vector<std::string>& settings)
{
  const Settings::OptionMap& known = GetGameGlobals()->GetSettings().GetOptions();
  bool areKnown = true;
  for (const std::string& setting : settings)
  {
    const std::string_view key = std::string_view(setting).substr(0, setting.find('='));
    if (known.find(key) != known.end())
      continue;
    std::printf("There is no setting \"%s\".\n", std::string(key).c_str());
    areKnown = false;
  }
  return areKnown;
}

int Drive(const Options& options)
{
  // Must come first, because the start changes the current folder to that of the program.
  const std::filesystem::path folder = std::filesystem::current_path();
  const std::filesystem::path script = std::filesystem::absolute(options.script);
  if (!std::filesystem::exists(script) || std::filesystem::is_directory(script))
  {
    std::printf("There is no script \"%s\".\n", options.script.c_str());
    return EXIT_FAILURE;
  }
  const TempFolder freshFolder;
  setenv("XDG_DATA_HOME", options.userFolder.empty() ? freshFolder.GetPath() : options.userFolder.c_str(), 1);
  WriteSettings(options.settings);

  const auto seed = static_cast<unsigned int>(options.seed);
  SeedEngineRand(seed);
  Vision::GetThreadManager()->SetLockstep(options.isLockstep);
  if (!StartUp(options.gameArguments))
    return kExitFailure;
  Vision::File.AddDataDirectory(script.parent_path().c_str());  // for files that belong to the script
  RegisterDriveConsole();
  RegisterFigureCommands();
  RegisterGuardCommands();
  RegisterViewCommands();

  const Stumbler stumbler(1.0f / static_cast<float>(options.framesPerSecond), options.stumbles, seed);
  Driver driver(std::filesystem::path(GetUserFolder().AsChar()) / "console_output.txt", folder, seed, stumbler);
  const bool hasSucceeded = AreKnown(options.settings) && driver.Play(script);
  ShutDown();
  driver.PassOnOutput();
  const int complaints = VVideoDevice::GetDebugMessageCount();
  if (complaints > 0)
    std::printf("The graphics driver has complained %i times.\n", complaints);
  return hasSucceeded && complaints == 0 ? EXIT_SUCCESS : EXIT_FAILURE;
}
}

int main(int argumentCount, char** arguments)
{
  // The environment can select another driver, to watch the game.
  setenv("SDL_VIDEODRIVER", "offscreen", 0);
  setenv("SDL_AUDIODRIVER", "dummy", 0);
  setenv("VAEL_TEST_HEADSET", "1", 0);  // lets random players select any display
  const std::optional<Options> options = ReadOptions({arguments + 1, arguments + argumentCount});
  if (!options)
    std::fputs(kUsage, stderr);
  return EndProcess(options ? Drive(*options) : EXIT_FAILURE);
}
