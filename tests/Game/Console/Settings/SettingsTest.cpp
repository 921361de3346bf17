/*
 * Checks how settings are read from a program folder and a user folder, how options drive one
 * another, and what is saved, copied and reported. The first fixture writes a small definition
 * into a temporary program folder. Each Load builds a fresh Settings from both folders, so loading
 * again after a Set shows what really reached the disc. The second fixture loads the definition
 * beside the test program and compares it with its own presets and with the names used in the
 * game's code.
 */
#include "Engine/Base/Files/Files.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/Settings/Settings.h"
#include "tests/Support/HeardErrors.h"
#include "tests/Support/TempFolder.h"

#include <fstream>
#include <regex>
#include <set>

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace
{
// Driving has two levels: Graphics.Preset drives Blur and Shadow.Amount, and Amount alone drives
// AMaximum. At high, Amount becomes high and AMaximum follows with 4; at medium no rule matches
// and the defaults stay. Flags come down from the groups, so Graphics options carry machine and
// are saved to machine-config.cfg.
constexpr const char* kDefinition = R"(
<settings>
  <option name="Debug" default="false"/>
  <option name="Volume" default="0.5"/>
  <group name="Graphics" flags_add="machine, req_reinit_rendering">
    <option name="Preset" default="medium" flags_remove="req_reinit_rendering"/>
    <option name="Blur" default="medium">
      <when key="Graphics.Preset" is="low" value="off"/>
      <when key="Graphics.Preset" is="high" value="high"/>
    </option>
    <group name="Shadow" flags_add="slow">
      <option name="Amount" default="medium">
        <when key="Graphics.Preset" is="low" value="none"/>
        <when key="Graphics.Preset" is="high" value="high"/>
      </option>
      <option name="AMaximum" default="2">
        <when key="Graphics.Shadow.Amount" is="none" value="0"/>
        <when key="Graphics.Shadow.Amount" is="high" value="4"/>
      </option>
    </group>
  </group>
</settings>)";

class SettingsTest : public testing::Test
{
protected:
  SettingsTest()
  {
    m_Program.Write("config_definition.xml", kDefinition);
    Vision::File.AddDataDirectory(m_Program.GetPath(), true);
  }
  ~SettingsTest() override { Vision::File.RemoveDataDirectory(m_Program.GetPath()); }

  // Starts from the files alone, so a change made through an earlier Settings is visible here only
  // if it was saved.
  std::unique_ptr<Settings> Load() const
  {
    auto settings = std::make_unique<Settings>();
    settings->Load(m_Program.GetPath(), m_User.GetPath());
    return settings;
  }

  // The Settings keeps the damage found while loading until ReportWarnings, so it can be heard
  // here although HeardErrors is created after Load. The result is empty if there was no warning.
  static std::string GetWarnings(Settings& settings)
  {
    const HeardErrors errors;
    settings.ReportWarnings();
    std::string warnings;
    for (const VString& text : errors.GetTexts())
      warnings.append(text.View()).append("\n");
    return warnings;
  }

  // Returns the graphics options as text: preset, blur, shadow amount, shadow maximum.
  static std::string GetGraphics(const Settings& settings)
  {
    std::string text;
    for (const char* key : {"Graphics.Preset", "Graphics.Blur", "Graphics.Shadow.Amount", "Graphics.Shadow.AMaximum"})
      text.append(settings.GetString(key).View()).append(" ");
    return text;
  }

  TempFolder m_Program;
  TempFolder m_User;
};
}

