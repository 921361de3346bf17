#pragma once

#include "Engine/Base/VString.h"

#include <map>
#include <set>
#include <span>

// A persistent statistic, and the achievement that is unlocked when it reaches its target.
struct TrackedStatistic
{
  const char* apiName;
  int target;
  int key;
};

// The platform's interface for statistics and achievements.
class ISteamUserStats
{
public:
  virtual ~ISteamUserStats() = default;
  virtual bool SetAchievement(const char* apiName) = 0;
  virtual bool StoreStats() = 0;
};

// Tracks the player's statistics and achievements across all games, in a local file. Main thread only.
class AchievementTracker : public ISteamUserStats
{
public:
  void Load(const char* path);  // starts with empty values if there is no file

  static std::span<const TrackedStatistic> GetStatistics();

  // Unknown keys read as 0 and can't be set. With onlyRaise, a lower value is ignored.
  void SetStat(int key, int value, bool onlyRaise = false);
  int GetStat(int key) const;
  void IncrementStat(int key);

  void RecordChallengeMedal(std::string_view sceneName, int levelResult);  // levelResult: 0 easy, 1 normal, 2 hard
  void RecordReadMail(std::string_view textId);

  // Also accepts achievements that are not tied to a statistic.
  bool SetAchievement(const char* apiName) override;
  bool IsAchieved(std::string_view apiName) const;
  bool StoreStats() override;

private:
  bool ReadFile();
  void ReadValue(std::string_view key, std::string_view value);

  VString m_Path;
  std::map<int, int> m_Values;            // by key
  std::set<VString> m_Achievements;       // names of the unlocked achievements
  std::set<unsigned int> m_ReadMails;     // hashes of the mails' text IDs
  std::map<VString, int> m_LevelResults;  // results of the completed levels, by level name
};

AchievementTracker& GetAchievementTracker();

// The platform's interface; null until StartStatistics has read "statistics.cfg" in the user folder.
ISteamUserStats* SteamUserStats();
void StartStatistics();
