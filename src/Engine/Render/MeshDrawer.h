#pragma once

#include "Engine/Render/Device/Graphics.h"
#include "Engine/Render/MeshBuffer.h"

// Issues draw calls with the current program and state.
class VMeshDrawer
{
public:
  static void Draw(const VisMeshBuffer_cl& mesh) { Draw(mesh, 0, mesh.GetPrimitiveCount()); }
  static void Draw(const VisMeshBuffer_cl& mesh, int firstPrimitive, int primitiveCount);

  struct Source  // a mesh and the vertex attributes that it supplies
  {
    const VisMeshBuffer_cl* mesh;
    unsigned int streamMask;
  };
  // Draws from several meshes with the indices of the first.
  static void Draw(std::span<const Source> sources, int firstPrimitive, int primitiveCount);

  // Draws transient vertices.
  static void DrawTriangles(std::span<const VSimpleVertex> vertices);
  static void DrawQuads(std::span<const VSimpleVertex> vertices);  // four corners each, in order around the quad

  // Several index ranges of one mesh, drawn together.
  struct Ranges
  {
    std::vector<GLsizei> counts;         // numbers of indices
    std::vector<const void*> positions;  // byte offsets in the index buffer
    void Clear();
    void Add(const VisMeshBuffer_cl::Chunk& chunk);  // merges the chunk with the previous range if they are adjacent
  };
  static void Draw(const VisMeshBuffer_cl& mesh, const Ranges& ranges);
};
