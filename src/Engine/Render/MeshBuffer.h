#pragma once

#include "Engine/Base/Math/Bounds.h"
#include "Engine/Base/Math/Color.h"
#include "Engine/Render/Shaders/ShaderPass.h"

#include <cstdint>
#include <span>

class VBaseMesh;
class VMeshData;

// The vertex format of effects: full-screen quads, light volumes and world-space quads.
struct VSimpleVertex
{
  hkvVec3 position;
  hkvVec2 texCoord;
  VColorRef color{255, 255, 255};
};

// Vertex and index buffers on the GPU.
class VisMeshBuffer_cl : public VRefTarget
{
public:
  // Takes three indices for each triangle. Without indices, the vertices are drawn in their order.
  static VSmartPtr<VisMeshBuffer_cl> Create(std::span<const VSimpleVertex> vertices,
                                            std::span<const uint32_t> indices = {});
  static VSmartPtr<VisMeshBuffer_cl> Create(const VMeshData& mesh);
  // Makes a buffer with a single kStream_Instance stream, which counts 0, 1, 2 and so on.
  static VSmartPtr<VisMeshBuffer_cl> CreateNumbers(int count);
  static VisMeshBuffer_cl* GetFromMesh(VBaseMesh& mesh);  // created on first use, then shared
  ~VisMeshBuffer_cl() override;

  int GetPrimitiveCount() const { return (m_IndexCount > 0 ? m_IndexCount : m_VertexCount) / 3; }
  unsigned int GetStreamMask() const;

  // A contiguous range of a submesh's triangles that can be frustum-culled on its own. Chunks are listed in buffer
  // order.
  struct Chunk
  {
    hkvAlignedBBox box;  // model space
    uint32_t firstIndex;
    uint32_t indexCount;
  };
  std::span<const Chunk> GetChunks(int submesh) const;  // empty unless the buffer was created from a model

private:
  friend class VMeshDrawer;
  struct Stream  // the layout of one vertex attribute
  {
    VVertexStreamMask mask;
    int components;
    unsigned int type;  // the OpenGL component type
    int stride;
    uint32_t offset;
  };

  VisMeshBuffer_cl();
  void Fill(std::span<const std::span<const uint8_t>> parts, std::span<const uint32_t> indices);
  void Describe(unsigned int streamMask) const;  // sets up the attributes in the bound vertex array

  int m_VertexCount = 0;
  int m_IndexCount = 0;
  std::vector<Stream> m_Streams;
  std::vector<Chunk> m_Chunks;
  std::vector<uint32_t> m_FirstChunks;  // the first chunk of each submesh, followed by the total count

  int m_Generation;  // generation of the OpenGL context that owns the buffers
  unsigned int m_VertexArray = 0;
  unsigned int m_Buffers[2] = {0, 0};  // vertices, indices
};
