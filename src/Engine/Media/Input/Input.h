#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/VString.h"

// Engine key codes of the keys that code asks for; letters and digits are their upper-case ASCII codes. Keys are taken
// by their place on the keyboard, so W A S D lie together on every layout.
enum VKey
{
  kKey_LShift = 2,
  kKey_RShift,
  kKey_LCtrl,
  kKey_RCtrl,
  kKey_LAlt,
  kKey_RAlt,
  kKey_Backspace = 8,
  kKey_Tab,
  kKey_Caps,
  kKey_Pause,
  kKey_Print,
  kKey_Enter,
  kKey_LWin,
  kKey_RWin,
  kKey_Menu,
  kKey_Home,
  kKey_End,
  kKey_PageUp,
  kKey_PageDown,
  kKey_Insert,
  kKey_Escape = 27,
  kKey_Up = 28,
  kKey_Down = 29,
  kKey_Left = 30,
  kKey_Right = 31,
  kKey_Space = 32,
  kKey_0 = 48,
  kKey_A = 65,
  kKey_Grave = 96,
  kKey_F1 = 97,     // to F12 = 108
  kKey_Num0 = 110,  // to Num9 = 119
  kKey_NumPlus = 120,
  kKey_NumMinus,
  kKey_NumMultiply,
  kKey_NumDivide,
  kKey_NumEnter,
  kKey_NumDot,
  kKey_NumLock,
  kKey_Delete = 127,
  kKey_Scroll = 128,
  kKeyCount = 149
};

// Control codes: one number for each thing on a device. 0 is none; pad 1 to 30, mouse 31 to 49, keyboard key + 74.
// Those below are the ones that code asks for, the others are known by their names.
inline constexpr int kControl_None = 0;
inline constexpr int kControl_KeyboardOffset = 74;

enum VControl
{
  CT_PAD_START = 9,
  CT_MOUSE_LEFT_BUTTON = 31,
  CT_MOUSE_MIDDLE_BUTTON,
  CT_MOUSE_RIGHT_BUTTON,
  CT_MOUSE_WHEEL_UP,  // held for one frame a step
  CT_MOUSE_WHEEL_DOWN,
  CT_MOUSE_MOVE_X = 38,  // counts of this frame, right and down positive
  CT_MOUSE_MOVE_Y
};

enum class VInputDevice
{
  Pad = 0,
  Keyboard = 1,
  Mouse = 2
};  // as bindings name them

int GetControlCode(std::string_view controlName);  // "CT_KB_E", in any letter case, is 143; 0 for an unknown name
const char* GetControlName(int controlCode);       // "" for a code without name
VInputDevice GetControlDevice(int controlCode);
float GetControlDeadZone(int controlCode);  // of a stick or shoulder trigger; 0 for buttons

class VKeyDownData : public IVisCallbackDataObject_cl
{
public:
  VKeyDownData(VisCallback_cl* sender, int code) : IVisCallbackDataObject_cl(sender), m_Code(code) {}
  int m_Code;  // engine key code, or mouse button: 0 left, 1 right, 2 middle, 3 and up others
};

struct VInputCallbacks
{
  static VisCallback_cl OnKeyDown;  // without auto-repeat; raised while events are read
  static VisCallback_cl OnMouseButtonDown;
};

// One keyboard, one mouse, four pads. Main thread only.
class VInput
{
public:
  static void Initialize();
  static void DeInitialize();
  static void Update();  // reads the window's events; closing the window asks the application to quit
  static void Reset();   // everything up, no vibration, mouse released

  static bool IsKeyDown(int keyCode);
  // 0..1, axes -1..1 with right and up positive, mouse movement in counts. What went down and came up again within one
  // frame counts as held for that frame.
  static float GetControlValue(int controlCode, float deadZone = 0.0f);
  static bool WentDown(int controlCode);  // in this frame
  static bool WentUp(int controlCode);
  static bool IsAnyKeyDown();
  static bool IsAnyMouseButtonDown();
  static int GetWheel();                             // running count of steps, up positive
  static void GetMouseDelta(float& x, float& y);     // of this frame, right and down positive
  static void GetMousePosition(float& x, float& y);  // pixels of the picture
  static VString GetKeyLabel(int keyCode);           // what the user's keyboard prints on it

  enum class MouseMode
  {
    Captured,
    Free,
    Confined
  };  // captured: relative motion, no cursor
  static void SetMouseMode(MouseMode mode);
  static void SetHardwareCursorVisible(bool visible);

  static constexpr int kPadCount = 4;
  static bool IsPadConnected(int pad);
  static bool IsPadStartDown(int pad);  // 0 to 3
  static void SetActivePad(int pad);    // the one that controls and vibration go to
  static int GetActivePad();
  static void SetVibration(int pad, int strength);  // 0 to 65535; fades by itself when it isn't renewed

  // The device that gave input last: true for a pad, false for keyboard and mouse.
  static bool IsPadActiveDevice();

  static void SetClipboardText(const char* text);  // the system's
  static VString GetClipboardText();

  // For scripts: input that no device gave. It stays down until it is let go and goes the way of real events.
  static void InjectControl(int controlCode, float value);
  static void InjectMouseMove(float x, float y);  // by so many counts; the free cursor stops at the window's edges
  static void InjectText(const char* text);
};
