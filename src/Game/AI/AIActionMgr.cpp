/*
 * Runs one guard's actions from two lists: pending ones start in the next Update, and running ones
 * are executed once per update until their status is final. Since actions may remove one another
 * meanwhile, a removal during the update only sets m_IsOver, and the loop or the final sweep
 * erases the entry.
 */
#include "Game/AI/AIActionMgr.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Sync.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIDebug.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

void AIActionMgr::AddPending(std::unique_ptr<AIAction> action)
{
  V_ASSERT_MAIN_THREAD();
  m_Pending.push_back(std::move(action));
}

void AIActionMgr::AddRunning(std::unique_ptr<AIAction> action)
{
  // The number must be restored before this call: 5 goes into 3, 4, 7 just before the 7.
  const auto isLater = [&](const std::unique_ptr<AIAction>& other) { return other->m_Number > action->m_Number; };
  m_Running.insert(std::ranges::find_if(m_Running, isLater), std::move(action));
}

void AIActionMgr::RemoveAction(AIAction* action)
{
  const auto isAction = [action](const std::unique_ptr<AIAction>& entry) { return entry.get() == action; };
  if (std::ranges::none_of(m_Running, isAction))
  {
    // A pending action has not started, so it is dropped without doAbort.
    m_Pending.remove_if(isAction);
    return;
  }
  if (action->m_IsOver)
    return;
  // Marked before doAbort, so that a second removal from inside doAbort returns at the check
  // above.
  action->End();
  action->doAbort();
  if (!m_IsUpdating)
    DeleteEndedActions();
}

// An action may remove other actions while it runs, and even itself, so removed actions are only marked and deleted
// later.
void AIActionMgr::Update()
{
  V_ASSERT_MAIN_THREAD();
  m_IsUpdating = true;
  while (!m_Pending.empty())
  {
    // Moved before it starts, so that Start finds the action among the running ones if it removes
    // itself.
    m_Running.splice(m_Running.end(), m_Pending, m_Pending.begin());
    m_Running.back()->Start();
  }
  for (auto action = m_Running.begin(); action != m_Running.end();)
  {
    if (!(*action)->m_IsOver)
      RunAction(**action);
    action = (*action)->m_IsOver ? m_Running.erase(action) : std::next(action);
  }
  m_IsUpdating = false;
  DeleteEndedActions();
}

void AIActionMgr::RunAction(AIAction& action)
{
  if (g_AIDebug.ai_showActions != 0)
    action.PrintDebugLine("Action active: ", {0, 255, 0}, 0.0f);
  // An action that ended in Start skips this but is still reported below.
  if (action.m_Status == kAIActionStatus_Running)
    action.Execute();
  if (action.m_Status == kAIActionStatus_Running || action.m_IsOver)
    return;
  action.NotifyListeners();
  ReportEnd(action);
  action.End();
}

void AIActionMgr::ReportEnd(AIAction& action) const
{
  constexpr float kDisplayTime = 4.0f;
  const bool hasFailed = action.m_Status != kAIActionStatus_Succeeded;
  if (hasFailed && g_AIDebug.ai_debugFailedActions)
    VisError_cl::Warning("[%6i] AI #%i: action '%s' failed", VaelGame::Get()->GetFrameCounter(), m_Context.number,
                         action.GetName());
  if (hasFailed && g_AIDebug.ai_showActions != 0)
    action.PrintDebugLine("Action failed: ", {255, 0, 0}, kDisplayTime);
  if (!hasFailed && g_AIDebug.ai_showActions == 2)
    action.PrintDebugLine("Action succeeded: ", {0, 0, 255}, kDisplayTime);
}

void AIActionMgr::DeleteEndedActions()
{
  m_Running.remove_if([](const std::unique_ptr<AIAction>& action) { return action->m_IsOver; });
}
