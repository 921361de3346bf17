/*
 * Uploads vertices and optional indices to OpenGL buffers and records in a vertex array how
 * shaders read them. The Create functions set up m_Streams first and then call Fill, which copies
 * the bytes and has Describe turn the streams into attribute pointers. For a model, ChunkMaker
 * also regroups the triangles of each submesh into small chunks with their own boxes, so the
 * uploaded indices are in a different order from those in the mesh data. A buffer belongs to one
 * generation of the OpenGL context, and GetFromMesh replaces it when the generation has changed.
 */
#include "Engine/Render/MeshBuffer.h"

#include "Engine/Render/Device/Graphics.h"
#include "Engine/Scene/Meshes/Mesh.h"

#include <algorithm>
#include <cstddef>
#include <numeric>

namespace
{
// Upper limit for one chunk. Because larger groups are halved, 257 triangles become 128 and 129,
// and splitting never leaves fewer than 128 in a chunk.
constexpr size_t kChunkTriangles = 256;

template <typename T>
std::span<const uint8_t> AsBytes(std::span<const T> values)
{
  return {reinterpret_cast<const uint8_t*>(values.data()), values.size_bytes()};
}
template <typename T>
std::span<const uint8_t> AsBytes(const std::vector<T>& values)
{
  return AsBytes(std::span<const T>(values));
}

struct Triangle
{
  uint32_t indices[3];
  hkvVec3 center;
};

// Divides a submesh into chunks: halves the triangles along their longest side until they are few enough, and writes
// them in that order.
class ChunkMaker
{
public:
  ChunkMaker(const VMeshData& mesh, std::vector<uint32_t>& indices, std::vector<VisMeshBuffer_cl::Chunk>& chunks)
      : m_Mesh(mesh),
        m_Indices(indices),
        m_Chunks(chunks)
  {}

  void Add(const VSubmeshData& submesh)
  {
    std::vector<Triangle> triangles;
    triangles.reserve(submesh.indexCount / 3);
    // Comparing i + 2 drops an incomplete triangle at the end: 7 indices give the triangles at 0
    // and 3, and 6 is skipped. It also avoids subtracting from an unsigned count that may be 0.
    for (uint32_t i = 0; i + 2 < submesh.indexCount; i += 3)
    {
      // The index values refer to the vertex list of the whole mesh, not of the submesh, so they
      // can be used and written out without an offset.
      const uint32_t* indices = &m_Mesh.indices[submesh.firstIndex + i];
      const hkvVec3 sum = GetPosition(indices[0]) + GetPosition(indices[1]) + GetPosition(indices[2]);
      triangles.push_back({{indices[0], indices[1], indices[2]}, sum / 3.0f});
    }
    Split(triangles);
  }

private:
  const hkvVec3& GetPosition(uint32_t vertex) const { return m_Mesh.vertices[vertex].position; }

  void Split(std::span<Triangle> triangles)
  {
    if (triangles.size() <= kChunkTriangles)
      return Write(triangles);
    // The box holds the centers, not the corners, because the split below compares centers. One
    // huge triangle therefore can't decide the axis by its size alone.
    hkvAlignedBBox centers;
    for (const Triangle& triangle : triangles)
      centers.ExpandToInclude(triangle.center);
    const hkvVec3 extent = centers.GetExtent();
    const int axis = extent.x >= extent.y && extent.x >= extent.z ? 0 : extent.y >= extent.z ? 1 : 2;
    const size_t half = triangles.size() / 2;
    // A full sort isn't needed: this only moves the smaller centers before the middle and the
    // larger ones after it. Splitting by count rather than by position leaves both halves
    // non-empty even if all centers coincide, so the recursion ends.
    std::ranges::nth_element(triangles, triangles.begin() + static_cast<std::ptrdiff_t>(half), {},
                             [axis](const Triangle& triangle) { return triangle.center[axis]; });
    Split(triangles.first(half));
    Split(triangles.subspan(half));
  }

  void Write(std::span<Triangle> triangles)
  {
    // Only a submesh without a complete triangle gets here empty. It adds no chunk, and GetChunks
    // then returns an empty span for it.
    if (triangles.empty())
      return;
    // Triangles that share vertices must follow each other, because drivers remember only the last few vertices.
    std::ranges::stable_sort(triangles, {}, [](const Triangle& each) { return std::ranges::min(each.indices); });
    VisMeshBuffer_cl::Chunk& chunk = m_Chunks.emplace_back();
    // Must be read before the loop appends this chunk's indices. It counts from the start of the
    // whole index buffer, across all submeshes.
    chunk.firstIndex = static_cast<uint32_t>(m_Indices.size());
    chunk.indexCount = static_cast<uint32_t>(triangles.size() * 3);
    for (const Triangle& triangle : triangles)
      for (const uint32_t index : triangle.indices)
      {
        m_Indices.push_back(index);
        chunk.box.ExpandToInclude(GetPosition(index));
      }
  }

