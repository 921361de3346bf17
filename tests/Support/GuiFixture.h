#pragma once

#include "Engine/Base/Files/Files.h"
#include "Engine/Gui/Context.h"
#include "Engine/Gui/GuiManager.h"
#include "tests/Support/TempFolder.h"

#include <filesystem>

// A GUI context of 1920 x 1080 units. The test writes its dialog files; fonts and shaders are those of the game.
class GuiWorld
{
public:
  static constexpr float kTickTime = 1.0f / 64.0f;

  GuiWorld()
  {
    Vision::File.AddDataDirectory(m_Files.GetPath(), true);
    Vision::File.AddDataDirectory(m_GameData.c_str());
    m_Context->Activate(true);
  }
  ~GuiWorld()
  {
    Release();
    Vision::File.RemoveDataDirectory(m_Files.GetPath());
    Vision::File.RemoveDataDirectory(m_GameData.c_str());
  }
  void Release()
  {
    m_Context = nullptr;
    VGUIManager::GlobalManager().DeInit();
  }

  // Shows a dialog. The text is a DIALOG element. It is written to a new file, "Dialog1.xml" and so on, and starts on
  // line 2.
  VDialog* Show(const std::string& dialog)
  {
    const std::string name = "Dialog" + std::to_string(++m_FileCount) + ".xml";
    m_Files.Write(name.c_str(), "<root>\n" + dialog + "</root>");
    return m_Context->ShowDialog(name.c_str());
  }
  void Tick(float seconds = kTickTime)
  {
    for (float time = 0.0f; time < seconds; time += kTickTime)
      VGUIManager::GlobalManager().Update(kTickTime);
  }

  TempFolder m_Files;
  VSmartPtr<IVGUIContext> m_Context = new VGUIMainContext;

private:
  std::string m_GameData = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "Data";
  int m_FileCount = 0;
};
