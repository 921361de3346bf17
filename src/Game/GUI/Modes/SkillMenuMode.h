#pragma once

#include "Game/GUI/GameMode.h"

class VDialog;
class VGUIMainContext;

// Shows the skill menu, with an optional help line for tutorials. The world stands still behind it.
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

  void Close();                             // fades the dialogs out; after that, the mode ends
  void SetInfoText(const VString& textId);  // the help line is only shown if this is called before the mode is entered
  VString GetInfoTextName() const { return m_InfoTextName; }
  // Set it before switching to this mode; the background of the challenge's intro then stays visible.
  bool m_ReturnsToChallengeIntro = false;

private:
  VSmartPtr<VGUIMainContext> m_Context;  // kept when the mode is left
  VSmartPtr<VDialog> m_Background;
  VSmartPtr<VDialog> m_Skills;
  VSmartPtr<VDialog> m_Help;
  VString m_InfoTextName;
};
