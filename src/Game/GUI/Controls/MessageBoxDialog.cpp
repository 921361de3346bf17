/*
 * Shows modal questions and notices, and turns the press that answers them into a callback. Show
 * cancels an unanswered box in the same context, opens a new one, fills it in and takes the modal
 * state; OnTick then waits for an answer and ends in Confirm or Cancel. Both release the modal
 * state through FadeOut before they call back. The boxes share the current-box pointer, the camera
 * pause and VaelGame::modalCount, so each box must enter and leave the count exactly once.
 */
#include "Game/GUI/Controls/MessageBoxDialog.h"

#include "Engine/Gui/Context.h"
#include "Engine/Gui/GuiManager.h"
#include "Game/App/GameModule.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/GUI/Controls/Buttons.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/Modes/PlayGameMode.h"
#include "Game/World/VaelGame.h"

#include <optional>

V_DEFINE_CLASS(MessageBoxDialog, VDialog, GameModule);

static MessageBoxDialog* g_CurrentMessageBox = nullptr;  // null after the box has closed
static std::optional<PlayerCameraPause> g_CameraPause;   // exists while a message box is open

// Opening and closing

MessageBoxDialog* MessageBoxDialog::GetCurrent()
{
  return g_CurrentMessageBox;
}

// Used if the dialog file is damaged. Menus wait for the answer, and some can't be left without one.
static constexpr const char* kFallbackMessageBox = R"(<root>
  <DIALOG class="MessageBoxDialog" place="center" size="900,400" order="-100" deleteAfterFadeOut="true">
    <control class="VImageControl" place="fill"><image texture="white" color="0,0,0,230"/></control>
    <control ID="text" class="VTextLabel" size="900,320"><text wrap="true" align="center" valign="center"/></control>
    <control ID="yes" class="VTextLabel" pos="250,340"/>
    <control ID="no" class="VTextLabel" pos="550,340"/>
    <control ID="ok" class="VTextLabel" pos="400,340"><text id="ui_button_ok"/></control>
    <control ID="yes_button" class="MouseButton" pos="250,340" size="200,50"/>
    <control ID="no_button" class="MouseButton" pos="550,340" size="200,50"/>
    <control ID="ok_button" class="MouseButton" pos="400,340" size="200,50"><text id="ui_button_ok_plain"/></control>
  </DIALOG></root>)";

// Takes the built-in box both when no dialog could be shown and when the file holds a dialog of
// another class. The unchecked cast at the end relies on the class attribute in
// kFallbackMessageBox.
static MessageBoxDialog& OpenMessageBoxFile(IVGUIContext& context, const char* fileName)
{
  VDialog* dialog = context.ShowDialog(fileName);
  if (auto* box = VCast<MessageBoxDialog>(dialog))
    return *box;
  VGUIManager& manager = VGUIManager::GlobalManager();
  if (dialog)
    manager.WarnOnce(FormatString("%s is not a MessageBoxDialog; a plain one takes its place", fileName));
  context.CloseDialog(dialog);
  dialog = context.ShowDialog(VDialogResourceMemory(manager, kFallbackMessageBox).CreateInstance(&context));
  return static_cast<MessageBoxDialog&>(*dialog);
}

void MessageBoxDialog::Show(IVGUIContext* context, std::string_view textId, MessageBoxMode mode, bool big,
                            Callback onYes, Callback onNo)
{
  if (!context)
    return;
  // Keeps the context alive, because the callback of the previous box may close the menu that owns it.
  const VSmartPtr<IVGUIContext> heldContext = context;
  // The smart pointer keeps the old box alive while its callback runs. A box that is fading out
  // has been answered already; cancelling it again would run a second callback.
  if (const VSmartPtr<MessageBoxDialog> old = VCast<MessageBoxDialog>(context->GetModalDialog());
      old && !old->IsFadingOut())
    old->Cancel();

  MessageBoxDialog* box =
      &OpenMessageBoxFile(*context, big ? "GUI\\Dialogs\\MessageBoxBig.xml" : "GUI\\Dialogs\\MessageBox.xml");
  g_CurrentMessageBox = box;
  box->Items().Require("text").SetTextId(textId);
  box->onYes = std::move(onYes);
  box->onNo = std::move(onNo);
  // The mode must be stored before SetUpButtons, which picks the buttons and texts by it.
  box->mode = mode;
  box->SetUpButtons(*context);
  box->UpdateButtons();
  context->SetModalDialog(box);
  box->TakeModal();

  if (VaelInputMap* input = GetInputMap())
    input->BeginScreen(GetCurrentGameMode<PlayGameMode>() ? GameMode::kSecondsToNoticeText : 0.0f);
}

void MessageBoxDialog::AskBeforeLoss(IVGUIContext* context, std::string_view textId, Callback onYes)
{
  Show(context, textId, MessageBoxMode::YesNo, false, std::move(onYes));
  // Without a context, Show has opened nothing, and the pointer could still refer to an earlier
  // box whose focus must not move.
  if (!context || !g_CurrentMessageBox)
    return;
  g_CurrentMessageBox->m_Buttons.SelectByName("no_button");
  g_CurrentMessageBox->ShowFocus();
}

void MessageBoxDialog::CloseCurrent()
{
  if (g_CurrentMessageBox)
    g_CurrentMessageBox->Close();
}

