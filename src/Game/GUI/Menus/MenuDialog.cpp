/*
 * Gives the menu dialogs a common tick, entry handling, page flipping and navigation between
 * pages. OnTick calls a dialog's OnMenuTick while the dialog is open, visible and not fading out.
 * The free navigation functions find out which game mode is running and forward to it, so that a
 * dialog can be shared by the main menu, the pause menu and the death screen. A page that returns
 * passes an entry name to the mode, and the next page gets it from GetMenuArgument to restore the
 * focus.
 */
#include "Game/GUI/Menus/MenuDialog.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Gui/Context.h"
#include "Engine/Gui/GuiManager.h"
#include "Engine/Gui/Tween.h"
#include "Engine/Render/Textures/Texture.h"
#include "Game/App/Campaign.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/GUI/Controls/Buttons.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/MenuNavigator.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/MenuHelpers.h"
#include "Game/GUI/Modes/GameOverMode.h"
#include "Game/GUI/Modes/InGameMenuMode.h"
#include "Game/GUI/Modes/MainMenuMode.h"

void MenuDialog::OnTick(float seconds)
{
  VDialog::OnTick(seconds);
  RequestShutdownOnAltF4();
  // A dialog that fades out gets no more menu input, so an entry can't be confirmed twice during
  // the fade.
  if (IsOpen() && IsVisible() && !IsFadingOut())
    OnMenuTick(seconds);
}

bool MenuDialog::IsBackRequested()
{
  return IsTriggered(kTrigger_Back) || TakeButtonClick(Items(), "back_button");
}

void MenuDialog::ShowDeviceHints()
{
  SetItemVisible(*this, "help", !IsMouseActive(*this));
  SetItemVisible(*this, "back_button", IsMouseActive(*this));
}

VDialog* MenuDialog::ShowChildDialog(const char* fileName, const VType& type)
{
  VDialog* child = GetContext()->ShowDialog(fileName);
  // If the file defines another class, callers would use the dialog as a type it isn't. It is
  // closed and treated like a missing one, so callers must expect null.
  if (!child || child->IsOfType(type))
    return child;
  VisError_cl::Warning("MenuDialog: the class of \"%s\" must be %s; the page is skipped", fileName,
                       type.GetClassName());
  child->Close();
  return nullptr;
}

// Entries

void MenuDialog::FocusReturnedEntry(MenuNavigator& navigator)
{
  if (const VString name = GetMenuArgument(); !name.IsEmpty())
    navigator.SelectByName(name);
}

void MenuDialog::MoveAcceptHint(const MenuNavigator& navigator)
{
  constexpr float kMoveTime = 0.1f;  // seconds
  VDlgControlBase* hint = Items().FindItem("accept_button");
  // Starts a tween just when the focus changes; without this test, calls on each tick would keep
  // queuing tweens.
  if (!hint || m_HintedItem == navigator.GetCurrentItem())
    return;
  m_HintedItem = navigator.GetCurrentItem();
  hint->SetVisible(m_HintedItem != nullptr);
  if (m_HintedItem)
    hint->Animate<PositionTween>(TweenMode::Queue, hkvVec2(hint->GetPosition().x, m_HintedItem->GetPosition().y),
                                 kMoveTime);
}

void MenuDialog::ExitToMainMenu()
{
  GetVaelApp()->RequestScene(VaelApp::kNoScene, kGameMode_MainMenu);
}

void MenuDialog::QuitGame()
{
  VisError_cl::SystemMessage("Shutdown requested: In-Game Menu quit");
  GetVaelApp()->Quit();
}

void MenuDialog::SetEntryEnabled(std::string_view name, bool isEnabled)
{
  VDlgControlBase* entry = Items().FindItem(name);
  if (!entry)
    return;
  entry->SetEnabled(isEnabled);
  // The color is set for both states, since an entry can be enabled again later, as the main menu
  // does on a refresh.
  if (VTextStates* text = entry->GetTextStates())
    text->SetColor(isEnabled ? text->m_NormalColor : text->m_DisabledColor);
}

void MenuDialog::SetUpEntryNavigator(MenuNavigator& navigator)
{
  navigator.marker = &Items().Require("selection");
  navigator.selectedTextOffsetX = 160.0f;
  navigator.normalTextOffsetX = 120.0f;
}

// Page arrows

void MenuDialog::StartArrowPulse()
{
  for (const char* arrow : {"prev", "next"})
    Items().Require(arrow).Animate<SizePulseTween>(TweenMode::Queue, 0.85f, 1.15f, 15.0f);
}

