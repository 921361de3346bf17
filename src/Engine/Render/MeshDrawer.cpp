/*
 * Issues the OpenGL draw calls for stored meshes, for attributes combined from several meshes and
 * for vertices that are used once. A stored mesh brings its own vertex array, a combination gets a
 * temporary one, and transient vertices are appended to a shared stream with a prepared vertex
 * array. Ranges collects chunks as index counts and byte offsets, so that neighbouring chunks cost
 * one draw call instead of several.
 */
#include "Engine/Render/MeshDrawer.h"

#include "Engine/Render/Device/VertexStream.h"

#include <algorithm>
#include <cstddef>
#include <memory>

// With an index buffer bound, glDrawElements takes a byte offset in the form of a pointer. Index 6
// becomes 24.
static const void* GetPosition(uint32_t index)
{
  return reinterpret_cast<const void*>(static_cast<uintptr_t>(index) * sizeof(uint32_t));
}

// Draws from the current vertex array.
static void DrawBound(bool hasIndices, int firstPrimitive, int primitiveCount)
{
  if (hasIndices)
    glDrawElements(GL_TRIANGLES, primitiveCount * 3, GL_UNSIGNED_INT,
                   GetPosition(static_cast<uint32_t>(firstPrimitive) * 3));
  else
    glDrawArrays(GL_TRIANGLES, firstPrimitive * 3, primitiveCount * 3);
}

void VMeshDrawer::Draw(const VisMeshBuffer_cl& mesh, int firstPrimitive, int primitiveCount)
{
  glBindVertexArray(mesh.m_VertexArray);
  DrawBound(mesh.m_IndexCount > 0, firstPrimitive, primitiveCount);
}

void VMeshDrawer::Draw(std::span<const Source> sources, int firstPrimitive, int primitiveCount)
{
  // The mesh's own vertex array already describes its streams, so a single source needs no
  // temporary one, and its streamMask isn't consulted. The list must not be empty.
  if (sources.size() == 1)
    return Draw(*sources[0].mesh, firstPrimitive, primitiveCount);
  GLuint vertexArray = 0;
  glGenVertexArrays(1, &vertexArray);
  glBindVertexArray(vertexArray);
  // One index addresses all sources, so their vertices must correspond by number. If two sources
  // supply the same stream, the later one wins.
  for (const Source& source : sources)
    source.mesh->Describe(source.streamMask);
  // Describe binds no index buffer, and the new vertex array starts without one.
  if (sources[0].mesh->m_IndexCount > 0)
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, sources[0].mesh->m_Buffers[1]);
  DrawBound(sources[0].mesh->m_IndexCount > 0, firstPrimitive, primitiveCount);
  glDeleteVertexArrays(1, &vertexArray);
}

namespace
{
constexpr size_t kStreamSize = 1 << 20;
// Quad indices have 16 bits: the last of 16384 quads ends at 16383 * 4 + 3 = 65535, the highest
// possible value.
constexpr int kQuadsPerDraw = 65536 / 4;

// A buffer for vertices that are drawn once.
class PassingVertices
{
public:
  static PassingVertices& Get()
  {
    // The pointer itself is never freed, so no destructor makes OpenGL calls at program exit. A
    // new context generation replaces the object it points to.
    static auto& vertices = *new std::unique_ptr<PassingVertices>;
    if (!vertices || vertices->m_Generation != VGraphics::GetGeneration())
      vertices.reset(new PassingVertices);
    return *vertices;
  }

  int Append(std::span<const VSimpleVertex> vertices)
  {
    // Stays bound after the call, because the callers draw right afterwards. They use the result
    // as the number of the first appended vertex.
    glBindVertexArray(m_VertexArray);
    return m_Stream.Append(vertices.data(), static_cast<int>(vertices.size()), sizeof(VSimpleVertex));
  }

private:
  PassingVertices() : m_Stream(kStreamSize)
  {
    glGenVertexArrays(1, &m_VertexArray);
    glBindVertexArray(m_VertexArray);
    glBindBuffer(GL_ARRAY_BUFFER, m_Stream.GetHandle());
    constexpr auto kStride = static_cast<GLsizei>(sizeof(VSimpleVertex));
    const auto describe = [](VVertexStreamMask mask, GLint components, GLenum type, size_t offset) {
      const auto* stream = std::ranges::find(kVertexStreams, mask, &VVertexStreamInfo::mask);
      const auto location = static_cast<GLuint>(stream->location);
      glVertexAttribPointer(location, components, type, GL_TRUE, kStride, reinterpret_cast<const void*>(offset));
      glEnableVertexAttribArray(location);
    };
    describe(kStream_Position, 3, GL_FLOAT, offsetof(VSimpleVertex, position));
    describe(kStream_TexCoord, 2, GL_FLOAT, offsetof(VSimpleVertex, texCoord));
    describe(kStream_Color, GL_BGRA, GL_UNSIGNED_BYTE, offsetof(VSimpleVertex, color));
    // Has to run while m_VertexArray is still bound, so that the vertex array records the index
    // buffer.
    FillQuadIndices();
  }

