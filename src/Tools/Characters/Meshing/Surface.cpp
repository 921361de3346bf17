/*
 * Turns a signed distance function into a triangle mesh and thins the result out. Rays find the
 * first cells on the surface, a walk from cell to cell gives each crossed cell one vertex, and a
 * last pass joins these vertices to quads. Distances and vertex numbers are kept in the same grid
 * nodes, whose bricks are allocated on first use. The functions that remove or merge triangles
 * change a finished surface in place and end by renumbering its vertices, so data kept for each
 * vertex must be made afterwards.
 */
#include "Tools/Characters/Meshing/Surface.h"

#include <algorithm>
#include <array>
#include <memory>

#include <meshoptimizer.h>

hkvVec3 Surface::GetCenter(size_t triangle) const
{
  return (GetCorner(triangle, 0) + GetCorner(triangle, 1) + GetCorner(triangle, 2)) / 3;
}

hkvVec3 Surface::GetAreaNormal(size_t triangle) const
{
  return (GetCorner(triangle, 1) - GetCorner(triangle, 0)).Cross(GetCorner(triangle, 2) - GetCorner(triangle, 0));
}

namespace
{
using GridPoint = std::array<int, 3>;  // also identifies the cell that has the point as its lowest corner

GridPoint Step(GridPoint point, size_t axis, int count = 1)
{
  point[axis] += count;
  return point;
}

// The bits of the corner number are the offsets along x, y and z. Corner 5, binary 101, lies one
// step along x and one along z.
GridPoint GetCellCorner(const GridPoint& cell, int corner)
{
  return {cell[0] + (corner & 1), cell[1] + (corner >> 1 & 1), cell[2] + (corner >> 2)};
}

// Naive surface nets over a sparse grid.
class SurfaceNet
{
public:
  SurfaceNet(const std::function<float(const hkvVec3&)>& getDistance, const hkvAlignedBBox& box, float cellSize)
      : m_GetDistance(getDistance),
        m_Origin(box.m_vMin),
        m_CellSize(cellSize)
  {
    // The two extra nodes make room for the border. A box of 10 cm with cells of 1 cm gets nodes 0
    // to 11 along the axis.
    for (int axis = 0; axis < 3; ++axis)
      m_Size[static_cast<size_t>(axis)] = static_cast<int>((box.m_vMax[axis] - box.m_vMin[axis]) / cellSize) + 2;
    // Needs the finished m_Size, from which GetBrickIndex takes the row length.
    m_Bricks.resize(GetBrickIndex(m_Size) + 1);
  }

  Surface Extract()
  {
    constexpr int kRaySpacing = 5;  // cells
    // One hit is enough for a connected piece, because the walk reaches the rest of it. A piece
    // that no ray meets is left out.
    for (int z = 1; z < m_Size[2] - 1; z += kRaySpacing)
      for (int y = 1; y < m_Size[1] - 1; y += kRaySpacing)
        SeedAlongRay({0, y, z});
    // VisitCell can make m_Cells reallocate. Hence the loop counts by index and passes a copy of
    // the cell instead of a reference into the list.
    for (size_t next = 0; next < m_Cells.size(); ++next)  // the loop adds cells to the list
      VisitCell(GridPoint(m_Cells[next]));
    // Quads have to wait until the walk is over, since they use the vertices of neighbouring
    // cells.
    for (const GridPoint& cell : m_Cells)
      for (size_t axis = 0; axis < 3; ++axis)
        AddQuad(cell, axis);
    return std::move(m_Surface);
  }

private:
  static constexpr int kBrickSize = 8;
  struct Node
  {
    float distance = 0;  // 0 if not yet known
    int vertex = -1;
  };
  using Brick = std::array<Node, kBrickSize * kBrickSize * kBrickSize>;

  size_t GetBrickIndex(const GridPoint& p) const
  {
    const int rows = m_Size[1] / kBrickSize + 1, columns = m_Size[0] / kBrickSize + 1;
    return static_cast<size_t>((p[2] / kBrickSize * rows + p[1] / kBrickSize) * columns + p[0] / kBrickSize);
  }

