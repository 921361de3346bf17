#pragma once

#include "Game/GUI/Hud/HudPart.h"

// The time of a challenge, and how many guards are left in it. When there are none, ends the challenge.
class HudChallenge : public HudPart
{
public:
  void Reset() override;
  void SetVisible(bool visible) override;
  void Update(float seconds) override;

private:
  void CountGuards();
  void ShowPanel();

  DialogRef m_Dialog;
  float m_SecondsToCount = 0.0f;  // until the guards are counted again
  int m_GuardCount = 0;
};
