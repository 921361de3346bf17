#pragma once

#include "Engine/Base/VString.h"

#include <vector>

inline constexpr int kExitSuccess = 0;
inline constexpr int kExitFailure = -1;  // the shell reports it as 255

// Runs the whole program: start-up, frame loop and shutdown. Returns the exit code.
int RunGame(const std::vector<VString>& arguments);  // arguments without the program's name

// The steps of RunGame, for callers that run the frames themselves. StartUp reports errors and returns false on
// failure; don't call ShutDown then.
bool StartUp(const std::vector<VString>& arguments);
void ShutDown();

// Flushes all output and exits without running global destructors. Sanitizer builds return the exit code instead, so
// that main returns and the leak check runs.
int EndProcess(int exitCode);
