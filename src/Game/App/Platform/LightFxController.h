#pragma once

// Keyboard and case lighting that shows the player's health. There is no library for it on this platform, so it is
// never available, and the options hide its row.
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
