#pragma once

#include "Engine/Base/Math/Vector.h"

#include <map>
#include <string>
#include <vector>

class AIBTNode;

// Returns everything that goes on in the level at this moment, as sorted lines of text: what the guards do and know,
// which nodes of cutscenes run, which lamps are on. If a line appears or disappears between two frames, something has
// happened.
std::vector<std::string> ListFacts();

// Returns the innermost running nodes of a guard's behaviour tree. With few exceptions, these are actions.
std::vector<AIBTNode*> GetRunningLeaves(AIBTNode& root);

std::map<std::string, hkvVec3> ListPlaces();  // positions of the characters, and the point that the camera looks at
