#pragma once

#include "Game/App/Display.h"
#include "Game/GUI/Menus/Options/OptionRowsDialog.h"

struct OptionsPageRow;

// A tab of the options: gameplay, video or sound. The dialog file determines its rows.
class OptionsPageDialog : public OptionRowsDialog
{
  V_DECLARE_CLASS

public:
  bool Build(TiXmlElement* element, const char* path, bool write) override;

  VString m_PendingSubDialog;  // ID of the row whose dialog opens after the page was accepted
  bool m_Finished = false;     // an Accept has ended: the page was left, or the old settings were restored

private:
  void OnMenuTick(float seconds) override;

  // Settings
  void Leave() override;
  void OnSettingsRestored() override;
  void OnSettingChanged(const Settings& settings, const VString& key) override;

  // Rows
  void RefreshRows() override;
  void ChangeRow(const VString& row, int direction, std::optional<float> delta) override;
  void OnRowConfirmed(const VString& row) override;
  void ChangeSlider(const OptionsPageRow& row, int direction, std::optional<float> delta);
  void CycleValue(const OptionsPageRow& row, int direction);
  std::vector<VString> GetChoices(const OptionsPageRow& row) const;
  VString GetChoice(const OptionsPageRow& row) const;
  void OpenSubDialog(const VString& row);

  // Resolution
  void ListResolutions();
  void CycleResolution(int direction);
  void StoreWindowSize();

  std::vector<ListedDisplayMode> m_Resolutions;  // largest first; includes the current size
  int m_ResolutionIndex = 0;                     // index of the resolution that is shown
};
