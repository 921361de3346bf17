#include "Engine/Gui/Controls/Controls.h"
#include "Engine/Gui/Tween.h"
#include "Engine/Media/Input/Input.h"
#include "tests/Support/GuiFixture.h"
#include "tests/Support/HeardErrors.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

// Logs its calls, and runs the functions that a test sets for Build and OnTick.
class ProbeDialog : public VDialog
{
  V_DECLARE_CLASS

public:
  static inline std::vector<std::string> s_Log;
  static inline std::function<bool(ProbeDialog&)> s_OnBuild;
  std::function<void()> m_OnTick;

  bool Build(TiXmlElement* element, const char* path, bool write) override
  {
    const auto onBuild = std::exchange(s_OnBuild, nullptr);
    return VDialog::Build(element, path, write) && (!onBuild || onBuild(*this));
  }
  void OnTick(float seconds) override
  {
    VDialog::OnTick(seconds);
    s_Log.push_back(std::string("tick ") + GetIDName().AsChar());
    if (const auto onTick = std::exchange(m_OnTick, nullptr))
      onTick();
  }
  void OnClosing() override
  {
    const VSmartPtr<IVGUIContext> context = GetContext();
    context->CloseDialog(this);
    s_Log.push_back(std::string("close ") + GetIDName().AsChar());
  }
};
V_DEFINE_CLASS(ProbeDialog, VDialog, Vision::EngineModule);

namespace
{
class DialogTest : public testing::Test, public GuiWorld
{
protected:
  DialogTest() { ProbeDialog::s_Log.clear(); }

  ProbeDialog* ShowProbe(const std::string& id, const std::string& attributes = "")
  {
    return static_cast<ProbeDialog*>(Show("<DIALOG class='ProbeDialog' ID='" + id + "' " + attributes + "/>"));
  }
  std::string GetOrder()
  {
    std::string order;
    for (const VDialog* dialog : m_Context->GetDialogs())
      order += dialog->GetIDName();
    return order;
  }

  HeardErrors m_Errors;
};
}

TEST_F(DialogTest, NewDialogsComeToTheFrontButStayBehindTopmostOnes)
{
  ShowProbe("a", "order='2'");
  ShowProbe("M", "order='-100'");
  ProbeDialog::s_OnBuild = [&](ProbeDialog&) { return ShowProbe("c") != nullptr; };
  ShowProbe("b", "order='-10'");
  EXPECT_EQ(GetOrder(), "Mcba") << "a dialog opened by a Build is in front of the one being built";
  m_Context->GetDialogs().GetAt(3)->BringToFront();
  EXPECT_EQ(GetOrder(), "Macb");
  m_Context->GetDialogs().SortByOrder();
  EXPECT_EQ(GetOrder(), "Mbca");

  ProbeDialog::s_OnBuild = [](ProbeDialog&) { return false; };
  EXPECT_EQ(ShowProbe("x"), nullptr);
  EXPECT_EQ(GetOrder(), "Mbca");
}

TEST_F(DialogTest, ATickMayOpenAndCloseDialogsAndRunAFrameOfItsOwn)
{
  ProbeDialog* back = ShowProbe("back");
  ShowProbe("hidden", "visible='false'");
  ShowProbe("front")->m_OnTick = [&] {
    back->Close();
    ShowProbe("new");
    Tick();
  };
  Tick();
  EXPECT_THAT(ProbeDialog::s_Log, ElementsAre("tick front", "close back", "tick hidden"));
}

TEST_F(DialogTest, ATickMayReleaseItsContext)
{
  ShowProbe("back");
  const VSmartPtr<ProbeDialog> front = ShowProbe("front");
  const VWindowWeakPtr<VDialog> weak = front.Get();
  front->m_OnTick = [&] { m_Context = nullptr; };
  Tick();
  EXPECT_THAT(ProbeDialog::s_Log, ElementsAre("tick front", "tick back", "close front", "close back"));
  EXPECT_FALSE(weak || front->GetContext() || front->IsVisible());
}

