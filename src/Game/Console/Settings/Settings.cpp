/*
 * Keeps the program's options in memory and moves their values between the definition, the value
 * files, the console and the option dialogs. Load reads the definition first, because the value
 * files can only fill options that exist, and then lets options that no file named follow the
 * options they depend on. Set works through Change, which stores the value, adapts the preset,
 * updates dependent options and notifies, and only then saves. Loading and changing both walk
 * m_DrivenKeys, whose order makes a single pass enough. Save leaves out whatever the next Load
 * would work out by itself.
 */
#include "Game/Console/Settings/Settings.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Sync.h"
#include "Game/App/KeyValueFile.h"
#include "Game/App/Platform/CloudFiles.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/Settings/SettingsDefinition.h"

#include <algorithm>
#include <climits>
#include <cstdlib>

namespace
{
constexpr const char* kDefinitionFile = "config_definition.xml";
constexpr const char* kMachineFile = "machine-config.cfg";
constexpr const char* kUserFile = "config.cfg";
constexpr const char* kPriorityFile = "priority-config.cfg";
constexpr const char* kMachineFlag = "machine";

constexpr const char* kPresetKey = "Graphics.Preset";
constexpr const char* kCustomPreset = "custom";  // preset that doesn't determine any options

constexpr size_t kMaxWarnings = 50;
constexpr int kMaxDriverSteps = 8;  // longest chain of options that determine each other

using Option = Settings::Option;

// This function and GetOwnValue are passed as ValueOf, so that the same search through the
// dependencies can run on the current values or on those meant for the files.
const VString& GetValue(const Option& option)
{
  return option.value;
}

// If the priority file turns "low" into "high", this still gives "low", which keeps the overrule
// out of the user's files.
const VString& GetOwnValue(const Option& option)
{
  return option.isOverruled ? option.valueWithoutOverrule : option.value;
}

// An equal value leaves all marks as they are. A different one ends the overrule, so from then on
// Save writes the new value.
bool Store(Option& option, std::string_view value)
{
  if (option.value.View() == value)
    return false;
  option.value = value;
  option.isChanged = true;
  option.isOverruled = false;
  return true;
}

// The files hold one pair per line, so a line break within a value would split it. Change passes
// new values through MakeLineValue before they are stored.
void AppendLine(std::string& text, const VString& key, const VString& value)
{
  text.append(key.View()).append("=").append(value.View()).append("\n");
}

// Returns false if the file is missing or can't be read.
bool ReadValues(const VString& path, std::map<VString, VString>& values)
{
  const auto setValue = [&](std::string_view key, std::string_view value) { values[key] = value; };
  return ReadKeyValueFile(path.AsChar(), {setValue, [](const VString&) {}}) == KeyValueResult::Read;
}

// Makes a setting available as a console variable.
class SettingVariable : public ConsoleVariable
{
public:
  SettingVariable(Settings& settings, const VString& key)
      : ConsoleVariable(("cfg." + key).AsChar(), ""),
        m_Settings(settings),
        m_Key(key)
  {}
  VString GetValue() const override { return m_Settings.GetString(m_Key); }

protected:
  bool SetValue(const ConsoleArgs& args) override
  {
    // The command counts as handled even if Set changes nothing.
    m_Settings.Set(m_Key, args.JoinFrom(1));
    return true;
  }

private:
  // Only a reference, so the Settings object must outlive the variable.
  Settings& m_Settings;
  VString m_Key;
};
}

// Loading

void Settings::Load(const char* programFolder, const char* userFolder)
{
  m_UserFolder = userFolder;
  ReadSettingsDefinition(VPathHelper::CombineDirAndFile(programFolder, kDefinitionFile).AsChar(), m_Options,
                         [this](const VString& warning) { AddWarning(warning); });
  // This must come first: the later steps look up the option of each dependency without checking
  // that it exists.
  DropUnknownDrivers();
  OrderDrivenOptions();

  // Options that a file has given a value. FollowDrivers leaves them alone.
  KeySet namedKeys;
  m_IsFirstStart = true;
  for (const char* name : {kMachineFile, kUserFile})
  {
    // The file in the program folder is read only if the user has none. An unreadable user file
    // counts as present, so it isn't replaced by the program's values either.
    if (LoadValues(VPathHelper::CombineDirAndFile(userFolder, name), namedKeys) ||
        LoadValues(VPathHelper::CombineDirAndFile(programFolder, name), namedKeys))
      m_IsFirstStart = false;
  }
  FollowDrivers(namedKeys);
  // Remembers what the user's file holds now. MergeWithUserFile compares with it later to tell
  // changes made here from changes made in the file.
  ReadValues(VPathHelper::CombineDirAndFile(userFolder, kUserFile), m_SavedValues);

  // The user's own values have to be kept before the priority file is read over them.
  for (auto& [key, option] : m_Options)
    option.valueWithoutOverrule = option.value;
  // Save writes unknown values back to the user's file, so those from the priority file are
  // dropped again.
  const ValueMap usersUnknownValues = m_UnknownValues;
  LoadValues(VPathHelper::CombineDirAndFile(programFolder, kPriorityFile), namedKeys);
  m_UnknownValues = usersUnknownValues;
  // A second pass, because the priority file may have changed an option that others depend on.
  // Those that merely followed it differ from their own value too and are marked as overruled
  // below.
  FollowDrivers(namedKeys);
  for (auto& [key, option] : m_Options)
    option.isOverruled = !(option.value == option.valueWithoutOverrule);

  m_AutoSave = true;
}

