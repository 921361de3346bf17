/*
 * Ticks a child and translates its status before the parent sees it. The mapping is fixed by
 * template arguments, so one class yields several registered decorators. None of them keeps state
 * between ticks, and so none overrides abort or serialize.
 */
#include "Game/AI/BehaviorTree/AIBTDecoratorBase.h"

// Decorators that change the result of their child.

using enum AIBTNodeStatus;

// The arguments are the results reported for a child that succeeded or failed.
template <AIBTNodeStatus OnSuccess, AIBTNodeStatus OnFailure>
class AIBTResultDecorator : public AIBTDecoratorBase
{
public:
  using AIBTDecoratorBase::AIBTDecoratorBase;
  AIBTNodeStatus decorate(AIBTNode& child) override
  {
    const AIBTNodeStatus status = tickChild(child);
    // An unfinished child must stay RUNNING; the inverter would otherwise report it as a success.
    if (status == RUNNING)
      return RUNNING;
    return status == SUCCEEDED ? OnSuccess : OnFailure;
  }
};
// Both results become RUNNING, so this decorator never finishes by itself.
static const auto s_ForeverDecorator = RegisterAIBTDecorator<AIBTResultDecorator<RUNNING, RUNNING>>("ForeverDecorator");
static const auto s_InverterDecorator =
    RegisterAIBTDecorator<AIBTResultDecorator<FAILED, SUCCEEDED>>("InverterDecorator");
static const auto s_NeverFailDecorator =
    RegisterAIBTDecorator<AIBTResultDecorator<SUCCEEDED, SUCCEEDED>>("NeverFailDecorator");
static const auto s_NeverSucceedDecorator =
    RegisterAIBTDecorator<AIBTResultDecorator<FAILED, FAILED>>("NeverSucceedDecorator");

// Restarts its child until that returns the wanted result.
template <AIBTNodeStatus Wanted>
class AIBTUntilDecorator : public AIBTDecoratorBase
{
public:
  AIBTUntilDecorator(const AIBTConstructionContext& context, bool succeedAfterwards)
      : AIBTDecoratorBase(context),
        m_SucceedAfterwards(succeedAfterwards)
  {}
  AIBTNodeStatus decorate(AIBTNode& child) override
  {
    // Covers two cases: the child is still running, or it has ended with the other result and is
    // due to run again on the next tick.
    if (tickChild(child) != Wanted)
      return RUNNING;
    // The wanted result only ends the repetition. UntilFail with succeedAfterwards set thus turns
    // the child's FAILED into SUCCEEDED.
    return m_SucceedAfterwards ? SUCCEEDED : FAILED;
  }
  VString debugText() override
  {
    return FormatString("succeedAfterwards = %s", m_SucceedAfterwards ? "true" : "false");
  }

private:
  bool m_SucceedAfterwards;
};
static const auto s_UntilFailDecorator =
    RegisterAIBTDecorator<AIBTUntilDecorator<FAILED>>("UntilFailDecorator", AIBTBoolParamSpec("succeedAfterwards"));
static const auto s_UntilSucceedDecorator = RegisterAIBTDecorator<AIBTUntilDecorator<SUCCEEDED>>(
    "UntilSucceedDecorator", AIBTBoolParamSpec("succeedAfterwards"));

// Does nothing. A programmer can set a breakpoint here to stop in one branch of a tree.
class AIBTDebugBreakpointDecorator : public AIBTDecoratorBase
{
public:
  using AIBTDecoratorBase::AIBTDecoratorBase;
  AIBTNodeStatus decorate(AIBTNode& child) override { return tickChild(child); }
};
static const auto s_DebugBreakpointDecorator =
    RegisterAIBTDecorator<AIBTDebugBreakpointDecorator>("DebugBreakpointDecorator");
