#pragma once

#include "Engine/Scene/Loading/LevelObjects.h"

// Checks the graph of a cutscene for links to missing nodes and channels, and for nodes that can never start. Each
// fault is a warning with file and line.
void CheckCutscene(const VString& fileName, const VObjectRecord& cutscene);
