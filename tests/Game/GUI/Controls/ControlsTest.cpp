/*
 * Feeds keyboard, pad and mouse input to menus, a tick bar and message boxes, and checks focus,
 * choices and modal state. The test dialog sets up a navigator when it is built and asks it for a
 * choice on every tick, adding each chosen name to one string, so that double or missing
 * confirmations show up. The message box tests do the same with words logged by the callbacks.
 * Focus and held keys last from one input to the next, so the order of taps and waits matters.
 */
#include "Engine/Gui/Context.h"
#include "Game/App/Display.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/GUI/Controls/Buttons.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/MenuNavigator.h"
#include "Game/GUI/Controls/MessageBoxDialog.h"
#include "Game/GUI/Controls/ProgressBars.h"
#include "tests/Support/GuiGameTest.h"

// A menu of all controls that are made from the template "MainMenuItem".
class NavigatedDialog : public VDialog
{
  V_DECLARE_CLASS

public:
  bool Build(TiXmlElement* element, const char* path, bool write) override
  {
    VDialog::Build(element, path, write);
    m_Navigator.marker = Items().FindItem("marker");
    m_Navigator.normalTextOffsetX = 120.0f;
    m_Navigator.selectedTextOffsetX = 160.0f;
    HighlightMenuControl(m_Navigator, Items(), "MainMenuItem");
    return true;
  }
  void OnTick(float seconds) override
  {
    VDialog::OnTick(seconds);
    if (const MenuChoice choice = NavigateMenu(m_Navigator, true, false, true); choice.confirmed)
      m_Chosen += choice.name;
  }
  VString GetFocus() const { return m_Navigator.GetCurrentItem() ? m_Navigator.GetCurrentItem()->GetIDName() : ""; }

  MenuNavigator m_Navigator;
  VString m_Chosen;
};
V_DEFINE_CLASS(NavigatedDialog, VDialog, GameModule);

namespace
{
class ControlsTest : public GuiGameTest
{
protected:
  // Shows items of 100 x 50 units. Each text contains the ID, the position and further attributes.
  NavigatedDialog& ShowMenu(const std::vector<std::string>& items)
  {
    std::string text = "<DIALOG class='NavigatedDialog'><control ID='marker' visible='false'/>";
    for (const std::string& item : items)
      text += "<control template='MainMenuItem' size='100,50' " + item + "/>";
    return static_cast<NavigatedDialog&>(ShowDialog(text + "</DIALOG>"));
  }
  NavigatedDialog& ShowColumn()
  {
    return ShowMenu({"ID='a' pos='10,100'", "ID='b' pos='10,200'", "ID='c' pos='10,300'", "ID='d' pos='10,400'"});
  }

  void Ask(MessageBoxMode mode, const char* yes = "yes", const char* no = "no")
  {
    const auto log = [this](const char* word) {
      return word ? MessageBoxDialog::Callback([this, word] { m_Answers += word; }) : nullptr;
    };
    MessageBoxDialog::Show(GetMainGUIContext(), "ui_title", mode, false, log(yes), log(no));
  }

  VString m_Answers;
};
}

// Navigation

TEST_F(ControlsTest, TheFirstFocusIsTheTopLeftEnabledItem)
{
  // Height decides first, but 4 units count as the same row, where the item further left wins. In
  // the third case 4 units to the left are too few, and the first item keeps the focus.
  const std::pair<std::vector<std::string>, const char*> cases[] = {
      {{"ID='a' pos='0,100'", "ID='b' pos='300,50'"}, "b"},
      {{"ID='a' pos='300,50'", "ID='b' pos='0,54'"}, "b"},
      {{"ID='a' pos='300,50'", "ID='b' pos='296,50'"}, "a"},
      {{"ID='a' enabled='false'", "ID='b' pos='0,9' visible='false'", "ID='c' pos='0,99'"}, "c"},
      {{"ID='a' enabled='false'"}, ""}};
  for (const auto& [items, focus] : cases)
    EXPECT_EQ(ShowMenu(items).GetFocus(), focus) << items[0];
}

