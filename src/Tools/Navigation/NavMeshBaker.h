#pragma once

#include "Engine/Navigation/NavMeshFile.h"
#include "Tools/Navigation/LevelGeometry.h"

// The navigation mesh of a level, with a sector for each zone. Ground that no character can reach from a start is left
// out; without starts the largest piece is kept. Nothing after a warning.
std::optional<NavMeshData> BakeNavMesh(const LevelGeometry& geometry);
