#pragma once

// Checks the behaviour trees of the guards in the data directories. Each fault is a warning with file and line.
void CheckBehaviorTrees();
