#pragma once

#include "Game/Console/ConsoleRecord.h"

// Splits a line into commands at ";" and into words at blanks. Double quotes protect both and are removed; an unclosed
// quote runs to the end of the line. Empty commands are dropped.
std::vector<ConsoleArgs> ParseCommandLine(std::string_view line);

// Joins the words, beginning with the given index, into a command line, and adds quotes where necessary. A single word
// is returned unchanged, so that a whole line containing ";" can be passed as one argument.
VString MakeCommandLine(const ConsoleArgs& args, int from);

// Runs "exec" on a file. The path is never parsed, so it may contain quotes and semicolons.
void ExecuteCommandFile(const VString& path);
