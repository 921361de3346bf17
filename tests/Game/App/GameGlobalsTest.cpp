/*
 * Tests how the game's globals start from a program folder and a user folder, and how they behave
 * afterwards. Most tests write small files into the fixture's folders, call Start and then query
 * the result, so the files have to exist before that call. The other tests change flags, settings
 * or listeners on the running globals and check what can be seen from outside.
 */
#include "Game/App/DebugOutput.h"
#include "Game/App/GameGlobals.h"
#include "Game/Console/Texts/TextTable.h"
#include "tests/Game/App/GlobalsFixture.h"
#include "tests/Support/HeardErrors.h"
#include "tests/Support/PackFile.h"

using GameGlobalsTest = GlobalsTest;

TEST_F(GameGlobalsTest, FindsDataTextsAndVoicesBesideTheProgram)
{
  // The version is the first line without its carriage return; the rest of the file is ignored.
  m_Program.Write("Data/version.txt", "2.1\r\nbuilt on a Tuesday");
  m_Program.Write("Data/texts_common.csv", "_audiolocale,en\nplace,nowhere\n");
  // The text of the chosen locale replaces the common one, so "nowhere" must not come back.
  m_Program.Write("LocaText_de/texts.csv", "place,Uhrenhaus\n");
  // The voice is found in the folder en although the locale is de; the entry _audiolocale holds
  // en.
  m_Program.Write("Data/Localization_Common/Voices/en/dlg_1.ogg", "voice");
  m_User.Write("config.cfg", "Misc.Locale=de");
  const HeardErrors errors;
  const GameGlobals& globals = Start();
  EXPECT_TRUE(errors.GetTexts().empty());

  EXPECT_EQ(globals.GetVersion(), "2.1");
  EXPECT_EQ(globals.GetTexts().GetText("place"), "Uhrenhaus");
  EXPECT_TRUE(Vision::File.Exists("dlg_1.ogg"));
  EXPECT_EQ(globals.GetDataDirectory(), m_Program.GetPath("Data").c_str());
}

TEST_F(GameGlobalsTest, StartsWithoutAnyDataInTheProgramsFolder)
{
  // This value isn't a plain locale name. The texts in the folder it mentions must stay unread, so
  // the lookup below gives an empty text.
  m_User.Write("config.cfg", "Misc.Locale=../secret");
  m_Program.Write("secret/texts.csv", "place,leaked\n");
  m_Program.Write("LocaText_/x", "");
  const GameGlobals& globals = Start();
  EXPECT_EQ(globals.GetVersion(), "unknown");
  EXPECT_EQ(globals.GetTexts().GetText("place"), "");
  // Without a Data folder, the program's own folder serves as the data directory.
  EXPECT_EQ(globals.GetDataDirectory(), m_Program.GetPath());
}

TEST_F(GameGlobalsTest, DifficultyFlagsStandForTheSetting)
{
  GameGlobals& globals = Start();
  // Gives one digit each for easy, normal and hard, so "010" means that normal is set.
  const auto getFlags = [&] {
    std::string flags;
    for (const char* name : {"skill_difficulty_easy", "Skill_Difficulty_Normal", "skill_difficulty_hard"})
      flags += globals.IsFlagSet(name) ? '1' : '0';
    return flags;
  };
  EXPECT_EQ(getFlags(), "010");
  globals.SetFlag("SKILL_difficulty_hard");
  EXPECT_EQ(globals.GetDifficultySetting(), "hard");
  EXPECT_EQ(getFlags(), "001");
  // Clearing a difficulty that isn't set changes nothing, and neither does clearing all flags. The
  // difficulty lives in the settings, which is why the set of flags is empty below.
  globals.ClearFlag("skill_difficulty_easy");
  globals.ClearAllFlags();
  EXPECT_EQ(getFlags(), "001");
  EXPECT_TRUE(globals.GetFlags().GetNames().empty());

  // During a challenge the flags report normal, whatever the setting is. Setting and clearing
  // difficulty flags then leaves the stored "hard" alone, so it is back once the challenge is
  // over.
  globals.m_IsChallenge = true;
  EXPECT_EQ(getFlags(), "010");
  globals.SetFlag("skill_difficulty_easy");
  globals.ClearFlag("skill_difficulty_normal");
  EXPECT_EQ(globals.GetDifficultySetting(), "hard");
  globals.m_IsChallenge = false;
  // Clearing the difficulty that is set returns to normal, so there is no state without a
  // difficulty.
  globals.ClearFlag("skill_difficulty_hard");
  EXPECT_EQ(getFlags(), "010");
}

TEST_F(GameGlobalsTest, RemembersTheLowestDifficultyOfALevel)
{
  GameGlobals& globals = Start();
  globals.SetFlag("skill_difficulty_hard");
  // The return value ranks the current setting, with 0 for easy and 2 for hard, while
  // m_LevelResult keeps the minimum. After hard, easy and hard again the call returns 2, but the
  // result stays 0.
  EXPECT_EQ(globals.RecordLowestDifficulty(), 2);
  globals.SetFlag("skill_difficulty_easy");
  EXPECT_EQ(globals.RecordLowestDifficulty(), 0);
  globals.SetFlag("skill_difficulty_hard");
  EXPECT_EQ(globals.RecordLowestDifficulty(), 2);
  EXPECT_EQ(globals.m_LevelResult, 0);
}

