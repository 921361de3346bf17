#include "Engine/Base/App.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Media/Input/Input.h"
#include "tests/Support/FakeConsole.h"
#include "tests/Support/VirtualPad.h"

#include <memory>

#include <SDL.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{
constexpr int kW = 'W';
constexpr int kControl_W = kControl_KeyboardOffset + kW;

class InputTest : public testing::Test
{
protected:
  void SetUp() override
  {
    SDL_InitSubSystem(SDL_INIT_VIDEO);  // necessary to know the keyboard's layout
    VInput::Initialize();
  }
  void TearDown() override
  {
    VInput::DeInitialize();
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
  }

  static void PushKey(SDL_Scancode scanCode, bool isDown, bool isRepeat = false)
  {
    SDL_Event event = {};
    event.type = isDown ? SDL_KEYDOWN : SDL_KEYUP;
    event.key.keysym.scancode = scanCode;
    event.key.repeat = isRepeat;
    SDL_PushEvent(&event);
  }
  static void PushMouseButton(Uint8 button, bool isDown)
  {
    SDL_Event event = {};
    event.type = isDown ? SDL_MOUSEBUTTONDOWN : SDL_MOUSEBUTTONUP;
    event.button.button = button;
    SDL_PushEvent(&event);
  }
  static void PushMouseMove(int x, int y, int moveX, int moveY)
  {
    SDL_Event event = {};
    event.type = SDL_MOUSEMOTION;
    event.motion.x = x;
    event.motion.y = y;
    event.motion.xrel = moveX;
    event.motion.yrel = moveY;
    SDL_PushEvent(&event);
  }
  static void PushWheel(int steps)
  {
    SDL_Event event = {};
    event.type = SDL_MOUSEWHEEL;
    event.wheel.y = steps;
    SDL_PushEvent(&event);
  }
  static void PushWindowEvent(Uint8 type)
  {
    SDL_Event event = {};
    event.type = SDL_WINDOWEVENT;
    event.window.event = type;
    SDL_PushEvent(&event);
  }
};

class CodeRecorder : public IVisCallbackHandler_cl
{
public:
  explicit CodeRecorder(VisCallback_cl& callback) { callback.RegisterCallback(this); }
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override
  {
    m_Codes.push_back(static_cast<VKeyDownData*>(data)->m_Code);
  }
  std::vector<int> m_Codes;
};

TEST(ControlTable, NamesAndCodesBelongTogether)
{
  const std::pair<const char*, int> known[] = {{"CT_KB_BACKSP", 82},
                                               {"CT_KB_ESC", 101},
                                               {"CT_KB_A", 139},
                                               {"CT_KB_1", 123},
                                               {"CT_KB_F12", 182},
                                               {"CT_KB_NUM_9", 193},
                                               {"CT_KB_DELETE", 201},
                                               {"CT_KB_GRAVE", 170},
                                               {"CT_MOUSE_LEFT_BUTTON", 31},
                                               {"CT_MOUSE_MIDDLE_BUTTON", 32},
                                               {"CT_MOUSE_RIGHT_BUTTON", 33},
                                               {"CT_MOUSE_WHEEL_UP", 34},
                                               {"CT_MOUSE_WHEEL_DOWN", 35},
                                               {"CT_PAD_A", 1},
                                               {"CT_PAD_RIGHT_THUMB", 12}};
  for (const auto& [name, code] : known)
    EXPECT_EQ(GetControlCode(name), code) << name;
  EXPECT_EQ(GetControlCode("ct_kb_esc"), 101);
  EXPECT_EQ(GetControlCode("CT_KB_"), 0);

  int names[3] = {};
  for (int code = -1; code <= 300; ++code)
  {
    const VString name = GetControlName(code);
    if (name.IsEmpty())
      continue;
    EXPECT_EQ(GetControlCode(name), code) << name.AsChar();
    ++names[static_cast<int>(GetControlDevice(code))];
  }
  EXPECT_THAT(names, ElementsAre(20, 129, 19));  // pad, keyboard, mouse
}

