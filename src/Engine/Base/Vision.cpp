#include "Engine/Base/Vision.h"

#include "Engine/Base/ConsoleManager.h"
#include "Engine/Base/Timer.h"

#include <atomic>

namespace Vision
{
constinit VisionCallbacks Callbacks;

static std::atomic<IVConsoleManager*> g_ConsoleManager;  // atomic, because any thread may print

IVTimer* GetTimer()
{
  static VFrameTimer timer;
  return &timer;
}

IVConsoleManager* GetConsoleManager()
{
  return g_ConsoleManager.load(std::memory_order_acquire);
}

void SetConsoleManager(IVConsoleManager* manager)
{
  g_ConsoleManager.store(manager, std::memory_order_release);
}
}
