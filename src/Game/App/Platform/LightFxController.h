#pragma once

// Keyboard and case lighting that shows the player's health. No library for it exists on this system, so it is never
// available, and the options hide their row for it.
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
