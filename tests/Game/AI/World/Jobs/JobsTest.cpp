/*
 * Checks the background queues and the path searches that run on them. Jobs write their start,
 * deletion and cancellation into a shared log, and the tests compare its text with the expected
 * order. A job is created with new, handed to Enqueue and given back through Cancel, which also
 * has to be called for a finished job, because that is what gets it deleted. Semaphores hold a job
 * in the middle of its work, so that the tests don't depend on the speed of the threads.
 */
#include "Engine/Scene/Path.h"
#include "Game/AI/World/Jobs/NavMeshPath.h"
#include "tests/Support/GameTest.h"
#include "tests/Support/PhysicsScenery.h"

#include <semaphore>

namespace
{
// The events of a test's jobs in their order: "a" ran, "~a" was deleted, "!a" was cancelled.
class JobLog
{
public:
  void Add(const std::string& entry)
  {
    // Jobs write from worker threads while the test reads from its own, so both sides take the
    // lock.
    const VLock lock(m_Lock);
    m_Text += entry + " ";
  }
  std::string Take()
  {
    const VLock lock(m_Lock);
    // Taking the text also empties the log, so the next check covers just what happened since.
    return std::exchange(m_Text, "");
  }

private:
  VCriticalSection m_Lock;
  std::string m_Text;
};

class LoggedJob : public XaitAsyncTask
{
public:
  LoggedJob(JobLog& log, const char* name, bool isHighPriority) : m_Log(log), m_Name(name), m_IsHigh(isHighPriority) {}
  // The destructor still writes to the log, so the log must outlive the job.
  ~LoggedJob() override { m_Log.Add("~" + m_Name); }
  void Execute() override
  {
    // The hook runs before the name is logged. A job that waits in it therefore shows up in the
    // log after its release, not at its start.
    if (m_OnExecute)
      m_OnExecute();
    m_Log.Add(m_Name);
  }
  bool IsHighPriority() const override { return m_IsHigh; }
  VString GetName() const override { return m_Name.c_str(); }
  void OnCancelled() override { m_Log.Add("!" + m_Name); }

  std::function<void()> m_OnExecute;

private:
  JobLog& m_Log;
  const std::string m_Name;
  const bool m_IsHigh;
};
}

class JobsTest : public GameTest
{
protected:
  XaitAsyncManager& GetJobs() { return GetGame().GetAsyncManager(); }

  LoggedJob* Enqueue(const char* name, bool isHighPriority = true)
  {
    auto* job = new LoggedJob(m_Log, name, isHighPriority);
    GetJobs().Enqueue(job);
    return job;
  }
  // Returns once the job runs. The job continues until m_Gate is released.
  LoggedJob* StartBlockingJob(const char* name)
  {
    auto* job = new LoggedJob(m_Log, name, true);
    // The hook must be in place before the job is queued, since a worker may pick it up at once.
    job->m_OnExecute = [this] {
      m_Started.release();
      m_Gate.acquire();
    };
    GetJobs().Enqueue(job);
    // Without this wait the job might still be in the queue when the test goes on, and a
    // cancellation would then meet a job that hasn't begun.
    m_Started.acquire();
    return job;
  }
  // Loads a scene that consists of a navigation mesh. The loading screen is still visible.
  void LoadScene()
  {
    const std::vector<uint8_t> mesh = WriteNavMeshFile(PhysicsScenery::MakeFlatNavMesh({0, 0, 0}, {1000, 1000, 0}));
    m_Data.Write("Test/Flat.nav", {reinterpret_cast<const char*>(mesh.data()), mesh.size()});
    m_Data.Write("Test/Flat.xml", "<Scene version='1'/>");
    GetApp().m_NextScene = "Test/Flat";
    GetApp().PerformSceneChange();
    ASSERT_TRUE(GetApp().IsLoadingScreenShowing());
    ASSERT_TRUE(GetSceneNavMesh());
  }
  static void Await(const XaitAsyncTask* job)
  {
    // The job must not have been cancelled before, as it could be deleted while it is polled here.
    while (!job->IsDone())
      VSleep(1);
  }

