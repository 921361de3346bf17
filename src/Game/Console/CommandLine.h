#pragma once

#include "Game/Console/ConsoleRecord.h"

// The commands of a line. They are separated by ";", their words by blanks. Text in double quotes keeps both and loses
// the quotes; a quote without its partner reaches to the end. Every command has at least one word.
std::vector<ConsoleArgs> ParseCommandLine(std::string_view line);
