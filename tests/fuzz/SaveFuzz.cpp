#include "Game/World/Saves/SaveSlots.h"
#include "Game/World/Saves/SavedWorld.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "tests/fuzz/FuzzGame.h"

#include <cstdlib>

namespace
{
// Writes a small house with every kind of object that saves data.
void WriteHouse(const TempFolder& folder)
{
  folder.Write("House/Night.xml", R"(<Scene version="1">
    <Zone name="hall" min="0/0/0" max="9/9/9"/><Zone name="attic" min="9/0/0" max="18/9/9"/>
    <ZoneSet name="open"><Member zone="hall"/><Member zone="attic"/></ZoneSet>
    <Stage name="hall" childLayer="tidy"/><Stage name="attic"/>
    <Objects><Object class="VisBaseEntity_cl" id="1"/></Objects></Scene>)");
  folder.Write("House/hall.zone", R"(<ZoneObjects version="1">
    <Object class="VaelTrigger" id="2"><Object class="VisLightSource_cl" id="3"/></Object>
    <Layer name="hall_child_tidy"><Object class="VaelStagePortal" id="4"/></Layer>
    <Object class="VisStaticMeshInstance_cl" id="5"/><Object class="VisParticleEffect_cl" id="6"/></ZoneObjects>)");
  folder.Write("House/attic.zone", R"(<ZoneObjects version="1"><Object class="VFogObject" id="7"/></ZoneObjects>)");
}

void Restore(const std::vector<uint8_t>& payload)
{
  VaelApp& app = *GetVaelApp();
  SavedWorld world(payload);
  app.UnloadScene();
  world.PrepareScene();
  if (!app.LoadScene("House/Night"))
    std::abort();
  world.Restore();
  app.Run();
}
}

// The first byte selects the kind of the input: a whole file, or a part of its content. With any content, the game must
// continue, and must find its next save again.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
  static const TempFolder& folder = []() -> const TempFolder& {
    const FuzzGame* game = new FuzzGame;
    WriteHouse(game->m_Folder);
    return game->m_Folder;
  }();
  if (size == 0)
    return 0;
  const std::vector<uint8_t> content(data + 1, data + size);
  if (data[0] == 'F')
  {
    SaveFileHeader header;
    std::vector<uint8_t> payload;
    const std::string path = folder.Write("input", {reinterpret_cast<const char*>(content.data()), content.size()});
    const SaveSlotState listed = ReadSaveFile(path.c_str(), header, nullptr);
    if (ReadSaveFile(path.c_str(), header, &payload) == SaveSlotState::Loadable && listed != SaveSlotState::Loadable)
      std::abort();
    return 0;
  }
  Restore(content);
  const std::vector<uint8_t> saved = SaveWorld();
  Restore(saved);
  return 0;
}
