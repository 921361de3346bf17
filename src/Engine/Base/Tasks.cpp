#include "Engine/Base/Tasks.h"

#include "Engine/Base/Assert.h"
#include "Engine/Base/Error.h"
#include "Engine/Base/Timer.h"

#include <algorithm>
#include <chrono>
#include <map>
#include <string>
#include <system_error>
#include <utility>
#include <vector>

#include <pthread.h>

constexpr int kMinWorkerCount = 4;  // needed because some tasks occupy their worker for a long time
constexpr auto kAlertTime = std::chrono::microseconds(50);  // roughly the time that it takes to wake a sleeping thread

static thread_local bool t_IsLockstep = false;

// Polls the condition for a short time, because most waits end at once. It doesn't yield, which would cost milliseconds
// on a busy machine.
template <typename Condition>
static void AwaitBriefly(Condition condition)
{
  const auto end = std::chrono::steady_clock::now() + kAlertTime;
  while (!condition() && std::chrono::steady_clock::now() < end)
  {}
}

static void NameThisThread(const char* name)
{
  constexpr size_t kMaxLength = 15;
  pthread_setname_np(pthread_self(), std::string(name).substr(0, kMaxLength).c_str());
}

VThreadedTask::~VThreadedTask()
{
  V_ASSERT(GetState() == VTaskState::NeverScheduled || IsFinished());
}

struct VThreadManager::Impl
{
  using Queue = std::multimap<int, VThreadedTask*>;  // sorted by priority, then in the order of scheduling

  void Work();
  void StayAlert(std::unique_lock<std::mutex>& lock);
  VThreadedTask* Take(Queue& from, Queue::iterator entry);  // the caller must hold the lock
  bool RunIfQueued(Queue& from, VThreadedTask* task);       // null stands for the most urgent task
  void Execute(VThreadedTask* task);

  std::mutex mutex;
  std::condition_variable taskScheduled;
  std::condition_variable taskFinished;
  Queue queue;
  Queue held;                     // tasks for the thread that is in lockstep
  std::atomic<int> queueSize{0};  // the queue's size, readable without the lock
  int alertCount = 0;             // workers that are polling for the next task and need not be woken
  int runningCount = 0;
  bool isEnding = false;
  std::vector<std::thread> workers;
};

VThreadedTask* VThreadManager::Impl::Take(Queue& from, Queue::iterator entry)
{
  VThreadedTask* task = entry->second;
  from.erase(entry);
  queueSize = static_cast<int>(queue.size());
  ++runningCount;
  task->m_State.store(VTaskState::InProgress, std::memory_order_release);
  return task;
}

bool VThreadManager::Impl::RunIfQueued(Queue& from, VThreadedTask* task)
{
  std::unique_lock lock(mutex);
  const auto entry = task ? std::ranges::find(from, task, &Queue::value_type::second) : from.begin();
  if (entry == from.end())
    return false;
  task = Take(from, entry);
  lock.unlock();
  Execute(task);
  return true;
}

void VThreadManager::Impl::Execute(VThreadedTask* task)
{
  task->Run();
  task->OnFinished();
  {
    std::lock_guard lock(mutex);
    --runningCount;
    // From here on, the task's owner may delete it.
    task->m_State.store(VTaskState::Finished, std::memory_order_release);
  }
  taskFinished.notify_all();
}

void VThreadManager::Impl::StayAlert(std::unique_lock<std::mutex>& lock)
{
  ++alertCount;
  lock.unlock();
  AwaitBriefly([this] { return queueSize > 0; });
  lock.lock();
  --alertCount;
}

void VThreadManager::Impl::Work()
{
  NameThisThread("Worker");
  std::unique_lock lock(mutex);
  while (true)
  {
    StayAlert(lock);
    taskScheduled.wait(lock, [this] { return isEnding || !queue.empty(); });
    if (queue.empty())
      return;
    VThreadedTask* task = Take(queue, queue.begin());
    lock.unlock();
    Execute(task);
    lock.lock();
  }
}

