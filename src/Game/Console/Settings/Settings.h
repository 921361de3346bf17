#pragma once

#include "Engine/Base/VString.h"

#include <functional>
#include <map>
#include <memory>
#include <set>
#include <vector>

// The program's settings: dotted keys with texts as values. "config_definition.xml" says which keys there are, with
// their start values and flags; the value files hold what differs. Main thread only.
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
    bool isChanged = false;                // the mark that option dialogs use
    std::vector<Dependency> dependencies;  // the first that holds counts
    bool isOverruled = false;              // its value comes from "priority-config.cfg"
    VString valueWithoutOverrule;          // what is written to the files instead
  };
  struct KeyLess
  {
    using is_transparent = void;
    bool operator()(std::string_view left, std::string_view right) const { return left < right; }
  };
  using OptionMap = std::map<VString, Option, KeyLess>;  // in key order

  // Values come from "machine-config.cfg", "config.cfg" (in the user folder, else in the program's) and
  // "priority-config.cfg"; later ones win. The program folder must be a data directory. Then every change is saved.
  void Load(const char* programFolder, const char* userFolder);
  bool IsFirstStart() const { return m_IsFirstStart; }  // Load has found no value file
  void ReportWarnings();                                // of Load, which runs before there is a log
  void RegisterConsoleVariables();                      // "cfg." + key
  bool Save();                                          // every file is replaced whole or not at all

  // A missing key gives "", 0, 0.0 and false.
  const VString& GetString(std::string_view key) const;
  int GetInt(std::string_view key) const;
  float GetFloat(std::string_view key) const;
  bool GetBool(std::string_view key) const;  // "true", "1", "on", "yes"

  // True when the value changed. Keys that the definition lacks are ignored. A change reaches the options that depend
  // on this one, then m_OnChanged, then, while m_AutoSave is on, the files.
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
  static int CopyFlaggedValuesTo(const Settings& source, Settings& target);  // how many changed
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

  // What drivers ask for, by their values in force or by those that are saved.
  using ValueOf = const VString& (*)(const Option& option);
  const VString* GetAskedValue(const Option& option, ValueOf valueOf) const;  // null when none asks
  const VString& GetStartValue(const Option& option, ValueOf valueOf) const;  // when no value file names the option

  OptionMap m_Options;
  std::vector<VString> m_DrivenKeys;  // options with dependencies; each stands behind those that it depends on
  ValueMap m_UnknownValues;           // of a newer version, or of a damaged definition; saved as they came
  std::vector<VString> m_Warnings;
  VString m_UserFolder;
  bool m_IsFirstStart = false;
  std::vector<VString> m_UnreadablePaths;  // never overwritten
};
