/*
 * Shows a modal tutorial message over the running game until the player dismisses it. OnEnter
 * opens the dialog in the main GUI context, SetMessage fills in the text, and ProcessInput returns
 * to play mode. SetMessage must follow OnEnter, because a text that arrives without a dialog is
 * dropped.
 */
#include "Game/GUI/Modes/TutorialMessageMode.h"

#include "Engine/Gui/Context.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/Console/Input/VaelTriggers.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/GUI/Controls/Buttons.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/MouseControllerAdaptableDialog.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/MenuHelpers.h"
#include "Game/World/VaelGame.h"

#include <utility>

V_DEFINE_ABSTRACT_CLASS(TutorialMessageMode, GameMode, GameModule);

TutorialMessageMode::TutorialMessageMode() = default;
TutorialMessageMode::~TutorialMessageMode() = default;

void TutorialMessageMode::OnEnter()
{
  constexpr int kOrder = 60;
  PlayMenuSound("vael/sfx/menu/tutorial_hud");
  const VSmartPtr<IVGUIContext> context = GetMainGUIContext();
  m_Dialog = context->ShowDialog("GUI\\Dialogs\\TutorialMessage.xml");
  if (!m_Dialog)
    return;
  m_Dialog->SetDialogFlags(m_Dialog->GetDialogFlags() | kDialogFlag_Modal);
  SetItemVisible(*m_Dialog, "MODAL_BACKGROUND", true);
  m_Dialog->FadeIn();
  m_Dialog->SetOrder(kOrder);
  // The new order takes effect in the list of dialogs through this sort, so it has to follow
  // SetOrder.
  context->GetDialogs().SortByOrder();
}

void TutorialMessageMode::SetMessage(const char* textId)
{
  if (!m_Dialog)
    return;
  m_Dialog->Items().Require("TEXT").SetText(GetGameGlobals()->GetTexts().GetText(textId));
  SetItemVisible(*m_Dialog, "HINT", true);
  if (auto* adaptable = VCast<MouseControllerAdaptableDialog>(m_Dialog.Get()))
    adaptable->ShowText(textId);
}

void TutorialMessageMode::ProcessInput()
{
  // If the dialog could not be opened, the player has nothing to dismiss, so the mode ends by
  // itself.
  if (!m_Dialog)
    return GetGameModeManager()->SwitchMode(kGameMode_Play);
  const bool usesMouse = IsMouseActive(*m_Dialog);
  SetItemVisible(*m_Dialog, "HINT", !usesMouse);
  SetItemVisible(*m_Dialog, "back_button", usesMouse);
  // Confirm counts only without the mouse; mouse users click the button or use the back trigger.
  if (TakeButtonClick(m_Dialog->Items(), "back_button") || IsTriggered(kTrigger_Back) ||
      (!usesMouse && IsTriggered(kTrigger_Confirm)))
    GetGameModeManager()->SwitchMode(kGameMode_Play);
}

void TutorialMessageMode::Update()
{
  // Keeps the game updating behind the message.
  VaelGame::Get()->Update();
}

void TutorialMessageMode::OnLeave(GameMode* /*next*/)
{
  // The context is shared, so just this mode's own dialog is removed.
  if (const VSmartPtr<VDialog> dialog = std::exchange(m_Dialog, nullptr))
    dialog->FadeOutAndDelete();
}
