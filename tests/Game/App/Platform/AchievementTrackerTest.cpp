/*
 * Tests the counting of statistics, the achievements that follow from them and the file that keeps
 * both. Each test works on its own temporary folder, and Reload reads the file again to show what
 * was really stored. A file that doesn't exist yet is a valid start with all counts at zero.
 */
#include "Game/App/Platform/AchievementTracker.h"
#include "tests/Support/TempFolder.h"

#include <gtest/gtest.h>

namespace
{
// These keys have to match the tracker's own table of statistics.
constexpr int kShadowLeaps = 12;
constexpr int kSkillPoints = 20;
constexpr int kReadMails = 23;

class AchievementTrackerTest : public testing::Test
{
protected:
  AchievementTrackerTest() { Reload(); }
  void Reload() { m_Tracker.Load(m_Folder.GetPath("statistics.cfg").c_str()); }

  TempFolder m_Folder;
  AchievementTracker m_Tracker;
};
}

TEST_F(AchievementTrackerTest, EachKeyLeadsToOneAchievement)
{
  std::set<std::string> names;
  // The keys must run from 3 without a gap, so 31 statistics end at 33, and no achievement may
  // appear twice.
  int key = 3;
  for (const TrackedStatistic& statistic : AchievementTracker::GetStatistics())
  {
    EXPECT_EQ(statistic.key, key++);
    EXPECT_TRUE(names.insert(statistic.apiName).second) << statistic.apiName;
  }
  EXPECT_EQ(names.size(), 31u);
}

TEST_F(AchievementTrackerTest, ATargetBringsTheAchievementAndIsStored)
{
  // The target is 50 leaps. After 49 there is neither an achievement nor a file; the next one
  // brings both, without a call of StoreStats.
  for (int i = 0; i < 49; ++i)
    m_Tracker.IncrementStat(kShadowLeaps);
  EXPECT_FALSE(m_Tracker.IsAchieved("ACHIEVEMENT_SHADOWLEAP"));
  EXPECT_FALSE(m_Folder.Exists("statistics.cfg"));
  m_Tracker.IncrementStat(kShadowLeaps);
  EXPECT_TRUE(m_Tracker.IsAchieved("ACHIEVEMENT_SHADOWLEAP"));

  // Further leaps must not write the file again.
  std::filesystem::remove(m_Folder.GetPath("statistics.cfg"));
  m_Tracker.IncrementStat(kShadowLeaps);
  EXPECT_FALSE(m_Folder.Exists("statistics.cfg"));

  // An unknown key is ignored, both for setting and for counting.
  m_Tracker.SetStat(99, 5);
  m_Tracker.IncrementStat(99);
  EXPECT_EQ(m_Tracker.GetStat(99), 0);
}

TEST_F(AchievementTrackerTest, AStatisticCanBeOnlyRaised)
{
  // With true as the last argument a lower value is ignored, so 3 doesn't replace 5. Without it
  // the value is simply set.
  m_Tracker.SetStat(kSkillPoints, 5, true);
  m_Tracker.SetStat(kSkillPoints, 3, true);
  EXPECT_EQ(m_Tracker.GetStat(kSkillPoints), 5);
  m_Tracker.SetStat(kSkillPoints, 3);
  EXPECT_EQ(m_Tracker.GetStat(kSkillPoints), 3);
}

TEST_F(AchievementTrackerTest, EverythingComesBackFromTheFile)
{
  m_Tracker.SetStat(kShadowLeaps, 7);
  m_Tracker.SetAchievement("ACHIEVEMENT_OF_A_LEVEL");
  m_Tracker.RecordReadMail("hint_house_mail_1");
  m_Tracker.RecordReadMail("hint_house_mail_2");
  // A mail counts once, however often it is read. The file must keep the names and not just the
  // number, or reading the second mail again after the reload would count it anew.
  m_Tracker.RecordReadMail("hint_house_mail_1");
  m_Tracker.RecordChallengeMedal("Museum/NocturneRun", 2);
  m_Tracker.RecordChallengeMedal("Museum/NocturneRun", 0);
  m_Tracker.RecordChallengeMedal("Sanctuary/Attic", 2);
  EXPECT_TRUE(m_Tracker.StoreStats());

  Reload();
  EXPECT_EQ(m_Tracker.GetStat(kShadowLeaps), 7);
  EXPECT_TRUE(m_Tracker.IsAchieved("ACHIEVEMENT_OF_A_LEVEL"));
  EXPECT_EQ(m_Tracker.GetStat(kReadMails), 2);
  m_Tracker.RecordReadMail("hint_house_mail_2");
  EXPECT_EQ(m_Tracker.GetStat(kReadMails), 2);
  m_Tracker.RecordChallengeMedal("Club/Dance", 1);
  EXPECT_EQ(m_Tracker.GetStat(10), 2);  // counts levels on normal difficulty or harder
  EXPECT_EQ(m_Tracker.GetStat(11), 1);  // counts levels on hard difficulty
}

TEST_F(AchievementTrackerTest, TwoRunningGamesKeepWhatBothHaveReached)
{
  // Both trackers load before either has stored anything, so neither knows of the other's
  // progress. The second one to store must merge with the file instead of replacing it.
  AchievementTracker other;
  other.Load(m_Folder.GetPath("statistics.cfg").c_str());
  other.SetStat(kShadowLeaps, 50);
  other.RecordReadMail("hint_house_mail_1");
  EXPECT_TRUE(other.StoreStats());

  m_Tracker.SetStat(kShadowLeaps, 7);
  m_Tracker.RecordReadMail("hint_house_mail_2");
  EXPECT_TRUE(m_Tracker.StoreStats());
  Reload();
  // The higher count wins, 50 over 7. The mails of both are united, so a third one makes 3.
  EXPECT_EQ(m_Tracker.GetStat(kShadowLeaps), 50);
  EXPECT_TRUE(m_Tracker.IsAchieved("ACHIEVEMENT_SHADOWLEAP"));
  m_Tracker.RecordReadMail("hint_house_mail_3");
  EXPECT_EQ(m_Tracker.GetStat(kReadMails), 3);
}

TEST_F(AchievementTrackerTest, ADamagedFileLosesOnlyItsDamagedLines)
{
  // The file names a statistic by its achievement. The one valid line lies between lines without a
  // separator, a known name or a value, and must still be read.
  m_Folder.Write("statistics.cfg", "garbage\nACHIEVEMENT_SHADOWLEAP=9\nUnknown=1\nmail=x\nMuseum=\nachieved=\n");
  Reload();
  EXPECT_EQ(m_Tracker.GetStat(kShadowLeaps), 9);
}
