/*
 * Reduces the triangles of a connected piece of a mesh while keeping its normals, texture and
 * baked light plausible. The shape is simplified on bare positions, where seams don't matter. Then
 * each remaining triangle is dressed: its corners are replaced by vertices of the original piece
 * that fit best, or by moved copies of them. The copies are appended to the mesh, so existing
 * indices stay valid. One object serves several calls of Simplify, and each call starts from the
 * full piece again.
 */
#include "Tools/Places/Geometry/MeshSimplifier.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numeric>
#include <tuple>
#include <unordered_map>

#include <meshoptimizer.h>

// Groups triangles that touch, with a union-find over the vertices. The result holds the original
// indices, not the welded ones, so normals and texture are kept.
std::vector<MeshSimplifier::Indices> SplitIntoPieces(const VMeshData& mesh, const MeshSimplifier::Indices& indices)
{
  using Indices = MeshSimplifier::Indices;
  // Has an entry for each vertex of the mesh, because the indices refer to the whole mesh.
  Indices parents(mesh.vertices.size());
  std::iota(parents.begin(), parents.end(), 0u);
  const auto findRoot = [&](uint32_t vertex) {
    while (parents[vertex] != vertex)
      vertex = parents[vertex] = parents[parents[vertex]];
    return vertex;
  };
  Indices welded(indices.size());
  // Gives vertices with the same position a common index. Only the first bytes of a vertex are
  // compared, as many as a position has, so the position must come first in VMeshVertex. Without
  // this step, the sharp edges of a box would split it into six pieces.
  meshopt_generateShadowIndexBuffer(welded.data(), indices.data(), indices.size(), mesh.vertices.data(),
                                    mesh.vertices.size(), sizeof(hkvVec3), sizeof(VMeshVertex));
  // Joins each corner with the first corner of its triangle: for i = 7, that is 7 - 1 = 6.
  for (size_t i = 0; i < welded.size(); ++i)
    parents[findRoot(welded[i])] = findRoot(welded[i - i % 3]);
  std::map<uint32_t, Indices> pieces;
  // All three corners of a triangle have the same root, so they arrive in one piece together and
  // in order.
  for (size_t i = 0; i < welded.size(); ++i)
    pieces[findRoot(welded[i])].push_back(indices[i]);
  std::vector<Indices> result;
  for (auto& [root, piece] : pieces)
    result.push_back(std::move(piece));
  return result;
}

// The patches are made from the vertices and corners, so the corners must be added first.
MeshSimplifier::MeshSimplifier(VMeshData& mesh, const Indices& piece) : m_Mesh(mesh), m_Piece(piece)
{
  AddCorners();
  AddPatches();
}

// Numbers the piece in two ways. Places are distinct positions and describe the shape. Vertices
// are distinct indices of the mesh, and several of them can share a place, for example at a sharp
// edge.
void MeshSimplifier::AddCorners()
{
  std::map<std::tuple<float, float, float>, Place> places;
  std::unordered_map<uint32_t, uint32_t> known;
  for (const uint32_t index : m_Piece)
  {
    const hkvVec3& position = m_Mesh.vertices[index].position;
    const auto [place, isNewPlace] =
        places.emplace(std::tuple(position.x, position.y, position.z), static_cast<Place>(m_Positions.size()));
    if (isNewPlace)
    {
      m_Positions.push_back(position);
      m_VerticesAt.emplace_back();
    }
    m_Triangles.push_back(place->second);
    const auto [vertex, isNew] = known.emplace(index, static_cast<uint32_t>(m_Vertices.size()));
    if (isNew)
    {
      m_VerticesAt[place->second].push_back(vertex->second);
      // At first, a vertex is the root of its own patch.
      m_Vertices.push_back({index, vertex->second});
    }
    m_Corners.push_back(vertex->second);
  }
}

// A patch is a set of triangles connected through shared vertices, not just shared positions.
// Seams in the normals, texture or light therefore separate patches.
void MeshSimplifier::AddPatches()
{
  for (size_t i = 0; i < m_Corners.size(); i += 3)
    for (const size_t other : {i + 1, i + 2})
      m_Vertices[FindRoot(m_Corners[other])].patch = FindRoot(m_Corners[i]);
  m_Patches.resize(m_Vertices.size());
  // From here on, the patch of a vertex is its root itself, which FindNearest relies on. Lists of
  // vertices that are no roots stay empty.
  for (uint32_t i = 0; i < m_Vertices.size(); ++i)
    m_Patches[m_Vertices[i].patch = FindRoot(i)].push_back(i);
}

uint32_t MeshSimplifier::FindRoot(uint32_t vertex)
{
  while (m_Vertices[vertex].patch != vertex)
    vertex = m_Vertices[vertex].patch = m_Vertices[m_Vertices[vertex].patch].patch;
  return vertex;
}

// Shape

MeshSimplifier::Indices MeshSimplifier::Simplify(float error)
{
  constexpr float kSizeToKeep = 0.7f, kLeastError = 0.2f;
  // Tries again with a smaller error if nothing was saved or too much of the shape vanished, as
  // happens with thin rods. An error of 0.8 allows four attempts: 0.8, 0.56, 0.39 and 0.27. If all
  // fail, the piece is returned unchanged.
  for (; error > kLeastError; error *= 0.7f)
  {
    Indices simple = SimplifyShape(error);
    if (simple.size() == m_Triangles.size() || GetSize(simple) < GetSize(m_Triangles) * kSizeToKeep)
      continue;
    for (size_t i = 0; i < simple.size(); i += 3)
      Dress(&simple[i], error);
    return simple;
  }
  return m_Piece;
}

