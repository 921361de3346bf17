#pragma once

// Installs signal handlers. They write "crash.txt" in the user folder, with the comment that the functions below set,
// the signal and a backtrace, and end the process with code -1.
void InstallCrashHandler();

// Records version, mode, scene and language for the crash report. The mode may be null. Ignored before StartStatistics.
void SetCrashDumpComment(const char* modeName, const char* sceneName);

void SteamAPI_SetMiniDumpComment(const char* text);  // truncated to 1023 bytes
void SteamAPI_WriteMiniDump(unsigned int id);        // writes a report without ending the game
