#include "Tools/Navigation/NavMeshBaker.h"

#include "Tools/Navigation/WalkableMesh.h"

#include <algorithm>
#include <map>
#include <queue>
#include <set>

namespace
{
// Finds the ground among the source triangles that face upwards.
class GroundFinder
{
public:
  explicit GroundFinder(const LevelGeometry& geometry)
  {
    const float leastUpward = std::cos(WalkableMesh::kMaxSlope / kDegreesPerRadian);
    for (const auto& [a, b, c] : geometry.triangles)
    {
      if ((b - a).Cross(c - a).GetNormalized().z > leastUpward)
        m_Floors.emplace_back().vertices = {a, b, c};
    }
  }

  // Returns the point on the highest ground within the two distances above and below it. Without ground, returns the
  // point itself.
  hkvVec3 Drop(const hkvVec3& point, float above, float below) const
  {
    std::optional<float> highest;
    for (const NavMeshNode& floor : m_Floors)
    {
      if (!floor.Contains(point.x, point.y))
        continue;
      const float height = floor.GetHeightAt(point.x, point.y);
      if (height <= point.z + above && height >= highest.value_or(point.z - below))
        highest = height;
    }
    return {point.x, point.y, highest.value_or(point.z)};
  }

private:
  std::vector<NavMeshNode> m_Floors;
};

// Refines the mesh. Splits long edges, the longest first, in both faces that share them, for two reasons: the AI uses
// the middles of nodes as places to stand and to search, and a face that spans both a floor and stairs would miss the
// ground. Flips edges on level ground towards a Delaunay triangulation, because slivers mislead the path search.
class MeshRefiner
{
public:
  MeshRefiner(WalkableMesh& mesh, const GroundFinder& ground) : m_Mesh(mesh), m_Ground(ground)
  {
    for (size_t face = 0; face < mesh.faces.size(); ++face)
      Register(face);
  }

  void Run()
  {
    for (FlipEdges(); !m_Queue.empty(); FlipEdges())
    {
      const auto [length, edge] = m_Queue.top();
      m_Queue.pop();
      if (m_FaceOfEdge.contains(edge))
        SplitIfNeeded(edge, length);
    }
  }

private:
  using Edge = std::pair<uint32_t, uint32_t>;  // a pair of vertices; the order matters

  void Register(size_t face)
  {
    const std::array<uint32_t, 3>& corners = m_Mesh.faces[face].corners;
    for (size_t k = 0; k < 3; ++k)
    {
      const Edge edge(corners[k], corners[(k + 1) % 3]);
      m_FlipCandidates.push_back(edge);
      if (m_FaceOfEdge.insert_or_assign(edge, face).second)
        m_Queue.emplace(m_Mesh.vertices[edge.first].GetDistanceTo(m_Mesh.vertices[edge.second]), edge);
    }
  }

  void FlipEdges()
  {
    while (!m_FlipCandidates.empty())
    {
      const Edge edge = m_FlipCandidates.back();
      m_FlipCandidates.pop_back();
      if (m_FaceOfEdge.contains(edge) && m_FaceOfEdge.contains({edge.second, edge.first}))
        FlipIfBetter(edge.first, edge.second);
    }
  }

  uint32_t GetOppositeCorner(uint32_t from, uint32_t to) const
  {
    const std::array<uint32_t, 3>& corners = m_Mesh.faces[m_FaceOfEdge.at({from, to})].corners;
    return corners[0] + corners[1] + corners[2] - from - to;
  }

  void FlipIfBetter(uint32_t from, uint32_t to)
  {
    constexpr float kLevelTolerance = 25.0f;  // cm; one step
    constexpr float kFlipAngle = 181.0f;      // degrees; above 180, so that a square is not flipped for ever
    const size_t leftFace = m_FaceOfEdge.at({from, to}), rightFace = m_FaceOfEdge.at({to, from});
    const uint32_t left = GetOppositeCorner(from, to), right = GetOppositeCorner(to, from);
    const std::vector<hkvVec3>& at = m_Mesh.vertices;
    const auto [lowest, highest] = std::minmax({at[from].z, at[to].z, at[left].z, at[right].z});
    const auto getAngle = [&](uint32_t corner) {
      const hkvVec3 a = at[from] - at[corner], b = at[to] - at[corner];
      return std::atan2(std::abs(a.Cross(b).z), a.x * b.x + a.y * b.y) * kDegreesPerRadian;
    };
    if (m_Mesh.faces[leftFace].zone != m_Mesh.faces[rightFace].zone || highest - lowest > kLevelTolerance ||
        getAngle(left) + getAngle(right) < kFlipAngle)
      return;
    m_FaceOfEdge.erase({from, to});
    m_FaceOfEdge.erase({to, from});
    m_Mesh.faces[leftFace].corners = {from, right, left};
    m_Mesh.faces[rightFace].corners = {to, left, right};
    Register(leftFace);
    Register(rightFace);
  }

  void SplitIfNeeded(const Edge& edge, float length)
  {
    constexpr float kLongestEdge = 250.0f, kShortestSplit = 60.0f;
    constexpr float kHeightError = 14.0f;   // cm; more than half a step
    constexpr float kGroundReach = 120.0f;  // cm; less than the headroom, so that the search doesn't find another floor
    if (length < kShortestSplit)
      return;
    const hkvVec3 middle = (m_Mesh.vertices[edge.first] + m_Mesh.vertices[edge.second]) * 0.5f;
    const hkvVec3 ground = m_Ground.Drop(middle, kGroundReach, kGroundReach);
    if (length <= kLongestEdge && std::abs(ground.z - middle.z) <= kHeightError)
      return;
    m_Mesh.vertices.push_back(ground);
    SplitFace(edge);
    SplitFace({edge.second, edge.first});
  }

