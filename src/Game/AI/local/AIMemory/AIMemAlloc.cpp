/*
 * Registers a console command that prints the AI's byte count, also in whole kilobytes: 5000 bytes
 * show as 4 kb.
 */
#include "Game/AI/local/AIMemory/AIMemAlloc.h"

#include "Game/App/DebugOutput.h"
#include "Game/Console/ConsoleRecord.h"

void RegisterAIMemoryConsole()
{
  new ConsoleCommand("AI_MemInfo", "", [](const ConsoleArgs&) {
    const int bytes = g_AIMemByteCount.load(std::memory_order_relaxed);
    DebugPrint("rough memory usage: %i (%i kb)\n", bytes, bytes / 1024);
  });
}
