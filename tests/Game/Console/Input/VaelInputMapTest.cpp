/*
 * Tests the input map with injected controls and virtual pads, on program and user folders that
 * the fixture fills. A control's value goes through VInput::Update into the map's Update, after
 * which triggers, axes, texts and signs can be read; Step does this for one frame of fixed length.
 * The player's input_custom.cfg replaces the default bindings of the commands it names.
 * BindCommand writes that file and Load builds a new map from it, as a new start of the game
 * would.
 */
#include "Game/App/Platform/UserFolder.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "tests/Game/App/GlobalsFixture.h"
#include "tests/Support/HeardErrors.h"
#include "tests/Support/VirtualPad.h"

#include <filesystem>

#include <gmock/gmock.h>

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::IsSupersetOf;
using testing::Not;
using testing::SizeIs;

namespace
{
constexpr float kFrameTime = 0.05f;

class VaelInputMapTest : public GlobalsTest
{
protected:
  VaelInputMapTest()
  {
    m_Program.Write("config_definition.xml", R"(<settings>
      <option name="Debug" default="false"/>
      <option name="ForceFeedback" default="true"/>
      <group name="Gameplay"><option name="difficulty" default="normal"/></group>
      <group name="Misc"><option name="Locale" default="en"/></group>
    </settings>)");
    // Left Shift is named twice on purpose: it must count once, and a later test expects two
    // bindings for cmd_run.
    m_Program.Write("Data/input_default.txt", "cmd_run=CT_KB_LSHIFT CT_KB_RSHIFT CT_KB_LSHIFT\n");
    m_Program.Write("LocaText_en/texts.csv",
                    "ui_ct_mouse_left_button,Left mouse button\nui_ct_mouse_left_button_short,Left button\n");
    // Has to come before GetUserFolder is asked, so that the player's file lies in the temporary
    // folder and not in the real home directory.
    setenv("XDG_DATA_HOME", m_User.GetPath(), 1);
    SDL_InitSubSystem(SDL_INIT_VIDEO);  // necessary to know the keyboard's layout
    VInput::Initialize();
    Start().GetGameTimer().SetFixedStep(kFrameTime);
    Vision::File.AddDataDirectory(GetUserFolder().AsChar(), true);
    Load();
  }
  // Goes backwards through the setup: the map before the input it reads, and that before SDL's
  // video part.
  ~VaelInputMapTest() override
  {
    m_Map.reset();
    VInput::DeInitialize();
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
  }

  void Load()
  {
    // Frees the old map first, because make_unique would otherwise build the new one while the old
    // one still exists.
    m_Map.reset();
    m_Map = std::make_unique<VaelInputMap>();
  }
  // Time moves first, then the devices, then the map, so the map sees the time and controls of the
  // same frame. An injected value stays until it is replaced, so a Step without arguments is a
  // frame in which the control is still held.
  void Step()
  {
    GetGameGlobals()->GetGameTimer().Update();
    VInput::Update();
    m_Map->Update();
  }
  void Step(const char* control, float value)
  {
    VInput::InjectControl(GetControlCode(control), value);
    Step();
  }
  // The numbers come in rising order, so expected lists must be sorted too.
  std::vector<int> GetFiringTriggers()
  {
    std::vector<int> triggers;
    for (int trigger = 0; trigger < kTriggerCount; ++trigger)
      if (m_Map->GetTriggerState(trigger) != 0.0f)
        triggers.push_back(trigger);
    return triggers;
  }
  std::string GetCustomFile() const { return m_User.Read("Sabrel Media/Vael/input_custom.cfg"); }
  void WriteCustomFile(std::string_view content) { m_User.Write("Sabrel Media/Vael/input_custom.cfg", content); }

