/*
 * Tests the HUD and the cheat menu in a running game with an avatar in play mode. The tests call
 * the parts of the HUD directly or press controls, let time pass, and then look at the texts on
 * the screen or at the open dialogs. Many expectations depend on how long each step runs, because
 * elements fade, expire and wait for one another. Text and cheat files are read from the data
 * directory, and some tests write their own there first.
 */
#include "Engine/Base/Files/Files.h"
#include "Engine/Gui/Controls/Controls.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Selection/SelectionView.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/GUI/Controls/ProgressBars.h"
#include "Game/GUI/GuiContexts.h"
#include "Game/GUI/Hud/AwarenessRadar.h"
#include "Game/GUI/Hud/BloodDrop.h"
#include "Game/GUI/Hud/CheatMenu.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/GUI/Modes/ChallengeModes.h"
#include "Game/GUI/Modes/PlayGameMode.h"
#include "tests/Support/GuiGameTest.h"
#include "tests/Support/HudElements.h"
#include "tests/Support/ScreenTexts.h"

#include <set>

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace
{
class HudTest : public GuiGameTest
{
protected:
  HudTest()
  {
    // The avatar is in place before play mode begins, so the HUD finds him from its first frame
    // on.
    GetGame().m_Avatar = Spawn<Avatar>();
    GetGameModeManager()->SwitchMode(kGameMode_Play);
  }
  // Runs before the destructor of the base class, so the game no longer points to the avatar when
  // the rest is torn down.
  ~HudTest() override { GetGame().m_Avatar = nullptr; }

  GUIIngame& GetHud() { return *GetGUIIngame(); }
  // GetTextsOnScreen ends each text with a line break, so the expected text needs one too.
  VString GetLine(const char* id) { return m_Globals->GetTexts().ResolveText(id) + "\n"; }
  VDialog* FindDialog(const char* name)
  {
    // Matches a part of the file name and takes the first hit, so "ShadowLeap" would also find
    // "ShadowLeap_Help". Null means that no such dialog is open, which says nothing about
    // visibility: a hidden dialog is found as well.
    for (VDialog* dialog : GetMainGUIContext()->GetDialogs())
      if (dialog->GetFileName().Contains(name))
        return dialog;
    return nullptr;
  }
};
}

TEST_F(HudTest, NoticesShowOneAtATimeInRealTime)
{
  // The game runs at a tenth of its speed, yet the times below are real seconds.
  GetGame().BlendTimeScale(0.1f, 0.1f, 0.0f);
  for (const char* id : {"ui_notice_ai_hostile", "ui_notice_ai_suspicious", "ui_notice_ai_hostile"})
    GetHud().m_Notices.QueueNotice(id);
  RunSeconds(1.0f);
  GetGame().PushBlock(BlockKind::Gui);
  // The blocked time does not count against the notice. It was queued four seconds before it is
  // checked below, but it gives way to the next one only 1.5 seconds after that.
  RunSeconds(2.0f);
  EXPECT_EQ(GetTextsOnScreen(), "");
  GetGame().PopBlock(BlockKind::Gui);
  RunSeconds(1.0f);
  EXPECT_EQ(GetTextsOnScreen(), GetLine("ui_notice_ai_hostile"));
  RunSeconds(1.5f);
  EXPECT_EQ(GetTextsOnScreen(), GetLine("ui_notice_ai_suspicious"));
  RunSeconds(3.0f);
  EXPECT_EQ(GetTextsOnScreen(), "");
}

TEST_F(HudTest, AChallengeEndsWithinASecondAfterTheLastGuard)
{
  GetGame().m_SceneName = "Museum/NocturneRun";
  // The guard exists before the challenge starts; without one there would be nobody left to wait
  // for.
  Enemy* guard = Spawn<Enemy>({1000, 0, 0});
  GetGame().m_ChallengeMode = true;
  RunSeconds(3.0f);
  GetHud().m_Notices.QueueNotice("ui_notice_ai_bodyfound");
  // Three seconds of play and ten for the mistake make about 13; the limit leaves half a second of
  // slack.
  EXPECT_GT(m_Globals->m_LevelTime, 12.5f) << "a mistake costs ten seconds";
  EXPECT_THAT(GetTextsOnScreen().AsChar(), HasSubstr("(+10)"));
  // Hides the panel, because the end of the challenge must not depend on it.
  m_Globals->GetSettings().Set("Debug.HideChallengeInsceneMenu", "true");
  guard->Kill(true, hkvVec3::Unset(), nullptr);
  // The promised second and a little slack for the frames around it.
  RunSeconds(1.1f);
  EXPECT_NE(GetCurrentGameMode<ChallengeExtroMode>(), nullptr) << "also without its panel";
}

