#pragma once

#include "Engine/Base/Ref.h"
#include "Engine/Navigation/NavMesh.h"

#include <memory>
#include <memory_resource>

struct MapMemoryPool
{
  // Returns the memory for searches, which any thread may use.
  static std::pmr::memory_resource& getLowAllocThreadSafeAllocator() { return *std::pmr::new_delete_resource(); }
};

// The cost rules of one search. They are used on the searching thread, so they hold copies and no live objects.
class CompiledSearchConfig : public VRefTarget
{
public:
  // Returns the distance between the nodes' middle points. Overrides multiply it by 1 or more. The last parameter is
  // the cost of the way up to the first node.
  virtual float computeEdgeCosts(const NavMeshNode& from, const NavMeshNode& to, float costSoFar) const;
};

// Describes the cost rules of a search. The default is the walking distance.
class SearchConfig
{
public:
  virtual ~SearchConfig() = default;
  virtual VSmartPtr<CompiledSearchConfig> compile() const { return new CompiledSearchConfig; }
};

enum class SearchResult : int32_t
{
  Pending = 0,
  Found = 3,
  NoPath = 4
};

struct SearchPathPoint
{
  hkvVec3 position;   // the mesh's height offset above the ground
  float cost = 0.0f;  // cost of the way from the start
};

// The input and the result of one search.
struct SearchRequest
{
  // Both ends must come from NavMeshContainer::searchNearestPoint.
  SearchRequest(const NavMeshPoint& start, const NavMeshPoint& goal, const SearchConfig& config)
      : start(start),
        goal(goal),
        config(config.compile())
  {}

  NavMeshPoint start;
  NavMeshPoint goal;
  VSmartPtr<CompiledSearchConfig> config;
  int pathDetail = 1;  // 0 if only the cost is wanted: the path then consists of start and goal

  SearchResult result = SearchResult::Pending;
  std::vector<SearchPathPoint> path;  // from start to goal; straight lines between the points stay on the mesh
};

// One search. It finds a way over the nodes with A*, then pulls the path taut. Belongs to one thread.
class PathSearchInstance
{
public:
  PathSearchInstance(float subdivisionLength, const NavMeshContainer& mesh,
                     std::pmr::memory_resource& allocator = MapMemoryPool::getLowAllocThreadSafeAllocator());

  bool init(SearchRequest& request);  // false when an end has no node; the request must outlive the search
  bool run(int maxSteps = -1);  // visits up to that many nodes, or all for -1; true while the search is not complete

private:
  static constexpr uint32_t kNoNode = ~0u;
  struct NodeState
  {
    float cost = 3.4028235e38f;  // cost of the best known way from the start
    uint32_t previous = kNoNode;
    bool isClosed = false;
  };
  struct OpenNode
  {
    float estimate;  // cost of the whole path through the node
    uint32_t index;
    bool operator<(const OpenNode& other) const { return estimate > other.estimate; }
  };
  void Open(uint32_t index, uint32_t previous, float cost);
  void Expand(uint32_t index);
  void Finish();

  float m_SubdivisionLength;
  const NavMeshContainer& m_Mesh;
  SearchRequest* m_Request = nullptr;  // null while no search runs
  uint32_t m_GoalIndex = 0;
  std::pmr::vector<NodeState> m_States;
  std::pmr::vector<OpenNode> m_OpenHeap;
};

// Creates searches whose paths have points at most the subdivision length apart.
class SubdivisionPathSearch
{
public:
  SubdivisionPathSearch(float subdivisionLength, const NavMeshContainer& mesh)
      : m_SubdivisionLength(subdivisionLength),
        m_Mesh(mesh)
  {}

  std::unique_ptr<PathSearchInstance> createInstance(
      std::pmr::memory_resource& allocator = MapMemoryPool::getLowAllocThreadSafeAllocator()) const
  {
    return std::make_unique<PathSearchInstance>(m_SubdivisionLength, m_Mesh, allocator);
  }

private:
  float m_SubdivisionLength;
  const NavMeshContainer& m_Mesh;
};
