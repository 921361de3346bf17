/*
 * Runs CheckDefinitions on a small set of definition files that agree with each other, then once
 * more for each single misspelling. Each round writes the files to a folder of its own and expects
 * either no error or exactly one that names the file, the line and the wrong word.
 */
#include "Engine/Base/Files/Files.h"
#include "Tools/Levels/DefinitionCheck.h"
#include "tests/Support/HeardErrors.h"
#include "tests/Support/TempFolder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

// These files have no faults. Each case damages one of them.
TEST(DefinitionCheckTest, NamesEachNameThatLeadsNowhere)
{
  const std::map<std::string, std::string> files = {
      {"instant_kills.csv", "name,kind,direction\nchoke,Kill,BACK"},
      {"skills.xml", "<skills><veil icon='veil' slot='1' info='cost'/>\n<dart depends='veil' slot='2'/></skills>"},
      {"CameraManager/CameraModes.xml", ""},
      {"campaign.xml",
       "<campaign><level id='a' map='Museum'/>\n<level id='a' map='Museum' unlockedBy='a'/></campaign>"},
      {"materialsvael.xml", "<materials><material prefix='oak'>\n<specular/></material></materials>"},
      {"texts_common.csv", "ui_skills_veil,Veil\nui_skillmenu_info_cost,Cost\nui_scene_a_name,A"},
      {"Museum.xml", "<Scene/>"},
  };
  std::string modes = "<CameraModes>";
  for (int id = 1; id <= 15; ++id)
    modes += "<Mode type='Orbit' enum='" + std::to_string(id) + "'/>";
  const struct
  {
    const char* file;
    const char* name;
    const char* misspelt;
    const char* fault;  // "" if there is none
  } cases[] = {
      {"skills.xml", "", "", ""},
      {"instant_kills.csv", "choke", "chokes", "instant_kills.csv:2: no level has the cutscene 'chokes'"},
      {"skills.xml", "depends='veil'", "depends='viel'",
       "skills.xml:2: depends names the gift 'viel', which isn't there"},
      {"skills.xml", "slot='2'", "slot='1'", "skills.xml:2: slot 1 is that of another gift"},
      {"CameraManager/CameraModes.xml", "Orbit", "Orbti", "CameraModes.xml:1: there is no type of camera 'Orbti'"},
      {"CameraManager/CameraModes.xml", "'14'", "'41'", "CameraModes.xml:1: mode 14 is missing"},
      {"campaign.xml", "unlockedBy='a'", "unlockedBy='b'", "campaign.xml:2: unlockedBy names the level 'b'"},
      {"campaign.xml", "map='Museum'", "map='Musuem'", "campaign.xml:1: there is no level 'Musuem'"},
      {"materialsvael.xml", "specular", "speculer", "materialsvael.xml:2: materials know nothing of 'speculer'"},
  };
  for (const auto& test : cases)
  {
    TempFolder folder;
    for (const auto& [name, content] : files)
    {
      std::string text = content.empty() ? modes + "</CameraModes>" : content;
      if (name == test.file && *test.name)
        text.replace(text.find(test.name), std::string(test.name).size(), test.misspelt);
      folder.Write(name, text);
    }
    Vision::File.AddDataDirectory(folder.GetPath());
    const HeardErrors errors;
    // The cutscene's name is the prefix InstantKill_ and the name in the table, so 'choke' is
    // found and 'chokes' isn't.
    CheckDefinitions({"InstantKill_choke"});
    // Taken out before the folder is deleted, so that the next round reads its own files.
    Vision::File.RemoveDataDirectory(folder.GetPath());
    const VString heard = errors.GetTexts().empty() ? VString() : errors.GetTexts().front();
    // An empty fault is contained in any text; for that case the count below does the checking.
    EXPECT_THAT(heard.AsChar(), testing::HasSubstr(test.fault));
    EXPECT_EQ(errors.GetTexts().size(), *test.fault ? 1u : 0u) << test.misspelt;
  }
}
