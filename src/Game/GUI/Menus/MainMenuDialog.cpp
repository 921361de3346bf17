/*
 * Runs the first page of the main menu: it finds out which entries can be used and passes a
 * confirmed one to the current MainMenuMode or to the saved games. Build looks at the saved games
 * once, while RefreshItems works out the level entries again when the mode requests it. Other
 * pages are opened through the mode, which has to exist and be ready for input before an entry
 * does anything. Continue loads directly or shows a message about what prevents it.
 */
#include "Engine/Base/Error.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/GUI/Controls/Buttons.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/MenuNavigator.h"
#include "Game/GUI/Controls/MessageBoxDialog.h"
#include "Game/GUI/Menus/MenuDialog.h"
#include "Game/GUI/Modes/MainMenuMode.h"
#include "Game/World/Saves/SaveGames.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <utility>

// The first page of the main menu. Saved games and campaign progress determine which entries are enabled.
class MainMenuDialog : public MenuDialog
{
  V_DECLARE_CLASS

public:
  bool Build(TiXmlElement* element, const char* path, bool write) override;

private:
  void OnMenuTick(float seconds) override;
  void RefreshItems();
  void OnItemChosen(const VString& name, bool isConfirmed);
  void Continue();

  MenuNavigator m_Navigator;
};

// A container class for the main menu's dialog files.
class MainMenuItem : public VItemContainer
{
  V_DECLARE_CLASS
};

V_DEFINE_CLASS(MainMenuDialog, VDialog, GameModule);
V_DEFINE_CLASS(MainMenuItem, VItemContainer, GameModule);

bool MainMenuDialog::Build(TiXmlElement* element, const char* path, bool write)
{
  if (!VDialog::Build(element, path, write))
    return false;
  // A result of -2, a saved game that can't be loaded, counts as present here. Both entries then
  // stay enabled, and Continue shows the error.
  const bool hasSaves = VaelGame::Get()->GetSaves().GetLastUsedSaveSlot(true) != -1;
  SetEntryEnabled("continue", hasSaves);
  SetEntryEnabled("load", hasSaves);
  SetUpEntryNavigator(m_Navigator);
  RefreshItems();
  FocusReturnedEntry(m_Navigator);
  return true;
}

static void StartNewGameCallback()
{
  // The mode is looked up when the player answers, not when the question is shown.
  if (MainMenuMode* mode = GetCurrentMainMenuMode())
    mode->StartNewGame();
}

void MainMenuDialog::RefreshItems()
{
  // Drops the selection while the old items are still in the list, which is emptied below.
  if (!m_Navigator.items.empty())
    m_Navigator.SelectByName("");

  const std::vector<CampaignLevel> levels = GetVaelApp()->GetCampaignLevels();
  const auto isOpenChallenge = [](const CampaignLevel& level) { return level.isChallenge && IsLevelUnlocked(level); };
  const auto isOpenLaterChapter = [](const CampaignLevel& level) {
    // The first level doesn't count: if nothing else is unlocked, the chapters entry is disabled
    // unless the debug setting opens it.
    return !level.isChallenge && level.id != kFirstCampaignLevel && IsLevelUnlocked(level);
  };
  const bool opensAll = GetGameGlobals()->GetSettings().GetBool("Debug.AllCampaigns");
  SetEntryEnabled("challenges", std::ranges::any_of(levels, isOpenChallenge));
  SetEntryEnabled("chapters", opensAll || std::ranges::any_of(levels, isOpenLaterChapter));

  m_Navigator.items.clear();
  HighlightMenuControl(m_Navigator, Items(), "MainMenuItem");
}

void MainMenuDialog::OnMenuTick(float /*seconds*/)
{
  const MenuChoice choice = NavigateMenu(m_Navigator, true, false, true);
  if (!choice.name.IsEmpty())
    OnItemChosen(choice.name, choice.confirmed);
  MainMenuMode* mode = GetCurrentMainMenuMode();
  // Reading the flag also clears it, so one request causes one refresh.
  if (mode && std::exchange(mode->m_IsRefreshRequested, false))
    RefreshItems();
}

void MainMenuDialog::OnItemChosen(const VString& name, bool isConfirmed)
{
  MainMenuMode* mode = GetCurrentMainMenuMode();
  if (!isConfirmed || !mode || !mode->IsReadyForInput())
    return;
  const auto quit = [] {
    VisError_cl::SystemMessage("Shutdown requested: Main Menu quit");
    GetVaelApp()->Quit();
  };
  const auto askForNewGame = [this] {
    MessageBoxDialog::Show(GetContext(), "ui_xbox_warn_autosaves", MessageBoxMode::OkBack, true, StartNewGameCallback);
  };
  // Built on each call, because the lambdas capture the current mode. They run before this method
  // returns, so the pointer isn't kept.
  const std::pair<const char*, std::function<void()>> actions[] = {
      {"continue", [this] { Continue(); }},
      {"newgame", askForNewGame},
      {"load", [mode] { mode->ShowLoadPage(); }},
      {"chapters", [mode] { mode->ShowChaptersPage(false); }},
      {"challenges", [mode] { mode->ShowChaptersPage(true); }},
      {"options", [mode] { mode->ShowOptionsPage(nullptr); }},
      {"credits", [mode] { mode->ShowCredits(); }},
      {"quit", quit},
  };
  for (const auto& [entry, action] : actions)
  {
    if (name != entry)
      continue;
    PlayMenuSound(kMenuSound_Confirm);
    action();
  }
}

void MainMenuDialog::Continue()
{
  constexpr int kNotLoadable = -2;
  SaveGames& saves = VaelGame::Get()->GetSaves();
  // Numbers from 0 up are real slots, -2 leads to the error message, and -1 does nothing. The slot
  // must be tested before at(), which throws for a number that isn't in the map.
  const int slot = saves.GetLastUsedSaveSlot(true);
  if (slot == kNotLoadable)
    MessageBoxDialog::Show(GetContext(), "ui_loadsave_unknown_error", MessageBoxMode::Ok, true);
  else if (slot >= 0 && SaveGames::IsSaveSlotDlcMissing(saves.GetSaveSlots().at(slot)))
    MessageBoxDialog::Show(GetContext(), "ui_xbox_game_load_dlc_removed_text", MessageBoxMode::Ok, true);
  else if (slot >= 0)
    saves.LoadGame(slot);
}
