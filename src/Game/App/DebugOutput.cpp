/*
 * Formats debug lines and sends them to the console, if there is one, and to the log. The print
 * functions test the switch before they format, so silent output costs little. Switch and frame
 * number are atomic, because one thread may set them while others print.
 */
#include "Game/App/DebugOutput.h"

#include "Engine/Base/ConsoleManager.h"
#include "Engine/Base/Error.h"
#include "Engine/Base/Profiling.h"

#include <atomic>

static std::atomic<bool> g_IsEnabled{false};
static std::atomic<unsigned int> g_FrameNumber{0};

static void PrintLine(VConsoleTone tone, const VString& text)
{
  if (IVConsoleManager* console = Vision::GetConsoleManager())
    console->PrintToned(tone, text);
  VisError_cl::WriteLogLine(text);
}

void DebugPrint(const char* format, ...)
{
  if (!IsDebugOutputEnabled())
    return;
  va_list arguments;
  va_start(arguments, format);
  PrintLine(VConsoleTone::Text, FormatStringV(format, arguments));
  va_end(arguments);
}

void DebugPrintFrame(const char* format, ...)
{
  if (!IsDebugOutputEnabled())
    return;
  va_list arguments;
  va_start(arguments, format);
  // The number is padded to six places, so frame 42 begins with "[    42] " and the lines stay
  // aligned.
  PrintLine(VConsoleTone::Text,
            FormatString("[%6i] ", static_cast<int>(g_FrameNumber)) + FormatStringV(format, arguments));
  va_end(arguments);
}

void DebugWarning(const char* format, ...)
{
  if (!IsDebugOutputEnabled())
    return;
  va_list arguments;
  va_start(arguments, format);
  PrintLine(VConsoleTone::Warning, "WARNING: " + FormatStringV(format, arguments));
  va_end(arguments);
}

int GetProfilingElementId(int parentElement, const char* name)
{
  return VisProfiling_cl::FindOrAddElement("Entities", name, parentElement);
}

bool IsDebugOutputEnabled()
{
  // Relaxed order is enough, because no other data depends on the switch.
  return g_IsEnabled.load(std::memory_order_relaxed);
}

void SetDebugOutputEnabled(bool enabled)
{
  g_IsEnabled = enabled;
}

void SetDebugFrameNumber(unsigned int frameNumber)
{
  g_FrameNumber = frameNumber;
}