TEST_F(HudTest, WhatIsNoticedAfterTheEndOfALostChallengeIsNotToldOnItsResult)
{
  GetGame().m_ChallengeMode = true;
  // The death comes first, so the notice reaches a challenge that is already lost.
  GetGame().m_Avatar->Die(hkvVec3::Unset());
  GetHud().m_Notices.QueueNotice("ui_notice_ai_bodyfound");
  EXPECT_EQ(GetTextsOnScreen(), "");
}

TEST_F(HudTest, EventTextsStackAndKeepClearOfTheLetterbox)
{
  GetHud().m_Notices.SetHudOffset(30.0f);
  GetHud().m_Notices.ShowEventText("old");
  RunSeconds(2.5f);
  GetHud().m_Notices.ShowEventText("new");
  RunSeconds(2.5f);
  // The first text is five seconds old by now and still there. The newer one stands above it.
  EXPECT_EQ(GetTextsOnScreen(), "new\r\nold\n");
  GetHud().m_Notices.SetHudOffset(75.0f);
  const VDialog& dialog = *FindDialog("EventText");
  // The distance from the start is 75, not 105: a new offset replaces the earlier 30 instead of
  // adding to it.
  EXPECT_EQ(dialog.GetPosition().y - dialog.GetStartPosition().y, 75.0f);

  // An empty text clears the stack, so the next one appears without the old lines beneath it.
  GetHud().m_Notices.ShowEventText("");
  RunSeconds(0.3f);
  GetHud().m_Notices.ShowEventText("alone");
  EXPECT_EQ(GetTextsOnScreen(), "alone\n");
}

TEST_F(HudTest, NoTextShinesThroughAMenu)
{
  GetHud().m_Notices.ShowEventText("reward");
  GetHud().m_Conversation.ShowSubtitle("line");
  RunSeconds(1.0f);
  GetGameModeManager()->SwitchMode(kGameMode_InGameMenu);
  RunSeconds(1.0f);
  EXPECT_THAT(GetTextsOnScreen().AsChar(), testing::Not(testing::AnyOf(HasSubstr("reward"), HasSubstr("line"))));
  GetGameModeManager()->SwitchMode(kGameMode_Play);
  RunSeconds(0.5f);
  // The exact comparison also shows that the reward does not come back, although just 2.5 seconds
  // have passed since it appeared.
  EXPECT_EQ(GetTextsOnScreen(), "line\n") << "the conversation goes on";
}

TEST_F(HudTest, OnlySubtitlesAndRewardsStayOverAScene)
{
  // Turns the goal marks on; otherwise their absence below would prove nothing.
  m_Globals->GetSettings().SetInt("Gameplay.mission_goal", 1);
  const auto showEverything = [this] {
    GetHud().m_Notices.ShowEventText("reward");
    GetHud().m_Notices.SetXpProgress(0.5f);
    GetHud().m_Notices.QueueNotice("ui_notice_ai_hostile");
    GetHud().m_Lessons.ShowTutorialMessage("infotext_walk", "");
    GetHud().m_Gauges.SetProgressBar(0.5f);
    GetHud().m_Marks.SetMissionMarker("clock", {500, 0, 100});
    GetHud().m_Conversation.ShowSubtitle("line");
    RunSeconds(0.5f);
  };
  showEverything();
  GetGame().PushBlock(BlockKind::Gui);
  // Called before and during the block, so elements that were already there must go and new ones
  // must not appear.
  showEverything();
  std::set<VString> names;
  for (const HudElement& element : GetHudElements())
    names.insert(VPathHelper::GetFilenameNoExt(element.dialog->GetFileName().AsChar()));
  // The set is sorted, so the names are expected in alphabetical order.
  EXPECT_THAT(names, testing::ElementsAre("DialogSubtitle", "EventText", "XpProgress"));
  // The reward's time runs on during the scene, so it ends without waiting for the block to be
  // lifted.
  RunSeconds(5.0f);
  EXPECT_FALSE(GetTextsOnScreen().Contains("reward")) << "it has been read";
}

