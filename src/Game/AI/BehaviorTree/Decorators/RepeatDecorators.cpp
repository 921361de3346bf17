/*
 * Counts finished runs of a child across ticks and turns them into one result. While more runs are
 * due, the end of a run is reported as RUNNING, so the next run begins on a later tick. The count
 * is saved with the game and returns to zero when the decorator ends or is aborted. The random
 * loop reuses the loop's logic and overrides Restart to draw a new number of runs.
 */
#include "Engine/Base/Math/Random.h"
#include "Game/AI/BehaviorTree/AIBTDecoratorBase.h"
#include "Game/World/Saves/SaveStream.h"

#include <algorithm>

// Decorators that run their child several times.

using enum AIBTNodeStatus;

// Runs its child a given number of times, or until it fails.
class AIBTLoopDecorator : public AIBTDecoratorBase
{
public:
  AIBTLoopDecorator(const AIBTConstructionContext& context, int numIterations)
      : AIBTDecoratorBase(context),
        m_NumIterations(numIterations)
  {}

  AIBTNodeStatus decorate(AIBTNode& child) override
  {
    AIBTNodeStatus status = SUCCEEDED;
    // With zero or fewer iterations the child isn't ticked and the result is SUCCEEDED.
    if (m_Count < m_NumIterations)
    {
      status = tickChild(child);
      // With 3 iterations, two successes raise m_Count to 1 and 2 and give RUNNING; the third
      // gives SUCCEEDED. A failure skips the increment and ends the loop at once.
      if (status == RUNNING || (status == SUCCEEDED && ++m_Count < m_NumIterations))
        return RUNNING;
    }
    Restart();
    return status;
  }
  void abort() override
  {
    AIBTDecoratorBase::abort();
    Restart();
  }
  void serialize(bool) override { SaveGameExchangeInt(m_Count); }
  VString debugText() override { return FormatString("%i / %i iteration", m_Count + 1, m_NumIterations); }

protected:
  virtual void Restart() { m_Count = 0; }

  int m_NumIterations;
  int m_Count = 0;
};
static const auto s_LoopDecorator =
    RegisterAIBTDecorator<AIBTLoopDecorator>("LoopDecorator", AIBTIntParamSpec("numIterations"));

// Like the loop decorator, but chooses the number of runs at random each time it starts.
class AIBTRandomLoopDecorator : public AIBTLoopDecorator
{
public:
  AIBTRandomLoopDecorator(const AIBTConstructionContext& context, int minIterations, int maxIterations)
      : AIBTLoopDecorator(context, 0),
        m_Min(std::max(minIterations, 0)),
        m_Max(std::max(maxIterations, m_Min))
  {
    // The base got 0 iterations, so without this draw the first run would succeed without ticking
    // the child.
    AIBTRandomLoopDecorator::Restart();
  }
  void serialize(bool saving) override
  {
    // Saved too, because a new draw after loading would not fit the count.
    SaveGameExchangeInt(m_NumIterations);
    AIBTLoopDecorator::serialize(saving);
  }
  VString debugText() override
  {
    return FormatString("%s (min=%i max=%i)", AIBTLoopDecorator::debugText().AsChar(), m_Min, m_Max);
  }

private:
  void Restart() override
  {
    AIBTLoopDecorator::Restart();
    // Limits 2 and 4 give the divisor 3 and so 2 to 4 runs. Limits 5 and 3 became 5 and 5 in the
    // constructor, which always gives 5.
    m_NumIterations = m_Min + EngineRand() % (m_Max - m_Min + 1);
  }

  int m_Min;
  int m_Max;
};
static const auto s_RandomLoopDecorator = RegisterAIBTDecorator<AIBTRandomLoopDecorator>(
    "RandomLoopDecorator", AIBTIntParamSpec("minIterations"), AIBTIntParamSpec("maxIterations"));

// Restarts a child that has failed, up to a given number of times.
class AIBTRetryDecorator : public AIBTDecoratorBase
{
public:
  AIBTRetryDecorator(const AIBTConstructionContext& context, int maxTries)
      : AIBTDecoratorBase(context),
        m_MaxTries(maxTries)
  {}

  AIBTNodeStatus decorate(AIBTNode& child) override
  {
    AIBTNodeStatus status = FAILED;
    if (m_Failures < m_MaxTries)
    {
      status = tickChild(child);
      // With 3 tries, the first two failures give RUNNING and the third gives FAILED.
      if (status == RUNNING || (status == FAILED && ++m_Failures < m_MaxTries))
        return RUNNING;
    }
    m_Failures = 0;
    return status;
  }
  void abort() override
  {
    AIBTDecoratorBase::abort();
    m_Failures = 0;
  }
  void serialize(bool) override { SaveGameExchangeInt(m_Failures); }
  VString debugText() override { return FormatString("%i / %i tries", m_Failures + 1, m_MaxTries); }

private:
  int m_MaxTries;
  int m_Failures = 0;
};
static const auto s_RetryDecorator =
    RegisterAIBTDecorator<AIBTRetryDecorator>("RetryDecorator", AIBTIntParamSpec("maxTries"));
