/*
 * Holds the title screen until a key is pressed, then moves on to the main menu. ProcessInput
 * records the key press, and Update acts on it in Proceed, so the mode is switched from Update.
 * Neither does anything before the GUI atlas is loaded. A start scene takes the same path without
 * a key press and without the title dialog.
 */
#include "Game/GUI/Modes/PreTitleMode.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Gui/Atlas.h"
#include "Engine/Gui/Context.h"
#include "Engine/Gui/GuiManager.h"
#include "Game/App/GameModule.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/MenuHelpers.h"
#include "Game/GUI/Modes/MainMenuMode.h"
#include "Game/GUI/Modes/VideoMode.h"
#include "Game/World/Saves/SaveGames.h"
#include "Game/World/VaelGame.h"

#include <utility>

V_DEFINE_ABSTRACT_CLASS(PreTitleMode, GameMode, GameModule);

static bool IsGuiAtlasLoaded()
{
  return VGUIManager::GlobalManager().GetGuiAtlas().IsLoaded();
}

PreTitleMode::PreTitleMode(MainMenuMode& mainMenuMode) : m_MainMenuMode(mainMenuMode) {}

PreTitleMode::~PreTitleMode() = default;

void PreTitleMode::OnEnter()
{
  StartMenuMusic();
  VaelGame::Get()->GetSaves().GetSaveSlots().clear();  // they are read again when the player has pressed a key
  m_IsStartPressed = false;
  GetInputMap()->AnyInputPressed();  // ignores a key that is still held from the intro
}

void PreTitleMode::ProcessInput()
{
  if (!IsGuiAtlasLoaded())
    return;
  // An intro that the player skipped counts as the key press, so nobody has to press twice.
  if (!GetInputMap()->AnyInputPressed() && !GetGameModeManager()->FindVideoMode()->m_WasSkippedByPlayer)
    return;
  PlayMenuSound("vael/sfx/menu/menu_pressstart");
  m_IsStartPressed = true;
}

void PreTitleMode::Update()
{
  if (!IsGuiAtlasLoaded())
    return;
  // Tested before the dialog is created, so a start scene opens no title.
  if (m_IsStartPressed || !GetVaelApp()->m_StartScene.IsEmpty())
    return Proceed();
  if (!m_Context)
  {
    m_MainMenuMode.EnsureMenuContext(m_Context, m_Frame);
    m_Title = m_Context->ShowDialog("GUI\\Dialogs\\MainMenu_PreTitle.xml");
  }
  if (m_Title)
    PulsePrompt();
}

void PreTitleMode::Proceed()
{
  VaelGame::Get()->GetSaves().ScanSaveSlots();
  VaelApp& app = *GetVaelApp();
  // Taking the start scene out of the app leaves it empty, so a later visit to this mode waits for
  // a key.
  if (app.m_StartScene.IsEmpty())
    GetGameModeManager()->SwitchMode(kGameMode_MainMenu);
  else
    app.RequestScene(std::exchange(app.m_StartScene, VString()), kGameMode_Play);
}

void PreTitleMode::PulsePrompt()
{
  m_PulseTime += Vision::GetTimer()->GetTimeDifference();
  // The sine has a period of 2 seconds, and the factor runs from 0.2 to 1.0: alpha is 255 after
  // 0.5 seconds and about 51 after 1.5, so the prompt stays visible.
  const int alpha = static_cast<int>((std::sin(m_PulseTime * 3.1415f) * 0.4f + 0.6f) * 255.0f);
  SetTextColor(&m_Title->Items().Require("pressstart"), {255, 255, 255, alpha});
}

void PreTitleMode::OnLeave(GameMode* next)
{
  if (const VSmartPtr<VDialog> title = std::exchange(m_Title, nullptr))
    title->FadeOutAndDelete();
  m_Context = nullptr;
  m_Frame = nullptr;
  if (next != &m_MainMenuMode)  // the main menu uses the same frame; before all other modes, it must be closed
    m_MainMenuMode.CloseFrontEnd();
}
