#pragma once

#include "Engine/Base/VString.h"

#include <functional>
#include <map>
#include <memory>
#include <set>
#include <vector>

// The settings store: dotted keys with string values. "config_definition.xml" defines the keys, their defaults and
// their flags; the value files hold only what differs. Main thread only.
class Settings
{
public:
  struct Dependency
  {
    VString key;    // while this option
    VString is;     // has this value,
    VString value;  // the dependent option takes this one
  };
  struct Option
  {
    VString value;
    VString defaultValue;
    std::set<VString> flags;
    bool isChanged = false;                // used by the option dialogs
    std::vector<Dependency> dependencies;  // the first matching one applies
    bool isOverruled = false;              // its value comes from "priority-config.cfg"
    VString valueWithoutOverrule;          // the value that is saved instead
  };
  struct KeyLess
  {
    using is_transparent = void;
    bool operator()(std::string_view left, std::string_view right) const { return left < right; }
  };
  using OptionMap = std::map<VString, Option, KeyLess>;  // in key order

  // Loads "machine-config.cfg" and "config.cfg" (from the user folder, else from the program's), then
  // "priority-config.cfg"; later files win. The program folder must be mounted. From then on every change is saved.
  void Load(const char* programFolder, const char* userFolder);
  bool IsFirstStart() const { return m_IsFirstStart; }  // Load has found no value file
  void ReportWarnings();            // prints the warnings of Load, which runs before the log is open
  void RegisterConsoleVariables();  // "cfg." + key
  bool Save();                      // each file is replaced atomically

  // A missing key gives "", 0, 0.0 and false.
  const VString& GetString(std::string_view key) const;
  int GetInt(std::string_view key) const;
  float GetFloat(std::string_view key) const;
  bool GetBool(std::string_view key) const;  // "true", "1", "on", "yes"

  // Returns true if the value changed. Undefined keys are ignored. A change updates dependent options, raises
  // m_OnChanged and, while m_AutoSave is on, saves the files.
  bool Set(std::string_view key, std::string_view value);
  bool SetInt(std::string_view key, int value);
  bool SetFloat(std::string_view key, float value);
  std::function<void(const VString& key)> m_OnChanged;

  OptionMap& GetOptions() { return m_Options; }
  const OptionMap& GetOptions() const { return m_Options; }

  bool m_AutoSave = false;
  int m_AutoSaveHold = 0;  // open option dialogs; the last one to close saves

  // Copies for option dialogs
  static std::unique_ptr<Settings> Clone(const Settings& source);  // never writes a file
  static std::vector<VString> GetFlaggedKeys(const Settings& settings);
  static bool AnyFlaggedOptionAccepts(std::string_view flag, const Settings& settings);
  static int CopyFlaggedValuesTo(const Settings& source, Settings& target);  // returns the number of values changed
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
  bool SaveFile(const char* name, std::string_view text) const;

  // Changes
  bool Change(std::string_view key, std::string_view value);
  void LeavePreset(const Option& option, KeySet& changedKeys);
  void ApplyDrivers(KeySet& changedKeys);
  void NotifyChanged(const KeySet& changedKeys) const;

  // Selects whether dependencies are evaluated on the effective values or on the saved ones.
  using ValueOf = const VString& (*)(const Option& option);
  // The value that its dependencies select, or null.
  const VString* GetAskedValue(const Option& option, ValueOf valueOf) const;
  const VString& GetStartValue(const Option& option, ValueOf valueOf) const;  // its value if no file sets it

  OptionMap m_Options;
  std::vector<VString> m_DrivenKeys;  // the options with dependencies, in topological order
  ValueMap m_UnknownValues;           // keys missing from the definition; saved back unchanged
  std::vector<VString> m_Warnings;
  VString m_UserFolder;
  bool m_IsFirstStart = false;
  std::vector<VString> m_UnreadablePaths;  // never overwritten
};
