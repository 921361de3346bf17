#pragma once

#include "Engine/Base/VString.h"

#include <functional>
#include <map>
#include <memory>
#include <set>
#include <vector>

// Stores settings as text values with dotted keys. "config_definition.xml" defines the keys, their defaults and their
// flags. The value files only contain values that differ from the defaults. Main thread only.
class Settings
{
public:
  struct Dependency
  {
    VString key;    // if this option ...
    VString is;     // ... has this value,
    VString value;  // the dependent option gets this value
  };
  struct Option
  {
    VString value;
    VString defaultValue;
    std::set<VString> flags;
    bool isChanged = false;                // used by the option dialogs
    std::vector<Dependency> dependencies;  // only the first matching one is applied
    bool isOverruled = false;              // the value comes from "priority-config.cfg"
    VString valueWithoutOverrule;          // value to save instead of an overruled one
  };
  struct KeyLess
  {
    using is_transparent = void;
    bool operator()(std::string_view left, std::string_view right) const { return left < right; }
  };
  using OptionMap = std::map<VString, Option, KeyLess>;  // sorted by key

  // Loads "machine-config.cfg" and "config.cfg" from the user folder or, if they are not there, from the program's
  // folder, and then "priority-config.cfg". Values of later files replace earlier ones. The program folder must be
  // mounted. After this call, every change is saved.
  void Load(const char* programFolder, const char* userFolder);
  bool IsFirstStart() const { return m_IsFirstStart; }  // true if Load has found no value file
  void ReportWarnings();            // prints the warnings of Load, which is called before the log is open
  void RegisterConsoleVariables();  // the variables' names are "cfg." + key
  // Replaces each file atomically. Keeps what another running game has saved in "config.cfg" since, unless it was
  // changed here, too.
  bool Save();

  // For a missing key, these functions return "", 0, 0.0 and false.
  const VString& GetString(std::string_view key) const;
  int GetInt(std::string_view key) const;
  float GetFloat(std::string_view key) const;
  bool GetBool(std::string_view key) const;             // true for "true", "1", "on" and "yes"
  VString ReadSavedString(std::string_view key) const;  // from "config.cfg", which another game may have changed

  // Returns true if the value has changed. Undefined keys are ignored. A change updates dependent options, calls
  // m_OnChanged and, if m_AutoSave is on, saves the files.
  bool Set(std::string_view key, std::string_view value);
  bool SetInt(std::string_view key, int value);
  bool SetFloat(std::string_view key, float value);
  std::function<void(const VString& key)> m_OnChanged;

  OptionMap& GetOptions() { return m_Options; }
  const OptionMap& GetOptions() const { return m_Options; }

  bool m_AutoSave = false;
  int m_AutoSaveHold = 0;  // number of open option dialogs; settings are saved when the last one closes

  // Copies for option dialogs
  static std::unique_ptr<Settings> Clone(const Settings& source);  // the copy never writes a file
  static std::vector<VString> GetFlaggedKeys(const Settings& settings);
  static bool AnyFlaggedOptionAccepts(std::string_view flag, const Settings& settings);
  static int CopyFlaggedValuesTo(const Settings& source, Settings& target);  // returns the number of changed values
  static void CopyFlagsFrom(Settings& target, const Settings& source);

private:
  using KeySet = std::set<VString, KeyLess>;
  using ValueMap = std::map<VString, VString>;

  // Loading
  void DropUnknownDrivers();
  void OrderDrivenOptions();
  bool LoadValues(const VString& path, KeySet& namedKeys);
  void FollowDrivers(const KeySet& namedKeys);
  void AddWarning(const VString& text);
  ValueMap MergeWithUserFile(const ValueMap& values) const;
  bool SaveFile(const char* name, std::string_view text) const;

  // Changes
  bool Change(std::string_view key, std::string_view value);
  void LeavePreset(const Option& option, KeySet& changedKeys);
  void ApplyDrivers(KeySet& changedKeys);
  void NotifyChanged(const KeySet& changedKeys) const;

  // Selects whether dependencies are tested with the current values or with those that are saved.
  using ValueOf = const VString& (*)(const Option& option);
  // Returns the value that the option's dependencies require, or null.
  const VString* GetAskedValue(const Option& option, ValueOf valueOf) const;
  // Value of the option if no file contains it.
  const VString& GetStartValue(const Option& option, ValueOf valueOf) const;

  OptionMap m_Options;
  // Options with dependencies, sorted so that each comes after the options that it depends on.
  std::vector<VString> m_DrivenKeys;
  ValueMap m_UnknownValues;  // keys that are not defined; saved again unchanged
  ValueMap m_SavedValues;    // what this game has last read from "config.cfg", or written to it
  std::vector<VString> m_Warnings;
  VString m_UserFolder;
  bool m_IsFirstStart = false;
  std::vector<VString> m_UnreadablePaths;  // files that can't be read are never overwritten
};
