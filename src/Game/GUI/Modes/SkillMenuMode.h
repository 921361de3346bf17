#pragma once

#include "Game/GUI/GameMode.h"

class VDialog;
class VGUIMainContext;

// The skill tree over the frozen world, with an optional help line for tutorials.
class SkillMenuMode : public GameMode
{
  V_DECLARE_CLASS

public:
  SkillMenuMode();
  ~SkillMenuMode() override;

  // Game mode
  void ProcessInput() override;
  void Update() override;
  void OnEnter() override;
  void OnLeave(GameMode* next) override;

  void Close();                          // fades the dialogs out; the mode ends when they have gone
  void SetInfoText(const char* textId);  // the help line appears only if this is set before the mode is entered
  VString GetInfoTextName() const { return m_InfoTextName; }
  bool m_ReturnsToChallengeIntro = false;  // set before the switch; the intro's background stays behind the menu

private:
  VSmartPtr<VGUIMainContext> m_Context;  // kept between visits
  VSmartPtr<VDialog> m_Background;
  VSmartPtr<VDialog> m_Skills;
  VSmartPtr<VDialog> m_Help;
  VString m_InfoTextName;
};
