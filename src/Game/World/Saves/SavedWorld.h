#pragma once

#include "Game/World/Saves/SaveStream.h"

#include <map>

// What a saved game remembers of the running one. It consists of named blocks: unknown ones are passed over, and for
// those that an older version didn't write the scene's own values stay.
std::vector<uint8_t> SaveWorld();

class SavedWorld
{
public:
  explicit SavedWorld(std::vector<uint8_t> data);

  void PrepareScene();  // between two scenes: what must be there before the objects come
  void Restore();       // into the scene that has been loaded afresh

private:
  void RestoreBlocks(bool beforeScene);

  std::map<VString, VaelSaveGame> m_Blocks;
};
