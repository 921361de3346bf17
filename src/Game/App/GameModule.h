#pragma once

#include "Engine/Base/Type.h"

extern VModule GameModule;  // all classes of the game that are made by name
