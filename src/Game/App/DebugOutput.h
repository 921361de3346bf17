#pragma once

#include "Engine/Base/VString.h"

// Lines for developers, in the console and the log. All are silent unless the setting "Debug" is true.
// Each call ends its line; one line break at the end of the text is dropped. Usable from any thread.
void DebugPrint(const char* format, ...) V_PRINTF(1, 2);
void DebugPrintFrame(const char* format, ...) V_PRINTF(1, 2);  // with the frame counter in front
void DebugWarning(const char* format, ...) V_PRINTF(1, 2);     // with "WARNING: " in front

// The profiling element of a class or another name below a parent, made at the first call. Callers keep the id.
int GetProfilingElementId(int parentElement, const char* name);

// Follows the setting "Debug"; also switches debug shapes. Callers with costly output test it first.
bool IsDebugOutputEnabled();
void SetDebugOutputEnabled(bool enabled);
void SetDebugFrameNumber(unsigned int frameNumber);  // the game object's counter
