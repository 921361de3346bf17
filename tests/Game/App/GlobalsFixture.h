/*
 * Supplies two temporary folders, one for the program and one for the user, and builds the globals
 * from them. The constructor writes the definition of the settings, which Start loads together
 * with the user's configuration. Vision::File is shared by the whole process, so the destructor
 * takes the data directories out again.
 */
#pragma once

#include "Engine/Base/Files/Files.h"
#include "Game/App/GameGlobals.h"
#include "Game/Console/Settings/Settings.h"
#include "tests/Support/TempFolder.h"

#include <gtest/gtest.h>

// Starts the game's globals with a small program folder, which a test can fill before.
class GlobalsTest : public testing::Test
{
protected:
  GlobalsTest()
  {
    m_Program.Write("config_definition.xml", R"(<settings>
      <option name="Debug" default="false"/>
      <group name="Campaign"><option name="Progress" default=""/></group>
      <group name="Gameplay"><option name="difficulty" default="normal"/></group>
      <group name="Misc"><option name="Locale" default="en"/></group>
    </settings>)");
    Vision::File.SetExecutableDirectory(m_Program.GetPath());
  }
  ~GlobalsTest() override
  {
    m_Globals.reset();
    for (const VString& directory : Vision::File.GetDataDirectories())
      Vision::File.RemoveDataDirectory(directory.AsChar());
  }

  GameGlobals& Start()
  {
    // The old globals must be gone before new ones start. The program's folder is a data directory
    // just while the settings load, so the globals have to find their directories themselves.
    m_Globals.reset();
    Vision::File.AddDataDirectory(m_Program.GetPath());
    auto settings = std::make_unique<Settings>();
    settings->Load(m_Program.GetPath(), m_User.GetPath());
    Vision::File.RemoveDataDirectory(m_Program.GetPath());
    m_Globals = std::make_unique<GameGlobals>(std::move(settings));
    return *m_Globals;
  }

  TempFolder m_Program;
  TempFolder m_User;
  std::unique_ptr<GameGlobals> m_Globals;
};
