/*
 * Turns state paths and table entries into nodes of the body's state machine, then changes, forces
 * or queries them. Machines are nested, so entering a state works from the outermost parent
 * inwards, and asking whether it plays climbs from the node to the root. Nodes without an owning
 * machine, such as the children of a blend, have nothing to choose and are passed over. The tables
 * must be filled before the lookups by enum value can find anything. Requests by path also stamp
 * the time at which they succeeded, and most changes decide in which state a machine starts the
 * next time.
 */
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Game/Animations/Character/StateMachines.h"
#include "Game/Animations/Character/StatefulCharacter.h"

// Tables

gstate::state_machine* StatefulCharacter::GetRootStateMachine() const
{
  return GStateGetStateMachine(m_pBodyInstance.Get());
}

gstate::Node* StatefulCharacter::FindState(std::string_view path) const
{
  const gstate::state_machine* root = GetRootStateMachine();
  return root ? root->FindChildRecursively(path) : nullptr;
}

// Without a body state machine, FindState returns null for each path, so the whole table is filled
// with null.
void StatefulCharacter::ResolveBodyStates()
{
  BodyStateTable.Fill([this](BodyState state) { return FindState(GetStatePath(state)); });
}

void StatefulCharacter::ResolveHeadStates()
{
  // A character without a separate head instance has its face states in the body's machine, so the
  // same paths are searched there.
  const gstate::state_machine* root =
      m_pHeadInstance ? GStateGetStateMachine(m_pHeadInstance.Get()) : GetRootStateMachine();
  HeadStateTable.Fill(
      [root](HeadState state) { return root ? root->FindChildRecursively(GetStatePath(state)) : nullptr; });
}

void StatefulCharacter::ResolveCoverStates(bool isBig)
{
  // One enum value stands for different paths at small and big cover, so the table must be filled
  // again when the size changes.
  m_CoverStateTable.Fill([&](CoverState state) { return FindState(GetStatePath(state, isBig)); });
}

// Requests

// True if the node is chosen at every level up to the top, so that it plays now or after the running transitions.
static bool IsChainChosen(const gstate::Node* node)
{
  for (; node; node = node->GetParent())
  {
    // A node without an owning machine plays whenever its parent does, so only its ancestors
    // decide.
    const gstate::state_machine* machine = GetOwningMachine(node);
    if (machine && GetChosenState(*machine) != node)
      return false;
  }
  return true;
}

void StatefulCharacter::StampRequest()
{
  // Keeps two clocks: the global timer, and the body machine's own time, from which
  // GetTimeSinceRequest measures.
  m_RequestStamp = {Vision::GetTimer()->GetTime(), m_fStateMachineTime};
}

// Makes the state the one in which its machine starts the next time. Turns and weapon actions are not kept.
void StatefulCharacter::ApplyStartStateRule(gstate::Node& state)
{
  using enum BodyState;
  // If one of these became the start state, re-entering the machine would repeat the turn or the
  // reload.
  for (const BodyState passing : {TurnLeft90, TurnLeft180, TurnRight90, TurnRight180, BodyState::DrawWeapon,
                                  BodyState::HolsterWeapon, BodyState::Reload, BodyState::Shoot})
  {
    if (GetState(passing) == &state)
      return;
  }
  // Callers must have checked that the state has an owning machine, because the result is used
  // without a test.
  GetOwningMachine(&state)->SetStartState(&state);
}

bool StatefulCharacter::ChangeState(gstate::state_machine& machine, gstate::Node& state)
{
  // The chosen state is tested after the attempt, so a refused transition still counts as success
  // if the state is already current or the target of a running transition.
  const bool isOnItsWay = machine.StartTransitionTo(&state) || GetChosenState(machine) == &state;
  ApplyStartStateRule(state);
  // Falls back in order of smoothness: a direct change is tried only without a transition, and
  // forcing only if that fails too.
  return isOnItsWay || machine.ChangeTo(&state) || machine.Force(&state);
}

bool StatefulCharacter::GoToState(gstate::Node* state)
{
  if (!state || !state->GetParent())
    return false;
  // Must be determined before the parents are entered, because afterwards they would count as
  // chosen. Going from Idle to "Normal|Move|UpperBody|Reload", for example, only Normal is blended
  // to; the states below it were not playing, so they are forced.
  const bool isInterrupted = !IsChainChosen(state->GetParent());
  // The result is ignored: it is false for the root and for parents without an owning machine,
  // neither of which prevents entering this state.
  GoToState(state->GetParent());
  gstate::state_machine* machine = GetOwningMachine(state);
  if (!machine)
    return false;
  // A state that is already chosen is left alone, so its clip goes on and the start state is
  // unchanged.
  if (!isInterrupted)
    return GetChosenState(*machine) == state || ChangeState(*machine, *state);
  ForceState(state);  // needs no blending, because the parent blends into this machine
  return true;
}

