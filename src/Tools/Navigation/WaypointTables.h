#pragma once

#include "Tools/Navigation/LevelGeometry.h"

// Returns the file of a zone's search waypoints. For every pair, it tells whether they see each other at eye height,
// and how long the way between them is on the scene's navigation mesh. The length is negative if there is no way.
// Returns nothing, after a warning, if a waypoint is not on the mesh.
std::optional<std::string> WriteWaypointTables(const LevelGeometry& level, size_t zone);
