/*
 * Defines the module with constinit, so it is ready before any dynamic initialiser runs.
 */
#include "Game/App/GameModule.h"

constinit VModule GameModule("Vael");
