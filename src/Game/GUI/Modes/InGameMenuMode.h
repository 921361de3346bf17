#pragma once

#include "Game/GUI/GameMode.h"

class VDialog;
class VGUIMainContext;

// The pause menu. The world stands still behind it. It shows one dialog at a time, and returns to the game when a
// dialog closes without opening another one.
class InGameMenuMode : public GameMode
{
  V_DECLARE_CLASS

public:
  InGameMenuMode();
  ~InGameMenuMode() override;

  // Game mode
  void ProcessInput() override {}  // the dialogs read the input themselves
  void Update() override;
  void OnEnter() override;
  void OnLeave(GameMode* next) override;

  // Opens the new dialog when the current one has faded out. If the file name is null, returns to the game.
  void ReplaceDialog(const char* fileName, const char* pageName = nullptr);
  // ID of the entry to focus; valid while the next dialog is created.
  const VString& GetNextPageName() const { return m_NextPageName; }
  bool m_IsSaving = false;  // the menu for loading and saving is used for saving

private:
  void OpenNextDialog();

  VSmartPtr<VGUIMainContext> m_Context;  // kept when the mode is left
  VSmartPtr<VDialog> m_Background;
  VSmartPtr<VDialog> m_Menu;
  VString m_NextDialogFile;
  VString m_NextPageName;
  bool m_WasReaderRunning = false;  // state of the texture reader before the menu was opened
};
