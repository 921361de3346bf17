#pragma once

#include "Engine/Base/Math/Bounds.h"
#include "Engine/Base/Math/Color.h"
#include "Engine/Render/Shaders/ShaderPass.h"

#include <cstdint>
#include <span>

class VBaseMesh;
class VMeshData;

// A corner of what effects draw: full-screen quads, volumes, quads in the world.
struct VSimpleVertex
{
  hkvVec3 position;
  hkvVec2 texCoord;
  VColorRef color{255, 255, 255};
};

// Triangles in the memory of the graphics card.
class VisMeshBuffer_cl : public VRefTarget
{
public:
  // Three indices a triangle; without any the vertices are drawn in their order.
  static VSmartPtr<VisMeshBuffer_cl> Create(std::span<const VSimpleVertex> vertices,
                                            std::span<const uint32_t> indices = {});
  static VSmartPtr<VisMeshBuffer_cl> Create(const VMeshData& mesh);
  static VSmartPtr<VisMeshBuffer_cl> CreateNumbers(int count);  // kStream_Instance alone: 0, 1, 2 and so on
  static VisMeshBuffer_cl* GetFromMesh(VBaseMesh& mesh);        // made at its first use, then shared
  ~VisMeshBuffer_cl() override;

  int GetVertexCount() const { return m_VertexCount; }
  int GetIndexCount() const { return m_IndexCount; }  // 0 without indices
  int GetPrimitiveCount() const { return (m_IndexCount > 0 ? m_IndexCount : m_VertexCount) / 3; }
  unsigned int GetStreamMask() const;

  // The triangles of a submesh in pieces, so that views can leave out what lies beside them. Neighbours in the list are
  // neighbours in the buffer.
  struct Chunk
  {
    hkvAlignedBBox box;  // model space
    uint32_t firstIndex;
    uint32_t indexCount;
  };
  std::span<const Chunk> GetChunks(int submesh) const;  // none for other meshes than models

private:
  friend class VMeshDrawer;
  struct Stream  // where one kind of vertex data lies
  {
    VVertexStreamMask mask;
    int components;
    unsigned int type;  // of OpenGL
    int stride;
    uint32_t offset;
  };

  VisMeshBuffer_cl();
  void Fill(std::span<const std::span<const uint8_t>> parts, std::span<const uint32_t> indices);
  void Describe(unsigned int streamMask) const;  // its streams to the vertex array that is bound

  int m_VertexCount = 0;
  int m_IndexCount = 0;
  std::vector<Stream> m_Streams;
  std::vector<Chunk> m_Chunks;
  std::vector<uint32_t> m_FirstChunks;  // of each submesh, then the end of the last one

  int m_Generation;  // of the graphics layer
  unsigned int m_VertexArray = 0;
  unsigned int m_Buffers[2] = {0, 0};  // vertices, indices
};
