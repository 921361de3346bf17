#pragma once

#include "Game/GUI/GameMode.h"

class MainMenuMode;
class VDialog;
class VGUIMainContext;

// The title screen with "press any key", which uses the frame of the main menu. If a start scene is set, this mode only
// requests that scene.
class PreTitleMode : public GameMode
{
  V_DECLARE_CLASS

public:
  explicit PreTitleMode(MainMenuMode& mainMenuMode);
  ~PreTitleMode() override;

  void ProcessInput() override;
  void Update() override;
  void OnEnter() override;
  void OnLeave(GameMode* next) override;

private:
  void Proceed();
  void PulsePrompt();

  MainMenuMode& m_MainMenuMode;
  bool m_IsStartPressed = false;
  float m_PulseTime = 0.0f;              // seconds
  VSmartPtr<VGUIMainContext> m_Context;  // shared with the main menu, like the frame
  VSmartPtr<VDialog> m_Frame;
  VSmartPtr<VDialog> m_Title;
};