bool StatefulCharacter::GoToStateByPath(std::string_view path)
{
  if (!GoToState(FindState(path)))
    return false;
  // The stamp is renewed even if the state was already chosen, because GoToState reports success
  // then.
  StampRequest();
  return true;
}

bool StatefulCharacter::RequestChangeTo(gstate::Node* state)
{
  gstate::state_machine* machine = GetOwningMachine(state);
  // Compares with the active element, not with the chosen state. During a transition towards this
  // state, the call therefore still reaches ChangeState, which reports success.
  return machine && !IsActiveElement(state) && ChangeState(*machine, *state);
}

bool StatefulCharacter::RequestChangeToByPath(std::string_view path)
{
  return RequestChangeTo(FindState(path));
}

void StatefulCharacter::RequestChangeToByName(gstate::Node* state)
{
  gstate::state_machine* machine = GetOwningMachine(state);
  if (!machine || IsActiveElement(state))
    return;
  machine->ChangeToNamed(state->GetName());
  // Happens whether or not the machine accepted the change, so a refused request still affects the
  // next start.
  ApplyStartStateRule(*state);
}

bool StatefulCharacter::RequestStateRecursive(gstate::Node* state, bool force)
{
  if (!state || !state->GetParent())
    return false;
  // Force is not passed on: restarting a parent would also interrupt everything else that plays in
  // it.
  RequestStateRecursive(state->GetParent(), false);
  gstate::state_machine* machine = GetOwningMachine(state);
  if (!machine)
    return false;
  // Forcing skips the test for the active element, so that a state that already plays starts
  // again.
  return force ? machine->Force(state) : IsActiveElement(state) || machine->ChangeTo(state);
}

bool StatefulCharacter::RequestStateByPath(std::string_view path)
{
  // Paths that name a mood belong to the face. They leave the body and its request stamp alone,
  // and the mood takes the lips only while no line of dialogue moves them.
  if (const std::optional<Mood> mood = FindMood(path))
    return SetMood(*mood, false, !m_IsTalking);
  if (!RequestStateRecursive(FindState(path), false))
    return false;
  StampRequest();
  return true;
}

void StatefulCharacter::RequestRootState(gstate::Node* state)
{
  gstate::state_machine* root = GetRootStateMachine();
  // Repeated calls do not disturb a transition that already leads to the state.
  if (!root || !state || GetChosenState(*root) == state)
    return;
  // Only an accepted change is stamped. The fallback switches at once and also makes the state the
  // start state.
  if (root->ChangeToNamed(state->GetName()))
    StampRequest();
  else
    ForceState(state);
}

void StatefulCharacter::ReturnToIdle()
{
  RequestRootState(FindState("Idle"));
}

// Forcing

void StatefulCharacter::ForceState(gstate::Node* state)
{
  gstate::state_machine* machine = GetOwningMachine(state);
  if (!machine)
    return;
  machine->Force(state);
  ApplyStartStateRule(*state);
}

void StatefulCharacter::ForceStateByPath(std::string_view path)
{
  ForceState(FindState(path));
}

// Works in turns with ForceStatePathTo: each climbs one level until there is no parent, then the
// levels are forced from the outside in. A machine must be forced before its child, or the child
// would be set in a machine that does not play.
void StatefulCharacter::ForceStateRecursive(gstate::Node* machineNode, std::string_view childName)
{
  if (!machineNode)
    return;
  ForceStatePathTo(machineNode);
  // A parent that is no state machine, such as a blend, has no state to select, so the loop is
  // skipped.
  const auto* machine = gstate::NodeCast<gstate::state_machine>(machineNode);
  for (int i = 0; machine && i < machine->GetChildCount(); ++i)
  {
    if (machine->GetChild(i)->GetName() == childName)
      ForceState(machine->GetChild(i));
  }
}

void StatefulCharacter::ForceStatePathTo(gstate::Node* state)
{
  if (state)
    ForceStateRecursive(state->GetParent(), state->GetName());
}

void StatefulCharacter::ForceStatePathByPath(std::string_view path)
{
  ForceStatePathTo(FindState(path));
}

// Queries

bool StatefulCharacter::IsStateCurrent(const gstate::Node* state) const
{
  for (const gstate::Node* node = state; node; node = node->GetParent())
  {
    // Every level must have settled: a transition in any enclosing machine makes the result false,
    // even if the state itself is not changing.
    if (GetOwningMachine(node) && !IsActiveElement(node))
      return false;
  }
  return state != nullptr;
}

bool StatefulCharacter::IsStateActive(const gstate::Node* state) const
{
  for (const gstate::Node* node = state; node; node = node->GetParent())
  {
    const gstate::state_machine* machine = GetOwningMachine(node);
    if (!machine || GetChosenState(*machine) == node)
      continue;
    // The chosen state is the target of a running transition, so its source needs this second
    // test. While Idle blends to Normal, both are active.
    const gstate::Transition* transition = machine->GetRunningTransition();
    if (!transition || transition->GetSource() != node)
      return false;
  }
  return state != nullptr;
}

