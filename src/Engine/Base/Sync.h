#pragma once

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

inline int VInterlockedIncrement(std::atomic<int>& value)
{
  return ++value;
}  // returns the new value
inline int VInterlockedDecrement(std::atomic<int>& value)
{
  return --value;
}  // returns the new value
inline int VInterlockedExchange(std::atomic<int>& value, int next)
{
  return value.exchange(next);
}  // returns the old value
// Stores next if the value equals comparand. Returns the old value.
int VInterlockedCompareExchange(std::atomic<int>& value, int next, int comparand);

void VSleep(int milliseconds);  // 0 yields; loops that poll a task must call it, or they hang in lockstep
int VGetFreeMemoryMB();         // available physical memory
