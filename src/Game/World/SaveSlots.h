#pragma once

#include "Engine/Base/VString.h"

#include <cstdint>
#include <map>
#include <vector>

inline constexpr int kSaveSlot_Quick = 0;
inline constexpr int kSaveSlot_FirstAuto = 1;
inline constexpr int kSaveSlot_FirstManual = 3;

enum class SaveSlotState : int32_t
{
  Loadable = 0,
  NoDevice = 4,  // can't be opened or read
  Newer = 5,     // written by a newer version
  Foreign = 6,   // another user's
  Corrupt = 7
};

struct SaveSlotInfo
{
  VString sceneName;     // the campaign level's id, else the scene
  int64_t fileTime = 0;  // UTC, seconds
  float playTime = 0.0f;
  SaveSlotState state = SaveSlotState::Loadable;
  int32_t skill = 0;  // skill points earned
  VString stageTextId;
  VString name;
};

// What stands in front of a save file's packed content.
struct SaveFileHeader
{
  uint64_t userId = 0;
  SaveSlotInfo info;
  VString scene;  // VaelGame::m_SceneName
};

VString GetSaveFolder();
VString GetSaveFileName(int slot);

// Reads and writes "slot_%i.vaelsave". The old file stays until the new one is whole on disc.
SaveSlotState ReadSaveFile(const char* path, SaveFileHeader& header, std::vector<uint8_t>* payload);
bool WriteSaveFile(const char* path, const SaveFileHeader& header, const std::vector<uint8_t>& payload);