TEST_F(HudTest, ATutorialMessageFollowsTheDeviceAndTheHud)
{
  EXPECT_EQ(GetHud().m_Lessons.ShowTutorialMessage("infotext_leap", "plain"), 1);
  // Any key of the keyboard makes it the current device, and the message changes to the variant
  // whose ID ends in "_mouse". A button of the pad brings back the plain ID.
  Tap("CT_KB_W");
  EXPECT_EQ(GetTextsOnScreen(), GetLine("infotext_leap_mouse"));
  Tap("CT_PAD_B");
  EXPECT_EQ(GetTextsOnScreen(), GetLine("infotext_leap"));
  // Once for a hide of a few frames and once for a long one. No frame runs between showing the HUD
  // and the check, so the text has to be back at once.
  for (const float hiddenTime : {0.05f, 1.0f})
  {
    GetHud().SetVisible(false);
    RunSeconds(hiddenTime);
    EXPECT_EQ(GetTextsOnScreen(), "");
    GetHud().SetVisible(true);
    EXPECT_EQ(GetTextsOnScreen(), GetLine("infotext_leap"));
  }
}

TEST_F(HudTest, EveryLessonFitsIntoItsBox)
{
  std::vector<VString> lines;
  ReadFileLines("texts.csv", lines);
  int count = 0;
  for (const VString& line : lines)
  {
    if (!line.View().starts_with("infotext_"))
      continue;
    // The ID reaches up to the first comma of the line, so "infotext_walk,..." gives
    // "infotext_walk".
    const VString id(line.View().substr(0, line.View().find(',')));
    GetHud().m_Lessons.ShowTutorialMessage(id, "");
    // Gives the label a few frames with the new text before its lines are counted.
    RunSeconds(0.1f);
    auto& label = FindDialog("TutorialMessage")->Items().Require<VTextLabel>("TEXT");
    EXPECT_LE(static_cast<float>(label.GetNumLines()) * label.GetLineHeight(), label.GetSize().y) << id.AsChar();
    ++count;
  }
  // Keeps the test from passing without having checked anything, for example if the IDs began
  // differently.
  EXPECT_GT(count, 10);
}

// Returns the longest text whose ID begins like that.
static VString GetLongestText(const char* beginning)
{
  std::vector<VString> lines;
  ReadFileLines("texts.csv", lines);
  VString longest;
  for (const VString& line : lines)
  {
    if (!line.BeginsWith(beginning))
      continue;
    // Compares the resolved texts, not the lines of the file, because those also hold the ID.
    // Among texts of equal length the first one stays, and without a match the result is empty.
    const VString text = GetGameGlobals()->GetTexts().ResolveText(line.Mid(0, line.Find(",")));
    if (text.GetLength() > longest.GetLength())
      longest = text;
  }
  return longest;
}

// Returns names instead of a count, so that a failed comparison with "" tells which dialogs
// collide.
static std::string GetOverlaps()
{
  std::string pairs;
  for (const auto& [lower, upper] : GetHudOverlaps())
    pairs += std::string(upper->GetFileName().AsChar()) + " covers " + lower->GetFileName().AsChar() + "\n";
  return pairs;
}

TEST_F(HudTest, NoElementCoversAnother)
{
  const VSmartPtr<IVGUIContext> main = GetMainGUIContext();
  // Makes the dialog visible by hand, since no part of the HUD drives it here. The text is set
  // just when an item is named.
  const auto show = [&](const char* name, const char* item = nullptr, const VString& text = "") {
    VDialog* dialog = main->ShowDialog(FormatString("GUI\\Dialogs\\%s.xml", name).AsChar());
    dialog->SetVisible(true);
    if (item)
      dialog->Items().Require(item).SetText(text);
  };
  for (const hkvVec2 size : {hkvVec2(1920, 1080), hkvVec2(1920, 1440), hkvVec2(2560, 1080)})  // 16:9, 4:3, 64:27
  {
    // The old dialogs go and the sizes change before anything is opened, so each dialog is laid
    // out for the screen under test.
    main->CloseAllDialogs();
    main->SetClientSize(size.x, size.y);
    main->SetGUISpace(size.x, size.y, 0.0f, 0.0f);
    VisRenderContext_cl::GetMainContext()->SetViewport(0, 0, static_cast<int>(size.x), static_cast<int>(size.y));
    // The longest reward with a large bonus, used three times below, stands for a full stack of
    // event texts.
    const VString reward = GetLongestText("ui_notice_xp_") + " (+1000 XP)";
    for (const char* name : {"Bloodpoints", "ShadowLeap", "DamageOverTime", "AiZoneState", "Progressbar", "XpProgress",
                             "SkillSelector", "ShadowLeap_Help"})
      show(name);
    show("AiStateMessage", "TEXT", GetLongestText("ui_notice_"));
    show("EventText", "TEXT", reward + "\r\n" + reward + "\r\n" + reward);
    show("DialogSubtitle", "TEXT", GetLongestText("dlg_"));
    show("TutorialMessage", "TEXT", GetLongestText("infotext_"));
    show("ChallengeInScene", "time", "Time: 12:34");
    EXPECT_EQ(GetOverlaps(), "");
  }
}

