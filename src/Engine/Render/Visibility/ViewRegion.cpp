#include "Engine/Render/Visibility/ViewRegion.h"

#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/SceneManager.h"

#include <algorithm>

namespace
{
constexpr float kNearPortal = 60.0f;  // cm; closer than this, the eye may look along the portal's edge
constexpr size_t kMaxViewsOfRoom = 8;
constexpr size_t kLongestWay = 16;  // limit for the rooms in a chain of portals

using Polygon = std::vector<hkvVec3>;

Polygon CutAtPlane(const Polygon& polygon, const VisFrustum_cl::Plane& plane)
{
  Polygon inside;
  for (size_t i = 0; i < polygon.size(); ++i)
  {
    const hkvVec3& corner = polygon[i];
    const hkvVec3& next = polygon[(i + 1) % polygon.size()];
    const float distance = plane.GetDistanceTo(corner);
    const float nextDistance = plane.GetDistanceTo(next);
    if (distance <= 0.0f)
      inside.push_back(corner);
    if ((distance <= 0.0f) != (nextDistance <= 0.0f))
      inside.push_back(corner + (next - corner) * (distance / (distance - nextDistance)));
  }
  return inside;
}

// Returns the frustum of everything that the eye sees through the polygon.
VisFrustum_cl MakeFrustum(const hkvVec3& eye, const Polygon& polygon)
{
  hkvVec3 center;
  for (const hkvVec3& corner : polygon)
    center += corner / static_cast<float>(polygon.size());
  std::vector<VisFrustum_cl::Plane> planes;
  for (size_t i = 0; i < polygon.size(); ++i)
  {
    hkvVec3 normal = (polygon[i] - eye).Cross(polygon[(i + 1) % polygon.size()] - eye);
    if (normal.IsZero())
      continue;
    normal.NormalizeIfNotZero();
    if (normal.Dot(center - eye) > 0.0f)
      normal = -normal;
    planes.push_back({normal, -normal.Dot(eye)});
  }
  VisFrustum_cl frustum;
  frustum.SetPlanes(std::move(planes));
  return frustum;
}

bool IsNear(const hkvVec3& eye, const Polygon& polygon)
{
  hkvAlignedBBox box;
  for (const hkvVec3& corner : polygon)
    box.ExpandToInclude(corner);
  box.AddBoundary(kNearPortal);
  return box.Contains(eye);
}
}

// Walks from the eye's room through all visible portals. A chain of portals never enters a room twice, because a
// straight line never returns into a convex room.
class VViewRegion::Walk
{
public:
  Walk(std::vector<Room>& rooms, const hkvVec3& eye, bool passesCovers)
      : m_Rooms(rooms),
        m_Eye(eye),
        m_PassesCovers(passesCovers)
  {}

  void Enter(VisVisibilityZone_cl* zone, const VisFrustum_cl& view)
  {
    if (!AddView(zone, view) || m_Way.size() >= kLongestWay)
      return;
    m_Way.push_back(zone);
    for (const VisPortal_cl* portal : zone->m_Portals)
    {
      VisVisibilityZone_cl* next = portal->m_Zones[portal->m_Zones[0] == zone ? 1 : 0];
      if (next && (m_PassesCovers || !portal->m_IsCovered) && std::ranges::find(m_Way, next) == m_Way.end())
        LookThrough(*portal, next, view);
    }
    m_Way.pop_back();
  }

private:
  // Returns false if the room has too many views. From then on the whole room counts as visible, and there is no need
  // to enter it again.
  bool AddView(VisVisibilityZone_cl* zone, const VisFrustum_cl& view)
  {
    auto room = std::ranges::find(m_Rooms, zone, &Room::zone);
    if (room == m_Rooms.end())
      room = m_Rooms.insert(room, {zone, {}});
    if (room->views.size() > kMaxViewsOfRoom)
      return false;
    room->views.push_back(room->views.size() < kMaxViewsOfRoom ? view : VisFrustum_cl());
    return true;
  }

  void LookThrough(const VisPortal_cl& portal, VisVisibilityZone_cl* next, const VisFrustum_cl& view)
  {
    if (IsNear(m_Eye, portal.m_Vertices))
      return Enter(next, view);
    Polygon opening = portal.m_Vertices;
    for (const VisFrustum_cl::Plane& plane : view.GetPlanes())
      opening = CutAtPlane(opening, plane);
    if (opening.size() >= 3)
      Enter(next, MakeFrustum(m_Eye, opening));
  }

  std::vector<Room>& m_Rooms;
  const hkvVec3 m_Eye;
  const bool m_PassesCovers;
  std::vector<VisVisibilityZone_cl*> m_Way;
};

void VViewRegion::Update(const VisRenderContext_cl& context)
{
  m_Frustum = context.GetViewFrustum();
  m_Rooms.clear();
  m_VisibleZones.clear();
  const IVisSceneManager_cl* scene = Vision::GetSceneManager();
  std::vector<VisVisibilityZone_cl*> startZones;
  if (scene && !context.IsOrthographic())
    scene->FindVisibilityZones(context.GetCamera()->GetPosition(), startZones);
  m_HasRooms = !startZones.empty();

  // Shadow views look through closed doors, because a shadow map may still be used when a door opens.
  const bool isShadowView = context.GetReferenceContext();
  Walk walk(m_Rooms, context.GetCamera()->GetPosition(), isShadowView);
  for (VisVisibilityZone_cl* zone : startZones)
    walk.Enter(zone, m_Frustum);
  if (m_HasRooms)
    std::ranges::transform(m_Rooms, std::back_inserter(m_VisibleZones), &Room::zone);
  else if (scene)
    for (const std::unique_ptr<VisVisibilityZone_cl>& zone : scene->GetVisibilityZones())
      if (m_Frustum.Overlaps(zone->m_BoundingBox))
        m_VisibleZones.push_back(zone.get());
}

const VViewRegion::Room* VViewRegion::FindRoom(const VisVisibilityZone_cl* zone) const
{
  const auto room = std::ranges::find(m_Rooms, zone, &Room::zone);
  return room == m_Rooms.end() ? nullptr : &*room;
}

bool VViewRegion::Overlaps(const hkvAlignedBBox& box) const
{
  if (!m_Frustum.Overlaps(box))
    return false;
  if (!m_HasRooms)
    return true;
  for (const Room& room : m_Rooms)
    if (room.zone->m_BoundingBox.Overlaps(box) &&
        std::ranges::any_of(room.views, [&](const VisFrustum_cl& view) { return view.Overlaps(box); }))
      return true;
  // An object outside all rooms is always visible.
  return std::ranges::none_of(Vision::GetSceneManager()->GetVisibilityZones(),
                              [&](const auto& zone) { return zone->m_BoundingBox.Overlaps(box); });
}

bool VViewRegion::OverlapsInZones(const hkvAlignedBBox& box, std::span<VisVisibilityZone_cl* const> zones) const
{
  if (!m_Frustum.Overlaps(box))
    return false;
  return !m_HasRooms || std::ranges::any_of(zones, [this](const auto* zone) { return FindRoom(zone) != nullptr; });
}