TEST_F(ControlsTest, DirectionsPickTheNearestItemAndDoNotWrap)
{
  // Going down from top, left and right are equally near, and right is taken. Going right from
  // there finds nothing, so the focus stays.
  NavigatedDialog& menu = ShowMenu({"ID='top' pos='200,0'", "ID='left' pos='100,100'", "ID='right' pos='300,100'"});
  const std::pair<const char*, const char*> steps[] = {{"CT_KB_UP", "top"},
                                                       {"CT_PAD_DOWN", "right"},
                                                       {"CT_PAD_RIGHT", "right"},
                                                       {"CT_KB_LEFT", "left"},
                                                       {"CT_PAD_LEFT_STICK_Y", "top"}};
  for (const auto& [control, focus] : steps)
  {
    Tap(control);
    EXPECT_EQ(menu.GetFocus(), focus) << control;
  }
}

TEST_F(ControlsTest, AHeldKeyRepeatsAndTheLookFollowsTheFocus)
{
  NavigatedDialog& menu = ShowColumn();
  // The press moves at once from a to b, and the first repeat falls between 0.28 and 0.38 seconds.
  Hold("CT_KB_DOWN", 1.0f);
  RunSeconds(0.28f);
  EXPECT_EQ(menu.GetFocus(), "b");
  RunSeconds(0.1f);
  EXPECT_EQ(menu.GetFocus(), "c");
  Hold("CT_KB_DOWN", 0.0f);
  RunSeconds(0.4f);

  const VTextStates& focused = menu.Items().Require<VPushButton>("c").Text();
  const VTextStates& left = menu.Items().Require<VPushButton>("a").Text();
  EXPECT_EQ(menu.m_Navigator.marker->GetPosition(), hkvVec2(10, 300));
  // The focused item looks selected even in its normal state, and the one that lost the focus
  // looks normal even in its selected state, so the look depends on the navigator and not on the
  // mouse.
  EXPECT_TRUE(focused[kState_Normal].offset.x == 160.0f && focused[kState_Normal].color == focused.m_FocusedColor);
  EXPECT_TRUE(left[kState_Selected].offset.x == 120.0f && left[kState_Selected].color == left.m_NormalColor);
}

TEST_F(ControlsTest, TheMouseFocusesWhenItMovesAndConfirmsOnlyWhatItIsOver)
{
  NavigatedDialog& menu = ShowColumn();
  MoveMouseTo({50, 320});
  EXPECT_EQ(menu.GetFocus(), "c");
  Tap("CT_MOUSE_LEFT_BUTTON");
  // The mouse stays over c, yet Enter confirms b, which has the focus. At (900, 900) the click
  // hits nothing and adds no letter, while the pad still confirms b.
  Tap("CT_KB_UP");
  Tap("CT_KB_ENTER");
  MoveMouseTo({900, 900});
  Tap("CT_MOUSE_LEFT_BUTTON");
  Tap("CT_PAD_A");
  EXPECT_EQ(menu.m_Chosen, "cbb");

  menu.FadeOut();
  Tap("CT_PAD_A");
  EXPECT_EQ(menu.m_Chosen, "cbb") << "a fading menu chooses nothing more";
}

TEST_F(ControlsTest, AMouseThatWasLeftSomewhereWaitsForItsClick)
{
  MoveMouseTo({50, 320});
  NavigatedDialog& menu = ShowColumn();
  RunFrames(2);
  Tap("CT_KB_ENTER");
  EXPECT_EQ(menu.m_Chosen, "a");
  Tap("CT_MOUSE_LEFT_BUTTON");
  EXPECT_EQ(menu.m_Chosen, "ac");
}

TEST_F(ControlsTest, ArrowKeysAndMovementKeysMoveTheFocus)
{
  NavigatedDialog& menu = ShowColumn();
  Tap("CT_KB_DOWN");
  RunSeconds(0.4f);
  Tap("CT_KB_S");
  RunSeconds(0.4f);
  Tap("CT_KB_ENTER");
  EXPECT_EQ(menu.m_Chosen, "c");
}

TEST_F(ControlsTest, OnlyAMouseButtonThatCanBeSeenTakesAClick)
{
  // All three lie at the same place. The first is hidden by its group and the second by its alpha,
  // so neither may swallow the click meant for the third.
  VDialog& dialog = ShowDialog(R"(<DIALOG>
    <control ID="group" class="VItemContainer" visible="false"><control ID="a" class="MouseButton" size="9,9"/></control>
    <control ID="clear" class="MouseButton" size="9,9" alpha="0"/>
    <control ID="shown" class="MouseButton" size="9,9"/></DIALOG>)");
  Tap("CT_MOUSE_LEFT_BUTTON");
  EXPECT_TRUE(TakeButtonClick(dialog.Items(), "shown")) << "an earlier button would have taken the press";
  EXPECT_FALSE(TakeButtonClick(dialog.Items(), "shown"));
}