TEST_F(DialogTest, FadesRunFromTheirPresentValueAndEndHiddenOrClosed)
{
  const VSmartPtr<VDialog> dialog = Show("<DIALOG fadeTime='0.5' fadeInOnShow='true'/>");
  Tick(0.25f);
  EXPECT_EQ(dialog->GetFadeValue(), 0.5f);
  dialog->FadeOut();
  Tick(0.125f);
  dialog->FadeIn();
  EXPECT_EQ(dialog->GetFadeValue(), 0.25f);
  Tick(0.5f);
  EXPECT_TRUE(dialog->IsFadedIn());

  dialog->FadeOut();
  Tick(0.5f);
  EXPECT_TRUE(dialog->IsOpen() && !dialog->IsVisible());
  dialog->SetVisible(true);
  Tick();
  EXPECT_TRUE(dialog->IsFadedIn()) << "showing a hidden dialog ends its fade-out";

  dialog->FadeOutAndDelete();
  Tick(0.5f);
  EXPECT_FALSE(dialog->IsOpen());
}

TEST_F(DialogTest, ControlsInheritFromTemplates)
{
  m_Files.Write("GUI/Templates.xml", R"(<root>
    <template name="Base" class="VPushButton" size="10,20">
      <text value="[$label$]" color="1,2,3"><selected color="9,9,9,9"/></text>
    </template>
    <template name="Wide" template="Base" size="30,20"/>
    <template name="Group" class="VItemContainer" pos="5,5"><control ID="first" template="Wide" label="$name$"/></template>
    </root>)");
  VDialog* dialog = Show(R"(<DIALOG pos="100,0">
    <control ID="a" template="Wide" label="A"><text scale="2" focused="7,7,7"/></control>
    <control ID="group" template="Group" name="B"><control ID="second"/></control></DIALOG>)");

  auto& button = dialog->Items().Require<VPushButton>("a");
  EXPECT_EQ(button.Template(), "Wide");
  EXPECT_EQ(button.GetSize(), hkvVec2(30, 20));
  EXPECT_EQ(button.GetText(), "[A]");
  EXPECT_EQ(button.Text()[kState_MouseOver].scale, 2.0f);
  EXPECT_EQ(button.Text()[kState_Selected].color, VColorRef(9, 9, 9, 9));
  EXPECT_EQ(button.Text().m_FocusedColor, VColorRef(7, 7, 7));

  const VMenuItemCollection& group = dialog->Items().Require<VItemContainer>("group").Items();
  ASSERT_EQ(group.Count(), 2);
  EXPECT_EQ(group.GetAt(0)->GetText(), "[B]");
  EXPECT_EQ(group.GetAt(0)->GetAbsPosition(), hkvVec2(105, 5));
  EXPECT_EQ(dialog->Items().FindItem("first"), nullptr) << "lookups do not descend";
  EXPECT_THAT(m_Errors.GetTexts(), testing::IsEmpty());
}

TEST_F(DialogTest, PlacedWindowsFollowTheCanvas)
{
  VDialog* dialog = Show(R"(<DIALOG place="center" size="1920,1080"><control ID="fill" place="fill"/>
    <control ID="corner" place="right bottom" pos="-10,-20" size="100,50"/><control ID="plain" pos="7,8"/></DIALOG>)");
  dialog->Items().Require("corner").SetPosition(dialog->Items().Require("corner").GetPosition() + hkvVec2(0, 3));
  m_Context->SetClientSize(2560, 1080);
  EXPECT_EQ(dialog->GetStartPosition(), hkvVec2(320, 0));
  EXPECT_EQ(dialog->Items().Require("fill").GetBoundingBox(), (VRectanglef{{0, 0}, {2560, 1080}}));
  EXPECT_EQ(dialog->Items().Require("corner").GetAbsPosition(), hkvVec2(2450, 1013));
  EXPECT_EQ(dialog->Items().Require("plain").GetAbsPosition(), hkvVec2(327, 8));
}