TEST_F(InputTest, KeysGoByTheirPlaceAndReportOncePerPress)
{
  const CodeRecorder keyDown(VInputCallbacks::OnKeyDown);
  PushKey(SDL_SCANCODE_W, true);
  PushKey(SDL_SCANCODE_UP, true);
  PushKey(SDL_SCANCODE_W, true, true);
  VInput::Update();
  EXPECT_TRUE(VInput::IsKeyDown(kW));
  EXPECT_TRUE(VInput::IsKeyDown(kKey_Up));
  EXPECT_EQ(VInput::GetControlValue(kControl_W), 1.0f);
  EXPECT_THAT(keyDown.m_Codes, ElementsAre(kW, kKey_Up));
  EXPECT_EQ(VInput::GetKeyLabel(kW), "W");

  PushKey(SDL_SCANCODE_W, false);
  PushKey(SDL_SCANCODE_UP, false);
  VInput::Update();
  EXPECT_FALSE(VInput::IsAnyKeyDown());
}

TEST_F(InputTest, TapWithinOneFrameCountsForThatFrame)
{
  PushKey(SDL_SCANCODE_W, true);
  PushKey(SDL_SCANCODE_W, false);
  VInput::Update();
  EXPECT_TRUE(VInput::IsKeyDown(kW));
  EXPECT_TRUE(VInput::WentDown(kControl_W));
  VInput::Update();
  EXPECT_FALSE(VInput::IsKeyDown(kW));
  EXPECT_TRUE(VInput::WentUp(kControl_W));
  VInput::Update();
  EXPECT_FALSE(VInput::WentUp(kControl_W));
}

TEST_F(InputTest, ConsoleComesFirst)
{
  FakeConsole console;
  const CodeRecorder keyDown(VInputCallbacks::OnKeyDown);
  console.m_IsOpen = true;
  PushKey(SDL_SCANCODE_W, true);
  PushKey(SDL_SCANCODE_W, true, true);
  VInput::InjectText("wä");
  VInput::InjectMouseMove(30.0f, 0.0f);
  VInput::InjectControl(CT_MOUSE_LEFT_BUTTON, 1.0f);
  VInput::Update();
  EXPECT_EQ(VInput::GetControlValue(CT_MOUSE_MOVE_X), 0.0f);
  EXPECT_FALSE(VInput::IsAnyMouseButtonDown());
  EXPECT_THAT(console.m_Keys, ElementsAre(kW, kW));
  EXPECT_EQ(console.m_Text, "wä");
  EXPECT_FALSE(VInput::IsKeyDown(kW));
  EXPECT_THAT(keyDown.m_Codes, IsEmpty());

  console.m_IsOpen = false;
  PushKey(SDL_SCANCODE_W, true, true);  // the key is still held after the typing
  PushKey(SDL_SCANCODE_E, true);
  VInput::Update();
  EXPECT_THAT(console.m_Keys, ElementsAre(kW, kW, 'E'));
  EXPECT_THAT(keyDown.m_Codes, ElementsAre('E'));
}

TEST_F(InputTest, MouseCountsButtonsStepsAndMovement)
{
  const CodeRecorder buttonDown(VInputCallbacks::OnMouseButtonDown);
  for (const Uint8 button : {SDL_BUTTON_LEFT, SDL_BUTTON_RIGHT, SDL_BUTTON_MIDDLE, SDL_BUTTON_X1, SDL_BUTTON_X2})
    PushMouseButton(button, true);
  PushMouseMove(100, 50, 7, -3);
  PushMouseMove(105, 50, 5, 0);
  VInput::Update();
  EXPECT_THAT(buttonDown.m_Codes, ElementsAre(0, 1, 2, 3, 4));
  EXPECT_TRUE(VInput::IsAnyMouseButtonDown());
  float x = 0.0f;
  float y = 0.0f;
  VInput::GetMouseDelta(x, y);
  EXPECT_EQ(x, 12.0f);
  EXPECT_EQ(y, -3.0f);
  VInput::GetMousePosition(x, y);
  EXPECT_EQ(x, 105.0f);
  VInput::Update();
  VInput::GetMouseDelta(x, y);
  EXPECT_EQ(x, 0.0f);
}

