/*
 * Collects the input of keyboard, mouse and pads once a frame and answers the game's questions
 * about it until the next frame. Update clears what belonged to the last frame, lets SDL's events
 * change the control states and then carries out injected input, which passes through the same
 * handlers as real input. The states live in g_Input, indexed by control code, with a separate set
 * for each pad; queries by code see the active pad. An open console gets key presses first and
 * keeps mouse input away from the game. A mouse that is freed while it moves stays captured until
 * it rests.
 */
#include "Engine/Media/Input/Input.h"

#include "Engine/Base/App.h"
#include "Engine/Base/ConsoleManager.h"
#include "Engine/Base/Error.h"
#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/Sync.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Media/Input/ControlTable.h"
#include "Engine/Render/Device/VideoDevice.h"

#include <algorithm>
#include <array>
#include <functional>
#include <vector>

#include <SDL.h>

// Triggered during the update for each press that the console leaves to the game, after the key's
// state has changed. Releases and repeats don't trigger it.
VisCallback_cl VInputCallbacks::OnKeyDown;
VisCallback_cl VInputCallbacks::OnMouseButtonDown;

namespace
{
constexpr int kPadCount = VInput::kPadCount;
// Pad codes lie below the first mouse code, so they can index a pad's array directly. Index 0
// belongs to kControl_None.
constexpr int kPadControlCount = CT_MOUSE_LEFT_BUTTON;
constexpr int kControlCount = kControl_KeyboardOffset + kKeyCount;
constexpr Uint32 kVibrationLimit = 100;  // milliseconds; vibration ends even if the game hangs
// Counts in a frame; smaller movements don't make the mouse the active device.
constexpr float kKnockAgainstMouse = 2.0f;
constexpr float kMouseRest = 0.06f;  // seconds without movement after which the mouse has come to rest

// The state of one control. The flags wentDown and wentUp gather what happened during a frame, so
// both can be true at once.
struct ControlState
{
  float value = 0.0f;
  float tapValue = 0.0f;  // value when the control went down in this frame
  bool isDown = false;    // true beyond the dead zone
  bool wentDown = false;
  bool wentUp = false;

  // A key that was pressed and released between two updates still counts as held for one frame.
  // Otherwise quick taps would get lost at low frame rates.
  bool IsHeld() const { return isDown || wentDown; }
  // After such a tap the value is already 0 again, so the frame gets the value from the press,
  // which is 1 for a key.
  float GetFrameValue() const { return wentDown && !isDown ? tapValue : value; }
};

struct Pad
{
  // Null marks a free slot. The slot's number is the pad number that the game uses.
  SDL_GameController* device = nullptr;
  std::array<ControlState, kPadControlCount> controls;
};

struct InputState
{
  std::array<ControlState, kControlCount> controls;  // controls of keyboard and mouse
  std::array<Pad, kPadCount> pads;
  // May point at an empty slot. The next pad that is used then takes over.
  int activePad = 0;
  bool isPadActiveDevice = false;
  bool hasFocus = true;
  bool isConsoleOpen = false;  // an open console frees the cursor and keeps mouse input from the game

  VInput::MouseMode mouseMode = VInput::MouseMode::Free;
  bool isCursorWaiting = false;      // after a capture, until the mouse has rested
  float cursorWaitTime = 0.0f;       // in seconds
  float mouseRestTime = kMouseRest;  // seconds since the last movement
  hkvVec2 mousePosition;
  bool hasCursorMoved = false;  // the player has moved the cursor in this frame
  // While this is above 0, movements of a free mouse are ignored, because they may come from the
  // cursor's jump.
  int framesToSettle = 0;       // frames after a capture until the system has put its cursor back
  int wheelCount = 0;
  int wheelStepsToReport = 0;  // positive for up; each step is held for a frame of its own

