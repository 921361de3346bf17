#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/VString.h"

// Key codes of the keys that the code refers to; letters and digits use their upper-case ASCII codes. Keys are
// identified by physical position, so W A S D stay together on every layout.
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

// A control code identifies one key, button or axis: 0 is none, 1 to 30 the pad, 31 to 49 the mouse, and a key is its
// key code + 74. Only the codes used in code are listed; look up the others by name.
inline constexpr int kControl_None = 0;
inline constexpr int kControl_KeyboardOffset = 74;

enum VControl
{
  CT_PAD_START = 9,
  CT_MOUSE_LEFT_BUTTON = 31,
  CT_MOUSE_MIDDLE_BUTTON,
  CT_MOUSE_RIGHT_BUTTON,
  CT_MOUSE_WHEEL_UP,  // a wheel step counts as held for one frame
  CT_MOUSE_WHEEL_DOWN,
  CT_MOUSE_MOVE_X = 38,  // counts in this frame; right and down are positive
  CT_MOUSE_MOVE_Y
};

enum class VInputDevice
{
  Pad = 0,
  Keyboard = 1,
  Mouse = 2
};  // bindings store these numbers

int GetControlCode(std::string_view controlName);  // "CT_KB_E", in any letter case, is 143; 0 for an unknown name
const char* GetControlName(int controlCode);       // "" for a code without name
VInputDevice GetControlDevice(int controlCode);
float GetControlDeadZone(int controlCode);  // dead zone of a stick or shoulder trigger; 0 for buttons

class VKeyDownData : public IVisCallbackDataObject_cl
{
public:
  VKeyDownData(VisCallback_cl* sender, int code) : IVisCallbackDataObject_cl(sender), m_Code(code) {}
  int m_Code;  // engine key code, or mouse button: 0 left, 1 right, 2 middle, 3 and up others
};

struct VInputCallbacks
{
  static VisCallback_cl OnKeyDown;  // not raised for repeated keys; raised while events are read
  static VisCallback_cl OnMouseButtonDown;
};

// One keyboard, one mouse, four pads. Main thread only.
class VInput
{
public:
  static void Initialize();
  static void DeInitialize();
  static void Update();  // reads the window's events; closing the window asks the application to quit
  static void Reset();   // releases all controls, stops vibration and frees the mouse

  static bool IsKeyDown(int keyCode);
  // Returns 0..1 for buttons, -1..1 for axes (right and up positive) and counts for mouse movement. A control pressed
  // and released within one frame counts as held for that frame.
  static float GetControlValue(int controlCode, float deadZone = 0.0f);
  static bool WentDown(int controlCode);  // true in the frame of the press
  static bool WentUp(int controlCode);
  static bool IsAnyKeyDown();
  static bool IsAnyMouseButtonDown();
  static int GetWheel();                             // running count of steps; up is positive
  static void GetMouseDelta(float& x, float& y);     // movement in this frame; right and down are positive
  static void GetMousePosition(float& x, float& y);  // back-buffer pixels
  static bool HasCursorMoved();                      // true if the player has moved the free cursor in this frame
  static VString GetKeyLabel(int keyCode);           // the key's label in the user's keyboard layout

  enum class MouseMode
  {
    Captured,
    Free,
    Confined
  };  // captured: the mouse gives relative motion, and the cursor is hidden
  // A capture ends when the mouse has rested for a moment: the player may still turn the view. The cursor then appears
  // in the middle of the window.
  static void SetMouseMode(MouseMode mode);
  static void SetHardwareCursorVisible(bool visible);

  static constexpr int kPadCount = 4;
  static bool IsPadConnected(int pad);
  static bool IsPadStartDown(int pad);  // 0 to 3
  static void SetActivePad(int pad);    // selects the pad that is read and that vibrates
  static int GetActivePad();
  static void SetVibration(int pad, int strength);  // 0 to 65535; ends by itself unless it is set again

  // True if a pad gave the last input, false if it was keyboard or mouse.
  static bool IsPadActiveDevice();

  static void SetClipboardText(const char* text);  // these two use the system's clipboard
  static VString GetClipboardText();

  // Synthetic input for scripts, handled like real events. A control stays down until it is released.
  static void InjectControl(int controlCode, float value);
  static void InjectMouseMove(float x, float y);  // counts; a free cursor stops at the window's edges
  static void InjectText(const char* text);
};
