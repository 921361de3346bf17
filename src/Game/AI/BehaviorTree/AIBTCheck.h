#pragma once

class AIBTLib;
class AIBTTreeDef;

// Warns, with file and line, of mistakes in a tree that the loader accepts: missing, unknown or meaningless parameters,
// names that don't exist, and a missing branch for dead guards, whose trees go on ticking.
void CheckBehaviorTree(const AIBTLib& library, const AIBTTreeDef& tree);