// Bars

TEST_F(ControlsTest, ATickBarLightsTicksAndReportsDrags)
{
  auto& bar = ShowDialog(
                  "<DIALOG><control ID='a' class='ProgressTickBar' pos='100,100' size='200,20' ticks='0' min='5' "
                  "max='5'/></DIALOG>")
                  .Items()
                  .Require<ProgressTickBar>("a");
  // No ticks and an empty range cannot be divided, so 20 ticks and a range of 1 are used: 1 / 20 =
  // 0.05. The bar then runs from 5 to 6, and 1e30 has to be limited to the last tick.
  EXPECT_FLOAT_EQ(bar.GetIncrement(), 0.05f);
  for (const auto& [value, ticks] : {std::pair(4.0f, 0), {5.5f, 10}, {6.0f, 20}, {1e30f, 20}})
  {
    bar.SetValue(value);
    EXPECT_EQ(bar.currentTick, ticks) << value;
  }

  bar.onValueChanged = [](ProgressTickBar& changed, float value) { changed.SetValue(value); };
  bar.SetValue(5.0f);
  Hold("CT_MOUSE_LEFT_BUTTON", 1.0f);
  RunFrames();
  MoveMouseTo({150, 110});
  RunSeconds(0.3f);
  EXPECT_EQ(bar.value, 5.0f) << "the button went down elsewhere";
  Hold("CT_MOUSE_LEFT_BUTTON", 0.0f);
  RunFrames();
  Hold("CT_MOUSE_LEFT_BUTTON", 1.0f);
  RunFrames();
  // x = 150 is 50 of 200 units along the bar: 5 + 0.25 = 5.25. At 250 it is 5.75.
  EXPECT_FLOAT_EQ(bar.value, 5.25f);
  MoveMouseTo({250, 110});
  RunSeconds(0.3f);
  EXPECT_FLOAT_EQ(bar.value, 5.75f);
}

TEST(ColorFromFloats, TruncatesAndSaturates)
{
  // 0.5 * 255 = 127.5 is cut to 127, and 1.5 is limited to 255.
  EXPECT_EQ(ColorFromFloats(1.5f, 0.5f, 0.0f, 1.0f), VColorRef(255, 127, 0));
}

// Message box

TEST_F(ControlsTest, AMessageBoxRunsTheCallbackOfItsAnswerOnce)
{
  // Going back answers no in a YesNo box, but runs the only callback of an Ok box and none in an
  // OkBack box.
  const struct
  {
    MessageBoxMode mode;
    const char* no;
    const char* control;
    const char* answer;
  } cases[] = {{MessageBoxMode::YesNo, "no", "CT_PAD_A", "yes"},
               {MessageBoxMode::YesNo, "no", "CT_KB_ENTER", "yes"},
               {MessageBoxMode::YesNo, "no", "CT_KB_ESC", "no"},
               {MessageBoxMode::Ok, nullptr, "CT_PAD_B", "yes"},
               {MessageBoxMode::OkBack, nullptr, "CT_PAD_B", ""}};
  for (const auto& test : cases)
  {
    m_Answers = "";
    Ask(test.mode, "yes", test.no);
    EXPECT_TRUE(GetGame().guiModal && GetGame().modalCount == 1);
    Tap(test.control);
    // The box is already answered, so this second press must not run anything.
    Tap("CT_KB_ENTER");
    EXPECT_EQ(m_Answers, test.answer) << test.control;
    EXPECT_FALSE(GetGame().guiModal || GetGame().modalCount != 0);
    RunSeconds(0.2f);
    EXPECT_EQ(MessageBoxDialog::GetCurrent(), nullptr);
  }
}

