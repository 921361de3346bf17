#pragma once

#include "Engine/Animation/StateMachine/Instance.h"

// What the files of GrannyEntity share about its state machines.

// Indices into the parameters nodes.
enum CharacterParameter
{
  kParameter_Layer = 0,  // BodyState::LayerParameters

  kParameter_MoveAngle = 0,  // BodyState::LocomotionParameters
  kParameter_RunBlend = 1,

  kParameter_WalkFraction = 0,  // BodyState::WalkRunParameters
  kParameter_RunFraction = 1,
  kParameter_Running = 2,

  kParameter_RaisedMood = 0,  // HeadState::Parameters
  kParameter_VocalStrength = 1,
};

// Null for a null node, the top machine, and the children of blends and layers.
inline gstate::state_machine* GetOwningMachine(const gstate::Node* state)
{
  return state ? gstate::NodeCast<gstate::state_machine>(state->GetParent()) : nullptr;
}

// The current state, or the target of the running transition.
inline gstate::Node* GetChosenState(const gstate::state_machine& machine)
{
  const gstate::Transition* transition = machine.GetRunningTransition();
  return transition ? transition->GetTarget() : machine.GetCurrentState();
}

// Whether the state is current in its own machine, even if nothing plays that machine.
inline bool IsActiveElement(const gstate::Node* state)
{
  const gstate::state_machine* machine = GetOwningMachine(state);
  return machine && machine->GetActiveElement() == state;
}