TEST_F(SettingsTest, ReadsTextsAsNumbersAndSwitches)
{
  // Numbers are read from the start of the text as far as they go: -2.5x gives -2 and -2.5, and
  // Yes gives 0. An int that is too large is held at 2147483647. Yes and ON count as true whatever
  // their case, but 2 does not.
  const struct
  {
    const char* text;
    int asInt;
    float asFloat;
    bool asBool;
  } kCases[] = {
      {"1", 1, 1.0f, true},  {"-2.5x", -2, -2.5f, false}, {"Yes", 0, 0.0f, true},
      {"ON", 0, 0.0f, true}, {"true", 0, 0.0f, true},     {"", 0, 0.0f, false},
      {"2", 2, 2.0f, false}, {"off", 0, 0.0f, false},     {"99999999999", 2147483647, 99999999999.0f, false},
  };
  const std::unique_ptr<Settings> settings = Load();
  for (const auto& row : kCases)
  {
    settings->Set("Volume", row.text);
    EXPECT_EQ(settings->GetInt("Volume"), row.asInt) << row.text;
    EXPECT_EQ(settings->GetFloat("Volume"), row.asFloat) << row.text;
    EXPECT_EQ(settings->GetBool("Volume"), row.asBool) << row.text;
  }
  EXPECT_EQ(settings->GetString("Missing"), "");
  EXPECT_EQ(settings->GetFloat("Missing"), 0.0f);
}

TEST_F(SettingsTest, LaterFilesWinAndTheUsersOwnHideTheProgramsOnes)
{
  m_Program.Write("config.cfg", "Volume=0.1\nDebug=true\n");
  EXPECT_EQ(Load()->GetString("Volume"), "0.1");

  // The program's config.cfg still wins over this Volume, because it is read after
  // machine-config.cfg. In the second line only the first equals sign splits, the blanks and the
  // carriage return around the value go, and the # and ; inside it stay.
  m_User.Write("machine-config.cfg", "Volume=0.2\nGraphics.Blur = a#b=c;d \r\n");
  EXPECT_EQ(Load()->GetString("Volume"), "0.1");
  // The user's config.cfg replaces the program's one as a whole and isn't merged with it, so
  // Debug=true from the program is gone. The byte order mark must not become part of the first
  // key, and the unknown key gives no warning.
  m_User.Write("config.cfg", "\xEF\xBB\xBFVolume=0.3\n#Debug=true\n//Debug=true\nUnknown=1");
  const std::unique_ptr<Settings> settings = Load();
  EXPECT_EQ(settings->GetString("Volume"), "0.3");
  EXPECT_EQ(settings->GetString("Graphics.Blur"), "a#b=c;d");
  EXPECT_FALSE(settings->GetBool("Debug"));
  EXPECT_THAT(Settings::GetFlaggedKeys(*settings), ElementsAre());
  EXPECT_EQ(GetWarnings(*settings), "");

  m_Program.Write("priority-config.cfg", "Volume=0.4");
  EXPECT_EQ(Load()->GetString("Volume"), "0.4");
}

TEST_F(SettingsTest, APresetDrivesItsOptionsUntilOneIsSetByHand)
{
  std::unique_ptr<Settings> settings = Load();
  EXPECT_TRUE(settings->Set("Graphics.Preset", "high"));
  EXPECT_EQ(GetGraphics(*settings), "high high high 4 ");
  EXPECT_THAT(Settings::GetFlaggedKeys(*settings),
              ElementsAre("Graphics.Blur", "Graphics.Preset", "Graphics.Shadow.AMaximum", "Graphics.Shadow.Amount"));
  EXPECT_FALSE(settings->Set("Graphics.Preset", "high"));

  settings->Set("Graphics.Shadow.AMaximum", "3");  // the preset does not change this setting directly
  EXPECT_EQ(GetGraphics(*settings), "high high high 3 ");
  // Amount no longer has the value that high asks for, so the preset turns to custom. AMaximum
  // follows Amount to 0, which replaces the 3 set by hand.
  settings->Set("Graphics.Shadow.Amount", "none");
  EXPECT_EQ(GetGraphics(*settings), "custom high none 0 ");
  EXPECT_EQ(GetGraphics(*Load()), "custom high none 0 ");

  settings->Set("Graphics.Preset", "low");
  EXPECT_EQ(GetGraphics(*settings), "low off none 0 ");
  EXPECT_EQ(GetGraphics(*Load()), "low off none 0 ");
}

TEST_F(SettingsTest, OptionsThatNoFileNamesFollowTheirDrivers)
{
  // Blur is named in the file and keeps its off, while Amount and AMaximum are not and follow to
  // high and 4. Unlike after a Set, the deviating Blur doesn't turn the preset to custom.
  m_User.Write("machine-config.cfg", "Graphics.Preset=high\nGraphics.Blur=off\n");
  EXPECT_EQ(GetGraphics(*Load()), "high off high 4 ");
}

