/*
 * Streams vertices through one OpenGL buffer. Append places each batch behind the last, and Renew
 * supplies fresh memory when the rest is too small. No range of the same memory is written twice,
 * so mapping it unsynchronized can't disturb draws that still read earlier batches.
 */
#include "Engine/Render/Device/VertexStream.h"

#include "Engine/Render/Device/Graphics.h"

#include <algorithm>
#include <cstring>

VVertexStream::VVertexStream(size_t capacity) : m_Generation(VGraphics::GetGeneration()), m_Capacity(capacity)
{
  glGenBuffers(1, &m_Handle);
  glBindBuffer(GL_ARRAY_BUFFER, m_Handle);
  Renew(capacity);
}

VVertexStream::~VVertexStream()
{
  // A buffer dies with its context, and a newer context may have given the same number to another
  // buffer.
  if (VGraphics::IsReady() && m_Generation == VGraphics::GetGeneration())
    glDeleteBuffers(1, &m_Handle);
}

// Gives the buffer new memory. The driver keeps the old memory until the draws that read it are done.
void VVertexStream::Renew(size_t capacity)
{
  glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(capacity), nullptr, GL_STREAM_DRAW);
  m_Capacity = capacity;
  m_Used = 0;
}

int VVertexStream::Append(const void* vertices, int count, size_t vertexSize)
{
  const size_t size = static_cast<size_t>(count) * vertexSize;
  // Rounds up to a whole vertex, because the result is a vertex index: after 100 bytes, 32-byte
  // vertices continue at index 4, byte 128.
  size_t first = (m_Used + vertexSize - 1) / vertexSize;
  glBindBuffer(GL_ARRAY_BUFFER, m_Handle);
  if (first * vertexSize + size > m_Capacity)
  {
    Renew(std::max(m_Capacity, size));
    first = 0;
  }
  const auto offset = static_cast<GLintptr>(first * vertexSize);
  void* target = glMapBufferRange(GL_ARRAY_BUFFER, offset, static_cast<GLsizeiptr>(size),
                                  GL_MAP_WRITE_BIT | GL_MAP_INVALIDATE_RANGE_BIT | GL_MAP_UNSYNCHRONIZED_BIT);
  if (target)
  {
    std::memcpy(target, vertices, size);
    glUnmapBuffer(GL_ARRAY_BUFFER);
  }
  m_Used = first * vertexSize + size;
  return static_cast<int>(first);
}
