#pragma once

#include "Engine/Base/VString.h"

#include <cstdint>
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

// The header that precedes a save file's compressed payload.
struct SaveFileHeader
{
  uint64_t userId = 0;
  SaveSlotInfo info;
  VString scene;  // VaelGame::m_SceneName
};

extern uint64_t g_SaveUserId;  // the player's platform user id; 0 without a platform service

VString GetSaveFolder();
VString GetSaveFileName(int slot);             // its full path
int GetSlotOfFile(std::string_view fileName);  // -1 if it is not the name of a slot's file

// If payload is null, only the header is read and the file's length checked. Warns if the file is not loadable.
SaveSlotState ReadSaveFile(const char* path, SaveFileHeader& header, std::vector<uint8_t>* payload);
// Replaces the file atomically. An existing file that is not loadable is kept under another name. Warns and returns
// false on failure.
bool WriteSaveFile(const char* path, const SaveFileHeader& header, const std::vector<uint8_t>& payload);
