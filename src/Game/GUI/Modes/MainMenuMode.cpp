/*
 * Manages the front end: a frame with the title picture, and one page in front of it. The
 * functions for the single pages choose background and music, and pass through ShowPage, which
 * replaces the current page and falls back to the main page if a file can't be shown. Update
 * reacts to a changed campaign. CloseFrontEnd releases the dialogs and textures, but the GUI
 * context is used again at the next entry.
 */
#include "Game/GUI/Modes/MainMenuMode.h"

#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Vision.h"
#include "Engine/Gui/Context.h"
#include "Engine/Gui/Controls/Controls.h"
#include "Engine/Gui/Tween.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Game/App/GameModule.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Console/Input/VaelTriggers.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/GuiContexts.h"
#include "Game/GUI/MenuHelpers.h"
#include "Game/Rendering/Streaming/TextureStreamingManager.h"
#include "Game/World/Saves/SaveGames.h"
#include "Game/World/VaelGame.h"

#include <utility>

V_DEFINE_ABSTRACT_CLASS(MainMenuMode, GameMode, GameModule);

static constexpr const char* kMainPageFile = "GUI\\Dialogs\\MainMenu_Main.xml";

MainMenuMode* GetCurrentMainMenuMode()
{
  return GetCurrentGameMode<MainMenuMode>();
}

void StartMenuMusic()
{
  VSoundManager::GlobalManager().SetMusic("vael/music/menu", "");
}

MainMenuMode::MainMenuMode()
{
  Vision::File.PrecacheFile("version.txt");
}

MainMenuMode::~MainMenuMode() = default;

// Game mode

void MainMenuMode::OnEnter()
{
  StartMenuMusic();
  GetVaelApp()->LoadCampaign();
  VaelGame::Get()->GetSaves().ScanSaveSlots();  // they have not been read if the title screen was skipped
  GetVaelApp()->CloseLoadingScreen();
  if (TextureStreamingManager* textures = TextureStreamingManager::Get())
    textures->GetDiscReader().Resume();

  // Read this before the next call, which creates a missing frame. A frame that exists already was
  // made by the title screen.
  const bool comesFromTitle = m_Frame;
  EnsureMenuContext(m_Context, m_Frame);
  ShowMainPage(nullptr);
  FadeOutTitlePicture(comesFromTitle);
  PreloadTexture("Textures/GUI/level_preview/chapter_preview_sanc.zct");
  PreloadTexture("Textures/GUI/level_preview/chapter_preview_csi1.zct");
}

void MainMenuMode::FadeOutTitlePicture(bool comesFromTitle)
{
  if (!m_Frame)
    return;
  auto& title = m_Frame->Items().Require<VImageControl>("pretitleback");
  if (!comesFromTitle)  // after a game, the menu fades in from black, and its pictures would flash
    title.Image().SetColor({0, 0, 0});
  // IsReadyForInput waits until this animation has brought the alpha to 0.
  title.Animate<AlphaTween>(TweenMode::Queue, 0.0f, 0.5f);
  VDlgControlBase& help = m_Frame->Items().Require("help");
  if (m_Context->IsMouseActive())
  {
    // The hint is hidden but gets its full alpha, so that it can be seen as soon as ProcessInput
    // shows it for a player who puts the mouse aside.
    help.SetVisible(false);
    help.SetAlpha(1.0f);
  }
  else
  {
    help.Animate<AlphaTween>(TweenMode::Queue, 1.0f, 0.3f);
  }
}

void MainMenuMode::ProcessInput()
{
  if (!m_Page && IsTriggered(kTrigger_Back))  // the main page's file is damaged, so there is no entry for quitting
    GetVaelApp()->Quit();

  // The other pages hide the frame and have their own hints.
  const bool isMainPage = m_Page && m_Page->GetFileName() == kMainPageFile;
  if (m_Frame)
    SetItemVisible(*m_Frame, "help", isMainPage && !m_Context->IsMouseActive());
}

void MainMenuMode::Update()
{
  // Reading the flag also clears it, so each change reloads the campaign once.
  if (std::exchange(GetVaelApp()->m_IsCampaignChanged, false))
    ReloadChangedCampaign();
}

void MainMenuMode::ReloadChangedCampaign()
{
  GetVaelApp()->LoadCampaign();
  // These pages were filled from the old campaign, so they are replaced by the main page. Other
  // pages stay open.
  if (m_Page && (m_Page->GetFileName().Contains("LoadSave") || m_Page->GetFileName().Contains("Chapter")))
    ShowMainPage(nullptr);
  m_IsRefreshRequested = true;
}

void MainMenuMode::OnLeave(GameMode* /*next*/)
{
  CloseFrontEnd();
}

// Frame

