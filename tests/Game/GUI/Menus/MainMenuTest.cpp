/*
 * Walks the main menu from the title picture to new games, chapters, challenges and credits, and
 * checks how saves, progress and campaign files decide what can be pressed. A test usually writes
 * its files and settings first and then calls GoToMainMenu, so that the menu opens on them. A mode
 * of PlayGameMode afterwards shows that a scene has started, and MainMenuMode that the menu has
 * kept control. Progress is a list of entries such as "rooftop,7,0;": level, gift points and
 * record in seconds.
 */
#include "Engine/Gui/Controls/Controls.h"
#include "tests/Game/GUI/MenuTest.h"

namespace
{
class MainMenuTest : public MenuTest
{
protected:
  static bool IsPlaying(const char* event)
  {
    const std::vector<VString> events = VSoundManager::GlobalManager().GetPlayingEvents();
    return std::ranges::find(events, VString(event)) != events.end();
  }
  // Switching to the mode that is already current does not enter it again, so the detour through
  // kGameMode_None makes the menu start anew with the changed progress.
  void ReopenMainMenu()
  {
    GetGameModeManager()->SwitchMode(kGameMode_None);
    GoToMainMenu();
  }
};
}

TEST_F(MainMenuTest, TitleWaitsForANewPressAndSharesItsFrame)
{
  GetApp().UnloadScene();
  VInput::InjectControl(GetControlCode("CT_KB_ENTER"), 1.0f);
  RunSeconds(kFrameTime);
  GetGameModeManager()->SwitchMode(kGameMode_PreTitle);
  // The key has been down since before the title began, so holding it on is no new press, and the
  // title has to stay.
  Hold("KB_ENTER", 1.0f);
  EXPECT_EQ(GetMode(), "PreTitleMode");
  // The smart pointer keeps the control alive, so the later comparison can't be met by a new
  // control at the same address.
  const VSmartPtr<VDlgControlBase> picture = FindControlOnScreen("pretitleback");
  EXPECT_TRUE(Shows("ui_pressstart"));

  for (int press = 0; press < 2; ++press)  // the second press happens while the title picture is still fading
  {
    VInput::InjectControl(GetControlCode("CT_KB_ENTER"), 1.0f);
    VInput::InjectControl(GetControlCode("CT_KB_ENTER"), 0.0f);
    RunSeconds(0.125f);
  }
  Settle();
  // Had the second press reached the menu behind the picture, it could have started a game or
  // opened the question about automatic saves.
  EXPECT_EQ(GetMode(), "MainMenuMode");
  EXPECT_EQ(FindControlOnScreen("pretitleback"), picture);
  EXPECT_FALSE(Shows("ui_xbox_warn_autosaves"));
  EXPECT_FALSE(Shows("ui_pressstart"));
}

TEST_F(MainMenuTest, EntriesOpenWithSavesAndProgress)
{
  const struct
  {
    const char* progress;
    bool hasChapters;
    bool hasChallenges;
  } cases[] = {
      {"", false, false}, {"sanc,0,0;", false, false}, {"rooftop,0,0;", true, false}, {"undercroft,0,0;", true, true}};
  for (const auto& row : cases)
  {
    GetSettings().Set("Campaign.Progress", row.progress);
    ReopenMainMenu();
    EXPECT_EQ(IsEnabled("chapters"), row.hasChapters) << row.progress;
    EXPECT_EQ(IsEnabled("challenges"), row.hasChallenges) << row.progress;
    EXPECT_FALSE(IsEnabled("continue") || IsEnabled("load"));
    EXPECT_TRUE(IsSelected("newgame"));
  }

  ReplaceFile("dlc1.xml", "<campaign><level id='dlc_wing' map='Test/Empty'/></campaign>");
  // The menu stays open here, and the progress is still that of the last row, so the chapters have
  // to be enabled after the change too.
  GetApp().m_IsCampaignChanged = true;
  Settle();
  EXPECT_TRUE(IsEnabled("chapters"));
}

TEST_F(MainMenuTest, ContinueLoadsTheLastSaveOrSaysWhyNot)
{
  ASSERT_TRUE(GetSaves().SaveToSlot(3));
  GoToMainMenu();
  Tap("KB_ENTER");
  EXPECT_EQ(GetMode(), "PlayGameMode");
  EXPECT_FALSE(FindControlOnScreen("pretitleback"));

  GetSaves().GetSaveSlots().at(3).state = SaveSlotState::Older;
  GoToMainMenu();
  Tap("KB_ENTER");
  EXPECT_TRUE(Shows("ui_loadsave_unknown_error"));
}

