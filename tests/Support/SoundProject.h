#pragma once

#include "Engine/Base/Files/Files.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "tests/Support/TempFolder.h"

// The sound manager with a temporary event file and data directory. It mixes into memory.
class TestSoundProject
{
public:
  explicit TestSoundProject(std::string_view content = "", VSoundOutput output = VSoundOutput::Loopback)
  {
    Vision::File.AddDataDirectory(m_Folder.GetPath(), true);
    VSoundManager::GlobalManager().Initialize(output);
    Load(content);
  }
  ~TestSoundProject()
  {
    VSoundManager::GlobalManager().DeInitialize();
    Vision::File.RemoveDataDirectory(m_Folder.GetPath());
  }

  bool Load(std::string_view content) const  // the elements inside the root
  {
    m_Folder.Write("fmod/test.events.xml", VString("<soundproject>") + content + "</soundproject>");
    return VSoundManager::GlobalManager().LoadProject("fmod\\test.fev");
  }
  const TempFolder& GetFolder() const { return m_Folder; }

private:
  TempFolder m_Folder;
};
