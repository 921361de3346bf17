#pragma once

#include "Engine/Base/Math/Vector.h"

#include <map>
#include <string>
#include <vector>

class AIBTNode;

// All that goes on in the level at this moment, as sorted lines of text: what the guards do and know, which nodes of
// cutscenes run, which lamps are on. A line that comes or goes between two frames is something that happens.
std::vector<std::string> ListFacts();

// The innermost nodes of a guard's behaviour tree that run: actions, with few exceptions.
std::vector<AIBTNode*> GetRunningLeaves(AIBTNode& root);

std::map<std::string, hkvVec3> ListPlaces();  // of the characters, and where the camera looks
