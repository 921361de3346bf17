#pragma once

#include "Tools/Characters/Figure/Figure.h"
#include "Tools/Characters/Meshing/Charts.h"

// The resolution of one part of a figure's mesh.
struct PartDetail
{
  FigurePart part;
  float cellSize;  // cm
  size_t triangleCount;
};

// Triangles of a figure in the modelling pose that share one set of textures.
struct FigureMesh
{
  Surface surface;
  std::vector<FigurePart> parts;  // one for each vertex of the surface, like the normals
  std::vector<hkvVec3> normals;
  Atlas atlas;
  int textureSize = 0;

  FigurePart GetPartOfTriangle(size_t triangle) const { return parts[surface.indices[3 * triangle]]; }
  hkvVec3 GetTangent(const Atlas::Vertex& vertex) const;
};

FigureMesh MakeFigureMesh(const Figure& figure, std::span<const PartDetail> parts, int textureSize);
