#include "Engine/Navigation/TautPath.h"

#include <algorithm>
#include <limits>

namespace
{
using NodeSpan = std::span<const NavMeshNode* const>;

// Returns a positive value when the point lies to the left of the line, seen from above.
float GetSideOfLine(const hkvVec3& from, const hkvVec3& to, const hkvVec3& point)
{
  return (to.x - from.x) * (point.y - from.y) - (to.y - from.y) * (point.x - from.x);
}

hkvVec3 GetHorizontalDirection(const hkvVec3& from, const hkvVec3& to)
{
  return hkvVec3(to.x - from.x, to.y - from.y, 0.0f).GetNormalized();
}

// The edge between two nodes, as seen on the way from the first to the second.
struct Portal
{
  hkvVec3 left;
  hkvVec3 right;

  static Portal Between(const NavMeshNode& from, const NavMeshNode& to)
  {
    const size_t edge = from.neighbours[0] == to.id ? 0 : from.neighbours[1] == to.id ? 1 : 2;
    return {from.vertices[(edge + 1) % 3], from.vertices[edge]};
  }

  hkvVec3 GetCrossing(const hkvVec3& from, const hkvVec3& to) const
  {
    const float leftSide = GetSideOfLine(from, to, left), rightSide = GetSideOfLine(from, to, right);
    if (leftSide <= rightSide)  // the line runs along the edge
      return from;
    return left + (right - left) * std::clamp(leftSide / (leftSide - rightSide), 0.0f, 1.0f);
  }
};

struct PathCorner
{
  hkvVec3 position;  // position on the ground
  size_t node;       // index into the corridor
};

// The funnel algorithm: the shortest line through the corridor bends only at the ends of its portals.
std::vector<PathCorner> PullString(NodeSpan corridor, const hkvVec3& start, const hkvVec3& goal)
{
  std::vector<PathCorner> corners = {{start, 0}};
  PathCorner left = corners.back(), right = corners.back();
  for (size_t i = 1; i <= corridor.size(); ++i)
  {
    const Portal portal = i < corridor.size() ? Portal::Between(*corridor[i - 1], *corridor[i]) : Portal{goal, goal};
    const hkvVec3 apex = corners.back().position;
    const PathCorner* crossedSide = nullptr;
    if (GetSideOfLine(apex, right.position, portal.right) >= 0.0f)
    {
      if (GetSideOfLine(apex, left.position, portal.right) > 0.0f)
        crossedSide = &left;
      else
        right = {portal.right, i};
    }
    if (!crossedSide && GetSideOfLine(apex, left.position, portal.left) <= 0.0f)
    {
      if (GetSideOfLine(apex, right.position, portal.left) < 0.0f)
        crossedSide = &right;
      else
        left = {portal.left, i};
    }
    if (!crossedSide || crossedSide->node >= corridor.size())
      continue;
    corners.push_back(*crossedSide);
    left = right = corners.back();
    i = left.node;
  }
  corners.push_back({goal, corridor.size() - 1});
  return corners;
}

// Moves a corner from its vertex into one of the corridor's nodes around that vertex, so that lines from the corner
// start inside a triangle.
PathCorner MoveOffVertex(NodeSpan corridor, const PathCorner& before, const PathCorner& corner, const PathCorner& after)
{
  constexpr float kDistance = 0.5f;
  const hkvVec3& vertex = corner.position;
  const hkvVec3 outward =
      GetHorizontalDirection(before.position, vertex) + GetHorizontalDirection(after.position, vertex);
  const hkvVec3 moved = vertex + outward.GetNormalized() * kDistance;
  const auto hasVertex = [&](size_t node) { return std::ranges::count(corridor[node]->vertices, vertex) > 0; };
  size_t node = std::max(corner.node, before.node);
  while (node > before.node && hasVertex(node - 1))
    --node;
  for (; node < corridor.size() && hasVertex(node); ++node)
  {
    if (corridor[node]->Contains(moved.x, moved.y))
      return {{moved.x, moved.y, corridor[node]->GetHeightAt(moved.x, moved.y)}, node};
  }
  return {vertex, std::max(corner.node, before.node)};
}

// A straight piece of the path. It holds the points on the portals, and their costs from the start of the piece.
using PathLeg = std::vector<SearchPathPoint>;

class LegMaker
{
public:
  LegMaker(const NavMeshContainer& mesh, const CompiledSearchConfig& config) : m_Mesh(mesh), m_Config(config) {}

  void Follow(NodeSpan nodes, const hkvVec3& from, const hkvVec3& to, PathLeg& leg) const
  {
    leg.assign(1, {from, 0.0f});
    float factor = nodes.size() == 1 ? GetCostFactorWithin(*nodes[0]) : 1.0f;
    const auto extend = [&](const hkvVec3& point) {
      leg.push_back({point, leg.back().cost + leg.back().position.GetDistanceTo(point) * factor});
    };
    for (size_t i = 1; i < nodes.size(); ++i)
    {
      factor = GetCostFactor(*nodes[i - 1], *nodes[i]);
      extend(Portal::Between(*nodes[i - 1], *nodes[i]).GetCrossing(from, to));
    }
    extend(to);
  }

