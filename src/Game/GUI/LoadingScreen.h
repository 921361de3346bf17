#pragma once

#include "Engine/Gui/Dialog.h"

struct CampaignLevel;

// The picture that covers the loading of a scene: the level's preview and name, a line of advice and a ticking clock.
// Owned by the application.
class LoadingScreen
{
public:
  void Open(IVGUIContext& context, const CampaignLevel* level);  // the level may be null
  void FadeOut();
  bool IsOpen() const { return m_Dialog && !m_Dialog->IsFadingOut(); }
  float GetFadeValue() const { return m_Dialog ? m_Dialog->GetFadeValue() : 0.0f; }

  // The clock's hand follows the real time while no frames run. False while the picture would not change.
  bool FollowRealTime();
  void Advance(float seconds);  // in frames
  void ExplainShaders();        // why the first start takes longer, in place of the advice

private:
  void ShowDialog(IVGUIContext& context, const CampaignLevel* level);
  void ShowPreview(const CampaignLevel& level);
  bool SetClock(double seconds);

  VWindowWeakPtr<VDialog> m_Dialog;
  bool m_HoldsMouse = false;
  double m_OpenedAt = 0.0;  // VGetClock
  double m_Seconds = 0.0;
  int m_HandStep = -1;
};