void MessageBoxDialog::OnClosing()
{
  VDialog::OnClosing();
  ReleaseModal();
  // A newer box may have taken over the pointer while this one faded out; then it must stay.
  if (g_CurrentMessageBox == this)
    g_CurrentMessageBox = nullptr;
}

// Modal state

void MessageBoxDialog::TakeModal()
{
  VaelGame* game = VaelGame::Get();
  if (!game)
    return;
  m_HoldsModal = true;
  game->guiModal = true;
  ++game->modalCount;
  // Only the first open box starts the pause. A second one, in another context, raises the count
  // to 2 and shares it.
  if (game->modalCount == 1)
    g_CameraPause.emplace();
}

// Runs from FadeOut and again from OnClosing, since a box can close without an answer.
// m_HoldsModal lets only the first call lower the count.
void MessageBoxDialog::ReleaseModal()
{
  // The qualified call is needed: the override of FadeOut leads back here and would recurse
  // without end.
  VDialog::FadeOut();
  VaelGame* game = VaelGame::Get();
  if (!std::exchange(m_HoldsModal, false) || !game)
    return;
  game->guiModal = false;
  --game->modalCount;
  if (game->modalCount > 0)
    return;
  g_CameraPause.reset();
  game->GetCameraManager().UpdateInvertY();
  game->GetCameraManager().UpdateSensitivity();
  if (GetCurrentGameMode<PlayGameMode>())
    GetInputMap()->ReturnToPlay();
}

// Buttons

void MessageBoxDialog::SetUpButtons(IVGUIContext& context)
{
  Items().Require("yes_button").SetTextId(mode == MessageBoxMode::YesNo ? "ui_button_yes_plain" : "ui_button_ok_plain");
  Items().Require("no_button").SetTextId(mode == MessageBoxMode::YesNo ? "ui_button_no_plain" : "ui_back_plain");
  Items().Require("no").SetTextId(mode == MessageBoxMode::YesNo ? "ui_button_no" : "ui_back");

  m_Buttons.context = &context;
  // Lists the buttons directly, because HighlightMenuControl takes only visible controls, and
  // these are hidden while the mouse is not in use. OkBack uses the yes and no buttons with other
  // texts.
  if (mode == MessageBoxMode::Ok)
    m_Buttons.items = {&Items().Require("ok_button")};
  else
    m_Buttons.items = {&Items().Require("yes_button"), &Items().Require("no_button")};
  m_Buttons.Select(0, true);
  ShowFocus();
}

// Updates the button labels for the pad: "back" always stands for "no", and "confirm" for the focused button.
void MessageBoxDialog::ShowFocus()
{
  for (const char* label : {"yes", "no", "ok"})
    Items().Require(label).SetSelected(Items().Require(VString(label) + "_button").IsSelected());
  const VString yes = mode == MessageBoxMode::YesNo ? "ui_button_yes" : "ui_button_ok";
  // Reads the selection that the loop has just copied. With the focus on "no", a YesNo box shows
  // "ui_button_yes_plain" here; with the focus on "yes", "ui_button_yes".
  Items().Require("yes").SetTextId(Items().Require("yes").IsSelected() ? yes : yes + "_plain");
}

// Shows either the pad labels or the mouse buttons. It runs in each tick, even during the fade,
// because the player can change the device at any time.
void MessageBoxDialog::UpdateButtons()
{
  const bool usesMouse = IsMouseActive(*this);
  const bool isNotice = mode == MessageBoxMode::Ok;
  Items().Require("ok").SetVisible(!usesMouse && isNotice);
  Items().Require("yes").SetVisible(!usesMouse && !isNotice);
  Items().Require("no").SetVisible(!usesMouse && !isNotice);
  Items().Require("ok_button").SetVisible(usesMouse && isNotice);
  Items().Require("yes_button").SetVisible(usesMouse && !isNotice);
  Items().Require("no_button").SetVisible(usesMouse && !isNotice);
}

// Answering

void MessageBoxDialog::OnTick(float seconds)
{
  VDialog::OnTick(seconds);
  RequestShutdownOnAltF4();
  UpdateButtons();
  if (IsFadingOut())
    return;

  const MenuChoice choice = NavigateMenu(m_Buttons, true, false, true);
  if (!choice.name.IsEmpty())
    ShowFocus();
  // Refusal is tested first, so if back and confirm arrive in the same tick, the box is cancelled.
  if (TakeButtonClick(Items(), "no_button") || IsTriggered(kTrigger_Back) ||
      (choice.confirmed && choice.name == "no_button"))
  {
    PlayMenuFeedback(kMenuSound_Cancel);
    Cancel();
  }
  else if (choice.confirmed || TakeButtonClick(Items(), "yes_button") || TakeButtonClick(Items(), "ok_button"))
  {
    PlayMenuFeedback(kMenuSound_Confirm);
    Confirm();
  }
  GetInputMap()->ConsumeAll(true);  // prevents other dialogs from reacting to the press that has answered the box
}

void MessageBoxDialog::Confirm()
{
  FadeOut();
  if (onYes)
    onYes();
}

// Also runs when Show replaces an unanswered box. Without onNo, a YesNo or OkBack box just closes,
// while a notice calls onYes.
void MessageBoxDialog::Cancel()
{
  FadeOut();
  if (onNo)
    onNo();
  else if (mode == MessageBoxMode::Ok && onYes)
    onYes();
}
