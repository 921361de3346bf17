/*
 * Translates between the game's control codes, their names and the numbers by which SDL reports
 * keys, buttons and axes. One constant table holds a row for each control, and the lookups search
 * it from the top for a code, a name or a pair of source and number. Events go from SDL number to
 * code through FindControl, and GetKeyScanCode leads back from a key code to SDL. Only
 * GetControlDevice leaves the table alone and goes by ranges of codes. Nothing here changes at run
 * time, so the lookups need no setup and no order of calls.
 */
#include "Engine/Media/Input/ControlTable.h"

#include "Engine/Media/Input/Input.h"

#include <algorithm>
#include <iterator>

#include <SDL_gamecontroller.h>
#include <SDL_mouse.h>
#include <SDL_scancode.h>

namespace
{
// One row of the table. The code and the name identify the control to the game, the source and the
// number identify it to SDL.
struct Control
{
  // Has to be unique, because a search by code stops at the first match. The codes have gaps, such
  // as 21 to 30, so a code is not an index into the table.
  int code;
  // Compared without regard to case, so two names must differ in more than that.
  const char* name;
  // Says which SDL numbering the number belongs to. Rows with None are not found through an SDL
  // event: Input.cpp sets the states of wheel and mouse movement by their codes.
  VControlSource source;
  // Has a meaning only together with the source. The number 1, for example, is pad button B, the
  // vertical axis of the left stick and the left mouse button, which are the codes 2, 18 and 31.
  int number;
  // A share of the full deflection, which is 1. With 0.2 a trigger counts as down only beyond a
  // fifth of its way. Rows that leave it at 0 are down at any value other than 0.
  float deadZone = 0.0f;
};

using Source = VControlSource;

// Players' files store the codes: rows may be added, but must not change.
constexpr Control kControls[] = {
    {1, "CT_PAD_A", Source::PadButton, SDL_CONTROLLER_BUTTON_A},
    {2, "CT_PAD_B", Source::PadButton, SDL_CONTROLLER_BUTTON_B},
    {3, "CT_PAD_X", Source::PadButton, SDL_CONTROLLER_BUTTON_X},
    {4, "CT_PAD_Y", Source::PadButton, SDL_CONTROLLER_BUTTON_Y},
    {5, "CT_PAD_LEFT_SHOULDER", Source::PadButton, SDL_CONTROLLER_BUTTON_LEFTSHOULDER},
    {6, "CT_PAD_RIGHT_SHOULDER", Source::PadButton, SDL_CONTROLLER_BUTTON_RIGHTSHOULDER},
    {7, "CT_PAD_LEFT_TRIGGER", Source::PadAxis, SDL_CONTROLLER_AXIS_TRIGGERLEFT, 0.2f},
    {8, "CT_PAD_RIGHT_TRIGGER", Source::PadAxis, SDL_CONTROLLER_AXIS_TRIGGERRIGHT, 0.2f},
    {9, "CT_PAD_START", Source::PadButton, SDL_CONTROLLER_BUTTON_START},
    {10, "CT_PAD_BACK", Source::PadButton, SDL_CONTROLLER_BUTTON_BACK},
    {11, "CT_PAD_LEFT_THUMB", Source::PadButton, SDL_CONTROLLER_BUTTON_LEFTSTICK},
    {12, "CT_PAD_RIGHT_THUMB", Source::PadButton, SDL_CONTROLLER_BUTTON_RIGHTSTICK},
    {13, "CT_PAD_UP", Source::PadButton, SDL_CONTROLLER_BUTTON_DPAD_UP},
    {14, "CT_PAD_DOWN", Source::PadButton, SDL_CONTROLLER_BUTTON_DPAD_DOWN},
    {15, "CT_PAD_LEFT", Source::PadButton, SDL_CONTROLLER_BUTTON_DPAD_LEFT},
    {16, "CT_PAD_RIGHT", Source::PadButton, SDL_CONTROLLER_BUTTON_DPAD_RIGHT},
    {17, "CT_PAD_LEFT_STICK_X", Source::PadAxis, SDL_CONTROLLER_AXIS_LEFTX, 0.2f},
    {18, "CT_PAD_LEFT_STICK_Y", Source::PadAxis, SDL_CONTROLLER_AXIS_LEFTY, 0.2f},
    {19, "CT_PAD_RIGHT_STICK_X", Source::PadAxis, SDL_CONTROLLER_AXIS_RIGHTX, 0.3f},
    {20, "CT_PAD_RIGHT_STICK_Y", Source::PadAxis, SDL_CONTROLLER_AXIS_RIGHTY, 0.3f},

    {31, "CT_MOUSE_LEFT_BUTTON", Source::MouseButton, SDL_BUTTON_LEFT},
    {32, "CT_MOUSE_MIDDLE_BUTTON", Source::MouseButton, SDL_BUTTON_MIDDLE},
    {33, "CT_MOUSE_RIGHT_BUTTON", Source::MouseButton, SDL_BUTTON_RIGHT},
    {34, "CT_MOUSE_WHEEL_UP", Source::None, 0},
    {35, "CT_MOUSE_WHEEL_DOWN", Source::None, 0},
    {36, "CT_MOUSE_BUTTON_4", Source::MouseButton, SDL_BUTTON_X1},
    {37, "CT_MOUSE_BUTTON_5", Source::MouseButton, SDL_BUTTON_X2},
    {38, "CT_MOUSE_MOVE_X", Source::None, 0},
    {39, "CT_MOUSE_MOVE_Y", Source::None, 0},
    {40, "CT_MOUSE_BUTTON_6", Source::MouseButton, 6},
    {41, "CT_MOUSE_BUTTON_7", Source::MouseButton, 7},
    {42, "CT_MOUSE_BUTTON_8", Source::MouseButton, 8},
    {43, "CT_MOUSE_BUTTON_9", Source::MouseButton, 9},
    {44, "CT_MOUSE_BUTTON_10", Source::MouseButton, 10},
    {45, "CT_MOUSE_BUTTON_11", Source::MouseButton, 11},
    {46, "CT_MOUSE_BUTTON_12", Source::MouseButton, 12},
    {47, "CT_MOUSE_BUTTON_13", Source::MouseButton, 13},
    {48, "CT_MOUSE_BUTTON_14", Source::MouseButton, 14},
    {49, "CT_MOUSE_BUTTON_15", Source::MouseButton, 15},

    {76, "CT_KB_LSHIFT", Source::Key, SDL_SCANCODE_LSHIFT},
    {77, "CT_KB_RSHIFT", Source::Key, SDL_SCANCODE_RSHIFT},
    {78, "CT_KB_LCTRL", Source::Key, SDL_SCANCODE_LCTRL},
    {79, "CT_KB_RCTRL", Source::Key, SDL_SCANCODE_RCTRL},
    {80, "CT_KB_LALT", Source::Key, SDL_SCANCODE_LALT},
    {81, "CT_KB_RALT", Source::Key, SDL_SCANCODE_RALT},
    {82, "CT_KB_BACKSP", Source::Key, SDL_SCANCODE_BACKSPACE},
    {83, "CT_KB_TAB", Source::Key, SDL_SCANCODE_TAB},
    {84, "CT_KB_CAPS", Source::Key, SDL_SCANCODE_CAPSLOCK},
    {85, "CT_KB_PAUSE", Source::Key, SDL_SCANCODE_PAUSE},
    {86, "CT_KB_PRINT", Source::Key, SDL_SCANCODE_PRINTSCREEN},
    {87, "CT_KB_ENTER", Source::Key, SDL_SCANCODE_RETURN},
    {88, "CT_KB_LWIN", Source::Key, SDL_SCANCODE_LGUI},
    {89, "CT_KB_RWIN", Source::Key, SDL_SCANCODE_RGUI},
    {90, "CT_KB_MENU", Source::Key, SDL_SCANCODE_APPLICATION},
    {91, "CT_KB_HOME", Source::Key, SDL_SCANCODE_HOME},
    {92, "CT_KB_END", Source::Key, SDL_SCANCODE_END},
    {93, "CT_KB_PAGEUP", Source::Key, SDL_SCANCODE_PAGEUP},
    {94, "CT_KB_PAGEDOWN", Source::Key, SDL_SCANCODE_PAGEDOWN},
    {95, "CT_KB_INSERT", Source::Key, SDL_SCANCODE_INSERT},
    {96, "CT_KB_RO", Source::Key, SDL_SCANCODE_INTERNATIONAL1},
    {97, "CT_KB_KANA", Source::Key, SDL_SCANCODE_INTERNATIONAL2},
    {98, "CT_KB_YEN", Source::Key, SDL_SCANCODE_INTERNATIONAL3},
    {99, "CT_KB_HENKAN", Source::Key, SDL_SCANCODE_INTERNATIONAL4},
    {100, "CT_KB_MUHENKAN", Source::Key, SDL_SCANCODE_INTERNATIONAL5},
    {101, "CT_KB_ESC", Source::Key, SDL_SCANCODE_ESCAPE},
    {102, "CT_KB_UP", Source::Key, SDL_SCANCODE_UP},
    {103, "CT_KB_DOWN", Source::Key, SDL_SCANCODE_DOWN},
    {104, "CT_KB_LEFT", Source::Key, SDL_SCANCODE_LEFT},
    {105, "CT_KB_RIGHT", Source::Key, SDL_SCANCODE_RIGHT},
    {106, "CT_KB_SPACE", Source::Key, SDL_SCANCODE_SPACE},
    {113, "CT_KB_APOSTROPHE", Source::Key, SDL_SCANCODE_APOSTROPHE},
    {118, "CT_KB_COMMA", Source::Key, SDL_SCANCODE_COMMA},
    {119, "CT_KB_MINUS", Source::Key, SDL_SCANCODE_MINUS},
    {120, "CT_KB_DOT", Source::Key, SDL_SCANCODE_PERIOD},
    {121, "CT_KB_SLASH", Source::Key, SDL_SCANCODE_SLASH},
    {122, "CT_KB_0", Source::Key, SDL_SCANCODE_0},
    {123, "CT_KB_1", Source::Key, SDL_SCANCODE_1},
    {124, "CT_KB_2", Source::Key, SDL_SCANCODE_2},
    {125, "CT_KB_3", Source::Key, SDL_SCANCODE_3},
    {126, "CT_KB_4", Source::Key, SDL_SCANCODE_4},
    {127, "CT_KB_5", Source::Key, SDL_SCANCODE_5},
    {128, "CT_KB_6", Source::Key, SDL_SCANCODE_6},
    {129, "CT_KB_7", Source::Key, SDL_SCANCODE_7},
    {130, "CT_KB_8", Source::Key, SDL_SCANCODE_8},
    {131, "CT_KB_9", Source::Key, SDL_SCANCODE_9},
    {133, "CT_KB_SEMICOLON", Source::Key, SDL_SCANCODE_SEMICOLON},
    {135, "CT_KB_EQUALS", Source::Key, SDL_SCANCODE_EQUALS},
    {139, "CT_KB_A", Source::Key, SDL_SCANCODE_A},
    {140, "CT_KB_B", Source::Key, SDL_SCANCODE_B},
    {141, "CT_KB_C", Source::Key, SDL_SCANCODE_C},
    {142, "CT_KB_D", Source::Key, SDL_SCANCODE_D},
    {143, "CT_KB_E", Source::Key, SDL_SCANCODE_E},
    {144, "CT_KB_F", Source::Key, SDL_SCANCODE_F},
    {145, "CT_KB_G", Source::Key, SDL_SCANCODE_G},
    {146, "CT_KB_H", Source::Key, SDL_SCANCODE_H},
    {147, "CT_KB_I", Source::Key, SDL_SCANCODE_I},
    {148, "CT_KB_J", Source::Key, SDL_SCANCODE_J},
    {149, "CT_KB_K", Source::Key, SDL_SCANCODE_K},
    {150, "CT_KB_L", Source::Key, SDL_SCANCODE_L},
    {151, "CT_KB_M", Source::Key, SDL_SCANCODE_M},
    {152, "CT_KB_N", Source::Key, SDL_SCANCODE_N},
    {153, "CT_KB_O", Source::Key, SDL_SCANCODE_O},
    {154, "CT_KB_P", Source::Key, SDL_SCANCODE_P},
    {155, "CT_KB_Q", Source::Key, SDL_SCANCODE_Q},
    {156, "CT_KB_R", Source::Key, SDL_SCANCODE_R},
    {157, "CT_KB_S", Source::Key, SDL_SCANCODE_S},
    {158, "CT_KB_T", Source::Key, SDL_SCANCODE_T},
    {159, "CT_KB_U", Source::Key, SDL_SCANCODE_U},
    {160, "CT_KB_V", Source::Key, SDL_SCANCODE_V},
    {161, "CT_KB_W", Source::Key, SDL_SCANCODE_W},
    {162, "CT_KB_X", Source::Key, SDL_SCANCODE_X},
    {163, "CT_KB_Y", Source::Key, SDL_SCANCODE_Y},
    {164, "CT_KB_Z", Source::Key, SDL_SCANCODE_Z},
    {165, "CT_KB_LBRACKET", Source::Key, SDL_SCANCODE_LEFTBRACKET},
    {166, "CT_KB_BACKSLASH", Source::Key, SDL_SCANCODE_BACKSLASH},
    {167, "CT_KB_RBRACKET", Source::Key, SDL_SCANCODE_RIGHTBRACKET},
    {170, "CT_KB_GRAVE", Source::Key, SDL_SCANCODE_GRAVE},
    {171, "CT_KB_F1", Source::Key, SDL_SCANCODE_F1},
    {172, "CT_KB_F2", Source::Key, SDL_SCANCODE_F2},
    {173, "CT_KB_F3", Source::Key, SDL_SCANCODE_F3},
    {174, "CT_KB_F4", Source::Key, SDL_SCANCODE_F4},
    {175, "CT_KB_F5", Source::Key, SDL_SCANCODE_F5},
    {176, "CT_KB_F6", Source::Key, SDL_SCANCODE_F6},
    {177, "CT_KB_F7", Source::Key, SDL_SCANCODE_F7},
    {178, "CT_KB_F8", Source::Key, SDL_SCANCODE_F8},
    {179, "CT_KB_F9", Source::Key, SDL_SCANCODE_F9},
    {180, "CT_KB_F10", Source::Key, SDL_SCANCODE_F10},
    {181, "CT_KB_F11", Source::Key, SDL_SCANCODE_F11},
    {182, "CT_KB_F12", Source::Key, SDL_SCANCODE_F12},
    {184, "CT_KB_NUM_0", Source::Key, SDL_SCANCODE_KP_0},
    {185, "CT_KB_NUM_1", Source::Key, SDL_SCANCODE_KP_1},
    {186, "CT_KB_NUM_2", Source::Key, SDL_SCANCODE_KP_2},
    {187, "CT_KB_NUM_3", Source::Key, SDL_SCANCODE_KP_3},
    {188, "CT_KB_NUM_4", Source::Key, SDL_SCANCODE_KP_4},
    {189, "CT_KB_NUM_5", Source::Key, SDL_SCANCODE_KP_5},
    {190, "CT_KB_NUM_6", Source::Key, SDL_SCANCODE_KP_6},
    {191, "CT_KB_NUM_7", Source::Key, SDL_SCANCODE_KP_7},
    {192, "CT_KB_NUM_8", Source::Key, SDL_SCANCODE_KP_8},
    {193, "CT_KB_NUM_9", Source::Key, SDL_SCANCODE_KP_9},
    {194, "CT_KB_NUM_PLUS", Source::Key, SDL_SCANCODE_KP_PLUS},
    {195, "CT_KB_NUM_MINUS", Source::Key, SDL_SCANCODE_KP_MINUS},
    {196, "CT_KB_NUM_MULTIPLY", Source::Key, SDL_SCANCODE_KP_MULTIPLY},
    {197, "CT_KB_NUM_DIVIDE", Source::Key, SDL_SCANCODE_KP_DIVIDE},
    {198, "CT_KB_NUM_ENTER", Source::Key, SDL_SCANCODE_KP_ENTER},
    {199, "CT_KB_NUM_DOT", Source::Key, SDL_SCANCODE_KP_PERIOD},
    {200, "CT_KB_NUMLOCK", Source::Key, SDL_SCANCODE_NUMLOCKCLEAR},
    {201, "CT_KB_DELETE", Source::Key, SDL_SCANCODE_DELETE},
    {202, "CT_KB_SCROLL", Source::Key, SDL_SCANCODE_SCROLLLOCK},
    {203, "CT_KB_F13", Source::Key, SDL_SCANCODE_F13},
    {204, "CT_KB_F14", Source::Key, SDL_SCANCODE_F14},
    {205, "CT_KB_F15", Source::Key, SDL_SCANCODE_F15},
    {206, "CT_KB_F16", Source::Key, SDL_SCANCODE_F16},
    {207, "CT_KB_F17", Source::Key, SDL_SCANCODE_F17},
    {208, "CT_KB_F18", Source::Key, SDL_SCANCODE_F18},
    {209, "CT_KB_F19", Source::Key, SDL_SCANCODE_F19},
    {210, "CT_KB_F20", Source::Key, SDL_SCANCODE_F20},
    {211, "CT_KB_F21", Source::Key, SDL_SCANCODE_F21},
    {212, "CT_KB_F22", Source::Key, SDL_SCANCODE_F22},
    {213, "CT_KB_F23", Source::Key, SDL_SCANCODE_F23},
    {214, "CT_KB_F24", Source::Key, SDL_SCANCODE_F24},
    {215, "CT_KB_LESS", Source::Key, SDL_SCANCODE_NONUSBACKSLASH},
    {216, "CT_KB_NUM_EQUALS", Source::Key, SDL_SCANCODE_KP_EQUALS},
    {217, "CT_KB_NUM_COMMA", Source::Key, SDL_SCANCODE_KP_COMMA},
    {218, "CT_KB_HANGUL", Source::Key, SDL_SCANCODE_LANG1},
    {219, "CT_KB_HANJA", Source::Key, SDL_SCANCODE_LANG2},
    {220, "CT_KB_VOLUME_UP", Source::Key, SDL_SCANCODE_VOLUMEUP},
    {221, "CT_KB_VOLUME_DOWN", Source::Key, SDL_SCANCODE_VOLUMEDOWN},
    {222, "CT_KB_MUTE", Source::Key, SDL_SCANCODE_MUTE},
};

// Shared by the searches below. It returns a pointer into the constant table, which stays valid
// for the whole run of the program and must not be freed, or null if no row fits.
template <typename Predicate>
const Control* FindRow(Predicate predicate)
{
  // The search is linear and takes the first match, so the order of the rows decides only if two
  // of them fit the same predicate.
  const Control* row = std::find_if(std::begin(kControls), std::end(kControls), predicate);
  // Turns the end of the table into null, so that callers can test the result like a flag and
  // never read past the last row.
  return row != std::end(kControls) ? row : nullptr;
}

// An int argument fits the template equally well, and then C++ prefers this function, which isn't
// a template. An argument of another integer type would pick the template instead and fail to
// compile.
const Control* FindRow(int controlCode)
{
  // A lambda can't be converted to int, so this calls the template and not the function itself.
  return FindRow([controlCode](const Control& row) { return row.code == controlCode; });
}
}

