#pragma once

#include "Engine/Base/VString.h"

// Checks the behaviour trees of the guards in the data directories. Each fault is a warning with file and line.
void CheckBehaviorTrees();

// Converts the error of an AI loader, such as "Line #7: what is wrong", to a warning with file and line. If the text
// names files, the innermost counts: "... (AIBT/guard/idle.xml): Line #7: what is wrong".
void WarnAboutLoadError(const char* fileName, const VString& error);