  // Walks the mesh along the line. Returns false when the line leaves the mesh or ends on another floor.
  bool FollowLine(const NavMeshNode& first, const NavMeshNode& last, const hkvVec3& from, const hkvVec3& to,
                  PathLeg& leg)
  {
    m_Nodes.assign(1, &first);
    while (m_Nodes.back() != &last)
    {
      const NavMeshNode* next = FindNextNode(*m_Nodes.back(), from, to);
      if (!next || m_Nodes.size() > m_Mesh.GetNodes().size())
        return false;
      m_Nodes.push_back(next);
    }
    Follow(m_Nodes, from, to, leg);
    return true;
  }

private:
  const NavMeshNode* FindNextNode(const NavMeshNode& node, const hkvVec3& from, const hkvVec3& to) const
  {
    for (size_t k = 0; k < 3; ++k)
    {
      const hkvVec3 &right = node.vertices[k], &left = node.vertices[(k + 1) % 3];
      if (GetSideOfLine(from, to, right) <= 0.0f && GetSideOfLine(from, to, left) > 0.0f)
        return GetSideOfLine(right, left, to) <= 0.0f ? m_Mesh.FindNode(node.neighbours[k]) : nullptr;
    }
    return nullptr;
  }

  float GetCostFactor(const NavMeshNode& from, const NavMeshNode& to) const
  {
    return std::max(1.0f, m_Config.computeEdgeCosts(from, to, 0.0f) / from.middle.GetDistanceTo(to.middle));
  }

  float GetCostFactorWithin(const NavMeshNode& node) const
  {
    const auto neighbour = std::ranges::find_if(node.neighbours, &GlobalNodeID::IsValid);
    return neighbour != node.neighbours.end() ? GetCostFactor(node, *m_Mesh.FindNode(*neighbour)) : 1.0f;
  }

  const NavMeshContainer& m_Mesh;
  const CompiledSearchConfig& m_Config;
  std::vector<const NavMeshNode*> m_Nodes;
};

// Appends evenly spaced points of the leg, except for its start.
void AppendLeg(const PathLeg& leg, float spacing, float height, std::vector<SearchPathPoint>& path)
{
  const float startCost = path.back().cost;
  const auto append = [&](const hkvVec3& position, float cost) {
    path.push_back({position + hkvVec3(0, 0, height), startCost + cost});
  };
  float length = 0.0f;
  for (size_t i = 1; i < leg.size(); ++i)
    length += leg[i - 1].position.GetDistanceTo(leg[i].position);
  const int count = static_cast<int>(std::ceil(length / spacing));
  float walked = 0.0f;
  int next = 1;
  for (size_t i = 1; i < leg.size() && next < count; ++i)
  {
    const SearchPathPoint &from = leg[i - 1], &to = leg[i];
    const float piece = from.position.GetDistanceTo(to.position);
    for (; next < count; ++next)
    {
      const float offset = length * static_cast<float>(next) / static_cast<float>(count) - walked;
      if (offset >= piece)
        break;
      append(from.position + (to.position - from.position) * (offset / piece),
             std::lerp(from.cost, to.cost, offset / piece));
    }
    walked += piece;
  }
  append(leg.back().position, leg.back().cost);
}
}

// The search follows the middles of the nodes, so its corridor zigzags even across an empty room. So a corner is
// dropped if the straight line past it stays on the mesh and costs no more.
std::vector<SearchPathPoint> MakeTautPath(const NavMeshContainer& mesh, const SearchRequest& request, NodeSpan corridor,
                                          float subdivisionLength)
{
  constexpr float kCostTolerance = 1.01f;
  const hkvVec3 raise(0, 0, mesh.GetHeightOffset());
  std::vector<PathCorner> corners = PullString(corridor, request.start.position - raise, request.goal.position - raise);
  for (size_t i = 1; i + 1 < corners.size(); ++i)
    corners[i] = MoveOffVertex(corridor, corners[i - 1], corners[i], corners[i + 1]);

  LegMaker maker(mesh, *request.config);
  const float spacing =
      request.pathDetail != 0 && corridor.size() > 1 ? subdivisionLength : std::numeric_limits<float>::max();
  std::vector<SearchPathPoint> path = {{request.start.position, 0.0f}};
  PathLeg leg, nextLeg, shortcut;
  PathCorner anchor = corners.front();
  for (size_t i = 1; i < corners.size(); ++i)
  {
    const PathCorner &from = corners[i - 1], &to = corners[i];
    maker.Follow(corridor.subspan(from.node, to.node - from.node + 1), from.position, to.position, nextLeg);
    if (i > 1 && maker.FollowLine(*corridor[anchor.node], *corridor[to.node], anchor.position, to.position, shortcut) &&
        shortcut.back().cost <= (leg.back().cost + nextLeg.back().cost) * kCostTolerance)
    {
      std::swap(leg, shortcut);
      continue;
    }
    if (i > 1)
      AppendLeg(leg, spacing, raise.z, path);
    anchor = from;
    std::swap(leg, nextLeg);
  }
  AppendLeg(leg, spacing, raise.z, path);

  path.back().position = request.goal.position;
  if (request.pathDetail == 0)
    path.erase(path.begin() + 1, path.end() - 1);
  return path;
}
