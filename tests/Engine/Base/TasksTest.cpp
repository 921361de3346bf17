/*
 * Tests a thread manager that runs tasks by priority on workers, on the thread that waits, or in
 * lockstep only on request. The fixture keeps its single worker busy with a blocking task, so that
 * a test can fill the queue before anything in it runs. Tasks are owned by the tests and must
 * outlive their run, since the manager is given only pointers.
 */
#include "Engine/Base/Tasks.h"

#include <functional>
#include <list>
#include <string>

#include <gtest/gtest.h>

namespace
{
class Task : public VThreadedTask
{
public:
  explicit Task(std::function<void()> work) : m_Work(std::move(work)) {}
  void Run() override { m_Work(); }
  // Called while the state is still InProgress, as the first fixture test checks.
  void OnFinished() override { m_StateAtEnd = GetState(); }

  VTaskState m_StateAtEnd = VTaskState::NeverScheduled;

private:
  std::function<void()> m_Work;
};

class TasksTest : public testing::Test
{
protected:
  TasksTest() { m_Manager.ScheduleTask(&m_Blocker, 0); }
  ~TasksTest() override { Unblock(); }

  void BlockWorker()
  {
    // Without this wait, the worker could still take another task with a higher claim than the
    // blocker's.
    while (m_Blocker.GetState() != VTaskState::InProgress)
      VSleep(0);
  }
  void Unblock() { m_MayGoOn = true; }

  std::atomic<bool> m_MayGoOn{false};
  Task m_Blocker{[this] {
    while (!m_MayGoOn)
      VSleep(0);
  }};
  // Declared last and so destroyed first, while the blocker and its flag still exist for the
  // worker.
  VThreadManager m_Manager{1};
};
}

TEST_F(TasksTest, TasksRunByPriorityThenInOrder)
{
  BlockWorker();
  std::string order;
  // A list keeps its elements in place as it grows, so the pointers given to the manager stay
  // valid.
  std::list<Task> tasks;
  const auto schedule = [&](char name, int priority) {
    m_Manager.ScheduleTask(&tasks.emplace_back([&order, name] { order += name; }), priority);
  };
  schedule('d', 6);
  schedule('b', 4);
  schedule('a', 1);
  schedule('c', 4);
  m_Manager.ScheduleTask(&tasks.back(), 0);  // no effect, because the task is already waiting
  Unblock();
  // The first task, 'd', has the weakest priority and runs last. Polling leaves all the work to
  // the worker, whereas WaitForTask could run 'd' here ahead of the others.
  while (!tasks.front().IsFinished())
    VSleep(0);
  EXPECT_EQ(order, "abcd");
  EXPECT_EQ(tasks.front().m_StateAtEnd, VTaskState::InProgress);
}

TEST_F(TasksTest, AWaitRunsWhatNoWorkerHasTaken)
{
  BlockWorker();
  std::thread::id runner;
  Task task([&] { runner = std::this_thread::get_id(); });
  m_Manager.WaitForTask(&task);  // the task has never been scheduled
  EXPECT_EQ(task.GetState(), VTaskState::NeverScheduled);

  m_Manager.ScheduleTask(&task, 5);
  // The only worker is blocked, so the waiting thread has to run the task itself.
  m_Manager.WaitForTask(&task);
  EXPECT_EQ(runner, std::this_thread::get_id());

  Unblock();
  m_Manager.WaitForTask(&m_Blocker);
  EXPECT_TRUE(m_Blocker.IsFinished());
}

TEST(ThreadManagerTest, FinishedTasksMayBeScheduledAgainFromAnyThread)
{
  VThreadManager manager;
  EXPECT_GE(manager.GetWorkerCount(), 4);
  constexpr int kRounds = 2000;
  int total = 0;  // written by the thread that runs the inner task
  Task inner([&] { ++total; });
  Task outer([&] {
    manager.ScheduleTask(&inner, 2);
    // A wait inside a task cannot starve, because the waiting worker runs the inner task if no
    // other has taken it.
    manager.WaitForTask(&inner);
  });
  for (int i = 0; i < kRounds; ++i)
  {
    manager.ScheduleTask(&outer, 1);
    if (i % 2)
      manager.WaitForTask(&outer);
    else
      manager.WaitForAllTasks();
    ASSERT_TRUE(outer.IsFinished());
  }
  EXPECT_EQ(total, kRounds);
}

TEST(LockstepTest, TasksRunOnlyWhenAskedForAndInOrder)
{
  VThreadManager manager(2);
  manager.SetLockstep(true);
  std::string order;
  Task late([&] { order += 'c'; });
  Task urgent([&] { order += 'b'; });
  Task awaited([&] { order += 'a'; });
  manager.ScheduleTask(&late, 5);
  manager.ScheduleTask(&urgent, 1);
  manager.ScheduleTask(&awaited, 9);
  std::this_thread::sleep_for(std::chrono::milliseconds(20));  // enough time for a worker to take a task
  // Runs the awaited task alone, although the others have lower numbers and would come before it
  // in the queue.
  manager.WaitForTask(&awaited);
  EXPECT_EQ(order, "a");
  manager.RunHeldTasks();
  EXPECT_EQ(order, "abc");
  manager.SetLockstep(false);
}
