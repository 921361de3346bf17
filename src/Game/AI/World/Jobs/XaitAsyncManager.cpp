/*
 * Runs jobs from two queues on worker threads, with one task for each queue, while the main thread
 * adds, cancels and skips them. Enqueue appends a job and schedules the queue's task unless it is
 * busy; the task then takes jobs from the front until none is left. Job lists and flags change
 * hands under the queue's lock. A finished job stays with its owner, who deletes it through
 * Cancel, while a job cancelled earlier is deleted by whoever takes it from the queue or finishes
 * it.
 */
#include "Game/AI/World/Jobs/XaitAsyncManager.h"

#include "Engine/Base/Profiling.h"
#include "Engine/Base/Sync.h"
#include "Engine/Base/Vision.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/World/VaelGame.h"

#include <utility>

static std::vector<XaitAsyncManager*> g_AsyncManagers;
static bool async_waitForTask = false;
static bool async_showJobsOnScreen = false;

void RegisterXaitAsyncConsoleCommands()
{
  new ConsoleBoolVariable(async_waitForTask, "async_waitForTask",
                          "busy-wait for the XaitAsyncTask to finish in the main thread; only useful for displaying "
                          "correct VProfiling timings");
  new ConsoleBoolVariable(async_showJobsOnScreen, "async_showJobsOnScreen",
                          "list all enqueued jobs on the screen on each frame update");
  new ConsoleCommand("Async_ListJobs", "print all enqueued jobs to the console",
                     [](const ConsoleArgs&) { XaitAsyncManager::ListAllJobs(); });
}

// Life

// The queues are drained before the first zone is unloaded, and again for jobs that the unloading has enqueued.
XaitAsyncManager::XaitAsyncManager()
{
  g_AsyncManagers.push_back(this);
  Vision::Callbacks.OnBeforeWorldDeInit.RegisterCallback(this);
  Vision::Callbacks.OnWorldDeInit.RegisterCallback(this);
}

XaitAsyncManager::~XaitAsyncManager()
{
  std::erase(g_AsyncManagers, this);
  for (XaitAsyncQueue& queue : m_Queues)
    DrainQueue(queue);
}

void XaitAsyncManager::OnHandleCallback(IVisCallbackDataObject_cl*)
{
  for (XaitAsyncQueue& queue : m_Queues)
    DrainQueue(queue);
}

void XaitAsyncManager::DrainQueue(XaitAsyncQueue& queue)
{
  {
    // With the list emptied first, the worker finds nothing more after its current job. Jobs that
    // have not begun are marked as done without Execute, or deleted if they were cancelled.
    const VLock lock(queue.lock);
    for (XaitAsyncTask* job : std::exchange(queue.jobs, {}))
      FinishJob(job);
  }
  // Wait without the lock: the worker needs it to finish its job, so holding it here would block
  // both threads for ever.
  Vision::GetThreadManager()->WaitForTask(&queue.task);
  const VLock lock(queue.lock);
  queue.isBusy = false;
}

// Main thread

void XaitAsyncManager::Enqueue(XaitAsyncTask* job)
{
  V_ASSERT_MAIN_THREAD();
  job->m_EnqueueFrame = VaelGame::Get()->GetFrameCounter();
  XaitAsyncQueue& queue = GetQueue(*job);
  if (m_RunsAtOnce)
  {
    job->Execute();
    return FinishJob(job);
  }
  {
    const VLock lock(queue.lock);
    queue.jobs.push_back(job);
    // A busy task reaches the new job by itself, because it clears isBusy under this lock and only
    // when the list is empty.
    if (queue.isBusy)
      return;
  }
  KickQueue(queue);
}

void XaitAsyncManager::Cancel(XaitAsyncTask* job)
{
  V_ASSERT_MAIN_THREAD();
  if (!job)
    return;
  // Without the lock, the worker could finish the job between the test and the setting of the
  // flag, and nobody would delete it. OnCancelled also runs under the lock, so a slow one holds up
  // the worker.
  const VLock lock(GetQueue(*job).lock);
  if (job->IsDone())
  {
    delete job;
    return;
  }
  job->m_IsCancelled = true;
  job->OnCancelled();
}

void EnqueueJob(XaitAsyncTask& job)
{
  VaelGame::Get()->GetAsyncManager().Enqueue(&job);
}

void XaitJobCanceller::operator()(XaitAsyncTask* job) const
{
  if (VaelGame* game = VaelGame::Get())
    game->GetAsyncManager().Cancel(job);
}