TEST_F(DialogTest, DamagedFilesAreReportedOnceWithTheirLine)
{
  m_Files.Write("GUI/Templates.xml", R"(<root><template name="Loop" template="Loop"/>
    <template name="Bomb" class="VItemContainer"><control template="Bomb"/></template></root>)");
  const struct
  {
    const char* dialog;
    const char* warning;
    bool opens;
  } cases[] = {
      {"<DIALOG>\n<control></DIALOG>", "Dialog1.xml (line #3)", false},
      {"<DIALOG class='VTextLabel'/>", "Dialog2.xml (line #2): \"VTextLabel\" is not a dialog class", false},
      {"<MENU/>", "no DIALOG element", false},
      {"<DIALOG>\n<control class='Nothing'/></DIALOG>", "Dialog4.xml (line #3): \"Nothing\"", true},
      {"<DIALOG size='1,nan'/>", "size=\"1,nan\"", true},
      {"<DIALOG visible='yes'/>", "visible=\"yes\"", true},
      {"<DIALOG template='Lost'/>", "\"Lost\" is unknown", true},
      {"<DIALOG template='Loop'/>", "Templates.xml (line #1): the template \"Loop\" is nested too deeply", true},
      {"<DIALOG><control template='Bomb'/></DIALOG>", "\"Bomb\" is nested too deeply", true},
      {"<DIALOG><control class='VTextLabel'><text font='lost'/></control></DIALOG>", "lost.xml", true},
  };
  int number = 0;
  for (const auto& test : cases)
  {
    SCOPED_TRACE(test.dialog);
    m_Errors.Forget();
    EXPECT_EQ(Show(test.dialog) != nullptr, test.opens);
    m_Context->ShowDialog(FormatString("Dialog%i.xml", ++number).AsChar());
    ASSERT_EQ(m_Errors.GetTexts().size(), 1u);
    EXPECT_THAT(m_Errors.GetTexts()[0].AsChar(), testing::HasSubstr(test.warning));
  }
}

TEST_F(DialogTest, AMissingControlGetsAStandIn)
{
  VDialog* dialog = Show("<DIALOG/>");
  dialog->Items().Require<VItemContainer>("frame").Items().Require<VTextLabel>("text").SetText("kept");
  EXPECT_EQ(dialog->Items().Require<VItemContainer>("frame").Items().Require("text").GetText(), "kept");
  EXPECT_EQ(dialog->Items().Count(), 0);
  EXPECT_EQ(m_Errors.GetTexts().size(), 1u);
}

TEST_F(DialogTest, OnlyTheFrontMostVisibleControlIsUnderTheMouse)
{
  bool isPadActive = false;
  VGUIManager::GlobalManager().SetDeviceSource([&] { return isPadActive; });
  VGUIManager::GlobalManager().SetMouseMode(true, false, false);
  VDialog* dialog = Show(R"(<DIALOG><control ID="low" place="fill"/><control ID="high" place="fill"/>
    <control place="fill" alpha="0"/><control place="fill" visible="false"/></DIALOG>)");
  Tick();
  EXPECT_EQ(dialog->Items().Require("high").GetCurrentState(), kState_MouseOver);
  EXPECT_EQ(dialog->Items().Require("low").GetCurrentState(), kState_Normal);
  isPadActive = true;
  Tick();
  EXPECT_EQ(dialog->Items().Require("high").GetCurrentState(), kState_Normal);
}

// Tweens

TEST_F(DialogTest, QueuedTweensRunOneAfterAnother)
{
  VDlgControlBase& image = *Show("<DIALOG><control class='VImageControl'/></DIALOG>")->Items().GetAt(0);
  image.Animate<AlphaTween>(TweenMode::Queue, 0.0f, 0.25f);
  image.Animate<PositionTween>(TweenMode::Queue, hkvVec2(8, 0), 0.0f);
  image.Animate<PositionTween>(TweenMode::Queue, hkvVec2(16, 0), 0.25f, TweenInterpolation::Ease);
  image.Animate<VisibleTween>(TweenMode::Queue, false, 0.125f);
  Tick(0.125f);
  EXPECT_NEAR(image.GetAlpha(), 0.5f, 0.01f);
  EXPECT_EQ(image.GetPosition().x, 0.0f);
  Tick(0.125f + 0.0625f);
  EXPECT_EQ((*image.GetImageStates())[kState_Selected].color.a, 0);
  EXPECT_NEAR(image.GetPosition().x, 8 + 8 * 0.15625f, 0.01f);
  Tick(0.1875f);
  EXPECT_TRUE(image.GetPosition().x == 16.0f && image.IsVisible());
  Tick(0.125f);
  EXPECT_FALSE(image.IsVisible() || image.HasTweens());
}

