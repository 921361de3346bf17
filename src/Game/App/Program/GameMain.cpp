/*
 * Takes the process from its first signal handler to a running game and back. StartUp builds in
 * layers: memory and console, settings and log, user folder, engine, console records and finally
 * the game, where later layers use earlier ones. RunGame then repeats the application's frame
 * until it returns false and calls ShutDown. Several objects are created with new and left to the
 * end of the process, which EndProcess normally reaches without running destructors, so files with
 * pending changes are written explicitly.
 */
#include "Game/App/Program/GameMain.h"

#include "Engine/Animation/StateMachine/Instance.h"
#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Media/Input/Input.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Game/Animations/Character/StandInFigure.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/App/Platform/AchievementTracker.h"
#include "Game/App/Platform/CrashReport.h"
#include "Game/App/Platform/LightFxController.h"
#include "Game/App/Platform/TrackedMemoryManager.h"
#include "Game/App/Platform/UserFolder.h"
#include "Game/App/Program/ConsoleRegistrations.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/CommandLine.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Console/VaelConsole.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/Rendering/Materials/MaterialManager.h"
#include "Game/World/ProgramCallbacks.h"

#include <csignal>
#include <cstdio>
#include <exception>
#include <filesystem>
#include <utility>

#include <unistd.h>

namespace
{
VaelConsole* g_Console = nullptr;  // never deleted, because output until the very end goes through it

// Prints to the log and to the terminal, so that the user sees the text even without a log.
void TellUser(const VString& text)
{
  std::fprintf(stderr, "%s\n", text.AsChar());
  VisError_cl::SystemMessage("%s", text.AsChar());
}

// Repeats warnings on the terminal, since log output is off unless a debug setting enables it.
// Messages of other kinds are ignored here.
void TellWarning(VisErrorKind kind, const VString& text)
{
  if (kind == VisErrorKind::Warning)
    std::fprintf(stderr, "WARNING: %s\n", text.AsChar());
}

void InstallMemoryManager()
{
  SetVMemoryManager(new TrackedMemoryManager);  // never deleted, because global objects free their memory late
  // Granny's blocks go through the same manager as the engine's. Both functions look the manager
  // up at each call, so a block is freed by the manager that is installed at that moment.
  GrannySetAllocator([](size_t size) { return GetVMemoryManager()->Alloc(size); },
                     [](void* block) { GetVMemoryManager()->Free(block); });
}

void CreateConsole()
{
  g_Console = new VaelConsole;
  Vision::SetConsoleManager(g_Console);
}

void EnterProgramFolder()
{
  std::error_code error;
  // The link leads to the running program, so /opt/vael/game gives /opt/vael, wherever the user
  // started it. These overloads report errors through the variable instead of throwing; if the
  // link can't be read, the path is empty and the working directory stays as it was.
  const std::filesystem::path folder = std::filesystem::read_symlink("/proc/self/exe", error).parent_path();
  std::filesystem::current_path(folder, error);
  Vision::File.SetExecutableDirectory(folder.c_str());
}

// Reads the settings. The program's folder is a data directory only meanwhile, because it contains no other game data.
std::unique_ptr<Settings> LoadSettings()
{
  const VString folder = Vision::File.GetExecutableDirectory();
  Vision::File.AddDataDirectory(folder.AsChar());
  auto settings = std::make_unique<Settings>();
  settings->Load(folder.AsChar(), GetUserFolder().AsChar());
  settings->RegisterConsoleVariables();
  Vision::File.RemoveDataDirectory(folder.AsChar());
  return settings;
}

void OpenLog(const Settings& settings)
{
  // Either setting is enough to open the log.
  if (!settings.GetBool("Debug") && !settings.GetBool("Debug.Log"))
    return;
  VisError_cl::SetOutputEnabled(true);
  VisError_cl::SetLogFile(VPathHelper::CombineDirAndFile(GetUserFolder(), "log.txt").AsChar());
}

void MountUserFolder()
{
  const VString folder = GetUserFolder();
  // Not fatal: the game goes on after the warning, which TellWarning also prints to the terminal.
  if (access(folder.AsChar(), W_OK) != 0)
    VisError_cl::Warning("\"%s\" can't be written to: settings and saved games will be lost.", folder.AsChar());
  VRemoveAbandonedFiles(folder.AsChar());
  Vision::File.SetUserDirectory(folder.AsChar());
  Vision::File.AddDataDirectory(folder.AsChar(), true);
  g_Console->OpenFiles(folder.AsChar());
}

bool CheckGameData()
{
  constexpr const char* kText =
      "There is no game data beside the program, neither a folder \"Data\" nor \"Data.vaelpack\".";
  const std::filesystem::path folder = Vision::File.GetExecutableDirectory().AsChar();
  std::error_code error;
  // With the error variable, an entry that can't be examined counts as absent instead of throwing
  // an exception. One of the two entries is enough.
  if (std::filesystem::exists(folder / "Data", error) || std::filesystem::exists(folder / "Data.vaelpack", error))
    return true;
  TellUser(kText);
  VVideoDevice::ShowErrorBox("Vael", kText);
  return false;
}

bool StartEngine(VaelApp& application)
{
  Vision::SetApplication(&application);
  if (application.Initialize())
    return true;
  const VString& reason = VVideoDevice::GetLastError();
  TellUser("Failed to initialize the engine");
  TellUser(reason);
  VVideoDevice::ShowErrorBox("Vael", reason.AsChar());
  return false;
}

void ExecuteStartCommands()
{
  const VString file = VPathHelper::CombineDirAndFile(GetUserFolder(), "autoexec.cfg");
  // Opening the file serves as the test for its existence, so that a user without start commands
  // gets no error.
  if (VOpenFileByPath(file.AsChar()))
    ExecuteCommandFile(file);
}

VString GetStartScene(const std::vector<VString>& arguments)
{
  VString scene = GetGameGlobals()->GetSettings().GetString("Scene");
  // The last pair wins: "-scene A -scene B" sets A at i = 0 and B at i = 2. The bound i + 1 leaves
  // out a final "-scene" without a name, and also covers an empty list. Without the argument, the
  // setting remains.
  for (size_t i = 0; i + 1 < arguments.size(); ++i)
    if (arguments[i] == "-scene")
      scene = arguments[i + 1];
  return scene;
}

// Starts the benchmark in the start scene.
void RequestBenchmark(VaelApp& application)
{
  if (application.m_StartScene.IsEmpty())
    return VisError_cl::Warning("The setting \"Benchmark\" needs a start scene; the game begins as usual.");
  // Empties m_StartScene, so that the scene is requested only through m_NextScene, together with
  // the benchmark's mode.
  application.m_NextScene = std::exchange(application.m_StartScene, VString());
  application.m_NextModeIndex = kGameMode_Benchmark;
}
}

