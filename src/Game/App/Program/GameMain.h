#pragma once

#include "Engine/Base/VString.h"

#include <vector>

inline constexpr int kExitSuccess = 0;
inline constexpr int kExitFailure = -1;  // the shell sees 255

// The life of the program: start-up, frames, shutdown. Gives the exit code.
int RunGame(const std::vector<VString>& arguments);  // those behind the program's name

// The same in parts, for those who run the frames themselves.
bool StartUp(const std::vector<VString>& arguments);  // false after a report: there is nothing to shut down then
void ShutDown();

// Ends the process at once, with everything written: no destructor of a global object runs. A build for leak checkers
// gives the code back instead, to return it from main.
int EndProcess(int exitCode);
