/*
 * Counts the player's statistics, unlocks the achievement tied to each when its target is reached,
 * and keeps both in a text file. The counting methods end in SetStat, which writes the file only
 * when an achievement is newly unlocked; other changes stay in memory until the next StoreStats.
 * StoreStats first reads the file again and merges it, then writes it anew. StartStatistics must
 * come first, because it sets the path and makes SteamUserStats return the tracker.
 */
#include "Game/App/Platform/AchievementTracker.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Sync.h"
#include "Game/App/KeyValueFile.h"
#include "Game/App/Platform/UserFolder.h"
#include "Game/App/TextHelpers.h"

#include <algorithm>
#include <cstdlib>

namespace
{
constexpr int kReadMailsStat = 23;
constexpr int kAllLevelsNormalStat = 10;
constexpr int kAllLevelsHardStat = 11;
// Limits both the set in memory and the "mail" lines in the file. The achievement needs only 3
// mails, so the limit doesn't block it.
constexpr size_t kMaxReadMails = 64;

// Keys in the file. Other lines have the names of statistics and levels as keys.
constexpr const char* kAchievedKey = "achieved";
constexpr const char* kMailKey = "mail";

// Level designers see the achievements in this order. The statistics 3 to 9, 14, 19, 22, 25 and 29 are never counted,
// because levels award these achievements with an AwardAchievementNode.
constexpr TrackedStatistic kStatistics[] = {
    {"ACHIEVEMENT_NOCTURNE", 1, 3},
    {"ACHIEVEMENT_UNDERCROFT", 1, 4},
    {"ACHIEVEMENT_ROOFTOP", 1, 5},
    {"ACHIEVEMENT_ATTIC", 1, 6},
    {"ACHIEVEMENT_WINDING_KEY", 1, 7},
    {"ACHIEVEMENT_LIGHTS_OUT", 1, 8},
    {"ACHIEVEMENT_RESTORER", 1, 9},
    {"ACHIEVEMENT_ALL_LEVELS_NORMAL", 6, kAllLevelsNormalStat},
    {"ACHIEVEMENT_ALL_LEVELS_HARD", 6, kAllLevelsHardStat},
    {"ACHIEVEMENT_SHADOWLEAP", 50, 12},
    {"ACHIEVEMENT_SILENT_KILLER", 50, 13},
    {"ACHIEVEMENT_MERCY", 1, 14},
    {"ACHIEVEMENT_CONFUSE_DRAIN", 50, 15},
    {"ACHIEVEMENT_CREEPER", 50, 16},
    {"ACHIEVEMENT_KILLER", 50, 17},
    {"ACHIEVEMENT_SKILL_USE", 50, 18},
    {"ACHIEVEMENT_PORTER", 1, 19},
    {"ACHIEVEMENT_SKILLPOINTS_1", 10, 20},
    {"ACHIEVEMENT_SKILLPOINTS_2", 20, 21},
    {"ACHIEVEMENT_LAMPLIGHTER", 1, 22},
    {"ACHIEVEMENT_MAILS", 3, kReadMailsStat},
    {"ACHIEVEMENT_UNNOTICED", 1, 24},
    {"ACHIEVEMENT_TWELFTH_STROKE", 1, 25},
    {"ACHIEVEMENT_SKILLS_ALL", 1, 26},
    {"ACHIEVEMENT_TUTORIALDEATH", 1, 27},
    {"ACHIEVEMENT_STEREO", 1, 28},
    {"ACHIEVEMENT_CREDITS", 1, 29},
    {"ACHIEVEMENT_CHALLENGE", 1, 30},
    {"ACHIEVEMENT_CHALLENGE_FAST", 1, 31},
    {"ACHIEVEMENT_CHALLENGE_GENTLE", 1, 32},
    {"ACHIEVEMENT_MUSEUM_FAST", 1, 33},
};

// Each entry is a part of the level's scene name.
constexpr std::string_view kMedalLevels[] = {"Bunker", "Cinema", "Cryolab", "Eventtower", "Museum", "Club"};

const TrackedStatistic* FindStatistic(int key)
{
  const auto found = std::ranges::find(kStatistics, key, &TrackedStatistic::key);
  return found == std::end(kStatistics) ? nullptr : found;
}

bool g_IsStarted = false;
}

std::span<const TrackedStatistic> AchievementTracker::GetStatistics()
{
  return kStatistics;
}

// Statistics

void AchievementTracker::SetStat(int key, int value, bool onlyRaise)
{
  V_ASSERT_MAIN_THREAD();
  const TrackedStatistic* statistic = FindStatistic(key);
  // Unknown keys are refused here, so m_Values only holds keys from the table.
  if (!statistic || (onlyRaise && GetStat(key) >= value))
    return;
  m_Values[key] = value;
  // The check for the achievement avoids writing the file on each later change. With a target of
  // 50, the 50th count unlocks and stores, and the 51st only changes memory.
  if (value >= statistic->target && !IsAchieved(statistic->apiName))
  {
    SetAchievement(statistic->apiName);
    StoreStats();
  }
}

int AchievementTracker::GetStat(int key) const
{
  const auto found = m_Values.find(key);
  return found == m_Values.end() ? 0 : found->second;
}

void AchievementTracker::IncrementStat(int key)
{
  SetStat(key, GetStat(key) + 1);
}