TEST_F(ControlsTest, AQuestionBeforeALossBeginsOnNoAndTakesWhatHasTheFocus)
{
  // An empty answer means no, as only yes has a callback here. Enter and the pad's A confirm
  // whatever has the focus instead of meaning yes.
  const std::pair<std::vector<const char*>, const char*> cases[] = {
      {{"CT_KB_ENTER"}, ""},
      {{"CT_PAD_A"}, ""},
      {{"CT_KB_LEFT", "CT_KB_ENTER"}, "yes"},
      {{"CT_PAD_LEFT", "CT_PAD_A"}, "yes"},
      {{"CT_KB_LEFT", "CT_KB_RIGHT", "CT_KB_ENTER"}, ""},
      {{"CT_KB_LEFT", "CT_KB_ESC"}, ""},
  };
  for (const auto& [controls, answer] : cases)
  {
    m_Answers = "";
    MessageBoxDialog::AskBeforeLoss(GetMainGUIContext(), "ui_title", [this] { m_Answers += "yes"; });
    MessageBoxDialog& box = *MessageBoxDialog::GetCurrent();
    EXPECT_TRUE(box.Items().Require("no_button").IsSelected() && box.Items().Require("no").IsSelected());
    // The mouse moves the focus to yes and the key below moves it back to no, so the confirming
    // key must not go by what the mouse is over.
    MoveMouseTo(box.Items().Require("yes_button").GetBoundingBox().GetCenter());
    Tap("CT_KB_RIGHT");  // the mouse stays there
    for (const char* control : controls)
    {
      Tap(control);
      RunSeconds(0.4f);
    }
    EXPECT_EQ(m_Answers, answer) << controls.front();
  }
}

TEST_F(ControlsTest, NothingBehindAMessageBoxActs)
{
  NavigatedDialog& menu = ShowColumn();
  Ask(MessageBoxMode::YesNo);
  Tap("CT_KB_DOWN");
  MoveMouseTo({50, 320});
  Tap("CT_MOUSE_LEFT_BUTTON");
  EXPECT_EQ(m_Answers, "") << "a click beside the buttons";
  MoveMouseTo(MessageBoxDialog::GetCurrent()->Items().Require("no_button").GetBoundingBox().GetCenter());
  Tap("CT_MOUSE_LEFT_BUTTON");
  Ask(MessageBoxMode::YesNo);
  MoveMouseTo({900, 900});
  Tap("CT_KB_ENTER");
  EXPECT_EQ(m_Answers, "noyes");
  EXPECT_EQ(menu.GetFocus(), "a");
  EXPECT_EQ(menu.m_Chosen, "");
}

TEST_F(ControlsTest, EveryMessageBoxGivesItsModalCountBack)
{
  // Without a context there is no box, so this must not leave a count behind.
  MessageBoxDialog::Show(nullptr, "ui_title", MessageBoxMode::Ok, false);
  Ask(MessageBoxMode::YesNo);
  // Replacing the open box runs its no callback and swaps its count for the new one's, so the
  // count stays at 1.
  MessageBoxDialog::Show(GetMainGUIContext(), "ui_title", MessageBoxMode::Ok, true,
                         [this] { Ask(MessageBoxMode::YesNo, "never", "never"); });
  EXPECT_EQ(m_Answers, "no") << "a replaced box is cancelled";
  EXPECT_EQ(GetGame().modalCount, 1);

  Tap("CT_KB_ENTER");
  RunSeconds(0.5f);
  EXPECT_EQ(GetGame().modalCount, 1) << "its callback has opened the next one";
  // Closing runs neither callback, or "never" would be among the answers.
  MessageBoxDialog::CloseCurrent();
  EXPECT_EQ(GetGame().modalCount, 0);

  // The smart pointer is a temporary and takes its context with it at the end of this statement.
  MessageBoxDialog::Show(VSmartPtr<IVGUIContext>(new VGUIMainContext), "ui_title", MessageBoxMode::Ok, false);
  EXPECT_EQ(GetGame().modalCount, 0) << "the box has gone with its context";
  EXPECT_EQ(m_Answers, "no");
}

TEST_F(ControlsTest, AQuestionCanBeAnsweredWithoutItsFile)
{
  m_Data.Write("GUI/Dialogs/MessageBox.xml", "<root><DIALOG");
  m_Errors.Forget();
  // Both boxes have to do without the broken file, yet only one error is reported.
  for (const char* control : {"CT_PAD_A", "CT_PAD_B"})
  {
    Ask(MessageBoxMode::YesNo);
    Tap(control);
  }
  EXPECT_EQ(m_Answers, "yesno");
  EXPECT_EQ(m_Errors.GetTexts().size(), 1u);
}
