#pragma once

#include "Engine/Base/VString.h"

#include <functional>

enum class VisErrorKind
{
  Message,
  Warning,
  Fatal
};

// Reports of the whole program: to the log file, the installed console and the error callbacks. Usable from any thread.
class VisError_cl
{
public:
  static void SystemMessage(const char* format, ...) V_PRINTF(1, 2);
  static void Warning(const char* format, ...) V_PRINTF(1, 2);
  [[noreturn]] static void FatalError(const char* format, ...) V_PRINTF(1, 2);  // ends the process with exit code -1

  // Output to log and console; off at first. Error callbacks hear everything all the same.
  static void SetOutputEnabled(bool enabled);
  static bool IsOutputEnabled();
  static bool SetLogFile(const char* path);         // flushed after each line; null closes it
  static void WriteLogLine(std::string_view line);  // log file only, also while output is off

  // Message boxes, once there is a window to show them: always for fatal errors, for warnings while enabled.
  using DialogFunction = void (*)(const VString& text);
  static void SetReportDialogFunction(DialogFunction show);  // or null
  static void SetReportDialogsEnabled(bool enabled);         // on at first

  using Callback = std::function<void(VisErrorKind kind, const VString& text)>;
  static int AddCallback(Callback callback);  // not called again for errors that it causes itself
  static void RemoveCallback(int id);         // a call that runs on another thread may still end afterwards
};
