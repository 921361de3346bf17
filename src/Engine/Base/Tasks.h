#pragma once

#include "Engine/Base/Sync.h"

#include <memory>
#include <thread>

class VThreadManager;

enum class VTaskState
{
  NeverScheduled = 0,
  Scheduled = 1,
  InProgress = 2,
  Finished = 3
};

// A job for a worker thread. Its owner must wait for it before deleting it, with WaitForTask.
class VThreadedTask
{
public:
  virtual ~VThreadedTask();
  virtual void Run() = 0;
  virtual void OnFinished() {}  // called on the same worker, before the state becomes finished

  VTaskState GetState() const { return m_State.load(std::memory_order_acquire); }
  bool IsFinished() const { return GetState() == VTaskState::Finished; }

private:
  friend class VThreadManager;
  std::atomic<VTaskState> m_State{VTaskState::NeverScheduled};
};

// The thread pool. Tasks never run inside ScheduleTask. Lower priority numbers run first, equal ones in order.
class VThreadManager
{
public:
  explicit VThreadManager(int workerCount = 0);  // 0 means the processor count minus one, but at least 4
  ~VThreadManager();                             // finishes all scheduled tasks

  void ScheduleTask(VThreadedTask* task, int priority);  // any thread; ignored while the task is queued or running
  // Runs the task itself if no worker has started it; its results are visible afterwards.
  void WaitForTask(VThreadedTask* task);
  void WaitForAllTasks();
  int GetWorkerCount() const;

  // Lockstep makes a run repeatable on any machine. Tasks that the calling thread schedules from now on stay away from
  // the workers: that thread runs them itself, in order, when it waits for them, sleeps or calls RunHeldTasks.
  void SetLockstep(bool isLockstep);
  static bool IsLockstep();  // true only on the thread that called SetLockstep
  void RunHeldTasks();

private:
  struct Impl;
  std::unique_ptr<Impl> m_Impl;
};

namespace Vision
{
VThreadManager* GetThreadManager();  // created on first use
}

// The time that a piece of work may take in one frame. In lockstep it counts steps instead of reading the clock.
class VTimeBudget
{
public:
  explicit VTimeBudget(double seconds);
  bool IsSpent();  // call it after each step

private:
  double m_End;  // in the time of VGetClock
  int m_StepsLeft;
};

// A dedicated thread for work that often blocks.
class VBackgroundThread
{
public:
  explicit VBackgroundThread(const char* name) : m_Name(name) {}
  virtual ~VBackgroundThread();  // derived classes must end and join the thread in their own destructors

  void Start();
  void AskToEnd() { m_EndAsked.store(true, std::memory_order_release); }
  void Join();
  bool IsEndAsked() const { return m_EndAsked.load(std::memory_order_acquire); }

protected:
  virtual void Run() = 0;

private:
  const char* m_Name;
  std::atomic<bool> m_EndAsked{false};
  std::thread m_Thread;
};