  JobLog m_Log;
  std::binary_semaphore m_Started{0};
  std::binary_semaphore m_Gate{0};
};

TEST_F(JobsTest, AQueueRunsItsJobsInOrderBesideTheOtherQueue)
{
  // The elements of a braced list are evaluated from left to right, so "a" blocks its queue before
  // the others are added. The low job can finish meanwhile because it is in the other queue.
  LoggedJob* jobs[] = {StartBlockingJob("a"), Enqueue("b"), Enqueue("c"), Enqueue("low", false)};
  Await(jobs[3]);
  EXPECT_EQ(m_Log.Take(), "low ");
  m_Gate.release();
  Await(jobs[2]);
  for (LoggedJob* job : jobs)
    GetJobs().Cancel(job);
  GetJobs().Cancel(nullptr);
  EXPECT_EQ(m_Log.Take(), "a b c ~a ~b ~c ~low ");
}

TEST_F(JobsTest, ACancelledJobIsDeletedOnceAndRunsOnlyIfItHadBegun)
{
  LoggedJob *running = StartBlockingJob("a"), *queued = Enqueue("b"), *last = Enqueue("c");
  // The running job is told of the cancellation at once but deleted after it has ended. The queued
  // one is deleted without having run.
  GetJobs().Cancel(running);
  GetJobs().Cancel(queued);
  // The gate has to open before the frames that wait for tasks: "c" is behind "a" in the same
  // queue and would never finish otherwise.
  m_Gate.release();
  ExecuteCommandLine("async_waitForTask 1");
  RunFrames();
  ExecuteCommandLine("async_waitForTask 0");
  EXPECT_TRUE(last->IsDone());
  GetJobs().Cancel(last);
  EXPECT_EQ(m_Log.Take(), "!a !b a ~a ~b c ~c ");
}

TEST_F(JobsTest, JobsWaitForTheEndOfTheLoadingScreen)
{
  LoadScene();
  LoggedJob* job = Enqueue("a");
  GetJobs().Update();
  // After this wait a job that had been handed to a worker would be done. That it isn't shows that
  // the manager still holds it back.
  Vision::GetThreadManager()->WaitForAllTasks();
  EXPECT_FALSE(job->IsDone());
  RunSeconds(1.0f);
  Await(job);
  GetJobs().Cancel(job);
}

TEST_F(JobsTest, TheEndOfTheWorldFinishesWaitingJobsWithoutRunningThem)
{
  LoadScene();
  // The loading screen keeps this search from starting. The end of the scene marks it as done
  // without a path and with the highest cost, but its owner still has to give it back.
  auto* search = new SearchXaitPathJob({10, 10, 0}, {900, 900, 0}, 300);
  GetJobs().Enqueue(search);
  GetJobs().Cancel(Enqueue("a"));
  GetApp().UnloadScene();
  EXPECT_EQ(m_Log.Take(), "!a ~a ");
  EXPECT_FALSE(GetSceneNavMesh());
  EXPECT_TRUE(search->IsDone());
  EXPECT_FALSE(search->IsFound());
  EXPECT_EQ(search->GetPathCost(), FLT_MAX);
  GetJobs().Cancel(search);

  // A second scene shows that the manager accepts and runs jobs again after the unloading.
  LoadScene();
  RunSeconds(1.0f);
  LoggedJob* later = Enqueue("b");
  Await(later);
  GetJobs().Cancel(later);
}

