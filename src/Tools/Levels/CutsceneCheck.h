#pragma once

#include "Engine/Scene/Loading/LevelObjects.h"

// Checks the graph of a cutscene: links to nodes and channels that aren't there, and nodes that can never start. Each
// fault is a warning with file and line.
void CheckCutscene(const VString& fileName, const VObjectRecord& cutscene);