TEST_F(MainMenuTest, NewStoriesAskBeforeTheyReplaceAutomaticSaves)
{
  ReplaceFile("campaign.xml", R"(<campaign><level id="sanc" map="Test/Empty" chapter="1" previewId="sanc"/>
    <level id="rooftop" map="Test/Empty" chapter="3" previewId="sanc"/></campaign>)");
  GetSettings().Set("Campaign.Progress", "rooftop,7,0;");
  ASSERT_TRUE(GetSaves().SaveToSlot(kSaveSlot_FirstAuto));
  GoToMainMenu();
  Click("newgame");
  EXPECT_TRUE(Shows("ui_xbox_warn_autosaves"));
  EXPECT_EQ(GetMode(), "MainMenuMode");
  Tap("KB_ENTER");
  EXPECT_EQ(GetMode(), "PlayGameMode");

  GoToMainMenu();
  Click("chapters");
  Tap("KB_ENTER");
  EXPECT_TRUE(Shows("ui_xbox_warn_autosaves"));
  EXPECT_EQ(GetMode(), "MainMenuMode");
  Tap("KB_ENTER");
  EXPECT_EQ(GetMode(), "PlayGameMode");

  // With a start scene, the title leads straight into the game: no key is pressed and no question
  // is answered.
  GetApp().UnloadScene();
  GetApp().m_StartScene = "Test/Empty";
  GetGameModeManager()->SwitchMode(kGameMode_PreTitle);
  Settle();
  EXPECT_EQ(GetMode(), "PlayGameMode");
}

TEST_F(MainMenuTest, ChaptersFlipAndStartALevel)
{
  // Rooftop has the map Test/Empty and the others Test/None, so reaching PlayGameMode at the end
  // tells that rooftop was the one started.
  ReplaceFile("campaign.xml", R"(<campaign><level id="sanc" map="Test/None" chapter="1" previewId="sanc"/>
    <level id="undercroft" map="Test/None" chapter="2" previewId="sanc"/>
    <level id="rooftop" map="Test/Empty" chapter="3" previewId="sanc"/></campaign>)");
  GetSettings().Set("Campaign.Progress", "rooftop,7,0;");
  GoToMainMenu();
  Click("chapters");
  EXPECT_EQ(TextOf("sp"), "");
  Hold("KB_RIGHT", 2.0f);  // skips the locked chapter, and stops at the last one
  EXPECT_EQ(TextOf("name"), GetText("ui_scene_rooftop_name"));
  EXPECT_EQ(TextOf("sp"), "Gift points in all: 7");
  EXPECT_EQ(FindControlOnScreen("next")->GetAlpha(), 0.0f);
  Click("prev");
  EXPECT_EQ(TextOf("name"), GetText("ui_scene_sanc_name"));
  Tap("MOUSE_WHEEL_DOWN KB_ENTER");
  Tap("KB_ENTER");  // yes, the automatic saves may be replaced
  EXPECT_EQ(GetMode(), "PlayGameMode");
}

TEST_F(MainMenuTest, ChallengesShowRecordAndTrophy)
{
  ReplaceFile("campaign.xml", R"(<campaign>
    <level id="a" map="None" challenge="true" previewId="sanc" gold="60" silver="90" bronze="120"/>
    <level id="b" map="None" challenge="true" previewId="sanc" gold="60" silver="90" bronze="120"/>
    <level id="c" map="None" challenge="true" previewId="sanc" gold="60" silver="90" bronze="120"/></campaign>)");
  // A limit counts as reached when it is met exactly: b with 120 seconds equals bronze and gets a
  // cup, c with 125 gets none, and a with 0 shows no time at all.
  GetSettings().Set("Campaign.Progress", "a,0,0;b,0,120;c,0,125;");
  GoToMainMenu();
  Click("challenges");
  EXPECT_FALSE(FindControlOnScreen("time"));
  Tap("KB_RIGHT");
  EXPECT_THAT(TextOf("time"), testing::HasSubstr("02:00"));
  EXPECT_TRUE(FindControlOnScreen("time_cup"));
  Tap("KB_RIGHT");
  EXPECT_FALSE(FindControlOnScreen("time_cup"));

  Click("start");  // the scene is missing
  EXPECT_EQ(GetMode(), "MainMenuMode");
  EXPECT_FALSE(GetApp().IsLoadingScreenShowing());
  EXPECT_TRUE(IsEnabled("newgame"));
}

