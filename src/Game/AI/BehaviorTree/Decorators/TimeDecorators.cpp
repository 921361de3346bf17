/*
 * Limits when and how long a child may run. The timeouts count down the frame time while the child
 * runs, whereas the cooldown compares moments on the zone's clock. Each decorator saves its one
 * changing value, so a loaded game goes on with the same wait.
 */
#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/BehaviorTree/AIBTDecoratorBase.h"
#include "Game/AI/World/AIZone.h"
#include "Game/World/Saves/SaveStream.h"

#include <algorithm>

// Decorators that depend on time. All times are in seconds.

using enum AIBTNodeStatus;

// Stops its child when a given time is over, and succeeds then.
class AIBTTimeoutDecorator : public AIBTDecoratorBase
{
public:
  AIBTTimeoutDecorator(const AIBTConstructionContext& context, float seconds)
      : AIBTDecoratorBase(context),
        m_Seconds(seconds),
        m_Remaining(seconds)
  {}

  AIBTNodeStatus decorate(AIBTNode& child) override
  {
    // Tested before the tick, so a child whose time runs out in this frame is stopped in the next
    // one. With 0 seconds the child never runs.
    if (m_Remaining <= 0.0f)
    {
      // Also refills the countdown for the next run, through Restart.
      abort();
      return SUCCEEDED;
    }
    const AIBTNodeStatus status = tickChild(child);
    if (status == RUNNING)
      m_Remaining -= Vision::GetTimer()->GetTimeDifference();
    else
      Restart();
    return status;
  }
  void abort() override
  {
    AIBTDecoratorBase::abort();
    Restart();
  }
  // Holds the drawn time in the random variant as well, which therefore needs no serialize of its
  // own.
  void serialize(bool) override { SaveGameExchangeFloat(m_Remaining); }
  VString debugText() override { return FormatString("timeout countdown: %f", m_Remaining); }

protected:
  virtual void Restart() { m_Remaining = m_Seconds; }

  float m_Seconds;
  float m_Remaining;
};
static const auto s_TimeoutDecorator =
    RegisterAIBTDecorator<AIBTTimeoutDecorator>("TimeoutDecorator", AIBTFloatParamSpec("seconds"));

// Like the timeout decorator, but chooses the time at random each time its child starts.
class AIBTRandomTimeoutDecorator : public AIBTTimeoutDecorator
{
public:
  // The inherited m_Seconds serves as the lower limit. It is set before m_MaxSeconds, which is
  // raised to it if the limits are swapped.
  AIBTRandomTimeoutDecorator(const AIBTConstructionContext& context, float minSeconds, float maxSeconds)
      : AIBTTimeoutDecorator(context, std::max(minSeconds, 0.0f)),
        m_MaxSeconds(std::max(maxSeconds, m_Seconds))
  {
    // The base has started the countdown with the lower limit; this makes the first run random
    // too.
    AIBTRandomTimeoutDecorator::Restart();
  }

private:
  void Restart() override
  {
    const float share = static_cast<float>(EngineRand()) / kEngineRandMax;
    // With limits 2 and 6, a share of 0.25 gives 3 seconds.
    m_Remaining = m_Seconds + (m_MaxSeconds - m_Seconds) * share;
  }

  float m_MaxSeconds;
};
static const auto s_RandomTimeoutDecorator = RegisterAIBTDecorator<AIBTRandomTimeoutDecorator>(
    "RandomTimeoutDecorator", AIBTFloatParamSpec("minSeconds"), AIBTFloatParamSpec("maxSeconds"));

// Fails for some time after each run of its child. Times are on the clock of the guard's zone.
class AIBTCooldownDecorator : public AIBTDecoratorBase
{
public:
  AIBTCooldownDecorator(const AIBTConstructionContext& context, float cooldown)
      : AIBTDecoratorBase(context),
        m_Cooldown(cooldown),
        m_ReadyTime(GetNow())
  {}

  AIBTNodeStatus decorate(AIBTNode& child) override
  {
    if (m_ReadyTime > GetNow())
      return FAILED;
    const AIBTNodeStatus status = tickChild(child);
    // Success and failure both start the cooldown. With a cooldown of 5, a run that ends at 100
    // blocks the child until the clock reaches 105.
    if (status != RUNNING)
      m_ReadyTime = GetNow() + m_Cooldown;
    return status;
  }
  void abort() override
  {
    AIBTDecoratorBase::abort();
    // An aborted run costs no cooldown.
    m_ReadyTime = GetNow();
  }
  void serialize(bool) override { SaveGameExchangeFloat(m_ReadyTime); }
  VString debugText() override
  {
    return FormatString("remaining cooldown: %f sec", std::max(m_ReadyTime - GetNow(), 0.0f));
  }

private:
  float GetNow() const { return GetAI().zone->clock; }

  float m_Cooldown;
  float m_ReadyTime;
};
static const auto s_CooldownDecorator =
    RegisterAIBTDecorator<AIBTCooldownDecorator>("CooldownDecorator", AIBTFloatParamSpec("cooldown"));