void Settings::DropUnknownDrivers()
{
  for (auto& entry : m_Options)
  {
    std::erase_if(entry.second.dependencies, [&](const Dependency& dependency) {
      const bool isKnown = m_Options.contains(dependency.key);
      if (!isKnown)
        AddWarning(
            FormatString("%s depends on \"%s\", which is no setting", entry.first.AsChar(), dependency.key.AsChar()));
      return !isKnown;
    });
  }
}

// Sorts the options with dependencies, so that each comes after the options that it depends on. If options depend on
// each other in a circle, their dependencies are removed.
void Settings::OrderDrivenOptions()
{
  KeySet waitingKeys;
  for (const auto& [key, option] : m_Options)
  {
    if (!option.dependencies.empty())
      waitingKeys.insert(key);
  }

  // Each round takes the options that depend on no waiting option. If B depends on A and C on B,
  // the first round takes B and the second C.
  for (int step = 0; step < kMaxDriverSteps && !waitingKeys.empty(); ++step)
  {
    const size_t first = m_DrivenKeys.size();
    const auto waits = [&](const Dependency& dependency) { return waitingKeys.contains(dependency.key); };
    std::ranges::copy_if(waitingKeys, std::back_inserter(m_DrivenKeys), [&](const VString& key) {
      return std::ranges::none_of(m_Options.find(key)->second.dependencies, waits);
    });
    // The keys are erased only after the scan, because the scan runs over the same set.
    for (size_t i = first; i < m_DrivenKeys.size(); ++i)
      waitingKeys.erase(m_DrivenKeys[i]);
  }

  // Options that merely depend on a ring are left over too and lose their dependencies as well.
  for (const VString& key : waitingKeys)
  {
    AddWarning(FormatString("%s is driven in a ring or over too many steps; it stands alone now", key.AsChar()));
    m_Options.find(key)->second.dependencies.clear();
  }
}

// Returns false if there is no such file.
bool Settings::LoadValues(const VString& path, KeySet& namedKeys)
{
  const auto setValue = [&](std::string_view key, std::string_view value) {
    const auto found = m_Options.find(key);
    if (found == m_Options.end())
    {
      // Keeps values without an option, so that Save doesn't lose them.
      m_UnknownValues[key] = value;
      return;
    }
    // Assigned without Store, so that loading doesn't mark the option as changed.
    found->second.value = value;
    namedKeys.insert(found->first);
  };
  const KeyValueResult result =
      ReadKeyValueFile(path.AsChar(), {setValue, [this](const VString& warning) { AddWarning(warning); }});
  // SaveFile refuses to replace these files, whose content would otherwise be lost.
  if (result == KeyValueResult::Unreadable)
    m_UnreadablePaths.push_back(path);
  return result != KeyValueResult::Missing;
}

// Goes through the options in the order of m_DrivenKeys, so a value that has just been derived
// already counts for the options that depend on it.
void Settings::FollowDrivers(const KeySet& namedKeys)
{
  for (const VString& key : m_DrivenKeys)
  {
    if (namedKeys.contains(key))
      continue;
    Option& option = m_Options.find(key)->second;
    option.value = GetStartValue(option, GetValue);
  }
}

void Settings::AddWarning(const VString& text)
{
  // Further warnings are dropped, so a badly damaged file can't flood the log.
  if (m_Warnings.size() < kMaxWarnings)
    m_Warnings.push_back(text);
}

void Settings::ReportWarnings()
{
  for (const VString& warning : m_Warnings)
    VisError_cl::Warning("Settings: %s", warning.AsChar());
  m_Warnings.clear();
}

// Call this after Load, because only options that exist by then get a variable.
void Settings::RegisterConsoleVariables()
{
  for (const auto& [key, option] : m_Options)
    new SettingVariable(*this, key);
}

// Saving

