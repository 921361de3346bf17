#pragma once

#include "Engine/Base/Types/Type.h"

extern VModule GameModule;  // contains the type records of all game classes