bool StatefulCharacter::IsInStateByPath(std::string_view path) const
{
  return IsStateActive(FindState(path));
}

gstate::Transition* StatefulCharacter::GetRootTransition() const
{
  return m_pBodyInstance ? GetRootStateMachine()->GetRunningTransition() : nullptr;
}

VString StatefulCharacter::GetRootTransitionSourceName() const
{
  const gstate::Transition* transition = GetRootTransition();
  return transition ? transition->GetSource()->GetName() : VString();
}

VString StatefulCharacter::GetRootTransitionTargetName() const
{
  const gstate::Transition* transition = GetRootTransition();
  return transition ? transition->GetTarget()->GetName() : VString();
}

VString StatefulCharacter::GetCurrentStatePath() const
{
  const gstate::Node* node = m_pBodyInstance ? GetRootStateMachine()->GetCurrentState() : nullptr;
  VString path = node ? node->GetName() : VString();
  while (const auto* machine = gstate::NodeCast<gstate::state_machine>(node))
  {
    // If a nested machine has no active element, the path ends with the name of that machine.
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
  // The given path already contains the node's own name; only the names below it are appended.
  if (const auto* machine = gstate::NodeCast<gstate::state_machine>(&node))
  {
    const gstate::Node* state = select(*machine);
    if (!state)
      return;
    const VString statePath = path + "|" + state->GetName();
    // If the recursion adds nothing, the state is itself the end of the path. A blend of plain
    // clips is therefore listed once under its own name, not once per clip.
    const size_t countBefore = paths.size();
    CollectLeafPaths(*state, statePath, select, paths);
    if (paths.size() == countBefore)
      paths.push_back(statePath);
  }
  else if (const auto* blend = gstate::NodeCast<gstate::container>(&node))
  {
    // The children of a blend play together, so each can contribute paths of its own.
    for (int i = 0; i < blend->GetChildCount(); ++i)
      CollectLeafPaths(*blend->GetChild(i), path + "|" + blend->GetChild(i)->GetName(), select, paths);
  }
}

std::vector<VString> StatefulCharacter::GetCurrentStatePaths() const
{
  const StateSelector getCurrent = [](const gstate::state_machine& machine) { return machine.GetCurrentState(); };
  std::vector<VString> paths;
  if (const gstate::Node* state = m_pBodyInstance ? getCurrent(*GetRootStateMachine()) : nullptr)
    CollectLeafPaths(*state, state->GetName(), getCurrent, paths);
  return paths;
}

// For a running transition, returns the target; for a one-shot, the states to which the character returns.
std::vector<VString> StatefulCharacter::GetStatePathsToSave() const
{
  const gstate::Node* state = m_pBodyInstance ? GetChosenState(*GetRootStateMachine()) : nullptr;
  // A top-level state without children is a one-shot. The states chosen below Normal are saved in
  // its place.
  if (!gstate::NodeCast<gstate::container>(state))
    state = FindState("Normal");
  std::vector<VString> paths;
  if (state)
    CollectLeafPaths(*state, state->GetName(), GetChosenState, paths);
  return paths;
}

// Parameters

float StatefulCharacter::GetNodeParameter(const gstate::Node* node, int index) const
{
  if (!m_pBodyInstance)
    return -1.0f;
  const auto* parameters = gstate::NodeCast<gstate::parameters>(node);
  // A node of another type yields 0, whereas a missing body yields -1.
  return parameters ? parameters->GetValue(index) : 0.0f;
}

void StatefulCharacter::SetNodeParameter(gstate::Node* node, int index, float value)
{
  if (auto* parameters = gstate::NodeCast<gstate::parameters>(node); parameters && m_pBodyInstance)
    parameters->SetValue(index, value);
}

void StatefulCharacter::SetAvatarParameter(float value)
{
  SetNodeParameter(FindState("Avatar|Parameters"), 0, value);
}

bool StatefulCharacter::IsNodeParameterInRange() const
{
  const float angle = GetNodeParameter(GetState(BodyState::LocomotionParameters), kParameter_MoveAngle);
  // Degrees, with a tolerance around straight ahead: 5 and 355 count as forwards, 90 and 180 do
  // not. The fallback values 0 and -1 also lie outside the range.
  return angle >= 10.0f && angle <= 350.0f;
}

// Events

void StatefulCharacter::RaiseAnimationEvents()
{
  // The interval ends at the current instance time. At time 2.0 with a step of 0.25, it starts at
  // 1.75. The instance must therefore have advanced already, and a second call in the same frame
  // would cover the same events again.
  if (m_pBodyInstance)
    GStateProcessInterval(*m_pBodyInstance, GStateInstanceTime(*m_pBodyInstance) - m_fTimeStep, m_fTimeStep);
}