// Writes only values that differ from their defaults. All others can follow their dependencies and the defaults of
// newer versions.
bool Settings::Save()
{
  V_ASSERT_MAIN_THREAD();
  std::string machineText;
  ValueMap userValues = m_UnknownValues;
  for (const auto& [key, option] : m_Options)
  {
    const VString& value = GetOwnValue(option);
    // Both sides use the own values. If the preset asks for "2", a "2" isn't written but a "1" is,
    // even if "1" is the default.
    if (value == GetStartValue(option, GetOwnValue))
      continue;
    if (option.flags.contains(kMachineFlag))
      AppendLine(machineText, key, value);
    else
      userValues[key] = value;
  }
  std::string userText;
  for (const auto& [key, value] : MergeWithUserFile(userValues))
    AppendLine(userText, key, value);

  const bool isMachineSaved = SaveFile(kMachineFile, machineText);
  const bool isUserSaved = SaveFile(kUserFile, userText);
  CloudFiles::Write(kUserFile, userText);
  // After a failed write the old values stay, since they still describe the file.
  if (isUserSaved)
    m_SavedValues = userValues;
  return isMachineSaved && isUserSaved;
}

// Returns the values in the file, with those replaced that have changed here.
Settings::ValueMap Settings::MergeWithUserFile(const ValueMap& values) const
{
  ValueMap merged;
  // Without a readable file there is nothing to merge with.
  if (!ReadValues(VPathHelper::CombineDirAndFile(m_UserFolder, kUserFile), merged))
    return values;
  for (const auto& [key, value] : m_SavedValues)
  {
    // The option has returned to its start value, so its old line must go.
    if (!values.contains(key))
      merged.erase(key);
  }
  for (const auto& [key, value] : values)
  {
    // If 1 was saved and is still set here, a 2 in the file survives; if 3 is set here, 3 replaces
    // it.
    if (const auto saved = m_SavedValues.find(key); saved == m_SavedValues.end() || !(saved->second == value))
      merged[key] = value;
  }
  return merged;
}

bool Settings::SaveFile(const char* name, std::string_view text) const
{
  const VString path = VPathHelper::CombineDirAndFile(m_UserFolder, name);
  if (std::ranges::find(m_UnreadablePaths, path) != m_UnreadablePaths.end())
    return false;
  const bool isSaved = VReplaceFile(path.AsChar(), text);
  if (!isSaved)
    VisError_cl::Warning("Settings::Save: couldn't write %s; it stays as it was", path.AsChar());
  return isSaved;
}

// Reading

const VString& Settings::GetString(std::string_view key) const
{
  // Static, so that the returned reference stays valid for missing keys too.
  static const VString empty;
  const auto found = m_Options.find(key);
  return found == m_Options.end() ? empty : found->second.value;
}

int Settings::GetInt(std::string_view key) const
{
  const long value = strtol(GetString(key).AsChar(), nullptr, 10);
  // A long can be wider than an int, so 3000000000 becomes INT_MAX instead of wrapping round.
  return static_cast<int>(std::clamp<long>(value, INT_MIN, INT_MAX));
}

float Settings::GetFloat(std::string_view key) const
{
  return strtof(GetString(key).AsChar(), nullptr);
}

bool Settings::GetBool(std::string_view key) const
{
  const VString& value = GetString(key);
  return value.EqualsI("true") || value.EqualsI("1") || value.EqualsI("on") || value.EqualsI("yes");
}

VString Settings::ReadSavedString(std::string_view key) const
{
  ValueMap values;
  ReadValues(VPathHelper::CombineDirAndFile(m_UserFolder, kUserFile), values);
  // The index operator adds an empty text if the file lacks the key.
  return values[key];
}

// Writing

bool Settings::Set(std::string_view key, std::string_view value)
{
  if (!Change(key, value))
    return false;
  // A failed write doesn't affect the result, which only tells that the value changed.
  if (m_AutoSave)
    Save();
  return true;
}

bool Settings::SetInt(std::string_view key, int value)
{
  return Set(key, FormatString("%i", value));
}

bool Settings::SetFloat(std::string_view key, float value)
{
  // Gives six decimals, and values are compared as texts: "0.100000" counts as a change from
  // "0.1".
  return Set(key, FormatString("%f", static_cast<double>(value)));
}

bool Settings::Change(std::string_view key, std::string_view value)
{
  const auto found = m_Options.find(key);
  if (found == m_Options.end() || key.starts_with("//"))
    return false;
  if (!Store(found->second, MakeLineValue(value)))
    return false;

  KeySet changedKeys{found->first};
  // Must run before ApplyDrivers, so that options depending on the preset are judged by its new
  // value.
  LeavePreset(found->second, changedKeys);
  ApplyDrivers(changedKeys);
  NotifyChanged(changedKeys);
  return true;
}

