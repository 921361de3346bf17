#pragma once

#include "Engine/Base/VString.h"

#include <vector>

inline constexpr const char* kFirstCampaignLevel = "sanc";  // a new game starts here; it is always unlocked

// One level of the campaign.
struct CampaignLevel
{
  VString id;          // also a part of the level's text IDs, such as "ui_scene_%s_name"
  VString map;         // scene of the level, as Folder/Scene
  VString unlockedBy;  // the progress key that unlocks it
  VString previewId;   // part of the file names of the level's preview images
  VString intro;       // video that is played before the level
  int chapter = 0;
  bool isChallenge = false;
  bool isDlc = false;     // downloadable content, listed in its own file
  float goldTime = 0.0f;  // seconds
  float silverTime = 0.0f;
  float bronzeTime = 0.0f;
};

// The player's progress in a level.
struct LevelProgress
{
  int skillPoints = 0;
  float bestTime = 0.0f;  // best challenge time in seconds; 0 for none
};

// The levels from "campaign.xml" and "dlc1.xml" to "dlc20.xml", in file order. They are loaded on first use.
class Campaign
{
public:
  void Load();
  std::vector<CampaignLevel> GetLevels();
  const CampaignLevel* FindLevel(std::string_view id);                 // null if there is none
  const CampaignLevel* FindLevelForScene(std::string_view sceneName);  // ignores case and separator style

  // Reads or writes an entry of the setting "Campaign.Progress". Reading a missing entry returns false and an empty
  // record.
  static bool AccessLevelProgress(std::string_view key, LevelProgress& progress, bool write);

private:
  void LoadFile(const char* fileName, bool isDlc);
  void LoadWhenEmpty();

  std::vector<CampaignLevel> m_Levels;
};
