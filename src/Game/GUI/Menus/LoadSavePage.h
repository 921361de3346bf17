#pragma once

#include "Game/GUI/Controls/MenuNavigator.h"
#include "Game/GUI/Menus/MenuDialog.h"

class LoadSaveMenuDialog;
struct SaveSlotInfo;

// Ten entries of the list of saved games, with the description of the focused one.
//
// When loading, the list contains all saved games, newest first. When saving, it begins with the quick save and the two
// automatic saves, which can't be selected. They are followed by the entry for a new saved game and the manual saves,
// newest first.
class LoadSavePage : public MenuDialog
{
  V_DECLARE_CLASS

public:
  static constexpr int kEntryCount = 10;
  static bool IsSaveMode();
  static int CountPages();

  // Life
  void Fill(int pageIndex, LoadSaveMenuDialog& menu);
  void FadeOut() override;
  void OnClosing() override;

  // Deleting
  int GetSelectedSlot() const;  // -1 if the focused entry is no saved game
  void UpdateDeleteHelp(VDialog& menu) const;

private:
  void OnMenuTick(float seconds) override;

  // The list. Positions are counted over all pages.
  void FillEntry(int entry);
  void FillIcon(int entry, int slot);
  void MirrorHighlightImages();
  int GetSelectedIndex() const;       // position of the focused entry, or -1
  int GetSlotAt(int position) const;  // -1 for an empty entry and for a new saved game
  bool IsNewSaveEntry(int position) const;

  // Focus and selection
  void OnEntryFocused(bool isConfirmed);
  void SetEntryHighlighted(const VDlgControlBase* entry, bool isHighlighted);
  void UpdateDescription();
  bool TakeDescriptionButtonClick();
  void ConfirmSaving(int position);
  void ConfirmLoading(int position);
  void LoadSlot(int position);
  void SaveToSlot(int position);
  void CloseMenu();

  int m_PageIndex = -1;
  VWindowWeakPtr<LoadSaveMenuDialog> m_Menu;
  // Slot number for each position; may be shorter than the list, which then ends with empty entries.
  std::vector<int> m_EntryToSlot;
  MenuNavigator m_Navigator;
  VSmartPtr<VDlgControlBase> m_FocusedEntry;  // the entry that has the highlight image
  VSmartPtr<VDialog> m_Description;
};
