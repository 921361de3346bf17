#pragma once

#include <cstddef>

// A streaming buffer for vertices that are drawn once. Appending does not wait for earlier draw calls.
class VVertexStream
{
public:
  explicit VVertexStream(size_t capacity);  // capacity in bytes; grows when needed
  ~VVertexStream();
  VVertexStream(const VVertexStream&) = delete;
  VVertexStream& operator=(const VVertexStream&) = delete;

  // Returns the index of the first appended vertex and leaves the buffer bound. The buffer's handle never changes.
  int Append(const void* vertices, int count, size_t vertexSize);
  unsigned int GetHandle() const { return m_Handle; }

private:
  void Renew(size_t capacity);

  int m_Generation;  // generation of the OpenGL context that owns the buffer
  unsigned int m_Handle = 0;
  size_t m_Capacity;
  size_t m_Used = 0;
};
