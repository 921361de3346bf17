#include "Game/App/Platform/CrashReport.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Platform/AchievementTracker.h"
#include "Game/App/Platform/UserFolder.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/Settings/Settings.h"

#include <atomic>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <initializer_list>
#include <new>

#include <execinfo.h>
#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

// A crashed process may hold any lock, and its heap may be damaged. Therefore, the functions that write the report only
// use these buffers and only call functions that are allowed in signal handlers.
namespace
{
char g_Path[kMaxPathSize];
char g_Comment[1024];
std::atomic<bool> g_HasNote{false};
std::atomic<pid_t> g_CrashedThread{0};
std::atomic<void*> g_Reserve{nullptr};
constexpr const char* kOutOfMemory = "There is not enough memory for the game. Close other programs and try again.";
alignas(16) char g_SignalStack[64 * 1024];  // needed after a stack overflow, because the normal stack is full

struct FatalSignal
{
  int number;
  const char* name;
};
constexpr FatalSignal kFatalSignals[] = {
    {SIGSEGV, "SIGSEGV: memory that isn't there"},
    {SIGBUS, "SIGBUS: memory that can't be reached"},
    {SIGILL, "SIGILL: no instruction"},
    {SIGFPE, "SIGFPE: impossible arithmetic"},
    {SIGABRT, "SIGABRT: the program gave up"},
};

template <size_t size>
void Copy(char (&target)[size], const char* text)
{
  const size_t length = strnlen(text, size - 1);
  memcpy(target, text, length);
  target[length] = '\0';
}

void Write(int file, std::initializer_list<const char*> texts)
{
  // Errors are ignored, because there is no other way to report them.
  for (const char* text : texts)
    [[maybe_unused]] const ssize_t written = write(file, text, strlen(text));
}

// Writes a note to the crash report. The first note of a process replaces the report of an earlier crash.
void WriteNote(const char* reason)
{
  const int mode = g_HasNote.exchange(true) ? O_APPEND : O_TRUNC;
  const int file = open(g_Path, O_WRONLY | O_CREAT | O_CLOEXEC | mode, 0600);
  if (file < 0)
    return;
  Write(file, {g_Comment, "\n", reason, "\n"});
  void* frames[64];
  backtrace_symbols_fd(frames, backtrace(frames, 64), file);
  Write(file, {"\n"});
  close(file);
}

const char* GetSignalName(int number)
{
  for (const FatalSignal& signal : kFatalSignals)
  {
    if (signal.number == number)
      return signal.name;
  }
  return "";
}

// Tests whether memory is exhausted, because libraries often crash then.
bool IsMemoryExhausted()
{
  constexpr size_t kLittle = 16 << 20;
  void* block = mmap(nullptr, kLittle, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (block == MAP_FAILED)
    return true;
  munmap(block, kLittle);
  return false;
}

// Called by "new" when there is no memory left, on any thread. Frees the reserve first, because the message to the user
// needs some memory.
void OnOutOfMemory()
{
  void* reserve = g_Reserve.exchange(nullptr);
  if (!reserve)
    _exit(-1);
  free(reserve);
  VisError_cl::FatalError("%s", kOutOfMemory);
}

void OnFatalSignal(int number)
{
  pid_t nobody = 0;
  if (g_CrashedThread.compare_exchange_strong(nobody, gettid()))
  {
    WriteNote(GetSignalName(number));
    if (IsMemoryExhausted())
      Write(STDERR_FILENO, {kOutOfMemory, "\n"});
    else
      Write(STDERR_FILENO, {"The game has crashed. What is known about it stands in ", g_Path, "\n"});
  }
  while (g_CrashedThread != gettid())
    pause();  // another thread is writing its note and will end the process
  _exit(-1);
}
}

void InstallCrashHandler()
{
  Copy(g_Path, VPathHelper::CombineDirAndFile(GetUserFolder(), "crash.txt").AsChar());

  constexpr size_t kReserve = 1 << 20;
  g_Reserve = malloc(kReserve);
  std::set_new_handler(OnOutOfMemory);

  void* frame;
  backtrace(&frame, 1);  // the first call loads a library, which isn't safe after a crash

  stack_t stack{};
  stack.ss_sp = g_SignalStack;
  stack.ss_size = sizeof(g_SignalStack);
  sigaltstack(&stack, nullptr);

  struct sigaction action
  {};
  action.sa_handler = OnFatalSignal;
  action.sa_flags = SA_ONSTACK | SA_NODEFER;
  for (const FatalSignal& signal : kFatalSignals)
    sigaction(signal.number, &action, nullptr);
}

void SetCrashDumpComment(const char* modeName, const char* sceneName)
{
  if (!SteamUserStats())
    return;
  const GameGlobals& globals = *GetGameGlobals();
  const VString comment =
      FormatString("Version: %s\nMode: %s\nScene: %s\nLocale: %s", globals.GetVersion().AsChar(),
                   modeName ? modeName : "null", sceneName, globals.GetSettings().GetString("Misc.Locale").AsChar());
  SteamAPI_SetMiniDumpComment(comment.AsChar());
}

void SteamAPI_SetMiniDumpComment(const char* text)
{
  Copy(g_Comment, text);
}

void SteamAPI_WriteMiniDump(unsigned int id)
{
  char reason[32];
  snprintf(reason, sizeof(reason), "Note %u", id);
  WriteNote(reason);
}
