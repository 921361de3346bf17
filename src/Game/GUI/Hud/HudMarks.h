#pragma once

#include "Game/GUI/Hud/HudPart.h"

#include <map>

// Mission markers, by the name of their goal. VaelGame sets the positions.
class HudMarks : public HudPart
{
public:
  struct MissionMarker
  {
    hkvVec3 position;
    VSmartPtr<IVGUIContext> context;  // null until the marker is shown for the first time
  };

  HudMarks();
  ~HudMarks() override;
  void Reset() override { ClearMissionMarkers(); }
  void SetVisible(bool visible) override;
  void Update(float seconds) override;

  void SetMissionMarker(const VString& name, const hkvVec3& position);
  void RemoveMissionMarker(const VString& name);
  void ClearMissionMarkers();
  const std::map<VString, MissionMarker>& GetMissionMarkers() const { return m_MissionMarkers; }

private:
  std::map<VString, MissionMarker> m_MissionMarkers;
};
