#pragma once

#include "Engine/Gui/Window.h"

class VImageControl;

// Fills its area with trails of blood that run down. The images themselves don't move; a shader constant moves their
// visible part.
class BloodDrop : public VDlgControlBase
{
  V_DECLARE_CLASS

public:
  struct Trail
  {
    VSmartPtr<VImageControl> image;
    float progress = 0.0f;  // distance covered, in heights of the control
    float speed = 0.0f;     // progress per second
    float offset = 0.0f;    // v coordinate of the texture at the top of the control
    float extent = 1.0f;    // range of the v coordinate over the control's height
  };

  BloodDrop();
  ~BloodDrop() override;

  // Reads the table that limits how far trails run, depending on the v coordinate. All controls share it.
  static void LoadTrace();

  bool Build(TiXmlElement* element, const char* path, bool write) override;
  void OnTick(float seconds) override;
  void OnPaint(VGraphicsInfo& graphics, const VItemRenderInfo& info) override;
  const std::vector<Trail>& GetTrails() const { return m_Trails; }

private:
  VSmartPtr<VImageControl> CreateTrailImage();
  void Restart(Trail& trail) const;

  std::vector<Trail> m_Trails;
};
