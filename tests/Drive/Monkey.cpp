/*
 * Turns random numbers into injected key, button, stick and mouse events, one call of Act a frame.
 * A press stores its remaining frames in a map, and later calls count them down and inject the
 * release. The same seed and number of calls give the same input, because every choice comes from
 * one generator. After the last Act, ReleaseAll has to let go of what is still held.
 */
#include "tests/Drive/Monkey.h"

#include "Engine/Media/Input/Input.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/App/TextHelpers.h"

namespace
{
// Controls of keyboard and mouse. A control that is listed several times is pressed more often. The list does not
// contain the console key, Alt + F4, the screenshot key and the developers' keys.
constexpr const char* kDeskControls =
    "KB_W KB_W KB_W KB_A KB_S KB_D KB_LSHIFT KB_LCTRL KB_SPACE KB_E KB_Q KB_F KB_Z KB_K KB_TAB KB_1 KB_2 KB_3 KB_4 "
    "KB_5 KB_6 KB_7 KB_8 KB_UP KB_UP KB_DOWN KB_DOWN KB_DOWN KB_LEFT KB_RIGHT KB_ENTER KB_ENTER KB_ENTER KB_ESC "
    "KB_PAGEUP KB_PAGEDOWN KB_DELETE MOUSE_LEFT_BUTTON MOUSE_LEFT_BUTTON MOUSE_LEFT_BUTTON MOUSE_RIGHT_BUTTON "
    "MOUSE_MIDDLE_BUTTON MOUSE_WHEEL_UP MOUSE_WHEEL_DOWN";
constexpr const char* kPadControls =
    "PAD_LEFT_STICK_X PAD_LEFT_STICK_X PAD_LEFT_STICK_Y PAD_LEFT_STICK_Y PAD_LEFT_STICK_Y PAD_RIGHT_STICK_X "
    "PAD_RIGHT_STICK_X PAD_RIGHT_STICK_Y PAD_A PAD_A PAD_A PAD_A PAD_B PAD_X PAD_Y PAD_UP PAD_DOWN PAD_DOWN PAD_LEFT "
    "PAD_RIGHT PAD_LEFT_SHOULDER PAD_RIGHT_SHOULDER PAD_LEFT_TRIGGER PAD_RIGHT_TRIGGER PAD_LEFT_THUMB PAD_RIGHT_THUMB "
    "PAD_START PAD_BACK";
constexpr const char* kRareControls = "KB_F5 KB_F9";  // quick save and quick load

// Mean numbers of frames between two events
constexpr int kFramesPerPress = 8;
constexpr int kFramesPerStroke = 20;
constexpr int kFramesPerDeviceChange = 900;
// Counts presses, not frames: with a press every 8 frames, a rare control comes about every 1600
// frames.
constexpr int kPressesPerRareControl = 200;
}

void Monkey::Act()
{
  // Runs before the new press. Otherwise a press of one frame would be counted down and released
  // in the frame that injects it.
  ReleaseExpired();
  // Controls held on the old device are not released here, they run out by themselves.
  if (PickBelow(kFramesPerDeviceChange) == 0)
    m_UsesPad = !m_UsesPad;
  if (PickBelow(kFramesPerPress) == 0)
    PressSomething();
  if (!m_UsesPad)
    MoveMouse();
}

void Monkey::ReleaseExpired()
{
  for (auto& [control, framesLeft] : m_FramesLeftByControl)
    if (--framesLeft <= 0)
      VInput::InjectControl(control, 0.0f);
  // Erased after the loop, as erasing inside it would invalidate the iterator.
  std::erase_if(m_FramesLeftByControl, [](const auto& held) { return held.second <= 0; });
}

void Monkey::ReleaseAll()
{
  // No frames run in between. Each pass lowers all counts by one, so the longest hold of 120
  // frames ends after at most 120 passes.
  while (!m_FramesLeftByControl.empty())
    ReleaseExpired();
}

void Monkey::PressSomething()
{
  const char* list = PickBelow(kPressesPerRareControl) == 0 ? kRareControls : m_UsesPad ? kPadControls : kDeskControls;
  const std::vector<VString> names = SplitString(list, ' ');
  const VString& name = names[static_cast<size_t>(PickBelow(static_cast<int>(names.size())))];
  const int control = GetControlCode("CT_" + name);
  const bool isStick = name.Contains("STICK");
  const bool isHeld = isStick || PickBelow(4) == 0;
  // A tap lasts 1 to 6 frames, a hold 1 to 120. Pressing a control that is already held replaces
  // its remaining time.
  m_FramesLeftByControl[control] = 1 + PickBelow(isHeld ? 120 : 6);
  VInput::InjectControl(control, isStick ? PickSigned() : 1.0f);
}

void Monkey::MoveMouse()
{
  // A stroke keeps its speed until it ends, and only then can the next one begin. While the pad is
  // in use, an unfinished stroke waits and later goes on.
  if (m_StrokeFramesLeft == 0 && PickBelow(kFramesPerStroke) == 0)
  {
    m_StrokeFramesLeft = 1 + PickBelow(20);
    m_StrokeX = 40.0f * PickSigned();
    m_StrokeY = 20.0f * PickSigned();
  }
  if (m_StrokeFramesLeft == 0)
    return;
  --m_StrokeFramesLeft;
  VInput::InjectMouseMove(m_StrokeX, m_StrokeY);
}

void Monkey::UndoQuit()
{
  GetVaelApp()->CancelQuit();
  GetVaelApp()->m_NextScene = VaelApp::kNoScene;
}
