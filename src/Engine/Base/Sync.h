#pragma once

#include <atomic>
#include <condition_variable>
#include <mutex>

// A lock that its holder may take again.
using VCriticalSection = std::recursive_mutex;
using VLock = std::lock_guard<std::recursive_mutex>;

// Lets one waiting thread through for each signal; a signal without waiters is kept for the next one.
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
}  // the new value
inline int VInterlockedDecrement(std::atomic<int>& value)
{
  return --value;
}  // the new value
inline int VInterlockedExchange(std::atomic<int>& value, int next)
{
  return value.exchange(next);
}  // the old value
// Stores next when the value equals comparand; gives the old value.
int VInterlockedCompareExchange(std::atomic<int>& value, int next, int comparand);

void VSleep(int milliseconds);  // 0 yields; loops that poll a task must call it, or they hang in lockstep
int VGetFreeMemoryMB();         // physical memory that programs could still take
