/*
 * Registers GameMode with the engine's type system as an abstract class.
 */
#include "Game/GUI/GameMode.h"

#include "Game/App/GameModule.h"

V_DEFINE_ABSTRACT_CLASS(GameMode, VisTypedEngineObject_cl, GameModule);
