#pragma once

#include "Tools/Characters/Meshing/Surface.h"

#include <array>
#include <span>

// The way in which one triangle may be laid flat.
struct ChartWish
{
  int group = 0;  // triangles of different groups never share a chart
  std::array<hkvVec3, 3>
      axes{};                   // orthonormal, the same within a group; the chart faces along one of them or against it
  hkvVec3 preference{1, 1, 1};  // one factor for each axis
  float density = 1;            // relative texels per cm, the same within a group
};

// A surface cut into charts that are packed into one square texture.
struct Atlas
{
  struct Vertex
  {
    uint32_t source;  // index of the surface's vertex
    hkvVec2 texel;
    hkvVec3 alongU;  // direction in which u grows; v grows along the cross product of the normal and this vector
  };
  std::vector<Vertex> vertices;
  std::vector<uint32_t> indices;  // the surface's triangles in their original order
};

// Takes one wish for each triangle.
Atlas MakeAtlas(const Surface& surface, std::span<const ChartWish> wishes, int textureSize);