// Finds the code for a name such as those in the table: "ct_pad_a" gives 1, just like "CT_PAD_A".
int GetControlCode(std::string_view controlName)
{
  const Control* control =
      FindRow([controlName](const Control& row) { return CompareNoCase(row.name, controlName) == 0; });
  // An unknown name isn't reported as an error. The caller has to check for kControl_None.
  return control ? control->code : kControl_None;
}

// The names are string literals, so the caller may keep the pointer and must not free it.
const char* GetControlName(int controlCode)
{
  const Control* control = FindRow(controlCode);
  // A code in a gap of the table, such as 132, gives an empty text and not null, so the result can
  // be printed without a check.
  return control ? control->name : "";
}

// Input.cpp uses this to decide when a pad control counts as down. The value that the control
// reports is not cut off by it.
float GetControlDeadZone(int controlCode)
{
  const Control* control = FindRow(controlCode);
  // Unknown codes get 0, the same as buttons and keys.
  return control ? control->deadZone : 0.0f;
}

// Relies on the order of the codes: pad first, then mouse, then keyboard. A new row must get a
// code in the range of its device. The source can't be used instead, because wheel and mouse
// movement have None and still belong to the mouse.
VInputDevice GetControlDevice(int controlCode)
{
  // Everything below 31 ends up here, including kControl_None and the gap from 21 to 30. A caller
  // that needs a real control has to check the code first.
  if (controlCode < CT_MOUSE_LEFT_BUTTON)
    return VInputDevice::Pad;
  return controlCode < kControl_KeyboardOffset ? VInputDevice::Mouse : VInputDevice::Keyboard;
}

// The way from an SDL event to the game: mouse button 3 is SDL's right button and gives 33, while
// the number 3 as a pad button is Y and gives 4.
int FindControl(VControlSource source, int number)
{
  // The source must not be None: those rows share the number 0, so they can't be told apart here
  // and the first of them would be the answer.
  const Control* control =
      FindRow([source, number](const Control& row) { return row.source == source && row.number == number; });
  // SDL knows more keys and buttons than the table. Input.cpp drops their events when it gets
  // kControl_None.
  return control ? control->code : kControl_None;
}

// Scan codes stand for places on the keyboard and not for letters. CT_KB_A is the key that has the
// A on an American keyboard, whatever the player's layout prints on it.
int GetKeyScanCode(int keyCode)
{
  // Key codes count from kControl_KeyboardOffset, while the table holds control codes, so the
  // offset is added before the search.
  const Control* control = FindRow(keyCode + kControl_KeyboardOffset);
  // The source is checked because a negative key code could land on a row of the mouse or the pad,
  // whose number is no scan code.
  return control && control->source == Source::Key ? control->number : SDL_SCANCODE_UNKNOWN;
}
