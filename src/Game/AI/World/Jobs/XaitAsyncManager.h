#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Tasks.h"
#include "Engine/Base/VString.h"

#include <atomic>
#include <deque>
#include <memory>

class XaitAsyncManager;

// A job for a worker thread. Whoever wants its results starts it with StartJob, and polls IsDone.
class XaitAsyncTask
{
public:
  virtual ~XaitAsyncTask() = default;
  virtual void Execute() = 0;               // on a worker thread
  virtual bool IsHighPriority() const = 0;  // chooses the queue; the answer must never change
  virtual VString GetName() const = 0;
  virtual void OnCancelled() {}  // on the main thread, possibly while Execute runs

  // Also true, with the results of the constructor, for a job that was still queued when the world ended.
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
  bool isDeferred = false;  // the game's state has held back a start; main thread only
  XaitAsyncQueueTask task{*this};
};

// Runs expensive queries away from the main thread, in two queues that each run one job at a time, in order. Jobs wait
// while no scene is loaded or the loading screen shows. VaelGame owns the manager; call it on the main thread.
class XaitAsyncManager : public IVisCallbackHandler_cl
{
public:
  XaitAsyncManager();
  ~XaitAsyncManager() override;  // ends the jobs as the end of a world does

  void Enqueue(XaitAsyncTask* job);
  void SetRunsAtOnce(bool runsAtOnce) { m_RunsAtOnce = runsAtOnce; }  // jobs are done when Enqueue returns
  void Cancel(XaitAsyncTask* job);  // done or not, the job is deleted in due course; null is fine
  void Skip(XaitAsyncTask& job);    // a job that has not begun is done at once, with the results of the constructor

  void Update();        // once a frame
  void WaitForTasks();  // at the end of the scene update; only waits with async_waitForTask
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;  // the world ends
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

// Holds a job whose results somebody wants. Dropping it cancels the job, done or not.
struct XaitJobCanceller
{
  void operator()(XaitAsyncTask* job) const;
};
template <typename Job>
using XaitJobPtr = std::unique_ptr<Job, XaitJobCanceller>;

void EnqueueJob(XaitAsyncTask& job);  // with the manager of the game
template <typename Job>
[[nodiscard]] XaitJobPtr<Job> StartJob(std::unique_ptr<Job> job)
{
  EnqueueJob(*job);
  return XaitJobPtr<Job>(job.release());
}

void RegisterXaitAsyncConsoleCommands();
