#pragma once

#include "Engine/Base/VString.h"

#include <vector>

inline constexpr int kExitSuccess = 0;
inline constexpr int kExitFailure = -1;  // the shell sees 255

// Runs the whole program: start-up, frame loop and shutdown. Returns the exit code.
int RunGame(const std::vector<VString>& arguments);  // arguments without the program's name

// The same in separate steps, for callers that run the frames themselves.
// Reports the error and returns false on failure; do not call ShutDown then.
bool StartUp(const std::vector<VString>& arguments);
void ShutDown();

// Flushes all output and exits without running global destructors. Sanitizer builds return the code instead, for main
// to return, so that the leak check runs.
int EndProcess(int exitCode);
