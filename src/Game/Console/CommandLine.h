#pragma once

#include "Game/Console/ConsoleRecord.h"

// The commands of a line. They are separated by ";", their words by blanks. Text in double quotes keeps both and loses
// the quotes; a quote without its partner reaches to the end. Every command has at least one word.
std::vector<ConsoleArgs> ParseCommandLine(std::string_view line);

// The words from there on as a command line that gives them again. One word alone is taken as the whole line: that is
// how a line with ";" comes as an argument.
VString MakeCommandLine(const ConsoleArgs& args, int from);

// Runs "exec" on a file. The path is never parsed, so it may contain quotes and semicolons.
void ExecuteCommandFile(const VString& path);
