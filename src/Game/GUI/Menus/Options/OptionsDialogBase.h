#pragma once

#include "Game/GUI/Menus/MenuDialog.h"

#include <memory>

class Settings;

// Base of the dialogs that edit settings. "Graphics." and "Screen." keys are edited in a working copy and applied when
// the dialog is accepted; all other keys take effect at once. The settings files are written when the last of these
// dialogs is destroyed.
class OptionsDialogBase : public MenuDialog
{
public:
  // Life
  OptionsDialogBase();
  ~OptionsDialogBase() override;
  bool Build(TiXmlElement* element, const char* path, bool write) override;
  void OnClosing() override;

  // Applies the working copy and leaves. After a change of the video mode it first asks whether to keep it.
  void Accept();
  void Revert();  // every edited option gets the value back that it had when the dialog opened

protected:
  // Values, from the settings object that the key belongs to. Setters return whether a stored value changed.
  const VString& GetString(std::string_view key) const;
  bool GetBool(std::string_view key) const;
  int GetInt(std::string_view key) const;
  float GetFloat(std::string_view key) const;
  bool SetString(std::string_view value, const VString& key);
  bool SetBool(bool value, const VString& key);
  bool SetInt(int value, const VString& key);
  bool SetFloat(float value, const VString& key);

  virtual void Leave() = 0;               // the dialog has been accepted
  virtual void OnSettingsRestored() = 0;  // the old video mode is back and the dialog stays open
  virtual void OnSettingChanged(const Settings& settings, const VString& key) = 0;
  virtual void RefreshRows() = 0;  // shows the stored values

private:
  Settings& GetOwnerOf(std::string_view key) const;
  template <typename Setter>
  bool Store(const VString& key, Setter set);

  int ApplySettingsFrom(const Settings& source);  // its changed options; returns how many differed
  void ReinitializeGraphics() const;
  void AskKeepNewSettings();
  void OnKeepNewSettings();
  void OnRestoreOldSettings();
  void ShowSettingsInForce();
  void OnVideoModeRefused();

  std::unique_ptr<Settings> m_OriginalSettings;  // as the dialog found them
  std::unique_ptr<Settings> m_WorkingSettings;
  std::unique_ptr<Settings> m_BackupSettings;  // before the last accept; marks the options that it changed
  bool m_AwaitingAnswer = false;
};
