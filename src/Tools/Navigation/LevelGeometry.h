#pragma once

#include "Engine/Scene/Meshes/MeshTree.h"

#include <optional>

// The collision triangles of a scene that a walking character has to respect, in world space.
struct LevelGeometry
{
  struct Waypoint  // a place that guards search
  {
    int64_t id;
    hkvVec3 position;
  };

  std::vector<VString> zoneNames;
  std::vector<VTriangle> triangles;              // counter-clockwise from outside
  std::vector<int> triangleZones;                // one for each triangle
  std::vector<hkvVec3> starts;                   // places where characters are put
  std::vector<std::vector<Waypoint>> waypoints;  // waypoints of each zone

  // Reads the scene's file and its zone files from the data directories. Returns nothing after a warning.
  static std::optional<LevelGeometry> Load(const VString& sceneFile);
};
