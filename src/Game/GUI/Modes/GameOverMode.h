#pragma once

#include "Game/GUI/GameMode.h"

class IVGUIContext;
class VDialog;

// The mode after the avatar's death. The world continues in slow motion behind the death screen. A challenge continues
// with its result.
class GameOverMode : public GameMode
{
  V_DECLARE_CLASS

public:
  static constexpr const char* kDialog_Dead = "GUI\\Dialogs\\Dead.xml";

  GameOverMode();
  ~GameOverMode() override;

  // Game mode
  void ProcessInput() override {}  // the dialogs read the input themselves
  void Update() override;
  void OnEnter() override;
  void OnLeave(GameMode* next) override;
  bool RunsWorld() const override { return true; }

  void ReplaceDialog(const char* fileName);  // opens the new dialog when the current one has faded out

private:
  void UpdateChallenge();
  void ShowBackground(IVGUIContext& context, bool isShown);

  VSmartPtr<VDialog> m_Dialog;
  VSmartPtr<VDialog> m_Background;  // background of the list of saved games
  VString m_NextDialogFile;
  float m_SecondsToResult = 0.0f;  // time until the result of a challenge is shown
};
