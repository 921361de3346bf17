#pragma once

#include "Engine/Base/VString.h"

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
    bool isChanged = false;  // the mark that option dialogs use
    std::vector<Dependency> dependencies;
    bool isOverruled = false;      // its value comes from "priority-config.cfg"
    VString valueWithoutOverrule;  // what is written to the files instead
  };
  using OptionMap = std::map<VString, Option>;  // in key order

  Settings() = default;
  ~Settings();
  Settings(const Settings&) = delete;
  Settings& operator=(const Settings&) = delete;

  void Load(const char* programFolder, const char* userFolder);
  bool Save();  // every file is replaced whole or not at all

  // A missing key gives "", 0, 0.0 and false.
  const VString& GetString(std::string_view key) const;
  int GetInt(std::string_view key) const;
  float GetFloat(std::string_view key) const;
  bool GetBool(std::string_view key) const;  // "true", "1", "on", "yes"

  // True when the value changed. Keys that the definition lacks are ignored. Writes the files when m_AutoSave is on.
  bool Set(std::string_view key, std::string_view value);
  bool SetInt(std::string_view key, int value);
  bool SetFloat(std::string_view key, float value);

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
  OptionMap m_Options;
  VString m_ProgramFolder;
  VString m_UserFolder;
};