TEST_F(DialogTest, AReplacingTweenRemovesOnlyItsOwnKind)
{
  VDlgControlBase& label = *Show("<DIALOG><control class='VTextLabel'/></DIALOG>")->Items().GetAt(0);
  label.Animate<PositionTween>(TweenMode::Replace, hkvVec2(100, 0), 1.0f);
  label.Animate<OffsetTween>(TweenMode::Replace, hkvVec2(40, 0), 0.5f);
  label.Animate<PositionTween>(TweenMode::Replace, hkvVec2(0, 5), 0.25f);
  Tick(1.0f);
  EXPECT_EQ(label.GetPosition(), hkvVec2(0, 5));
  EXPECT_EQ((*label.GetTextStates())[kState_Normal].offset, hkvVec2(40, 0));
}

TEST_F(DialogTest, TweensSurviveWhatTheirCallbacksDo)
{
  VDialog* dialog = Show("<DIALOG><control/><control/></DIALOG>");
  VDlgControlBase* first = dialog->Items().GetAt(0);
  VDlgControlBase* second = dialog->Items().GetAt(1);
  first->Animate<SizePulseTween>(TweenMode::Queue, 0.5f, 1.5f, 15.0f);
  dialog->AddTween(std::make_unique<AlphaTween>(*first, 0.0f, 10.0f), TweenMode::Parallel);
  second->Animate<WaitUntilFinishedTween>(TweenMode::Queue, *first);
  second->Animate<CallbackTween>(TweenMode::Queue, [](VWindowBase& window) {
    window.ClearTweens();
    window.Animate<SizeTween>(TweenMode::Parallel, hkvVec2(3, 3), 0.125f);
    return true;
  });
  Tick(1.0f);
  EXPECT_EQ(second->GetSize(), hkvVec2()) << "a pulse never ends";
  dialog->Items().Remove(first);
  Tick(0.25f);
  EXPECT_EQ(second->GetSize(), hkvVec2(3, 3));
  EXPECT_FALSE(dialog->HasTweens());
}

// Text

TEST_F(DialogTest, LabelsWrapAtSpacesAndLineFeeds)
{
  auto& label = Show("<DIALOG><control ID='a' class='VTextLabel' size='200,10'><text wrap='true'/></control></DIALOG>")
                    ->Items()
                    .Require<VTextLabel>("a");
  const std::pair<const char*, int> cases[] = {{"", 0},
                                               {"short", 1},
                                               {"one\r\ntwo\n\nfour", 4},
                                               {"midnight midnight midnight", 3},
                                               {"midnight                          ", 1},
                                               {"\uE105mid\uE103night\uE105\uE103\uE105\uE103", 1},
                                               {"WWWWWWWWWWWWWWW", 3}};
  for (const auto& [text, lines] : cases)
  {
    label.SetText(text);
    EXPECT_EQ(label.GetNumLines(), lines) << text;
  }
  EXPECT_EQ(label.GetLineHeight(), 35.0f);
}

TEST_F(DialogTest, TextIdsFollowTheLanguageAndPlainTextsStay)
{
  VString language = "en ";
  VGUIManager::GlobalManager().SetTextSource([&](std::string_view id) { return language + id; });
  VDialog* dialog = Show(R"(<DIALOG><control class="VTextLabel"><text id="yes"/></control>
    <control class="VTextLabel"><text id="no"/></control></DIALOG>)");
  dialog->Items().GetAt(1)->SetText("plain");
  language = "de ";
  VGUIManager::GlobalManager().RefreshTexts();
  EXPECT_EQ(dialog->Items().GetAt(0)->GetText(), "de yes");
  EXPECT_EQ(dialog->Items().GetAt(1)->GetText(), "plain");
}