void AchievementTracker::RecordChallengeMedal(std::string_view sceneName, int levelResult)
{
  const auto isPartOfName = [&](std::string_view level) { return sceneName.find(level) != std::string_view::npos; };
  const auto level = std::ranges::find_if(kMedalLevels, isPartOfName);
  if (level == std::end(kMedalLevels))
    return;
  // try_emplace leaves an existing result alone, and max then keeps the better one, so a replay on
  // a lower difficulty takes nothing away.
  const auto [entry, isNew] = m_LevelResults.try_emplace(*level, levelResult);
  entry->second = std::max(entry->second, levelResult);

  const auto countLevels = [this](int lowestResult) {
    return static_cast<int>(
        std::ranges::count_if(m_LevelResults, [=](const auto& level) { return level.second >= lowestResult; }));
  };
  // A hard result counts for both statistics: results of 2, 1 and 0 on three levels give 2 for
  // normal and 1 for hard.
  SetStat(kAllLevelsNormalStat, countLevels(1));
  SetStat(kAllLevelsHardStat, countLevels(2));
}

void AchievementTracker::RecordReadMail(std::string_view textId)
{
  // The set ignores a hash it already has, so reading the same mail again doesn't count.
  if (m_ReadMails.size() < kMaxReadMails)
    m_ReadMails.insert(VHashString::GetHash(textId));
  SetStat(kReadMailsStat, static_cast<int>(m_ReadMails.size()));
}

// Achievements

bool AchievementTracker::SetAchievement(const char* apiName)
{
  const std::string_view name = apiName;
  // The file has one entry per line, so a line break in a name would split it, and the rest would
  // be read as another entry.
  if (name.empty() || name.find_first_of("\r\n") != std::string_view::npos)
    return false;
  m_Achievements.emplace(name);
  return true;
}

bool AchievementTracker::IsAchieved(std::string_view apiName) const
{
  return m_Achievements.contains(apiName);
}

// File

void AchievementTracker::Load(const char* path)
{
  *this = AchievementTracker();
  // The assignment above has also cleared the path, so it must be set after that and before
  // reading.
  m_Path = path;
  ReadFile();
}

// Returns false if the file can't be read. Then it must not be overwritten.
bool AchievementTracker::ReadFile()
{
  // A missing file counts as success; otherwise StoreStats could never create the first one.
  const KeyValueResult result = ReadKeyValueFile(
      m_Path.AsChar(), {[this](std::string_view key, std::string_view value) { ReadValue(key, value); },
                        [](const VString& warning) { VisError_cl::Warning("Statistics: %s", warning.AsChar()); }});
  return result != KeyValueResult::Unreadable;
}

// Statistics only grow, so that two running games keep what both have reached.
void AchievementTracker::ReadValue(std::string_view key, std::string_view value)
{
  // Merges one line into memory: sets are joined, and numbers keep the larger value. Unknown keys
  // are dropped, and since StoreStats writes the file anew, they disappear from it.
  const auto statistic = std::ranges::find(kStatistics, key, &TrackedStatistic::apiName);
  if (key == kAchievedKey)
    SetAchievement(VString(value).AsChar());
  else if (key == kMailKey && m_ReadMails.size() < kMaxReadMails)
    m_ReadMails.insert(static_cast<unsigned int>(strtoul(VString(value).AsChar(), nullptr, 10)));
  else if (std::ranges::find(kMedalLevels, key) != std::end(kMedalLevels))
    m_LevelResults[key] = std::max(m_LevelResults[key], ParseInt(value));
  else if (statistic != std::end(kStatistics))
    m_Values[statistic->key] = std::max(m_Values[statistic->key], ParseInt(value));
}

bool AchievementTracker::StoreStats()
{
  // Another running game may have written the file since the last read. With 12 in memory and 20
  // in the file, 20 is kept and written back.
  if (!ReadFile())
    return false;
  // Each key written below must be one that ReadValue recognises, or its value is lost on the next
  // start.
  VString text;
  for (const TrackedStatistic& statistic : kStatistics)
    text += FormatString("%s=%i\n", statistic.apiName, GetStat(statistic.key));
  for (const VString& name : m_Achievements)
    text += FormatString("%s=%s\n", kAchievedKey, name.AsChar());
  for (const unsigned int hash : m_ReadMails)
    text += FormatString("%s=%u\n", kMailKey, hash);
  for (const auto& [level, result] : m_LevelResults)
    text += FormatString("%s=%i\n", level.AsChar(), result);

  const bool isStored = VReplaceFile(m_Path.AsChar(), text);
  if (!isStored)
    VisError_cl::Warning("AchievementTracker::StoreStats: couldn't write %s; it stays as it was", m_Path.AsChar());
  return isStored;
}

AchievementTracker& GetAchievementTracker()
{
  static AchievementTracker tracker;
  return tracker;
}

ISteamUserStats* SteamUserStats()
{
  return g_IsStarted ? &GetAchievementTracker() : nullptr;
}

void StartStatistics()
{
  GetAchievementTracker().Load(VPathHelper::CombineDirAndFile(GetUserFolder(), "statistics.cfg").AsChar());
  // Set last, so that SteamUserStats doesn't hand out a tracker whose file hasn't been read yet.
  g_IsStarted = true;
}
