/*
 * Helpers for threads and the system: an event that lets one waiter through per signal, a test for
 * the main thread, a sleep that first runs the tasks held in lockstep, and a query for available
 * memory.
 */
#include "Engine/Base/Sync.h"

#include "Engine/Base/Tasks.h"

#include <chrono>
#include <fstream>
#include <string>
#include <thread>

void VAutoResetEvent::Signal()
{
  {
    std::lock_guard lock(m_Mutex);
    m_Signalled = true;
  }
  m_Condition.notify_one();
}

void VAutoResetEvent::Wait()
{
  std::unique_lock lock(m_Mutex);
  m_Condition.wait(lock, [this] { return m_Signalled; });
  // Clearing the flag under the lock keeps a second waiter from using the same signal.
  m_Signalled = false;
}

bool VIsMainThread()
{
  static const std::thread::id mainThread = std::this_thread::get_id();  // the first call is made below
  return std::this_thread::get_id() == mainThread;
}

// Makes the first call during static initialization, before other threads could record their id
// instead.
[[maybe_unused]] static const bool g_IsMainThreadKnown = VIsMainThread();

void VSleep(int milliseconds)
{
  if (VThreadManager::IsLockstep())
    Vision::GetThreadManager()->RunHeldTasks();
  if (milliseconds > 0)
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
  else
    std::this_thread::yield();
}

int VGetFreeMemoryMB()
{
  std::ifstream file("/proc/meminfo");
  std::string name;
  long kilobytes = 0;
  while (file >> name >> kilobytes)
  {
    if (name == "MemAvailable:")
      return static_cast<int>(kilobytes / 1024);
    file.ignore(256, '\n');
  }
  return 0;
}
