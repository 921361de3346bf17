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
  NoDevice = 4,  // the file can't be opened or read
  Newer = 5,     // written by a newer version
  Foreign = 6,   // belongs to another user
  Corrupt = 7,
  Older = 8  // written by an older version, whose records this one can't read
};

// Returns the beginning of the text IDs that tell why a saved game can't be loaded: a title, which ends with "_title",
// and a sentence, which ends with "_text".
VString GetReasonTextId(SaveSlotState state);

struct SaveSlotInfo
{
  VString sceneName;     // ID of the campaign level or, if there is none, the scene
  int64_t fileTime = 0;  // UTC, seconds
  float playTime = 0.0f;
  SaveSlotState state = SaveSlotState::Loadable;
  int32_t skill = 0;  // number of earned skill points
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

extern const uint32_t g_SaveLayout;  // checksum of all code that exchanges saved data, for the test that compares it
extern uint64_t g_SaveUserId;        // ID of the player on the platform; 0 without a platform service

VString GetSaveFolder();
VString GetSaveFileName(int slot);             // returns the full path
int GetSlotOfFile(std::string_view fileName);  // returns -1 if the file doesn't belong to a slot

// If payload is null, reads only the header and checks the file's length. Prints a warning if the file can't be loaded.
SaveSlotState ReadSaveFile(const char* path, SaveFileHeader& header, std::vector<uint8_t>* payload);
// Replaces the file atomically. An existing file that can't be loaded is kept under another name. On failure, prints a
// warning and returns false.
bool WriteSaveFile(const char* path, const SaveFileHeader& header, const std::vector<uint8_t>& payload);
