#pragma once

#include "Engine/Base/VString.h"

// Debug output to the console and the log, silent unless the setting "Debug" is true. Each call prints one line; a
// trailing line break is dropped. Thread-safe.
void DebugPrint(const char* format, ...) V_PRINTF(1, 2);
void DebugPrintFrame(const char* format, ...) V_PRINTF(1, 2);  // begins the line with the frame number
void DebugWarning(const char* format, ...) V_PRINTF(1, 2);     // begins the line with "WARNING: "

// Returns the id of a named profiling element below a parent, creating it on first use. Callers should cache the id.
int GetProfilingElementId(int parentElement, const char* name);

// True if the setting "Debug" is on; debug shapes are then enabled, too. Test this before you build expensive output.
bool IsDebugOutputEnabled();
void SetDebugOutputEnabled(bool enabled);
void SetDebugFrameNumber(unsigned int frameNumber);  // the number that DebugPrintFrame shows
