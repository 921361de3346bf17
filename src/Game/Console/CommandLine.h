#pragma once

#include "Game/Console/ConsoleRecord.h"

// Splits a line into commands at ";" and into words at blanks. Double quotes protect both and are removed; an unclosed
// quote runs to the end of the line. Empty commands are dropped.
std::vector<ConsoleArgs> ParseCommandLine(std::string_view line);

// Joins the words from an index on into a command line, quoting as needed. A single word is taken as the whole line,
// which is how a line containing ";" is passed as an argument.
VString MakeCommandLine(const ConsoleArgs& args, int from);

// Runs "exec" on a file. The path is never parsed, so it may contain quotes and semicolons.
void ExecuteCommandFile(const VString& path);
