#pragma once

#include "Game/GUI/GameMode.h"

class VDialog;

// A tutorial message that the player must acknowledge. The world keeps running behind it.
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
  bool RunsWorld() const override { return true; }

  void SetMessage(const char* textId);  // after the switch; the ID with "_mouse" is used for keyboard and mouse

private:
  VSmartPtr<VDialog> m_Dialog;
};
