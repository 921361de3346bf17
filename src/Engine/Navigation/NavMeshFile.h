#pragma once

#include "Engine/Navigation/NavMesh.h"

#include <optional>

// The content of a ".nav" file.
struct NavMeshData
{
  struct Node
  {
    std::array<uint32_t, 3> vertices{};  // indices into the sector's vertices; counter-clockwise from above
    std::array<GlobalNodeID, 3> neighbours;
    uint16_t surfaceType = 0;
    uint8_t userValue = 0;
  };
  struct Sector
  {
    VString name;
    std::vector<hkvVec3> vertices;
    std::vector<Node> nodes;

    std::array<hkvVec3, 3> GetCorners(const Node& node) const;
  };

  float heightOffset = 10.0f;
  float verticalTolerance = 50.0f;
  float cellSize = 10.0f;
  float wallDistance = 40.0f;
  std::vector<Sector> sectors;

  // Makes neighbours of the nodes whose edges have the same two end points, within and between sectors.
  void LinkNeighbours();
};

std::vector<uint8_t> WriteNavMeshFile(NavMeshData data);
// Returns nothing, after one warning with the name, when the bytes are not a valid mesh.
std::optional<NavMeshData> ReadNavMeshFile(std::span<const uint8_t> bytes, const char* fileName);
