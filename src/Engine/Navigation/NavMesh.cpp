/*
 * Answers questions about a mesh of walkable triangles: the nearest point, the ground below and
 * whether a segment hits it. The constructor copies the nodes of all sectors into one vector,
 * gives each sector a span of it and builds a grid over x and y. The spatial queries turn a box
 * into a range of cells through GetCells, and ForEachNodeIn passes the nodes listed there to a
 * visitor that does the exact test.
 */
#include "Engine/Navigation/NavMesh.h"

#include "Engine/Navigation/NavMeshFile.h"
#include "Engine/Scene/Meshes/MeshTree.h"

#include <algorithm>
#include <limits>
#include <numeric>

// Nodes

bool NavMeshNode::Contains(float x, float y) const
{
  constexpr float kTolerance = 0.01f;  // cm; puts a point on a shared edge into at least one node
  for (size_t i = 0; i < 3; ++i)
  {
    // The side value is the edge's length times the point's distance to its left, which is inside
    // for a counter-clockwise triangle. The tolerance grows with the edge too: for the edge (100,
    // 0) it is 1, which lets y lie 0.01 below. The negated test also rejects NaN.
    const hkvVec3 edge = vertices[(i + 1) % 3] - vertices[i];
    const float side = edge.x * (y - vertices[i].y) - edge.y * (x - vertices[i].x);
    if (!(side >= -kTolerance * (std::abs(edge.x) + std::abs(edge.y))))
      return false;
  }
  return true;
}

// Solves the plane equation for z, which needs a normal with z above 0. Contains also accepts
// points slightly outside, where a steep plane would overshoot, so the result is held between the
// lowest and highest vertex.
float NavMeshNode::GetHeightAt(float x, float y) const
{
  const hkvVec3 normal = (vertices[1] - vertices[0]).Cross(vertices[2] - vertices[0]);
  const float height = vertices[0].z - (normal.x * (x - vertices[0].x) + normal.y * (y - vertices[0].y)) / normal.z;
  const auto [lowest, highest] = std::minmax({vertices[0].z, vertices[1].z, vertices[2].z});
  return height > lowest ? std::min(height, highest) : lowest;
}

static hkvAlignedBBox GetNodeBounds(const NavMeshNode& node)
{
  hkvAlignedBBox box;
  for (const hkvVec3& vertex : node.vertices)
    box.ExpandToInclude(vertex);
  return box;
}

static hkvVec3 GetNearestBorderPoint(const NavMeshNode& node, const hkvVec3& point)
{
  hkvVec3 nearest = node.vertices[0];
  for (size_t i = 0; i < 3; ++i)
  {
    const hkvVec3 &from = node.vertices[i], edge = node.vertices[(i + 1) % 3] - from;
    // Projects the point onto the edge and holds the result between its ends. The edge must have a
    // length, which the file's test for upward-facing nodes ensures.
    const hkvVec3 candidate = from + edge * std::clamp((point - from).Dot(edge) / edge.GetLengthSquared(), 0.0f, 1.0f);
    if ((candidate - point).GetLengthSquared() < (nearest - point).GetLengthSquared())
      nearest = candidate;
  }
  return nearest;
}

// Construction

NavMeshContainer::NavMeshContainer(const NavMeshData& data)
    : m_HeightOffset(data.heightOffset),
      m_VerticalTolerance(data.verticalTolerance),
      m_CellSize(data.cellSize),
      m_WallDistance(data.wallDistance),
      m_Sectors(data.sectors.size())
{
  for (uint32_t sector = 0; sector < data.sectors.size(); ++sector)
  {
    const NavMeshData::Sector& source = data.sectors[sector];
    m_FirstNodes.push_back(static_cast<uint32_t>(m_Nodes.size()));
    for (uint32_t index = 0; index < source.nodes.size(); ++index)
    {
      const NavMeshData::Node& node = source.nodes[index];
      const std::array<hkvVec3, 3> corners = source.GetCorners(node);
      m_Nodes.push_back({corners, node.neighbours, (corners[0] + corners[1] + corners[2]) / 3.0f,
                         GlobalNodeID::Make(sector, index), node.surfaceType, node.userValue});
    }
  }
  // This needs a second loop, because the spans point into m_Nodes and a push_back could move its
  // contents.
  for (size_t i = 0; i < m_Sectors.size(); ++i)
  {
    m_Sectors[i].m_Name = data.sectors[i].name;
    m_Sectors[i].m_Nodes = GetNodes().subspan(m_FirstNodes[i], data.sectors[i].nodes.size());
  }
  BuildGrid();
}

