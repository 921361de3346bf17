#pragma once

#include <atomic>
#include <cassert>
#include <condition_variable>
#include <mutex>

// A recursive lock.
using VCriticalSection = std::recursive_mutex;
using VLock = std::lock_guard<std::recursive_mutex>;

// Each signal releases one waiting thread. A signal without a waiter is kept for the next one.
class VAutoResetEvent
{
public:
  void Signal();
  void Wait();

private:
  std::mutex m_Mutex;
  std::condition_variable m_Condition;
  bool m_Signalled = false;
};

void VSleep(int milliseconds);  // 0 yields; loops that poll a task must call it, or they hang in lockstep
int VGetFreeMemoryMB();         // available physical memory

// Most classes are for the main thread only. Frequently called functions check it in debug and sanitizer builds.
bool VIsMainThread();
#if defined(VAEL_SANITIZE) || !defined(__OPTIMIZE__)
#define V_ASSERT_MAIN_THREAD() assert(VIsMainThread())
#else
#define V_ASSERT_MAIN_THREAD() static_cast<void>(0)
#endif
