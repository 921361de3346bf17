#pragma once

#include "Engine/Base/Color.h"
#include "Engine/Render/ShaderPass.h"

#include <cstdint>
#include <span>

class VBaseMesh;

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
  static VSmartPtr<VisMeshBuffer_cl> CreateNumbers(int count);  // kStream_Instance alone: 0, 1, 2 and so on
  static VisMeshBuffer_cl* GetFromMesh(const VBaseMesh& mesh);  // made at its first use, then shared
  ~VisMeshBuffer_cl() override;

  int GetVertexCount() const { return m_VertexCount; }
  int GetIndexCount() const { return m_IndexCount; }  // 0 without indices
  int GetPrimitiveCount() const { return (m_IndexCount > 0 ? m_IndexCount : m_VertexCount) / 3; }
  unsigned int GetStreamMask() const { return m_StreamMask; }

  void SetVertices(std::span<const VSimpleVertex> vertices);  // as many as it was made with

private:
  friend class VMeshDrawer;
  VisMeshBuffer_cl() = default;

  int m_VertexCount = 0;
  int m_IndexCount = 0;
  unsigned int m_StreamMask = 0;
  unsigned int m_VertexArray = 0;
  unsigned int m_Buffers[2] = {0, 0};  // vertices, indices
};
