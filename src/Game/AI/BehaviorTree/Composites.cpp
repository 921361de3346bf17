#include "Engine/Base/Math/Random.h"
#include "Game/AI/BehaviorTree/AIBTNodeType.h"
#include "Game/World/Saves/SaveStream.h"

#include <algorithm>

using enum AIBTNodeStatus;

// Composites run their children one after the other or side by side. A composite that has finished starts from the
// beginning at its next tick.

// Base of the composites that run one child at a time.
class AIBTSuccession : public AIBTNode
{
public:
  using AIBTNode::AIBTNode;

  void abort() override
  {
    GetChild(m_Current).abort();
    m_Current = 0;
  }
  void serialize(bool) override
  {
    SaveGameExchangeInt(m_Current);
    m_Current = std::clamp(m_Current, 0, GetChildCount() - 1);
  }

protected:
  // Ticks the current child and, in the same frame, the children after it for as long as each finishes with the given
  // status.
  AIBTNodeStatus TickWhile(AIBTNodeStatus expected)
  {
    while (true)
    {
      const AIBTNodeStatus status = tickChild(GetChild(m_Current));
      if (status == RUNNING)
        return status;
      if (status != expected || ++m_Current == GetChildCount())
      {
        m_Current = 0;
        return status;
      }
    }
  }

  int m_Current = 0;
};

// Runs its children in order until one fails.
class AIBTSequence : public AIBTSuccession
{
public:
  using AIBTSuccession::AIBTSuccession;
  AIBTNodeStatus doExecute() override { return TickWhile(SUCCEEDED); }
};
static const auto s_Sequence = RegisterAIBTNode<AIBTSequence>("Sequence", 1, kAIBTNoChildLimit);

// Tries its children in order until one succeeds.
class AIBTStaticSelector : public AIBTSuccession
{
public:
  using AIBTSuccession::AIBTSuccession;
  AIBTNodeStatus doExecute() override { return TickWhile(FAILED); }
};
static const auto s_StaticSelector = RegisterAIBTNode<AIBTStaticSelector>("StaticSelector", 1, kAIBTNoChildLimit);

// Like the static selector, but in every tick it first tries the children before the running one again, and switches to
// one of them if it doesn't fail.
class AIBTDynamicSelector : public AIBTSuccession
{
public:
  using AIBTSuccession::AIBTSuccession;
  AIBTNodeStatus doExecute() override
  {
    for (int i = 0; i < m_Current; ++i)
    {
      const AIBTNodeStatus status = tickChild(GetChild(i));
      if (status == FAILED)
        continue;
      AIBTSuccession::abort();
      m_Current = status == RUNNING ? i : 0;
      return status;
    }
    return TickWhile(FAILED);
  }
};
static const auto s_DynamicSelector = RegisterAIBTNode<AIBTDynamicSelector>("DynamicSelector", 1, kAIBTNoChildLimit);

// Runs one child, which it chooses at random.
class AIBTRandomSelector : public AIBTNode
{
public:
  using AIBTNode::AIBTNode;

  AIBTNodeStatus doExecute() override
  {
    if (m_Current < 0)
      m_Current = EngineRand() % GetChildCount();
    const AIBTNodeStatus status = tickChild(GetChild(m_Current));
    if (status != RUNNING)
      m_Current = -1;
    return status;
  }
  void abort() override
  {
    if (m_Current >= 0)
      GetChild(m_Current).abort();
    m_Current = -1;
  }
  void serialize(bool) override
  {
    SaveGameExchangeInt(m_Current);
    m_Current = std::clamp(m_Current, -1, GetChildCount() - 1);
  }

private:
  int m_Current = -1;  // -1 until a child has been chosen
};
static const auto s_RandomSelector = RegisterAIBTNode<AIBTRandomSelector>("RandomSelector", 1, kAIBTNoChildLimit);

// Runs all children side by side until they have succeeded, or one fails.
class AIBTParallel : public AIBTNode
{
public:
  using AIBTNode::AIBTNode;

  AIBTNodeStatus doExecute() override
  {
    if (m_Running.empty())
      Start();
    for (size_t i = 0; i < m_Running.size();)
    {
      const AIBTNodeStatus status = tickChild(GetChild(m_Running[i]));
      if (status == RUNNING)
      {
        ++i;
        continue;
      }
      if (status == SUCCEEDED)
        m_Running.erase(m_Running.begin() + static_cast<ptrdiff_t>(i));
      if (status != SUCCEEDED || IsSuccessEnough())
      {
        AIBTParallel::abort();
        return status;
      }
    }
    return m_Running.empty() ? SUCCEEDED : RUNNING;
  }
  void abort() override
  {
    for (int index : m_Running)
      GetChild(index).abort();
    m_Running.clear();
  }
  void serialize(bool saving) override
  {
    int count = static_cast<int>(m_Running.size());
    SaveGameExchangeInt(count);
    if (!saving)
      m_Running.assign(static_cast<size_t>(std::clamp(count, 0, GetChildCount())), 0);
    for (int& index : m_Running)
    {
      SaveGameExchangeInt(index);
      index = std::clamp(index, 0, GetChildCount() - 1);
    }
  }

protected:
  virtual void Start()
  {
    for (int i = 0; i < GetChildCount(); ++i)
      m_Running.push_back(i);
  }
  virtual bool IsSuccessEnough() { return false; }  // called after each child that succeeds

private:
  AIVector<int> m_Running;  // indices of the children that have not finished
};
static const auto s_Parallel = RegisterAIBTNode<AIBTParallel>("Parallel", 1, kAIBTNoChildLimit);

// Succeeds once a given number of its children have succeeded, and stops the others.
class AIBTParallelWithSucceedLimit : public AIBTParallel
{
public:
  AIBTParallelWithSucceedLimit(const AIBTConstructionContext& context, int succeedLimit)
      : AIBTParallel(context),
        m_SucceedLimit(succeedLimit)
  {}

  AIBTNodeStatus doExecute() override { return m_SucceedLimit > 0 ? AIBTParallel::doExecute() : SUCCEEDED; }
  void serialize(bool saving) override
  {
    AIBTParallel::serialize(saving);
    SaveGameExchangeInt(m_SucceedCount);
  }
  VString debugText() override { return FormatString("%i / %i succeeds", m_SucceedCount, m_SucceedLimit); }

private:
  void Start() override
  {
    AIBTParallel::Start();
    m_SucceedCount = 0;
  }
  bool IsSuccessEnough() override
  {
    const bool isEnough = ++m_SucceedCount >= m_SucceedLimit;
    if (isEnough)
      m_SucceedCount = 0;
    return isEnough;
  }

  int m_SucceedLimit;
  int m_SucceedCount = 0;
};
static const auto s_ParallelWithSucceedLimit = RegisterAIBTNode<AIBTParallelWithSucceedLimit>(
    "ParallelWithSucceedLimit", 1, kAIBTNoChildLimit, AIBTIntParamSpec("succeedLimit"));