void XaitAsyncManager::Skip(XaitAsyncTask& job)
{
  XaitAsyncQueue& queue = GetQueue(job);
  const VLock lock(queue.lock);
  // A running job has left the list already, so nothing is erased and it goes on undisturbed.
  if (std::erase(queue.jobs, &job) > 0)
    FinishJob(&job);
}

void XaitAsyncManager::KickQueue(XaitAsyncQueue& queue)
{
  constexpr int kHighPriority = 4, kLowPriority = 6;
  queue.isDeferred = !GetVaelApp()->MayStartJobs();
  if (queue.isDeferred)
    return;
  Vision::GetThreadManager()->WaitForTask(&queue.task);  // The task may have emptied the queue but not returned yet
  const VLock lock(queue.lock);
  // Skip or DrainQueue may have emptied the list while the start was deferred, and front() below
  // needs a job.
  if (queue.jobs.empty())
    return;
  queue.isBusy = true;
  Vision::GetThreadManager()->ScheduleTask(&queue.task,
                                           queue.jobs.front()->IsHighPriority() ? kHighPriority : kLowPriority);
}

void XaitAsyncManager::Update()
{
  for (XaitAsyncQueue& queue : m_Queues)
  {
    if (queue.isDeferred)
      KickQueue(queue);
  }
  if (!async_showJobsOnScreen)
    return;
  ShowQueue(m_Queues[0], 10);
  ShowQueue(m_Queues[1], 500);
}

void XaitAsyncManager::WaitForTasks()
{
  static const int element = GetProfilingElementId(kNoProfilingElement, "XaitAsyncManager::WaitForTasks");
  const VProfilingScope profiling(element);
  if (!async_waitForTask)
    return;
  for (XaitAsyncQueue& queue : m_Queues)
    Vision::GetThreadManager()->WaitForTask(&queue.task);
}

// Worker threads

void XaitAsyncQueueTask::Run()
{
  while (XaitAsyncTask* job = XaitAsyncManager::PopNextJob(m_Queue))
  {
    // Execute runs without the lock, so the main thread can add and cancel jobs meanwhile.
    job->Execute();
    const VLock lock(m_Queue.lock);
    XaitAsyncManager::FinishJob(job);
  }
}

XaitAsyncTask* XaitAsyncManager::PopNextJob(XaitAsyncQueue& queue)
{
  const VLock lock(queue.lock);
  while (!queue.jobs.empty())
  {
    XaitAsyncTask* job = queue.jobs.front();
    queue.jobs.pop_front();
    if (!job->m_IsCancelled)
      return job;
    delete job;
  }
  queue.isBusy = false;
  return nullptr;
}

// The caller must hold the lock of the job's queue.
void XaitAsyncManager::FinishJob(XaitAsyncTask* job)
{
  // The release store pairs with the acquire load in IsDone: whoever sees the flag also sees the
  // results that Execute has written.
  if (job->m_IsCancelled)
    delete job;
  else
    job->m_IsDone.store(true, std::memory_order_release);
}

// Listings

VString XaitAsyncManager::DescribeJob(const XaitAsyncTask& job)
{
  // A path job from frame 1234 reads "[  1234] SearchXaitPathJob".
  return FormatString("[%6i] %s\n", job.m_EnqueueFrame, job.GetName().AsChar());
}

void XaitAsyncManager::ShowQueue(XaitAsyncQueue& queue, int x)
{
  constexpr VColorRef kGreen(0, 255, 0);
  constexpr int kLineHeight = 16;
  const VLock lock(queue.lock);
  int y = 10;
  GetDebugPrimitives().AddText2D(FormatString("=== XaitAsyncManager job queue @%p (%u jobs in queue) ===\n",
                                              static_cast<void*>(&queue), static_cast<unsigned int>(queue.jobs.size())),
                                 x, y, kGreen);
  // The lock keeps the worker from deleting a job while it is described. y grows before each line
  // is drawn, so the title stands at 10 and the jobs at 26, 42 and so on.
  for (const XaitAsyncTask* job : queue.jobs)
    GetDebugPrimitives().AddText2D(DescribeJob(*job), x, y += kLineHeight, kGreen);
}

void XaitAsyncManager::ListAllJobs()
{
  for (XaitAsyncManager* manager : g_AsyncManagers)
  {
    for (XaitAsyncQueue& queue : manager->m_Queues)
    {
      const VLock lock(queue.lock);
      DebugPrint("=== XaitAsyncManager @%p (%u jobs in queue) ===\n", static_cast<void*>(manager),
                 static_cast<unsigned int>(queue.jobs.size()));
      for (const XaitAsyncTask* job : queue.jobs)
        DebugPrint("%s", DescribeJob(*job).AsChar());
    }
  }
}