TEST_F(GameGlobalsTest, OtherFlagsAreKeptInLowerCase)
{
  GameGlobals& globals = Start();
  globals.SetFlag("skill_Shadow_Leap");
  // The empty name is ignored, so the set holds one name below.
  globals.SetFlag("");
  EXPECT_TRUE(globals.IsFlagSet("SKILL_SHADOW_LEAP", false));
  EXPECT_EQ(globals.GetFlags().GetNames().size(), 1u);
  EXPECT_EQ(*globals.GetFlags().GetNames().begin(), "skill_shadow_leap");
  globals.ClearFlag("Skill_shadow_leap");
  EXPECT_FALSE(globals.IsFlagSet("skill_shadow_leap"));
}

TEST_F(GameGlobalsTest, DebugOutputFollowsItsSetting)
{
  // The reference stays in use after the start, because a changed setting must take effect without
  // another start.
  Settings& settings = Start().GetSettings();
  EXPECT_FALSE(IsDebugOutputEnabled());
  settings.Set("Debug", "on");
  EXPECT_TRUE(IsDebugOutputEnabled());
  settings.Set("Debug", "false");
  EXPECT_FALSE(IsDebugOutputEnabled());
}

TEST_F(GameGlobalsTest, TheEndOfTheStartUpIsToldOnceToEveryone)
{
  struct Listener : IVisCallbackHandler_cl
  {
    void OnHandleCallback(IVisCallbackDataObject_cl*) override { ++m_Calls; }
    int m_Calls = 0;
  };
  GameGlobals& globals = Start();
  Listener early;
  globals.RegisterStartUpComplete(&early);
  EXPECT_EQ(early.m_Calls, 0);
  globals.NotifyStartUpComplete();
  // The second notification must not reach the listener again.
  globals.NotifyStartUpComplete();
  EXPECT_EQ(early.m_Calls, 1);

  Listener late;
  // Whoever registers after the notification is called at once, or it would wait forever.
  globals.RegisterStartUpComplete(&late);
  EXPECT_EQ(late.m_Calls, 1);
}

TEST_F(GameGlobalsTest, ConstantsKeepWhatTheFileLacks)
{
  // Each bad value is handled alone and doesn't spoil its neighbours. Commas and spaces both
  // separate numbers, 999 is limited to 255, and a fourth number is the alpha value. Two numbers
  // are too few for a colour, so colorGreen keeps its default, as dps does for "nan". The damage
  // of -3 ends as 1.
  m_Program.Write("Data/constants.xml", R"(<anything>
    <camera dof_default_focuspoint="12.5"/>
    <securitycamera colorRed="1, 2 3" colorGreen="9 9" colorYellow="999 0 0 128"/>
    <uvlight dps="nan"/>
    <morvikJumpStomp damageAmount="-3" soundEffect="boom"/>
    <threedirlighting values="1 2 3 4"/>
    <dialog listenerOffset="1 2 3"/>
  </anything>)");
  const GameConstants& constants = Start().GetConstants();
  EXPECT_EQ(constants.camera.dof_default_focuspoint, 12.5f);
  EXPECT_EQ(constants.camera.dof_default_focusdepth, 5000.0f);
  EXPECT_EQ(constants.securitycamera.colorRed, VColorRef(1, 2, 3));
  EXPECT_EQ(constants.securitycamera.colorGreen, VColorRef(111, 236, 0));
  EXPECT_EQ(constants.securitycamera.colorYellow, VColorRef(255, 0, 0, 128));
  EXPECT_EQ(constants.uvlight.dps, GameConstants().uvlight.dps);
  EXPECT_EQ(constants.morvikJumpStomp.damageAmount, 1);
  EXPECT_EQ(constants.morvikJumpStomp.soundEffect, "boom");
  EXPECT_EQ(constants.threedirlighting[3], 4.0f);
  EXPECT_EQ(constants.dialog.listenerOffset, hkvVec3(1, 2, 3));
}

// This test must be the last one, because packs stay mounted.
TEST_F(GameGlobalsTest, PacksGoBeforeFoldersAndFilmsLieBesideThem)
{
  // The packs and the loose files hold the same names with different contents, so the values read
  // below show which of them won.
  m_Program.Write("Data.vaelpack", MakePack({{"version.txt", "packed"}, {"texts_common.csv", "_audiolocale,en"}}));
  m_Program.Write("LocaText_en.vaelpack", MakePack({{"texts.csv", "place,packed", true}}));
  m_Program.Write("Data/version.txt", "loose");
  m_Program.Write("LocaText_en/texts.csv", "place,loose");
  m_Program.Write("Data/Localization_Common/Video/common/intro.wmv", "film");
  m_Program.Write("Data/Localization_Common/Voices/en/dlg_1.ogg", "voice");
  const GameGlobals& globals = Start();
  EXPECT_EQ(globals.GetVersion(), "packed");
  EXPECT_EQ(globals.GetTexts().GetText("place"), "packed");
  EXPECT_TRUE(Vision::File.Exists("dlg_1.ogg"));
  // The path uses backslashes, though the film was written with slashes; the lookup has to accept
  // both.
  const VString film = globals.GetDataDirectory() + "\\Localization_Common\\Video\\common\\intro.wmv";
  EXPECT_TRUE(Vision::File.Exists(film.AsChar()));
}