TEST_F(HudTest, AChoicePreselectsTheDifficulty)
{
  m_Globals->GetSettings().Set("Gameplay.difficulty", "normal");
  // The mask 0x3B is 111011 in binary. Bit 2 is missing, so the third choice is not offered. The
  // result is the preselected index counted from 0: "normal" is the second choice and gives 1.
  EXPECT_EQ(GetHud().m_Conversation.ShowPlayerChoice(
                {"choice_difficultyeasy", "choice_difficultynormal", "choice_difficultyhard"}, 0x3B),
            1);
  VMenuItemCollection& items = FindDialog("PlayerChoice")->Items();
  EXPECT_TRUE(items.Require("TEXT2").IsSelected());
  EXPECT_NEAR(items.Require<VImageControl>("SELECTOR").Image()[kState_Normal].transform->xAxis.x, 0.5f, 1e-5f);
  const std::vector<VRectanglef> boxes = GetHud().m_Conversation.GetPlayerChoiceTextBoxes();
  ASSERT_EQ(boxes.size(), 6u);
  // The boxes count from 0 but the items from 1, so box 1 belongs to TEXT2. A choice that is not
  // offered keeps its place with an empty box.
  EXPECT_EQ(boxes[1], items.Require("TEXT2").GetBoundingBox());
  EXPECT_EQ(boxes[2], VRectanglef()) << "masked out";

  GetHud().m_Conversation.SetPlayerChoiceSelection(0.5f, 0);
  EXPECT_TRUE(items.Require("TEXT1").IsSelected() && !items.Require("TEXT2").IsSelected());
  // A question that is not about the difficulty has nothing to preselect, which is reported as -1.
  EXPECT_EQ(GetHud().m_Conversation.ShowPlayerChoice({"continue"}, 1), -1);
}

TEST_F(HudTest, BarsClampTheirValues)
{
  for (const auto& [value, fraction] : {std::pair(-0.5f, 0.0f), {0.25f, 0.25f}, {2.0f, 1.0f}})
  {
    ExecuteCommandLine(FormatString("ui_progressbar %f", value).AsChar());
    // The full bar is 408 wide, so 0.25 gives 102, and values outside 0 to 1 end at 0 or 408.
    EXPECT_EQ(FindDialog("Progressbar")->Items().Require("BAR").GetSize().x, 408.0f * fraction);
  }
  // Without a value the command ends the bar; it gets a moment to disappear.
  ExecuteCommandLine("ui_progressbar");
  RunSeconds(0.3f);
  EXPECT_EQ(FindDialog("Progressbar"), nullptr);

  GetHud().m_Notices.SetXpProgress(0.25f);
  auto& bar = FindDialog("XpProgress")->Items().Require<ProgressBar>("xp");
  // The two images meet at the value: the front one covers 0 to 0.25 and the back one the rest.
  EXPECT_TRUE(bar.image[kState_Normal].range.max.x == 0.25f && bar.backImage[kState_Normal].range.min.x == 0.25f);
  GetHud().m_Notices.SetXpProgress(9.0f);
  EXPECT_EQ(bar.value, 1.0f);
}

TEST_F(HudTest, RewardsAndLessonsEndWithTheAvatar)
{
  GetGame().m_Avatar->AddExperience("ui_notice_xp_special", 50, 0, false);
  GetHud().m_Lessons.ShowTutorialMessage("infotext_walk", "walk");
  GetGame().m_Avatar->Die(hkvVec3::Unset());
  GetGameModeManager()->SwitchMode(kGameMode_GameOver);
  RunSeconds(1.0f);
  // Asked for again after the death, because a lesson that starts late must stay away just like
  // one that was already showing.
  GetHud().m_Lessons.ShowTutorialMessage("infotext_walk", "walk");
  RunFrames();
  EXPECT_FALSE(GetTextsOnScreen().Contains("50") || GetTextsOnScreen().Contains("Light is what"));
  // The dialog may stay open as long as it is hidden.
  EXPECT_FALSE(FindDialog("XpProgress")->IsVisible());
}

