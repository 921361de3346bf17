#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Game/Animations/Character/StateMachines.h"
#include "Game/Animations/GrannyEntity.h"

// Tables

gstate::state_machine* GrannyEntity::GetRootStateMachine() const
{
  return GStateGetStateMachine(m_pBodyInstance.Get());
}

gstate::Node* GrannyEntity::FindState(std::string_view path) const
{
  const gstate::state_machine* root = GetRootStateMachine();
  return root ? root->FindChildRecursively(path) : nullptr;
}

void GrannyEntity::ResolveBodyStates()
{
  BodyStateTable.Fill([this](BodyState state) { return FindState(GetStatePath(state)); });
}

void GrannyEntity::ResolveHeadStates()
{
  const gstate::state_machine* root =
      m_pHeadInstance ? GStateGetStateMachine(m_pHeadInstance.Get()) : GetRootStateMachine();
  HeadStateTable.Fill(
      [root](HeadState state) { return root ? root->FindChildRecursively(GetStatePath(state)) : nullptr; });
}

// Requests

// True if the node is chosen at every level up to the top, so that it plays now or after the running transitions.
static bool IsChainChosen(const gstate::Node* node)
{
  for (; node; node = node->GetParent())
  {
    const gstate::state_machine* machine = GetOwningMachine(node);
    if (machine && GetChosenState(*machine) != node)
      return false;
  }
  return true;
}

void GrannyEntity::StampRequest()
{
  m_RequestStamp = {Vision::GetTimer()->GetTime(), m_fStateMachineTime};
}

// Makes the state the one in which its machine starts the next time. Turns and weapon actions are not kept.
void GrannyEntity::ApplyStartStateRule(gstate::Node& state)
{
  using enum BodyState;
  for (const BodyState passing : {TurnLeft90, TurnLeft180, TurnRight90, TurnRight180, BodyState::DrawWeapon,
                                  BodyState::HolsterWeapon, BodyState::Reload, BodyState::Shoot})
  {
    if (GetState(passing) == &state)
      return;
  }
  GetOwningMachine(&state)->SetStartState(&state);
}

bool GrannyEntity::ChangeState(gstate::state_machine& machine, gstate::Node& state)
{
  const bool isOnItsWay = machine.StartTransitionTo(&state) || GetChosenState(machine) == &state;
  ApplyStartStateRule(state);
  return isOnItsWay || machine.ChangeTo(&state) || machine.Force(&state);
}

bool GrannyEntity::GoToState(gstate::Node* state)
{
  if (!state || !state->GetParent())
    return false;
  const bool isInterrupted = !IsChainChosen(state->GetParent());
  GoToState(state->GetParent());
  gstate::state_machine* machine = GetOwningMachine(state);
  if (!machine)
    return false;
  if (!isInterrupted)
    return GetChosenState(*machine) == state || ChangeState(*machine, *state);
  ForceState(state);  // needs no blending, because the parent blends into this machine
  return true;
}

bool GrannyEntity::GoToStateByPath(std::string_view path)
{
  if (!GoToState(FindState(path)))
    return false;
  StampRequest();
  return true;
}

bool GrannyEntity::RequestChangeTo(gstate::Node* state)
{
  gstate::state_machine* machine = GetOwningMachine(state);
  return machine && !IsActiveElement(state) && ChangeState(*machine, *state);
}

bool GrannyEntity::RequestChangeToByPath(std::string_view path)
{
  return RequestChangeTo(FindState(path));
}

void GrannyEntity::RequestChangeToByName(gstate::Node* state)
{
  gstate::state_machine* machine = GetOwningMachine(state);
  if (!machine || IsActiveElement(state))
    return;
  machine->ChangeToNamed(state->GetName());
  ApplyStartStateRule(*state);
}

bool GrannyEntity::RequestStateRecursive(gstate::Node* state, bool force)
{
  if (!state || !state->GetParent())
    return false;
  RequestStateRecursive(state->GetParent(), false);
  gstate::state_machine* machine = GetOwningMachine(state);
  if (!machine)
    return false;
  return force ? machine->Force(state) : IsActiveElement(state) || machine->ChangeTo(state);
}

bool GrannyEntity::RequestStateByPath(std::string_view path)
{
  if (!RequestStateRecursive(FindState(path), false))
    return false;
  StampRequest();
  return true;
}

void GrannyEntity::RequestRootState(gstate::Node* state)
{
  gstate::state_machine* root = GetRootStateMachine();
  if (!root || !state || GetChosenState(*root) == state)
    return;
  if (root->ChangeToNamed(state->GetName()))
    StampRequest();
  else
    ForceState(state);
}

void GrannyEntity::ReturnToIdle()
{
  RequestRootState(FindState("Idle"));
}

// Forcing

void GrannyEntity::ForceState(gstate::Node* state)
{
  gstate::state_machine* machine = GetOwningMachine(state);
  if (!machine)
    return;
  machine->Force(state);
  ApplyStartStateRule(*state);
}

void GrannyEntity::ForceStateByPath(std::string_view path)
{
  ForceState(FindState(path));
}

void GrannyEntity::ForceStateRecursive(gstate::Node* machineNode, std::string_view childName)
{
  if (!machineNode)
    return;
  ForceStatePathTo(machineNode);
  const auto* machine = gstate::NodeCast<gstate::state_machine>(machineNode);
  for (int i = 0; machine && i < machine->GetChildCount(); ++i)
  {
    if (machine->GetChild(i)->GetName() == childName)
      ForceState(machine->GetChild(i));
  }
}