  const VMeshData& m_Mesh;
  std::vector<uint32_t>& m_Indices;
  std::vector<VisMeshBuffer_cl::Chunk>& m_Chunks;
};
}

// Needs a current OpenGL context, since the object names are created here and the generation is
// remembered for the destructor.
VisMeshBuffer_cl::VisMeshBuffer_cl() : m_Generation(VGraphics::GetGeneration())
{
  glGenVertexArrays(1, &m_VertexArray);
  glGenBuffers(2, m_Buffers);
}

VisMeshBuffer_cl::~VisMeshBuffer_cl()
{
  // The names mean nothing once their context is gone, and in a newer context the same numbers may
  // belong to other objects, which must not be deleted.
  if (!VGraphics::IsReady() || m_Generation != VGraphics::GetGeneration())
    return;
  glDeleteVertexArrays(1, &m_VertexArray);
  glDeleteBuffers(2, m_Buffers);
}

VSmartPtr<VisMeshBuffer_cl> VisMeshBuffer_cl::Create(std::span<const VSimpleVertex> vertices,
                                                     std::span<const uint32_t> indices)
{
  constexpr int kStride = static_cast<int>(sizeof(VSimpleVertex));
  const VSmartPtr<VisMeshBuffer_cl> buffer = new VisMeshBuffer_cl;
  buffer->m_VertexCount = static_cast<int>(vertices.size());
  // GL_BGRA in place of a component count makes OpenGL read the color bytes as blue, green, red,
  // alpha. It is only allowed for normalized attributes, which is how Describe passes it.
  buffer->m_Streams = {{kStream_Position, 3, GL_FLOAT, kStride, offsetof(VSimpleVertex, position)},
                       {kStream_TexCoord, 2, GL_FLOAT, kStride, offsetof(VSimpleVertex, texCoord)},
                       {kStream_Color, GL_BGRA, GL_UNSIGNED_BYTE, kStride, offsetof(VSimpleVertex, color)}};
  const std::span<const uint8_t> parts[] = {AsBytes(vertices)};
  buffer->Fill(parts, indices);
  return buffer;
}

VSmartPtr<VisMeshBuffer_cl> VisMeshBuffer_cl::CreateNumbers(int count)
{
  // The count must not be negative, as the cast would turn it into a huge size. Floats represent
  // whole numbers without gaps up to 16,777,216.
  std::vector<float> numbers(static_cast<size_t>(count));
  std::iota(numbers.begin(), numbers.end(), 0.0f);
  const VSmartPtr<VisMeshBuffer_cl> buffer = new VisMeshBuffer_cl;
  buffer->m_VertexCount = count;
  buffer->m_Streams = {{kStream_Instance, 1, GL_FLOAT, sizeof(float), 0}};
  const std::span<const uint8_t> parts[] = {AsBytes(numbers)};
  buffer->Fill(parts, {});
  return buffer;
}

VSmartPtr<VisMeshBuffer_cl> VisMeshBuffer_cl::Create(const VMeshData& mesh)
{
  constexpr int kStride = static_cast<int>(sizeof(VMeshVertex));
  const VSmartPtr<VisMeshBuffer_cl> buffer = new VisMeshBuffer_cl;
  buffer->m_VertexCount = static_cast<int>(mesh.vertices.size());
  buffer->m_Streams = {{kStream_Position, 3, GL_FLOAT, kStride, offsetof(VMeshVertex, position)},
                       {kStream_Normal, 3, GL_FLOAT, kStride, offsetof(VMeshVertex, normal)},
                       {kStream_Tangent, 4, GL_FLOAT, kStride, offsetof(VMeshVertex, tangent)},
                       {kStream_TexCoord, 2, GL_FLOAT, kStride, offsetof(VMeshVertex, texCoord)}};
  // Fill places these parts one after the other, so the offsets below must be added up in the same
  // order. If the vertices take 4800 bytes and the lightmap coordinates 800, the bone data starts
  // at 5600.
  const std::span<const uint8_t> parts[] = {AsBytes(mesh.vertices), AsBytes(mesh.lightmapCoords),
                                            AsBytes(mesh.boneWeights)};
  auto offset = static_cast<uint32_t>(parts[0].size());
  if (!mesh.lightmapCoords.empty())
    buffer->m_Streams.push_back({kStream_LightCoord, 2, GL_FLOAT, sizeof(hkvVec2), offset});
  // Needs no condition: missing lightmap coordinates have size 0 and don't move the bone data.
  offset += static_cast<uint32_t>(parts[1].size());
  if (!mesh.boneWeights.empty())
  {
    constexpr auto kWeights = static_cast<uint32_t>(offsetof(VBoneWeights, weights));
    buffer->m_Streams.push_back({kStream_BoneIndices, 4, GL_UNSIGNED_BYTE, sizeof(VBoneWeights), offset});
    buffer->m_Streams.push_back({kStream_BoneWeights, 4, GL_UNSIGNED_BYTE, sizeof(VBoneWeights), offset + kWeights});
  }

  std::vector<uint32_t> indices;
  indices.reserve(mesh.indices.size());
  ChunkMaker maker(mesh, indices, buffer->m_Chunks);
  for (const VSubmeshData& submesh : mesh.submeshes)
  {
    // Noted before the submesh adds its chunks. Submeshes with 2, 0 and 3 chunks give 0, 2, 2 and,
    // with the entry after the loop, 5.
    buffer->m_FirstChunks.push_back(static_cast<uint32_t>(buffer->m_Chunks.size()));
    maker.Add(submesh);
  }
  buffer->m_FirstChunks.push_back(static_cast<uint32_t>(buffer->m_Chunks.size()));
  buffer->Fill(parts, indices);
  return buffer;
}

