/*
 * Connects a behavior tree node with the action it names. The node looks up the descriptor once
 * and keeps a creator made from its parameters; on execution it creates an action, hands it to the
 * action manager and listens for the result. The manager owns the action, while the node holds
 * only a link that tells whether it still exists. Stopping, aborting and loading all go through
 * stopAction(), which makes the node ready for a new start.
 */
#include "Game/AI/AIActionMgr.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIDebug.h"
#include "Game/AI/BehaviorTree/AIBTNodeType.h"
#include "Game/World/Saves/SaveStream.h"

static constexpr AIBTStringParamSpec kActionName("name");

// Makes the guard do something. Each run creates a new AIAction, whose result is reported in the tick after its end.
class AIBTAction : public AIBTNode, public AIActionListener
{
public:
  AIBTAction(const AIBTConstructionContext& context, AIBTParamDict& params)
      : AIBTNode(context),
        m_Name(params.ReadString(kActionName)),
        m_Descriptor(AIActionDescriptor::Find(m_Name))
  {
    if (!m_Descriptor)
      return;
    // The name has been read before this copy is made. The creator then reads its own keys from
    // the copy, which is what the warnings are based on.
    AIBTParamDict actionParams = params;
    m_Creator = m_Descriptor->makeCreator(actionParams);
    WarnOfParams(context, actionParams);
  }
  ~AIBTAction() override { stopAction(); }

  // Makes a creator only for the reading it does, and discards it. An unknown name is marked as
  // bad under its key, where TreeCheck::CheckNode() looks for it.
  static void ReadLeafParams(AIBTParamDict& params)
  {
    if (const AIActionDescriptor* descriptor = AIActionDescriptor::Find(params.ReadString(kActionName)))
      descriptor->makeCreator(params);
    else
      params.AddBadKey(kActionName.key);
  }

  AIBTNodeStatus doExecute() override
  {
    if (!m_Creator)
      return AIBTNodeStatus::FAILED;
    // One call starts the action and returns RUNNING. Once the action is gone, another returns the
    // result left by the listener methods and arms the restart, so the call after that begins a
    // new action.
    if (m_IsRestartPending)
      GetAI().actionMgr->AddPending(startAction());
    else if (!m_Action.IsLinked())
      m_IsRestartPending = true;
    return m_Result;
  }
  void abort() override { stopAction(); }

  const AIString& GetKind() const override { return m_Name; }
  void serialize(bool saving) override
  {
    // Removes the present action first, so the loaded one does not run beside it.
    if (!saving)
      stopAction();
    AIAction* action = GetAction();
    bool isRunning = action != nullptr;
    SaveGameExchangeBool(m_IsRestartPending);
    SaveGameExchangeEnum(m_Result);
    SaveGameExchangeBool(isRunning);
    if (!isRunning || !m_Creator)
      return;
    std::unique_ptr<AIAction> restored;
    if (!saving)
    {
      // Rebuilds the action from the node's parameters, then lets the saved state overwrite what
      // the constructor set. The order of the exchanges must be the same for saving and loading.
      restored = startAction();
      action = restored.get();
    }
    SaveGameExchangeEnum(action->m_Status);
    action->ExchangeNumber();
    action->serialize(saving);
    // Goes to AddRunning() and not to AddPending(), because its saved status is already in place.
    if (restored)
      GetAI().actionMgr->AddRunning(std::move(restored));
  }

  VString debugText() override
  {
    AIAction* action = GetAction();
    if (!action)
      return VString(m_Name);
    const VString state = action->getDebugText();
    return state.IsEmpty() ? FormatString("%s: %s", m_Name.c_str(), action->GetName())
                           : FormatString("%s: %s (%s)", m_Name.c_str(), action->GetName(), state.AsChar());
  }

  void OnActionSucceeded(AIAction&) override { m_Result = AIBTNodeStatus::SUCCEEDED; }
  void OnActionFailed(AIAction&) override { m_Result = AIBTNodeStatus::FAILED; }

private:
  AIAction* GetAction() const { return m_Action.GetOwner<AIAction>(); }

  std::unique_ptr<AIAction> startAction()
  {
    std::unique_ptr<AIAction> action = m_Creator->create(GetAI());
    action->m_Descriptor = m_Descriptor;
    action->m_Listeners.push_back(this);
    GetAIActionProfilingIDs(m_Name.c_str(), action->m_StartProfilingId, action->m_ExecuteProfilingId);
    // Links the node to the action's watchers, so that GetAction() can find it without owning it.
    m_Action.LinkTo(&action->m_Watchers);
    m_IsRestartPending = false;
    m_Result = AIBTNodeStatus::RUNNING;
    return action;
  }

  void stopAction()
  {
    if (AIAction* action = GetAction())
    {
      // Unsubscribes before the removal, so the action can no longer report to this node. This
      // matters most in the destructor, after which the pointer would dangle.
      std::erase(action->m_Listeners, this);
      GetAI().actionMgr->RemoveAction(action);
    }
    // m_Result is left alone here; startAction() sets it to RUNNING before it is returned again.
    m_IsRestartPending = true;
  }

  void WarnOfParams(const AIBTConstructionContext& context, const AIBTParamDict& params) const
  {
    const VString place =
        FormatString("--- AIBTAction::AIBTAction: file %s, line #%i: <%s>", context.file, context.line, m_Name.c_str());
    WarnOfAIBTKeys(place + " is missing keys: ---", params.GetMissingKeys());
    WarnOfAIBTKeys(place + " has unrecognized keys: ---", params.GetUnusedKeys());
    WarnOfAIBTValues(
        FormatString("--- AI #%i: AIBTAction::AIBTAction: %s: the following keys contained bad (non-parsable) "
                     "values: ---",
                     GetAI().number, m_Name.c_str()),
        params.GetBadValues());
  }

  // Must be declared before m_Descriptor, whose initializer uses it.
  AIString m_Name;
  const AIActionDescriptor* m_Descriptor;  // null for an unknown name; the node then always fails
  std::unique_ptr<AIActionCreator> m_Creator;
  IntrusiveListNode m_Action;  // link to the action in progress
  bool m_IsRestartPending = true;
  AIBTNodeStatus m_Result = AIBTNodeStatus::SUCCEEDED;
};
static const auto s_Action = RegisterAIBTNode<AIBTAction>("Action", 0, 0);
