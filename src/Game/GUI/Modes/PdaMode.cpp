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
  if (!m_Dialog)
    return;
  m_Dialog->Items().Require<VItemContainer>("frame").Items().Require("text").SetTextId(m_PageName);
  // The pointer begins beside the words, at the corner of the button.
  m_Dialog->GetContext()->SetMousePosition(m_Dialog->Items().Require("back_button").GetBoundingBox().max);
}

void PdaMode::ProcessInput()
{
  RequestShutdownOnAltF4();
  const bool isBack = IsTriggered(kTrigger_Back);  // Escape is also the key of the menu
  if ((!isBack && VaelGame::Get()->OpenMenuOnInput()) || !m_Dialog)
    return;
  // What has opened the letter also closes it, wherever the mouse is. Only the arrows beside the text are excepted.
  VDlgControlBase& arrows = m_Dialog->Items().Require("scroll");
  const bool isScrolling = IsMouseActive(*m_Dialog) && arrows.IsVisible() && IsMouseInside(arrows);
  if (TakeButtonClick(m_Dialog->Items(), "back_button") || isBack || IsTriggered(kTrigger_Enter) ||
      (!isScrolling && IsTriggered(kTrigger_Confirm)))
  {
    PlayMenuFeedback(kMenuSound_Cancel);
    m_Dialog->FadeOut();
  }
}

void PdaMode::Update()
{
  if (!m_Dialog || !m_Dialog->IsVisible())
    return GetGameModeManager()->SwitchMode(kGameMode_Play);
  const bool usesMouse = IsMouseActive(*m_Dialog);
  const bool answers = !GetInputMap()->IsScreenUnnoticed();
  SetItemVisible(*m_Dialog, "close", answers && !usesMouse);
  SetItemVisible(*m_Dialog, "close_B", answers && !usesMouse);
  SetItemVisible(*m_Dialog, "back_button", answers && usesMouse);
}

void PdaMode::OnLeave(GameMode* /*next*/)
{
  CloseAndRelease(m_Dialog);
}
