#pragma once

#include "Game/World/Saves/SaveStream.h"

#include <map>

// Serialises the running game as a list of named blocks. On loading, unknown blocks are skipped and missing ones leave
// the scene's defaults.
std::vector<uint8_t> SaveWorld();

class SavedWorld
{
public:
  explicit SavedWorld(std::vector<uint8_t> data);

  void PrepareScene();  // restores what must be set before the scene is loaded
  void Restore();       // restores the rest into the freshly loaded scene

private:
  void RestoreBlocks(bool beforeScene);

  std::map<VString, VaelSaveGame> m_Blocks;
};
