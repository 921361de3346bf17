#pragma once

#include "Engine/Gui/Dialog.h"
#include "Game/GUI/Controls/MenuNavigator.h"

#include <functional>

enum class MessageBoxMode
{
  YesNo = 0,
  Ok = 1,
  OkBack = 2
};

// A modal question or notice. It counts as answered when it begins to fade out.
class MessageBoxDialog : public VDialog
{
  V_DECLARE_CLASS

public:
  using Callback = std::function<void()>;

  // Opens a message box. An unanswered box in the same context is cancelled first. The callbacks are called after the
  // modal state has ended, so they may open another box. If a notice has no onNo, the back command calls onYes.
  static void Show(IVGUIContext* context, std::string_view textId, MessageBoxMode mode, bool big, Callback onYes = {},
                   Callback onNo = {});
  // Asks before the player loses something. The focus begins at "no", so that an accidental press does no harm.
  static void AskBeforeLoss(IVGUIContext* context, std::string_view textId, Callback onYes);
  static void CloseCurrent();             // closes the box without calling a callback
  static MessageBoxDialog* GetCurrent();  // the last box that was opened, until it has closed; null if there is none

  void OnTick(float seconds) override;
  void FadeOut() override { ReleaseModal(); }
  void OnClosing() override;

  Callback onYes;
  Callback onNo;
  MessageBoxMode mode = MessageBoxMode::YesNo;

private:
  void SetUpButtons(IVGUIContext& context);
  void UpdateButtons();
  void ShowFocus();
  void Confirm();
  void Cancel();
  void TakeModal();
  void ReleaseModal();

  MenuNavigator m_Buttons;
  bool m_HoldsModal = false;  // this box is included in VaelGame::modalCount
};