  void FillQuadIndices()
  {
    std::vector<uint16_t> indices;
    indices.reserve(kQuadsPerDraw * 6);
    // Each quad becomes two triangles that share the diagonal from corner 0 to 2. Quad 1 gives 4,
    // 5, 6 and 4, 6, 7.
    for (int quad = 0; quad < kQuadsPerDraw; ++quad)
      for (const int corner : {0, 1, 2, 0, 2, 3})
        indices.push_back(static_cast<uint16_t>(quad * 4 + corner));
    glGenBuffers(1, &m_Indices);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, m_Indices);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(indices.size() * sizeof(uint16_t)), indices.data(),
                 GL_STATIC_DRAW);
  }

  const int m_Generation = VGraphics::GetGeneration();
  VVertexStream m_Stream;
  GLuint m_VertexArray = 0;
  GLuint m_Indices = 0;
};
}

void VMeshDrawer::DrawTriangles(std::span<const VSimpleVertex> vertices)
{
  if (vertices.empty())
    return;
  const int first = PassingVertices::Get().Append(vertices);
  glDrawArrays(GL_TRIANGLES, first, static_cast<GLsizei>(vertices.size()));
}

void VMeshDrawer::DrawQuads(std::span<const VSimpleVertex> vertices)
{
  while (!vertices.empty())
  {
    // Splits long lists at a quad boundary: 70000 vertices are drawn as 65536 and 4464, the latter
    // with 1116 * 6 = 6696 indices.
    const size_t count = std::min<size_t>(vertices.size(), kQuadsPerDraw * 4);
    const int first = PassingVertices::Get().Append(vertices.first(count));
    // Adds first to each index, so the same index pattern fits vertices at any place in the
    // stream.
    glDrawElementsBaseVertex(GL_TRIANGLES, static_cast<GLsizei>(count / 4 * 6), GL_UNSIGNED_SHORT, nullptr, first);
    vertices = vertices.subspan(count);
  }
}

// Makes the driver start drawing after each portion of triangles. Software drivers process vertices in the caller's
// thread, and their other threads get no pixels before the pass ends. With portions, both work at the same time.
static void KeepDriverBusy(int triangles)
{
  constexpr int kPortion = 5000;  // triangles; smaller portions cost more than they save
  static int waitingTriangles = 0;
  // The count carries over between calls, so small draws add up: 3000 and then 2500 triangles
  // cause a flush after the second.
  waitingTriangles += triangles;
  if (waitingTriangles < kPortion || !VGraphics::IsSoftware())
    return;
  waitingTriangles = 0;
  glFlush();
}

void VMeshDrawer::Draw(const VisMeshBuffer_cl& mesh, const Ranges& ranges)
{
  if (ranges.counts.empty())
    return;
  glBindVertexArray(mesh.m_VertexArray);
  for (size_t i = 0; i < ranges.counts.size(); ++i)
  {
    glDrawElements(GL_TRIANGLES, ranges.counts[i], GL_UNSIGNED_INT, ranges.positions[i]);
    KeepDriverBusy(ranges.counts[i] / 3);
  }
}

void VMeshDrawer::Ranges::Clear()
{
  counts.clear();
  positions.clear();
}

void VMeshDrawer::Ranges::Add(const VisMeshBuffer_cl::Chunk& chunk)
{
  const void* position = GetPosition(chunk.firstIndex);
  const auto count = static_cast<GLsizei>(chunk.indexCount);
  // The offset just past the last range. A range at 0 with 768 indices ends at byte 3072, where a
  // chunk with firstIndex 768 begins, so both become one range of 1536.
  const auto* end = counts.empty() ? nullptr : static_cast<const uint32_t*>(positions.back()) + counts.back();
  // A null pointer is also the valid offset of index 0, so the comparison alone would accept a
  // first chunk at 0 and touch an empty list.
  if (end == position && !counts.empty())
    counts.back() += count;
  else
  {
    counts.push_back(count);
    positions.push_back(position);
  }
}
