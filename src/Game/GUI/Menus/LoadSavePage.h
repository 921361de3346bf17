#pragma once

#include "Game/GUI/Controls/MenuNavigator.h"
#include "Game/GUI/Menus/MenuDialog.h"

class LoadSaveMenuDialog;
struct SaveSlotInfo;

// Ten entries of the list of saved games, with the description of the focused one.
//
// For loading, the list holds all saves, newest first. For saving, it starts with the quick save and the two automatic
// saves, which cannot be chosen; then come the entry for a new save and the manual saves, newest first.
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
  int GetSelectedSlot() const;  // -1 unless a saved game has the focus
  void UpdateDeleteHelp(VDialog& menu) const;

private:
  void OnMenuTick(float seconds) override;

  // The list. A position counts entries over all pages.
  void FillEntry(int entry);
  void FillIcon(int entry, int slot);
  void MirrorHighlightImages();
  int GetSelectedIndex() const;       // the focused position, or -1
  int GetSlotAt(int position) const;  // -1 for an empty entry and for the new save
  bool IsNewSaveEntry(int position) const;

  // Focus and choice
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
  std::vector<int> m_EntryToSlot;  // by position; shorter than the list when its end is empty
  MenuNavigator m_Navigator;
  VSmartPtr<VDlgControlBase> m_FocusedEntry;  // has the highlight image
  VSmartPtr<VDialog> m_Description;
};
