#pragma once

#include "Engine/Gui/Window.h"

class VImageControl;

// Fills its rectangle with trails of blood that run down. The pictures stand still: a shader constant moves the visible
// part of each one.
class BloodDrop : public VDlgControlBase
{
  V_DECLARE_CLASS

public:
  struct Trail
  {
    VSmartPtr<VImageControl> image;
    float progress = 0.0f;  // how far it has run, in heights of the control
    float speed = 0.0f;     // progress per second
    float offset = 0.0f;    // the texture's v at the top of the control
    float extent = 1.0f;    // the range of v over the control's height
  };

  BloodDrop();
  ~BloodDrop() override;

  // Reads the process-wide table that limits how far trails run, by texture v.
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