// While the mouse is captured, the system's cursor moves, and later it jumps back. This is no movement by the player.
// Nor is the end of a movement that has turned the view.
TEST_F(InputTest, OnlyThePlayerMovesTheCursor)
{
  constexpr float kFrameTime = 0.1f;
  Vision::GetTimer()->SetFixedStep(kFrameTime);
  Vision::GetTimer()->Update();
  VInput::SetMouseMode(VInput::MouseMode::Captured);
  PushMouseMove(100, 50, 7, -3);
  VInput::Update();
  EXPECT_FALSE(VInput::HasCursorMoved());
  VInput::SetMouseMode(VInput::MouseMode::Free);
  PushMouseMove(110, 50, 10, 0);
  VInput::Update();
  EXPECT_FALSE(VInput::HasCursorMoved());
  VInput::Update();  // the mouse has rested
  for (const bool isPlayer : {false, false, true})
  {
    PushMouseMove(300, 200, 200, 150);
    VInput::Update();
    EXPECT_EQ(VInput::HasCursorMoved(), isPlayer);
  }
  VInput::Update();
  EXPECT_FALSE(VInput::HasCursorMoved());
}

TEST_F(InputTest, EveryWheelStepHasItsFrame)
{
  const int start = VInput::GetWheel();
  PushWheel(2);
  VInput::Update();
  EXPECT_EQ(VInput::GetWheel(), start + 2);
  for (const bool isStep : {true, true, false})
  {
    EXPECT_EQ(VInput::WentDown(CT_MOUSE_WHEEL_UP), isStep);
    EXPECT_EQ(VInput::GetControlValue(CT_MOUSE_WHEEL_UP) != 0.0f, isStep);
    VInput::Update();
  }
  PushWheel(-1);
  VInput::Update();
  EXPECT_TRUE(VInput::WentDown(CT_MOUSE_WHEEL_DOWN));
  EXPECT_FALSE(VInput::IsAnyMouseButtonDown());
}

TEST_F(InputTest, LostFocusLetsGoOfEverything)
{
  PushKey(SDL_SCANCODE_W, true);
  PushMouseButton(SDL_BUTTON_LEFT, true);
  VInput::Update();
  PushWindowEvent(SDL_WINDOWEVENT_FOCUS_LOST);
  VInput::Update();
  EXPECT_FALSE(VInput::IsAnyKeyDown());
  EXPECT_FALSE(VInput::IsAnyMouseButtonDown());
  EXPECT_TRUE(VInput::WentUp(kControl_W));
}

TEST_F(InputTest, ClosingTheWindowQuitsTheApplication)
{
  struct QuietApplication : VisionApp_cl
  {
    bool Initialize() override { return true; }
    void DeInitialize() override {}
    bool Run() override { return true; }
    void Render() override {}
    void OnUpdateScene() override {}
    void OnLoadSceneStatus(int, float, const char*) override {}
  };
  const VSmartPtr<QuietApplication> application = new QuietApplication();
  Vision::SetApplication(application);
  SDL_Event event = {};
  event.type = SDL_QUIT;
  SDL_PushEvent(&event);
  VInput::Update();
  EXPECT_TRUE(application->WantsToQuit());
  Vision::SetApplication(nullptr);
}

TEST_F(InputTest, InjectedInputGoesTheWayOfRealEvents)
{
  const CodeRecorder keyDown(VInputCallbacks::OnKeyDown);
  VInput::InjectControl(kControl_W, 1.0f);
  VInput::InjectControl(GetControlCode("CT_PAD_LEFT_STICK_X"), -1.0f);
  VInput::InjectControl(9999, 1.0f);
  EXPECT_FALSE(VInput::IsKeyDown(kW));  // the input waits for the next update
  VInput::Update();
  VInput::Update();
  EXPECT_TRUE(VInput::IsKeyDown(kW));
  EXPECT_THAT(keyDown.m_Codes, ElementsAre(kW));
  EXPECT_EQ(VInput::GetControlValue(GetControlCode("CT_PAD_LEFT_STICK_X")), -1.0f);
  EXPECT_TRUE(VInput::IsPadActiveDevice());

  VInput::InjectControl(kControl_W, 0.0f);
  VInput::InjectMouseMove(2.0f, 0.0f);
  VInput::Update();
  EXPECT_FALSE(VInput::IsKeyDown(kW));
  EXPECT_TRUE(VInput::IsPadActiveDevice());  // a small movement, such as a knock against the table
  VInput::InjectMouseMove(3.0f, 0.0f);
  VInput::Update();
  EXPECT_FALSE(VInput::IsPadActiveDevice());
}

