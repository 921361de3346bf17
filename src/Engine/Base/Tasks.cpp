#include "Engine/Base/Tasks.h"

#include <algorithm>
#include <chrono>
#include <map>
#include <string>
#include <vector>

#include <pthread.h>

constexpr int kMinWorkerCount = 4;                          // some tasks hold their worker for long
constexpr auto kAlertTime = std::chrono::microseconds(50);  // waking a sleeping thread takes about as long

// Looks again and again for a short while, for what mostly comes at once. It doesn't yield: on a busy machine that
// would cost the processor for milliseconds.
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

struct VThreadManager::Impl
{
  using Queue = std::multimap<int, VThreadedTask*>;  // by priority, equal ones in the order of scheduling

  void Work();
  void StayAlert(std::unique_lock<std::mutex>& lock);
  VThreadedTask* Take(Queue::iterator place);  // the lock is held
  void Execute(VThreadedTask* task);

  std::mutex mutex;
  std::condition_variable taskScheduled;
  std::condition_variable taskFinished;
  Queue queue;
  std::atomic<int> queueSize{0};  // for a look without the lock
  int alertCount = 0;             // workers that take the next task without being woken
  int runningCount = 0;
  bool isEnding = false;
  std::vector<std::thread> workers;
};

VThreadedTask* VThreadManager::Impl::Take(Queue::iterator place)
{
  VThreadedTask* task = place->second;
  queue.erase(place);
  --queueSize;
  ++runningCount;
  task->m_State.store(VTaskState::InProgress, std::memory_order_release);
  return task;
}

void VThreadManager::Impl::Execute(VThreadedTask* task)
{
  task->Run();
  task->OnFinished();
  {
    std::lock_guard lock(mutex);
    --runningCount;
    task->m_State.store(VTaskState::Finished, std::memory_order_release);  // from here on its owner may delete it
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
    VThreadedTask* task = Take(queue.begin());
    lock.unlock();
    Execute(task);
    lock.lock();
  }
}

VThreadManager::VThreadManager(int workerCount) : m_Impl(std::make_unique<Impl>())
{
  const int processorCount = static_cast<int>(std::thread::hardware_concurrency());
  const int count = workerCount > 0 ? workerCount : std::max(processorCount - 1, kMinWorkerCount);
  for (int i = 0; i < count; ++i)
    m_Impl->workers.emplace_back(&Impl::Work, m_Impl.get());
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
    m_Impl->queue.emplace(priority, task);
    if (++m_Impl->queueSize <= m_Impl->alertCount)
      return;
  }
  m_Impl->taskScheduled.notify_one();
}

void VThreadManager::WaitForTask(VThreadedTask* task)
{
  std::unique_lock lock(m_Impl->mutex);
  const auto place = std::ranges::find(m_Impl->queue, task, &Impl::Queue::value_type::second);
  if (place != m_Impl->queue.end())
  {
    m_Impl->Take(place);
    lock.unlock();
    m_Impl->Execute(task);
    return;
  }
  lock.unlock();
  AwaitBriefly([task] { return task->GetState() != VTaskState::InProgress; });
  lock.lock();
  m_Impl->taskFinished.wait(lock, [task] { return task->GetState() != VTaskState::InProgress; });
}

void VThreadManager::WaitForAllTasks()
{
  std::unique_lock lock(m_Impl->mutex);
  while (!m_Impl->queue.empty())
  {
    VThreadedTask* task = m_Impl->Take(m_Impl->queue.begin());
    lock.unlock();
    m_Impl->Execute(task);
    lock.lock();
  }
  m_Impl->taskFinished.wait(lock, [this] { return m_Impl->runningCount == 0; });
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

VBackgroundThread::~VBackgroundThread()
{
  AskToEnd();
  Join();
}

void VBackgroundThread::Start()
{
  Join();
  m_EndAsked.store(false, std::memory_order_release);
  m_Thread = std::thread([this] {
    NameThisThread(m_Name);
    Run();
  });
}

void VBackgroundThread::Join()
{
  if (m_Thread.joinable())
    m_Thread.join();
}