// Sets the preset to "custom" if the option was given another value than the preset requires.
void Settings::LeavePreset(const Option& option, KeySet& changedKeys)
{
  const auto preset = m_Options.find(kPresetKey);
  const auto contradicts = [&](const Dependency& dependency) {
    // The preset is only accessed if a dependency names it, and DropUnknownDrivers has made sure
    // that it exists then.
    return dependency.key == kPresetKey && dependency.is == preset->second.value && !(dependency.value == option.value);
  };
  if (std::ranges::any_of(option.dependencies, contradicts) && Store(preset->second, kCustomPreset))
    changedKeys.insert(preset->first);
}

void Settings::ApplyDrivers(KeySet& changedKeys)
{
  const auto hasChanged = [&](const Dependency& dependency) { return changedKeys.contains(dependency.key); };
  for (const VString& key : m_DrivenKeys)
  {
    Option& option = m_Options.find(key)->second;
    const VString* value = GetAskedValue(option, GetValue);
    // An option keeps its value if no dependency matches or none of its drivers changed. Otherwise
    // a choice of the user would be overwritten by unrelated changes.
    if (!value || std::ranges::none_of(option.dependencies, hasChanged))
      continue;
    // Set even if the current value is already the same, because an overruled option would
    // otherwise save its former value.
    option.valueWithoutOverrule = *value;
    if (Store(option, *value))
      changedKeys.insert(key);
  }
}

// Runs after all values are updated, so a listener never sees a half-applied preset.
void Settings::NotifyChanged(const KeySet& changedKeys) const
{
  if (m_OnChanged)
    std::ranges::for_each(changedKeys, m_OnChanged);
}

const VString* Settings::GetAskedValue(const Option& option, ValueOf valueOf) const
{
  // The first match wins, so the order of the dependencies matters. The result points into the
  // option and is valid while its dependencies stay unchanged.
  for (const Dependency& dependency : option.dependencies)
  {
    if (valueOf(m_Options.find(dependency.key)->second) == dependency.is)
      return &dependency.value;
  }
  return nullptr;
}

const VString& Settings::GetStartValue(const Option& option, ValueOf valueOf) const
{
  const VString* asked = GetAskedValue(option, valueOf);
  return asked ? *asked : option.defaultValue;
}

// Copies for option dialogs

std::unique_ptr<Settings> Settings::Clone(const Settings& source)
{
  // The folders, m_AutoSave and m_OnChanged aren't copied, so changes in a dialog's copy neither
  // save nor notify.
  auto copy = std::make_unique<Settings>();
  copy->m_Options = source.m_Options;
  copy->m_DrivenKeys = source.m_DrivenKeys;
  return copy;
}

std::vector<VString> Settings::GetFlaggedKeys(const Settings& settings)
{
  std::vector<VString> keys;
  for (const auto& [key, option] : settings.m_Options)
  {
    // "Flagged" means this mark, not the texts in option.flags.
    if (option.isChanged)
      keys.push_back(key);
  }
  return keys;
}

bool Settings::AnyFlaggedOptionAccepts(std::string_view flag, const Settings& settings)
{
  return std::ranges::any_of(settings.m_Options, [flag](const auto& entry) {
    return entry.second.isChanged && entry.second.flags.contains(flag);
  });
}

int Settings::CopyFlaggedValuesTo(const Settings& source, Settings& target)
{
  const std::vector<VString> keys = GetFlaggedKeys(source);
  const auto differs = [&](const VString& key) {
    const auto found = target.m_Options.find(key);
    return found != target.m_Options.end() && !(found->second.value == source.GetString(key));
  };
  // Counted before copying, because afterwards the values no longer differ. Dependent options that
  // change along aren't included.
  const auto changedCount = std::ranges::count_if(keys, differs);

  for (const VString& key : keys)
    target.Change(key, source.GetString(key));
  // Set some values again, because an option that comes later may have overwritten an option that depends on it.
  KeySet restoredKeys;
  for (const VString& key : keys)
  {
    // Store instead of Change, so that restoring a value doesn't set off the dependencies again.
    if (differs(key) && Store(target.m_Options.find(key)->second, source.GetString(key)))
      restoredKeys.insert(key);
  }
  target.NotifyChanged(restoredKeys);

  // Change doesn't save, so the whole batch is written once.
  if (changedCount > 0 && target.m_AutoSave)
    target.Save();
  return static_cast<int>(changedCount);
}

void Settings::CopyFlagsFrom(Settings& target, const Settings& source)
{
  for (auto& [key, option] : target.m_Options)
  {
    const auto found = source.m_Options.find(key);
    // Options that the source lacks keep their mark.
    if (found != source.m_Options.end())
      option.isChanged = found->second.isChanged;
  }
}