  // Splits the face at the newest vertex.
  void SplitFace(const Edge& edge)
  {
    const auto entry = m_FaceOfEdge.extract(edge);
    if (!entry)
      return;
    const uint32_t middle = static_cast<uint32_t>(m_Mesh.vertices.size() - 1);
    WalkableMesh::Face second = m_Mesh.faces[entry.mapped()];
    std::ranges::replace(m_Mesh.faces[entry.mapped()].corners, edge.second, middle);
    std::ranges::replace(second.corners, edge.first, middle);
    m_Mesh.faces.push_back(second);
    Register(entry.mapped());
    Register(m_Mesh.faces.size() - 1);
  }

  WalkableMesh& m_Mesh;
  const GroundFinder& m_Ground;
  std::map<Edge, size_t> m_FaceOfEdge;
  std::priority_queue<std::pair<float, Edge>> m_Queue;  // edges to split, by length
  std::vector<Edge> m_FlipCandidates;
};

NavMeshData SortIntoSectors(const WalkableMesh& mesh, const std::vector<VString>& zoneNames)
{
  NavMeshData data;
  data.cellSize = WalkableMesh::kCellSize;
  data.wallDistance = WalkableMesh::kWallDistance;
  std::vector<std::map<uint32_t, uint32_t>> sectorVertices(zoneNames.size());
  for (const VString& name : zoneNames)
    data.sectors.emplace_back().name = name;
  for (const WalkableMesh::Face& face : mesh.faces)
  {
    NavMeshData::Sector& sector = data.sectors[static_cast<size_t>(face.zone)];
    NavMeshData::Node& node = sector.nodes.emplace_back();
    node.surfaceType = static_cast<uint16_t>(face.zone);
    for (size_t k = 0; k < 3; ++k)
    {
      const auto [entry, isNew] = sectorVertices[static_cast<size_t>(face.zone)].try_emplace(
          face.corners[k], static_cast<uint32_t>(sector.vertices.size()));
      if (isNew)
        sector.vertices.push_back(mesh.vertices[face.corners[k]]);
      node.vertices[k] = entry->second;
    }
  }
  data.LinkNeighbours();
  return data;
}

// Returns the index of the first node of its island for each node.
std::vector<uint32_t> FindIslands(const NavMeshContainer& mesh)
{
  constexpr uint32_t kUnvisited = ~0u;
  std::vector<uint32_t> islands(mesh.GetNodes().size(), kUnvisited);
  for (uint32_t first = 0; first < islands.size(); ++first)
  {
    for (std::vector<uint32_t> open = {first}; !open.empty();)
    {
      const uint32_t node = open.back();
      open.pop_back();
      if (islands[node] != kUnvisited)
        continue;
      islands[node] = first;
      for (const GlobalNodeID neighbour : mesh.GetNodes()[node].neighbours)
      {
        if (neighbour.IsValid())
          open.push_back(mesh.GetIndex(neighbour));
      }
    }
  }
  return islands;
}

std::set<uint32_t> ChooseIslands(const NavMeshContainer& mesh, const std::vector<uint32_t>& islands,
                                 const std::vector<hkvVec3>& starts)
{
  constexpr float kSmallestArea = 20000.0f;  // square centimetres
  constexpr float kStartReach = 200.0f;
  std::vector<float> areas(islands.size());
  for (size_t i = 0; i < islands.size(); ++i)
  {
    const auto& [a, b, c] = mesh.GetNodes()[i].vertices;
    areas[islands[i]] += 0.5f * (b - a).Cross(c - a).GetLength();
  }
  std::set<uint32_t> chosen;
  for (const hkvVec3& start : starts)
  {
    if (const GlobalNodeID node = mesh.searchNearestPoint(start, kStartReach).node; node.IsValid())
      chosen.insert(islands[mesh.GetIndex(node)]);
  }
  if (chosen.empty() && !areas.empty())
    chosen.insert(static_cast<uint32_t>(std::ranges::max_element(areas) - areas.begin()));
  std::erase_if(chosen, [&areas](uint32_t island) { return areas[island] < kSmallestArea; });
  return chosen;
}

// Removes faces that no start can reach, such as table tops, the insides of pillars and roofs. Recast treats them as
// walkable ground.
void DropUnreachableFaces(WalkableMesh& mesh, const std::vector<hkvVec3>& starts)
{
  WalkableMesh oneZone = mesh;  // keeps the nodes in the order of the faces
  for (WalkableMesh::Face& face : oneZone.faces)
    face.zone = 0;
  const NavMeshContainer container(SortIntoSectors(oneZone, {""}));
  const std::vector<uint32_t> islands = FindIslands(container);
  const std::set<uint32_t> chosen = ChooseIslands(container, islands, starts);
  std::vector<WalkableMesh::Face> kept;
  for (size_t i = 0; i < mesh.faces.size(); ++i)
  {
    if (chosen.contains(islands[i]))
      kept.push_back(mesh.faces[i]);
  }
  mesh.faces = std::move(kept);
}
}

std::optional<NavMeshData> BakeNavMesh(const LevelGeometry& geometry)
{
  constexpr float kDropFromAbove = 30.0f, kDropToBelow = 60.0f;
  std::optional<WalkableMesh> mesh = FindWalkableMesh(geometry);
  if (!mesh)
    return std::nullopt;
  const GroundFinder ground(geometry);
  for (hkvVec3& vertex : mesh->vertices)
    vertex = ground.Drop(vertex, kDropFromAbove, kDropToBelow);
  DropUnreachableFaces(*mesh, geometry.starts);
  MeshRefiner(*mesh, ground).Run();
  return SortIntoSectors(*mesh, geometry.zoneNames);
}