void MainMenuMode::EnsureMenuContext(VSmartPtr<VGUIMainContext>& context, VSmartPtr<VDialog>& frame)
{
  if (!m_Context)
    m_Context = CreateMenuGUIContext();
  if (!m_Frame)
    m_Frame = m_Context->ShowDialog("GUI\\Dialogs\\MainMenu.xml");
  // OnEnter passes the members themselves; each is then assigned to itself.
  context = m_Context;
  frame = m_Frame;
}

void MainMenuMode::CloseFrontEnd()
{
  if (m_Context)
    CloseMenuDialogs(*m_Context);
  m_Page = nullptr;
  // A null frame also tells the next OnEnter that the player does not come from the title screen.
  m_Frame = nullptr;
  m_Background = nullptr;
  m_PreloadedTextures.clear();
}

// True after the title picture has faded out, or if there is none.
bool MainMenuMode::IsReadyForInput() const
{
  // A frame without the picture counts as ready, so that a damaged file can't block the input.
  VImageControl* picture = m_Frame ? m_Frame->Items().FindItem<VImageControl>("pretitleback") : nullptr;
  return !picture || picture->Image()[picture->GetCurrentState()].color.a == 0;
}

void MainMenuMode::PreloadTexture(const char* name)
{
  if (TextureStreamingManager::Get() && Vision::File.Exists(name))
    m_PreloadedTextures.push_back(Vision::GetTextureManager().Load2DTexture(name));
}

void LoadMenuBackgroundTextures(bool withMainMenuBackground, MainMenuMode& mode)
{
  if (withMainMenuBackground)
    mode.PreloadTexture("Textures/GUI/menus_fullscreen/menu_fullscreen_mainmenu.zct");
  mode.PreloadTexture("Textures/GUI/menus_fullscreen/menu_fullscreen_titlescreen.zct");
}

// Pages

void MainMenuMode::ShowPage(const char* fileName, const char* focusName)
{
  // The name must be stored before the dialog is created, because the new page asks for it with
  // GetFocusName.
  m_FocusName = focusName;
  if (m_Page)
    m_Page->FadeOutAndDelete();
  // The main page is not tried again if it fails itself, which ends the recursion. The page is
  // then null, and ProcessInput lets the player quit with the back trigger.
  m_Page = ShowMenuDialog(*m_Context, fileName);
  // If a page is damaged, show the main page, so that the player can continue.
  if (!m_Page && VString(fileName) != kMainPageFile)
    ShowMainPage(nullptr);
}

void MainMenuMode::ShowMainPage(const char* focusName)
{
  FadeOutBackground();
  ShowPage(kMainPageFile, focusName);
  // This focus means that the player returns from the credits, which have their own music. The
  // null check must come first, as a string view can't be made from null.
  if (focusName && std::string_view(focusName) == "credits")
    StartMenuMusic();
}

void MainMenuMode::ShowChaptersPage(bool showsChallenges)
{
  FadeOutBackground();
  // One file serves both lists, so the choice must be stored before the page is created.
  m_ShowsChallenges = showsChallenges;
  ShowPage("GUI\\Dialogs\\MainMenu_Chapters.xml", nullptr);
}

void MainMenuMode::ShowLoadPage()
{
  ShowBackground();
  ShowPage(kDialog_LoadSave, nullptr);
}

void MainMenuMode::ShowOptionsPage(const char* focusName)
{
  if (!focusName)
    ShowBackground();
  ShowPage(kDialog_Options, focusName);
}

void MainMenuMode::ShowCredits()
{
  constexpr const char* kCreditsFile = "GUI\\Dialogs\\Credits.xml";
  FadeOutBackground();
  ShowPage(kCreditsFile, nullptr);
  // After a failure, the current page is the main page and not null. Only the file name shows that
  // the credits are really open.
  if (m_Page && m_Page->GetFileName() == kCreditsFile)
    VSoundManager::GlobalManager().SetMusic("vael/music/credits", "");
}

void MainMenuMode::ShowBackground()
{
  FadeOutBackground();
  m_Background = m_Context->ShowDialog(kDialog_Background);
}

void MainMenuMode::FadeOutBackground()
{
  // The member is null before the fade starts, so a background is faded out once, and a call
  // without one does nothing.
  if (const VSmartPtr<VDialog> background = std::exchange(m_Background, nullptr))
    background->FadeOutAndDelete();
}

void MainMenuMode::StartNewGame()
{
  LevelProgress nothingYet;
  // Writes an entry with default values for the first level before that level is requested.
  VaelApp::AccessLevelProgress(kFirstCampaignLevel, nothingYet, true);
  GetVaelApp()->RequestLevel(kFirstCampaignLevel, "", kGameMode_Play);
}
