/*
 * Answers how far a sound travels between two points by treating portals as nodes of a graph. When
 * a scene has loaded, Rebuild numbers the portals that join two zones, links those that share a
 * zone, and stores the shortest distance between every pair of nodes. ComputeSoundPath then only
 * adds the legs from the source and to the receiver and picks the cheapest pair of portals. The
 * graph keeps raw pointers to portals of the scene, so it is emptied when the world is torn down.
 */
#include "Game/AI/World/SoundPropagationGraph.h"

#include "Engine/Base/Vision.h"
#include "Engine/Scene/SceneManager.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"

#include <algorithm>
#include <cfloat>
#include <queue>

static AISoundPropagationGraph* g_SoundGraph = nullptr;
static constexpr VColorRef kEndColor(0, 255, 0), kPortalColor(255, 255, 0);

AISoundPropagationGraph::AISoundPropagationGraph()
{
  g_SoundGraph = this;
  Vision::Callbacks.OnSceneLoaded.RegisterCallback(this);
  Vision::Callbacks.OnWorldDeInit.RegisterCallback(this);
  Vision::Callbacks.OnUpdateSceneBegin.RegisterCallback(this);
}

AISoundPropagationGraph::~AISoundPropagationGraph()
{
  g_SoundGraph = nullptr;
}

AISoundPropagationGraph* AISoundPropagationGraph::Get()
{
  return g_SoundGraph;
}

void AISoundPropagationGraph::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  // One handler serves the three callbacks registered in the constructor and tells them apart by
  // the address of the sender. A further callback needs a branch of its own, or it would end in
  // Clear.
  if (data->m_pSender == &Vision::Callbacks.OnUpdateSceneBegin)
    DrawUnconnectedPortals();
  else if (data->m_pSender == &Vision::Callbacks.OnSceneLoaded)
    Rebuild();
  else
    Clear();  // the portals are deleted together with the scene
}

// The graph

static hkvAlignedBBox GetPortalBox(const VisPortal_cl& portal)
{
  hkvAlignedBBox box;
  for (const hkvVec3& vertex : portal.m_Vertices)
    box.ExpandToInclude(vertex);
  return box;
}

// Finds the nearest points of two intervals. If they overlap, both points are the middle of the overlap.
static void FindNearest(float minA, float maxA, float minB, float maxB, float& a, float& b)
{
  // Works on one axis at a time. The intervals 0 to 2 and 5 to 9 give a = 2 and b = 5; 0 to 4 and
  // 2 to 10 overlap from 2 to 4, so both points become 3 and the axis adds nothing to the
  // distance.
  if (minB > maxA)
    a = maxA, b = minB;
  else if (minA > maxB)
    a = minA, b = maxB;
  else
    a = b = (std::max(minA, minB) + std::min(maxA, maxB)) * 0.5f;
}

void AISoundPropagationGraph::Clear()
{
  m_PortalIndex.clear();
  m_Nodes.clear();
  m_UnconnectedPortals.clear();
  m_Distances.clear();
}

void AISoundPropagationGraph::Rebuild()
{
  Clear();
  const IVisSceneManager_cl* scene = Vision::GetSceneManager();
  if (!scene)
    return;
  for (const std::unique_ptr<VisPortal_cl>& portal : scene->GetPortals())
  {
    // A portal without a zone on both sides gets no index. AddEdges therefore skips it, and
    // CollectPortals fails when it meets it.
    if (!portal->m_Zones[0] || !portal->m_Zones[1])
    {
      m_UnconnectedPortals.push_back(portal.get());
      continue;
    }
    m_PortalIndex[portal.get()] = static_cast<int>(m_Nodes.size());
    m_Nodes.push_back({portal.get(), {}});
  }
  // Edges are added only after all portals have their index, because AddEdges looks up the far end
  // of each edge there.
  for (int i = 0; i < static_cast<int>(m_Nodes.size()); ++i)
  {
    for (const VisVisibilityZone_cl* zone : m_Nodes[static_cast<size_t>(i)].portal->m_Zones)
      AddEdges(i, *zone);
  }
  for (int i = 0; i < static_cast<int>(m_Nodes.size()); ++i)
  {
    // Row i holds the distances from node i, in node order. A node that was not reached keeps the
    // default of 0, which ComputeSoundPath reads as no way.
    AIVector<float>& distances = m_Distances.emplace_back();
    for (const Way& way : FindWays(i))
      distances.push_back(static_cast<float>(way.distance));
  }
}

