#include "Game/GUI/Menus/Options/OptionsDialogBase.h"

#include "Game/App/Display.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/MessageBoxDialog.h"

static Settings& GetGlobalSettings()
{
  return GetGameGlobals()->GetSettings();
}

static void ClearChangedMarks(Settings& settings)
{
  for (auto& entry : settings.GetOptions())
    entry.second.isChanged = false;
}

static std::unique_ptr<Settings> CloneGlobalSettings()
{
  std::unique_ptr<Settings> copy = Settings::Clone(GetGlobalSettings());
  ClearChangedMarks(*copy);
  return copy;
}

// Life

OptionsDialogBase::OptionsDialogBase()
{
  ++GetGlobalSettings().m_AutoSaveHold;
  GetGlobalSettings().m_AutoSave = false;
}

OptionsDialogBase::~OptionsDialogBase()
{
  Settings& settings = GetGlobalSettings();
  settings.m_AutoSaveHold = std::max(settings.m_AutoSaveHold - 1, 0);
  if (settings.m_AutoSaveHold > 0)
    return;
  settings.m_AutoSave = true;
  settings.Save();
}

bool OptionsDialogBase::Build(TiXmlElement* element, const char* path, bool write)
{
  if (!VDialog::Build(element, path, write))
    return false;
  m_OriginalSettings = CloneGlobalSettings();
  m_WorkingSettings = CloneGlobalSettings();
  return true;
}

void OptionsDialogBase::OnClosing()
{
  // If the player quits instead of answering, the screen may be black in the new video mode. Restore the old mode, so
  // that the next start doesn't use the new one.
  if (m_AwaitingAnswer)
    Settings::CopyFlaggedValuesTo(*m_BackupSettings, GetGlobalSettings());
  m_OriginalSettings = nullptr;
  m_WorkingSettings = nullptr;
  m_BackupSettings = nullptr;
  VDialog::OnClosing();
}

// Values

static bool WaitsForAccept(std::string_view key)
{
  return key.starts_with("Graphics.") || key.starts_with("Screen.");
}

Settings& OptionsDialogBase::GetOwnerOf(std::string_view key) const
{
  return WaitsForAccept(key) ? *m_WorkingSettings : GetGlobalSettings();
}

const VString& OptionsDialogBase::GetString(std::string_view key) const
{
  return GetOwnerOf(key).GetString(key);
}

bool OptionsDialogBase::GetBool(std::string_view key) const
{
  return GetOwnerOf(key).GetBool(key);
}

int OptionsDialogBase::GetInt(std::string_view key) const
{
  return GetOwnerOf(key).GetInt(key);
}

float OptionsDialogBase::GetFloat(std::string_view key) const
{
  return GetOwnerOf(key).GetFloat(key);
}

// Also stores global settings in the working copy, because its change flags tell Revert which options must be restored.
template <typename Setter>
bool OptionsDialogBase::Store(const VString& key, Setter set)
{
  Settings& owner = GetOwnerOf(key);
  bool hasChanged = set(*m_WorkingSettings);
  if (&owner != m_WorkingSettings.get())
    hasChanged |= set(owner);
  if (hasChanged)
    OnSettingChanged(owner, key);
  return hasChanged;
}

bool OptionsDialogBase::SetString(std::string_view value, const VString& key)
{
  return Store(key, [&](Settings& settings) { return settings.Set(key, value); });
}

bool OptionsDialogBase::SetBool(bool value, const VString& key)
{
  return SetString(value ? "true" : "false", key);
}

bool OptionsDialogBase::SetInt(int value, const VString& key)
{
  return Store(key, [&](Settings& settings) { return settings.SetInt(key, value); });
}

bool OptionsDialogBase::SetFloat(float value, const VString& key)
{
  return Store(key, [&](Settings& settings) { return settings.SetFloat(key, value); });
}

// Accepting and cancelling

int OptionsDialogBase::ApplySettingsFrom(const Settings& source)
{
  Settings& global = GetGlobalSettings();
  ClearChangedMarks(global);
  const int changedCount = Settings::CopyFlaggedValuesTo(source, global);
  for (const VString& key : Settings::GetFlaggedKeys(global))
    OnSettingChanged(global, key);
  return changedCount;
}

void OptionsDialogBase::ReinitializeGraphics() const
{
  GetVaelApp()->OnGraphicSettingsChanged(Settings::AnyFlaggedOptionAccepts("req_reinit_device", *m_BackupSettings),
                                         Settings::AnyFlaggedOptionAccepts("req_reinit_rendering", *m_BackupSettings));
}

void OptionsDialogBase::Accept()
{
  // Accepting a second time would replace the backup by values that the player has not confirmed yet.
  if (!m_WorkingSettings || m_AwaitingAnswer || IsFadingOut())
    return;
  PlayMenuFeedback(kMenuSound_Cancel);
  m_BackupSettings = CloneGlobalSettings();
  if (ApplySettingsFrom(*m_WorkingSettings) == 0)
    return Leave();

  Settings::CopyFlagsFrom(*m_BackupSettings, GetGlobalSettings());
  const VVideoConfig wanted = GetVideoSettings();
  ReinitializeGraphics();
  if (GetVideoSettings() != wanted)  // the requested mode was refused, and the application has stored the previous one
    OnVideoModeRefused();
  else if (Settings::AnyFlaggedOptionAccepts("req_reinit_device", *m_BackupSettings))
    AskKeepNewSettings();
  else
    Leave();
}

void OptionsDialogBase::Revert()
{
  Settings::CopyFlagsFrom(*m_OriginalSettings, *m_WorkingSettings);
  ApplySettingsFrom(*m_OriginalSettings);
  m_WorkingSettings = CloneGlobalSettings();
}

// A new video mode

void OptionsDialogBase::AskKeepNewSettings()
{
  m_AwaitingAnswer = true;
  MessageBoxDialog::Show(GetWindowContext(*this), "ui_warn_acceptnewsettings", MessageBoxMode::OkBack, true,
                         BindWeakly(&OptionsDialogBase::OnKeepNewSettings),
                         BindWeakly(&OptionsDialogBase::OnRestoreOldSettings));
}

void OptionsDialogBase::OnKeepNewSettings()
{
  m_AwaitingAnswer = false;
  Leave();
}

void OptionsDialogBase::OnRestoreOldSettings()
{
  m_AwaitingAnswer = false;
  ApplySettingsFrom(*m_BackupSettings);
  ReinitializeGraphics();
  ShowSettingsInForce();
}

// Shows the current settings in the rows. Otherwise, each attempt to leave the dialog would request the refused mode
// again.
void OptionsDialogBase::ShowSettingsInForce()
{
  const std::unique_ptr<Settings> inForce = CloneGlobalSettings();
  for (auto& [key, option] : inForce->GetOptions())
    option.isChanged = WaitsForAccept(key);
  for (Settings* copy : {m_OriginalSettings.get(), m_WorkingSettings.get()})
    Settings::CopyFlaggedValuesTo(*inForce, *copy);
  RefreshRows();
  OnSettingsRestored();
}

void OptionsDialogBase::OnVideoModeRefused()
{
  ShowSettingsInForce();
  MessageBoxDialog::Show(GetWindowContext(*this), "ui_warn_videomode_refused", MessageBoxMode::Ok, true);
}
