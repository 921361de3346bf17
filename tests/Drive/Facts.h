#pragma once

#include <string>
#include <vector>

// All that goes on in the level at this moment, as sorted lines of text: what the guards do and know, which nodes of
// cutscenes run, which lamps are on. A line that comes or goes between two frames is something that happens.
std::vector<std::string> ListFacts();
