#pragma once

#include "Engine/Base/VString.h"

#include <set>

// Checks the names in the files that define the game beside its levels: takedowns, gifts, camera modes, the campaign
// and materials. The game leaves out what it can't find. Each fault is a warning with file and line.
void CheckDefinitions(const std::set<VString, VLessI>& objectKeys);  // of all levels
