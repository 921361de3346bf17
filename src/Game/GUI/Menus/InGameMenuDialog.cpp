/*
 * Runs the pause menu's entries and adapts them to the current game. Build first removes, disables
 * or moves entries according to the settings, the save limit and challenge mode, then hands the
 * result to the navigator. On each tick the navigator's choice goes to OnItem, which moves the
 * hint for a focused entry and runs an action for a confirmed one. Replaying, leaving and quitting
 * ask first; the pages for saving, loading and options open through the current game mode.
 */
#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/Input/VaelTriggers.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/MenuNavigator.h"
#include "Game/GUI/Controls/MessageBoxDialog.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/MenuHelpers.h"
#include "Game/GUI/Menus/MenuDialog.h"
#include "Game/GUI/Modes/InGameMenuMode.h"
#include "Game/World/Saves/SaveGames.h"
#include "Game/World/VaelGame.h"

// The first page of the pause menu.
class InGameMenuDialog : public MenuDialog
{
  V_DECLARE_CLASS

public:
  bool Build(TiXmlElement* element, const char* path, bool write) override;

private:
  void OnMenuTick(float seconds) override;
  void SetUpSaveEntry();
  void UseChallengeLayout();
  void OnItem(const VString& name, bool isChosen);

  static void OpenLoadSaveMenu(bool isSaving);
  static void RequestReplay();

  MenuNavigator m_Entries;
};

V_DEFINE_CLASS(InGameMenuDialog, VDialog, GameModule);

bool InGameMenuDialog::Build(TiXmlElement* element, const char* path, bool write)
{
  if (!VDialog::Build(element, path, write))
    return false;
  VaelGame& game = *VaelGame::Get();
  const Settings& settings = GetGameGlobals()->GetSettings();
  // Either setting keeps the entry. It must be removed before the navigator gets its items below.
  if (!settings.GetBool("Debug") && !settings.GetBool("Debug.Cheatmenu"))
    Items().Remove(Items().FindItem("cheats"));
  SetUpSaveEntry();
  SetEntryEnabled("load", !game.GetSaves().GetSaveSlots().empty());
  // Comes after SetUpSaveEntry, because it disables the save entry whatever the limit allows.
  if (game.m_ChallengeMode)
    UseChallengeLayout();

  SetUpEntryNavigator(m_Entries);
  HighlightMenuControl(m_Entries, Items(), "IngameMenuItem");
  FocusReturnedEntry(m_Entries);
  MoveAcceptHint(m_Entries);
  return true;
}

void InGameMenuDialog::SetUpSaveEntry()
{
  const SaveGames& saves = VaelGame::Get()->GetSaves();
  const int allowed = saves.m_SaveLimit;
  const int used = GetGameGlobals()->m_SavesThisLevel;
  if (allowed >= 1)
  {
    // Clamped, so that the number never drops below zero: with a limit of 3, one used save leaves
    // 2, and five used saves leave 0.
    const VString count = FormatString("%i", allowed - std::min(allowed, used));
    const VString left = GetGameGlobals()->GetTexts().GetTextWithArgument("ui_menu_save_left", count);
    VDlgControlBase& save = Items().Require("save");
    save.SetText(FormatString("%s (%s)", save.GetText().AsChar(), left.AsChar()));
  }
  // A negative limit means no limit, and a limit of 0 forbids saving. With a limit of 3 the entry
  // is disabled once 3 saves are used. CanSave can forbid saving in addition.
  SetEntryEnabled("save", (allowed < 0 || used < allowed) && saves.CanSave());
}

void InGameMenuDialog::UseChallengeLayout()
{
  constexpr hkvVec2 kRowPitch(0.0f, 70.0f);
  SetEntryEnabled("save", false);
  SetItemVisible(*this, "replay", true);
  // Both entries move down by one row to make room for the replay entry.
  for (const char* name : {"exittomainmenu", "quit"})
    Items().Require(name).SetPosition(Items().Require(name).GetPosition() + kRowPitch);
}

void InGameMenuDialog::OnMenuTick(float /*seconds*/)
{
  ShowDeviceHints();
  const MenuChoice choice = NavigateMenu(m_Entries, true, false, true);
  if (!choice.name.IsEmpty())
    OnItem(choice.name, choice.confirmed);
  if (IsTriggered(kTrigger_Back) || IsTriggered(kTrigger_Pause))
  {
    PlayMenuFeedback(kMenuSound_Cancel);
    FadeOut();
  }
}

// Entries

void InGameMenuDialog::OnItem(const VString& name, bool isChosen)
{
  MoveAcceptHint(m_Entries);
  if (!isChosen)
    return;
  // Takes a plain function pointer, so the action after the question can't capture this dialog.
  const auto ask = [this](const char* question, void (*onYes)()) {
    MessageBoxDialog::AskBeforeLoss(GetContext(), question, onYes);
  };
  const auto openCheatMenu = [this] {
    VaelGame::Get()->OpenCheatMenu();
    FadeOut();
  };
  const std::pair<const char*, std::function<void()>> actions[] = {
      {"continue", [this] { FadeOut(); }},
      {"save", [] { OpenLoadSaveMenu(true); }},
      {"load", [] { OpenLoadSaveMenu(false); }},
      {"options", [] { OpenSubMenu(kDialog_Options); }},
      {"replay", [&] { ask("ui_menu_replay_q", RequestReplay); }},
      {"exittomainmenu", [&] { ask("ui_menu_backtomainmenu_q", ExitToMainMenu); }},
      {"quit", [&] { ask("ui_menu_quit_q", QuitGame); }},
      {"cheats", openCheatMenu},
  };
  for (const auto& [entry, action] : actions)
  {
    if (name != entry)
      continue;
    PlayMenuSound(name == "continue" ? kMenuSound_Cancel : kMenuSound_Confirm);
    action();
  }
}

void InGameMenuDialog::OpenLoadSaveMenu(bool isSaving)
{
  auto* mode = GetCurrentGameMode<InGameMenuMode>();
  if (!mode)
    return;
  // Must be set before the dialog is replaced, because the new dialog reads it through
  // LoadSavePage::IsSaveMode to choose its title and list.
  mode->m_IsSaving = isSaving;
  mode->ReplaceDialog(kDialog_LoadSave);
}

void InGameMenuDialog::RequestReplay()
{
  // A scene that belongs to no campaign level can't be replayed; the request is then dropped.
  if (const CampaignLevel* level = GetVaelApp()->FindCampaignLevelForScene(VaelGame::Get()->m_SceneName))
    GetVaelApp()->RequestLevel(level->id, "", kGameMode_ChallengeIntro);
}
