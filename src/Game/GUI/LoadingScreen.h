#pragma once

#include "Engine/Gui/Dialog.h"
#include "Game/World/GameHolds.h"

struct CampaignLevel;

// The screen that is shown while a scene loads: the preview image and name of the level, a hint, and a ticking clock.
// VaelApp owns it.
class LoadingScreen
{
public:
  void Open(IVGUIContext& context, const CampaignLevel* level);  // the level may be null
  void FadeOut();
  bool IsOpen() const { return m_Dialog && !m_Dialog->IsFadingOut(); }
  float GetFadeValue() const { return m_Dialog ? m_Dialog->GetFadeValue() : 0.0f; }

  // Moves the clock's hand in real time, for use while no frames are running. Returns false if the picture has not
  // changed.
  bool FollowRealTime();
  void Advance(float seconds);  // called once a frame

private:
  void ShowDialog(IVGUIContext& context, const CampaignLevel* level);
  void ShowPreview(const CampaignLevel& level);
  void ChooseHint(const CampaignLevel* level);
  bool SetClock(double seconds);

  VWindowWeakPtr<VDialog> m_Dialog;
  MouseHold m_MouseHold;
  VString m_HintId;         // the text of the latest hint
  double m_OpenedAt = 0.0;  // time of VGetClock
  double m_Seconds = 0.0;
  int m_HandStep = -1;
};
