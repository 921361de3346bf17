#pragma once

#include "Game/GUI/Menus/MenuDialog.h"

#include <memory>

class Settings;

// Base of the dialogs that change settings. Settings with the prefixes "Graphics." and "Screen." are changed in a
// working copy, which is applied when the dialog is accepted. All other settings are changed immediately. The settings
// files are written when the last of these dialogs is destroyed.
class OptionsDialogBase : public MenuDialog
{
public:
  // Life
  OptionsDialogBase();
  ~OptionsDialogBase() override;
  bool Build(TiXmlElement* element, const char* path, bool write) override;
  void OnClosing() override;

  // Applies the working copy and leaves the dialog. If the video mode has changed, first asks whether to keep it.
  void Accept();
  void Revert();  // restores the values that all changed options had when the dialog opened

protected:
  // Values. Each is read from the settings object to which the key belongs. Setters return true if a stored value has
  // changed.
  const VString& GetString(std::string_view key) const;
  bool GetBool(std::string_view key) const;
  int GetInt(std::string_view key) const;
  float GetFloat(std::string_view key) const;
  bool SetString(std::string_view value, const VString& key);
  bool SetBool(bool value, const VString& key);
  bool SetInt(int value, const VString& key);
  bool SetFloat(float value, const VString& key);

  virtual void Leave() = 0;               // called when the dialog was accepted
  virtual void OnSettingsRestored() = 0;  // called when the old video mode was restored; the dialog stays open
  virtual void OnSettingChanged(const Settings& settings, const VString& key) = 0;
  virtual void RefreshRows() = 0;  // shows the stored values

private:
  Settings& GetOwnerOf(std::string_view key) const;
  template <typename Setter>
  bool Store(const VString& key, Setter set);

  int ApplySettingsFrom(const Settings& source);  // applies the changed options; returns the number of differences
  void ReinitializeGraphics() const;
  void AskKeepNewSettings();
  void OnKeepNewSettings();
  void OnRestoreOldSettings();
  void ShowSettingsInForce();
  void OnVideoModeRefused();

  std::unique_ptr<Settings> m_OriginalSettings;  // settings when the dialog was opened
  std::unique_ptr<Settings> m_WorkingSettings;
  // Settings before the last Accept; its flags mark the options that were changed.
  std::unique_ptr<Settings> m_BackupSettings;
  bool m_AwaitingAnswer = false;
};
