#include "Game/AI/AIAction.h"

#include "Game/World/VaelGame.h"

AIAction::AIAction(AIContext& context) : m_Context(context), m_StartFrame(VaelGame::Get()->GetFrameCounter()) {}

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

// TODO(ai): add the line to the guard's debug messages.
void AIAction::PrintDebugLine(const char*, VColorRef, float) {}

// Kinds

using ActionMap = AIMap<AIString, const AIActionDescriptor*>;
static ActionMap& GetActionKinds()
{
  static ActionMap s_Kinds;  // used before main
  return s_Kinds;
}

AIActionDescriptor::AIActionDescriptor(const char* key) : m_Key(key)
{
  GetActionKinds()[key] = this;
}

const AIActionDescriptor* AIActionDescriptor::Find(std::string_view key)
{
  const auto found = GetActionKinds().find(key);
  return found == GetActionKinds().end() ? nullptr : found->second;
}

AIVector<AIString> AIActionDescriptor::ListNames()
{
  AIVector<AIString> names;
  for (const auto& [name, descriptor] : GetActionKinds())
    names.push_back(name);
  return names;
}
