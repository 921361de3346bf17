#include "Game/AI/AIActionMgr.h"

#include <algorithm>

AIActionMgr::~AIActionMgr() = default;

void AIActionMgr::AddPending(std::unique_ptr<AIAction> action)
{
  m_Pending.push_back(std::move(action));
}

void AIActionMgr::AddRunning(std::unique_ptr<AIAction> action)
{
  m_Running.push_back(std::move(action));
}

// TODO(ai): start, run and remove the actions.
void AIActionMgr::RemoveAction(AIAction*) {}
void AIActionMgr::Update() {}