  std::unique_ptr<VaelInputMap> m_Map;
};

TEST_F(VaelInputMapTest, ControlsFireTheirTriggers)
{
  struct
  {
    const char* control;
    // Triggers in the frame of the press, in the next frame with the control still down, and in
    // the frame of its release. The left mouse button fires five at first, keeps 41 and 75, and
    // fires 50 when let go.
    std::vector<int> down, held, up;
  } const cases[] = {
      {"CT_KB_W", {2}, {2}, {}},
      {"CT_MOUSE_LEFT_BUTTON", {15, 41, 74, 75, 76}, {41, 75}, {50}},
      {"CT_MOUSE_RIGHT_BUTTON", {14, 19, 40, 45, 80}, {40, 45}, {54}},
      {"CT_KB_F", {18, 44}, {18, 44}, {53}},
      {"CT_KB_ENTER", {48, 74, 77}, {48}, {49}},
      {"CT_KB_ESC", {67, 69, 78}, {}, {}},
      {"CT_KB_8", {37}, {}, {}},
      {"CT_KB_F4", {}, {}, {}},
      {"CT_KB_UP", {57}, {57}, {}},
      {"CT_PAD_A", {15, 41, 74}, {41}, {50}},
      {"CT_PAD_Y", {13, 71, 93}, {}, {}},
      {"CT_PAD_BACK", {70}, {}, {}},
      {"CT_PAD_UP", {22, 26}, {26}, {}},
      {"CT_PAD_RIGHT_TRIGGER", {18, 44}, {18, 44}, {53}},
      {"CT_PAD_LEFT_THUMB", {20, 46, 94}, {46, 94}, {}},
  };
  for (const auto& row : cases)
  {
    SCOPED_TRACE(row.control);
    Step(row.control, 1.0f);
    EXPECT_EQ(GetFiringTriggers(), row.down);
    Step();
    EXPECT_EQ(GetFiringTriggers(), row.held);
    Step(row.control, 0.0f);
    EXPECT_EQ(GetFiringTriggers(), row.up);
    // An idle frame, so that nothing from the release reaches the next row.
    Step();
  }
}

TEST_F(VaelInputMapTest, EveryNameInTheTablesIsKnown)
{
  for (const VaelTriggerRow& row : GetTriggerRows())
  {
    EXPECT_TRUE(!*row.command || FindCommandIndex(row.command) < kCommandCount) << row.command;
    std::istringstream controls(row.controls);
    for (std::string control; controls >> control;)
      EXPECT_NE(GetControlCode(control), kControl_None) << control;
  }
  // Each command has exactly one built-in control, and its code must be above 0.
  for (const std::vector<ControlBinding>& bindings : GetBuiltInBindings())
    EXPECT_THAT(bindings, ElementsAre(testing::Field(&ControlBinding::control, testing::Gt(0))));
}

TEST(CommandBindings, NewPlayersFileSaysWhatHoldsWithoutIt)
{
  // Looks for the Data folder beside the test program, so the working directory does not matter.
  // The file there and the built-in tables must agree, so a changed default key has to be changed
  // in both.
  const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe").parent_path();
  ASSERT_TRUE(Vision::File.AddDataDirectory((program / "Data").c_str()));
  CommandBindings bindings;
  ReadBindings("input_default.txt", bindings);
  EXPECT_EQ(bindings, GetBuiltInBindings());
}

TEST_F(VaelInputMapTest, MovementAddsStickAndKeysAndClamps)
{
  Step("CT_KB_W", 1.0f);
  EXPECT_EQ(m_Map->GetMovementAxes(), hkvVec2(0.0f, 0.5f));  // a walk
  EXPECT_EQ(m_Map->GetMovementAxes(false), hkvVec2(0.0f, 1.0f));
  Step("CT_KB_LSHIFT", 1.0f);
  EXPECT_EQ(m_Map->GetMovementAxes(), hkvVec2(0.0f, 1.0f));
  // The W key is still down, so key and stick add up to 2 on the y axis, which is clamped to 1.
  VInput::InjectControl(GetControlCode("CT_PAD_LEFT_STICK_X"), -1.0f);
  Step("CT_PAD_LEFT_STICK_Y", 1.0f);
  EXPECT_EQ(m_Map->GetMovementAxes(), hkvVec2(-1.0f, 1.0f));
}

TEST_F(VaelInputMapTest, LookingGoesRightAndDown)
{
  VInput::InjectMouseMove(1800.0f, 900.0f);
  // The stick's sign is turned, so -1 comes out as 1. The -0.3 further down is too small a push
  // and gives 0.
  Step("CT_PAD_RIGHT_STICK_Y", -1.0f);
  EXPECT_FLOAT_EQ(m_Map->GetTriggerState(kTrigger_MouseX), 0.01f);
  EXPECT_FLOAT_EQ(m_Map->GetTriggerState(kTrigger_MouseY), 0.005f);
  EXPECT_EQ(m_Map->GetTriggerState(kTrigger_LookY), 1.0f);
  Step("CT_PAD_RIGHT_STICK_Y", -0.3f);
  EXPECT_EQ(m_Map->GetTriggerState(kTrigger_LookY), 0.0f);
}

TEST_F(VaelInputMapTest, HeldTriggerRepeatsEverSooner)
{
  GetGameGlobals()->GetGameTimer().SetFixedStep(0.01f);
  VInput::InjectControl(GetControlCode("CT_PAD_UP"), 1.0f);
  std::vector<int> frames;
  for (int frame = 0; frame < 75; ++frame)
  {
    Step();
    // The gap shrinks by a quarter of 0.2 - 0.05, which is 0.0375, with each press until it
    // reaches 0.05. A second question in the same frame must give the same answer, so asking does
    // not use up a press.
    const float state = m_Map->GetTriggerWithRepeat(kTrigger_PadUpHeld, 0.05f, 0.2f);
    EXPECT_EQ(m_Map->GetTriggerWithRepeat(kTrigger_PadUpHeld, 0.05f, 0.2f), state);
    if (state != 0.0f)
      frames.push_back(frame);
  }
  // The presses follow after 0.2, 0.1625, 0.125, 0.0875 and then always 0.05 seconds, up to a frame late.
  EXPECT_THAT(frames, ElementsAre(0, 20, 37, 49, 58, 63, 68, 73));
}

TEST_F(VaelInputMapTest, AnyInputCountsOnceUntilAllIsLetGo)
{
  EXPECT_FALSE(m_Map->AnyInputPressed());
  Step("CT_KB_X", 1.0f);
  EXPECT_TRUE(m_Map->AnyInputPressed());
  // X is still down, so this button is no new input. Both must be up before Start counts again.
  Step("CT_MOUSE_LEFT_BUTTON", 1.0f);
  EXPECT_FALSE(m_Map->AnyInputPressed());
  VInput::InjectControl(GetControlCode("CT_KB_X"), 0.0f);
  Step("CT_MOUSE_LEFT_BUTTON", 0.0f);
  EXPECT_FALSE(m_Map->AnyInputPressed());
  Step("CT_PAD_START", 1.0f);
  EXPECT_TRUE(m_Map->AnyInputPressed());
}

TEST_F(VaelInputMapTest, AHeldActionBeginsWithTheGameIfItWasPressedOnTheScreen)
{
  m_Map->BeginScreen();
  Step("CT_PAD_RIGHT_SHOULDER", 1.0f);
  Step();
  // The button went down while the screen was open. The next frame must still report the press and
  // not just the held state, although the press is two frames old by then.
  m_Map->ReturnToPlay();
  Step();
  EXPECT_THAT(GetFiringTriggers(), IsSupersetOf({kTrigger_ShadowLeap, kTrigger_ShadowLeapHeld}));

  // The leap has begun before the screen, which doesn't begin it again.
  m_Map->BeginScreen();
  Step();
  m_Map->ReturnToPlay();
  Step();
  EXPECT_THAT(GetFiringTriggers(), Not(Contains(kTrigger_ShadowLeap)));
}

TEST_F(VaelInputMapTest, ThePadThatPressesStartPlays)
{
  VirtualPad first;
  VirtualPad second;
  // Lets VInput find both pads. As long as neither presses Start, DetectActivePad returns false
  // and pad 0 stays active.
  VInput::Update();
  EXPECT_FALSE(DetectActivePad());
  EXPECT_EQ(VInput::GetActivePad(), 0);

  second.SetButton(SDL_CONTROLLER_BUTTON_START, true);
  VInput::Update();
  EXPECT_TRUE(DetectActivePad());
  EXPECT_EQ(VInput::GetActivePad(), 1);
}

TEST_F(VaelInputMapTest, BoundKeysHoldAndAreKept)
{
  m_Map->BindCommand("cmd_kill", VInputDevice::Keyboard, GetControlCode("CT_KB_G"));
  // Binding to no control is kept as an empty list in the file. Without that line the default,
  // Space, would return with the next Load.
  m_Map->BindCommand("cmd_cover", VInputDevice::Keyboard, kControl_None);
  // There is no command of this name, so the call must neither write a line nor take G away from
  // cmd_kill.
  m_Map->BindCommand("cmd_fly", VInputDevice::Keyboard, GetControlCode("CT_KB_G"));
  EXPECT_EQ(GetCustomFile(), "cmd_kill=CT_KB_G\ncmd_cover=\n");
  // The first round checks the map that was changed, the second one the map that Load has read
  // from the file.
  for (int start = 0; start < 2; ++start)
  {
    EXPECT_EQ(m_Map->GetFirstControl("cmd_kill"), GetControlCode("CT_KB_G"));
    EXPECT_EQ(m_Map->GetFirstControl("cmd_cover"), kControl_None);
    Step("CT_KB_G", 1.0f);
    EXPECT_THAT(GetFiringTriggers(), ElementsAre(kTrigger_Kill, kTrigger_KillHeld));
    Step("CT_KB_G", 0.0f);
    Step("CT_KB_SPACE", 1.0f);
    EXPECT_THAT(GetFiringTriggers(), IsEmpty());
    Step("CT_KB_SPACE", 0.0f);
    Load();
  }
  // The left button is the default of cmd_kill, and a binding equal to the default is not stored,
  // so its line disappears.
  m_Map->BindCommand("cmd_kill", VInputDevice::Mouse, CT_MOUSE_LEFT_BUTTON);
  EXPECT_EQ(GetCustomFile(), "cmd_cover=\n");
}

TEST_F(VaelInputMapTest, FilesReplaceTheListsTheyName)
{
  const int run = FindCommandIndex("cmd_run");
  EXPECT_THAT(m_Map->m_CommandBindings[run], SizeIs(2));
  // One known control is enough to replace a list, so cmd_run keeps T alone. The only control of
  // cmd_cover is unknown, so that line changes nothing and Space stays.
  WriteCustomFile("# mine\r\n\r\n  cmd_run =\tct_kb_t  CT_KB_NOWHERE\r\ncmd_cover=CT_KB_FOO\ncmd_fly=CT_KB_A\nrubbish");
  // Must exist before Load, as the reports are made while the new map reads the file.
  const HeardErrors errors;
  Load();
  EXPECT_THAT(m_Map->m_CommandBindings[run], SizeIs(1));
  EXPECT_EQ(m_Map->GetFirstControl("cmd_run"), GetControlCode("CT_KB_T"));
  EXPECT_EQ(m_Map->GetFirstControl("cmd_cover"), GetControlCode("CT_KB_SPACE"));
  const auto reports = [](const char* place, const char* what) {
    return testing::ResultOf([](const VString& text) { return std::string(text.View()); },
                             testing::AllOf(HasSubstr("input_custom.cfg"), HasSubstr(place), HasSubstr(what)));
  };
  EXPECT_THAT(errors.GetTexts(), ElementsAre(reports("#3", "CT_KB_NOWHERE"), reports("#4", "CT_KB_FOO"),
                                             reports("#5", "cmd_fly"), reports("#6", "rubbish")));
}

TEST_F(VaelInputMapTest, ControlsHaveTexts)
{
  EXPECT_EQ(GetControlCodeName(139), "CT_KB_A");
  EXPECT_EQ(GetControlCodeName(31), "CT_MOUSE_LEFT_BUTTON");
  EXPECT_EQ(GetControlCodeName(1), "?");  // a control of the pad, which has no such name
  EXPECT_EQ(GetControlCodeName(0), "?");
  // The text is looked up under "ui_" and the control's name in small letters; GetControlText
  // takes the entry that ends in "_short".
  EXPECT_EQ(m_Map->GetControlDisplayName("CT_MOUSE_LEFT_BUTTON"), "Left mouse button");
  EXPECT_EQ(m_Map->GetControlText("CT_MOUSE_LEFT_BUTTON"), "Left button");
  EXPECT_EQ(m_Map->GetControlDisplayName("CT_KB_A"), "A");  // the name depends on the keyboard's layout
  // There is no text for the wheel, so its name is shown without the "CT_MOUSE_" in front.
  EXPECT_EQ(m_Map->GetControlDisplayName("CT_MOUSE_WHEEL_UP"), "WHEEL_UP");
  EXPECT_EQ(m_Map->GetControlDisplayName("?"), "");
}

TEST_F(VaelInputMapTest, SignsFollowTheDevice)
{
  struct
  {
    const char* sign;
    const char* key;
    const char* pad;
  } const cases[] = {
      {"\uE207", "Left button", "\uE009"},     // cmd_kill
      {"\uE200", "W", "\uE238"},               // cmd_move_forwards, left stick
      {"\uE204", "Left Shift", "Left Shift"},  // cmd_run has no pad control
      {"\uE219", "Escape", "\uE231"},
      {"\uE222", "K", "\uE23C"},  // key of cmd_skill_menu
      {"\uE230", "\uE230", "\uE230"},
      {"\uE207 ", "\uE207 ", "\uE207 "},
      {"Open", "Open", "Open"},
  };
  for (const auto& row : cases)
    EXPECT_EQ(m_Map->ResolveSign(row.sign), row.key) << row.sign;
  // Using a control of the pad makes the pad the active device, and the same signs then give the
  // pad's symbols.
  Step("CT_PAD_X", 1.0f);
  EXPECT_EQ(m_Map->m_ActiveDevice, 1);
  for (const auto& row : cases)
    EXPECT_EQ(m_Map->ResolveSign(row.sign), row.pad) << row.sign;
}

TEST_F(VaelInputMapTest, VibrationFallsOverEachPeriod)
{
  VirtualPad pad;
  Step();
  m_Map->PlayForceFeedback(10000, 5.0f, 0.4f);
  EXPECT_EQ(pad.GetStrength(), 0);  // no vibration while the mouse is in use
  Step("CT_PAD_X", 1.0f);
  m_Map->PlayForceFeedback(10000, 5.0f, 0.4f);
  // A rate of 5 per second makes a period 0.2 seconds long, or 4 frames of 0.05. The strength
  // falls by a quarter of 10000 in each frame and then starts anew; after 0.4 seconds, or two
  // periods, it stays at 0.
  std::vector<int> strengths{pad.GetStrength()};
  for (int frame = 0; frame < 9; ++frame)
  {
    Step();
    // Rounds to whole hundreds, since sums of frame times in floats do not meet the exact values.
    strengths.push_back((pad.GetStrength() + 50) / 100 * 100);
  }
  EXPECT_THAT(strengths, ElementsAre(10000, 7500, 5000, 2500, 10000, 7500, 5000, 2500, 0, 0));

  m_Map->PlayForceFeedback(10000, 5.0f, 0.4f);
  m_Map->StopForceFeedback();
  EXPECT_EQ(pad.GetStrength(), 0);
  // The setting takes effect at the next call, without a new map.
  GetGameGlobals()->GetSettings().Set("ForceFeedback", "false");
  m_Map->PlayForceFeedback(10000, 5.0f, 0.4f);
  EXPECT_EQ(pad.GetStrength(), 0);
}
}
