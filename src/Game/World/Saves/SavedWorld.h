#pragma once

#include "Game/World/Saves/SaveStream.h"

#include <map>

// Writes the running game as a sequence of named blocks. When loading, unknown blocks are skipped. If a block is
// missing, the scene keeps its defaults.
std::vector<uint8_t> SaveWorld();

class SavedWorld
{
public:
  explicit SavedWorld(std::vector<uint8_t> data);

  void PrepareScene();  // restores the state that must be set before the scene is loaded
  void Restore();       // restores the remaining state after the scene was loaded

private:
  void RestoreBlocks(bool beforeScene);

  std::map<VString, VaelSaveGame> m_Blocks;
};
