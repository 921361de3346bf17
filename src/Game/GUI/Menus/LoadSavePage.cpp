/*
 * Turns the saved games into a paged list, and loads or overwrites the one that is confirmed.
 * BuildSlotOrder maps list positions to slot numbers, and Fill stores this map in the page, so
 * that the other methods can work with positions and ask GetSlotAt for the slot. OnMenuTick passes
 * focus and confirmation to OnEntryFocused, which updates highlight and description and then
 * starts loading or saving. Both may ask the player first, so the final steps look the slot up
 * again. Whether the page loads or saves is read from the pause menu's mode and isn't stored here.
 */
#include "Game/GUI/Menus/LoadSavePage.h"

#include "Engine/Gui/Context.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/App/TextHelpers.h"
#include "Game/GUI/Controls/Buttons.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/MessageBoxDialog.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/MenuHelpers.h"
#include "Game/GUI/Menus/LoadSaveMenuDialog.h"
#include "Game/GUI/Menus/SaveDescription.h"
#include "Game/GUI/Modes/GameOverMode.h"
#include "Game/GUI/Modes/InGameMenuMode.h"
#include "Game/World/Saves/SaveGames.h"
#include "Game/World/VaelGame.h"

#include <limits>
#include <tuple>

V_DEFINE_CLASS(LoadSavePage, VDialog, GameModule);

// In save mode the rows before this position belong to the quick save and the automatic saves, so
// the first manual slot number doubles as the position of the new entry.
static constexpr int kNewSavePosition = kSaveSlot_FirstManual;

// Returns null for a slot without a saved game, which includes -1. The pointer leads into the map
// of saved games, so it must not be kept while that map changes.
static const SaveSlotInfo* FindSave(int slot)
{
  const std::map<int, SaveSlotInfo>& saves = VaelGame::Get()->GetSaves().GetSaveSlots();
  const auto found = saves.find(slot);
  return found == saves.end() ? nullptr : &found->second;
}

// Returns the existing saved games with slot numbers from first to end - 1. Loadable ones come first, sorted from new
// to old, followed by damaged ones.
static std::vector<int> SortSaves(int first, int end)
{
  std::vector<int> slots;
  for (const auto& entry : VaelGame::Get()->GetSaves().GetSaveSlots())
    if (entry.first >= first && entry.first < end)
      slots.push_back(entry.first);
  // Sorts by a descending key of intact, file time and slot. Damaged files get time 0, so that the
  // slot number decides among them. Slot 4 with time 100, slot 5 with time 200 and a damaged slot
  // 6 become 5, 4, 6.
  std::ranges::sort(slots, std::greater(), [](int slot) {
    const bool isIntact = FindSave(slot)->state == SaveSlotState::Loadable;
    return std::tuple(isIntact, isIntact ? FindSave(slot)->fileTime : 0, slot);
  });
  return slots;
}

bool LoadSavePage::IsSaveMode()
{
  const auto* pause = GetCurrentGameMode<InGameMenuMode>();
  return pause && pause->m_IsSaving;
}

// Returns the slot number for each position in the list, or -1 for a new saved game and for missing automatic ones.
static std::vector<int> BuildSlotOrder()
{
  constexpr int kNoEnd = std::numeric_limits<int>::max();
  if (!LoadSavePage::IsSaveMode())
    return SortSaves(0, kNoEnd);
  std::vector<int> slots = SortSaves(kSaveSlot_FirstAuto, kSaveSlot_FirstManual);
  slots.insert(slots.begin(), kSaveSlot_Quick);
  // Fills up missing automatic saves with -1, so that the new entry, also -1, is at
  // kNewSavePosition however many exist.
  slots.resize(kNewSavePosition + 1, -1);
  std::ranges::copy(SortSaves(kSaveSlot_FirstManual, kNoEnd), std::back_inserter(slots));
  return slots;
}

// The list has no gaps where saved games were deleted, so all pages after the first have entries.
int LoadSavePage::CountPages()
{
  const int positions = static_cast<int>(BuildSlotOrder().size());
  // Rounds up: 10 positions need 1 page, 11 need (11 + 9) / 10 = 2. An empty list still gets a
  // page.
  return std::max((positions + kEntryCount - 1) / kEntryCount, 1);
}

// Life

void LoadSavePage::Fill(int pageIndex, LoadSaveMenuDialog& menu)
{
  // Page index and slot order must be set before FillEntry, which derives each row from them.
  m_PageIndex = pageIndex;
  m_Menu = &menu;
  m_EntryToSlot = BuildSlotOrder();
  for (int entry = 0; entry < kEntryCount; ++entry)
    FillEntry(entry);
  MirrorHighlightImages();

  m_Navigator.highlightMode = MenuNavigator::kHighlight_Blink;
  HighlightMenuControl(m_Navigator, Items(), "LoadSaveEntry");
  // Highlights and describes the entry that has the focus at the start, without confirming it.
  OnEntryFocused(false);
}

