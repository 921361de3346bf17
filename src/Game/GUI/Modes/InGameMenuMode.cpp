/*
 * Shows the pause menu as a chain of dialogs in a GUI context of its own. ReplaceDialog stores the
 * next file name and fades out the current dialog, and Update opens the stored one when the old
 * one is no longer visible. The reader of streamed textures runs while the menu is open, and is
 * paused again afterwards if it was paused before.
 */
#include "Game/GUI/Modes/InGameMenuMode.h"

#include "Engine/Gui/Context.h"
#include "Game/App/GameModule.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/MessageBoxDialog.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/GuiContexts.h"
#include "Game/GUI/MenuHelpers.h"
#include "Game/Rendering/Streaming/TextureStreamingManager.h"
#include "Game/World/Saves/SaveGames.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <utility>

V_DEFINE_ABSTRACT_CLASS(InGameMenuMode, GameMode, GameModule);

static StreamingTextureDiscReader* GetTextureDiscReader()
{
  TextureStreamingManager* textures = TextureStreamingManager::Get();
  return textures ? &textures->GetDiscReader() : nullptr;
}

static void ShowDlcRemovedWarning(IVGUIContext* context, VaelGame& game)
{
  // Reading the flag also clears it, so each change is handled once. One warning is enough,
  // however many saved games are affected.
  if (!std::exchange(GetVaelApp()->m_IsCampaignChanged, false))
    return;
  GetVaelApp()->LoadCampaign();
  const auto missesLevel = [](const auto& entry) { return SaveGames::IsSaveSlotDlcMissing(entry.second); };
  if (std::ranges::any_of(game.GetSaves().GetSaveSlots(), missesLevel))
    MessageBoxDialog::Show(context, "ui_warning_dlc_removed", MessageBoxMode::Ok, true);
}

InGameMenuMode::InGameMenuMode() = default;
InGameMenuMode::~InGameMenuMode() = default;

void InGameMenuMode::OnEnter()
{
  StreamingTextureDiscReader* reader = GetTextureDiscReader();
  // The reader counts as paused only if the pause was both requested and reached; a pause still
  // under way counts as running.
  m_WasReaderRunning = reader && !(reader->IsPauseRequested() && reader->IsPaused());
  if (reader)
    reader->Resume();  // the images of the menus are streamed, too

  if (!m_Context)
    m_Context = CreateMenuGUIContext();
  m_Background = m_Context->ShowDialog(kDialog_Background);
  m_Menu = ShowMenuDialog(*m_Context, kDialog_InGameMenu);
  PlayMenuSound(kMenuSound_Confirm);
}

void InGameMenuMode::Update()
{
  ShowDlcRemovedWarning(m_Context, *VaelGame::Get());
  // A menu that could not be opened is treated like a closed one: the next request is opened, or
  // the game continues.
  if (m_Menu && m_Menu->IsVisible())
    return;
  if (m_NextDialogFile.IsEmpty())
    GetGameModeManager()->SwitchMode(kGameMode_Play);
  else
    OpenNextDialog();
}

void InGameMenuMode::OpenNextDialog()
{
  // If the first page itself fails, no request is left, and the next update ends the pause instead
  // of trying forever.
  const VString fileName = std::exchange(m_NextDialogFile, VString());
  m_Menu = ShowMenuDialog(*m_Context, fileName.AsChar());
  m_NextPageName = "";
  // If a page is damaged, return to the first one instead of ending the pause.
  if (!m_Menu && fileName != kDialog_InGameMenu)
    m_NextDialogFile = kDialog_InGameMenu;
}

void InGameMenuMode::ReplaceDialog(const char* fileName, const char* pageName)
{
  m_NextDialogFile = fileName;
  m_NextPageName = pageName;
  if (m_Menu)
    m_Menu->FadeOutAndDelete();
}

void InGameMenuMode::OnLeave(GameMode* /*next*/)
{
  StreamingTextureDiscReader* reader = GetTextureDiscReader();
  if (reader && !m_WasReaderRunning)
    reader->Pause();
  // OnEnter must have run before, as it creates the context. Only the dialogs are closed here.
  CloseMenuDialogs(*m_Context);
  m_Background = nullptr;
  m_Menu = nullptr;
  m_NextDialogFile = "";
  m_NextPageName = "";
}
