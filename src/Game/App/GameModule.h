#pragma once

#include "Engine/Base/Types/Type.h"

extern VModule GameModule;  // the type records of all game classes
