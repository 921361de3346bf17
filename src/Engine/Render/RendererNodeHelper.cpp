#include "Engine/Render/Device/Graphics.h"
#include "Engine/Render/RendererNode.h"

#include <cmath>

namespace
{
constexpr float kPi = 3.14159265f;

// A mesh that is created at its first use, and again for a new window.
class SharedMesh
{
public:
  template <typename Make>
  VisMeshBuffer_cl* Get(Make make)
  {
    if (m_Generation != VGraphics::GetGeneration())
      m_Mesh = make();
    m_Generation = VGraphics::GetGeneration();
    return m_Mesh;
  }

private:
  VSmartPtr<VisMeshBuffer_cl> m_Mesh;
  int m_Generation = -1;
};

// Adds a triangle. Its corners must be clockwise, seen from outside.
void AddTriangle(std::vector<uint32_t>& indices, int a, int b, int c)
{
  for (const int index : {a, b, c})
    indices.push_back(static_cast<uint32_t>(index));
}

// Makes a mesh whose corners lie on the unit sphere. So the mesh is inside the sphere, and a camera outside the radius
// is never inside the mesh.
VSmartPtr<VisMeshBuffer_cl> MakeSphere()
{
  constexpr int kColumns = 24;
  constexpr int kRows = 12;
  std::vector<VSimpleVertex> vertices;
  std::vector<uint32_t> indices;
  for (int row = 0; row <= kRows; ++row)
    for (int column = 0; column <= kColumns; ++column)
    {
      const float height = kPi * (static_cast<float>(row) / kRows - 0.5f);
      const float turn = 2.0f * kPi * static_cast<float>(column) / kColumns;
      vertices.push_back(
          {{std::cos(height) * std::cos(turn), std::cos(height) * std::sin(turn), std::sin(height)}, {}});
    }
  for (int row = 0; row < kRows; ++row)
    for (int column = 0; column < kColumns; ++column)
    {
      const int corner = row * (kColumns + 1) + column;
      const int above = corner + kColumns + 1;
      AddTriangle(indices, corner, above + 1, corner + 1);
      AddTriangle(indices, corner, above, above + 1);
    }
  return VisMeshBuffer_cl::Create(vertices, indices);
}

// Makes a mesh that encloses the round cone, but stays inside the four-sided pyramid around that cone.
VSmartPtr<VisMeshBuffer_cl> MakeCone()
{
  constexpr int kSides = 16;
  const float radius = 1.0f / std::cos(kPi / kSides);
  std::vector<VSimpleVertex> vertices = {{{0, 0, 0}, {}}, {{1, 0, 0}, {}}};
  std::vector<uint32_t> indices;
  for (int i = 0; i < kSides; ++i)
  {
    const float turn = 2.0f * kPi * (static_cast<float>(i) + 0.5f) / kSides;
    vertices.push_back({{1.0f, std::cos(turn) * radius, std::sin(turn) * radius}, {}});
    const int corner = 2 + i;
    const int next = 2 + (i + 1) % kSides;
    AddTriangle(indices, 0, corner, next);
    AddTriangle(indices, 1, next, corner);
  }
  return VisMeshBuffer_cl::Create(vertices, indices);
}

VSmartPtr<VisMeshBuffer_cl> MakeCube()
{
  std::vector<VSimpleVertex> vertices;  // the three bits of a corner's index are its coordinates
  for (const float z : {0.0f, 1.0f})
    for (const float y : {0.0f, 1.0f})
      for (const float x : {0.0f, 1.0f})
        vertices.push_back({{x, y, z}, {}});
  std::vector<uint32_t> indices;
  for (int axis = 0; axis < 3; ++axis)
  {
    const int across = 1 << axis, u = 1 << (axis + 1) % 3, v = 1 << (axis + 2) % 3;
    AddTriangle(indices, 0, u, u + v);
    AddTriangle(indices, 0, u + v, v);
    AddTriangle(indices, across, across + u + v, across + u);
    AddTriangle(indices, across, across + v, across + u + v);
  }
  return VisMeshBuffer_cl::Create(vertices, indices);
}

VSmartPtr<VisMeshBuffer_cl> MakeQuad()
{
  constexpr VSimpleVertex kVertices[] = {
      {{-1, 1, 0}, {0, 0}}, {{1, 1, 0}, {1, 0}}, {{1, -1, 0}, {1, 1}}, {{-1, -1, 0}, {0, 1}}};
  constexpr uint32_t kIndices[] = {0, 1, 2, 0, 2, 3};
  return VisMeshBuffer_cl::Create(kVertices, kIndices);
}
}

VisMeshBuffer_cl* VRendererNodeHelper::GetFullScreenQuad()
{
  static auto& mesh = *new SharedMesh;
  return mesh.Get(MakeQuad);
}

VisMeshBuffer_cl* VRendererNodeHelper::GetSphereMesh()
{
  static auto& mesh = *new SharedMesh;
  return mesh.Get(MakeSphere);
}

VisMeshBuffer_cl* VRendererNodeHelper::GetConeMesh()
{
  static auto& mesh = *new SharedMesh;
  return mesh.Get(MakeCone);
}

VisMeshBuffer_cl* VRendererNodeHelper::GetCubeMesh()
{
  static auto& mesh = *new SharedMesh;
  return mesh.Get(MakeCube);
}

const std::array<hkvVec3, 4>& VRendererNodeHelper::GetFarCorners()
{
  if (!m_IsStale)
    return m_FarCorners;
  float nearPlane = 1.0f;
  float farPlane = 1.0f;
  m_Node.GetClipPlanes(nearPlane, farPlane);
  // Uses the projection instead of the field of view, because it may be asymmetrical.
  const hkvMat4 projection = m_Node.GetViewContext()->GetProjectionMatrix();
  const auto getCorner = [&](float x, float y) {
    return hkvVec3((x + projection.At(0, 2)) / projection.At(0, 0), (y + projection.At(1, 2)) / projection.At(1, 1),
                   1) *
           farPlane;
  };
  m_FarCorners = {getCorner(-1, 1), getCorner(-1, -1), getCorner(1, -1), getCorner(1, 1)};
  m_IsStale = false;
  return m_FarCorners;
}
