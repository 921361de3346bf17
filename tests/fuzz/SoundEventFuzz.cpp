#include "tests/Support/SoundProject.h"

#include <cmath>

// Any event file must load or fail. If it loads, its events can be played and keyed off, and the mix stays finite.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
  constexpr size_t kMostEvents = 4;
  static const TestSoundProject project;
  project.Load({reinterpret_cast<const char*>(data), size});

  VSoundManager& manager = VSoundManager::GlobalManager();
  std::vector<VString> events = manager.GetEventPaths();
  events.resize(std::min(events.size(), kMostEvents));
  manager.SetEnvironment("hall");
  for (const VString& event : events)
  {
    const VSoundObjectPtr sound =
        manager.PlayEvent(event, {.position = hkvVec3(150, 50, 0), .parameters = {{{"p", 0.5f}}}});
    for (int i = 0; i < 10 && GetSoundInstance(sound); ++i)
    {
      sound->GetInstance()->KeyOff();
      sound->GetInstance()->GetPosition();
      manager.Update(0.01f);
      for (const float sample : manager.GetLastMix())
        if (!std::isfinite(sample))
          abort();
    }
  }
  return 0;
}
