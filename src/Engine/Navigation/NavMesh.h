#pragma once

#include "Engine/Base/Math/Bounds.h"
#include "Engine/Base/VString.h"

#include <array>
#include <cstdint>
#include <span>
#include <vector>

// Navigation points are engine points: centimetres, z up.
namespace VXait
{
using Vec3 = hkvVec3;
constexpr hkvVec3 Convert(const hkvVec3& point)
{
  return point;
}
}

// Identifies a node by its sector and its index in the sector.
struct GlobalNodeID
{
  static constexpr int kNodeBits = 18;
  static constexpr uint32_t kMaxNodes = (1u << kNodeBits) - 1;  // limit for one sector
  static constexpr uint32_t kMaxSectors = (1u << (32 - kNodeBits)) - 1;
  static const GlobalNodeID INVALID_NODEID;

  uint32_t value = ~0u;

  static constexpr GlobalNodeID Make(uint32_t sector, uint32_t node) { return {sector << kNodeBits | node}; }
  constexpr uint32_t GetSectorIndex() const { return value >> kNodeBits; }
  constexpr uint32_t GetNodeIndex() const { return value & kMaxNodes; }
  constexpr bool IsValid() const { return value != ~0u; }
  constexpr auto operator<=>(const GlobalNodeID&) const = default;
};
inline constexpr GlobalNodeID GlobalNodeID::INVALID_NODEID{};

// A walkable triangle, counter-clockwise from above.
struct NavMeshNode
{
  std::array<hkvVec3, 3> vertices;
  // Neighbour k shares the edge from vertex k to vertex k + 1; invalid at a border.
  std::array<GlobalNodeID, 3> neighbours;
  hkvVec3 middle;
  GlobalNodeID id;
  uint16_t surfaceType = 0;  // the baker writes the sector's index
  uint8_t userValue = 0;

  bool Contains(float x, float y) const;      // seen from above, borders included
  float GetHeightAt(float x, float y) const;  // height of the triangle's plane
};

// The nodes of one zone.
class NavMeshSector
{
public:
  const VString& GetName() const { return m_Name; }
  const NavMeshNode& GetNode(int index) const { return m_Nodes[static_cast<size_t>(index)]; }
  static const hkvVec3& getNodeMiddlePoint(const NavMeshNode& node) { return node.middle; }

private:
  friend class NavMeshContainer;
  VString m_Name;
  std::span<const NavMeshNode> m_Nodes;
};

// A place on the mesh.
struct NavMeshPoint
{
  hkvVec3 position;
  GlobalNodeID node;  // invalid when no place was found
};

struct Ray3D
{
  hkvVec3 start;
  hkvVec3 end;
};

struct NavMeshData;

// The navigation mesh of a scene. It never changes, so any thread may query it.
class NavMeshContainer
{
public:
  explicit NavMeshContainer(const NavMeshData& data);  // the data must have been checked
  NavMeshContainer(const NavMeshContainer&) = delete;
  NavMeshContainer& operator=(const NavMeshContainer&) = delete;

  // Measures
  float GetHeightOffset() const { return m_HeightOffset; }  // height of nearest points and path points above the ground
  // Turns such a point into one on the ground.
  hkvVec3 GetFloorBelow(const hkvVec3& point) const { return point - hkvVec3(0, 0, m_HeightOffset); }
  float GetVerticalTolerance() const { return m_VerticalTolerance; }  // how far a ground snap may move a point
  float GetCellSize() const { return m_CellSize; }
  float GetWallDistance() const { return m_WallDistance; }  // distance from the mesh's border to obstacles

  // Queries
  // Returns a point that is the height offset above the ground.
  NavMeshPoint searchNearestPoint(const hkvVec3& point, float radius) const;
  // Moves the point onto the highest triangle below it; false if there is none.
  bool setToGroundHeight(hkvVec3& point) const;
  bool intersect(const Ray3D& ray) const;

  // Parts
  int GetSectorCount() const { return static_cast<int>(m_Sectors.size()); }
  const NavMeshSector* GetSector(int index) const;                   // null for a bad index
  const NavMeshNode* FindNode(GlobalNodeID id) const;                // null for a bad ID
  std::span<const NavMeshNode> GetNodes() const { return m_Nodes; }  // nodes of all sectors
  // Index into GetNodes().
  uint32_t GetIndex(GlobalNodeID id) const { return m_FirstNodes[id.GetSectorIndex()] + id.GetNodeIndex(); }

private:
  struct CellRange;
  void ChooseGridSpacing();
  void BuildGrid();
  CellRange GetCells(const hkvAlignedBBox& box) const;
  template <typename Visitor>
  void ForEachNodeIn(const hkvAlignedBBox& box, Visitor visit) const;

  float m_HeightOffset;
  float m_VerticalTolerance;
  float m_CellSize;
  float m_WallDistance;
  std::vector<NavMeshNode> m_Nodes;
  std::vector<NavMeshSector> m_Sectors;
  std::vector<uint32_t> m_FirstNodes;  // index of each sector's first node

  // A grid over the ground plan; each cell lists the nodes whose bounding box touches it.
  hkvAlignedBBox m_Bounds;
  float m_GridSpacing = 1.0f;
  int m_GridColumns = 0;
  int m_GridRows = 0;
  std::vector<uint32_t> m_CellStarts;  // indices into m_CellNodes; there is one more than there are cells
  std::vector<uint32_t> m_CellNodes;
};
