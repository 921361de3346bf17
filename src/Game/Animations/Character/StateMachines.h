#pragma once

#include "Engine/Animation/StateMachine/Instance.h"

#include <optional>
#include <string_view>

enum class Mood : int32_t;

// Helpers for the state machines, shared by the files of GrannyEntity and its base classes.

// Indices of parameters. The comments name the nodes that have them.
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

// Returns null for a null node, for the top machine, and for children of blends and layers.
inline gstate::state_machine* GetOwningMachine(const gstate::Node* state)
{
  return state ? gstate::NodeCast<gstate::state_machine>(state->GetParent()) : nullptr;
}

// Returns the current state or, during a transition, its target.
inline gstate::Node* GetChosenState(const gstate::state_machine& machine)
{
  const gstate::Transition* transition = machine.GetRunningTransition();
  return transition ? transition->GetTarget() : machine.GetCurrentState();
}

// True if the state is current in its own machine, even if that machine itself is not playing.
inline bool IsActiveElement(const gstate::Node* state)
{
  const gstate::state_machine* machine = GetOwningMachine(state);
  return machine && machine->GetActiveElement() == state;
}

// Returns the mood whose face has that path, such as "Head|Moods|Happy".
std::optional<Mood> FindMood(std::string_view path);