class PadTest : public InputTest
{
protected:
  void SetUp() override
  {
    InputTest::SetUp();
    m_Pad = std::make_unique<VirtualPad>();
    VInput::Update();
    ASSERT_TRUE(VInput::IsPadConnected(0)) << SDL_GetError();
  }
  void TearDown() override
  {
    m_Pad.reset();
    InputTest::TearDown();
  }

  std::unique_ptr<VirtualPad> m_Pad;
};

TEST_F(PadTest, ReadsButtonsSticksAndTriggers)
{
  m_Pad->SetButton(SDL_CONTROLLER_BUTTON_START, true);
  m_Pad->SetAxis(SDL_CONTROLLER_AXIS_LEFTX, SDL_JOYSTICK_AXIS_MIN);
  m_Pad->SetAxis(SDL_CONTROLLER_AXIS_LEFTY, SDL_JOYSTICK_AXIS_MIN);  // pushed away from the player
  m_Pad->SetAxis(SDL_CONTROLLER_AXIS_RIGHTX, 4000);
  m_Pad->SetAxis(SDL_CONTROLLER_AXIS_TRIGGERRIGHT, SDL_JOYSTICK_AXIS_MAX);
  VInput::Update();
  EXPECT_TRUE(VInput::IsPadStartDown(0));
  EXPECT_FALSE(VInput::IsPadStartDown(1));
  EXPECT_TRUE(VInput::IsPadActiveDevice());
  const std::pair<const char*, float> expected[] = {{"CT_PAD_START", 1.0f},         {"CT_PAD_A", 0.0f},
                                                    {"CT_PAD_LEFT_STICK_X", -1.0f}, {"CT_PAD_LEFT_STICK_Y", 1.0f},
                                                    {"CT_PAD_RIGHT_STICK_X", 0.0f}, {"CT_PAD_RIGHT_TRIGGER", 1.0f}};
  for (const auto& [name, value] : expected)
    EXPECT_EQ(VInput::GetControlValue(GetControlCode(name), 0.2f), value) << name;
}

TEST_F(PadTest, DeviceInUseIsTheOneThatGaveInputLast)
{
  m_Pad->SetAxis(SDL_CONTROLLER_AXIS_RIGHTX, 9000);  // within the dead zone
  VInput::Update();
  EXPECT_FALSE(VInput::IsPadActiveDevice());
  m_Pad->SetAxis(SDL_CONTROLLER_AXIS_RIGHTX, 12000);
  VInput::Update();
  EXPECT_TRUE(VInput::IsPadActiveDevice());
  PushKey(SDL_SCANCODE_W, true);
  VInput::Update();
  EXPECT_FALSE(VInput::IsPadActiveDevice());
}

TEST_F(PadTest, VibrationEndsByItselfAndWithTheFocus)
{
  VInput::SetVibration(0, 15000);
  EXPECT_EQ(m_Pad->GetStrength(), 15000);
  SDL_Delay(150);
  VInput::Update();
  EXPECT_EQ(m_Pad->GetStrength(), 0);

  VInput::SetVibration(0, 70000);
  EXPECT_EQ(m_Pad->GetStrength(), 65535);
  PushWindowEvent(SDL_WINDOWEVENT_FOCUS_LOST);
  VInput::Update();
  EXPECT_EQ(m_Pad->GetStrength(), 0);
  VInput::SetVibration(0, 15000);
  EXPECT_EQ(m_Pad->GetStrength(), 0);
}

TEST_F(PadTest, UnpluggedPadLetsGo)
{
  m_Pad->SetButton(SDL_CONTROLLER_BUTTON_A, true);
  VInput::Update();
  EXPECT_EQ(VInput::GetControlValue(GetControlCode("CT_PAD_A")), 1.0f);
  m_Pad->Unplug();
  VInput::Update();
  EXPECT_FALSE(VInput::IsPadConnected(0));
  EXPECT_EQ(VInput::GetControlValue(GetControlCode("CT_PAD_A")), 0.0f);
  VInput::SetVibration(0, 15000);  // has no effect
}
}
