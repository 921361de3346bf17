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
  float GetSecondsToNotice() const override { return kSecondsToNoticeResult; }
  bool RunsWorld() const override { return true; }

  // Opens the new dialog in the next update, while the current one fades out.
  void ReplaceDialog(const char* fileName, const char* focusName = nullptr);
  // ID of the entry to focus; valid while the next dialog is created.
  const VString& GetFocusName() const { return m_FocusName; }

private:
  void UpdateChallenge();
  void ShowBackground(IVGUIContext& context, bool isShown);

  VSmartPtr<VDialog> m_Dialog;
  VSmartPtr<VDialog> m_Background;  // background of the list of saved games
  VString m_NextDialogFile;
  VString m_FocusName;
  float m_SecondsToResult = 0.0f;  // time until the result of a challenge is shown
};
