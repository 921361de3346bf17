#pragma once

#include "Game/GUI/GameMode.h"

class VDialog;
class VGUIMainContext;

// The pause menu over the frozen world. It shows one dialog at a time and returns to play when a dialog closes without
// naming a successor.
class InGameMenuMode : public GameMode
{
  V_DECLARE_CLASS

public:
  InGameMenuMode();
  ~InGameMenuMode() override;

  // Game mode
  void ProcessInput() override {}  // the dialogs read their own input
  void Update() override;
  void OnEnter() override;
  void OnLeave(GameMode* next) override;

  // Fades the current dialog out; then the given one opens. A null file name returns to play.
  void ReplaceDialog(const char* fileName, const char* pageName = nullptr);
  void ShowRoom(bool isShown);                                       // thins the veil between the menu and the world
  const VString& GetNextPageName() const { return m_NextPageName; }  // ID to focus, while the next dialog is built
  bool m_IsSaving = false;                                           // the load and save menu saves instead of loading

private:
  void OpenNextDialog();

  VSmartPtr<VGUIMainContext> m_Context;  // kept between visits
  VSmartPtr<VDialog> m_Background;
  VSmartPtr<VDialog> m_Menu;
  VString m_NextDialogFile;
  VString m_NextPageName;
  bool m_WasReaderRunning = false;  // the texture disc reader, before the menu opened
};