TEST_F(SettingsTest, PriorityValuesAreNeverSavedAsTheUsersOwn)
{
  m_User.Write("config.cfg", "Volume=0.3");
  // Besides Volume, this file changes options that it doesn't name, through the preset. Neither
  // may reach the user's files when the Set of Debug below saves.
  m_Program.Write("priority-config.cfg", "Volume=0.9\nGraphics.Preset=low\n");
  const std::unique_ptr<Settings> overruled = Load();
  EXPECT_EQ(GetGraphics(*overruled), "low off none 0 ");
  overruled->Set("Debug", "true");
  EXPECT_EQ(overruled->GetString("Volume"), "0.9");

  std::filesystem::remove(m_Program.GetPath("priority-config.cfg"));
  const std::unique_ptr<Settings> own = Load();
  EXPECT_EQ(own->GetString("Volume"), "0.3");
  EXPECT_EQ(GetGraphics(*own), "medium medium medium 2 ");
  EXPECT_TRUE(own->GetBool("Debug"));
}

TEST_F(SettingsTest, AChangeIsCompleteBeforeItIsToldAndSavedAfterwards)
{
  const std::unique_ptr<Settings> settings = Load();
  std::string heard;
  // Runs once for each changed key, after the driven values are in place and before anything is
  // written, so a listener never meets a half applied preset.
  settings->m_OnChanged = [&](const VString& key) {
    heard.append(key.View()).append(" ");
    EXPECT_EQ(GetGraphics(*settings), "low off none 0 ");
    EXPECT_FALSE(m_User.Exists("machine-config.cfg"));
  };
  settings->Set("Graphics.Preset", "low");
  EXPECT_EQ(heard, "Graphics.Blur Graphics.Preset Graphics.Shadow.AMaximum Graphics.Shadow.Amount ");
  EXPECT_THAT(m_User.Read("machine-config.cfg"), HasSubstr("Graphics.Preset=low\n"));
  EXPECT_THAT(m_User.Read("config.cfg"), Not(HasSubstr("Graphics")));

  // The handler expects that machine-config.cfg is missing, which would fail at the next change,
  // because the file has been saved by now.
  settings->m_OnChanged = nullptr;
  EXPECT_FALSE(settings->Set("Unknown", "1"));
  settings->m_AutoSave = false;
  settings->SetFloat("Volume", 0.25f);
  EXPECT_THAT(m_User.Read("config.cfg"), Not(HasSubstr("Volume")));
  EXPECT_TRUE(settings->Save());
  EXPECT_THAT(m_User.Read("config.cfg"), HasSubstr("Volume=0.250000\n"));
}

TEST_F(SettingsTest, AValueNeverBecomesAnotherLineOfTheFile)
{
  Load()->Set("Volume", "1\nDebug=true");
  EXPECT_FALSE(Load()->GetBool("Debug"));
  EXPECT_EQ(Load()->GetString("Volume"), "1 Debug=true");
}

TEST_F(SettingsTest, AFailedSaveIsReported)
{
  const std::unique_ptr<Settings> settings = Load();
  std::filesystem::remove_all(m_User.GetPath());
  const HeardErrors errors;
  EXPECT_FALSE(settings->Save());
  ASSERT_EQ(errors.GetTexts().size(), 2u);
  EXPECT_THAT(errors.GetTexts()[0].AsChar(), HasSubstr("machine-config.cfg"));
}

TEST_F(SettingsTest, SettingsOfANewerVersionSurvive)
{
  // The definition lacks Graphics.Rays, so no flag assigns it to the machine file and the save
  // puts it into config.cfg. The user's own value must survive there, not the one from the
  // priority file.
  m_User.Write("machine-config.cfg", "Graphics.Rays=many");
  m_Program.Write("priority-config.cfg", "Graphics.Rays=none\nOther=1");
  Load()->Set("Volume", "1");
  EXPECT_THAT(m_User.Read("config.cfg"), HasSubstr("Graphics.Rays=many\n"));
  EXPECT_THAT(m_User.Read("config.cfg"), Not(HasSubstr("Other")));
}