int MenuDialog::TakePageFlip(float seconds)
{
  constexpr float kRepeatSeconds = 0.3f;
  const int direction = ReadPageDirection();
  // Runs down even without input, so a press after a pause flips at once. While a direction is
  // held, ticks of 0.125 seconds take the timer from 0.3 to 0.175, 0.05 and -0.075, and the third
  // tick flips again.
  m_FlipTimer -= seconds;
  if (direction == 0 || m_FlipTimer >= 0.0f)
    return 0;
  m_FlipTimer = kRepeatSeconds;
  return direction;
}

int MenuDialog::ReadPageDirection()
{
  int dx = 0;
  int dy = 0;
  ReadMenuDirection(dx, dy);
  // The triggers count if there is no horizontal menu direction, and the mouse if they give none
  // either. Both triggers together cancel out to 0.
  if (dx == 0)
    dx = int{IsTriggered(kTrigger_NextPage)} - int{IsTriggered(kTrigger_PreviousPage)};
  if (dx != 0 || !IsMouseClicked())
    return dx;

  // Ignores the arrow's alpha, so an arrow made transparent on the first or last page can still be
  // hit; the caller has to check the range.
  const auto isHit = [this](const char* arrow) {
    return ExpandHitBox(Items().Require(arrow).GetBoundingBox()).Contains(GetContext()->GetMousePosition());
  };
  dx = int{isHit("next")} - int{isHit("prev")};
  return dx != 0 && IsTriggered(kTrigger_Confirm) ? dx : 0;
}

// Campaign

bool IsLevelUnlocked(const CampaignLevel& level)
{
  LevelProgress progress;
  return level.isDlc || GetGameGlobals()->GetSettings().GetBool("Debug.AllCampaigns") ||
         Campaign::AccessLevelProgress(level.unlockedBy, progress, false);
}

VString FormatChapterText(int chapter)
{
  return FormatString("%s \uE103 %i", GetGameGlobals()->GetTexts().GetText("ui_menu_chapters").AsChar(), chapter);
}

static VString GetPreviewPath(const VString& fileName)
{
  return "\\Textures\\GUI\\level_preview\\" + fileName;
}

VSmartPtr<VTextureObject> LoadLevelPreview(const VString& fileName)
{
  VGUIManager& gui = VGUIManager::GlobalManager();
  const VString path = GetPreviewPath(fileName);
  const VSmartPtr<VTextureObject> preview = Vision::File.Exists(path.AsChar()) ? gui.LoadTexture(path) : nullptr;
  // A preview with a width or height of 1 is treated like a missing file and replaced by the main
  // menu picture.
  if (preview && preview->GetWidth() > 1 && preview->GetHeight() > 1)
    return preview;
  return gui.LoadTexture("\\Textures\\GUI\\menus_fullscreen\\menu_fullscreen_mainmenu.zct");
}

// Navigation

VString GetMenuArgument()
{
  if (const auto* pause = GetCurrentGameMode<InGameMenuMode>())
    return pause->GetNextPageName();
  if (const auto* gameOver = GetCurrentGameMode<GameOverMode>())
    return gameOver->GetFocusName();
  const MainMenuMode* mainMenu = GetCurrentMainMenuMode();
  return mainMenu ? mainMenu->GetFocusName() : VString();
}

void ReturnToFirstMenuPage(const char* argument)
{
  if (auto* pause = GetCurrentGameMode<InGameMenuMode>())
    pause->ReplaceDialog(kDialog_InGameMenu, argument);
  else if (MainMenuMode* mainMenu = GetCurrentMainMenuMode())
    mainMenu->ShowMainPage(argument);
  else if (auto* gameOver = GetCurrentGameMode<GameOverMode>())
    gameOver->ReplaceDialog(GameOverMode::kDialog_Dead, argument);
}

void ReturnToOptionsDialog(const char* argument)
{
  // The death screen has no options entry, so a game over isn't handled and the call does nothing
  // there.
  if (auto* pause = GetCurrentGameMode<InGameMenuMode>())
    pause->ReplaceDialog(kDialog_Options, argument);
  else if (MainMenuMode* mainMenu = GetCurrentMainMenuMode())
    mainMenu->ShowOptionsPage(argument);
}

void OpenSubMenu(const char* fileName)
{
  if (auto* pause = GetCurrentGameMode<InGameMenuMode>())
    pause->ReplaceDialog(fileName);
  else if (MainMenuMode* mainMenu = GetCurrentMainMenuMode())
    mainMenu->ShowPage(fileName, nullptr);
}
