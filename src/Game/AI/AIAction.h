#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Base/Profiling.h"
#include "Game/AI/AINamedKind.h"
#include "Game/AI/BehaviorTree/AIBTParamDict.h"
#include "Game/App/IntrusiveList.h"

#include <memory>

class AIAction;
class AIActionDescriptor;
struct AIContext;

// The values differ from those of AIBTNodeStatus.
enum AIActionStatus : int32_t
{
  kAIActionStatus_NotStarted,
  kAIActionStatus_Running,
  kAIActionStatus_Succeeded,
  kAIActionStatus_Failed
};

class AIActionListener
{
public:
  virtual ~AIActionListener() = default;
  virtual void OnActionSucceeded(AIAction& action) = 0;
  virtual void OnActionFailed(AIAction& action) = 0;
};

// Something that a guard does because its behaviour tree wants it, for one frame or many. The guard's AIActionMgr owns
// it, and deletes it when it has succeeded or failed. Main thread only.
class AIAction : public AIObject
{
public:
  explicit AIAction(AIContext& context);
  virtual ~AIAction() = default;
  AIAction(const AIAction&) = delete;
  AIAction& operator=(const AIAction&) = delete;

  virtual AIActionStatus doStartExecution() = 0;
  virtual AIActionStatus doExecute() = 0;  // called once a frame, from the frame of the start on
  virtual void doAbort() {}                // releases what the action holds, when it is stopped before its end
  // Reads or writes the state that is not among the parameters, with the functions of SaveStream.h.
  virtual void serialize(bool /*writing*/) {}
  virtual VString getDebugText() { return {}; }

  void Start();                 // calls doStartExecution, measures its time and stores the status that it returns
  void Execute();               // does the same with doExecute
  void ExchangeNumber();        // reads or writes m_Number
  const char* GetName() const;  // "$moveTo"; "" without a descriptor
  void PrintDebugLine(const char* prefix, VColorRef color, float seconds);  // adds a line to the guard's debug messages

  AIActionStatus m_Status = kAIActionStatus_NotStarted;
  int32_t m_Number;  // counts up over all actions of the game
  const AIActionDescriptor* m_Descriptor = nullptr;
  AIVector<AIActionListener*> m_Listeners;  // notified when the action has succeeded or failed
  IntrusiveList m_Watchers{this};           // links to this action; they become null at its end
  int m_StartProfilingId = kNoProfilingElement;
  int m_ExecuteProfilingId = kNoProfilingElement;

protected:
  AIContext& m_Context;  // the guard that acts

private:
  friend class AIActionMgr;
  void NotifyListeners();
  void End();

  bool m_IsOver = false;  // the action is about to be deleted
  int m_StartFrame;       // number of the game frame in which the action started
};

// Base of actions that end in the frame in which they start.
class AIInstantAction : public AIAction
{
public:
  using AIAction::AIAction;
  virtual bool doInstant() = 0;  // returns whether it succeeded

  AIActionStatus doStartExecution() final { return doInstant() ? kAIActionStatus_Succeeded : kAIActionStatus_Failed; }
  // Never called, because the action has ended already.
  AIActionStatus doExecute() final { return kAIActionStatus_Failed; }
};

// Makes an action whenever a node of a behaviour tree starts. Holds the parameters of that node.
class AIActionCreator : public AIObject
{
public:
  virtual ~AIActionCreator() = default;
  virtual std::unique_ptr<AIAction> create(AIContext& context) const = 0;
};

// A kind of action. Tree files ask for it by its name, such as "$moveTo".
class AIActionDescriptor : public AINamedKind<AIActionDescriptor>
{
public:
  explicit AIActionDescriptor(const char* key);
  virtual ~AIActionDescriptor() = default;

  virtual std::unique_ptr<AIActionCreator> makeCreator(AIBTParamDict& params) const = 0;
  const char* GetKey() const { return m_Key; }

private:
  const char* m_Key;
};

template <typename Action, typename... Specs>
class AIActionDescriptorOf final : public AIActionDescriptor
{
public:
  explicit AIActionDescriptorOf(const char* key, Specs... specs) : AIActionDescriptor(key), m_Specs(specs...) {}

  std::unique_ptr<AIActionCreator> makeCreator(AIBTParamDict& params) const override
  {
    return std::make_unique<Creator>(ReadAIBTParams(params, m_Specs));
  }

private:
  using Values = decltype(ReadAIBTParams(std::declval<AIBTParamDict&>(), std::declval<const std::tuple<Specs...>&>()));

  struct Creator : AIActionCreator
  {
    explicit Creator(Values parameters) : values(std::move(parameters)) {}
    std::unique_ptr<AIAction> create(AIContext& context) const override
    {
      return std::apply([&](const auto&... value) { return std::make_unique<Action>(context, value...); }, values);
    }
    Values values;
  };

  std::tuple<Specs...> m_Specs;
};

// Registers a class of actions. Its constructor takes the guard's context, followed by the values of the parameters:
//
//   static const auto s_Wait = RegisterAIAction<AIAction_Wait>("$wait", AIBTFloatParamSpec("$seconds"));
template <typename Action, typename... Specs>
AIActionDescriptorOf<Action, Specs...> RegisterAIAction(const char* key, Specs... specs)
{
  return AIActionDescriptorOf<Action, Specs...>(key, specs...);
}