  Node& GetNode(const GridPoint& p)
  {
    std::unique_ptr<Brick>& brick = m_Bricks[GetBrickIndex(p)];
    if (!brick)
      brick = std::make_unique<Brick>();
    return (*brick)[static_cast<size_t>((p[2] % kBrickSize * kBrickSize + p[1] % kBrickSize) * kBrickSize +
                                        p[0] % kBrickSize)];
  }

  hkvVec3 GetPosition(const GridPoint& p) const
  {
    return m_Origin +
           hkvVec3(static_cast<float>(p[0]), static_cast<float>(p[1]), static_cast<float>(p[2])) * m_CellSize;
  }

  // Returns the distance at the point. The border of the grid counts as outside, which closes the surface there.
  float Evaluate(const GridPoint& p) const
  {
    for (size_t axis = 0; axis < 3; ++axis)
      if (p[axis] == 0 || p[axis] >= m_Size[axis] - 1)
        return m_CellSize;
    const float distance = m_GetDistance(GetPosition(p));
    // 0 means "not yet known" in a node, so an exact 0 becomes a tiny positive distance and counts
    // as outside.
    return distance != 0 ? distance : 1e-6f;
  }

  float GetDistance(const GridPoint& p)
  {
    float& distance = GetNode(p).distance;
    return distance != 0 ? distance : distance = Evaluate(p);
  }

  void SeedAlongRay(GridPoint p)
  {
    constexpr float kLongestStride = 4;  // cm; distances far from the surface are not reliable
    // Strides over empty space by 0.7 of the distance, but at least one cell. With cells of 0.5
    // cm, a distance of 10 cm is cut to 4 cm, or 8 cells. It calls Evaluate directly, so that the
    // ray doesn't allocate bricks.
    for (float distance = m_CellSize; distance > 0; distance = Evaluate(p))
    {
      p[0] += std::max(1, static_cast<int>(std::min(0.7f * distance, kLongestStride) / m_CellSize));
      if (p[0] >= m_Size[0] - 1)
        return;
    }
    // Goes back to the last node outside. The edge from there to the next node crosses the
    // surface, so the cell is a valid start. The loop ends at the border at the latest.
    while (Evaluate(p) < 0)
      --p[0];
    Enqueue(p);
  }

  void Enqueue(const GridPoint& cell)
  {
    int& vertex = GetNode(cell).vertex;
    if (vertex >= 0)
      return;
    // The number is given before the position exists and also marks the cell as queued. It stays
    // right because VisitCell handles the cells in list order and appends one position for each.
    vertex = static_cast<int>(m_Cells.size());
    m_Cells.push_back(cell);
  }

  // Places the cell's vertex at the mean of the crossings on its edges. Then continues to the neighbours behind each
  // face with a crossing.
  void VisitCell(const GridPoint& cell)
  {
    float distances[8];
    for (int corner = 0; corner < 8; ++corner)
      distances[corner] = GetDistance(GetCellCorner(cell, corner));

    hkvVec3 sum;
    float count = 0;
    for (int corner = 0; corner < 8; ++corner)
      for (size_t axis = 0; axis < 3; ++axis)
      {
        // If the corner already has this bit, both ends are the same node and the test below skips
        // it. So each of the 12 edges counts once.
        const float start = distances[corner], end = distances[corner | 1 << axis];
        if ((start < 0) == (end < 0))
          continue;
        sum += GetPosition(GetCellCorner(cell, corner));
        // Interpolates linearly to the crossing. Distances of 0.3 and -0.1 put it at 0.3 / 0.4,
        // three quarters of the way.
        sum[static_cast<int>(axis)] += m_CellSize * start / (start - end);
        ++count;
        // Edges on the grid's border have both ends outside and thus no crossing, so these steps
        // can't leave the grid.
        for (const size_t side : {(axis + 1) % 3, (axis + 2) % 3})
          Enqueue(Step(cell, side, corner >> side & 1 ? 1 : -1));
      }
    // The count can't be 0, because a cell is queued only if one of its edges has a crossing.
    m_Surface.positions.push_back(sum / count);
  }