void LoadSavePage::FadeOut()
{
  // The description is a dialog of its own, so it has to be faded out together with the page.
  if (const VSmartPtr<VDialog> description = std::exchange(m_Description, nullptr))
    description->FadeOutAndDelete();
  m_FocusedEntry = nullptr;
  VDialog::FadeOut();
}

void LoadSavePage::OnClosing()
{
  VDialog::OnClosing();
  CloseAndRelease(m_Description);
}

// The list

int LoadSavePage::GetSlotAt(int position) const
{
  // In save mode the quick save is listed even if it doesn't exist, so a listed slot is looked up
  // as well.
  const bool isListed = position >= 0 && position < std::ssize(m_EntryToSlot);
  return isListed && FindSave(m_EntryToSlot[position]) ? m_EntryToSlot[position] : -1;
}

bool LoadSavePage::IsNewSaveEntry(int position) const
{
  return IsSaveMode() && position == kNewSavePosition;
}

int LoadSavePage::GetSelectedIndex() const
{
  const VSmartPtr<VDlgControlBase> focused = m_Navigator.GetCurrentItem();
  int entry = 0;
  // Entries are named by their row, "0" to "9". Row 4 on page index 2 is position 24; a focused
  // control with another name gives -1.
  const bool isEntry = focused && ParseInt(focused->GetIDName(), entry) && entry >= 0 && entry < kEntryCount;
  return isEntry ? m_PageIndex * kEntryCount + entry : -1;
}

int LoadSavePage::GetSelectedSlot() const
{
  return GetSlotAt(GetSelectedIndex());
}

void LoadSavePage::FillEntry(int entry)
{
  const int position = m_PageIndex * kEntryCount + entry;
  const VString id = FormatString("%i", entry);
  const SaveSlotInfo* save = FindSave(GetSlotAt(position));
  const bool isIntact = save && save->state == SaveSlotState::Loadable;
  // In save mode the position stands in for the slot, so that the rows of the quick save and the
  // automatic saves have their icons even when empty.
  FillIcon(entry, IsSaveMode() ? position : GetSlotAt(position));
  SetItemVisible(*this, id + "_time", isIntact);
  SetItemVisible(*this, id + "_dash", isIntact);

  VDlgControlBase& button = Items().Require(id);
  if (IsNewSaveEntry(position))
    return button.SetTextId("ui_loadsave_newsaveslot");
  // Damaged saved games stay enabled, because deleting and overwriting need just an existing slot.
  button.SetEnabled(save && !(IsSaveMode() && position < kNewSavePosition));
  if (!isIntact)
    return button.SetTextId(save ? "ui_loadsave_corrupt_file" : "ui_loadsave_emptyslothint");
  button.SetTextId(GetSlotText(*save));
  ShowSaveStage(Items().Require(id + "_stage"), *save);
  Items().Require(id + "_time").SetText(FormatPlayTime(save->playTime, ":"));
}

void LoadSavePage::FillIcon(int entry, int slot)
{
  auto* icon = Items().FindItem<VImageControl>(FormatString("%i_icon", entry));
  if (!icon)
    return;
  if (slot == kSaveSlot_Quick)
    SetImageStatesTextureFile(icon->Image(), "\\Textures\\GUI\\menu_loadsave\\quicksave.zct");
  else if (slot >= kSaveSlot_FirstAuto && slot < kSaveSlot_FirstManual)
    SetImageStatesTextureFile(icon->Image(), "\\Textures\\GUI\\icon_save_in_progress.zct");
  else
    icon->Image().SetTexture(nullptr);
}

// Mirrors the highlight image differently for each row, to get some variety.
void LoadSavePage::MirrorHighlightImages()
{
  for (int entry = 0; entry < kEntryCount; ++entry)
  {
    auto* image = Items().FindItem<VImageControl>(FormatString("%i_image", entry));
    if (!image || entry % 5 == 0)
      continue;
    // Swapped edges mirror the image. Row 1 is mirrored both ways, row 2 vertically and row 3
    // horizontally; rows 0 and 5 are skipped, and row 6 gets the range unchanged.
    VRectanglef range = kUnitRectangle;
    if (entry % 2 != 0)
      std::swap(range.min.x, range.max.x);
    if (entry % 3 != 0)
      std::swap(range.min.y, range.max.y);
    SetImageStatesTextureRect(image->Image(), range);
  }
}

void LoadSavePage::UpdateDeleteHelp(VDialog& menu) const
{
  // Must agree with LoadSaveMenuDialog::IsDeleteRequested, which also refuses to delete after a
  // game over.
  const bool canDelete = GetSelectedSlot() >= 0 && !GetCurrentGameMode<GameOverMode>();
  SetItemVisible(menu, "help_delete", canDelete && !IsMouseActive(menu));
  SetItemVisible(menu, "delete_button", canDelete && IsMouseActive(menu));
}

