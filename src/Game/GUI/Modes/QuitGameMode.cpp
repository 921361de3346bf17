/*
 * Defines the engine type of a mode whose handlers are empty.
 */
#include "Game/GUI/Modes/QuitGameMode.h"

#include "Game/App/GameModule.h"

V_DEFINE_ABSTRACT_CLASS(QuitGameMode, GameMode, GameModule);
