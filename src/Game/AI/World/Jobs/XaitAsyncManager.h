#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Tasks.h"
#include "Engine/Base/VString.h"

#include <atomic>
#include <deque>
#include <memory>

class XaitAsyncManager;

// A job for a worker thread. Start it with StartJob and poll IsDone before you read its results.
class XaitAsyncTask
{
public:
  virtual ~XaitAsyncTask() = default;
  virtual void Execute() = 0;               // runs on a worker thread
  virtual bool IsHighPriority() const = 0;  // chooses the queue; the answer must never change
  virtual VString GetName() const = 0;
  virtual void OnCancelled() {}  // called on the main thread, possibly while Execute is running

  // Also true for a job that was still queued when the world ended. Such a job has the results that its constructor has
  // set.
  bool IsDone() const { return m_IsDone.load(std::memory_order_acquire); }

private:
  friend class XaitAsyncManager;
  friend class XaitAsyncQueueTask;
  std::atomic<bool> m_IsDone{false};
  bool m_IsCancelled = false;
  int32_t m_EnqueueFrame = 0;
};

struct XaitAsyncQueue;

// Runs the jobs of one queue until it is empty.
class XaitAsyncQueueTask : public VThreadedTask
{
public:
  explicit XaitAsyncQueueTask(XaitAsyncQueue& queue) : m_Queue(queue) {}
  void Run() override;

private:
  XaitAsyncQueue& m_Queue;
};

struct XaitAsyncQueue
{
  VCriticalSection lock;  // guards the jobs, their flags and isBusy
  std::deque<XaitAsyncTask*> jobs;
  bool isBusy = false;      // the task is scheduled or running
  bool isDeferred = false;  // the start was postponed because the game may not run jobs at the moment; main thread only
  XaitAsyncQueueTask task{*this};
};

// Runs expensive queries outside the main thread. Each of its two queues runs one job at a time, in order. Jobs wait
// while no scene is loaded or the loading screen shows. VaelGame owns the manager. Main thread only.
class XaitAsyncManager : public IVisCallbackHandler_cl
{
public:
  XaitAsyncManager();
  ~XaitAsyncManager() override;  // ends the jobs as OnHandleCallback does at the end of a world

  void Enqueue(XaitAsyncTask* job);
  void SetRunsAtOnce(bool runsAtOnce) { m_RunsAtOnce = runsAtOnce; }  // if set, jobs are done when Enqueue returns
  void Cancel(XaitAsyncTask* job);  // deletes the job, or lets the worker delete it if it is running; ignores null
  // Marks a job that has not begun as done, with the results that its constructor has set.
  void Skip(XaitAsyncTask& job);

  void Update();        // called once a frame
  void WaitForTasks();  // called at the end of the scene update; only waits while async_waitForTask is set
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;  // called when the world ends
  static void ListAllJobs();

private:
  friend class XaitAsyncQueueTask;
  XaitAsyncQueue& GetQueue(const XaitAsyncTask& job) { return m_Queues[job.IsHighPriority() ? 0 : 1]; }
  static void KickQueue(XaitAsyncQueue& queue);
  static XaitAsyncTask* PopNextJob(XaitAsyncQueue& queue);
  static void FinishJob(XaitAsyncTask* job);
  static void DrainQueue(XaitAsyncQueue& queue);
  static void ShowQueue(XaitAsyncQueue& queue, int x);
  static VString DescribeJob(const XaitAsyncTask& job);

  bool m_RunsAtOnce = false;
  XaitAsyncQueue m_Queues[2];  // high priority, low priority
};

// Deleter that cancels the job, whether it is done or not.
struct XaitJobCanceller
{
  void operator()(XaitAsyncTask* job) const;
};
template <typename Job>
using XaitJobPtr = std::unique_ptr<Job, XaitJobCanceller>;

void EnqueueJob(XaitAsyncTask& job);  // adds the job to the game's manager
template <typename Job>
[[nodiscard]] XaitJobPtr<Job> StartJob(std::unique_ptr<Job> job)
{
  EnqueueJob(*job);
  return XaitJobPtr<Job>(job.release());
}

void RegisterXaitAsyncConsoleCommands();