TEST_F(SettingsTest, TwoRunningGamesKeepWhatBothHaveChanged)
{
  m_User.Write("config.cfg", "Volume=0.3\n");
  const std::unique_ptr<Settings> first = Load(), second = Load();
  second->Set("Volume", "0.5");  // the default, so the line goes
  second->Set("Debug", "true");
  // At this point first still holds the old Volume 0.3 and Debug false. Its save may write only
  // what it changed itself, or it would undo what second has saved.
  first->Set("Graphics.Blur", "off");
  EXPECT_EQ(Load()->GetString("Volume"), "0.5");
  EXPECT_TRUE(Load()->GetBool("Debug"));

  first->Set("Debug", "on");
  EXPECT_EQ(Load()->GetString("Debug"), "on");
  EXPECT_EQ(Load()->GetString("Graphics.Blur"), "off");
}

// Tests what the option dialogs do: edit a copy, apply it, and restore the old values.
TEST_F(SettingsTest, CopiesCarryExactlyTheMarkedValues)
{
  const std::unique_ptr<Settings> settings = Load();
  const std::unique_ptr<Settings> backup = Settings::Clone(*settings);
  const std::unique_ptr<Settings> working = Settings::Clone(*settings);
  working->Set("Graphics.Preset", "high");
  working->Set("Graphics.Shadow.AMaximum", "1");  // comes before the setting that drives it, because keys are sorted
  working->Set("Graphics.Blur", "medium");
  EXPECT_FALSE(m_User.Exists("machine-config.cfg"));

  // Preset, Amount and AMaximum differ from the target, while Blur is medium on both sides and
  // isn't counted. Copying Amount must not drive AMaximum to 4, so that the 1 chosen by hand
  // arrives.
  EXPECT_EQ(Settings::CopyFlaggedValuesTo(*working, *settings), 3);
  EXPECT_EQ(GetGraphics(*settings), "custom medium high 1 ");
  EXPECT_EQ(GetGraphics(*Load()), "custom medium high 1 ");
  EXPECT_EQ(Settings::CopyFlaggedValuesTo(*working, *settings), 0);
  EXPECT_TRUE(Settings::AnyFlaggedOptionAccepts("req_reinit_rendering", *settings));
  EXPECT_TRUE(Settings::AnyFlaggedOptionAccepts("slow", *settings));
  EXPECT_FALSE(Settings::AnyFlaggedOptionAccepts("req_reinit_device", *settings));

  // The backup was cloned before the changes and has no marks of its own. It takes those of
  // settings, so that the copy back covers what was changed.
  Settings::CopyFlagsFrom(*backup, *settings);
  EXPECT_EQ(Settings::CopyFlaggedValuesTo(*backup, *settings), 3);
  EXPECT_EQ(GetGraphics(*settings), "medium medium medium 2 ");
}

TEST_F(SettingsTest, WhatIsDamagedIsReportedAndTheRestLoads)
{
  m_Program.Write("config_definition.xml", R"(<settings>
    <option name="A" default="1"/>
    <option default="no name"/>
    <option name="A" default="2"/>
    <surprise/>
    <option name="B"><when key="Nothing" is="" value=""/></option>
    <option name="Ring1" default="x"><when key="Ring2" is="x" value="y"/></option>
    <option name="Ring2" default="x"><when key="Ring1" is="x" value="y"/></option>
    <option name="C" default="3"/>
    <group name=)");
  // The length is given because the text contains a zero byte, at which the string would otherwise
  // end.
  m_User.Write("config.cfg", std::string("no value\nC=4\n\0\xFF\n", 17));
  const std::unique_ptr<Settings> settings = Load();
  EXPECT_EQ(settings->GetString("A"), "1");
  EXPECT_EQ(settings->GetString("C"), "4");
  settings->Set("Ring1", "z");
  settings->Set("Ring2", "z");
  EXPECT_EQ(settings->GetString("Ring1"), "z");

  const std::string warnings = GetWarnings(*settings);
  for (const char* part : {"config_definition.xml, line 3: ", "line 4: <option name=\"A\">", "line 5: <surprise",
                           "\"Nothing\"", "Ring1 ", "Ring2 ", "config.cfg, line 1: ", "config.cfg, line 3: "})
    EXPECT_THAT(warnings, HasSubstr(part));
}

