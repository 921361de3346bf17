#pragma once

#include "Engine/Base/Types/Type.h"

extern VModule GameModule;  // all classes of the game that are made by name
