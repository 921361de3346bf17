/*
 * Converts navigation data to and from the bytes of a file, checks what was read and links
 * neighbouring nodes. ExchangeNavMesh and ExchangeSector describe the layout once, as templates:
 * with a NavWriter they append each value, with a NavReader they overwrite it. ReadNavMeshFile
 * then passes complete data to FindNavMeshFault, which tests the sectors and then the links
 * between nodes; a fault gives a warning and no mesh. NavMeshContainer relies on these checks for
 * its indices and divisions.
 */
#include "Engine/Navigation/NavMeshFile.h"

#include "Engine/Base/Error.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <map>

std::array<hkvVec3, 3> NavMeshData::Sector::GetCorners(const Node& node) const
{
  return {vertices[node.vertices[0]], vertices[node.vertices[1]], vertices[node.vertices[2]]};
}

// Links are found by coordinates, not vertex indices, so nodes of different sectors can be
// neighbours if their corners match exactly. The first pass records the owner of each directed
// edge. The second looks for the reverse, because two counter-clockwise triangles run along a
// shared edge in opposite directions: one has A to B, the other B to A.
void NavMeshData::LinkNeighbours()
{
  using Edge = std::array<float, 6>;
  const auto forEachEdge = [this](auto visit) {
    for (uint32_t sector = 0; sector < sectors.size(); ++sector)
    {
      for (uint32_t index = 0; index < sectors[sector].nodes.size(); ++index)
      {
        Node& node = sectors[sector].nodes[index];
        const std::array<hkvVec3, 3> corners = sectors[sector].GetCorners(node);
        for (size_t k = 0; k < 3; ++k)
          visit(corners[k], corners[(k + 1) % 3], GlobalNodeID::Make(sector, index), node.neighbours[k]);
      }
    }
  };
  std::map<Edge, GlobalNodeID> owners;
  forEachEdge([&](const hkvVec3& a, const hkvVec3& b, GlobalNodeID id, GlobalNodeID&) {
    // The first node keeps an edge that several nodes have in the same direction.
    owners.try_emplace({a.x, a.y, a.z, b.x, b.y, b.z}, id);
  });
  forEachEdge([&](const hkvVec3& a, const hkvVec3& b, GlobalNodeID, GlobalNodeID& neighbour) {
    const auto opposite = owners.find({b.x, b.y, b.z, a.x, a.y, a.z});
    neighbour = opposite != owners.end() ? opposite->second : GlobalNodeID::INVALID_NODEID;
  });
}

namespace
{
// Values are copied byte for byte, so their layout in memory is the layout in the file.
static_assert(std::endian::native == std::endian::little);
static_assert(sizeof(hkvVec3) == 12);
constexpr std::array<char, 4> kNavMagic = {'V', 'N', 'A', 'V'};
constexpr uint32_t kNavVersion = 1;
// The length of the name takes 2 bytes and the counts of vertices and nodes 4 each.
constexpr size_t kEmptySectorBytes = 10;
constexpr size_t kNodeBytes = 28;

class NavWriter
{
public:
  template <typename Value>
  void Exchange(const Value& value)
  {
    const auto* bytes = reinterpret_cast<const uint8_t*>(&value);
    for (size_t i = 0; i < sizeof value; ++i)
      m_Bytes.push_back(bytes[i]);
  }
  template <typename Count, typename List>
  void ExchangeCount(const List& list, size_t)
  {
    Exchange(static_cast<Count>(list.size()));
  }

  std::vector<uint8_t> m_Bytes;
};

// Reading past the end marks the reader as failed and leaves the value as it is.
class NavReader
{
public:
  explicit NavReader(std::span<const uint8_t> bytes) : m_Rest(bytes) {}