TEST_F(SettingsTest, EverySettingIsAConsoleVariable)
{
  const std::unique_ptr<Settings> settings = Load();
  settings->RegisterConsoleVariables();
  ExecuteCommandLine("cfg.graphics.preset high; cfg.Volume \"\"");
  EXPECT_EQ(GetGraphics(*settings), "high high high 4 ");
  EXPECT_EQ(settings->GetString("Volume"), "");
  EXPECT_EQ(GetConsoleVariableValue("cfg.Graphics.Blur"), "high");
  DeleteAllConsoleRecords();
}

// Tests the settings file of the game.
class SettingsDefinitionTest : public testing::Test
{
protected:
  SettingsDefinitionTest()
  {
    const std::string program = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    Vision::File.AddDataDirectory(program.c_str());
    m_Settings.Load(program.c_str(), m_User.GetPath());
  }

  TempFolder m_User;
  Settings m_Settings;
};

TEST_F(SettingsDefinitionTest, StartValuesAreWhatTheStartPresetAsksFor)
{
  // If the rules for the default preset asked for anything but an option's own default, its value
  // after loading would differ from that default.
  for (const auto& [key, option] : m_Settings.GetOptions())
  {
    EXPECT_EQ(option.value, option.defaultValue) << key.AsChar();
    for (const Settings::Dependency& dependency : option.dependencies)
      EXPECT_FALSE(dependency.is.IsEmpty() || dependency.value.IsEmpty()) << key.AsChar();
  }

  m_Settings.Set("Graphics.Preset", "low");
  EXPECT_EQ(m_Settings.GetInt("Graphics.Shadow.ShadowUpperLimit"), 512);
  EXPECT_EQ(m_Settings.GetInt("Graphics.Shadow.DynamicMax"), 0);
  EXPECT_TRUE(m_Settings.GetBool("Graphics.Shadow.Enabled"));
}

// Finds misspelt names in the code, which would silently return an empty value.
TEST_F(SettingsDefinitionTest, HasEverySettingThatTheCodeNames)
{
  // Without the first letter, the pattern finds both Settings and settings. Its fourth group is
  // the key, so Settings().GetBool("Graphics.FXAA") yields Graphics.FXAA.
  const std::regex call(R"re(ettings(\(\))?(\.|->)[GS]et(String|Int|Float|Bool)?\("([^"]+)")re");
  std::set<std::string> names;
  for (const auto& file : std::filesystem::recursive_directory_iterator(VAEL_SOURCE "/src/Game"))
  {
    std::ifstream text(file.path());
    for (std::string line; std::getline(text, line);)
      if (std::smatch found; line.find("ettings") != line.npos && std::regex_search(line, found, call))
        names.insert(found[4]);
  }
  // Guards against a pattern or folder that yields nothing, since the loop below would then pass
  // without checking a name.
  EXPECT_TRUE(names.contains("Graphics.FXAA"));
  for (const std::string& name : names)
    EXPECT_TRUE(m_Settings.GetOptions().contains(name)) << name << " is missing in config_definition.xml";
}

TEST_F(SettingsTest, NeverWritesOverAFileThatItCouldNotRead)
{
  // Simulates a disc that isn't mounted with a broken link. Unlike missing permissions, this also stops root.
  const TempFolder disc;
  std::filesystem::create_symlink(std::string(disc.GetPath()) + "/kept.cfg",
                                  std::string(m_User.GetPath()) + "/config.cfg");
  const std::unique_ptr<Settings> settings = Load();
  EXPECT_THAT(GetWarnings(*settings), HasSubstr("config.cfg can't be read"));

  // The disc is back, so a save could now follow the link and replace the progress kept there.
  // Having failed to read the file, this Settings must go on refusing to write it.
  disc.Write("kept.cfg", "Campaign.Progress=far\n");
  settings->Set("Volume", "1");
  EXPECT_FALSE(settings->Save());
  EXPECT_EQ(disc.Read("kept.cfg"), "Campaign.Progress=far\n");
}
