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

// A game without a picture that runs until the process ends. Files that are written to its folder count before the
// program's own data.
class FuzzGame : public VaelApp
{
public:
  FuzzGame()
  {
    setenv("XDG_DATA_HOME", m_Folder.GetPath(), 1);
    Vision::RegisterModule(&GameModule);
    Vision::File.AddDataDirectory(m_Folder.GetPath(), true);  // its files may come later
    new GameGlobals(std::make_unique<Settings>());            // never deleted
    VisRenderContext_cl::SetMainContext(new VisRenderContext_cl);
    // The game is never shut down, so global destructors must not take it apart.
    AddRef();
    VisRenderContext_cl::GetMainContext()->AddRef();
    Vision::SetApplication(this);
    StartGame();
  }
  void Render() override {}

  const TempFolder m_Folder;
};