  std::vector<std::function<void()>> injected;  // carried out by the next update
};
InputState g_Input;

// Pad codes lead to the active pad, the others to the shared array. Codes out of range give null,
// which the callers treat as a control at rest.
ControlState* FindState(int controlCode)
{
  if (controlCode <= kControl_None || controlCode >= kControlCount)
    return nullptr;
  if (controlCode < kPadControlCount)
    return &g_Input.pads[g_Input.activePad].controls[controlCode];
  return &g_Input.controls[controlCode];
}

template <typename Function>
void ForEachControl(Function function)
{
  std::for_each(g_Input.controls.begin(), g_Input.controls.end(), function);
  for (Pad& pad : g_Input.pads)
    std::for_each(pad.controls.begin(), pad.controls.end(), function);
}

// Changes of state from events and resets pass through here, so that the flags fit the value. The
// raw value is kept even inside the dead zone: a trigger at 0.1 with a dead zone of 0.2 isn't down
// but still has the value 0.1.
void ChangeControl(ControlState& state, float value, float deadZone = 0.0f)
{
  const bool isDown = std::abs(value) > deadZone;
  if (isDown && !state.isDown)
  {
    state.wentDown = true;
    state.tapValue = value;
  }
  // Adds to the flag instead of setting it, so that a release followed by a new press in the same
  // frame isn't forgotten.
  state.wentUp |= state.isDown && !isDown;
  state.isDown = isDown;
  state.value = value;
}

// Has to run before the frame's events, because it clears the flags that they set. Keys and sticks
// keep their values, since SDL reports only changes.
void BeginFrame()
{
  ForEachControl([](ControlState& state) {
    // A tap within the last frame was shown as held for that whole frame, so its release is
    // reported in this one.
    state.wentUp = state.wentDown && !state.isDown;
    state.wentDown = false;
  });
  // Movement is a sum over one frame and starts again at 0.
  g_Input.controls[CT_MOUSE_MOVE_X] = ControlState();
  g_Input.controls[CT_MOUSE_MOVE_Y] = ControlState();
  g_Input.hasCursorMoved = false;
  // Starting from 3, the count is 2 and 1 in the next two updates, which ignore movement of the
  // free mouse, and 0 in the third.
  g_Input.framesToSettle = std::max(g_Input.framesToSettle - 1, 0);
}

// Goes through ChangeControl, so the game sees a release for whatever was down. A control that is
// still held goes down again only with its next event.
void ReleaseEverything()
{
  ForEachControl([](ControlState& state) { ChangeControl(state, 0.0f); });
  g_Input.wheelStepsToReport = 0;
}

void StopVibration()
{
  for (int pad = 0; pad < kPadCount; ++pad)
    VInput::SetVibration(pad, 0);
}

// Keyboard

bool IsTakenByConsole(int keyCode, bool isRepeat)
{
  IVConsoleManager* console = Vision::GetConsoleManager();
  // A first press is offered even to a closed console, a repeat only to an open one.
  return console && (!isRepeat || console->IsOpen()) && console->OnKeyDown(keyCode, isRepeat);
}

void HandleKey(int controlCode, bool isDown, bool isRepeat)
{
  const int keyCode = controlCode - kControl_KeyboardOffset;
  // The console is asked before repeats are dropped, so that a held key repeats there but never in
  // the game. Releases skip all this: a key that was down when the console opened must still come
  // up.
  if (isDown && (IsTakenByConsole(keyCode, isRepeat) || isRepeat))
    return;
  ChangeControl(g_Input.controls[controlCode], isDown ? 1.0f : 0.0f);
  if (!isDown)
    return;
  g_Input.isPadActiveDevice = false;
  VKeyDownData data(&VInputCallbacks::OnKeyDown, keyCode);
  VInputCallbacks::OnKeyDown.TriggerCallbacks(&data);
}

void HandleText(const char* text)
{
  if (IVConsoleManager* console = Vision::GetConsoleManager())
    console->OnCharacters(text);
}

// Text input stays off while nobody types: it would open the windows of input methods over the game.
void FollowConsoleWithTextInput()
{
  const IVConsoleManager* console = Vision::GetConsoleManager();
  const bool isTyping = console && console->IsOpen();
  // Runs before the events are read, so a console that opens during this update gets text from the
  // next one on.
  if (isTyping == (SDL_IsTextInputActive() == SDL_TRUE))
    return;
  if (isTyping)
    SDL_StartTextInput();
  else
    SDL_StopTextInput();
}

// Mouse

bool IsMouseCaptured()
{
  return g_Input.mouseMode == VInput::MouseMode::Captured || g_Input.isCursorWaiting;
}

void SendMouseMode()
{
  // A waiting cursor counts as captured, although mouseMode already holds the new mode.
  VInput::MouseMode mode = IsMouseCaptured() ? VInput::MouseMode::Captured : g_Input.mouseMode;
  // The console overrides the mode only here. As mouseMode keeps its value, closing the console
  // brings the old mode back.
  if (g_Input.isConsoleOpen)
    mode = VInput::MouseMode::Free;
  SDL_SetRelativeMouseMode(mode == VInput::MouseMode::Captured ? SDL_TRUE : SDL_FALSE);
  if (SDL_Window* window = SDL_GL_GetCurrentWindow())
    SDL_SetWindowMouseGrab(window, mode == VInput::MouseMode::Confined ? SDL_TRUE : SDL_FALSE);
}

// SDL gives mouse positions in window units, which are larger than pixels on some screens.
float GetPixelsPerUnit(SDL_Window* window)
{
  int units = 0;
  int pixels = 0;
  if (window)
  {
    SDL_GetWindowSize(window, &units, nullptr);
    SDL_GetWindowSizeInPixels(window, &pixels, nullptr);
  }
  // A window of 800 units and 1600 pixels gives 2. Without a window or a size the factor is 1,
  // which also avoids a division by 0.
  return units > 0 && pixels > 0 ? static_cast<float>(pixels) / units : 1.0f;
}

// Puts the system's cursor into the middle of the window, because it wanders with the camera while the mouse is
// captured. The system reports such jumps like movements.
void CentreCursor()
{
  constexpr int kFramesToSettle = 3;
  g_Input.framesToSettle = kFramesToSettle;
  SDL_Window* window = SDL_GL_GetCurrentWindow();
  if (!window)
    return;
  int width = 0, height = 0;
  SDL_GetWindowSize(window, &width, &height);
  SDL_WarpMouseInWindow(window, width / 2, height / 2);
  // In pixels, unlike the units that SDL works with: 800 by 600 units at 2 pixels each give the
  // position (800, 600).
  g_Input.mousePosition = hkvVec2(width * 0.5f, height * 0.5f) * GetPixelsPerUnit(window);
}

// The player may still turn the view when a screen opens. This movement must not point at anything there, so the mouse
// stays captured until it has rested for a moment.
void FreeRestedMouse(float seconds)
{
  constexpr float kLongestWait = 0.5f;  // seconds
  const bool isMoving =
      g_Input.controls[CT_MOUSE_MOVE_X].value != 0.0f || g_Input.controls[CT_MOUSE_MOVE_Y].value != 0.0f;
  // Measured even when no cursor waits, because SetMouseMode needs to know whether the mouse is
  // moving. At 60 frames a second it has rested in the fourth still frame, after about 0.067
  // seconds.
  g_Input.mouseRestTime = isMoving ? 0.0f : g_Input.mouseRestTime + seconds;
  g_Input.cursorWaitTime += seconds;
  // The second limit frees the cursor after half a second even if the mouse never stops.
  if (!g_Input.isCursorWaiting || (g_Input.mouseRestTime < kMouseRest && g_Input.cursorWaitTime < kLongestWait))
    return;
  // Cleared first, because SendMouseMode would otherwise still find the mouse captured.
  g_Input.isCursorWaiting = false;
  SendMouseMode();
  CentreCursor();
}

void FollowConsoleWithMouse()
{
  const IVConsoleManager* console = Vision::GetConsoleManager();
  const bool isOpen = console && console->IsOpen();
  if (std::exchange(g_Input.isConsoleOpen, isOpen) != isOpen)
    SendMouseMode();
}

// The callback's numbers swap right and middle compared with the control codes: 31, 33 and 32 give
// 0, 1 and 2. The others count from the right button's code, so 36 gives 3 and 40 gives 7. Codes
// of wheel and movement must not get here.
int GetMouseButtonNumber(int controlCode)
{
  switch (controlCode)
  {
    case CT_MOUSE_LEFT_BUTTON:
      return 0;
    case CT_MOUSE_RIGHT_BUTTON:
      return 1;
    case CT_MOUSE_MIDDLE_BUTTON:
      return 2;
    default:
      return controlCode - CT_MOUSE_RIGHT_BUTTON;
  }
}

void HandleMouseButton(int controlCode, bool isDown)
{
  // Only presses are kept from the game. A release gets through, or a button held while the
  // console opened would stay down.
  if (isDown && g_Input.isConsoleOpen)
    return;
  ChangeControl(g_Input.controls[controlCode], isDown ? 1.0f : 0.0f);
  if (!isDown)
    return;
  g_Input.isPadActiveDevice = false;
  VKeyDownData data(&VInputCallbacks::OnMouseButtonDown, GetMouseButtonNumber(controlCode));
  VInputCallbacks::OnMouseButtonDown.TriggerCallbacks(&data);
}

// Steps in opposite directions cancel each other while they wait to be reported: three up and one
// down leave two up.
void HandleWheel(int steps)
{
  g_Input.wheelCount += steps;
  g_Input.wheelStepsToReport += steps;
  g_Input.isPadActiveDevice = false;
}

void ReportWheelStep()
{
  int& steps = g_Input.wheelStepsToReport;
  if (steps == 0)
    return;
  ControlState& wheel = g_Input.controls[steps > 0 ? CT_MOUSE_WHEEL_UP : CT_MOUSE_WHEEL_DOWN];
  // Press and release at once make a tap, which has the value 1 for this frame. Since the control
  // ends up released, the next step can go down again a frame later, and three steps take three
  // updates.
  ChangeControl(wheel, 1.0f);
  ChangeControl(wheel, 0.0f);
  steps -= steps > 0 ? 1 : -1;
}

// Moves the free cursor within the window.
void MoveCursor(hkvVec2 movement)
{
  if (IsMouseCaptured())
    return;
  g_Input.hasCursorMoved |= movement != hkvVec2();
  const hkvVec2 position = g_Input.mousePosition = g_Input.mousePosition + movement;
  if (!VVideoDevice::HasWindow())
    return;
  // The last pixel is one less than the size: a width of 1920 allows 0 to 1919.
  g_Input.mousePosition.x = std::clamp(position.x, 0.0f, VVideoDevice::GetWidth() - 1.0f);
  g_Input.mousePosition.y = std::clamp(position.y, 0.0f, VVideoDevice::GetHeight() - 1.0f);
}

void HandleMouseMove(hkvVec2 movement)
{
  if (g_Input.isConsoleOpen)
    return;
  float& x = g_Input.controls[CT_MOUSE_MOVE_X].value;
  float& y = g_Input.controls[CT_MOUSE_MOVE_Y].value;
  x += movement.x;
  y += movement.y;
  // Compares the frame's sum and not the single event, so slow movement in several events counts
  // as well. A sum of exactly 2 is not enough.
  if (std::max(std::abs(x), std::abs(y)) > kKnockAgainstMouse)
    g_Input.isPadActiveDevice = false;
  MoveCursor(movement);
}

// Pads

int FindPad(SDL_JoystickID id)
{
  SDL_GameController* device = SDL_GameControllerFromInstanceID(id);
  for (int pad = 0; pad < kPadCount; ++pad)
    if (device && g_Input.pads[pad].device == device)
      return pad;
  return -1;
}

void ConnectPad(int deviceIndex)
{
  const auto free = std::find_if(g_Input.pads.begin(), g_Input.pads.end(), [](const Pad& pad) { return !pad.device; });
  if (free == g_Input.pads.end())
    return;
  // SDL returns the same device when a pad is opened twice and counts the openings, so each one
  // needs its own close.
  SDL_GameController* device = SDL_GameControllerOpen(deviceIndex);
  if (!device)
    VisError_cl::Warning("VInput: pad %i can't be used: %s", deviceIndex, SDL_GetError());
  else if (FindPad(SDL_JoystickInstanceID(SDL_GameControllerGetJoystick(device))) >= 0)
    SDL_GameControllerClose(device);  // the pad was reported twice: this takes back the second opening
  else
    free->device = device;
}

void DisconnectPad(int pad)
{
  if (pad < 0)
    return;
  SDL_GameControllerClose(g_Input.pads[pad].device);
  g_Input.pads[pad].device = nullptr;
  // No more events will come from this pad, so its controls would otherwise stay down forever.
  for (ControlState& state : g_Input.pads[pad].controls)
    ChangeControl(state, 0.0f);
}

void HandlePadControl(int pad, int controlCode, float value)
{
  if (pad < 0 || controlCode == kControl_None)
    return;
  // The state changes for inactive pads too, which is why IsPadStartDown can ask about any of
  // them.
  ControlState& state = g_Input.pads[pad].controls[controlCode];
  ChangeControl(state, value, GetControlDeadZone(controlCode));
  if (!state.isDown)
    return;
  // Another pad takes over only if the active one is gone. Otherwise its input changes neither the
  // active pad nor the active device.
  if (!VInput::IsPadConnected(g_Input.activePad))
    g_Input.activePad = pad;
  if (pad == g_Input.activePad)
    g_Input.isPadActiveDevice = true;
}

float GetAxisValue(int axis, int value)
{
  // SDL's range is lopsided: -32768 divided by 32767 lies slightly below -1 and is cut off.
  const float share = std::max(static_cast<float>(value) / SDL_JOYSTICK_AXIS_MAX, -1.0f);
  // SDL counts downwards as positive on the sticks. The sign is turned so that up is positive:
  // 16384 on such an axis becomes about -0.5.
  const bool isDownPositive = axis == SDL_CONTROLLER_AXIS_LEFTY || axis == SDL_CONTROLLER_AXIS_RIGHTY;
  return isDownPositive ? -share : share;
}

// Events

void HandleMotion(const SDL_MouseMotionEvent& event)
{
  const bool isFree = !IsMouseCaptured();
  if (!isFree || g_Input.framesToSettle == 0)
    HandleMouseMove(hkvVec2(static_cast<float>(event.xrel), static_cast<float>(event.yrel)));
  // SDL's own position replaces the one that MoveCursor has added up. It is taken even while
  // movements are ignored, so the position stays right after a jump.
  if (isFree)
    g_Input.mousePosition = hkvVec2(static_cast<float>(event.x), static_cast<float>(event.y)) *
                            GetPixelsPerUnit(SDL_GetWindowFromID(event.windowID));
}

void HandleWindowEvent(const SDL_WindowEvent& event)
{
  if (event.event == SDL_WINDOWEVENT_FOCUS_GAINED)
    g_Input.hasFocus = true;
  if (event.event != SDL_WINDOWEVENT_FOCUS_LOST)
    return;
  ReleaseEverything();
  // Has to come before hasFocus is cleared, because SetVibration does nothing without focus.
  StopVibration();
  g_Input.hasFocus = false;
}

void HandleQuit()
{
  VisionApp_cl* application = Vision::GetApplication();
  if (!application || application->WantsToQuit())
    return;
  VisError_cl::SystemMessage("Shutdown requested: window closed");
  application->Quit();
}

void HandleEvent(const SDL_Event& event)
{
  switch (event.type)
  {
    case SDL_QUIT:
      return HandleQuit();
    case SDL_WINDOWEVENT:
      return HandleWindowEvent(event.window);
    case SDL_KEYDOWN:
    case SDL_KEYUP:
      if (const int key = FindControl(VControlSource::Key, event.key.keysym.scancode))
        HandleKey(key, event.type == SDL_KEYDOWN, event.key.repeat != 0);
      return;
    case SDL_TEXTINPUT:
      return HandleText(event.text.text);
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
      if (const int button = FindControl(VControlSource::MouseButton, event.button.button))
        HandleMouseButton(button, event.type == SDL_MOUSEBUTTONDOWN);
      return;
    case SDL_MOUSEMOTION:
      return HandleMotion(event.motion);
    case SDL_MOUSEWHEEL:
      return HandleWheel(event.wheel.direction == SDL_MOUSEWHEEL_FLIPPED ? -event.wheel.y : event.wheel.y);
    case SDL_CONTROLLERDEVICEADDED:
      return ConnectPad(event.cdevice.which);
    case SDL_CONTROLLERDEVICEREMOVED:
      // SDL sends an instance id here, but a device index when a pad is added. The two must not be
      // mixed up.
      return DisconnectPad(FindPad(event.cdevice.which));
    case SDL_CONTROLLERBUTTONDOWN:
    case SDL_CONTROLLERBUTTONUP:
      return HandlePadControl(FindPad(event.cbutton.which),
                              FindControl(VControlSource::PadButton, event.cbutton.button),
                              event.cbutton.state == SDL_PRESSED ? 1.0f : 0.0f);
    case SDL_CONTROLLERAXISMOTION:
      return HandlePadControl(FindPad(event.caxis.which), FindControl(VControlSource::PadAxis, event.caxis.axis),
                              GetAxisValue(event.caxis.axis, event.caxis.value));
  }
}

void HandleInjectedControl(int controlCode, float value)
{
  const ControlState* state = FindState(controlCode);
  const bool isDown = value != 0.0f;
  if (!state)
    return;
  if (GetControlDevice(controlCode) == VInputDevice::Pad)
    return HandlePadControl(g_Input.activePad, controlCode, value);
  if (controlCode == CT_MOUSE_MOVE_X || controlCode == CT_MOUSE_MOVE_Y)
    return HandleMouseMove(controlCode == CT_MOUSE_MOVE_X ? hkvVec2(value, 0.0f) : hkvVec2(0.0f, value));
  // Injecting the same state twice has no effect, so no second callback is triggered. A wheel
  // control is never down at this point, so a value other than 0 makes a step and 0 does nothing.
  if (isDown == state->isDown)
    return;
  if (controlCode == CT_MOUSE_WHEEL_UP || controlCode == CT_MOUSE_WHEEL_DOWN)
    HandleWheel(controlCode == CT_MOUSE_WHEEL_UP ? 1 : -1);
  else if (GetControlDevice(controlCode) == VInputDevice::Mouse)
    HandleMouseButton(controlCode, isDown);
  else
    HandleKey(controlCode, isDown, false);
}

void HandleInjectedInput()
{
  // The list is taken out before it runs. Input that a callback injects meanwhile goes into the
  // new list and waits for the next update, and the loop isn't disturbed.
  for (const std::function<void()>& input : std::exchange(g_Input.injected, {}))
    input();
}
}