TEST_F(HudTest, AResetLeavesNothingOfTheScene)
{
  GetHud().m_Notices.QueueNotice("ui_notice_ai_hostile");
  GetHud().m_Notices.QueueNotice("ui_notice_ai_suspicious");
  GetHud().m_Notices.ShowEventText("event");
  GetHud().m_Lessons.ShowTutorialMessage("infotext_walk", "walk");
  EXPECT_EQ(GetHud().m_Conversation.ShowSubtitle("one"), 1);
  EXPECT_EQ(GetHud().m_Conversation.ShowSubtitle("two"), 2);
  GetHud().m_Conversation.ShowPlayerChoice({"continue"}, 1);
  GetHud().m_Gauges.SetProgressBar(0.5f);
  GetGame().UpdateMissionGoalPosition("here", "", {1, 2, 3});
  // A goal in another zone gets no marker, so one of the two is left.
  GetGame().UpdateMissionGoalPosition("there", "another zone", {1, 2, 3});
  RunFrames();
  EXPECT_EQ(GetHud().m_Marks.GetMissionMarkers().size(), 1u);

  // The reset has to work without an avatar. Showing the HUD again afterwards would bring back
  // whatever the reset had forgotten.
  GetGame().m_Avatar = nullptr;
  GetHud().Reset();
  GetHud().SetVisible(true);
  RunSeconds(1.0f);
  for (const VDialog* dialog : GetMainGUIContext()->GetDialogs())
    EXPECT_FALSE(dialog->IsVisible()) << dialog->GetFileName().AsChar();
  EXPECT_TRUE(GetHud().m_Marks.GetMissionMarkers().empty());
}

TEST_F(HudTest, BloodTrailsRestartOnlyWhereTheTraceLetsThem)
{
  const std::pair<const char*, bool> cases[] = {{"0 0 3400\nnot a line\n", true}, {"0 0 0\n", false}, {"", false}};
  for (const auto& [trace, restarts] : cases)
  {
    m_Data.Write("GUI/blood_drop_trace.txt", trace);
    // The trace is loaded before the dialog is created, so that the new drop starts with it. A
    // line that cannot be read is skipped, and an empty trace is allowed.
    BloodDrop::LoadTrace();
    auto& drop = ShowDialog("<DIALOG><control ID='a' class='BloodDrop' size='500,1080'/></DIALOG>")
                     .Items()
                     .Require<BloodDrop>("a");
    // Thirty ticks of a whole second are long enough to tell the cases apart: trails that restart
    // are found below 2.45, the others at or above it.
    for (int second = 0; second < 30; ++second)
      drop.OnTick(1.0f);
    ASSERT_EQ(drop.GetTrails().size(), 8u);
    for (const BloodDrop::Trail& trail : drop.GetTrails())
      EXPECT_EQ(trail.progress < 2.45f, restarts) << trace;
  }
}

// Cheat menu

TEST_F(HudTest, TheCheatMenuRunsEntriesOfBothFiles)
{
  VString log;
  new ConsoleCommand("log", "", [&](const ConsoleArgs& args) { log += args.GetString(1); });
  // The command before the first heading goes into an entry called "unknown". The comment and the
  // empty line add nothing, so this file gives two entries and the one for the scene adds the
  // third.
  m_Data.Write("GUI/cheatmenu.txt", "log a\r\n# note\r\n\r\n=Two\r\nlog b\r\nlog c");
  m_Data.Write("GUI/cheatmenu_Yard.txt", "=Three\nlog d\n");
  GetGame().m_SceneName = "Museum/Yard";
  GetGame().OpenCheatMenu();
  const CheatMenu& menu = *GetGame().GetCheatMenu();
  ASSERT_EQ(menu.GetEntries().size(), 3u);
  EXPECT_TRUE(menu.GetEntries()[0].name == "unknown" && menu.GetEntries()[1].name == "Two");

  // Nothing is selected when the menu opens, so this key runs nothing and no "a" is logged yet.
  Tap("CT_KB_ENTER");
  // Holding the key repeats it. The selection stops at the last entry, index 2, instead of
  // starting over.
  Hold("CT_KB_DOWN", 1.0f);
  RunSeconds(1.0f);
  Hold("CT_KB_DOWN", 0.0f);
  EXPECT_EQ(menu.GetSelection(), 2);
  // The number picks the second entry whatever is selected, runs both of its commands and closes
  // the menu. That logs "bc".
  Tap("CT_KB_2");
  EXPECT_EQ(GetGame().GetCheatMenu(), nullptr);

  GetGame().OpenCheatMenu();
  // A reopened menu starts without a selection again, so one step down reaches the first entry,
  // which logs "a".
  Tap("CT_PAD_DOWN");
  Tap("CT_PAD_A");
  GetGame().OpenCheatMenu();
  Tap("CT_KB_ESC");
  EXPECT_EQ(log, "bca");
  EXPECT_TRUE(!GetGame().GetCheatMenu() && GetGame().GetPlayGameMode()) << "the key that closes it does not pause";
}

