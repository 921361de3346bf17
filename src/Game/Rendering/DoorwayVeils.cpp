/*
 * Collects a translucent polygon for each portal whose two sides have faded in to different
 * degrees, and draws them all in one call. The opacity is the difference between the two
 * presences, so it needs no state from earlier frames.
 */
#include "Game/Rendering/DoorwayVeils.h"

#include "Engine/Render/MeshBuffer.h"
#include "Engine/Render/RendererNode.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <cmath>

// Returns how far the room's zone has faded in. Rooms outside of all zones are always present.
static float GetPresence(const ZoneSceneManager& scene, const VisVisibilityZone_cl* room)
{
  const ZoneResource* zone = room ? scene.FindZoneAtPosition(room->m_BoundingBox.GetCenter()) : nullptr;
  return zone ? zone->m_Presence : 1.0f;
}

static void AddVeil(const VisPortal_cl& portal, float opacity, std::vector<VSimpleVertex>& triangles)
{
  const VColorRef color(255, 255, 255, static_cast<uint8_t>(std::lround(opacity * 255.0f)));
  // Splits the polygon into a fan around corner 0, which requires a convex outline: four corners
  // give (0, 1, 2) and (0, 2, 3). Fewer than three give nothing.
  for (size_t i = 2; i < portal.m_Vertices.size(); ++i)
    for (const size_t corner : {size_t{0}, i - 1, i})
      triangles.push_back({portal.m_Vertices[corner], {}, color});
}

DoorwayVeils::DoorwayVeils() : m_Technique(VisShaders_cl::LoadTechnique("ShaderLibs/Effects.ShaderLib", "DoorwayVeil"))
{}

DoorwayVeils::~DoorwayVeils() = default;

void DoorwayVeils::Draw() const
{
  const ZoneSceneManager* scene = ZoneSceneManager::Get();
  if (!scene || !m_Technique)
    return;
  std::vector<VSimpleVertex> triangles;
  for (const std::unique_ptr<VisPortal_cl>& portal : scene->GetPortals())
  {
    // Presences of 1 and 0.25 give an opacity of 0.75 and an alpha of 191. Equal presences need no
    // veil, even if both are 0.
    const float opacity = std::abs(GetPresence(*scene, portal->m_Zones[0]) - GetPresence(*scene, portal->m_Zones[1]));
    if (opacity > 0.0f)
      AddVeil(*portal, opacity, triangles);
  }
  if (!triangles.empty())
    DeferrishlyRendererNode::RenderVertices(triangles, *m_Technique->GetPass(0));
}