// Life

void VInput::Initialize()
{
  if (SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER) != 0)
    VisError_cl::Warning("VInput: no pads: %s", SDL_GetError());
}

void VInput::DeInitialize()
{
  // Comes first, because vibration can be stopped only while the pads are still open.
  Reset();
  for (int pad = 0; pad < kPadCount; ++pad)
    if (IsPadConnected(pad))
      DisconnectPad(pad);
  g_Input = InputState();
  SDL_QuitSubSystem(SDL_INIT_GAMECONTROLLER);
}

void VInput::Update()
{
  V_ASSERT_MAIN_THREAD();
  BeginFrame();
  FollowConsoleWithTextInput();
  FollowConsoleWithMouse();
  SDL_Event event;
  while (SDL_PollEvent(&event))
    HandleEvent(event);
  VVideoDevice::FollowWindowSize();
  HandleInjectedInput();
  // Follows both kinds of events, so that a wheel step shows up in the same frame in which it
  // arrived.
  ReportWheelStep();
  FreeRestedMouse(Vision::GetTimer()->GetUnslowedTimeDifference());
}

void VInput::Reset()
{
  g_Input.injected.clear();
  ReleaseEverything();
  StopVibration();
  SetMouseMode(MouseMode::Free);
}

// Controls

float VInput::GetControlValue(int controlCode, float deadZone)
{
  const ControlState* state = FindState(controlCode);
  const float value = state ? state->GetFrameValue() : 0.0f;
  const float beyond = std::abs(value) - deadZone;
  if (beyond <= 0.0f)
    return 0.0f;
  // Makes the value start at 0 at the border of the dead zone.
  return deadZone > 0.0f ? std::copysign(beyond / (1.0f - deadZone), value) : value;
}