TEST_F(HudTest, ACheatMenuWithoutEntriesHasNothingToRun)
{
  GetGame().OpenCheatMenu();
  Tap("CT_KB_ENTER");
  EXPECT_TRUE(GetGame().GetCheatMenu());
}

TEST_F(HudTest, TheCheatMenuWaitsBehindAMessageBox)
{
  m_Data.Write("GUI/cheatmenu.txt", "=Hide\nShowGui false");
  GetHud().SetVisible(true);
  GetGame().OpenCheatMenu();
  Tap("CT_KB_DOWN");
  GetHud().ShowMessageBox("ui_title");
  // Neither the number nor the confirmation may reach the menu while the box is open. The box
  // itself also ignores a key that comes this early.
  Tap("CT_KB_1");
  Tap("CT_KB_ENTER");
  EXPECT_EQ(GetGame().modalCount, 1) << "the player hasn't noticed it yet";
  RunSeconds(0.5f);
  Tap("CT_KB_ENTER");
  // This press closes the box and nothing else; if the menu got it too, the HUD would already be
  // hidden.
  EXPECT_TRUE(GetGame().modalCount == 0 && GetGame().GetCheatMenu() && GetHud().IsVisible());
  Tap("CT_KB_ENTER");
  EXPECT_FALSE(GetHud().IsVisible());
}

TEST_F(HudTest, CheatNamesShowConsoleVariables)
{
  VString value = "7";
  VString loop = "$test.loop";
  new ConsoleStringVariable(value, "test_value", "");
  new ConsoleStringVariable(loop, "test.loop", "");
  // A name ends at the comma or the exclamation mark, and an unknown one becomes empty. A dollar
  // sign without a name stays as it is. A value is not expanded again, so a variable that names
  // itself does not loop.
  const std::pair<const char*, const char*> cases[] = {
      {"a $test_value, $unknown!", "a 7, !"}, {"5 $ each", "5 $ each"}, {"end$", "end$"}, {"$test.loop", "$test.loop"}};
  for (const auto& [text, expanded] : cases)
    EXPECT_EQ(ExpandConsoleVariables(text), expanded);
}

TEST_F(HudTest, BloodPointsStandInTheMiddleOfTheirRow)
{
  Avatar& avatar = *GetGame().m_Avatar;
  avatar.m_Blood.BloodPoints = 1;
  avatar.m_Blood.BloodPointsMax = 3;
  RunFrames(2);
  VDialog* row = FindDialog("Bloodpoints");
  ASSERT_TRUE(row);
  std::vector<float> places;
  // One point of three: the first place shows a full drop, the other two their empty slots.
  for (const char* id : {"0", "1_back", "2_back"})
  {
    EXPECT_TRUE(row->Items().Require(id).IsVisible()) << id;
    places.push_back(row->Items().Require(id).GetPosition().x);
  }
  // The places are 33 apart, with the second of the three at 150. A fourth slot would exceed the
  // maximum and stays hidden.
  EXPECT_EQ(places, std::vector({117.0f, 150.0f, 183.0f}));
  EXPECT_FALSE(row->Items().Require("3_back").IsVisible());
}