MeshSimplifier::Indices MeshSimplifier::SimplifyShape(float error) const
{
  const float* positions = &m_Positions.front().x;
  const size_t count = m_Positions.size();
  const float scale = meshopt_simplifyScale(positions, count, sizeof(hkvVec3));
  Indices simple(m_Triangles.size());
  // The library expects an error relative to the extent of the mesh, hence the division by the
  // scale. A target of 0 indices means that only the error limits the reduction. The buffer must
  // have room for all indices and is shortened afterwards.
  simple.resize(meshopt_simplify(simple.data(), m_Triangles.data(), m_Triangles.size(), positions, count,
                                 sizeof(hkvVec3), 0, error / scale, 0, nullptr));
  return simple;
}

hkvVec3 MeshSimplifier::GetNormalTimesArea(const Place* triangle) const
{
  const hkvVec3& first = m_Positions[triangle[0]];  // front faces are clockwise
  // The third corner comes first in the product, so that the normal of a clockwise triangle points
  // to its front. Its length is the area.
  return (m_Positions[triangle[2]] - first).Cross(m_Positions[triangle[1]] - first) * 0.5f;
}

// Returns the largest area that the triangles show from one of nine directions, counting front and back.
float MeshSimplifier::GetSize(const Indices& triangles) const
{
  constexpr float kHalf = 0.7071f;
  constexpr hkvVec3 kViews[] = {{1, 0, 0},          {0, 1, 0},          {0, 0, 1},
                                {kHalf, kHalf, 0},  {kHalf, -kHalf, 0}, {kHalf, 0, kHalf},
                                {kHalf, 0, -kHalf}, {0, kHalf, kHalf},  {0, kHalf, -kHalf}};
  std::array<float, std::size(kViews)> sizes{};
  for (size_t i = 0; i < triangles.size(); i += 3)
  {
    const hkvVec3 normal = GetNormalTimesArea(&triangles[i]);
    // The product with a direction is the area seen from there. A cube with sides of 10 shows 200
    // along an axis and 283 along a diagonal, since its back counts too.
    for (size_t view = 0; view < sizes.size(); ++view)
      sizes[view] += std::abs(normal.Dot(kViews[view]));
  }
  return std::ranges::max(sizes);
}

// Normals, texture and light

// Turns the positions of a triangle's corners into vertices of the mesh.
void MeshSimplifier::Dress(uint32_t* triangle, float error)
{
  // Copied, because the triangle is overwritten at the end.
  const std::array<Place, 3> places = {triangle[0], triangle[1], triangle[2]};
  hkvVec3 normal = GetNormalTimesArea(places.data());
  // A triangle without area keeps a zero normal. Then all vertices get the same penalty and the
  // distance alone decides.
  normal.NormalizeIfNotZero();
  float least = std::numeric_limits<float>::max();
  std::array<uint32_t, 3> best{};
  // All three corners come from the same patch. Mixing patches would stretch unrelated parts of
  // the texture or lightmap across the triangle.
  for (uint32_t patch = 0; patch < m_Patches.size(); ++patch)
  {
    if (m_Patches[patch].empty())
      continue;
    std::array<uint32_t, 3> vertices;
    float misfit = 0;
    // Stops as soon as the patch can't win. The remaining vertices are then unset, but the test
    // below skips them.
    for (size_t i = 0; i < 3 && misfit < least; ++i)
    {
      vertices[i] = FindNearest(patch, places[i], normal, error);
      misfit += GetMisfit(vertices[i], places[i], normal, error);
    }
    if (misfit >= least)
      continue;
    least = misfit;
    best = vertices;
  }
  for (size_t i = 0; i < 3; ++i)
    triangle[i] = MoveTo(places[i], m_Vertices[best[i]].index);
}

uint32_t MeshSimplifier::FindNearest(uint32_t patch, Place place, const hkvVec3& normal, float error) const
{
  // A vertex that is already at the place wins whatever its normal is, since it needs no copy.
  // Otherwise the patch must not be empty, which Dress ensures.
  for (const uint32_t vertex : m_VerticesAt[place])
    if (m_Vertices[vertex].patch == patch)
      return vertex;
  return *std::ranges::min_element(m_Patches[patch], {},
                                   [&](uint32_t vertex) { return GetMisfit(vertex, place, normal, error); });
}

// Returns the squared distance. A wrong normal makes it larger.
float MeshSimplifier::GetMisfit(uint32_t vertex, Place place, const hkvVec3& normal, float error) const
{
  const VMeshVertex& data = m_Mesh.vertices[m_Vertices[vertex].index];
  // The penalty is 0 for equal normals and 4 * error * error for perpendicular ones. With an error
  // of 2.5 that is 25, as much as a distance of 5.
  return (data.position - m_Positions[place]).GetLengthSquared() + 4 * error * error * (1 - data.normal.Dot(normal));
}

uint32_t MeshSimplifier::MoveTo(Place place, uint32_t index)
{
  const hkvVec3& position = m_Positions[place];
  if (m_Mesh.vertices[index].position == position)
    return index;
  // The new index is the current number of vertices, so the copy must be appended before anything
  // else is. Triangles that need the same vertex at the same place share one copy, also in later
  // levels.
  const auto [moved, isNew] = m_Moved.emplace(std::pair(place, index), static_cast<uint32_t>(m_Mesh.vertices.size()));
  if (!isNew)
    return moved->second;
  VMeshVertex vertex = m_Mesh.vertices[index];
  vertex.position = position;
  m_Mesh.vertices.push_back(vertex);
  // The lightmap coordinates run parallel to the vertices and must grow with them. They are empty
  // if the mesh has none.
  if (!m_Mesh.lightmapCoords.empty())
    m_Mesh.lightmapCoords.push_back(hkvVec2(m_Mesh.lightmapCoords[index]));
  return moved->second;
}