bool VInput::WentDown(int controlCode)
{
  const ControlState* state = FindState(controlCode);
  return state && state->wentDown;
}

bool VInput::WentUp(int controlCode)
{
  const ControlState* state = FindState(controlCode);
  return state && state->wentUp;
}

bool VInput::IsKeyDown(int keyCode)
{
  // The check keeps 0 and negative key codes from reaching the controls below the keyboard.
  return keyCode > 0 && GetControlValue(keyCode + kControl_KeyboardOffset) != 0.0f;
}

bool VInput::IsAnyKeyDown()
{
  return std::any_of(g_Input.controls.begin() + kControl_KeyboardOffset, g_Input.controls.end(),
                     [](const ControlState& key) { return key.IsHeld(); });
}

bool VInput::IsAnyMouseButtonDown()
{
  for (int control = CT_MOUSE_LEFT_BUTTON; control < kControl_KeyboardOffset; ++control)
  {
    // The wheel is left out because its steps look like taps. Mouse movement needs no exception,
    // since it changes only the value and never the flags.
    const bool isWheel = control == CT_MOUSE_WHEEL_UP || control == CT_MOUSE_WHEEL_DOWN;
    if (!isWheel && g_Input.controls[control].IsHeld())
      return true;
  }
  return false;
}

VString VInput::GetKeyLabel(int keyCode)
{
  return SDL_GetKeyName(SDL_GetKeyFromScancode(static_cast<SDL_Scancode>(GetKeyScanCode(keyCode))));
}

