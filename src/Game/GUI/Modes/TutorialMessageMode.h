#pragma once

#include "Game/GUI/GameMode.h"

class VDialog;

// Shows a tutorial message that the player must confirm. The world continues behind it.
class TutorialMessageMode : public GameMode
{
  V_DECLARE_CLASS

public:
  TutorialMessageMode();
  ~TutorialMessageMode() override;

  // Game mode
  void ProcessInput() override;
  void Update() override;
  void OnEnter() override;
  void OnLeave(GameMode* next) override;
  float GetSecondsToNotice() const override { return kSecondsToNoticeText; }
  bool RunsWorld() const override { return true; }

  // Call this after switching to the mode; for keyboard and mouse, "_mouse" is added to the ID.
  void SetMessage(const char* textId);

private:
  VSmartPtr<VDialog> m_Dialog;
};
