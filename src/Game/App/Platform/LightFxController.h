#pragma once

// Keyboard and case lighting that shows the player's health. This platform has no library for it, so it is never
// available and the options hide its row.
class LightFxController
{
public:
  bool m_Available = false;
  void SetEnabled(bool /*enabled*/) {}  // no effect while it isn't available
};

inline LightFxController& GetLightFx()
{
  static LightFxController controller;
  return controller;
}