TEST_F(MainMenuTest, CreditsFormatTheirLinesAndEnd)
{
  // The text begins with a UTF-8 byte order mark, which must not show. Only the first {quit} of
  // the line is replaced. loc_credits is inserted at its place, but its own reference to itself is
  // dropped, so it can't repeat without end.
  ReplaceFile("credits.txt", "\xEF\xBB\xBF**Title**\n*Heading*\n**\nto {quit} or {quit}\n[loc_credits]\n{} {open\n");
  ReplaceFile("loc_credits.txt", "local\n[loc_credits]\n");
  GoToMainMenu();
  Click("credits");
  std::vector<std::string> lines;
  const VMenuItemCollection& controls = *FindControlOnScreen("credits")->GetItems();
  for (const VDlgControlBase* line : controls)
    lines.push_back(line->GetText().AsChar());
  EXPECT_THAT(lines, testing::ElementsAre("Title", "Heading", "", "to Quit or {quit}", "local", "{} {open"));
  EXPECT_NEAR(controls.GetAt(1)->GetPosition().y - controls.GetAt(0)->GetPosition().y, 58.0f, 0.1f);
  EXPECT_TRUE(IsPlaying("vael/music/credits"));

  Tap("KB_ENTER");  // the credits run five times as fast
  // The press and its Settle take about 0.6 seconds, so the end has to come between 4.6 and 7.1
  // seconds after the key.
  RunSeconds(4.0f);
  EXPECT_FALSE(Shows("newgame"));
  RunSeconds(2.5f);
  EXPECT_TRUE(IsSelected("credits"));
  EXPECT_TRUE(IsPlaying("vael/music/menu"));
}

TEST_F(MainMenuTest, EndOfTheCampaignShowsTheCredits)
{
  GetApp().m_ShowCreditsOnMainMenu = true;
  GetApp().RequestScene(VaelApp::kNoScene, kGameMode_MainMenu);
  // GoToMainMenu would settle until the fades are over. A tenth of a second catches the curtain
  // while it still covers the scene: without red, and more than half opaque.
  RunSeconds(0.1f);
  auto* curtain = VCast<VImageControl>(FindControlOnScreen("pretitleback"));
  ASSERT_TRUE(curtain);
  const VColorRef color = curtain->Image()[curtain->GetCurrentState()].color;
  EXPECT_TRUE(color.r == 0 && color.a > 128) << "a picture flashes between the last scene and the credits";
  Settle();
  EXPECT_TRUE(Shows("credits_thanks"));
  EXPECT_FALSE(Shows("newgame"));
}

TEST_F(MainMenuTest, DamagedPagesLeadBack)
{
  ReplaceFile("credits.txt", "");
  ReplaceFile("GUI/Dialogs/MainMenu.xml", "");
  ReplaceFile("GUI/Dialogs/LoadSave.xml", "<root><DIALOG/></root>");
  ReplaceFile("GUI/Dialogs/Options_gameplay.xml", "<root><DIALOG");
  // Without a save, load would be disabled, and newgame at the end would have nothing to ask
  // about.
  GetSaves().SaveToSlot(kSaveSlot_FirstAuto);
  Tap("KB_ESC");
  for (const char* entry : {"load", "options"})
  {
    Click(entry);
    Settle();
    EXPECT_TRUE(Shows("exittomainmenu")) << entry;
  }

  GoToMainMenu();
  const int dialogs = CountOpenDialogs();
  for (const char* entry : {"load", "options", "credits"})
  {
    Click(entry);
    EXPECT_TRUE(Shows("newgame")) << entry;
    EXPECT_EQ(CountOpenDialogs(), dialogs) << entry;
  }
  Click("newgame");
  EXPECT_TRUE(Shows("ui_xbox_warn_autosaves"));
}

TEST_F(MainMenuTest, BackQuitsWhenTheMainPageIsDamaged)
{
  ReplaceFile("GUI/Dialogs/MainMenu_Main.xml", "<root><DIALOG");
  GoToMainMenu();
  EXPECT_FALSE(GetApp().WantsToQuit());
  Tap("PAD_B");
  EXPECT_TRUE(GetApp().WantsToQuit());
}