void GrannyEntity::ForceStatePathTo(gstate::Node* state)
{
  if (state)
    ForceStateRecursive(state->GetParent(), state->GetName());
}

void GrannyEntity::ForceStatePathByPath(std::string_view path)
{
  ForceStatePathTo(FindState(path));
}

// Queries

bool GrannyEntity::IsStateCurrent(const gstate::Node* state) const
{
  for (const gstate::Node* node = state; node; node = node->GetParent())
  {
    if (GetOwningMachine(node) && !IsActiveElement(node))
      return false;
  }
  return state != nullptr;
}

bool GrannyEntity::IsStateActive(const gstate::Node* state) const
{
  for (const gstate::Node* node = state; node; node = node->GetParent())
  {
    const gstate::state_machine* machine = GetOwningMachine(node);
    if (!machine || GetChosenState(*machine) == node)
      continue;
    const gstate::Transition* transition = machine->GetRunningTransition();
    if (!transition || transition->GetSource() != node)
      return false;
  }
  return state != nullptr;
}

bool GrannyEntity::IsInStateByPath(std::string_view path) const
{
  return IsStateActive(FindState(path));
}

gstate::Transition* GrannyEntity::GetRootTransition() const
{
  return m_pBodyInstance ? GetRootStateMachine()->GetRunningTransition() : nullptr;
}

VString GrannyEntity::GetRootTransitionSourceName() const
{
  const gstate::Transition* transition = GetRootTransition();
  return transition ? transition->GetSource()->GetName() : VString();
}

VString GrannyEntity::GetRootTransitionTargetName() const
{
  const gstate::Transition* transition = GetRootTransition();
  return transition ? transition->GetTarget()->GetName() : VString();
}

VString GrannyEntity::GetCurrentStatePath() const
{
  const gstate::Node* node = m_pBodyInstance ? GetRootStateMachine()->GetCurrentState() : nullptr;
  VString path = node ? node->GetName() : VString();
  while (const auto* machine = gstate::NodeCast<gstate::state_machine>(node))
  {
    node = machine->GetActiveElement();
    if (node)
      path += VString("|") + node->GetName();
  }
  return path;
}

using StateSelector = gstate::Node* (*)(const gstate::state_machine& machine);

// Appends the paths of all leaves below a node, following the selected state of each machine.
static void CollectLeafPaths(const gstate::Node& node, const VString& path, StateSelector select,
                             std::vector<VString>& paths)
{
  if (const auto* machine = gstate::NodeCast<gstate::state_machine>(&node))
  {
    const gstate::Node* state = select(*machine);
    if (!state)
      return;
    const VString statePath = path + "|" + state->GetName();
    const size_t countBefore = paths.size();
    CollectLeafPaths(*state, statePath, select, paths);
    if (paths.size() == countBefore)
      paths.push_back(statePath);
  }
  else if (const auto* blend = gstate::NodeCast<gstate::container>(&node))
  {
    for (int i = 0; i < blend->GetChildCount(); ++i)
      CollectLeafPaths(*blend->GetChild(i), path + "|" + blend->GetChild(i)->GetName(), select, paths);
  }
}

std::vector<VString> GrannyEntity::GetCurrentStatePaths() const
{
  const StateSelector getCurrent = [](const gstate::state_machine& machine) { return machine.GetCurrentState(); };
  std::vector<VString> paths;
  if (const gstate::Node* state = m_pBodyInstance ? getCurrent(*GetRootStateMachine()) : nullptr)
    CollectLeafPaths(*state, state->GetName(), getCurrent, paths);
  return paths;
}

// For a running transition, returns the target; for a one-shot, the states to which the character returns.
std::vector<VString> GrannyEntity::GetStatePathsToSave() const
{
  const gstate::Node* state = m_pBodyInstance ? GetChosenState(*GetRootStateMachine()) : nullptr;
  if (!gstate::NodeCast<gstate::container>(state))
    state = FindState("Normal");
  std::vector<VString> paths;
  if (state)
    CollectLeafPaths(*state, state->GetName(), GetChosenState, paths);
  return paths;
}

const char* GrannyEntity::GetActiveMoveStateName() const
{
  const auto* machine = gstate::NodeCast<gstate::state_machine>(GetState(BodyState::UpperBody));
  if (!IsStateActive(machine) || m_UpperBody.state == LayerState::AtRest || !machine->GetCurrentState())
    return nullptr;
  return machine->GetCurrentState()->GetName().AsChar();
}

// Parameters

float GrannyEntity::GetNodeParameter(const gstate::Node* node, int index) const
{
  if (!m_pBodyInstance)
    return -1.0f;
  const auto* parameters = gstate::NodeCast<gstate::parameters>(node);
  return parameters ? parameters->GetValue(index) : 0.0f;
}

void GrannyEntity::SetNodeParameter(gstate::Node* node, int index, float value)
{
  if (auto* parameters = gstate::NodeCast<gstate::parameters>(node); parameters && m_pBodyInstance)
    parameters->SetValue(index, value);
}

void GrannyEntity::SetAvatarParameter(float value)
{
  SetNodeParameter(FindState("Avatar|Parameters"), 0, value);
}

void GrannyEntity::InitStateMachineParameters()
{
  if (!BodyStateTable.IsFilled())
    return;
  m_UpperBody.state = LayerState::AtRest;
  SetNodeParameter(GetState(BodyState::LayerParameters), kParameter_Layer, 1.0f);
}

bool GrannyEntity::IsNodeParameterInRange() const
{
  const float angle = GetNodeParameter(GetState(BodyState::LocomotionParameters), kParameter_MoveAngle);
  return angle >= 10.0f && angle <= 350.0f;
}
