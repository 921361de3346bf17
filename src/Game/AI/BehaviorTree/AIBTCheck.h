#pragma once

class AIBTLib;
class AIBTTreeDef;

// Warns, with file and line, of what loading lets pass in a tree: parameters that are missing, unknown or nonsense,
// names that nothing has, and a missing branch for the dead, who go on thinking.
void CheckBehaviorTree(const AIBTLib& library, const AIBTTreeDef& tree);
