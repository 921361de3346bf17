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

// The modal question or notice of the game. It counts as answered once it fades out.
class MessageBoxDialog : public VDialog
{
  V_DECLARE_CLASS

public:
  using Callback = std::function<void()>;

  // Cancels an unanswered box of the context first. The callbacks run after the modal state has been released, so they
  // may open the next box. Back on a notice without onNo runs onYes.
  static void Show(IVGUIContext* context, std::string_view textId, MessageBoxMode mode, bool big, Callback onYes = {},
                   Callback onNo = {});
  // Asks before something of the player's is lost. The focus begins on "no", so that a hasty press does no harm.
  static void AskBeforeLoss(IVGUIContext* context, std::string_view textId, Callback onYes);
  static void CloseCurrent();             // without running a callback
  static MessageBoxDialog* GetCurrent();  // the box shown last, until it has closed; or null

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
  bool m_HoldsModal = false;  // this box is one of the game's modal count
};
