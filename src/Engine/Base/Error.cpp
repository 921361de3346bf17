/*
 * Formats messages, warnings and fatal errors and hands them to one report routine, which writes
 * the log, then the console, then calls the callbacks and last shows a dialog. The shared state
 * has separate locks for the log and the callbacks, and atomics for the switches, so that any
 * thread may report. Flags kept per thread stop a report from feeding itself. A fatal error takes
 * the same path and then ends the process.
 */
#include "Engine/Base/Error.h"

#include "Engine/Base/ConsoleManager.h"
#include "Engine/Base/Sync.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <vector>

namespace
{
struct RegisteredCallback
{
  int id;
  // Shared, so that a report working on its copy of the list keeps the function alive when it is
  // removed meanwhile.
  std::shared_ptr<const VisError_cl::Callback> function;
};

struct ErrorState
{
  std::mutex logLock;
  FILE* log = nullptr;

  std::mutex callbackLock;
  std::vector<RegisteredCallback> callbacks;
  int nextCallbackId = 1;

  std::atomic<bool> isOutputEnabled{false};
  std::atomic<bool> areDialogsEnabled{true};
  std::atomic<VisError_cl::DialogFunction> showDialog{nullptr};
  VCriticalSection fatalLock;
};

// The state is never destroyed, because errors are reported before and after main, too.
ErrorState& GetState()
{
  static ErrorState& state = *new ErrorState;
  return state;
}

// These name what the thread is reporting at the moment, so that an error raised by a report can't recurse endlessly.
thread_local std::vector<int> t_RunningCallbacks;
// Set while this thread is inside the console's print call; a message raised in there still
// reaches the log and the callbacks, but not the console.
thread_local bool t_IsPrinting = false;
thread_local bool t_IsEnding = false;

struct Manner
{
  const char* prefix;
  VConsoleTone tone;
};
// Indexed by the enum's value, so a new kind needs its entry here at the same position.
constexpr Manner kManners[] = {  // in the order of VisErrorKind
    {"", VConsoleTone::Text},
    {"WARNING: ", VConsoleTone::Warning},
    {"FATAL ERROR: ", VConsoleTone::Error}};

void PrintToConsole(VConsoleTone tone, const VString& line)
{
  IVConsoleManager* console = Vision::GetConsoleManager();
  if (!console || t_IsPrinting)
    return;
  t_IsPrinting = true;
  console->PrintToned(tone, line);
  t_IsPrinting = false;
}

void CallCallbacks(VisErrorKind kind, const VString& text)
{
  ErrorState& state = GetState();
  std::vector<RegisteredCallback> callbacks;
  {
    std::lock_guard lock(state.callbackLock);
    // The calls below run on this copy, without the lock. A callback can therefore add or remove
    // callbacks, or report something itself, without a deadlock.
    callbacks = state.callbacks;
  }
  for (const RegisteredCallback& callback : callbacks)
  {
    // A callback that raises a warning is skipped for that warning, while the others still get it.
    // If two callbacks both warn, the nesting ends once both IDs are in the list.
    if (std::ranges::find(t_RunningCallbacks, callback.id) != t_RunningCallbacks.end())
      continue;
    t_RunningCallbacks.push_back(callback.id);
    (*callback.function)(kind, text);
    t_RunningCallbacks.pop_back();
  }
}

void ShowDialog(const VString& text)
{
  if (VisError_cl::DialogFunction show = GetState().showDialog)
    show(text);
}

void Report(VisErrorKind kind, const VString& text)
{
  const Manner& manner = kManners[static_cast<int>(kind)];
  const VString line = manner.prefix + text;
  const bool isFatal = kind == VisErrorKind::Fatal;
  // Fatal errors are logged and printed even while output is off.
  if (isFatal || VisError_cl::IsOutputEnabled())
  {
    VisError_cl::WriteLogLine(line);
    PrintToConsole(manner.tone, line);
  }
  // Callbacks and dialogs get the text without the prefix; the kind tells callbacks what it is.
  CallCallbacks(kind, text);
  if (isFatal || (kind == VisErrorKind::Warning && GetState().areDialogsEnabled))
    ShowDialog(text);
}
}

void VisError_cl::SystemMessage(const char* format, ...)
{
  va_list arguments;
  va_start(arguments, format);
  const VString text = FormatStringV(format, arguments);
  va_end(arguments);
  Report(VisErrorKind::Message, text);
}

void VisError_cl::Warning(const char* format, ...)
{
  va_list arguments;
  va_start(arguments, format);
  const VString text = FormatStringV(format, arguments);
  va_end(arguments);
  Report(VisErrorKind::Warning, text);
}

void VisError_cl::FatalError(const char* format, ...)
{
  va_list arguments;
  va_start(arguments, format);
  const VString text = FormatStringV(format, arguments);
  va_end(arguments);

  // The first thread to get here ends the process. The others wait here until then.
  GetState().fatalLock.lock();
  std::fprintf(stderr, "%s\n", text.AsChar());
  // A fatal error raised by this thread's own fatal report skips a second report and goes straight
  // to the exit.
  if (!t_IsEnding)
  {
    t_IsEnding = true;
    Report(VisErrorKind::Fatal, text);
  }
  // Runs no static destructors or exit handlers, which could touch what other threads still use.
  // The log loses nothing, as each line is flushed when written.
  std::_Exit(-1);
}

void VisError_cl::SetOutputEnabled(bool enabled)
{
  GetState().isOutputEnabled = enabled;
}

bool VisError_cl::IsOutputEnabled()
{
  return GetState().isOutputEnabled;
}

bool VisError_cl::SetLogFile(const char* path)
{
  FILE* log = path ? std::fopen(path, "wbe") : nullptr;
  ErrorState& state = GetState();
  std::lock_guard lock(state.logLock);
  if (state.log)
    std::fclose(state.log);
  // A failed open also gets here: the old log is closed, nothing is logged from then on, and the
  // result is false.
  state.log = log;
  return log || !path;
}

void VisError_cl::WriteLogLine(std::string_view line)
{
  // One newline is added below, so a text that brings its own would otherwise leave an empty line.
  if (line.ends_with('\n'))
    line.remove_suffix(1);
  ErrorState& state = GetState();
  std::lock_guard lock(state.logLock);
  if (!state.log)
    return;
  std::fwrite(line.data(), 1, line.size(), state.log);
  std::fputc('\n', state.log);
  std::fflush(state.log);
}

void VisError_cl::SetReportDialogsEnabled(bool enabled)
{
  GetState().areDialogsEnabled = enabled;
}

void VisError_cl::SetReportDialogFunction(DialogFunction show)
{
  GetState().showDialog = show;
}

int VisError_cl::AddCallback(Callback callback)
{
  ErrorState& state = GetState();
  std::lock_guard lock(state.callbackLock);
  state.callbacks.push_back({state.nextCallbackId, std::make_shared<const Callback>(std::move(callback))});
  return state.nextCallbackId++;
}

void VisError_cl::RemoveCallback(int id)
{
  ErrorState& state = GetState();
  std::lock_guard lock(state.callbackLock);
  std::erase_if(state.callbacks, [id](const RegisteredCallback& callback) { return callback.id == id; });
}
