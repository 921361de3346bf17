#pragma once

#include "Game/AI/AIAction.h"

// Owns the actions of one guard and runs them.
class AIActionMgr
{
public:
  explicit AIActionMgr(AIContext& context) : m_Context(context) {}  // the destructor does not abort the actions
  AIActionMgr(const AIActionMgr&) = delete;
  AIActionMgr& operator=(const AIActionMgr&) = delete;

  void AddPending(std::unique_ptr<AIAction> action);  // the action starts in the next update
  void AddRunning(std::unique_ptr<AIAction> action);  // continues an action of a saved game, in its old order
  void RemoveAction(AIAction* action);  // aborts the action if it has started; ignores an action that is not here
  void Update();                        // called once a frame, after the behaviour tree's tick

private:
  void RunAction(AIAction& action);
  void ReportEnd(AIAction& action) const;
  void DeleteEndedActions();

  AIContext& m_Context;
  AIList<std::unique_ptr<AIAction>> m_Running;
  AIList<std::unique_ptr<AIAction>> m_Pending;
  bool m_IsUpdating = false;
};