TEST_F(JobsTest, ManySearchesSurviveBeingCancelledAtAnyMoment)
{
  PhysicsScenery::AddFlatNavMesh({0, 0, 0}, {2000, 2000, 0});
  std::deque<SearchXaitPathJob*> jobs;
  for (int i = 0; i < 300; ++i)
  {
    GetJobs().Enqueue(jobs.emplace_back(new SearchXaitPathJob({10, 10, 0}, {1900, 1500, 0}, 300)));
    // The same search on the test's thread, at the same time as those in the background, so both
    // use the navigation mesh together.
    EXPECT_TRUE(SearchNavMeshPath({10, 10, 0}, {1900, 1500, 0}, 300, 0, nullptr, nullptr, SearchConfig()));
    // At i = 0 the job is cancelled right after it was queued. The next three passes let the list
    // grow to three, and from i = 4 on each pass cancels the oldest one. Jobs are thus given back
    // while they wait, run or are done.
    if (jobs.size() <= static_cast<size_t>(i % 4))
      continue;
    EXPECT_TRUE(!jobs.front()->IsDone() || jobs.front()->IsFound());
    GetJobs().Cancel(jobs.front());
    jobs.pop_front();
  }
  for (SearchXaitPathJob* job : jobs)
    GetJobs().Cancel(job);
}

TEST_F(JobsTest, APathJobGivesItsPointsAsAPathOutsideTheScene)
{
  PhysicsScenery::AddFlatNavMesh({0, 0, 0}, {1000, 1000, 0});
  // The start lies 200 outside the mesh and is moved to its edge at x = 0. From there to 450 it
  // takes five segments of 90, which makes six points. Segment 0 has no length, since nothing
  // precedes the first point.
  auto* job = new SearchXaitPathJob({-200, 50, 0}, {450, 50, 30}, 300);
  GetJobs().Enqueue(job);
  Await(job);
  ASSERT_TRUE(job->IsFound());
  EXPECT_NEAR(job->GetPathCost(), 450, 0.1f);
  EXPECT_EQ(job->GetSegmentLength(0), 0);
  EXPECT_NEAR(job->GetSegmentLength(5), 90, 0.1f);
  // The path is made before the job is given back and must not depend on it afterwards.
  const VSmartPtr<VisPath_cl> path = job->CreateVisPath();
  GetJobs().Cancel(job);
  EXPECT_TRUE(path->IsDisposed());
  ASSERT_EQ(path->GetPathNodeCount(), 6);
  EXPECT_EQ(path->GetPathNode(0)->GetPosition(), hkvVec3(0, 50, 10));
  EXPECT_EQ(path->GetPathNode(5)->GetPosition(), hkvVec3(450, 50, 10));
}

TEST_F(JobsTest, FailedSearchesAndSnapsLeaveTheirOutputsAlone)
{
  std::vector<hkvVec3> points;
  float cost = -1;
  hkvVec3 point(50, 50, -15);
  EXPECT_FALSE(SearchNavMeshPath({}, {}, 300, 1, &points, &cost, SearchConfig()));
  EXPECT_FALSE(SnapToNavMeshGround(point));
  PhysicsScenery::AddFlatNavMesh({0, 0, 0}, {1000, 1000, 0});
  // The goal is 400 past the edge of the mesh, which is more than the 300 allowed.
  EXPECT_FALSE(SearchNavMeshPath({}, {1400, 0, 0}, 300, 1, &points, &cost, SearchConfig()));
  EXPECT_TRUE(points.empty());
  EXPECT_EQ(cost, -1);

  EXPECT_TRUE(SearchNavMeshPath({}, {}, 300, 1, &points, &cost, SearchConfig()));
  EXPECT_EQ(points.size(), 1u) << "equal points are given once";
  // The point lies 15 below the ground and is lifted onto it. At 25 below it is too deep and stays
  // as it is.
  EXPECT_TRUE(SnapToNavMeshGround(point));
  EXPECT_EQ(point, hkvVec3(50, 50, 0));
  point.z = -25;
  EXPECT_FALSE(SnapToNavMeshGround(point));
  EXPECT_EQ(point.z, -25);
}
