#pragma once

// From here on a crash leaves a note in "crash.txt" in the user folder: the comment below, the signal and where it
// happened. The process then ends with exit code -1.
void InstallCrashHandler();

// Describes what the game is doing: version, mode, scene, language. Null for no mode. No effect before the statistics
// have started.
void SetCrashDumpComment(const char* modeName, const char* sceneName);

void SteamAPI_SetMiniDumpComment(const char* text);  // cut at 1023 bytes
void SteamAPI_WriteMiniDump(unsigned int id);        // leaves a note while the game goes on
