#pragma once

#include "Engine/Base/VString.h"

#include <vector>

inline constexpr const char* kFirstCampaignLevel = "sanc";  // a new game starts here; it is always unlocked

// One level of the campaign.
struct CampaignLevel
{
  VString id;          // also in the ids of its texts: "ui_scene_%s_name"
  VString map;         // its scene, as Folder/Scene
  VString unlockedBy;  // key of the progress that makes it available
  VString previewId;   // in the names of its pictures
  VString intro;       // film before it
  int chapter = 0;
  bool isChallenge = false;
  bool isDlc = false;     // came later, with a file of its own
  float goldTime = 0.0f;  // seconds
  float silverTime = 0.0f;
  float bronzeTime = 0.0f;
};

// What the player has reached in a level.
struct LevelProgress
{
  int skillPoints = 0;
  float bestTime = 0.0f;  // seconds, of a challenge; 0 for none
};

// The levels in the order of "campaign.xml" and "dlc1.xml" to "dlc20.xml". Look-ups load them when there are none yet.
class Campaign
{
public:
  void Load();
  std::vector<CampaignLevel> GetLevels();
  const CampaignLevel* FindLevel(std::string_view id);                 // or null
  const CampaignLevel* FindLevelForScene(std::string_view sceneName);  // "/" and "\" are the same, as is letter case

  // Entries of the setting "Campaign.Progress". Reading a missing one gives false and an empty record.
  static bool AccessLevelProgress(std::string_view key, LevelProgress& progress, bool write);

private:
  void LoadFile(const char* fileName, bool isDlc);
  void LoadWhenEmpty();

  std::vector<CampaignLevel> m_Levels;
};
