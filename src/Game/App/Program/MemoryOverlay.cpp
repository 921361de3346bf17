/*
 * Adds a text with the memory figures to the debug shapes while a console variable is on; the
 * figures are read afresh at each call.
 */
#include "Game/App/Program/MemoryOverlay.h"

#include "Game/Animations/Files/GrannyFileCache.h"
#include "Game/App/Platform/TrackedMemoryManager.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"

static bool g_ShowMemory = false;

void RegisterMemoryOverlayConsole()
{
  new ConsoleBoolVariable(g_ShowMemory, "ShowMemory", "Shows the memory in use");
}

void DrawMemoryOverlay()
{
  constexpr double kBytesPerMegabyte = 1024.0 * 1024.0;
  if (!g_ShowMemory)
    return;
  VString text = FormatString("Granny: %.2f MB", GrannyFileCache::GetGrannyMemoryMB());
  // The block count exists only in TrackedMemoryManager. With any other manager the cast gives
  // null and the text keeps just its Granny line.
  if (const auto* tracked = dynamic_cast<const TrackedMemoryManager*>(GetVMemoryManager()))
    text +=
        FormatString("\nTracked: %.2f MB in %zu blocks",
                     static_cast<double>(tracked->GetAllocatedBytes()) / kBytesPerMegabyte, tracked->GetBlockCount());
  GetDebugPrimitives().AddText2D(text, 10, 40);
}
