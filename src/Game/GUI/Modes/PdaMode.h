#pragma once

#include "Game/GUI/GameMode.h"

class VDialog;

// Shows a letter or note that the player has found. The world stands still behind it.
class PdaMode : public GameMode
{
  V_DECLARE_CLASS

public:
  PdaMode();
  ~PdaMode() override;

  void ProcessInput() override;
  void Update() override;
  void OnEnter() override;
  void OnLeave(GameMode* next) override;
  float GetSecondsToNotice() const override { return kSecondsToNoticeText; }

  VString m_PageName;  // text ID of the page; set it before switching to this mode

private:
  VSmartPtr<VDialog> m_Dialog;
};
