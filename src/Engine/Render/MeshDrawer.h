#pragma once

#include "Engine/Render/Device/Graphics.h"
#include "Engine/Render/MeshBuffer.h"

// Sends triangles to the graphics card, with whatever program and state are set.
class VMeshDrawer
{
public:
  static void Draw(const VisMeshBuffer_cl& mesh) { Draw(mesh, 0, mesh.GetPrimitiveCount()); }
  static void Draw(const VisMeshBuffer_cl& mesh, int firstPrimitive, int primitiveCount);

  struct Source  // of vertex data
  {
    const VisMeshBuffer_cl* mesh;
    unsigned int streamMask;
  };
  static void Draw(std::span<const Source> sources, int firstPrimitive, int primitiveCount);  // indices of the first

  // Vertices that are needed once.
  static void DrawTriangles(std::span<const VSimpleVertex> vertices);
  static void DrawQuads(std::span<const VSimpleVertex> vertices);  // four corners each, around the border

  // Many pieces of one mesh at once.
  struct Ranges
  {
    std::vector<GLsizei> counts;         // of indices
    std::vector<const void*> positions;  // in the index buffer
    void Clear();
    void Add(const VisMeshBuffer_cl::Chunk& chunk);  // joins it to the last one when it follows that
  };
  static void Draw(const VisMeshBuffer_cl& mesh, const Ranges& ranges);
};
