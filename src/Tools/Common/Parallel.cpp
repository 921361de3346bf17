/*
 * Helper tasks and the calling thread draw indices from one shared atomic counter until it reaches
 * the count, so quick threads simply take more of them.
 */
#include "Tools/Common/Parallel.h"

#include "Engine/Base/Tasks.h"

#include <algorithm>
#include <vector>

namespace
{
struct Loop
{
  const std::function<void(int)>& function;
  const int count;
  std::atomic<int> next{0};

  void Run()
  {
    for (int index = next++; index < count; index = next++)
      function(index);
  }
};

class LoopTask : public VThreadedTask
{
public:
  explicit LoopTask(Loop& loop) : m_Loop(loop) {}
  void Run() override { m_Loop.Run(); }

private:
  Loop& m_Loop;
};
}

void ForEachInParallel(int count, const std::function<void(int)>& function)
{
  Loop loop{function, count};
  VThreadManager* threads = Vision::GetThreadManager();
  std::vector<std::unique_ptr<LoopTask>> helpers;
  for (int i = 0; i < std::min(threads->GetWorkerCount(), count - 1); ++i)
    threads->ScheduleTask(helpers.emplace_back(std::make_unique<LoopTask>(loop)).get(), 0);
  // The caller works too, hence at most count - 1 helpers.
  loop.Run();
  // The helpers refer to loop on this stack, so none may outlive it.
  for (const auto& helper : helpers)
    threads->WaitForTask(helper.get());
}
