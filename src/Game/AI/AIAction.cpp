/*
 * Runs an action's virtual steps inside profiling scopes and stores the status they return, by
 * which AIActionMgr decides whether to go on or to notify the listeners and end the action.
 * Numbers come from one counter shared by all actions. End only marks the action and clears its
 * watchers; the deletion is left to the manager.
 */
#include "Game/AI/AIAction.h"

#include "Game/AI/AIContext.h"
#include "Game/AI/AIDebug.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

static int32_t g_LastActionNumber = 0;

AIAction::AIAction(AIContext& context)
    : m_Number(++g_LastActionNumber),
      m_Context(context),
      m_StartFrame(VaelGame::Get()->GetFrameCounter())
{}

void AIAction::ExchangeNumber()
{
  SaveGameExchangeInt(m_Number);
  // Lifts the counter to a number read from a save, so that new actions stay behind the restored
  // ones: after reading 57, the next gets 58 or more.
  g_LastActionNumber = std::max(g_LastActionNumber, m_Number);
}

void AIAction::Start()
{
  const VProfilingScope scope(m_StartProfilingId);
  m_Status = doStartExecution();
}

void AIAction::Execute()
{
  const VProfilingScope scope(m_ExecuteProfilingId);
  m_Status = doExecute();
}

void AIAction::NotifyListeners()
{
  for (AIActionListener* listener : m_Listeners)
    m_Status == kAIActionStatus_Succeeded ? listener->OnActionSucceeded(*this) : listener->OnActionFailed(*this);
}

void AIAction::End()
{
  m_IsOver = true;
  m_Watchers.Clear();
}

const char* AIAction::GetName() const
{
  return m_Descriptor ? m_Descriptor->GetKey() : "";
}

void AIAction::PrintDebugLine(const char* prefix, VColorRef color, float seconds)
{
  const VString state = getDebugText();
  const VString text = state.IsEmpty()
                           ? FormatString("%s%s [%i]", prefix, GetName(), m_StartFrame)
                           : FormatString("%s%s (%s) [%i]", prefix, GetName(), state.AsChar(), m_StartFrame);
  m_Context.debugMessages->Add(text.AsChar(), color, seconds);
}

// Kinds

AIActionDescriptor::AIActionDescriptor(const char* key) : AINamedKind(key), m_Key(key) {}
