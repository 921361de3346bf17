#pragma once

#include "Game/GUI/GameMode.h"

class IVGUIContext;
class VDialog;

// The avatar is dead. The world goes on in slow motion behind the death screen; a challenge goes on to its result.
class GameOverMode : public GameMode
{
  V_DECLARE_CLASS

public:
  static constexpr const char* kDialog_Dead = "GUI\\Dialogs\\Dead.xml";

  GameOverMode();
  ~GameOverMode() override;

  // Game mode
  void ProcessInput() override {}  // the dialogs read their own input
  void Update() override;
  void OnEnter() override;
  void OnLeave(GameMode* next) override;
  bool RunsWorld() const override { return true; }

  void ReplaceDialog(const char* fileName);  // fades the current dialog out; then the given one opens

private:
  void UpdateChallenge();
  void ShowBackground(IVGUIContext& context, bool isShown);

  VSmartPtr<VDialog> m_Dialog;
  VSmartPtr<VDialog> m_Background;  // behind the list of saves
  VString m_NextDialogFile;
  float m_SecondsToResult = 0.0f;  // of a challenge
};