// A lesson shows them by force, also at home, where they are hidden.
TEST_F(HudTest, BloodPointsOutlastALesson)
{
  for (const auto& [scene, isShown] : {std::pair("Museum/Nocturne", true), {"Sanctuary/Attic", false}})
  {
    GetGame().m_SceneName = scene;
    GetHud().SetVisible(true);
    // True forces the row to show in both scenes; after the end of the force, the scene decides
    // again.
    GetHud().m_Gauges.UpdateBloodPoints(true);
    EXPECT_TRUE(FindDialog("Bloodpoints")->IsVisible());
    GetHud().m_Gauges.EndForcedBloodPoints();
    RunSeconds(1.0f);
    EXPECT_EQ(FindDialog("Bloodpoints")->IsVisible(), isShown) << scene;
  }
}

TEST_F(HudTest, ADropThatIsSpentAtOnceStaysAway)
{
  Avatar& avatar = *GetGame().m_Avatar;
  avatar.m_Blood.BloodPointsMax = 3;
  // The second drop is gained and lost again within a few frames, while it may still be on its way
  // in. Neither that nor the flash below may leave it standing.
  for (const int points : {1, 2, 1})
  {
    avatar.m_Blood.BloodPoints = points;
    RunFrames(2);
  }
  GetHud().m_Gauges.FlashBloodPointSlots();
  RunSeconds(1.0f);
  VMenuItemCollection& items = FindDialog("Bloodpoints")->Items();
  EXPECT_FALSE(items.Require("1").IsVisible());
  EXPECT_TRUE(items.Require("1_back").IsVisible());
  // After a second the flash has died down and the empty slot has its resting colour again.
  EXPECT_EQ((*items.Require("1_back").GetImageStates())[kState_Normal].color, VColorRef(61, 61, 61));
}

TEST_F(HudTest, GoalsTellTheirDistance)
{
  m_Globals->GetSettings().SetInt("Gameplay.mission_goal", 1);
  // 100 units are one metre, so 3100 units read as 31 m.
  GetHud().m_Marks.SetMissionMarker("clock", GetGame().m_Avatar->GetPosition() + hkvVec3(3100, 0, 0));
  RunFrames(2);
  EXPECT_THAT(GetTextsOnScreen().AsChar(), testing::HasSubstr("31 m"));
  GetHud().m_Marks.RemoveMissionMarker("clock");
  RunFrames(2);
  EXPECT_EQ(GetTextsOnScreen(), "");
}

TEST_F(HudTest, TheExperienceBarGlidesToTheNewProgress)
{
  Avatar& avatar = *GetGame().m_Avatar;
  avatar.m_Experience.XPNeededForSkillPoint = 500;
  // 1000 points are exactly two skill points of 500, so the bar starts at 0. With 250 more it is
  // at 250 of 500, which is 0.5.
  avatar.m_Experience.XP = 1000;
  avatar.AddExperience(nullptr, 250, 0, true);
  VDialog* dialog = FindDialog("XpProgress");
  ASSERT_TRUE(dialog);
  const auto* bar = dialog->GetItems()->FindItem<ProgressBar>("xp");
  // No frame has run yet, so the bar still shows the old progress.
  EXPECT_EQ(bar->value, 0.0f);
  RunSeconds(1.0f);
  EXPECT_EQ(bar->value, 0.5f);
  RunSeconds(2.5f);
  EXPECT_FALSE(dialog->IsVisible());
}

TEST_F(HudTest, AQuickSlotSendsOnlyALearnedSkillToTheHand)
{
  Avatar& avatar = *GetGame().m_Avatar;
  avatar.m_DpadSkillSlots = {0, 1, 4, 0};  // up, right, down, left
  m_Globals->SetFlag("skill_confuse");
  // Has to follow the flag, or the manager would not yet know that the skill is learned.
  avatar.GetSkillManager().UpdateValues();
  RunFrames(2);
  for (const bool isLearned : {true, false})
  {
    // Right holds skill 1, which the flag above has taught; down holds skill 4, which is not
    // learned. Both open the selector, but just the first goes on to the flying ring.
    Tap(isLearned ? "CT_PAD_RIGHT" : "CT_PAD_DOWN");
    EXPECT_TRUE(FindDialog("SkillSelector"));
    RunSeconds(0.5f);
    EXPECT_EQ(FindDialog("SkillRing_Flyer") != nullptr, isLearned);
    RunSeconds(2.0f);
    EXPECT_FALSE(FindDialog("SkillSelector") || FindDialog("SkillRing_Flyer"));
  }
  // The failed attempt with the second slot does not change the selection.
  EXPECT_EQ(avatar.GetSkillManager().GetSelectedSkill()->m_Id, "confuse");
}
