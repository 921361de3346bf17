#pragma once

#include "Engine/Base/VString.h"

#include <map>
#include <set>
#include <span>
#include <vector>

// A statistic over all games and the achievement that its target brings.
struct TrackedStatistic
{
  const char* apiName;
  int target;
  int key;
};

// What a platform offers for statistics.
class ISteamUserStats
{
public:
  virtual ~ISteamUserStats() = default;
  virtual bool SetAchievement(const char* apiName) = 0;
  virtual bool StoreStats() = 0;
};

// Counts what the player has done over all games, and keeps it in a file. Main thread only.
class AchievementTracker : public ISteamUserStats
{
public:
  void Load(const char* path);  // a missing file gives a fresh start

  static std::span<const TrackedStatistic> GetStatistics();

  // Unknown keys read 0 and can't be set. With onlyRaise a value that is as high already stays.
  void SetStat(int key, int value, bool onlyRaise = false);
  int GetStat(int key) const;
  void IncrementStat(int key);

  void RecordChallengeMedal(std::string_view sceneName, int levelResult);  // 0 easy, 1 normal, 2 hard
  void RecordReadMail(std::string_view textId);

  // Also for names that no statistic leads to.
  bool SetAchievement(const char* apiName) override;
  bool IsAchieved(std::string_view apiName) const;
  bool StoreStats() override;

private:
  void ReadValue(std::string_view key, std::string_view value);

  VString m_Path;
  bool m_IsFileUnreadable = false;        // then it is never overwritten
  std::map<int, int> m_Values;            // by key
  std::set<VString> m_Achievements;       // names of those reached
  std::vector<unsigned int> m_ReadMails;  // hashes of their text ids
  std::map<VString, int> m_LevelResults;  // by level, of those that were ended
};

AchievementTracker& GetAchievementTracker();

// The platform's interface; null until StartStatistics has read "statistics.cfg" in the user folder.
ISteamUserStats* SteamUserStats();
void StartStatistics();
