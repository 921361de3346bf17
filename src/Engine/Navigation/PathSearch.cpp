/*
 * Searches a navigation mesh with A*, in portions if the caller wants. A successful init puts the
 * start node into the heap; run then takes out the node with the lowest estimate and expands it,
 * until the goal is on top or the heap is empty. Finish follows the previous links back from the
 * goal and has the corridor pulled taut. States and heap last between calls of run.
 */
#include "Engine/Navigation/PathSearch.h"

#include "Engine/Navigation/TautPath.h"

#include <algorithm>
#include <utility>

float CompiledSearchConfig::computeEdgeCosts(const NavMeshNode& from, const NavMeshNode& to, float) const
{
  return from.middle.GetDistanceTo(to.middle);
}

PathSearchInstance::PathSearchInstance(float subdivisionLength, const NavMeshContainer& mesh,
                                       std::pmr::memory_resource& allocator)
    : m_SubdivisionLength(subdivisionLength),
      m_Mesh(mesh),
      m_States(&allocator),
      m_OpenHeap(&allocator)
{}

bool PathSearchInstance::init(SearchRequest& request)
{
  // Cleared first, so after a failed init, run does nothing and returns false.
  m_Request = nullptr;
  if (!m_Mesh.FindNode(request.start.node) || !m_Mesh.FindNode(request.goal.node))
    return false;
  m_Request = &request;
  request.result = SearchResult::Pending;
  request.path.clear();
  m_GoalIndex = m_Mesh.GetIndex(request.goal.node);
  m_States.assign(m_Mesh.GetNodes().size(), {});
  m_OpenHeap.clear();
  Open(m_Mesh.GetIndex(request.start.node), kNoNode, 0.0f);
  return true;
}

bool PathSearchInstance::run(int maxSteps)
{
  // The count starts at 0 and doesn't meet -1, so that value runs the search to its end.
  for (int step = 0; m_Request && step != maxSteps; ++step)
  {
    // The goal stays in the heap, because Finish takes an empty heap to mean that there is no
    // path.
    if (m_OpenHeap.empty() || m_OpenHeap.front().index == m_GoalIndex)
    {
      Finish();
      break;
    }
    std::pop_heap(m_OpenHeap.begin(), m_OpenHeap.end());
    const uint32_t index = m_OpenHeap.back().index;
    m_OpenHeap.pop_back();
    Expand(index);
  }
  return m_Request != nullptr;
}

// A node that is reached by a cheaper way enters the heap again. When its older entry comes up, the node is already
// closed.
void PathSearchInstance::Open(uint32_t index, uint32_t previous, float cost)
{
  const std::span<const NavMeshNode> nodes = m_Mesh.GetNodes();
  m_States[index] = {cost, previous, false};
  // The straight distance to the goal is never more than the remaining cost as long as each edge
  // costs at least its length. That is why the first arrival of the goal at the top is the
  // cheapest.
  m_OpenHeap.push_back({cost + nodes[index].middle.GetDistanceTo(nodes[m_GoalIndex].middle), index});
  std::push_heap(m_OpenHeap.begin(), m_OpenHeap.end());
}

void PathSearchInstance::Expand(uint32_t index)
{
  NodeState& state = m_States[index];
  if (state.isClosed)
    return;
  state.isClosed = true;
  const std::span<const NavMeshNode> nodes = m_Mesh.GetNodes();
  for (const GlobalNodeID neighbour : nodes[index].neighbours)
  {
    // A missing neighbour is replaced by the node itself, which is closed by now and so is skipped
    // below.
    const uint32_t next = neighbour.IsValid() ? m_Mesh.GetIndex(neighbour) : index;
    if (m_States[next].isClosed)
      continue;
    const float cost = state.cost + m_Request->config->computeEdgeCosts(nodes[index], nodes[next], state.cost);
    if (cost < m_States[next].cost)
      Open(next, index, cost);
  }
}

void PathSearchInstance::Finish()
{
  SearchRequest& request = *std::exchange(m_Request, nullptr);
  request.result = m_OpenHeap.empty() ? SearchResult::NoPath : SearchResult::Found;
  if (request.result == SearchResult::NoPath)
    return;
  std::vector<const NavMeshNode*> corridor;
  // Only the start has no previous node. If start and goal share a node, the corridor is that one
  // node.
  for (uint32_t index = m_GoalIndex; index != kNoNode; index = m_States[index].previous)
    corridor.push_back(&m_Mesh.GetNodes()[index]);
  std::ranges::reverse(corridor);
  request.path = MakeTautPath(m_Mesh, request, corridor, m_SubdivisionLength);
}