// Every portal also gets an edge to itself, for sounds that pass only this portal.
void AISoundPropagationGraph::AddEdges(int from, const VisVisibilityZone_cl& zone)
{
  constexpr double kMinLength = 0.001;
  SoundGraphNode& node = m_Nodes[static_cast<size_t>(from)];
  const hkvAlignedBBox a = GetPortalBox(*node.portal);
  for (const VisPortal_cl* portal : zone.m_Portals)
  {
    const auto index = m_PortalIndex.find(portal);
    if (index == m_PortalIndex.end())
      continue;
    const hkvAlignedBBox b = GetPortalBox(*portal);
    SoundGraphEdge edge{from, index->second, 0.0, {}, {}};
    FindNearest(a.m_vMin.x, a.m_vMax.x, b.m_vMin.x, b.m_vMax.x, edge.start.x, edge.end.x);
    FindNearest(a.m_vMin.y, a.m_vMax.y, b.m_vMin.y, b.m_vMax.y, edge.start.y, edge.end.y);
    FindNearest(a.m_vMin.z, a.m_vMax.z, b.m_vMin.z, b.m_vMax.z, edge.start.z, edge.end.z);
    // The minimum keeps touching or overlapping portals, and a portal's edge to itself, above 0. A
    // length of 0 would look like a missing way in m_Distances.
    edge.length = std::max<double>(edge.start.GetDistanceTo(edge.end), kMinLength);
    node.edges.push_back(edge);
  }
}

// Dijkstra's algorithm. The start node itself is reached only over its edge to itself, or back from another node.
AIVector<AISoundPropagationGraph::Way> AISoundPropagationGraph::FindWays(int from) const
{
  AIVector<Way> ways(m_Nodes.size());
  std::vector<bool> isSettled(m_Nodes.size(), false);
  using Entry = std::pair<double, int>;
  // With std::greater, the entry with the smallest distance is on top.
  std::priority_queue<Entry, std::vector<Entry>, std::greater<>> heap;
  const auto expand = [&](int index, double distance) {
    for (const SoundGraphEdge& edge : m_Nodes[static_cast<size_t>(index)].edges)
    {
      Way& way = ways[static_cast<size_t>(edge.to)];
      // An equal distance does not replace the way found first, so a second edge between two
      // portals that share both zones changes nothing.
      if (way.lastEdge && way.distance <= distance + edge.length)
        continue;
      way = {distance + edge.length, &edge};
      heap.emplace(way.distance, edge.to);
    }
  };
  // The start is expanded without being settled, so that an edge can still lead back to it and
  // give it a way of its own.
  expand(from, 0.0);
  while (!heap.empty())
  {
    const auto [distance, index] = heap.top();
    heap.pop();
    // A node is pushed again whenever a shorter way to it turns up. The shortest entry is popped
    // first, and the outdated ones are dropped here.
    if (isSettled[static_cast<size_t>(index)])
      continue;
    isSettled[static_cast<size_t>(index)] = true;
    expand(index, distance);
  }
  // The ways point to edges inside m_Nodes and must not be used after Clear or Rebuild.
  return ways;
}

// Questions

static hkvVec3 GetNearestPoint(const VisPortal_cl& portal, const hkvVec3& point)
{
  // A point inside the box is returned unchanged, which makes its distance to the portal 0.
  const hkvAlignedBBox box = GetPortalBox(portal);
  return {std::clamp(point.x, box.m_vMin.x, box.m_vMax.x), std::clamp(point.y, box.m_vMin.y, box.m_vMax.y),
          std::clamp(point.z, box.m_vMin.z, box.m_vMax.z)};
}

// Collects the portals around a sound or a listener, who may be in several zones. Returns false if one of the portals
// leads nowhere.
bool AISoundPropagationGraph::CollectPortals(const std::vector<VisVisibilityZone_cl*>& zones,
                                             std::vector<int>& portals) const
{
  for (const VisVisibilityZone_cl* zone : zones)
  {
    for (const VisPortal_cl* portal : zone->m_Portals)
    {
      const auto index = m_PortalIndex.find(portal);
      if (index == m_PortalIndex.end())
        return false;
      portals.push_back(index->second);
    }
  }
  return true;
}

