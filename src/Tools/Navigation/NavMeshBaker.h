#pragma once

#include "Engine/Navigation/NavMeshFile.h"
#include "Tools/Navigation/LevelGeometry.h"

// Bakes the navigation mesh of a level, with a sector for each zone. Removes ground that no character can reach from a
// start. Without starts, it keeps the largest piece. Returns nothing after a warning.
std::optional<NavMeshData> BakeNavMesh(const LevelGeometry& geometry);
