#pragma once

#include "Game/AI/AIAction.h"

// Runs the actions of one guard, and owns them.
class AIActionMgr
{
public:
  explicit AIActionMgr(AIContext& context) : m_Context(context) {}  // its end does not abort the actions
  AIActionMgr(const AIActionMgr&) = delete;
  AIActionMgr& operator=(const AIActionMgr&) = delete;

  void AddPending(std::unique_ptr<AIAction> action);  // starts in the next update
  void AddRunning(std::unique_ptr<AIAction> action);  // goes on where a saved game has left it, in its old order
  void RemoveAction(AIAction* action);                // aborted if it has started; ignored if it is not here
  void Update();                                      // once a frame, after the behaviour tree's tick

private:
  void RunAction(AIAction& action);
  void ReportEnd(AIAction& action) const;
  void DeleteEndedActions();

  AIContext& m_Context;
  AIList<std::unique_ptr<AIAction>> m_Running;
  AIList<std::unique_ptr<AIAction>> m_Pending;
  bool m_IsUpdating = false;
};
