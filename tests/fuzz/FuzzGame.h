#pragma once

#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/RenderContext.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Console/Settings/Settings.h"
#include "tests/Support/TempFolder.h"

#include <cstdlib>
#include <filesystem>

#include <unistd.h>

// A game without pictures, which runs until the process ends. Files in its folder have priority over the program's own
// data.
class FuzzGame : public VaelApp
{
public:
  FuzzGame()
  {
    setenv("XDG_DATA_HOME", m_Folder.GetPath(), 1);
    const std::string program = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    Vision::File.SetExecutableDirectory(program.c_str());
    Vision::RegisterModule(&GameModule);
    Vision::File.AddDataDirectory(m_Folder.GetPath(), true);  // accepts files that are written later
    new GameGlobals(std::make_unique<Settings>());            // never deleted
    VisRenderContext_cl::SetMainContext(new VisRenderContext_cl);
    AddRef();
    Vision::SetApplication(this);
    StartGame();
    std::atexit([] { _exit(EXIT_SUCCESS); });  // ends without destructors of global objects, like the program
  }
  void Render() override {}

  const TempFolder m_Folder;
};