  template <typename Value>
  void Exchange(Value& value)
  {
    // A failure sticks: later reads do nothing even if they would fit, so one HasFailed at the end
    // is enough.
    m_HasFailed |= m_Rest.size() < sizeof value;
    if (m_HasFailed)
      return;
    std::memcpy(&value, m_Rest.data(), sizeof value);
    m_Rest = m_Rest.subspan(sizeof value);
  }
  template <typename Count, typename List>
  void ExchangeCount(List& list, size_t bytesPerEntry)
  {
    Count count = 0;
    Exchange(count);
    // Checked before resizing, so that a damaged count cannot ask for a huge list. With 2800 bytes
    // left and 28 per entry, at most 100 entries pass; beyond that the list becomes empty.
    m_HasFailed |= count > m_Rest.size() / bytesPerEntry;
    list.resize(m_HasFailed ? 0 : count);
  }
  bool HasFailed() const { return m_HasFailed; }

private:
  std::span<const uint8_t> m_Rest;
  bool m_HasFailed = false;
};

template <typename Stream>
void ExchangeSector(Stream& stream, NavMeshData::Sector& sector)
{
  std::string name(sector.name.View());
  stream.template ExchangeCount<uint16_t>(name, 1);
  for (char& letter : name)
    stream.Exchange(letter);
  sector.name = std::move(name);
  stream.template ExchangeCount<uint32_t>(sector.vertices, sizeof(hkvVec3));
  for (hkvVec3& vertex : sector.vertices)
    stream.Exchange(vertex);
  stream.template ExchangeCount<uint32_t>(sector.nodes, kNodeBytes);
  for (NavMeshData::Node& node : sector.nodes)
  {
    uint8_t padding = 0;
    stream.Exchange(node.vertices);
    stream.Exchange(node.neighbours);
    stream.Exchange(node.surfaceType);
    stream.Exchange(node.userValue);
    stream.Exchange(padding);
  }
}

// Returns false when the header is not that of a navigation file of this version.
template <typename Stream>
bool ExchangeNavMesh(Stream& stream, NavMeshData& data)
{
  // A reader starts from the expected values and keeps them if the bytes run out, so an empty file
  // counts as cut short, not as a wrong version.
  std::array<char, 4> magic = kNavMagic;
  uint32_t version = kNavVersion;
  stream.Exchange(magic);
  stream.Exchange(version);
  if (magic != kNavMagic || version != kNavVersion)
    return false;
  for (float* measure : {&data.heightOffset, &data.verticalTolerance, &data.cellSize, &data.wallDistance})
    stream.Exchange(*measure);
  stream.template ExchangeCount<uint32_t>(data.sectors, kEmptySectorBytes);
  for (NavMeshData::Sector& sector : data.sectors)
    ExchangeSector(stream, sector);
  return true;
}

const char* FindSectorFault(const NavMeshData::Sector& sector)
{
  constexpr float kWorldRadius = 1e6f;
  if (sector.nodes.size() > GlobalNodeID::kMaxNodes)
    return "a sector has too many nodes";
  // A comparison with NaN is false, so such a vertex is refused too.
  if (!std::ranges::all_of(sector.vertices, [](const hkvVec3& vertex) { return vertex.GetLength() < kWorldRadius; }))
    return "a vertex lies outside the world";
  for (const NavMeshData::Node& node : sector.nodes)
  {
    // Must come before GetCorners, which indexes the vertices without a check.
    if (std::ranges::max(node.vertices) >= sector.vertices.size())
      return "a node names a vertex that does not exist";
    const auto [a, b, c] = sector.GetCorners(node);
    // Also refuses triangles without area; GetHeightAt divides by this z.
    if (!((b - a).Cross(c - a).z > 0.0f))
      return "a node does not face upwards";
  }
  return nullptr;
}

bool SharesEdge(const NavMeshData& data, GlobalNodeID id, const hkvVec3& from, const hkvVec3& to)
{
  if (id.GetSectorIndex() >= data.sectors.size() || id.GetNodeIndex() >= data.sectors[id.GetSectorIndex()].nodes.size())
    return false;
  const NavMeshData::Sector& sector = data.sectors[id.GetSectorIndex()];
  const auto [a, b, c] = sector.GetCorners(sector.nodes[id.GetNodeIndex()]);
  return (a == to && b == from) || (b == to && c == from) || (c == to && a == from);
}

const char* FindLinkFault(const NavMeshData& data, const NavMeshData::Sector& sector)
{
  for (const NavMeshData::Node& node : sector.nodes)
  {
    const std::array<hkvVec3, 3> corners = sector.GetCorners(node);
    for (size_t k = 0; k < 3; ++k)
    {
      if (node.neighbours[k].IsValid() && !SharesEdge(data, node.neighbours[k], corners[k], corners[(k + 1) % 3]))
        return "a node names a neighbour that does not share its edge";
    }
  }
  return nullptr;
}

const char* FindNavMeshFault(const NavMeshData& data)
{
  for (const float measure : {data.heightOffset, data.verticalTolerance, data.cellSize, data.wallDistance})
  {
    // NaN fails this test as well. The lower limit also keeps the height offset above 0, without
    // which searchNearestPoint could not widen its search.
    if (!(measure >= 1.0f && measure <= 1000.0f))
      return "a measure is out of range";
  }
  if (data.sectors.size() > GlobalNodeID::kMaxSectors)
    return "it has too many sectors";
  const char* fault = nullptr;
  // All sectors must pass before any link is tested, since SharesEdge reads the corners of nodes
  // in other sectors. After the first fault the remaining calls are skipped.
  for (const NavMeshData::Sector& sector : data.sectors)
    fault = fault ? fault : FindSectorFault(sector);
  for (const NavMeshData::Sector& sector : data.sectors)
    fault = fault ? fault : FindLinkFault(data, sector);
  return fault;
}
}

std::vector<uint8_t> WriteNavMeshFile(NavMeshData data)
{
  NavWriter writer;
  ExchangeNavMesh(writer, data);
  return std::move(writer.m_Bytes);
}

std::optional<NavMeshData> ReadNavMeshFile(std::span<const uint8_t> bytes, const char* fileName)
{
  NavMeshData data;
  NavReader reader(bytes);
  // The order matters: the contents are tested only when the header fits and every value was read.
  const char* fault = !ExchangeNavMesh(reader, data) ? "it is no navigation file of this version"
                      : reader.HasFailed()           ? "it is cut short"
                                                     : FindNavMeshFault(data);
  if (!fault)
    return data;
  VisError_cl::Warning("ReadNavMeshFile: %s: %s; the scene has no navigation mesh", fileName, fault);
  return std::nullopt;
}
