#pragma once

#include "Engine/Base/Assert.h"

#include <atomic>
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

bool VIsMainThread();
#define V_ASSERT_MAIN_THREAD() V_ASSERT(VIsMainThread())  // most classes are for the main thread only
