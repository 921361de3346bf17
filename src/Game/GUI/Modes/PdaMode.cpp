/*
 * Shows one text page until the player closes it. ProcessInput only starts the fade-out, and
 * Update returns to play when the dialog is no longer visible.
 */
#include "Game/GUI/Modes/PdaMode.h"

#include "Engine/Gui/Context.h"
#include "Engine/Gui/Controls/Controls.h"
#include "Game/App/GameModule.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Console/Input/VaelTriggers.h"
#include "Game/GUI/Controls/Buttons.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/MenuHelpers.h"
#include "Game/World/VaelGame.h"

V_DEFINE_ABSTRACT_CLASS(PdaMode, GameMode, GameModule);

PdaMode::PdaMode() = default;
PdaMode::~PdaMode() = default;

void PdaMode::OnEnter()
{
  m_Dialog = GetMainGUIContext()->ShowDialog("GUI\\Dialogs\\PdaHint.xml");
  if (m_Dialog)
    m_Dialog->Items().Require<VItemContainer>("frame").Items().Require("text").SetTextId(m_PageName);
}

void PdaMode::ProcessInput()
{
  RequestShutdownOnAltF4();
  // Input that has opened the menu must not also close the page.
  if (VaelGame::Get()->OpenMenuOnInput() || !m_Dialog)
    return;
  if (TakeButtonClick(m_Dialog->Items(), "back_button") || IsTriggered(kTrigger_Back))
  {
    PlayMenuFeedback(kMenuSound_Cancel);
    // The dialog is not deleted here, because Update still asks whether it is visible; OnLeave
    // releases it.
    m_Dialog->FadeOut();
  }
}

void PdaMode::Update()
{
  // This also leaves the mode if the dialog could not be opened, so the player is not stuck.
  if (!m_Dialog || !m_Dialog->IsVisible())
    return GetGameModeManager()->SwitchMode(kGameMode_Play);
  const bool usesMouse = IsMouseActive(*m_Dialog);
  SetItemVisible(*m_Dialog, "close", !usesMouse);
  SetItemVisible(*m_Dialog, "close_B", !usesMouse);
  SetItemVisible(*m_Dialog, "back_button", usesMouse);
}

void PdaMode::OnLeave(GameMode* /*next*/)
{
  CloseAndRelease(m_Dialog);
}
