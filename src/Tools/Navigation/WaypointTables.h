#pragma once

#include "Tools/Navigation/LevelGeometry.h"

// The file of a zone's search waypoints, with one entry of each kind for every pair: whether they see each other at eye
// height, and the way between them over the navigation mesh of the scene, which is negative without one. Nothing, after
// a warning, when a waypoint is off the mesh.
std::optional<std::string> WriteWaypointTables(const LevelGeometry& level, size_t zone);
