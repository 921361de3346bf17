#pragma once

#include <cstddef>

// A buffer for vertices that live for one draw. Data is appended without waiting for the draws before it.
class VVertexStream
{
public:
  explicit VVertexStream(size_t capacity);  // bytes; larger data makes it grow
  ~VVertexStream();
  VVertexStream(const VVertexStream&) = delete;
  VVertexStream& operator=(const VVertexStream&) = delete;

  // Number of the first vertex in the buffer, whose handle stays the same. Leaves it bound as the array buffer.
  int Append(const void* vertices, int count, size_t vertexSize);
  unsigned int GetHandle() const { return m_Handle; }

private:
  void Renew(size_t capacity);

  int m_Generation;  // of the graphics layer
  unsigned int m_Handle = 0;
  size_t m_Capacity;
  size_t m_Used = 0;
};