// Mouse

int VInput::GetWheel()
{
  // A running total that no update resets. A caller gets the movement by comparing it with an
  // earlier total.
  return g_Input.wheelCount;
}

void VInput::GetMouseDelta(float& x, float& y)
{
  x = g_Input.controls[CT_MOUSE_MOVE_X].value;
  y = g_Input.controls[CT_MOUSE_MOVE_Y].value;
}

void VInput::GetMousePosition(float& x, float& y)
{
  x = g_Input.mousePosition.x;
  y = g_Input.mousePosition.y;
}

bool VInput::HasCursorMoved()
{
  return g_Input.hasCursorMoved;
}

void VInput::SetMouseMode(MouseMode mode)
{
  const bool wasCaptured = std::exchange(g_Input.mouseMode, mode) == MouseMode::Captured;
  const bool isFreed = wasCaptured && mode != MouseMode::Captured;
  if (isFreed)
    g_Input.cursorWaitTime = 0.0f;
  // The wait begins only if the mouse moved within the last 0.06 seconds. A change between the
  // uncaptured modes lets a running wait go on, and a new capture ends it.
  g_Input.isCursorWaiting =
      mode != MouseMode::Captured && (isFreed || g_Input.isCursorWaiting) && g_Input.mouseRestTime < kMouseRest;
  SendMouseMode();
  if (isFreed)
    CentreCursor();
}