struct NavMeshContainer::CellRange
{
  int firstColumn, lastColumn, firstRow, lastRow;

  size_t GetCount() const { return static_cast<size_t>((lastColumn - firstColumn + 1) * (lastRow - firstRow + 1)); }

  template <typename Visitor>
  void ForEachCell(int columnCount, Visitor visit) const
  {
    for (int row = firstRow; row <= lastRow; ++row)
    {
      for (int column = firstColumn; column <= lastColumn; ++column)
        visit(static_cast<size_t>(row * columnCount + column));
    }
  }
};

NavMeshContainer::CellRange NavMeshContainer::GetCells(const hkvAlignedBBox& box) const
{
  // Offsets outside the grid land in its border cells: with a spacing of 150 and 4 columns, 400
  // gives column 2, -50 gives 0 and 900 gives 3.
  const auto getCell = [this](float offset, int count) {
    return static_cast<int>(std::clamp(offset / m_GridSpacing, 0.0f, static_cast<float>(count - 1)));
  };
  const hkvVec3 low = box.m_vMin - m_Bounds.m_vMin, high = box.m_vMax - m_Bounds.m_vMin;
  return {getCell(low.x, m_GridColumns), getCell(high.x, m_GridColumns), getCell(low.y, m_GridRows),
          getCell(high.y, m_GridRows)};
}

// Enlarges the cells until the grid's size is in proportion to the number of nodes.
void NavMeshContainer::ChooseGridSpacing()
{
  constexpr float kSmallestSpacing = 150.0f;
  constexpr int kMaxCellsPerSide = 512;
  constexpr size_t kMaxCellsPerNode = 16;
  const hkvVec3 extent = m_Bounds.GetExtent();
  for (m_GridSpacing = std::max({kSmallestSpacing, extent.x / kMaxCellsPerSide, extent.y / kMaxCellsPerSide});;
       m_GridSpacing *= 2.0f)
  {
    m_GridColumns = static_cast<int>(extent.x / m_GridSpacing) + 1;
    m_GridRows = static_cast<int>(extent.y / m_GridSpacing) + 1;
    size_t entries = 0;
    for (const NavMeshNode& node : m_Nodes)
      entries += GetCells(GetNodeBounds(node)).GetCount();
    // Doubling ends at the latest when the whole mesh fits one cell, since each node then has one
    // entry. 1000 nodes may have 16000 entries.
    if (entries <= kMaxCellsPerNode * m_Nodes.size())
      return;
  }
}

void NavMeshContainer::BuildGrid()
{
  if (m_Nodes.empty())
    return;
  for (const NavMeshNode& node : m_Nodes)
    m_Bounds.ExpandToInclude(GetNodeBounds(node));
  ChooseGridSpacing();
  m_CellStarts.resize(static_cast<size_t>(m_GridColumns * m_GridRows) + 1);
  for (const NavMeshNode& node : m_Nodes)
    GetCells(GetNodeBounds(node)).ForEachCell(m_GridColumns, [this](size_t cell) { ++m_CellStarts[cell]; });
  // At first each start is the end of its cell. It moves down while the cell is filled.
  std::partial_sum(m_CellStarts.begin(), m_CellStarts.end(), m_CellStarts.begin());
  m_CellNodes.resize(m_CellStarts.back());
  // Each node goes into the same cells that were counted above. Counts of 2, 0, 1 became ends 2,
  // 2, 3, and filling turns them into starts 0, 2, 2. The extra last entry stays at the total and
  // closes the last cell.
  for (uint32_t i = 0; i < m_Nodes.size(); ++i)
    GetCells(GetNodeBounds(m_Nodes[i])).ForEachCell(m_GridColumns, [&](size_t cell) {
      m_CellNodes[--m_CellStarts[cell]] = i;
    });
}

