#include "Game/App/GameGlobals.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Console/Texts/TextTable.h"

#include <iterator>

namespace
{
// Texts refer to controls with the characters U+E200 to U+E23F. The first ones stand for the commands, in their order,
// and the next ones for the entries of kSigns.
struct Sign
{
  const char* padControl;
  const char* keyControl;  // key, or command whose key is shown
};

constexpr Sign kSigns[] = {
    {"CT_PAD_A", "CT_KB_ENTER"},  // confirm
    {"CT_PAD_B", "CT_KB_ESC"},    // back
    {"CT_PAD_Y", "CT_KB_DELETE"},
    {"CT_PAD_Y", ""},
    {"CT_PAD_LEFT_SHOULDER", "CT_KB_PAGEUP"},
    {"CT_PAD_RIGHT_SHOULDER", "CT_KB_PAGEDOWN"},
    {"CT_PAD_UP", "CT_KB_ARROWS"},  // has no single key; a text describes the arrow keys
    {"CT_PAD_LEFT_STICK_X", "CT_KB_ARROWS"},
    {"CT_PAD_RIGHT_STICK_X", "CT_MOUSE_MOVE_X"},
    {"CT_PAD_START", "CT_KB_ESC"},
    {"CT_PAD_BACK", "cmd_skill_menu"},
    {"", "CT_KB_ESC"},
    {"", "CT_KB_BACKSP"},
};

// Characters that the fonts draw as symbols of the pad's controls, in the order of the control codes.
constexpr const char* kPadPictures[] = {
    "\uE009", "\uE231", "\uE232", "\uE233",  // A, B, X, Y
    "\uE234", "\uE235", "\uE236", "\uE237",  // shoulders, triggers
    "\uE23B", "\uE23C", "\uE238", "\uE239",  // start, back, stick buttons
    "\uE23A", "\uE23A", "\uE23A", "\uE23A",  // d-pad
    "\uE238", "\uE238", "\uE239", "\uE239",  // sticks
};

// Returns 0 to 63, or -1 if the text isn't exactly one such character.
int GetSignNumber(std::string_view text)
{
  constexpr std::string_view firstBytes = "\xEE\x88";
  return text.size() == 3 && text.starts_with(firstBytes) ? text[2] & 0x3F : -1;
}

Sign GetCommandSign(const char* commandName)
{
  for (const VaelTriggerRow& row : GetTriggerRows())
    if (VString(row.command) == commandName && *row.controls)
      return {row.controls, commandName};
  const bool isMove = VString(commandName).BeginsWith("cmd_move_");
  return {isMove ? "CT_PAD_LEFT_STICK_X" : "", commandName};
}
}

VString GetControlCodeName(int controlCode)
{
  const char* name = GetControlDevice(controlCode) == VInputDevice::Pad ? "" : GetControlName(controlCode);
  return *name ? name : "?";
}

VString VaelInputMap::GetControlDisplayName(std::string_view controlName, bool shortForm) const
{
  const TextTable& texts = GetGameGlobals()->GetTexts();
  const VString id = "ui_" + ToLowerCopy(controlName);
  if (shortForm && texts.HasText(id + "_short"))
    return texts.GetText(id + "_short");
  if (texts.HasText(id))
    return texts.GetText(id);

  const int control = GetControlCode(controlName);
  if (GetControlDevice(control) == VInputDevice::Keyboard)
    if (const VString label = VInput::GetKeyLabel(control - kControl_KeyboardOffset); !label.IsEmpty())
      return label;
  const std::string_view name = GetControlName(control);
  return name.substr(name.find('_', 3) + 1);  // removes the prefix; the result is "LEFT_BUTTON", for example
}

VString VaelInputMap::GetControlText(std::string_view controlName, bool shortForm) const
{
  return GetControlDisplayName(controlName, shortForm);
}

VString VaelInputMap::ResolveSign(const VString& text) const
{
  const int number = GetSignNumber(text);
  if (number < 0 || number >= kCommandCount + static_cast<int>(std::size(kSigns)))
    return text;
  const Sign sign = number < kCommandCount ? GetCommandSign(GetCommandName(number)) : kSigns[number - kCommandCount];
  if (m_ActiveDevice == 1 && *sign.padControl)
    return kPadPictures[GetControlCode(sign.padControl) - 1];
  const bool isCommand = FindCommandIndex(sign.keyControl) < kCommandCount;
  return GetControlText(isCommand ? GetControlCodeName(GetFirstControl(sign.keyControl)) : sign.keyControl);
}
