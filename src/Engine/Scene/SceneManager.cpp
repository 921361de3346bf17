/*
 * Keeps the pointer to the current scene manager, looks up visibility zones and draws zones and
 * portals as debug lines and triangles. SetSceneManager stores the pointer without taking
 * ownership, and the manager's destructor clears it.
 */
#include "Engine/Scene/SceneManager.h"

#include "Engine/Render/Overlay/DebugDraw.h"

static IVisSceneManager_cl* g_SceneManager = nullptr;

IVisSceneManager_cl* Vision::GetSceneManager()
{
  return g_SceneManager;
}

void Vision::SetSceneManager(IVisSceneManager_cl* manager)
{
  g_SceneManager = manager;
}

IVisSceneManager_cl::~IVisSceneManager_cl()
{
  // If a successor has already been set, its pointer must survive the end of the old manager.
  if (g_SceneManager == this)
    g_SceneManager = nullptr;
}

void IVisSceneManager_cl::FindVisibilityZones(const hkvVec3& point, std::vector<VisVisibilityZone_cl*>& zones) const
{
  for (const std::unique_ptr<VisVisibilityZone_cl>& zone : m_VisibilityZones)
  {
    if (zone->m_BoundingBox.Contains(point))
      zones.push_back(zone.get());
  }
}

// Debugging

static VColorRef Fade(VColorRef color, float opacity)
{
  color.a = VColorFromFloats(0, 0, 0, opacity).a;
  return color;
}

void VisVisibilityZone_cl::DebugRender(float opacity) const
{
  const VColorRef color = Fade(VColorRef(80, 160, 255), opacity);
  const hkvVec3 size = m_BoundingBox.GetExtent();
  const hkvVec3 edges[3] = {{size.x, 0, 0}, {0, size.y, 0}, {0, 0, size.z}};
  for (int axis = 0; axis < 3; ++axis)
  {
    // Each axis has four parallel edges, starting at the corners that the other two axes span,
    // which makes 12 lines.
    const hkvVec3& side = edges[(axis + 1) % 3];
    const hkvVec3& height = edges[(axis + 2) % 3];
    for (const hkvVec3& start : {hkvVec3(), side, height, side + height})
      VDebugDraw::Line(m_BoundingBox.m_vMin + start, m_BoundingBox.m_vMin + start + edges[axis], color, true);
  }
}

void VisPortal_cl::DebugRender(float opacity) const
{
  const VColorRef color = Fade(VColorRef(255, 160, 80), opacity);
  // A fan around vertex 0: 5 vertices give 3 triangles, fewer than 3 give none.
  for (size_t i = 2; i < m_Vertices.size(); ++i)
    VDebugDraw::Triangle(m_Vertices[0], m_Vertices[i - 1], m_Vertices[i], color, true);
}
