#pragma once

#include "Engine/Render/Visibility/Visibility.h"

// The visible region of a view: its frustum, narrowed by portal culling in scenes with visibility zones.
class VViewRegion
{
public:
  void Update(const VisRenderContext_cl& context);
  bool Overlaps(const hkvAlignedBBox& box) const;
  bool OverlapsFrustum(const hkvAlignedBBox& box) const { return m_Frustum.Overlaps(box); }
  bool OverlapsInZones(const hkvAlignedBBox& box, std::span<VisVisibilityZone_cl* const> zones) const;
  const std::vector<VisVisibilityZone_cl*>& GetZones() const { return m_VisibleZones; }

private:
  struct Room
  {
    VisVisibilityZone_cl* zone;
    std::vector<VisFrustum_cl> views;  // one clipped frustum for each chain of portals that leads here
  };
  class Walk;

  const Room* FindRoom(const VisVisibilityZone_cl* zone) const;

  VisFrustum_cl m_Frustum;
  bool m_HasRooms = false;  // if false, only the frustum is tested
  std::vector<Room> m_Rooms;
  std::vector<VisVisibilityZone_cl*> m_VisibleZones;
};
