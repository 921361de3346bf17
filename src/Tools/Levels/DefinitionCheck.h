#pragma once

#include "Engine/Base/VString.h"

#include <set>

// Checks the names in the files that define the game apart from its levels: takedowns, gifts, camera modes, the
// campaign and materials. The game ignores names that it can't find. Each fault is a warning with file and line. The
// object keys are those of all levels.
void CheckDefinitions(const std::set<VString, VLessI>& objectKeys);