  // Joins the four cells around an edge that the surface crosses. The quad is split along the shorter diagonal.
  void AddQuad(const GridPoint& cell, size_t axis)
  {
    const bool startsInside = GetDistance(cell) < 0;
    if (startsInside == (GetDistance(Step(cell, axis)) < 0))
      return;
    const size_t u = (axis + 1) % 3, v = (axis + 2) % 3;
    const auto getVertex = [&](const GridPoint& p) { return static_cast<uint32_t>(GetNode(p).vertex); };
    std::array quad{getVertex(cell), getVertex(Step(cell, u, -1)), getVertex(Step(Step(cell, u, -1), v, -1)),
                    getVertex(Step(cell, v, -1))};
    // The order above is counter-clockwise when seen from the edge's far end. If that end is
    // inside, the quad must be reversed to face outwards.
    if (!startsInside)
      std::swap(quad[1], quad[3]);
    const std::vector<hkvVec3>& positions = m_Surface.positions;
    // The triangles are split between corners 0 and 2. Rotating by one puts the other diagonal
    // there and keeps the winding.
    if (positions[quad[0]].GetDistanceTo(positions[quad[2]]) > positions[quad[1]].GetDistanceTo(positions[quad[3]]))
      std::rotate(quad.begin(), quad.begin() + 1, quad.end());
    m_Surface.indices.insert(m_Surface.indices.end(), {quad[0], quad[1], quad[2], quad[0], quad[2], quad[3]});
  }

  const std::function<float(const hkvVec3&)>& m_GetDistance;
  hkvVec3 m_Origin;
  float m_CellSize;
  GridPoint m_Size{};
  std::vector<std::unique_ptr<Brick>> m_Bricks;
  std::vector<GridPoint> m_Cells;  // in the order of their vertices
  Surface m_Surface;
};

void KeepTriangles(Surface& surface, const std::function<bool(size_t triangle)>& isKept)
{
  std::vector<uint32_t> kept;
  for (size_t triangle = 0; triangle < surface.GetTriangleCount(); ++triangle)
    if (isKept(triangle))
      kept.insert(kept.end(), &surface.indices[3 * triangle], &surface.indices[3 * triangle] + 3);
  surface.indices = std::move(kept);
  // Drops the vertices that are no longer used, renumbers the rest in order of first use and
  // returns how many remain.
  surface.positions.resize(meshopt_optimizeVertexFetch(surface.positions.data(), surface.indices.data(),
                                                       surface.indices.size(), surface.positions.data(),
                                                       surface.positions.size(), sizeof(hkvVec3)));
}
}

Surface ExtractSurface(const std::function<float(const hkvVec3&)>& getDistance, const hkvAlignedBBox& box,
                       float cellSize)
{
  return SurfaceNet(getDistance, box, cellSize).Extract();
}

void RemoveTriangles(Surface& surface, const std::function<bool(const hkvVec3&)>& isUnwanted)
{
  KeepTriangles(surface, [&](size_t triangle) { return !isUnwanted(surface.GetCenter(triangle)); });
}

void SimplifySurface(Surface& surface, size_t triangleCount, const std::function<hkvVec3(const hkvVec3&)>& magnify)
{
  std::vector<hkvVec3> magnified(surface.positions.size());
  std::ranges::transform(surface.positions, magnified.begin(), magnify);
  std::vector<uint32_t>& indices = surface.indices;
  // The simplifier picks from existing vertices and makes no new ones, so indices found on the
  // magnified positions also fit the real ones. The error limit of 1 is very loose, which leaves
  // the triangle count as the main goal.
  indices.resize(meshopt_simplify(indices.data(), indices.data(), indices.size(), &magnified[0].x, magnified.size(),
                                  sizeof(hkvVec3), 3 * triangleCount, 1, 0, nullptr));
  // Removes triangles with almost no area, which have no usable normal. This must come after the
  // simplifier, as it renumbers the vertices that the magnified positions follow.
  KeepTriangles(surface, [&](size_t triangle) { return !surface.GetAreaNormal(triangle).IsZero(1e-5f); });
}