// Queries

// Ignores the box's height. A node may be visited several times.
template <typename Visitor>
void NavMeshContainer::ForEachNodeIn(const hkvAlignedBBox& box, Visitor visit) const
{
  if (m_Nodes.empty() || !box.IsValid())
    return;
  GetCells(box).ForEachCell(m_GridColumns, [&](size_t cell) {
    for (uint32_t i = m_CellStarts[cell]; i < m_CellStarts[cell + 1]; ++i)
      visit(m_Nodes[m_CellNodes[i]]);
  });
}

NavMeshPoint NavMeshContainer::searchNearestPoint(const hkvVec3& point, float radius) const
{
  // Ground straight below counts as a little nearer, so that a point above a slope keeps its x and y.
  constexpr float kVerticalWeight = 0.7f;
  NavMeshPoint nearest{point, GlobalNodeID::INVALID_NODEID};
  float nearestScore = std::numeric_limits<float>::max();
  const auto consider = [&](const NavMeshNode& node) {
    const bool isAbove = node.Contains(point.x, point.y);
    const hkvVec3 candidate =
        isAbove ? hkvVec3(point.x, point.y, node.GetHeightAt(point.x, point.y)) : GetNearestBorderPoint(node, point);
    const float distance = candidate.GetDistanceTo(point), score = isAbove ? distance * kVerticalWeight : distance;
    // The radius applies to the real distance, only the ranking to the score: ground 10 straight
    // below scores 7 and beats an edge 8 away.
    if (distance > radius || !(score < nearestScore))
      return;
    nearestScore = score;
    nearest = {candidate + hkvVec3(0, 0, m_HeightOffset), node.id};
  };
  if (!point.IsValid() || !(radius >= 0.0f))
    return nearest;
  // Nodes outside the box are not below the point and lie farther away than reach, so the search
  // may stop once reach covers the best score. With a height offset of 20 and a radius of 1000 it
  // tries 40, 160, 640 and 1000; a score of 100 found at 40 makes 100 the last step. The offset
  // must be above 0, or reach would not grow.
  for (float reach = std::min(radius, 2.0f * m_HeightOffset);; reach = std::min({4.0f * reach, radius, nearestScore}))
  {
    hkvAlignedBBox box(point, point);
    box.AddBoundary(reach);
    ForEachNodeIn(box, consider);
    if (reach >= std::min(radius, nearestScore))
      return nearest;
  }
}

bool NavMeshContainer::setToGroundHeight(hkvVec3& point) const
{
  std::optional<float> ground;
  ForEachNodeIn({point, point}, [&](const NavMeshNode& node) {
    if (!node.Contains(point.x, point.y))
      return;
    const float height = node.GetHeightAt(point.x, point.y);
    // Ground above the point does not count: from z 100, floors at 0, 80 and 120 give 80.
    if (height <= point.z && (!ground || height > *ground))
      ground = height;
  });
  point.z = ground.value_or(point.z);
  return ground.has_value();
}

bool NavMeshContainer::intersect(const Ray3D& ray) const
{
  if (!ray.start.IsValid() || !ray.end.IsValid())
    return false;
  hkvAlignedBBox box(ray.start, ray.start);
  box.ExpandToInclude(ray.end);
  bool isHit = false;
  ForEachNodeIn(box, [&](const NavMeshNode& node) {
    isHit = isHit || VTraceTriangle(ray.start, ray.end, {node.vertices[0], node.vertices[1], node.vertices[2]}) <= 1.0f;
  });
  return isHit;
}

const NavMeshSector* NavMeshContainer::GetSector(int index) const
{
  return index >= 0 && index < GetSectorCount() ? &m_Sectors[static_cast<size_t>(index)] : nullptr;
}

const NavMeshNode* NavMeshContainer::FindNode(GlobalNodeID id) const
{
  // An invalid ID has the sector index 16383, which the limit on sectors keeps unused, so it gives
  // null.
  const NavMeshSector* sector = GetSector(static_cast<int>(id.GetSectorIndex()));
  return sector && id.GetNodeIndex() < sector->m_Nodes.size() ? &sector->m_Nodes[id.GetNodeIndex()] : nullptr;
}