// Focus

void LoadSavePage::OnMenuTick(float /*seconds*/)
{
  if (TakeDescriptionButtonClick())
    return OnEntryFocused(true);
  const MenuChoice choice = NavigateMenu(m_Navigator, true, false, true);
  if (!choice.name.IsEmpty())
    OnEntryFocused(choice.confirmed);
}

// The button below the description confirms the entry. It only exists for the mouse.
bool LoadSavePage::TakeDescriptionButtonClick()
{
  if (!m_Description)
    return false;
  VItemContainer& working = m_Description->Items().Require<VItemContainer>("working_savegame");
  working.Items().Require("button_load").SetVisible(IsMouseActive(*this) && working.IsVisible());
  return TakeButtonClick(working.Items(), "button_load");
}

void LoadSavePage::OnEntryFocused(bool isConfirmed)
{
  if (m_FocusedEntry != m_Navigator.GetCurrentItem())
  {
    SetEntryHighlighted(m_FocusedEntry, false);
    m_FocusedEntry = m_Navigator.GetCurrentItem();
    SetEntryHighlighted(m_FocusedEntry, true);
    UpdateDescription();
  }
  if (isConfirmed && IsSaveMode())
    ConfirmSaving(GetSelectedIndex());
  else if (isConfirmed)
    ConfirmLoading(GetSelectedIndex());
}

void LoadSavePage::SetEntryHighlighted(const VDlgControlBase* entry, bool isHighlighted)
{
  if (VDlgControlBase* image = entry ? Items().FindItem(entry->GetIDName() + "_image") : nullptr)
    image->SetSelected(isHighlighted);
}

void LoadSavePage::UpdateDescription()
{
  if (GetSelectedIndex() < 0)
    return;
  if (!m_Description)
    m_Description = GetContext()->ShowDialog("GUI\\Dialogs\\LoadSaveDescription.xml");
  if (m_Description)
    DescribeSave(*m_Description, FindSave(GetSelectedSlot()), GetSelectedSlot(), IsSaveMode());
}

// Loading and saving

void LoadSavePage::ConfirmLoading(int position)
{
  const SaveSlotInfo* save = FindSave(GetSlotAt(position));
  if (!save || !IsSaveLoadable(*save))
    return;
  PlayMenuSound(kMenuSound_Confirm);
  // From the pause menu, loading would discard the running game, so the player is asked; elsewhere
  // it starts at once.
  if (GetCurrentGameMode<InGameMenuMode>())
    MessageBoxDialog::AskBeforeLoss(GetContext(), "ui_menu_load_q", BindWeakly(&LoadSavePage::LoadSlot, position));
  else
    LoadSlot(position);
}

// Checks the slot again, since the question may have been open and the campaign reloaded
// meanwhile. If loading fails, ShowPage(true) closes this very page, so no step that uses it may
// follow.
void LoadSavePage::LoadSlot(int position)
{
  if (GetVaelApp()->m_IsCampaignChanged)
    GetVaelApp()->LoadCampaign();
  const int slot = GetSlotAt(position);
  if (slot < 0 || !IsSaveLoadable(*FindSave(slot)))
    return;
  CloseAndRelease(m_Description);
  // The list only reads the headers of saved games. If the rest of the file is damaged, the list must be updated after
  // loading has failed.
  if (!VaelGame::Get()->GetSaves().LoadGame(slot) && m_Menu)
    m_Menu->ShowPage(true);
}

void LoadSavePage::ConfirmSaving(int position)
{
  PlayMenuSound(kMenuSound_Confirm);
  if (GetSlotAt(position) >= 0)
    MessageBoxDialog::AskBeforeLoss(GetContext(), "ui_menu_save_overwrite_q",
                                    BindWeakly(&LoadSavePage::SaveToSlot, position));
  else
    SaveToSlot(position);
}

// Saves the game. If that fails, the menu stays open, so that the player can free some space and try again.
void LoadSavePage::SaveToSlot(int position)
{
  SaveGames& saves = VaelGame::Get()->GetSaves();
  int& savesUsed = GetGameGlobals()->m_SavesThisLevel;
  // A negative limit means no limit. With a limit of 3, the fourth save of the level stops here.
  if (saves.m_SaveLimit >= 0 && savesUsed >= saves.m_SaveLimit)
    return;
  ++savesUsed;  // changed before saving, because the saved game contains the number
  if (!saves.SaveToSlot(GetSlotAt(position)))
  {
    // Takes the count back, so that a failed attempt doesn't use up a save.
    --savesUsed;
    return;
  }
  CloseMenu();
}

void LoadSavePage::CloseMenu()
{
  if (auto* pause = GetCurrentGameMode<InGameMenuMode>())
    pause->ReplaceDialog(nullptr);
  else
    FadeOut();
}