bool AISoundPropagationGraph::ComputeSoundPath(const hkvVec3& source, const hkvVec3& receiver, float* distance,
                                               float drawDuration) const
{
  std::vector<VisVisibilityZone_cl*> sourceZones, receiverZones;
  if (const IVisSceneManager_cl* scene = Vision::GetSceneManager())
  {
    scene->FindVisibilityZones(source, sourceZones);
    scene->FindVisibilityZones(receiver, receiverZones);
  }
  // Without a common zone, the straight line is used only if neither point is in a zone. If just
  // one of them is, no pair of portals can be formed and the result is false.
  const bool shareZone = std::ranges::find_first_of(sourceZones, receiverZones) != sourceZones.end();
  if (shareZone || (sourceZones.empty() && receiverZones.empty()))
  {
    *distance = source.GetDistanceTo(receiver);
    GetDebugPrimitives().AddLine(source, receiver, kEndColor, drawDuration);
    return true;
  }

  std::vector<int> first, last;
  if (!CollectPortals(sourceZones, first) || !CollectPortals(receiverZones, last))
    return false;
  // From here on, distance is written only if a way is found; on failure the caller's value stays
  // as it was.
  float best = FLT_MAX;
  std::pair<int, int> bestPortals;
  for (const int from : first)
  {
    const float toPortal = source.GetDistanceTo(GetNearestPoint(GetPortal(from), source));
    for (const int to : last)
    {
      const float between = m_Distances[static_cast<size_t>(from)][static_cast<size_t>(to)];
      // If a single portal is passed, from equals to and between is the length of its edge to
      // itself. With 300 to the portal and 200 beyond it, the whole is about 500.
      const float whole = toPortal + between + receiver.GetDistanceTo(GetNearestPoint(GetPortal(to), receiver));
      if (between <= 0.0f || whole >= best)
        continue;
      best = whole;
      bestPortals = {from, to};
    }
  }
  if (best == FLT_MAX)
    return false;
  *distance = best;
  if (drawDuration >= 0.0f)
    DrawPath(source, receiver, bestPortals.first, bestPortals.second, drawDuration);
  return true;
}

void AISoundPropagationGraph::DrawPath(const hkvVec3& source, const hkvVec3& receiver, int from, int to,
                                       float duration) const
{
  std::vector<hkvVec3> points = {receiver, GetNearestPoint(GetPortal(to), receiver)};
  // The search runs again because m_Distances holds only lengths, not the edges of the way.
  const AIVector<Way> ways = FindWays(from);
  // Walks back from the last portal to the first. The walk must stop at an edge that leaves the
  // first node, as that node has a last edge too, usually the one to itself, and following it
  // would never end.
  for (const SoundGraphEdge* edge = ways[static_cast<size_t>(to)].lastEdge; edge;
       edge = edge->from == from ? nullptr : ways[static_cast<size_t>(edge->from)].lastEdge)
    points.push_back(edge->start);
  points.push_back(GetNearestPoint(GetPortal(from), source));
  points.push_back(source);
  for (size_t i = 1; i < points.size(); ++i)
  {
    // The points run from the receiver to the source. With one portal there are five points and
    // four lines: the first and the last get the end color, the two between them the portal color.
    const bool isEnd = i == 1 || i + 1 == points.size();
    GetDebugPrimitives().AddLine(points[i], points[i - 1], isEnd ? kEndColor : kPortalColor, duration);
  }
}

// Shows level designers the portals that lead nowhere.
void AISoundPropagationGraph::DrawUnconnectedPortals() const
{
  constexpr VColorRef kRed(255, 0, 0);
  for (const VisPortal_cl* portal : m_UnconnectedPortals)
  {
    // The modulo closes the outline: with four vertices, the last line goes from vertex 3 back to
    // vertex 0.
    for (size_t i = 0; i < portal->m_Vertices.size(); ++i)
      GetDebugPrimitives().AddLine(portal->m_Vertices[i], portal->m_Vertices[(i + 1) % portal->m_Vertices.size()],
                                   kRed);
  }
}
