#pragma once

#include "Engine/Base/VString.h"

#include <functional>

enum class VisErrorKind
{
  Message,
  Warning,
  Fatal
};

// The program's warnings and messages, sent to the log file, the console and the error callbacks. Thread-safe.
class VisError_cl
{
public:
  static void SystemMessage(const char* format, ...) V_PRINTF(1, 2);
  static void Warning(const char* format, ...) V_PRINTF(1, 2);
  [[noreturn]] static void FatalError(const char* format, ...) V_PRINTF(1, 2);  // ends the process with exit code -1

  // Enables output to the log and the console; initially off. Error callbacks are called either way.
  static void SetOutputEnabled(bool enabled);
  static bool IsOutputEnabled();
  static bool SetLogFile(const char* path);         // flushed after each line; null closes it
  static void WriteLogLine(std::string_view line);  // log file only, also while output is off

  // Shows message boxes once a window exists: always for fatal errors, and for warnings while enabled.
  using DialogFunction = void (*)(const VString& text);
  static void SetReportDialogFunction(DialogFunction show);  // null shows none
  static void SetReportDialogsEnabled(bool enabled);         // initially on

  using Callback = std::function<void(VisErrorKind kind, const VString& text)>;
  static int AddCallback(Callback callback);  // a callback is not called for errors that it raises itself
  static void RemoveCallback(int id);         // a call in progress on another thread may still finish afterwards
};