// Start-up

namespace
{
// Lets the game shut down properly when its terminal is closed or the user logs out. If the game was started to ignore
// that (nohup), it keeps running.
void EndOnHangUp()
{
  // signal() returns the handler that it replaces. So the new handler is installed first and taken
  // back if the hang-up was ignored before.
  if (std::signal(SIGHUP, [](int) { std::raise(SIGTERM); }) == SIG_IGN)
    std::signal(SIGHUP, SIG_IGN);
}
}

bool StartUp(const std::vector<VString>& arguments)
{
  InstallCrashHandler();
  EndOnHangUp();
  InstallMemoryManager();
  VisError_cl::SetOutputEnabled(false);
  VisError_cl::AddCallback(TellWarning);  // early, because loading settings and game data may already fail
  CreateConsole();
  Vision::RegisterModule(&GameModule);
  VisError_cl::SetReportDialogsEnabled(false);
  EnterProgramFolder();
  StartStatistics();
  std::unique_ptr<Settings> settings = LoadSettings();
  OpenLog(*settings);
  // Follows OpenLog, because the settings themselves decide whether there is a log that can
  // receive warnings about them.
  settings->ReportWarnings();
  MountUserFolder();
  // The settings now belong to the globals; the local pointer must not be used after this line.
  GameGlobals& globals = *new GameGlobals(std::move(settings));  // never deleted
  GStateSetEventHook(ForwardAnimationEvent);
  VDynamicMesh::SetStandIn(MakeStandInFigure);
  SetCrashDumpComment(nullptr, "");
  if (!CheckGameData())
    return false;
  globals.RegisterStartUpComplete(new MaterialManager);  // never deleted

  VaelApp& application = *new VaelApp;
  if (!StartEngine(application))
    return false;
  RegisterConsoleRecords();
  ExecuteStartCommands();
  globals.NotifyStartUpComplete();

  GetLightFx().SetEnabled(globals.GetSettings().GetBool("AlienFX.Enabled"));
  // Must be set before StartGame, which skips the intro if there is a start scene.
  application.m_StartScene = GetStartScene(arguments);
  if (!application.StartGame())
  {
    GetLightFx().SetEnabled(false);
    return false;
  }
  // Must stay after StartGame, because RequestBenchmark clears m_StartScene. In the other order,
  // the intro could play before the benchmark.
  if (globals.GetSettings().GetBool("Benchmark"))
    RequestBenchmark(application);
  return true;
}

// Shutdown

namespace
{
// Writes files that would otherwise be written by destructors, because no destructor of a global object runs.
void WriteOpenFiles()
{
  Settings& settings = GetGameGlobals()->GetSettings();
  // A hold above 0 means that changed options may not be in the file yet.
  if (settings.m_AutoSaveHold > 0)
    settings.Save();  // an option dialog was open and has postponed the saving
  SteamUserStats()->StoreStats();
}

// A second request to quit must not interrupt the writing of files.
void IgnoreQuitSignals()
{
  std::signal(SIGINT, SIG_IGN);
  std::signal(SIGTERM, SIG_IGN);
  std::signal(SIGHUP, SIG_IGN);
}
}

void ShutDown()
{
  VisError_cl::SystemMessage("Beginning shutdown");
  IgnoreQuitSignals();
  VInput::Reset();
  WriteOpenFiles();
  // Needs the application to be registered still: after the next line GetVaelApp returns null.
  GetVaelApp()->DeInitialize();
  Vision::SetApplication(nullptr);
  DeleteAllConsoleRecords();
  VInput::DeInitialize();
  Vision::UnregisterModule(&GameModule);
  VVideoDevice::DeInitialize();
  VisError_cl::SystemMessage("That's all folks! Have a nice day.");
  GetLightFx().SetEnabled(false);
}

int RunGame(const std::vector<VString>& arguments)
{
  try
  {
    if (!StartUp(arguments))
      return kExitFailure;
    while (GetVaelApp()->Run())
    {}
    ShutDown();
    return kExitSuccess;
  }
  catch (const std::exception& exception)
  {
    VisError_cl::FatalError("The game ends unexpectedly: %s", exception.what());
  }
  catch (...)
  {
    VisError_cl::FatalError("The game ends unexpectedly.");
  }
}

int EndProcess(int exitCode)
{
  // _exit doesn't flush the C streams, so buffered lines would be lost without this call.
  if (std::fflush(nullptr) != 0)
    std::perror("The last lines could not be written");
#ifdef VAEL_SANITIZE
  return exitCode;
#else
  // Also skips the functions registered with atexit. The one in main ends the process with
  // EXIT_FAILURE, so an ordinary exit would report a failure even after a successful run.
  _exit(exitCode);
#endif
}
