/*
 * Offers the choices after the player has died and carries out the confirmed one. Build enables
 * the load entry if a saved game exists, then prepares the navigator that OnMenuTick reads on each
 * tick. A confirmed name goes to Choose, which looks it up in a table of static functions. These
 * reach the game, the app or the current mode through global getters and need no dialog instance.
 */
#include "Engine/Scene/Loading/SceneLoader.h"
#include "Game/App/GameModule.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/MenuNavigator.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/MenuHelpers.h"
#include "Game/GUI/Menus/MenuDialog.h"
#include "Game/GUI/Modes/GameOverMode.h"
#include "Game/World/Saves/SaveGames.h"
#include "Game/World/VaelGame.h"

// The death screen.
class DeadDialog : public MenuDialog
{
  V_DECLARE_CLASS

public:
  bool Build(TiXmlElement* element, const char* path, bool write) override;

private:
  void OnMenuTick(float seconds) override;
  static void Choose(const VString& name);
  static void Continue();
  static void OpenLoadMenu();

  MenuNavigator m_Entries;
};

V_DEFINE_CLASS(DeadDialog, VDialog, GameModule);

bool DeadDialog::Build(TiXmlElement* element, const char* path, bool write)
{
  if (!VDialog::Build(element, path, write))
    return false;
  SetEntryEnabled("load", !VaelGame::Get()->GetSaves().GetSaveSlots().empty());
  SetUpEntryNavigator(m_Entries);
  HighlightMenuControl(m_Entries, Items(), "IngameMenuItem");
  FocusReturnedEntry(m_Entries);
  MoveAcceptHint(m_Entries);
  return true;
}

void DeadDialog::OnMenuTick(float /*seconds*/)
{
  ShowDeviceHints();
  const MenuChoice choice = NavigateMenu(m_Entries, true, false, true);
  // Runs without a confirmation too, so that the hint follows the focus; it returns early while
  // the focused item is the same.
  MoveAcceptHint(m_Entries);
  if (choice.confirmed)
    Choose(choice.name);
}

void DeadDialog::Choose(const VString& name)
{
  // A name without a row here does nothing and plays no sound.
  static constexpr std::pair<const char*, void (*)()> kActions[] = {
      {"continue", Continue},
      {"load", OpenLoadMenu},
      {"exittomainmenu", ExitToMainMenu},
      {"quit", QuitGame},
  };
  for (const auto& [entry, action] : kActions)
  {
    if (name != entry)
      continue;
    PlayMenuSound(name == "continue" ? kMenuSound_Cancel : kMenuSound_Confirm);
    action();
  }
}

// Loads the last saved game, or restarts the level if there is none.
void DeadDialog::Continue()
{
  VaelGame& game = *VaelGame::Get();
  SaveGames& saves = game.GetSaves();
  // Slot 0 is valid, so the test below is for negative numbers, not for zero.
  const int slot = saves.GetLastUsedSaveSlot(false);
  if (slot < 0)
    GetVaelApp()->RequestScene(VSceneLoader::s_sLastLoadedScene, kGameMode_Play);
  else
    saves.LoadGame(slot);
}

void DeadDialog::OpenLoadMenu()
{
  if (auto* mode = GetCurrentGameMode<GameOverMode>())
    mode->ReplaceDialog(kDialog_LoadSave);
}
