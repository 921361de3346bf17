#include "Engine/Media/Input/InputMap.h"
#include "tests/Support/FakeConsole.h"

#include <gtest/gtest.h>

namespace
{
enum Trigger
{
  kPress,
  kHeld,
  kRelease,
  kAxis,
  kTriggerCount
};

class InputMapTest : public testing::Test
{
protected:
  InputMapTest()
  {
    VInput::Initialize();
    for (const Trigger trigger : {kPress, kHeld, kRelease, kAxis})
      m_Map.MapTrigger(trigger, VInputDevice::Keyboard, m_Key, static_cast<VTriggerKind>(trigger));
  }

  ~InputMapTest() override { VInput::DeInitialize(); }

  // Runs a frame in which the control has the value.
  void Step(int control, float value)
  {
    VInput::InjectControl(control, value);
    Step();
  }
  void Step()
  {
    VInput::Update();
    m_Map.Update();
  }
  void ExpectStates(float press, float held, float release, float axis)
  {
    EXPECT_EQ(m_Map.GetTriggerState(kPress), press);
    EXPECT_EQ(m_Map.GetTriggerState(kHeld), held);
    EXPECT_EQ(m_Map.GetTriggerState(kRelease), release);
    EXPECT_EQ(m_Map.GetTriggerState(kAxis), axis);
  }

  const int m_Key = GetControlCode("CT_KB_E");
  VInputMap m_Map{kTriggerCount};
};

TEST_F(InputMapTest, KindsFireInTheirFrames)
{
  Step(m_Key, 1.0f);
  ExpectStates(1, 1, 0, 1);
  ExpectStates(1, 1, 0, 1);  // every reader gets the same values
  Step();
  ExpectStates(0, 1, 0, 1);
  Step(m_Key, 0.0f);
  ExpectStates(0, 0, 1, 0);
  Step();
  ExpectStates(0, 0, 0, 0);
}

TEST_F(InputMapTest, NoTapIsLostInASlowFrame)
{
  VInput::InjectControl(m_Key, 1.0f);
  Step(m_Key, 0.0f);
  ExpectStates(1, 1, 0, 1);
  VInput::InjectControl(m_Key, 1.0f);  // pressed again before the next frame
  Step();
  ExpectStates(1, 1, 1, 1);
  VInput::InjectControl(m_Key, 0.0f);
  Step(m_Key, 1.0f);
  ExpectStates(1, 1, 1, 1);
}

TEST_F(InputMapTest, GreatestMagnitudeWins)
{
  const int stick = GetControlCode("CT_PAD_LEFT_STICK_Y");
  m_Map.MapTrigger(kAxis, VInputDevice::Pad, stick, VTriggerKind::Axis, -1.0f, 0.2f);
  VInput::InjectControl(m_Key, 0.0f);
  Step(stick, 0.6f);
  EXPECT_FLOAT_EQ(m_Map.GetTriggerState(kAxis), -0.5f);  // half way between dead zone and edge
  Step(stick, 0.1f);
  EXPECT_EQ(m_Map.GetTriggerState(kAxis), 0.0f);
  Step(stick, 0.6f);
  Step(m_Key, 1.0f);
  EXPECT_EQ(m_Map.GetTriggerState(kAxis), 1.0f);
  EXPECT_EQ(m_Map.GetTriggerState(-1), 0.0f);
  EXPECT_EQ(m_Map.GetTriggerState(kTriggerCount), 0.0f);
}

TEST_F(InputMapTest, PressesCanBeTakenFromThoseBehind)
{
  Step(m_Key, 1.0f);
  m_Map.ConsumeTrigger(kPress);
  m_Map.ConsumeTrigger(kHeld);
  ExpectStates(0, 1, 0, 1);
  m_Map.ConsumeAll(true);
  ExpectStates(0, 0, 0, 0);
  Step();
  ExpectStates(0, 1, 0, 1);

  Step(m_Key, 0.0f);
  m_Map.ConsumeAll();
  ExpectStates(0, 0, 0, 0);

  Step(m_Key, 1.0f);
  m_Map.SetReadOnce(true);
  ExpectStates(1, 1, 0, 1);
  ExpectStates(0, 1, 0, 1);
  m_Map.SetReadOnce(false);
}

TEST_F(InputMapTest, ADelayedPressCountsOnce)
{
  Step(m_Key, 1.0f);
  m_Map.PressTrigger(kPress);
  Step(m_Key, 0.0f);
  ExpectStates(1, 0, 1, 0);
  m_Map.PressTrigger(kPress);
  m_Map.HoldBackControls();  // a new screen
  Step();
  ExpectStates(0, 0, 0, 0);
}

TEST_F(InputMapTest, PressCountsOnlyOnItsScreen)
{
  constexpr int kScreenTriggers[] = {kPress};
  Step(m_Key, 1.0f);
  m_Map.HoldBackControls();
  ExpectStates(0, 0, 0, 0);
  Step();
  ExpectStates(0, 0, 0, 0);
  m_Map.ReturnControls(kScreenTriggers);
  ExpectStates(0, 1, 0, 1);  // still held for the game

  m_Map.HoldBackControls();
  Step(m_Key, 0.0f);
  ExpectStates(0, 0, 0, 0);
  Step(m_Key, 1.0f);
  ExpectStates(1, 1, 0, 1);
  m_Map.ReturnControls(kScreenTriggers);
  ExpectStates(0, 0, 0, 0);
  Step();
  ExpectStates(0, 0, 0, 0);
  VInput::InjectControl(m_Key, 0.0f);  // released and pressed again in a slow frame
  Step(m_Key, 1.0f);
  ExpectStates(1, 1, 0, 1);
}

TEST_F(InputMapTest, ModifierMustBeDown)
{
  VInputMap map(1);
  const int alt = GetControlCode("CT_KB_LALT");
  map.MapTriggerWithModifier(0, alt, VInputDevice::Keyboard, m_Key, VTriggerKind::Press);
  for (const float altValue : {0.0f, 1.0f})
  {
    VInput::InjectControl(alt, altValue);
    Step(m_Key, 1.0f);
    map.Update();
    EXPECT_EQ(map.GetTriggerState(0), altValue);
    Step(m_Key, 0.0f);
    map.Update();
  }
}

TEST_F(InputMapTest, HeldControlIsNoPressOfANewMapping)
{
  Step(m_Key, 1.0f);
  m_Map.ClearMappings();
  m_Map.MapTrigger(kPress, VInputDevice::Keyboard, m_Key, VTriggerKind::Press);
  Step();
  EXPECT_EQ(m_Map.GetTriggerState(kPress), 0.0f);
}

TEST_F(InputMapTest, KeyLetGoBehindTheConsoleIsReleasedAfterwards)
{
  Step(m_Key, 1.0f);
  FakeConsole console;
  console.m_IsOpen = true;
  Step();
  ExpectStates(0, 0, 0, 0);
  Step(m_Key, 0.0f);
  ExpectStates(0, 0, 0, 0);
  console.m_IsOpen = false;
  Step();
  ExpectStates(0, 0, 1, 0);
}
}
