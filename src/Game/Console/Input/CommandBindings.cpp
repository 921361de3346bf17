/*
 * Keeps the table of commands that can be bound and converts bindings to and from text. A command
 * is known by its index in the table, which is also its index in CommandBindings. Bindings are
 * built in layers: GetBuiltInBindings fills every command, and each ReadBindings call then
 * replaces just the commands that its file names. WriteChangedBindings goes the other way and
 * writes lines that ReadBindings can read.
 */
#include "Game/Console/Input/CommandBindings.h"

#include "Engine/Base/Error.h"
#include "Game/App/TextHelpers.h"

#include <algorithm>
#include <iterator>

namespace
{
// The table must have a full entry for each index below kCommandCount. Too few entries would still
// compile, but leave null names that FindCommandIndex compares as strings.
struct Command
{
  const char* name;
  const char* startControl;
};

// The order must match the characters that stand for commands in texts.
constexpr Command kCommands[kCommandCount] = {
    {"cmd_move_forwards", "CT_KB_W"},    {"cmd_move_backwards", "CT_KB_S"},
    {"cmd_move_left", "CT_KB_A"},        {"cmd_move_right", "CT_KB_D"},
    {"cmd_run", "CT_KB_LSHIFT"},         {"cmd_shadowleap", "CT_MOUSE_RIGHT_BUTTON"},
    {"cmd_activate_skill", "CT_KB_Q"},   {"cmd_kill", "CT_MOUSE_LEFT_BUTTON"},
    {"cmd_cover", "CT_KB_SPACE"},        {"cmd_drag_corpse", "CT_KB_E"},
    {"cmd_sneak_toggle", "CT_KB_LCTRL"}, {"cmd_zoom_toggle", "CT_KB_Z"},
    {"cmd_select_skill_1", "CT_KB_1"},   {"cmd_select_skill_2", "CT_KB_2"},
    {"cmd_select_skill_3", "CT_KB_3"},   {"cmd_select_skill_4", "CT_KB_4"},
    {"cmd_select_skill_5", "CT_KB_5"},   {"cmd_select_skill_6", "CT_KB_6"},
    {"cmd_select_skill_7", "CT_KB_7"},   {"cmd_select_skill_8", "CT_KB_8"},
    {"cmd_vampire_vision", "CT_KB_F"},   {"cmd_skill_menu", "CT_KB_K"},
    {"cmd_skill_ring", "CT_KB_TAB"},     {"cmd_gui_fastforward", "CT_KB_ENTER"},
};

// The device follows from the control, so files need only the control's name. An unknown name
// shows as kControl_None, which ReadControls tests.
ControlBinding MakeBinding(std::string_view controlName)
{
  const int control = GetControlCode(controlName);
  return {GetControlDevice(control), control};
}

// The place in a file that a warning reports.
struct FileLine
{
  const char* fileName;
  int line;

  void WarnOfUnknown(const char* kind, const char* name) const
  {
    VisError_cl::Warning("ReadBindings: %s (line #%i): unknown %s '%s' is left out", fileName, line, kind, name);
  }
};

std::vector<ControlBinding> ReadControls(const std::vector<VString>& names, const FileLine& source)
{
  std::vector<ControlBinding> controls;
  for (const VString& name : names)
  {
    const ControlBinding binding = MakeBinding(name);
    // Keeps the order of the file, because the first control has a special role, and drops
    // repeated ones: "CT_KB_W CT_KB_S CT_KB_W" gives W and S.
    if (binding.control == kControl_None)
      source.WarnOfUnknown("control", name.AsChar());
    else if (std::ranges::find(controls, binding) == controls.end())
      controls.push_back(binding);
  }
  return controls;
}

void ReadLine(std::string line, const FileLine& source, CommandBindings& bindings)
{
  // Tabs must become blanks first, since the controls are split at blanks below.
  std::ranges::replace(line, '\t', ' ');
  TrimLeft(line);
  if (line.empty() || line.front() == '#')
    return;
  const size_t equals = line.find('=');
  if (equals == std::string::npos)
    return source.WarnOfUnknown("line", line.c_str());
  std::string commandName = line.substr(0, equals);
  TrimRight(commandName);
  const int command = FindCommandIndex(commandName);
  if (command == kCommandCount)
    return source.WarnOfUnknown("command", commandName.c_str());

  const std::vector<VString> controlNames = SplitString(std::string_view(line).substr(equals + 1), ' ', true);
  std::vector<ControlBinding> controls = ReadControls(controlNames, source);
  // An empty list unbinds the command, but a list of nothing but unknown names leaves it as it
  // was. So "cmd_run=" clears the controls, while a single misspelt name after the "=" keeps the
  // earlier ones.
  if (controlNames.empty() || !controls.empty())
    bindings[command] = std::move(controls);
}
}

int FindCommandIndex(std::string_view commandName)
{
  const auto hasName = [commandName](const Command& command) { return command.name == commandName; };
  // If nothing matches, the distance to the end of the table is kCommandCount.
  return static_cast<int>(std::ranges::find_if(kCommands, hasName) - std::begin(kCommands));
}

const char* GetCommandName(int command)
{
  // The index isn't checked, so the kCommandCount that FindCommandIndex returns for unknown names
  // must not get here.
  return kCommands[command].name;
}

CommandBindings GetBuiltInBindings()
{
  CommandBindings bindings;
  for (int command = 0; command < kCommandCount; ++command)
    bindings[command] = {MakeBinding(kCommands[command].startControl)};
  return bindings;
}

void ReadBindings(const char* fileName, CommandBindings& bindings)
{
  std::vector<VString> lines;
  ReadFileLines(fileName, lines);
  for (size_t i = 0; i < lines.size(); ++i)
    ReadLine(lines[i].AsChar(), {fileName, static_cast<int>(i) + 1}, bindings);
}

VString WriteChangedBindings(const CommandBindings& bindings, const CommandBindings& from)
{
  VString text;
  for (int command = 0; command < kCommandCount; ++command)
  {
    // The order of the controls counts too, so swapping the first two is a change.
    if (bindings[command] == from[command])
      continue;
    VString controls;
    // An unbound command gives "cmd_run=" with nothing after it, which unbinds it again when read.
    for (const ControlBinding& binding : bindings[command])
      controls += FormatString(controls.IsEmpty() ? "%s" : " %s", GetControlName(binding.control));
    text += FormatString("%s=%s\n", kCommands[command].name, controls.AsChar());
  }
  return text;
}