template <typename... Arguments>
static std::thread StartThread(Arguments&&... arguments)
{
  try
  {
    return std::thread(std::forward<Arguments>(arguments)...);
  }
  catch (const std::system_error&)
  {
    VisError_cl::FatalError(
        "The system lets the game start no more threads. Close other programs, or raise the limit.");
  }
}

VThreadManager::VThreadManager(int workerCount) : m_Impl(std::make_unique<Impl>())
{
  const int processorCount = static_cast<int>(std::thread::hardware_concurrency());
  const int count = workerCount > 0 ? workerCount : std::max(processorCount - 1, kMinWorkerCount);
  for (int i = 0; i < count; ++i)
    m_Impl->workers.push_back(StartThread(&Impl::Work, m_Impl.get()));
}

VThreadManager::~VThreadManager()
{
  {
    std::lock_guard lock(m_Impl->mutex);
    m_Impl->isEnding = true;
  }
  m_Impl->taskScheduled.notify_all();
  for (std::thread& worker : m_Impl->workers)
    worker.join();
}

void VThreadManager::ScheduleTask(VThreadedTask* task, int priority)
{
  {
    std::lock_guard lock(m_Impl->mutex);
    const VTaskState state = task->GetState();
    if (state == VTaskState::Scheduled || state == VTaskState::InProgress)
      return;
    task->m_State.store(VTaskState::Scheduled, std::memory_order_release);
    (t_IsLockstep ? m_Impl->held : m_Impl->queue).emplace(priority, task);
    if (t_IsLockstep || ++m_Impl->queueSize <= m_Impl->alertCount)
      return;
  }
  m_Impl->taskScheduled.notify_one();
}

void VThreadManager::WaitForTask(VThreadedTask* task)
{
  if (m_Impl->RunIfQueued(m_Impl->queue, task) || (t_IsLockstep && m_Impl->RunIfQueued(m_Impl->held, task)))
    return;
  const auto isOver = [task] { return task->GetState() != VTaskState::InProgress; };
  AwaitBriefly(isOver);
  std::unique_lock lock(m_Impl->mutex);
  m_Impl->taskFinished.wait(lock, isOver);
}

void VThreadManager::WaitForAllTasks()
{
  RunHeldTasks();
  while (m_Impl->RunIfQueued(m_Impl->queue, nullptr))
  {}
  std::unique_lock lock(m_Impl->mutex);
  m_Impl->taskFinished.wait(lock, [this] { return m_Impl->runningCount == 0; });
}

void VThreadManager::SetLockstep(bool isLockstep)
{
  RunHeldTasks();
  t_IsLockstep = isLockstep;
}

bool VThreadManager::IsLockstep()
{
  return t_IsLockstep;
}

void VThreadManager::RunHeldTasks()
{
  while (t_IsLockstep && m_Impl->RunIfQueued(m_Impl->held, nullptr))
  {}
}

int VThreadManager::GetWorkerCount() const
{
  return static_cast<int>(m_Impl->workers.size());
}

namespace Vision
{
VThreadManager* GetThreadManager()
{
  static VThreadManager manager;
  return &manager;
}
}

VTimeBudget::VTimeBudget(double seconds) : m_End(VGetClock() + seconds)
{
  constexpr double kStepsPerSecond = 50000.0;  // roughly how many loading steps the objects of a zone take per second
  m_StepsLeft = static_cast<int>(std::min(seconds * kStepsPerSecond, 1e9));
}

bool VTimeBudget::IsSpent()
{
  return t_IsLockstep ? --m_StepsLeft <= 0 : VGetClock() >= m_End;
}

VBackgroundThread::~VBackgroundThread()
{
  V_ASSERT(!m_Thread.joinable());  // it would run on in a derived class that is gone
  AskToEnd();
  Join();
}

void VBackgroundThread::Start()
{
  Join();
  m_EndAsked.store(false, std::memory_order_release);
  m_Thread = StartThread([this] {
    NameThisThread(m_Name);
    Run();
  });
}

void VBackgroundThread::Join()
{
  if (m_Thread.joinable())
    m_Thread.join();
}