VisMeshBuffer_cl* VisMeshBuffer_cl::GetFromMesh(VBaseMesh& mesh)
{
  // The cast isn't checked, so m_DeviceData must hold nothing but a VisMeshBuffer_cl.
  auto* buffer = static_cast<VisMeshBuffer_cl*>(mesh.m_DeviceData.Get());
  if (buffer && buffer->m_Generation == VGraphics::GetGeneration())
    return buffer;
  const VSmartPtr<VisMeshBuffer_cl> newBuffer = Create(mesh.GetData());
  mesh.m_DeviceData = newBuffer.Get();
  return newBuffer;
}

void VisMeshBuffer_cl::Fill(std::span<const std::span<const uint8_t>> parts, std::span<const uint32_t> indices)
{
  size_t size = 0;
  for (const std::span<const uint8_t> part : parts)
    size += part.size();
  // Must come first, because the attribute pointers and the index buffer binding made below are
  // stored in the bound vertex array.
  glBindVertexArray(m_VertexArray);
  glBindBuffer(GL_ARRAY_BUFFER, m_Buffers[0]);
  // Reserves the total size without data; the loop then copies each part to its place.
  glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(size), nullptr, GL_STATIC_DRAW);
  GLintptr offset = 0;
  for (const std::span<const uint8_t> part : parts)
  {
    glBufferSubData(GL_ARRAY_BUFFER, offset, static_cast<GLsizeiptr>(part.size()), part.data());
    offset += static_cast<GLintptr>(part.size());
  }
  Describe(~0u);
  m_IndexCount = static_cast<int>(indices.size());
  // The count of 0 set above tells GetPrimitiveCount and VMeshDrawer to draw the vertices without
  // indices.
  if (indices.empty())
    return;
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, m_Buffers[1]);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(indices.size_bytes()), indices.data(), GL_STATIC_DRAW);
}

void VisMeshBuffer_cl::Describe(unsigned int streamMask) const
{
  // glVertexAttribPointer remembers the buffer bound at the time of the call. VMeshDrawer relies
  // on this to collect attributes from several meshes in one vertex array.
  glBindBuffer(GL_ARRAY_BUFFER, m_Buffers[0]);
  for (const Stream& stream : m_Streams)
  {
    if (!(stream.mask & streamMask))
      continue;
    const auto* info = std::ranges::find(kVertexStreams, stream.mask, &VVertexStreamInfo::mask);
    const auto location = static_cast<GLuint>(info->location);
    const auto* offset = reinterpret_cast<const void*>(static_cast<uintptr_t>(stream.offset));
    // Bone indices must reach the shader as integers. The other call converts to float and, with
    // GL_TRUE, scales bytes so that 255 becomes 1.0; GL_FLOAT data is unaffected by that flag.
    if (stream.mask == kStream_BoneIndices)
      glVertexAttribIPointer(location, stream.components, stream.type, stream.stride, offset);
    else
      glVertexAttribPointer(location, stream.components, stream.type, GL_TRUE, stream.stride, offset);
    glEnableVertexAttribArray(location);
  }
}

unsigned int VisMeshBuffer_cl::GetStreamMask() const
{
  unsigned int mask = 0;
  for (const Stream& stream : m_Streams)
    mask |= stream.mask;
  return mask;
}

std::span<const VisMeshBuffer_cl::Chunk> VisMeshBuffer_cl::GetChunks(int submesh) const
{
  const auto index = static_cast<size_t>(submesh);
  // The list has one entry more than there are submeshes, so the last submesh also finds its end.
  // A number past it, or a buffer without chunks, gives an empty span.
  if (index + 1 >= m_FirstChunks.size())
    return {};
  return std::span(m_Chunks).subspan(m_FirstChunks[index], m_FirstChunks[index + 1] - m_FirstChunks[index]);
}