void VInput::SetHardwareCursorVisible(bool visible)
{
  SDL_ShowCursor(visible ? SDL_ENABLE : SDL_DISABLE);
}

// Pads

bool VInput::IsPadConnected(int pad)
{
  return pad >= 0 && pad < kPadCount && g_Input.pads[pad].device;
}

bool VInput::IsPadStartDown(int pad)
{
  return pad >= 0 && pad < kPadCount && g_Input.pads[pad].controls[CT_PAD_START].IsHeld();
}

void VInput::SetActivePad(int pad)
{
  if (pad < 0 || pad >= kPadCount || pad == g_Input.activePad)
    return;
  // Otherwise the old pad would go on vibrating until its time limit.
  SetVibration(g_Input.activePad, 0);
  g_Input.activePad = pad;
}

int VInput::GetActivePad()
{
  return g_Input.activePad;
}

bool VInput::IsPadActiveDevice()
{
  return g_Input.isPadActiveDevice;
}

void VInput::SetVibration(int pad, int strength)
{
  if (!IsPadConnected(pad) || !g_Input.hasFocus)
    return;
  // SDL takes 16 bits: 70000 becomes 65535 here, while a plain cast would leave 4464.
  const Uint16 motors = static_cast<Uint16>(std::clamp(strength, 0, 0xFFFF));
  // One call lasts at most 100 milliseconds, so a longer vibration needs repeated calls.
  SDL_GameControllerRumble(g_Input.pads[pad].device, motors, motors, kVibrationLimit);
}

// Clipboard

void VInput::SetClipboardText(const char* text)
{
  SDL_SetClipboardText(text);
}

VString VInput::GetClipboardText()
{
  char* text = SDL_GetClipboardText();
  // Copied first, because SDL's text has to be given back with SDL_free.
  const VString copy(text);
  SDL_free(text);
  return copy;
}

// Injected input

void VInput::InjectControl(int controlCode, float value)
{
  g_Input.injected.push_back([controlCode, value] { HandleInjectedControl(controlCode, value); });
}

void VInput::InjectMouseMove(float x, float y)
{
  // Both axes travel in one movement, while InjectControl moves one axis at a time.
  g_Input.injected.push_back([x, y] { HandleMouseMove(hkvVec2(x, y)); });
}

void VInput::InjectText(const char* text)
{
  // Captures a string and not the pointer, because the caller's text may be gone by the next
  // update.
  g_Input.injected.push_back([text = VString(text)] { HandleText(text.AsChar()); });
}
