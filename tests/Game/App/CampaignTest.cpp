/*
 * Checks how the list of levels is put together and how the progress in them is stored. Levels are
 * read from the campaign file and from numbered additions, with gaps filled by defaults. Progress
 * lives in one settings string of records divided by semicolons, which must survive a restart,
 * damaged records and changes that another running game has made to the file.
 */
#include "Game/App/Campaign.h"
#include "tests/Game/App/GlobalsFixture.h"

using CampaignTest = GlobalsTest;

TEST_F(CampaignTest, LevelsComeFromTheCampaignAndWhatWasAddedLater)
{
  // Covers a level without a map, which is left out, and one whose "TRUE" in capitals doesn't
  // count as true. A level without unlockedBy gets its own id there.
  m_Program.Write("Data/campaign.xml", R"(<campaign>
    <level id="sanc" map="Museum/Nocturne" chapter="1" previewId="clock" intro="closing"/>
    <level id="no_map"/>
    <level id="run" map="Museum/Run" unlockedBy="sanc" challenge="true" gold="240" silver="330.5" bronze="480"/>
    <level id="copy" map="museum/nocturne" challenge="TRUE"/>
  </campaign>)");
  m_Program.Write("Data/dlc20.xml", "<dlc><level id=\"sea\" map=\"Sea/Pier\"/></dlc>");
  m_Program.Write("Data/dlc21.xml", "<dlc><level id=\"late\" map=\"Late/Late\"/></dlc>");
  Start();

  Campaign campaign;
  std::string ids;
  for (const CampaignLevel& level : campaign.GetLevels())
    ids.append(level.id.View()).append(level.isDlc ? "+ " : " ");
  // The level of dlc20 is added at the end and marked, while that of dlc21 is not taken.
  EXPECT_EQ(ids, "sanc run copy sea+ ");

  const CampaignLevel* run = campaign.FindLevel("run");
  ASSERT_TRUE(run);
  EXPECT_TRUE(run->isChallenge);
  EXPECT_EQ(run->unlockedBy, "sanc");
  EXPECT_EQ(run->silverTime, 330.5f);
  EXPECT_FALSE(campaign.FindLevel("copy")->isChallenge);
  EXPECT_EQ(campaign.FindLevel("copy")->unlockedBy, "copy");
  EXPECT_EQ(campaign.FindLevel("RUN"), nullptr);

  // Scenes are compared without regard to case or the kind of slash. The maps of sanc and copy
  // both match, and the first one wins. Ids, in contrast, must match exactly.
  EXPECT_EQ(campaign.FindLevelForScene("MUSEUM\\nocturne"), campaign.FindLevel("sanc"));
  EXPECT_EQ(campaign.FindLevelForScene("Museum"), nullptr);
}

TEST_F(CampaignTest, ProgressIsKeptInTheSettings)
{
  Start();
  // Starts with other values to show that a failed read resets them to zero.
  LevelProgress progress{7, 9.0f};
  EXPECT_FALSE(Campaign::AccessLevelProgress("run", progress, false));
  EXPECT_EQ(progress.skillPoints, 0);
  EXPECT_EQ(progress.bestTime, 0.0f);

  LevelProgress empty;
  LevelProgress record{3, 211.75f};
  // A record of zeros is still a record: after the restart it is found, unlike a level without
  // one.
  EXPECT_TRUE(Campaign::AccessLevelProgress("sanc", empty, true));
  EXPECT_TRUE(Campaign::AccessLevelProgress("run", record, true));
  // The semicolon divides the records, so an id that contains one can't be stored.
  EXPECT_FALSE(Campaign::AccessLevelProgress("a;b", record, true));

  Start();  // loads the settings from the files
  EXPECT_TRUE(Campaign::AccessLevelProgress("sanc", progress, false));
  EXPECT_TRUE(Campaign::AccessLevelProgress("run", progress, false));
  EXPECT_EQ(progress.skillPoints, 3);
  EXPECT_EQ(progress.bestTime, 211.75f);

  // Records with words for numbers or too many fields are passed over, and the sound one behind
  // them is still found.
  m_Globals->GetSettings().Set("Campaign.Progress", ";;x;run,many,1;sanc,1,2,3;attic,2,0;");
  EXPECT_FALSE(Campaign::AccessLevelProgress("run", progress, false));
  EXPECT_TRUE(Campaign::AccessLevelProgress("attic", progress, false));
}

TEST_F(CampaignTest, ProgressOfAnotherRunningGameIsKept)
{
  Start();
  LevelProgress progress{3, 211.75f};
  EXPECT_TRUE(Campaign::AccessLevelProgress("sanc", progress, true));
  // Changes the file behind the back of the running game. The next write must take in attic and
  // the better time of 190 for sanc before it adds run, and it writes the records sorted by id.
  m_User.Write("config.cfg", "Campaign.Progress=sanc,3,190;attic,2,0;\n");
  EXPECT_TRUE(Campaign::AccessLevelProgress("run", progress, true));
  EXPECT_EQ(m_Globals->GetSettings().GetString("Campaign.Progress"), "attic,2,0.000;run,3,211.750;sanc,3,190.000;");
}
