/*
 * Defines the callbacks shared by the game's subsystems and forwards animation events to them.
 */
#include "Game/World/ProgramCallbacks.h"

// Initialised at compile time, so static initialisers in other files can use it already.
constinit ProgramCallbacks g_Callbacks;

void ForwardAnimationEvent(const char* name, intptr_t value)
{
  NamedEventData data(&g_Callbacks.OnAnimationEvent, name, value);
  g_Callbacks.OnAnimationEvent.TriggerCallbacks(&data);
}
